#include "wyl/whiteboard/imagefolder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <vector>

#include "tests/support/folder.h"

namespace rtcimp {
namespace {

std::vector<std::string> entriesOf(const std::string& folder) {
  std::vector<std::string> entries;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) entries.push_back(entry.path());
  return entries;
}

TEST(ImageFolderTest, GoesWithTheNextOneWhenItsProcessWasKilled) {
  const wyltest::Folder folder, foreign;
  const std::string temporary = folder.path("tmp"), link = folder.path("tmp/link.wylsdk");
  std::filesystem::create_directory(temporary);
  std::filesystem::create_directory_symlink(foreign.path(""), link);
  std::ofstream(foreign.path("precious")) << "data";
  setenv("TMPDIR", temporary.c_str(), /*overwrite=*/1);

  const auto dieWithAnImage = [] {
    std::ofstream(ImageFolder::create().release()->path() + "/image") << "data";
    std::raise(SIGKILL);
  };
  EXPECT_EXIT(dieWithAnImage(), testing::KilledBySignal(SIGKILL), "");
  EXPECT_EQ(entriesOf(temporary).size(), 2);

  const auto mine = ImageFolder::create(), another = ImageFolder::create();
  EXPECT_THAT(entriesOf(temporary), testing::UnorderedElementsAre(link, mine->path(), another->path()));
  EXPECT_TRUE(std::filesystem::exists(foreign.path("precious")));
  unsetenv("TMPDIR");
}

}  // namespace
}  // namespace rtcimp
