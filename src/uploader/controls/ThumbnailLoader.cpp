#include "uploader/controls/ThumbnailLoader.h"

#include <algorithm>
#include <utility>

#include "foundation/system/DebugOutput.h"
#include "imaging/processing/FlipRotate.h"
#include "platform/GlobalMemory.h"
#include "platform/Handles.h"
#include "platform/controls/ListView.h"
#include "platform/threads/Threads.h"
#include "platform/window/Messages.h"
#include "uploader/controls/HostThumbnail.h"

CDIBHandle CThumbnailItem::GetImage() {
  std::lock_guard guard(m_lock);
  return m_image;
}

void CThumbnailItem::SetImage(CDIBHandle newImage) {
  std::lock_guard guard(m_lock);
  m_image = std::move(newImage);
}

// A thread of the platform's keeps this module loaded for as long as it runs.
void ThumbnailLoader::Start() {
  auto* self = new std::shared_ptr<ThumbnailLoader>(shared_from_this());
  m_hasEnded = false;
  uintptr_t thread = _beginthreadex(nullptr, 0, ThreadProc, self, 0, nullptr);
  if (thread) {
    CloseHandle(reinterpret_cast<HANDLE>(thread));
  } else {
    m_hasEnded = true;
    delete self;
  }
}

unsigned ThumbnailLoader::ThreadProc(void* holder) {
  std::unique_ptr<std::shared_ptr<ThumbnailLoader>> self(
      static_cast<std::shared_ptr<ThumbnailLoader>*>(holder));
  (*self)->Run();
  return 0;
}

void ThumbnailLoader::Stop(std::chrono::milliseconds patience) {
  {
    std::unique_lock guard(m_lock);
    m_isOver = true;
    m_pending.clear();
    m_changed.notify_all();
    if (m_changed.wait_for(guard, patience, [&] { return m_hasEnded; })) return;
  }
  std::lock_guard images(m_imageLock);
}

void ThumbnailLoader::Request(std::shared_ptr<CThumbnailItem> item) {
  std::lock_guard guard(m_lock);
  m_pending.push_back(std::move(item));
  m_changed.notify_all();
}

void ThumbnailLoader::DropRequests() {
  std::lock_guard guard(m_lock);
  m_pending.clear();
}

std::shared_ptr<CThumbnailItem> ThumbnailLoader::Next() {
  std::unique_lock guard(m_lock);
  m_changed.wait(guard, [&] { return m_isOver || !m_pending.empty(); });
  if (m_isOver) return nullptr;
  // The first from the top of the screen on, else the oldest.
  auto next = m_pending.begin();
  int first = m_firstVisible;
  auto isBehind = [&](const auto& item) { return first >= 0 && item->place >= first; };
  for (auto one = m_pending.begin(); one != m_pending.end(); ++one)
    if (isBehind(*one) && (!isBehind(*next) || (*one)->place < (*next)->place)) next = one;
  auto item = std::move(*next);
  m_pending.erase(next);
  return item;
}

void ThumbnailLoader::Run() {
  while (auto item = Next()) {
    try {
      Load(std::move(item));
    } catch (...) {
      DebugPrintException(u"ThumbnailLoader");  // the photo stays without its picture
    }
  }
  std::lock_guard guard(m_lock);
  m_hasEnded = true;
  m_changed.notify_all();
}

void ThumbnailLoader::Load(std::shared_ptr<CThumbnailItem> item) {
  const std::u16string file = item->path;
  const int angle = item->angle;
  SIZE size = angle % 180 == 0 ? m_size : SIZE{m_size.cy, m_size.cx};
  // The list may drop the photo while the host works.
  std::weak_ptr<CThumbnailItem> photo = std::exchange(item, nullptr);
  HGLOBAL bitmap = AskHostForThumbnail(m_host, file, size);
  if (!bitmap) return;

  std::lock_guard guard(m_imageLock);
  auto target = m_isOver ? nullptr : photo.lock();
  if (!target) {
    GlobalFree(bitmap);
    return;
  }
  CDIBHandle image = TakeThumbnail(bitmap);
  if (image && angle != 0) image = RotateDIBRightAngle(image, angle);
  if (image.IsNull()) return;
  target->SetImage(std::move(image));
  auto place = static_cast<WPARAM>(target->place.load());
  PostMessageW(m_list, LVM_REDRAWITEMS, place, static_cast<LPARAM>(place));
}
