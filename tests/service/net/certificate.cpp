#include "tests/service/net/certificate.h"

#include <openssl/ec.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <initializer_list>
#include <memory>
#include <stdexcept>

namespace wyltest {
namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
using Certificate = std::unique_ptr<X509, decltype(&X509_free)>;

struct Extension {
  int id;
  const char* value;
};

Key makeKey() { return Key(EVP_EC_gen("P-256"), &EVP_PKEY_free); }

void setName(X509_NAME* name, const char* text) {
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>(text), -1, -1, 0);
}

/// `issuer` is null for a certificate that vouches for itself.
Certificate makeCertificate(const char* name, long serial, EVP_PKEY* key, X509* issuer, EVP_PKEY* issuerKey,
                            std::initializer_list<Extension> extensions) {
  constexpr long kDay = 24 * 60 * 60;
  Certificate certificate(X509_new(), &X509_free);
  X509* const made = certificate.get();
  if (!issuer) issuer = made;

  X509_set_version(made, X509_VERSION_3);
  ASN1_INTEGER_set(X509_get_serialNumber(made), serial);
  X509_gmtime_adj(X509_getm_notBefore(made), -kDay);
  X509_gmtime_adj(X509_getm_notAfter(made), 365 * kDay);
  setName(X509_get_subject_name(made), name);
  X509_set_issuer_name(made, X509_get_subject_name(issuer));
  X509_set_pubkey(made, key);

  X509V3_CTX context;
  X509V3_set_ctx(&context, issuer, made, nullptr, nullptr, 0);
  for (const auto& [id, value] : extensions) {
    const std::unique_ptr<X509_EXTENSION, decltype(&X509_EXTENSION_free)> extension(
        X509V3_EXT_conf_nid(nullptr, &context, id, value), &X509_EXTENSION_free);
    X509_add_ext(made, extension.get(), -1);
  }
  if (!X509_sign(made, issuerKey, EVP_sha256())) throw std::runtime_error("no certificate could be made");
  return certificate;
}

class Identity {
 public:
  Identity() : tls_(SSL_CTX_new(TLS_server_method()), &SSL_CTX_free) {
    const Key rootKey = makeKey();
    const Certificate root = makeCertificate("wylservice root", 1, rootKey.get(), nullptr, rootKey.get(),
                                             {{NID_basic_constraints, "critical,CA:TRUE"},
                                              {NID_key_usage, "critical,keyCertSign"},
                                              {NID_subject_key_identifier, "hash"}});
    const Key key = makeKey();
    const Certificate certificate = makeCertificate("localhost", 2, key.get(), root.get(), rootKey.get(),
                                                    {{NID_subject_alt_name, "DNS:localhost,IP:127.0.0.1"},
                                                     {NID_authority_key_identifier, "keyid"},
                                                     {NID_ext_key_usage, "serverAuth"}});
    SSL_CTX_use_certificate(tls_.get(), certificate.get());
    SSL_CTX_use_PrivateKey(tls_.get(), key.get());
    write(root.get());
  }
  ~Identity() { std::remove(rootFile_.c_str()); }

  SSL_CTX* tls() const { return tls_.get(); }
  const std::string& rootFile() const { return rootFile_; }

 private:
  void write(X509* root) {
    rootFile_ = std::filesystem::temp_directory_path() / "wylservice-root-XXXXXX";
    const int descriptor = mkstemp(rootFile_.data());
    const std::unique_ptr<FILE, decltype(&fclose)> file(fdopen(descriptor, "w"), &fclose);
    if (!file || !PEM_write_X509(file.get(), root)) throw std::runtime_error("cannot write " + rootFile_);
  }

  const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> tls_;
  std::string rootFile_;
};

const Identity& identity() {
  static const Identity made;
  return made;
}

}  // namespace

SSL_CTX* serverTls() { return identity().tls(); }

const std::string& rootCertificateFile() { return identity().rootFile(); }

}  // namespace wyltest
