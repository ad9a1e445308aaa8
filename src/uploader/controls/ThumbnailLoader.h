// Fetches thumbnails from the host, one at a time on a thread of its own, those on the screen first.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "imaging/core/DIBHandle.h"
#include "uploader/host/HostContract.h"

// One photo in the list.
struct CThumbnailItem {
  CThumbnailItem(std::u16string file, void* value, COLORREF normal, COLORREF selected)
      : path(std::move(file)), data(value), color(normal), selectedColor(selected) {}

  // Both answer the new angle, counted from how the photo lies in its file.
  int RotateRight() { return Turn(90); }
  int RotateLeft() { return Turn(-90); }
  CDIBHandle GetImage();
  void SetImage(CDIBHandle newImage);

  const std::u16string path;
  void* const data;
  COLORREF color, selectedColor;
  bool isMarked = false;
  int icon = -1;  // of its type, once it is known
  std::atomic<int> place = 0;
  std::atomic<int> angle = 0;

 private:
  int Turn(int by) {
    int turned = angle + by;
    return angle = turned == 360 || turned == -360 ? 0 : turned;
  }

  std::mutex m_lock;
  CDIBHandle m_image;  // the thumbnail, turned
};

class ThumbnailLoader : public std::enable_shared_from_this<ThumbnailLoader> {
 public:
  // Thumbnails are at most so large, before the photo is turned.
  ThumbnailLoader(const HostCallbacks& host, SIZE size) : m_host(host), m_size(size) {}

  void Start();
  // Waits so long for a host that is at work. Then the thread ends by itself, and what it still gets is
  // thrown away: it touches no image any more.
  void Stop(std::chrono::milliseconds patience);

  void SetList(HWND list) { m_list = list; }
  // The photos from here on are on the screen; -1 while none are.
  void SetFirstVisible(int place) { m_firstVisible = place; }
  void Request(std::shared_ptr<CThumbnailItem> item);
  void DropRequests();

 private:
  static unsigned ThreadProc(void* holder);
  void Run();
  std::shared_ptr<CThumbnailItem> Next();
  void Load(std::shared_ptr<CThumbnailItem> item);

  const HostCallbacks m_host;
  const SIZE m_size;
  std::atomic<HWND> m_list = nullptr;
  std::atomic<int> m_firstVisible = -1;

  std::mutex m_lock;
  std::condition_variable m_changed;
  std::deque<std::shared_ptr<CThumbnailItem>> m_pending;
  bool m_hasEnded = true;
  std::atomic<bool> m_isOver = false;
  std::mutex m_imageLock;  // held while the thread has an image in its hands
};
