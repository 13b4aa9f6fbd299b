#ifndef DEMO_LISTERS_H_
#define DEMO_LISTERS_H_

#include <QObject>
#include <string>

#include "wyl/wyl.h"

// What the kit tells. It does so on a thread of its own, and a window is for the main thread only: what it has to know
// becomes a signal, which Qt brings there. Those of a room listen as long as they live.

class engineLister : public QObject, public qelv::wyl::IWYLEngine::IListener {
  Q_OBJECT

 public:
  void onInitResult(int result) override;

 signals:
  void initialised(int result);
};

class RoomLister : public QObject, public qelv::wyl::IRoom::IListener {
  Q_OBJECT

 public:
  explicit RoomLister(qelv::wyl::IRoom& room) : room_(room) { room_.setListener(this); }
  ~RoomLister() override { room_.setListener(nullptr); }

  void onJoinResult(int result) override;
  void onLeaveIndication(int reason, const std::string& fromUserId) override;
  void onConnectionStatus(qelv::wyl::ConnectionStatus status) override;

 signals:
  void joined(int result);
  /// By somebody else, or because the service is gone.
  void ended(int reason);
  /// Whether the room and its media can be reached at present.
  void reached(bool isComplete);

 private:
  qelv::wyl::IRoom& room_;
  bool isRoomReached_ = true, areMediaReached_ = true;
};

/// Shows the own camera in one render, and in another one the cameras of others, one after the other.
class VideoLister : public QObject, public qelv::wyl::IMVideo::IListener {
  Q_OBJECT

 public:
  VideoLister(qelv::wyl::IMVideo& video, qelv::wyl::IVideoRender* local, qelv::wyl::IVideoRender* remote)
      : video_(video), local_(local), remote_(remote) {
    video_.setListener(this);
  }
  ~VideoLister() override { video_.setListener(nullptr); }

  void onPublishCameraNotify(const qelv::wyl::Camera& camera) override;
  void onUnpublishCameraNotify(const qelv::wyl::Camera& camera) override;
  void onSubscribeResult(int result, const std::string& deviceId) override;
  void onUnsubscribeResult(int result, const std::string& deviceId) override;
  void onPublishLocalResult(int result, const std::string& deviceId) override;
  void onUnpublishLocalResult(int result, const std::string& deviceId) override;

 signals:
  void published(int result);
  void unpublished(int result);

 private:
  void show(const std::string& deviceId);

  qelv::wyl::IMVideo& video_;
  qelv::wyl::IVideoRender* const local_;
  qelv::wyl::IVideoRender* const remote_;
  std::string shown_;  // The camera in `remote_`.
};

class AudioLister : public QObject, public qelv::wyl::IMAudio::IListener {
  Q_OBJECT

 public:
  explicit AudioLister(qelv::wyl::IMAudio& audio) : audio_(audio) { audio_.setListener(this); }
  ~AudioLister() override { audio_.setListener(nullptr); }

  void onOpenMicrophoneResult(int result) override { emit opened(result); }
  void onCloseMicrophoneResult(int result) override { emit closed(result); }

 signals:
  void opened(int result);
  void closed(int result);

 private:
  qelv::wyl::IMAudio& audio_;
};

#endif  // DEMO_LISTERS_H_
