#ifndef WYL_WYLBASE_SOCKET_PASSWORD_H_
#define WYL_WYLBASE_SOCKET_PASSWORD_H_

#include <string>
#include <utility>
#include <vector>

#include "rtc_base/crypt_string.h"
#include "wyl/wylcommon/text/textcodec.h"

namespace rtcbase {

/// As the media engine takes passwords.
class Password : public rtc::CryptStringImpl {
 public:
  explicit Password(std::string text) : text_(std::move(text)) {}
  size_t GetLength() const override { return text_.size(); }
  void CopyTo(char* buffer, bool nullTerminate) const override {
    text_.copy(buffer, text_.size());
    if (nullTerminate) buffer[text_.size()] = '\0';
  }
  std::string UrlEncode() const override { return s_transform(text_, url_encode); }
  CryptStringImpl* Copy() const override { return new Password(text_); }
  void CopyRawTo(std::vector<unsigned char>* bytes) const override { bytes->assign(text_.begin(), text_.end()); }

 private:
  const std::string text_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_PASSWORD_H_
