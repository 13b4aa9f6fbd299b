// Media of rooms whose service speaks no DTLS.
#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "tests/service/digest.h"
#include "tests/support/arrivals.h"
#include "tests/support/cameraroom.h"
#include "tests/support/loggedlines.h"
#include "tests/support/participant.h"
#include "wyl/devicemanager.h"
#include "wyl/icameradevice.h"
#include "wyl/ivideorender.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"
#include "wyl/roomoption.h"

namespace {

using qelv::wyl::IVideoFrame;
using qelv::wyl::IWYLEngine;

constexpr char kKey[] = "thirty bytes of key and salt..";

class View final : public qelv::wyl::IVideoRender {
 public:
  ~View() override { notifyDestroy(); }
  void showsPictures(int count) {
    for (int i = 0; i < count; ++i) pictures_.next([](bool) { return true; }, "picture");
  }
  bool isEmpty() const {
    return pictures_.all([](bool) { return true; }).empty();
  }

 private:
  int SetSize(int /*width*/, int /*height*/) override { return WYL_Success; }
  int RenderFrame(const IVideoFrame* frame) override {
    if (frame != IVideoFrame::getBlackFrame()) pictures_.add(true);
    return WYL_Success;
  }

  wyltest::Arrivals<bool> pictures_;
};

class MediaKeyTest : public wyltest::CameraRoomTest {
 protected:
  MediaKeyTest() : CameraRoomTest({.mediaKey = kKey}) {}
  ~MediaKeyTest() override { IWYLEngine::Instance()->release(); }

  /// Joins with a key, if there is one.
  wyltest::Participant& join(const std::string& userId, const std::string& key) {
    people_.push_back(std::make_unique<wyltest::Participant>("lobby", userId));
    wyltest::Participant& person = *people_.back();
    person.room->setMultiDeviceManager(qelv::wyl::MultiDeviceManager::Create());
    const bool useDtls = false;
    EXPECT_EQ(person.room->setOption(qelv::wyl::ro_use_dtls, &useDtls), WYL_Success);
    const std::string text = wyltest::base64(key);
    EXPECT_EQ(person.room->setOption(qelv::wyl::ro_media_key, &text), WYL_Success);
    EXPECT_EQ(person.join(), WYL_Success);
    return person;
  }
  static void watch(wyltest::Participant& viewer, const std::string& camera, View& view) {
    viewer.hears("onConnectionStatus 5");
    viewer.hears("onPublishCameraNotify " + camera);
    EXPECT_EQ(viewer.video().attachRender(camera, &view), WYL_Success);
    EXPECT_EQ(viewer.video().subscribe(camera), WYL_Success);
    viewer.hears("onSubscribeResult 0 " + camera);
  }

 private:
  std::vector<std::unique_ptr<wyltest::Participant>> people_;
};

/// With the number of `setDataCryptoType`.
class CipherTest : public MediaKeyTest, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(AesAndSm4, CipherTest, testing::Values(1, 3));

TEST_P(CipherTest, WhoHasTheKeySeesTheOthersAndNobodyElseDoes) {
  const wyltest::LoggedLines log;
  IWYLEngine::Instance()->setDataCryptoType(GetParam());
  wyltest::Participant &anna = join("anna", kKey), &ben = join("ben", kKey);
  wyltest::Participant& eve = join("eve", "another key, and another salt.");
  anna.hears("onConnectionStatus 5");
  EXPECT_EQ(anna.video().publishLocalCamera(), WYL_Success);
  const std::string camera = anna.video().getCameraDevice()->getDefaultCamera().id;
  View bens, eves;
  watch(eve, camera, eves);
  watch(ben, camera, bens);
  bens.showsPictures(10);
  EXPECT_TRUE(eves.isEmpty());
  EXPECT_EQ(log.with(wyltest::base64(kKey)).size(), 0u);
}

TEST_F(MediaKeyTest, WithoutAKeyThereAreNoMedia) {
  join("anna", "").hears("onConnectionStatus 3");
  EXPECT_TRUE(service_.media().connected().empty());
  const std::string tooShort = wyltest::base64("short");
  qelv::wyl::IRoom* const room = qelv::wyl::IRoom::obtain("hall", "ben");
  EXPECT_EQ(room->setOption(qelv::wyl::ro_media_key, &tooShort), WYL_Error_Invalid_Arg);
}

}  // namespace
