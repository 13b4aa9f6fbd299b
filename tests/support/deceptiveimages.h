#ifndef TESTS_SUPPORT_DECEPTIVEIMAGES_H_
#define TESTS_SUPPORT_DECEPTIVEIMAGES_H_

#include <string>
#include <string_view>
#include <vector>

namespace wyltest {

/// A JPEG file in which decoders go over all pixels again for each scan, although nothing is drawn.
inline std::string emptyJpeg(const std::string& size, int scans, const std::string& before = "") {
  using namespace std::string_literals;
  std::string file = "\xff\xd8" + before + "\xff\xdb\0\x43\0"s + std::string(64, '\1');
  file += "\xff\xc2\0\x0b\x08"s + size + "\1\1\x11\0"s;
  for (int i = 0; i < scans; ++i) file += "\xff\xda\0\x08\1\1\0\0\0\x10"s;
  return file + "\xff\xd9";
}

/// They are small and look harmless. Who shows them takes gigabytes or minutes, or ends.
inline std::vector<std::string> deceptiveImages() {
  using namespace std::string_literals;
  // Decoders pass over the first chunk, in which a small size stands where that of the file is expected.
  const std::string png =
      "\x89PNG\r\n\x1a\n\0\0\0\x0d"
      "abCd\0\0\0\x10\0\0\0\x10\x08\x06\0\0\0\xfc\xd9\x43\x4c\0\0\0\x0d"
      "IHDR\0\0\xff\xff\0\0\xff\xff\x08\x06\0\0\0\xb6\x05\xd9\x50\0\0\0\0IDAT\x35\xaf\x06\x1e"s;
  // They also pass over the first of two bytes 0xff. Who does not takes the second for the kind of a segment, and the
  // next two for its length: behind that, a small size stands in what is no segment.
  std::string hidden(0xfffd, '\0');
  hidden.replace(0xe0ff - 3, 9, "\xff\xc0\0\x11\x08\0\x10\0\x10"s);
  return {png, emptyJpeg("\x4e\x20\x4e\x20", 1, "\xff\xff\xe0\xff\xff" + hidden), emptyJpeg("\x10\xe0\x20\0"s, 3000)};
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_DECEPTIVEIMAGES_H_
