#ifndef WYL_WYLCOMMON_TEXT_ADDRESSTEXT_H_
#define WYL_WYLCOMMON_TEXT_ADDRESSTEXT_H_

#include <string>
#include <string_view>

namespace rtcimp {

/// Cuts the blanks off both ends and returns `text`. Blanks alone stay as they are.
std::string& TrimString(std::string& text);

/// Splits at the first `delimiter`. Without one it answers false and leaves `left` and `right` alone.
bool SplitByDelimiter(std::string_view text, std::string_view delimiter, std::string& left, std::string& right);

/// Whether an address goes to `SplitWsUrl` rather than `SplitUrl`.
bool IsWsUrl(std::string_view address);

/// Splits "host:port/path". `path` begins with its "/" and keeps its old value when the address has none. Without a
/// port it is 80; 0 stands for one that is no port number.
void SplitUrl(std::string_view address, std::string& host, std::string& path, int& port);

/// Splits "ws://host:port/path" in the same way. "wss:" sets `secure`, which is never cleared; the port is 443 then
/// unless the address has one. Without "://" there is no port to split off.
void SplitWsUrl(std::string_view address, std::string& host, std::string& path, int& port, bool& secure);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_TEXT_ADDRESSTEXT_H_
