#ifndef TESTS_SERVICE_NET_CERTIFICATE_H_
#define TESTS_SERVICE_NET_CERTIFICATE_H_

#include <openssl/ssl.h>

#include <string>

namespace wyltest {

/// For TLS servers at "localhost" and 127.0.0.1. The certificate and its root are made once a process.
SSL_CTX* serverTls();

/// Holds the root in PEM form until the process ends.
const std::string& rootCertificateFile();

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_CERTIFICATE_H_
