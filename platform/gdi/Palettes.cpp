/*
 * Keeps palettes as shared objects behind handles, with their colours stored as RGBQUAD, the form
 * that bitmap colour tables use. A context takes hold of one through SelectPalette, and
 * GetPaletteEntries turns the colours back into PALETTEENTRY.
 */
#include "platform/gdi/Palettes.h"

#include <algorithm>

#include "platform/gdi/Objects.h"

using namespace platform;

HPALETTE CreatePalette(const LOGPALETTE* palette) {
  if (!palette || palette->palVersion != 0x300 || palette->palNumEntries == 0)
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto object = std::make_shared<Palette>();
  const PALETTEENTRY* entries = palette->palPalEntry;
  // The two structures order their channels differently, so each is named; peFlags is dropped.
  for (int i = 0; i < palette->palNumEntries; ++i)
    object->colors.push_back({entries[i].peBlue, entries[i].peGreen, entries[i].peRed, 0});
  return NewHandle<HPALETTE>(std::move(object));
}

HPALETTE SelectPalette(HDC context, HPALETTE palette, BOOL) {
  auto dc = FromHandle<DeviceContext>(context);
  auto object = FromHandle<Palette>(palette);
  // Both handles must resolve before the context changes.
  if (!dc || !object) return nullptr;
  HGDIOBJ previous = dc->palette.handle;
  // The handle stays beside the object because the next call answers it.
  dc->palette = {palette, std::move(object)};
  return static_cast<HPALETTE>(previous);
}

UINT GetPaletteEntries(HPALETTE palette, UINT first, UINT count, PALETTEENTRY* entries) {
  auto object = FromHandle<Palette>(palette);
  if (!object) return 0;
  auto total = static_cast<UINT>(object->colors.size());
  if (!entries) return total;
  if (first >= total) return 0;
  // `first` is below `total` here, so the difference can't wrap: 16 entries from 10 on leave at
  // most 6.
  count = std::min(count, total - first);
  for (UINT i = 0; i < count; ++i) {
    const RGBQUAD& color = object->colors[first + i];
    entries[i] = {color.rgbRed, color.rgbGreen, color.rgbBlue, 0};
  }
  return count;
}
