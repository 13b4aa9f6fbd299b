#ifndef TESTS_SUPPORT_PROGRAM_H_
#define TESTS_SUPPORT_PROGRAM_H_

#include <array>
#include <cstdio>
#include <fstream>
#include <stdexcept>
#include <string>

#include "tests/support/folder.h"

namespace wyltest {

/// What another program, run by the shell, says when it reads `input`. Throws when it fails.
inline std::string outputOf(const std::string& command, const std::string& input) {
  const Folder folder;
  std::ofstream(folder.path("input"), std::ios::binary) << input;
  FILE* const program = popen(("(" + command + ") < " + folder.path("input")).c_str(), "r");
  std::string output;
  std::array<char, 4096> bytes;
  while (const size_t size = fread(bytes.data(), 1, bytes.size(), program)) output.append(bytes.data(), size);
  if (pclose(program) != 0) throw std::runtime_error("failed: " + command);
  return output;
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PROGRAM_H_
