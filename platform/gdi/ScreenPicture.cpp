/*
 * Keeps one bitmap for everything drawn on the screen and lends it to one thread at a time.
 * DrawOnScreen takes the lock, creates the bitmap if needed and ties the context to it; the Turn
 * behind its result shows the drawing and then unlocks.
 */
#include "platform/gdi/ScreenPicture.h"

#include <mutex>

#include "platform/desktop/Desktop.h"

namespace platform {
namespace {

struct ScreenPicture {
  std::recursive_mutex lock;  // a part of the screen can be copied to another
  std::shared_ptr<Bitmap> bitmap;
  std::shared_ptr<RECT> drawn;
};

ScreenPicture& ThePicture() {
  static auto* picture = new ScreenPicture;  // threads may draw until the process ends
  return *picture;
}

struct Turn {
  ~Turn() {
    // Members are destroyed after this body, so the lock is still held while the desktop shows the
    // picture.
    if (!IsEmpty(*context->drawn)) desktop.ShowDrawing(context->bitmap.object, *context->drawn);
  }

  std::unique_lock<std::recursive_mutex> lock;
  Desktop& desktop;
  std::shared_ptr<DeviceContext> context;
};

}  // namespace

std::shared_ptr<DeviceContext> DrawOnScreen(std::shared_ptr<DeviceContext> context) {
  Desktop* desktop = GetDesktop();
  if (!desktop) return nullptr;
  ScreenPicture& screen = ThePicture();
  std::unique_lock guard(screen.lock);
  if (!screen.bitmap) {
    SIZE size = desktop->GetScreenSize();
    screen.bitmap = NewBitmap({size.cx, size.cy, true, PixelLayout::Rgb32, {}});
    screen.drawn = std::make_shared<RECT>();
  }
  if (!screen.bitmap) return nullptr;
  // Also true for a context tied to a forgotten bitmap. Its clip is taken out before DrawOn and
  // then cut to the rectangle that DrawOn sets.
  if (context->bitmap.object != screen.bitmap) {
    RectList clip = std::move(context->clip);
    context->DrawOn(screen.bitmap, nullptr);
    context->clip = Within(clip, context->clip.front());
    context->drawn = screen.drawn;
  }
  DeviceContext* ready = context.get();
  // The result points at the context but owns the Turn, so dropping the last copy runs ~Turn.
  return {std::shared_ptr<Turn>(new Turn{std::move(guard), *desktop, std::move(context)}), ready};
}

void ForgetScreenPicture() {
  std::lock_guard guard(ThePicture().lock);
  ThePicture().bitmap = nullptr;
}

}  // namespace platform
