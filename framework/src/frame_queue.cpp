#include "zilo/frame_queue.h"

#include <utility>

FrameQueue& FrameQueue::OutProcess() {
  static FrameQueue queue;
  return queue;
}

FrameQueue& FrameQueue::InProcess() {
  static FrameQueue queue;
  return queue;
}

bool FrameQueue::Push(QueuedFrame frame) {
  if (frames_.size() >= capacity_) return false;
  frames_.push_back(std::move(frame));
  return true;
}

bool FrameQueue::Pop(QueuedFrame* frame) {
  if (frames_.empty()) return false;
  *frame = std::move(frames_.front());
  frames_.pop_front();
  return true;
}
