/*
 * Runs drawings as loops over rows, shared among threads when there is enough to do. DrawBytes
 * checks the pictures and adds source rows to DrawRows, which finds the target's rows and leaves
 * the sharing to ForRows. Row functions may run on several threads at once and in no fixed order,
 * so they must not depend on each other's results.
 */
#include "platform/graphics/MemoryDrawing.h"

#include <algorithm>
#include <atomic>

#include "platform/graphics/Frames.h"
#include "platform/threads/ThreadPool.h"

namespace platform {

bool Covers(const PlacedTexture& picture, TexelKind kind, const RECT& area) {
  const auto& [texture, corner] = picture;
  const RECT all = texture->GetRect();
  return texture->GetKind() == kind && area.left >= corner.x && area.top >= corner.y &&
         area.right <= corner.x + all.right && area.bottom <= corner.y + all.bottom;
}

void ForRows(const RECT& area, size_t bytes, const std::function<void(LONG y)>& row) {
  constexpr size_t kWorthwhile = size_t{1} << 18;
  // A block is about 256 KB of work: rows of 4096 bytes go 64 at a time, longer ones than that
  // limit singly. The inner max keeps 0 bytes from dividing by zero.
  const auto block = static_cast<LONG>(std::max<size_t>(kWorthwhile / std::max<size_t>(bytes, 1), 1));
  std::atomic<LONG> next = area.top;
  std::atomic<bool> isOutOfMemory = false;
  auto work = [&](int) {
    try {
      // Each fetch_add claims a block for one thread alone; the last may reach past the bottom,
      // hence the min.
      for (LONG first; (first = next.fetch_add(block)) < area.bottom;)
        for (LONG y = first; y < std::min(first + block, area.bottom); ++y) row(y);
    } catch (const std::bad_alloc&) {
      // Only a flag leaves the worker. The others finish their rows, and the calling thread throws
      // afterwards.
      isOutOfMemory = true;
    }
  };
  area.bottom - area.top > block ? ShareWork(GetMaxWorkers(), work) : work(0);
  if (isOutOfMemory) throw GraphicsError{E_OUTOFMEMORY};
}

void DrawRows(GlDevice& device, const GlDrawing& drawing,
              const std::function<void(BYTE* result, LONG x, LONG y)>& row) {
  const auto& [target, corner] = drawing.target;
  const RECT& area = drawing.area;
  const bool isWhole = SizeOf(area) == target->GetSize();
  // A drawing that covers part of the target has to keep the pixels around it.
  const PixelRows rows = device.GetRows(*target, isWhole ? GlDevice::Rows::Replace : GlDevice::Rows::Change);
  ForRows(area, rows.pitch, [&](LONG y) { row(rows.At(area.left - corner.x, y - corner.y), area.left, y); });
}

bool DrawBytes(GlDevice& device, const GlDrawing& drawing,
               const std::function<void(const BYTE* source, BYTE* result, int pixels)>& row) {
  const PlacedTexture& source = drawing.inputs[0];
  if (!Covers(source, TexelKind::Bgra8, drawing.area) ||
      !Covers(drawing.target, TexelKind::Bgra8, drawing.area))
    return false;
  const PixelRows rows = device.GetRows(*source.texture, GlDevice::Rows::Read);
  DrawRows(device, drawing, [&](BYTE* result, LONG x, LONG y) {
    row(rows.At(x - source.corner.x, y - source.corner.y), result, drawing.area.right - x);
  });
  return true;
}

}  // namespace platform
