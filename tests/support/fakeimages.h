#ifndef TESTS_SUPPORT_FAKEIMAGES_H_
#define TESTS_SUPPORT_FAKEIMAGES_H_

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "wyl/annotation/drawingimages.h"

namespace wyltest {

/// Stands where the service's files begin. The test says when a transfer is done, and what has come of it.
class FakeImages final : public rtcimp::DrawingImages {
 public:
  struct Asked {
    std::string what;  ///< "upload cat.png" or "download https://example.org/cat.png"
    Done done;
    std::weak_ptr<void> transfer;  ///< Expired when nobody waits for it any more.
  };

  Transfer upload(const std::string& file, Done done) override { return add("upload " + file, std::move(done)); }
  Transfer download(const std::string& url, Done done) override { return add("download " + url, std::move(done)); }

  std::vector<Asked> asked;

 private:
  Transfer add(std::string what, Done done) {
    Transfer transfer = std::make_shared<int>();
    asked.push_back({std::move(what), std::move(done), transfer});
    return transfer;
  }
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_FAKEIMAGES_H_
