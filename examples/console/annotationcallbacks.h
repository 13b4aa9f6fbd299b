#ifndef EXAMPLES_CONSOLE_ANNOTATIONCALLBACKS_H_
#define EXAMPLES_CONSOLE_ANNOTATIONCALLBACKS_H_

#include <string>

#include "wyl/imannotationinternal.h"

/// Prints every callback about the drawings on a room's boards.
class AnnotationCallbacks final : public qelv::wyl::IMAnnotationInternal::IListener {
 public:
  void listenTo(qelv::wyl::IRoom* room) {
    qelv::wyl::IMAnnotationInternal::getAnnotationInternal(room)->setListener(this);
  }

 private:
  // What comes with the objects themselves says the same.
  using IListener::onAnnotationAddNotify;
  using IListener::onAnnotationUpdateNotify;

  void onAnnotationAddNotify(const std::string& boardId, const std::string& json) override;
  void onAnnotationUpdateNotify(const std::string& boardId, const std::string& annotationId,
                                const std::string& json) override;
  void onAnnotationDelNotify(const std::string& boardId, const std::string& annotationId) override;
  void onAnnotationClearNotify(const std::string& boardId, const std::string& userId) override;
};

#endif  // EXAMPLES_CONSOLE_ANNOTATIONCALLBACKS_H_
