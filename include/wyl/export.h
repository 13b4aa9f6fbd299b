#ifndef WYL_EXPORT_H_
#define WYL_EXPORT_H_

/// Marks what `libwylsdk` offers to applications. Everything without it stays inside the library.
#define WYL_API __attribute__((visibility("default")))

#endif  // WYL_EXPORT_H_
