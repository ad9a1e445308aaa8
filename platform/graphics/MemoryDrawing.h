// Drawing by loops over rows, where no graphics card is there to draw faster.
#pragma once

#include <functional>

#include "platform/graphics/GlDevice.h"

namespace platform {

// What a transform besides its shader may be, for pictures that need little. Both make the same picture, but
// for a level where a value lies between two.
struct MemoryDrawing {
  virtual ~MemoryDrawing() = default;
  // False for what is left to the shader.
  virtual bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const = 0;
  // Whether pictures that only such drawings read may be of bytes. What adds them up needs finer steps.
  virtual bool IsForBytes() const { return true; }
};

// Whether all of the area is there, in pixels of this kind.
bool Covers(const PlacedTexture& picture, TexelKind kind, const RECT& area);

// Calls row(y) for each row of the area; `bytes` tells how much one of them is about, so that little work
// stays on this thread. Throws when one of them lacks memory.
void ForRows(const RECT& area, size_t bytes, const std::function<void(LONG y)>& row);

// Calls row(result, x, y) where each row of the drawing starts.
void DrawRows(GlDevice& device, const GlDrawing& drawing,
              const std::function<void(BYTE* result, LONG x, LONG y)>& row);

// Calls row(source, result, pixels) for each row of a drawing that makes bytes of bytes at the same place.
// False for other drawings.
bool DrawBytes(GlDevice& device, const GlDrawing& drawing,
               const std::function<void(const BYTE* source, BYTE* result, int pixels)>& row);

}  // namespace platform
