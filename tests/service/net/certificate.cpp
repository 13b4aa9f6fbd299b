#include "tests/service/net/certificate.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "tests/support/certificates.h"

namespace wyltest {
namespace {

class Identity {
 public:
  Identity() : tls_(authority_.serverNamed("DNS:localhost,IP:127.0.0.1")) {
    SSL_CTX_set_tlsext_servername_callback(tls_.get(), nullptr);  // Lenient: libwebsockets asks for addresses by name.
    const int descriptor = mkstemp(rootFile_.data());
    if (descriptor < 0) throw std::runtime_error("cannot write " + rootFile_);
    close(descriptor);
    authority_.writeRoot(rootFile_);
  }
  ~Identity() { std::remove(rootFile_.c_str()); }

  SSL_CTX* tls() const { return tls_.get(); }
  const std::string& rootFile() const { return rootFile_; }

 private:
  const CertificateAuthority authority_;
  const TlsContext tls_;
  std::string rootFile_ = std::filesystem::temp_directory_path() / "wylservice-root-XXXXXX";
};

const Identity& identity() {
  static const Identity made;
  return made;
}

}  // namespace

SSL_CTX* serverTls() { return identity().tls(); }

const std::string& rootCertificateFile() { return identity().rootFile(); }

}  // namespace wyltest
