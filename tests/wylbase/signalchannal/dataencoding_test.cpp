/*
 * Checks how DataEncoding turns a PDU into a frame and back, without a key and with AES keys of
 * 16, 24 and 32 bytes. EncodeFirstFrame() puts ten bytes before the body that EncodeFrame() gives,
 * and DecodeFrame() takes the body alone. Every frame starts from the same vector, so none depends
 * on the one before.
 */
#include "wyl/wylbase/signalchannal/dataencoding.h"

#include <gmock/gmock.h>

#include "rtc_base/string_encode.h"

namespace rtcbase {
namespace {

using testing::Optional;

const std::string kKey = "0123456789abcdef0123456789abcdef";
// Not a multiple of the 16-byte block: 11 bytes of padding make it 48, which are the 96 hex digits
// below.
const std::string kPdu = "a PDU of thirty-seven bytes, exactly!";

std::string hex(const std::string& bytes) { return rtc::hex_encode(bytes); }

TEST(DataEncodingTest, WithoutAKeyAFrameIsThePdu) {
  DataEncoding plain;
  EXPECT_EQ(plain.EncodeFrame(kPdu), kPdu);
  EXPECT_EQ(plain.EncodeFirstFrame(kPdu), "Xjorvwyl\x02\x01" + kPdu);
  EXPECT_THAT(plain.DecodeFrame(kPdu), Optional(kPdu));
}

/// The expected bytes come from `openssl enc -aes-256-cbc -K <key> -iv 00000000000000000000000000000000` and the like.
TEST(DataEncodingTest, EnciphersAsOpenSslDoes) {
  const struct {
    std::string key;
    std::string cipherText;
  } cases[] = {
      {kKey.substr(0, 16),
       "a2e60455c0cb1edf9cee97d930cb84d3e10f63df18d9309bf86140716f10f73f0389965b7a030cdfc42bee43700bfb3c"},
      {kKey.substr(0, 24),
       "ba2c553e7213bf942485f8f3019e034e19f20175affab46dbf449a9b985ca193b76e9fdb2e40c168e4f4ce1b1e552406"},
      {kKey, "82e1a52a6c65bc376a03053dea79537a0315217021a13c954b78bd094c5a1180b7e95cb6f34795920217f7123f9149fb"},
  };
  for (const auto& [key, cipherText] : cases) {
    auto encoding = DataEncoding::withKey(key);
    ASSERT_TRUE(encoding);
    EXPECT_EQ(hex(encoding->EncodeFrame(kPdu)), cipherText);
    EXPECT_EQ(hex(encoding->EncodeFrame(kPdu)), cipherText) << "each frame starts anew";
    EXPECT_EQ(hex(encoding->EncodeFirstFrame(kPdu)), hex("Xjorvwyl\x04\x01") + cipherText);
    EXPECT_THAT(encoding->DecodeFrame(encoding->EncodeFrame(kPdu)), Optional(kPdu));
  }
}

TEST(DataEncodingTest, TakesNoOtherKeys) {
  // An empty key is refused as well; an encoding without a key comes from the default constructor.
  for (const size_t length : {0, 1, 15, 17, 31, 33, 64}) {
    EXPECT_FALSE(DataEncoding::withKey(std::string(length, 'k'))) << length;
  }
}

TEST(DataEncodingTest, KnowsTheLengthOfAFrameBefore) {
  const auto encoding = DataEncoding::withKey(kKey);
  // Padding always adds at least one byte, so full blocks grow by a whole one: 15 becomes 16, but
  // 16 becomes 32. 65519 becomes 65520.
  for (const size_t length : {1, 15, 16, 17, 32, 65519}) {
    const std::string pdu(length, 'x');
    EXPECT_EQ(encoding->bodyLength(length), encoding->EncodeFrame(pdu).size());
    EXPECT_EQ(DataEncoding().bodyLength(length), length);
  }
}

TEST(DataEncodingTest, RefusesWhatItsKeyDidNotEncipher) {
  auto encoding = DataEncoding::withKey(kKey);
  const std::string body = encoding->EncodeFrame(kPdu);
  EXPECT_FALSE(encoding->DecodeFrame(""));
  EXPECT_FALSE(encoding->DecodeFrame(kPdu));
  // 32 bytes are whole blocks, but the last one then ends in a letter of the text, which is no
  // valid padding length.
  EXPECT_FALSE(encoding->DecodeFrame(body.substr(0, 32))) << "cut off before the padding";
  EXPECT_FALSE(encoding->DecodeFrame(DataEncoding::withKey(kKey.substr(0, 16))->EncodeFrame(kPdu)));
  EXPECT_THAT(encoding->DecodeFrame(body), Optional(kPdu)) << "the next frame is not affected";
}

TEST(DataEncodingTest, StartsFromTheVectorThatItIsGiven) {
  EXPECT_FALSE(DataEncoding::withKey(kKey, "too short"));
  // Same key and PDU as in the first case of the OpenSSL test, so the vector alone makes the bytes
  // differ.
  EXPECT_EQ(hex(DataEncoding::withKey(kKey.substr(0, 16), "sixteen bytes iv")->EncodeFrame(kPdu)),
            "fc0fdb8e418fd6276546bae443a6b0811b7fe66cc0dcb5fbedad2d664be61a40da5a180f882aa17dc395eabbd8cc5ee4");
}

}  // namespace
}  // namespace rtcbase
