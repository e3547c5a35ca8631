#pragma once

#include <cstddef>
#include <deque>
#include <string>

struct QueuedFrame {
  std::string ip;
  unsigned port = 0;
  std::string bytes;
};

// Frames on their way out. Nothing sends them here: the host takes them from the
// queue.
class FrameQueue {
 public:
  static FrameQueue& OutProcess();  // requests to other processes
  static FrameQueue& InProcess();   // answers on the connections of their requests

  void SetCapacity(size_t frames) { capacity_ = frames; }
  bool Push(QueuedFrame frame);  // false when full
  bool Pop(QueuedFrame* frame);  // false when empty

 private:
  std::deque<QueuedFrame> frames_;
  size_t capacity_ = 1024;
};
