/*
 * Gives a file descriptor exactly one owner, which closes it at the end of its life; -1 stands for
 * none, and a move construction leaves that behind.
 */
#ifndef TESTS_SERVICE_NET_DESCRIPTOR_H_
#define TESTS_SERVICE_NET_DESCRIPTOR_H_

#include <unistd.h>

#include <utility>

namespace wyltest {

/// Owns a file descriptor.
class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    // Now `other` holds the old descriptor, which is closed here and not whenever `other` dies.
    std::swap(number_, other.number_);
    other.close();
    return *this;
  }
  ~Descriptor() { close(); }

  void close() {
    if (isOpen()) ::close(std::exchange(number_, -1));
  }
  bool isOpen() const { return number_ >= 0; }
  int get() const { return number_; }

 private:
  int number_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_DESCRIPTOR_H_
