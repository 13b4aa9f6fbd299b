#include "annotationcallbacks.h"

#include "jsonline.h"

void AnnotationCallbacks::onAnnotationAddNotify(const std::string& boardId, const std::string& json) {
  JsonLine("callback", "onAnnotationAddNotify").add("boardId", boardId).add("json", json);
}

void AnnotationCallbacks::onAnnotationUpdateNotify(const std::string& boardId, const std::string& annotationId,
                                                   const std::string& json) {
  JsonLine("callback", "onAnnotationUpdateNotify")
      .add("boardId", boardId)
      .add("annotationId", annotationId)
      .add("json", json);
}

void AnnotationCallbacks::onAnnotationDelNotify(const std::string& boardId, const std::string& annotationId) {
  JsonLine("callback", "onAnnotationDelNotify").add("boardId", boardId).add("annotationId", annotationId);
}

void AnnotationCallbacks::onAnnotationClearNotify(const std::string& boardId, const std::string& userId) {
  JsonLine("callback", "onAnnotationClearNotify").add("boardId", boardId).add("userId", userId);
}
