/*
 * Runs the window of the call: its buttons start requests to the kit, and the answers come back as
 * signals from the listeners and change the status line and the buttons. Joining first leaves any
 * former room, then obtains the room, sets up listeners and only then joins; the video and audio
 * modules are there once the join has succeeded. Leaving undoes this in a fixed order, so that no
 * late answer of an old call reaches the window. A request that fails at once takes the same path
 * as a failure reported later.
 */
#include "widget.h"

#include <QCoreApplication>
#include <QDebug>
#include <QLibrary>
#include <QResizeEvent>
#include <utility>

#include "ui_widget.h"
#include "wyl/ivideoview.h"

using qelv::wyl::IMAudio;
using qelv::wyl::IMVideo;
using qelv::wyl::IRoom;
using qelv::wyl::IVideoRender;
using qelv::wyl::IVideoView;
using qelv::wyl::IWYLEngine;

namespace {

std::unique_ptr<IVideoRender> renderIn(QWidget& area) {
  area.setUpdatesEnabled(false);  // The video covers it, but a moment late when it grows: its own colour would flash.
  // winId() gives the widget a native window if it has none yet. The render draws into that
  // window, so it has to go before the widget does.
  return std::unique_ptr<IVideoRender>(IVideoView::instance()->createRender(reinterpret_cast<void*>(area.winId())));
}

/// Whether the kit can be loaded by its name, too, and has something to begin with.
void probeLibrary() {
  // A failure here is logged and changes nothing else for the window.
  QLibrary library("wylsdk", KIT_VERSION);
  if (!library.load()) {
    qDebug() << "Error loading library:" << library.errorString();
    return;
  }
  qDebug() << "Library loaded successfully!";
  if (const auto init = library.resolve("init")) {
    init();
    qDebug() << "has instance";
  }
}

}  // namespace

Widget::Widget(Settings settings) : settings_(std::move(settings)), ui_(std::make_unique<Ui::Widget>()) {
  ui_->setupUi(this);
  // The size of the design is the smallest, so the videos never shrink below it.
  setMinimumSize(size());
  ui_->serverText->setText(QString::fromStdString(settings_.service));
  ui_->roomText->setText(QString::fromStdString(settings_.room));
  ui_->nameText->setText(QString::fromStdString(settings_.name));
  camera_ = {ui_->attachLocal, tr("打开视频"), tr("关闭视频")};
  microphone_ = {ui_->audioBtn, tr("打开音频"), tr("关闭音频")};
  showNobody();

  connect(ui_->engBtn, &QPushButton::clicked, this, &Widget::initEngClicked);
  connect(ui_->joinBtn, &QPushButton::clicked, this, &Widget::joinRoomClicked);
  connect(ui_->attachLocal, &QPushButton::clicked, this, &Widget::videoClicked);
  connect(ui_->audioBtn, &QPushButton::clicked, this, &Widget::audioClicked);
  connect(ui_->leaveBtn, &QPushButton::clicked, this, &Widget::leaveClicked);
  connect(&engineLister_, &engineLister::initialised, this, &Widget::onInitResult);
  probeLibrary();
}

Widget::~Widget() {
  // First, because the listeners have to let go of the room and the renders while both exist.
  // leave() may make fresh renders, which go next, and the engine is released last.
  leave();
  local_.reset();  // Before the widgets that they are in.
  remote_.reset();
  IWYLEngine::Instance()->release();
}

/// All that the window gains is for the two videos.
void Widget::resizeEvent(QResizeEvent* event) {
  const QSize before = event->oldSize(), now = event->size();
  if (!before.isValid()) return;  // It has just opened.
  const int wider = now.width() - before.width(), higher = now.height() - before.height();
  // The difference of the halves, not half the difference: growing from 800 to 801 and then to 802
  // gives 0 and 1, where halving each step would give 0 twice and the middle would drift.
  const int middle = now.width() / 2 - before.width() / 2;
  const auto stretch = [&](QWidget* area, int left, int right) {
    area->setGeometry(area->geometry().adjusted(left, 0, right, higher));
  };
  // The left video's right edge and the right video's left edge move by the same amount, so the
  // gap between them stays.
  stretch(ui_->localRender, 0, middle);
  stretch(ui_->remoteRender, middle, wider);
  for (QWidget* below : std::initializer_list<QWidget*>{ui_->engBtn, ui_->joinBtn, ui_->leaveBtn, ui_->attachLocal,
                                                        ui_->audioBtn, ui_->errLab}) {
    below->move(below->x(), below->y() + higher);
  }
}

void Widget::initEngClicked() {
  IWYLEngine::setLogParams("verbose", settings_.log);
  showWaiting();
  const int result = IWYLEngine::Instance()->init(&engineLister_, ui_->serverText->text().toStdString(),
                                                  settings_.accessKey, settings_.secretKey);
  if (result != WYL_Success) onInitResult(result);
}

void Widget::joinRoomClicked() {
  // Joining again while in a room starts afresh.
  leave();
  room_ = IRoom::obtain(ui_->roomText->text().toStdString());
  if (!room_) return onJoinResult(WYL_Error_Not_Initialized);

  // Before the join: who is there already is told right after it.
  roomLister_ = std::make_unique<RoomLister>(*room_);
  // The listener keeps plain pointers to the renders. They stay valid because leave() destroys the
  // listeners before showNobody() replaces the renders.
  videoLister_ = std::make_unique<VideoLister>(*IMVideo::getVideo(room_), local_.get(), remote_.get());
  audioLister_ = std::make_unique<AudioLister>(*IMAudio::getAudio(room_));
  // stay_ as the receiver brings the call to the window's thread and lets leave() drop what is
  // still queued for it, without touching events meant for the window.
  connect(roomLister_.get(), &RoomLister::joined, &stay_, [this](int result) { onJoinResult(result); });
  connect(roomLister_.get(), &RoomLister::reached, &stay_,
          [this](bool isComplete) { isComplete ? showStatus(tr("房间加入成功")) : showWaiting(); });
  connect(roomLister_.get(), &RoomLister::ended, &stay_, [this](int reason) { onEnded(reason); });
  // Ties a listener's result to its switch. The switch is captured by reference and is a member of
  // the window, so it outlives the connection.
  const auto follow = [this](auto* lister, auto signal, Switch& which, bool on) {
    connect(lister, signal, &stay_, [this, &which, on](int result) { onTurned(which, on, result); });
  };
  follow(videoLister_.get(), &VideoLister::published, camera_, true);
  follow(videoLister_.get(), &VideoLister::unpublished, camera_, false);
  follow(audioLister_.get(), &AudioLister::opened, microphone_, true);
  follow(audioLister_.get(), &AudioLister::closed, microphone_, false);

  room_->setOption(qelv::wyl::ro_rejoin_window, "-1");  // Who has had enough of waiting presses a button.
  showWaiting();
  const int result = room_->join({.userId = settings_.user, .userName = ui_->nameText->text().toStdString()}, "");
  if (result != WYL_Success) onJoinResult(result);
}

void Widget::videoClicked() {
  // There is no module until a join has succeeded, nor after leaving.
  if (!video_) return showStatus(tr("视频模块获取失败，请重试"));
  qDebug() << "publishLocalCameraClicked";
  // Disables the button until onTurned() sets the switch, so a second click cannot send another
  // request before the answer.
  camera_.await();
  const int result = camera_.isOn ? video_->unpublishLocalCamera() : video_->publishLocalCamera();
  // What was wanted is the opposite of the present state, which picks the right text for the
  // error.
  if (result != WYL_Success) onTurned(camera_, !camera_.isOn, result);
}

void Widget::audioClicked() {
  if (!audio_) return showStatus(tr("音频模块获取失败，请重试"));
  qDebug() << "publishLocalMicClicked";
  microphone_.await();
  const int result = microphone_.isOn ? audio_->closeMicrophone() : audio_->openMicrophone();
  if (result != WYL_Success) onTurned(microphone_, !microphone_.isOn, result);
}

void Widget::leaveClicked() {
  if (!room_) return;
  leave();
  showStatus(tr("已离开房间"));
}

void Widget::onInitResult(int result) {
  if (result != WYL_Success) return showError(tr("初始化引失败"), result);
  showStatus(tr("初始化引擎成功"));
}

void Widget::onJoinResult(int result) {
  if (result != WYL_Success) return showError(tr("房间加入失败"), result);
  video_ = IMVideo::getVideo(room_);
  audio_ = IMAudio::getAudio(room_);
  showStatus(tr("房间加入成功"));
}

void Widget::onEnded(int reason) {
  // Before the message, since leave() empties the call and the error should be what remains to
  // read.
  leave();
  showError(ui_->leaveBtn->text(), reason);
}

void Widget::onTurned(Switch& which, bool on, int result) {
  if (result != WYL_Success) showError(on ? which.turnOn : which.turnOff, result);
  // A failure keeps the state as it was, but set() is still needed to enable the button again.
  which.set(result == WYL_Success ? on : which.isOn);
}

void Widget::leave() {
  // Without a room there is nothing to undo, so the destructor and joinRoomClicked() can call this
  // at any time.
  if (!room_) return;
  room_->leave(0);
  // The listeners' destructors still use the room and its modules to sign off, so they go before
  // room_ is cleared.
  roomLister_.reset();
  videoLister_.reset();
  audioLister_.reset();
  // After the listeners are gone, as they could otherwise queue something new. Without it, a late
  // result could alter the switches of the next call.
  QCoreApplication::removePostedEvents(&stay_);  // What they told before that.
  room_ = nullptr;
  video_ = nullptr;
  audio_ = nullptr;
  camera_.set(false);
  microphone_.set(false);
  showNobody();
}

/// Fresh renders: those of a call end with a black picture.
void Widget::showNobody() {
  // The new render is made before the assignment destroys the old one.
  local_ = renderIn(*ui_->localRender);
  remote_ = renderIn(*ui_->remoteRender);
}

void Widget::showWaiting() { showStatus(tr("正在连接，请稍候")); }

void Widget::showStatus(const QString& text) {
  ui_->errLab->setText(text);
  // Fits the label to its new text, which may be longer than the last.
  ui_->errLab->adjustSize();
}

void Widget::showError(const QString& what, int result) {
  const std::string meaning = IWYLEngine::getErrorMessage(result);  // Services have results of their own.
  // A result without a message is shown as its number.
  showStatus(what + ": " + (meaning.empty() ? QString::number(result) : QString::fromStdString(meaning)));
}

void Widget::Switch::await() {
  if (button->hasFocus()) button->window()->setFocus();  // Or a field gets it, and what is typed next.
  button->setEnabled(false);
}

void Widget::Switch::set(bool on) {
  isOn = on;
  button->setText(on ? turnOff : turnOn);
  // Enabled first, because a disabled button cannot take the focus. It gets the focus back only if
  // the window itself still has it, not when the user has gone to another field meanwhile.
  button->setEnabled(true);
  if (button->window()->hasFocus()) button->setFocus();
}
