#ifndef TESTS_SUPPORT_CERTIFICATES_H_
#define TESTS_SUPPORT_CERTIFICATES_H_

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <cstdio>
#include <cstring>
#include <memory>
#include <string>

namespace wyltest {

template <typename T, void (*free)(T*)>
struct Freed {
  void operator()(T* object) const { free(object); }
};
using Certificate = std::unique_ptr<X509, Freed<X509, X509_free>>;
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY, EVP_PKEY_free>>;
using TlsContext = std::shared_ptr<SSL_CTX>;

/// A root of its own and servers that it vouches for.
class CertificateAuthority {
 public:
  CertificateAuthority() : root_(sign(key_.get(), "CA:TRUE", nullptr)) {}

  /// What a TLS server needs to be known by these names, as in "DNS:localhost,IP:127.0.0.1".
  TlsContext serverNamed(const std::string& names) const {
    const Key key(EVP_EC_gen("P-256"));
    TlsContext context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
    SSL_CTX_use_certificate(context.get(), sign(key.get(), "CA:FALSE", names.c_str()).get());
    SSL_CTX_use_PrivateKey(context.get(), key.get());
    SSL_CTX_set_tlsext_servername_callback(context.get(), &refuseAddress);
    return context;
  }

  /// As SSL_CERT_FILE takes it.
  void writeRoot(const std::string& file) const {
    std::FILE* const stream = std::fopen(file.c_str(), "w");
    PEM_write_X509(stream, root_.get());
    std::fclose(stream);
  }

 private:
  Certificate sign(EVP_PKEY* key, const char* constraints, const char* names) const {
    Certificate certificate(X509_new());
    X509_set_version(certificate.get(), X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), names ? 2 : 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
    X509_set_pubkey(certificate.get(), key);
    addName(X509_get_issuer_name(certificate.get()), "root");
    addName(X509_get_subject_name(certificate.get()), names ? "server" : "root");
    addExtension(certificate.get(), NID_basic_constraints, constraints);
    if (names) addExtension(certificate.get(), NID_subject_alt_name, names);
    X509_sign(certificate.get(), key_.get(), EVP_sha256());
    return certificate;
  }

  /// As strict servers do.
  static int refuseAddress(SSL* connection, int* alert, void*) {
    const char* const name = SSL_get_servername(connection, TLSEXT_NAMETYPE_host_name);
    *alert = SSL_AD_UNRECOGNIZED_NAME;
    return name && name[std::strspn(name, "0123456789.")] == 0 ? SSL_TLSEXT_ERR_ALERT_FATAL : SSL_TLSEXT_ERR_OK;
  }

  static void addName(X509_NAME* name, const char* text) {
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(text), -1, -1, 0);
  }

  static void addExtension(X509* certificate, int kind, const char* text) {
    X509_EXTENSION* const extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, text);
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
  }

  const Key key_{EVP_EC_gen("P-256")};
  const Certificate root_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_CERTIFICATES_H_
