// Where a texture's pixels lie, and how they come and go.
#include <cstring>

#include "platform/PixelBlocks.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/MemoryDrawing.h"

namespace platform {
namespace {

// Where rows are copied from. Without a first row the pitch is not used.
struct Lines {
  const BYTE* first;  // null for nothing but zeros
  size_t pitch;
};

// Rows of `size` bytes.
void CopyLines(const Lines& from, BYTE* to, size_t pitch, size_t size, int count) {
  // Each row depends on its own number alone, so their order doesn't matter.
  ForRows({0, 0, 0, count}, size, [&](LONG line) {
    const auto y = static_cast<size_t>(line);
    if (from.first)
      std::memcpy(to + pitch * y, from.first + from.pitch * y, size);
    else
      std::memset(to + pitch * y, 0, size);
  });
}

}  // namespace

// The block carries its own deleter, so whichever owner lets go last frees it properly.
std::shared_ptr<BYTE> NewBlock(size_t size) {
  std::shared_ptr<BYTE> block(NewPixels(size), DeletePixels);
  if (!block) throw GraphicsError{E_OUTOFMEMORY};
  return block;
}

// Brings the pixels into memory and copies on write: rows shared with another texture or a caller
// of GetCopy are replaced by a block of the texture's own before they may change. With
// Rows::Replace the old pixels aren't fetched, so the caller must write them all.
PixelRows GlDevice::GetRows(const Texture& texture, Rows purpose) {
  Scope scope(*this);
  const size_t pitch = texture.GetPitch();
  if (!texture.m_rows || (purpose != Rows::Read && texture.m_rows.use_count() > 1)) {
    auto rows = NewBlock(texture.GetBytes());
    // Must come before the new rows are stored and the name is given back, since Read takes the
    // pixels from there. It opens a Scope inside this one, so scopes must nest.
    if (purpose != Rows::Replace) Read(texture, texture.GetRect(), rows.get(), pitch);
    texture.m_rows = std::move(rows);
    GiveNameBack(texture);
  }
  // The colour of the last Clear no longer holds once somebody may write.
  if (purpose != Rows::Read) texture.m_color.reset();
  return {texture.m_rows.get(), pitch, texture.m_kind};
}

std::shared_ptr<const BYTE> GlDevice::GetCopy(const Texture& texture) {
  Scope scope(*this);
  // Shares the block instead of copying it. A later change sees the second owner and moves to a
  // new block, so the caller's pixels stay as they are.
  if (texture.m_rows) return texture.m_rows;
  auto rows = NewBlock(texture.GetBytes());
  Read(texture, texture.GetRect(), rows.get(), texture.GetPitch());
  return rows;
}

// Copies no pixels between the two: both hold the same rows until one is changed. They must agree
// in size and kind, as the rows are taken over unconverted.
void GlDevice::Copy(const Texture& from, const Texture& to) {
  Scope scope(*this);
  GetRows(from, Rows::Read);
  GiveNameBack(to);
  to.m_rows = from.m_rows;
  to.m_color = from.m_color;
}

void GlDevice::Write(const Texture& texture, const RECT& area, const void* pixels, size_t pitch) {
  Scope scope(*this);
  const bool isWhole = SizeOf(area) == texture.m_size;
  // Even in software, a partial change is made on the device if the texture is there, which saves
  // fetching all the rest.
  if (!IsSoftware() || (texture.m_name && !isWhole)) {
    MoveToDevice(texture);
    texture.m_color.reset();
    return WriteThere(texture, area, pixels, pitch);
  }
  const PixelRows rows = GetRows(texture, isWhole ? Rows::Replace : Rows::Change);
  CopyLines({static_cast<const BYTE*>(pixels), pitch}, rows.At(area.left, area.top), rows.pitch,
            BytesOf(rows.kind) * SizeOf(area).width, area.bottom - area.top);
}

void GlDevice::Read(const Texture& texture, const RECT& area, void* pixels, size_t pitch) {
  Scope scope(*this);
  // A blank texture has neither rows nor a name; its null first row makes CopyLines write zeros.
  const bool isHere = texture.m_rows || (!texture.m_name && texture.IsBlank());
  if (!isHere) {
    MoveToDevice(texture);
    return ReadThere(texture, area, pixels, pitch);
  }
  const PixelRows rows = {texture.m_rows.get(), texture.GetPitch(), texture.m_kind};
  CopyLines({rows.first ? rows.At(area.left, area.top) : nullptr, rows.pitch}, static_cast<BYTE*>(pixels),
            pitch, BytesOf(rows.kind) * SizeOf(area).width, area.bottom - area.top);
}

void GlDevice::Clear(const Texture& texture, const D2D1_COLOR_F& color) {
  Scope scope(*this);
  if (!IsSoftware()) MoveToDevice(texture);
  // Rows are dropped, not overwritten, so others who share them keep their pixels. Without a name,
  // the colour set below is then all that is left of the picture.
  texture.m_rows.reset();
  if (texture.m_name) ClearThere(texture, color);
  texture.m_color = color;
}

}  // namespace platform
