#ifndef TESTS_SUPPORT_CERTIFICATES_H_
#define TESTS_SUPPORT_CERTIFICATES_H_

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <cstdio>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

namespace wyltest {

template <typename T, void (*free)(T*)>
struct Freed {
  void operator()(T* object) const { free(object); }
};
using Certificate = std::unique_ptr<X509, Freed<X509, X509_free>>;
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY, EVP_PKEY_free>>;
using TlsContext = std::shared_ptr<SSL_CTX>;

/// A root of its own and servers that it vouches for, from yesterday for a year.
class CertificateAuthority {
 public:
  CertificateAuthority()
      : root_(sign("root", key_.get(), nullptr,
                   {{NID_basic_constraints, "critical,CA:TRUE"},
                    {NID_key_usage, "critical,keyCertSign"},
                    {NID_subject_key_identifier, "hash"}})) {}

  /// What a TLS server needs to be known by these names, as in "DNS:localhost,IP:127.0.0.1".
  TlsContext serverNamed(const std::string& names) const {
    const Key key(EVP_EC_gen("P-256"));
    TlsContext context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
    const Certificate certificate = sign("server", key.get(), root_.get(),
                                         {{NID_subject_alt_name, names.c_str()},
                                          {NID_authority_key_identifier, "keyid"},
                                          {NID_ext_key_usage, "serverAuth"}});
    SSL_CTX_use_certificate(context.get(), certificate.get());
    SSL_CTX_use_PrivateKey(context.get(), key.get());
    SSL_CTX_set_tlsext_servername_callback(context.get(), &refuseAddress);
    return context;
  }

  /// As SSL_CERT_FILE takes it.
  void writeRoot(const std::string& file) const {
    std::FILE* const stream = std::fopen(file.c_str(), "w");
    if (!stream) throw std::runtime_error("cannot write " + file);
    PEM_write_X509(stream, root_.get());
    std::fclose(stream);
  }

 private:
  using Extensions = std::initializer_list<std::pair<int, const char*>>;

  /// Without an issuer, it vouches for itself.
  Certificate sign(const char* name, EVP_PKEY* key, X509* issuer, Extensions extensions) const {
    constexpr long kDay = 24 * 60 * 60;
    Certificate certificate(X509_new());
    X509* const made = certificate.get();
    X509_set_version(made, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(made), issuer ? 2 : 1);
    X509_gmtime_adj(X509_getm_notBefore(made), -kDay);
    X509_gmtime_adj(X509_getm_notAfter(made), 365 * kDay);
    X509_set_pubkey(made, key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(made), "CN", MBSTRING_UTF8,
                               reinterpret_cast<const unsigned char*>(name), -1, -1, 0);
    if (!issuer) issuer = made;
    X509_set_issuer_name(made, X509_get_subject_name(issuer));

    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, made, nullptr, nullptr, 0);
    for (const auto& [kind, text] : extensions) {
      X509_EXTENSION* const extension = X509V3_EXT_conf_nid(nullptr, &context, kind, text);
      X509_add_ext(made, extension, -1);
      X509_EXTENSION_free(extension);
    }
    X509_sign(made, key_.get(), EVP_sha256());
    return certificate;
  }

  /// As strict servers do.
  static int refuseAddress(SSL* connection, int* alert, void*) {
    const char* const name = SSL_get_servername(connection, TLSEXT_NAMETYPE_host_name);
    *alert = SSL_AD_UNRECOGNIZED_NAME;
    return name && name[std::strspn(name, "0123456789.")] == 0 ? SSL_TLSEXT_ERR_ALERT_FATAL : SSL_TLSEXT_ERR_OK;
  }

  const Key key_{EVP_EC_gen("P-256")};
  const Certificate root_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_CERTIFICATES_H_
