#ifndef DEMO_WIDGET_H_
#define DEMO_WIDGET_H_

#include <QPushButton>
#include <QWidget>
#include <memory>

#include "listers.h"
#include "settings.h"

namespace Ui {
class Widget;
}

/// The window: oneself on the left, somebody else on the right, and a button for each step of a call.
class Widget : public QWidget {
  Q_OBJECT

 public:
  explicit Widget(Settings settings);
  ~Widget() override;

 private:
  /// A button that turns something on and off. It follows what happens, not the clicks.
  struct Switch {
    QPushButton* button;
    QString turnOn, turnOff;
    bool isOn = false;

    void set(bool on);
    /// The kit has begun to do what was asked for.
    void await();
  };

  void resizeEvent(QResizeEvent* event) override;

  void initEngClicked();
  void joinRoomClicked();
  void videoClicked();
  void audioClicked();
  void leaveClicked();

  void onInitResult(int result);
  void onJoinResult(int result);
  void onEnded(int reason);
  void onTurned(Switch& which, bool on, int result);
  void leave();
  void showNobody();

  void showWaiting();
  void showStatus(const QString& text);
  void showError(const QString& what, int result);

  const Settings settings_;
  const std::unique_ptr<Ui::Widget> ui_;
  Switch camera_, microphone_;
  std::unique_ptr<qelv::wyl::IVideoRender> local_, remote_;
  engineLister engineLister_;

  // A stay in a room.
  QObject stay_;  // Gets what the listers tell of it.
  qelv::wyl::IRoom* room_ = nullptr;
  std::unique_ptr<RoomLister> roomLister_;
  std::unique_ptr<VideoLister> videoLister_;
  std::unique_ptr<AudioLister> audioLister_;
  qelv::wyl::IMVideo* video_ = nullptr;  // As `audio_`, from the successful join on.
  qelv::wyl::IMAudio* audio_ = nullptr;
};

#endif  // DEMO_WIDGET_H_
