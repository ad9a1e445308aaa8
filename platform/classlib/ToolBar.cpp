#include "platform/classlib/ToolBar.h"

#include <algorithm>

#include "platform/ByteReader.h"
#include "platform/classlib/Dialog.h"
#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/LoadImages.h"
#include "platform/modules/Resources.h"
#include "platform/window/SystemSettings.h"

namespace {

using platform::ByteReader;

std::span<const BYTE> BytesOf(HINSTANCE module, HRSRC resource) {
  auto* bytes = static_cast<const BYTE*>(LockResource(LoadResource(module, resource)));
  return {bytes, bytes ? SizeofResource(module, resource) : 0};
}

}  // namespace

HINSTANCE AfxFindResourceHandle(const char16_t* name, const char16_t* type) {
  HINSTANCE module = AfxGetResourceHandle();
  return FindResourceW(module, name, type) ? module : nullptr;
}

BOOL CToolBar::LoadToolBar(UINT id) {
  const char16_t* name = MAKEINTRESOURCEW(static_cast<int>(id));
  HINSTANCE module = AfxFindResourceHandle(name, RT_TOOLBAR);
  HRSRC resource = FindResourceW(module, name, RT_TOOLBAR);
  if (!resource) return FALSE;
  // Version, size of a picture, how many commands, and these.
  constexpr size_t kHeader = 8;
  ByteReader reader(BytesOf(module, resource));
  auto width = reader.U16(2), height = reader.U16(4), count = reader.U16(6);
  if (!count || !reader.Part(kHeader, size_t{2} * *count)) return FALSE;
  std::vector<UINT> commands;
  for (size_t i = 0; i < *count; ++i) commands.push_back(*reader.U16(kHeader + 2 * i));
  m_sizeImage = {*width, *height};
  return SetButtons(commands.data(), *count);
}

BOOL CToolBar::SetButtons(const UINT* commands, int count) {
  m_commands.assign(commands, commands + count);
  return TRUE;
}

int CToolBar::CommandToIndex(UINT command) const {
  auto found = std::ranges::find(m_commands, command);
  return found == m_commands.end() ? -1 : static_cast<int>(found - m_commands.begin());
}

void CToolBar::GetButtonInfo(int index, UINT& command, UINT& style, int& picture) const {
  auto button = m_commands.begin() + index;
  command = *button;
  style = command ? TBBS_BUTTON : TBBS_SEPARATOR;
  picture =
      command ? static_cast<int>(std::count_if(m_commands.begin(), button, [](UINT c) { return c; })) : 0;
}

COLORREF platform::ToSystemColor(COLORREF color) {
  switch (color) {
    case RGB(0, 0, 0): return GetSysColor(COLOR_BTNTEXT);
    case RGB(128, 128, 128): return GetSysColor(COLOR_3DSHADOW);
    case RGB(192, 192, 192): return GetSysColor(COLOR_3DFACE);
    case RGB(255, 255, 255): return GetSysColor(COLOR_3DHIGHLIGHT);
    default: return color;
  }
}

HBITMAP AfxLoadSysColorBitmap(HINSTANCE module, HRSRC resource) {
  HBITMAP bitmap = platform::ReadBitmapResource(BytesOf(module, resource));
  if (!bitmap) return nullptr;
  CMemoryDC context;
  SelectedObject used(context, bitmap);
  RGBQUAD colors[256];
  UINT count = GetDIBColorTable(context, 0, 256, colors);
  for (RGBQUAD& c : std::span(colors, count)) {
    COLORREF color = platform::ToSystemColor(RGB(c.rgbRed, c.rgbGreen, c.rgbBlue));
    c = {GetBValue(color), GetGValue(color), GetRValue(color), 0};
  }
  SetDIBColorTable(context, 0, count, colors);
  return bitmap;
}
