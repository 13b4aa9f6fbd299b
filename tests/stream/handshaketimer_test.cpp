#include <gtest/gtest.h>
#include <openssl/ssl.h>

#include <memory>

namespace {

TEST(HandshakeTimerTest, ALostPacketIsSaidAgainSoon) {
  const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(DTLS_method()), &SSL_CTX_free);
  const std::unique_ptr<SSL, decltype(&SSL_free)> caller(SSL_new(context.get()), &SSL_free);
  SSL_set_bio(caller.get(), BIO_new(BIO_s_mem()), BIO_new(BIO_s_mem()));
  SSL_connect(caller.get());
  timeval left = {};
  ASSERT_TRUE(DTLSv1_get_timeout(caller.get(), &left));
  EXPECT_EQ(left.tv_sec, 0);
  EXPECT_LE(left.tv_usec, 50'000);
}

}  // namespace
