#ifndef WYL_PDU_LONGESTPDU_H_
#define WYL_PDU_LONGESTPDU_H_

#include <cstddef>

namespace rtcimp {

/// That a room server takes. One that goes on to others gets a longer number on its way, and is enciphered for those
/// who want that. It still has to fit into a frame.
constexpr size_t kLongestPdu = 65'515;

}  // namespace rtcimp

#endif  // WYL_PDU_LONGESTPDU_H_
