#ifndef WYL_WYLBASE_SOCKET_TRAFFICLOG_H_
#define WYL_WYLBASE_SOCKET_TRAFFICLOG_H_

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "rtc_base/async_socket.h"
#include "rtc_base/logging.h"

namespace rtcbase {

/// Writes what passes a socket to the log, for whoever looks for a fault between the kit and a server. Text appears
/// line by line; of what is no text only the length is told, and lines that name passwords or addresses of people are
/// left out.
class TrafficLog : public rtc::AsyncSocketAdapter {
 public:
  struct Settings {
    std::string label;  ///< Stands before every line. Empty for no log.
    rtc::LoggingSeverity level = rtc::LS_VERBOSE;
    bool isHex = false;  ///< All bytes, as they are on the network.
  };

  TrafficLog(std::unique_ptr<rtc::Socket> socket, const Settings& settings)
      : AsyncSocketAdapter(socket.release()), settings_(settings) {}

  int Send(const void* bytes, size_t size) override;
  int Recv(void* bytes, size_t size, int64_t* timestamp) override;
  int Close() override;

 private:
  struct Direction {
    const char* const sign;
    size_t unprintable = 0;  // Bytes since the last line that was text.
  };

  void OnConnectEvent(rtc::Socket* socket) override;
  void OnCloseEvent(rtc::Socket* socket, int error) override;

  void write(const std::string& text) const;
  void write(Direction& direction, std::string_view bytes);
  void writeLine(Direction& direction, std::string_view line, size_t size);
  void writeHex(const Direction& direction, std::string_view bytes) const;
  void flush(Direction& direction);

  const Settings settings_;
  Direction in_ = {" << "};
  Direction out_ = {" >> "};
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_TRAFFICLOG_H_
