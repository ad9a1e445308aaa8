#include "foundation/windows/DialogTemplate.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/ByteReader.h"
#include "platform/GlobalMemory.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/modules/Resources.h"
#include "platform/text/Numbers.h"

namespace {

constexpr DWORD DS_SETFONT = 0x40;
constexpr DWORD kSpareBytes = 64;

constexpr size_t AlignItem(size_t at) { return (at + 3) & ~size_t{3}; }

// Where things stand in a template.
struct Layout {
  bool extended;
  size_t style, count, extent;  // offsets in the fixed header
  size_t font, fontEnd, end;    // fontEnd is font when there is none
  size_t attributes;            // bytes of the font field in front of the face
  DWORD styleBits;
  WORD items;
  bool whole;  // false when the bytes end before the template does
};

class LayoutReader {
 public:
  explicit LayoutReader(std::span<const uint8_t> bytes) : m_reader(bytes) {}

  Layout Read() {
    Layout layout{};
    layout.extended = m_reader.U16(2) == 0xFFFF;
    layout.style = layout.extended ? 12 : 0;
    layout.count = layout.extended ? 16 : 8;
    layout.extent = layout.extended ? 22 : 14;
    layout.attributes = layout.extended ? 6 : 2;
    layout.styleBits = m_reader.U32(layout.style).value_or(0);
    layout.items = m_reader.U16(layout.count).value_or(0);

    m_at = layout.extended ? 26 : 18;
    SkipName();  // menu
    SkipName();  // window class
    SkipText();  // caption
    layout.font = m_at;
    if (layout.styleBits & DS_SETFONT) {
      m_at += layout.attributes;
      SkipText();
    }
    layout.fontEnd = m_at;
    for (int i = 0; i < layout.items && m_whole; ++i) SkipItem(layout.extended);
    layout.end = m_at;
    layout.whole = m_whole && m_reader.Part(0, m_at);
    return layout;
  }

 private:
  WORD Next() {
    auto unit = m_reader.U16(m_at);
    m_whole = m_whole && unit;
    m_at += 2;
    return unit.value_or(0);
  }
  void SkipText() {
    while (Next() != 0) {
    }
  }
  // Nothing, a number behind 0xFFFF, or a text.
  void SkipName() {
    WORD first = Next();
    if (first == 0xFFFF)
      Next();
    else if (first != 0)
      SkipText();
  }
  void SkipItem(bool extended) {
    m_at = AlignItem(m_at) + (extended ? 24 : 18);
    SkipName();  // class
    SkipName();  // title
    WORD data = Next();
    m_at += extended || data < 2 ? data : data - 2;  // the classic count includes itself
  }

  platform::ByteReader m_reader;
  size_t m_at = 0;
  bool m_whole = true;
};

Layout ReadLayout(const void* dialog, size_t size) {
  return LayoutReader({static_cast<const uint8_t*>(dialog), size}).Read();
}

// A caller's template comes without its size.
Layout ReadLayout(const DLGTEMPLATE* dialog) { return ReadLayout(dialog, PTRDIFF_MAX); }

template <class T>
void Put(HGLOBAL block, size_t at, T value) {
  std::memcpy(static_cast<uint8_t*>(block) + at, &value, sizeof(T));
}

}  // namespace

CDlgTemplateBlock::CDlgTemplateBlock(const DLGTEMPLATE* dialog) {
  if (dialog) CopyFrom(dialog, MeasureDialogTemplate(dialog));
}

CDlgTemplateBlock::CDlgTemplateBlock(HGLOBAL dialog) {
  if (const void* locked = GlobalLock(dialog)) {
    Layout layout = ReadLayout(locked, GlobalSize(dialog));
    if (layout.whole) CopyFrom(static_cast<const DLGTEMPLATE*>(locked), static_cast<DWORD>(layout.end));
    GlobalUnlock(dialog);
  }
}

CDlgTemplateBlock::~CDlgTemplateBlock() { GlobalFree(m_hBlock); }

int CDlgTemplateBlock::LoadFromResource(HMODULE module, const char16_t* name) {
  HRSRC resource = module ? FindResourceW(module, name, RT_DIALOG) : nullptr;
  if (!resource) return 0;
  auto* dialog = static_cast<const DLGTEMPLATE*>(LockResource(LoadResource(module, resource)));
  return CopyFrom(dialog, SizeofResource(module, resource));
}

int CDlgTemplateBlock::CopyFrom(const DLGTEMPLATE* dialog, DWORD size) {
  if (!ReadLayout(dialog, size).whole) return 0;
  HGLOBAL block = GlobalAlloc(GPTR, size_t{size} + kSpareBytes);
  if (!block) return 0;
  std::memcpy(block, dialog, size);
  GlobalFree(std::exchange(m_hBlock, block));
  m_nSize = size;
  return 1;
}

HGLOBAL CDlgTemplateBlock::Release() {
  m_nSize = 0;
  return std::exchange(m_hBlock, nullptr);
}

bool CDlgTemplateBlock::HasFontInfo() const {
  return m_hBlock && ReadLayout(m_hBlock, m_nSize).styleBits & DS_SETFONT;
}

int CDlgTemplateBlock::ReadFont(std::u16string& face, WORD& pointSize) const {
  if (!HasFontInfo()) return 0;
  Layout layout = ReadLayout(m_hBlock, m_nSize);
  auto* bytes = static_cast<const uint8_t*>(m_hBlock);
  std::memcpy(&pointSize, bytes + layout.font, 2);
  size_t text = layout.font + layout.attributes;
  face.resize((layout.fontEnd - text) / 2 - 1);
  std::memcpy(face.data(), bytes + text, face.size() * 2);
  return 1;
}

int CDlgTemplateBlock::ReplaceFont(const char16_t* face, WORD pointSize) {
  if (!m_hBlock) return 0;
  Layout layout = ReadLayout(m_hBlock, m_nSize);
  size_t faceBytes = (std::char_traits<char16_t>::length(face) + 1) * 2;
  size_t fontEnd = layout.font + layout.attributes + faceBytes;
  size_t oldItems = AlignItem(layout.fontEnd), newItems = AlignItem(fontEnd);
  size_t itemBytes = layout.items ? m_nSize - oldItems : 0;
  size_t size = layout.items ? newItems + itemBytes : fontEnd;

  if (size + kSpareBytes > GlobalSize(m_hBlock)) {
    HGLOBAL larger = GlobalReAlloc(m_hBlock, size + kSpareBytes, GMEM_MOVEABLE | GMEM_ZEROINIT);
    if (!larger) return 0;
    m_hBlock = larger;
  }
  auto* bytes = static_cast<uint8_t*>(m_hBlock);
  if (layout.items) {
    std::memmove(bytes + newItems, bytes + oldItems, itemBytes);
    std::memset(bytes + fontEnd, 0, newItems - fontEnd);
  }
  if (layout.extended && !(layout.styleBits & DS_SETFONT)) {
    constexpr WORD kWeight = 0, kUprightAndDefaultCharset = 0x0100;
    Put(m_hBlock, layout.font + 2, kWeight);
    Put(m_hBlock, layout.font + 4, kUprightAndDefaultCharset);
  }
  Put(m_hBlock, layout.style, layout.styleBits | DS_SETFONT);
  Put(m_hBlock, layout.font, pointSize);
  std::memcpy(bytes + layout.font + layout.attributes, face, faceBytes);
  m_nSize = static_cast<DWORD>(size);
  return 1;
}

void CDlgTemplateBlock::GetDialogUnitSize(SIZE* size) const {
  *size = {};
  if (!m_hBlock) return;
  int16_t extent[2];
  std::memcpy(extent, static_cast<const uint8_t*>(m_hBlock) + ReadLayout(m_hBlock, m_nSize).extent,
              sizeof(extent));
  *size = {extent[0], extent[1]};
}

int CDlgTemplateBlock::UseSystemFont(WORD pointSize) {
  LOGFONTW font = {.lfFaceName = u"System"};
  int usualSize = 10;
  HGDIOBJ stock = GetStockObject(DEFAULT_GUI_FONT);
  if (!stock) stock = GetStockObject(SYSTEM_FONT);
  if (GetObjectW(stock, sizeof font, &font)) {
    HDC screen = GetDC(nullptr);
    if (screen) usualSize = MulDiv(std::abs(font.lfHeight), 72, GetDeviceCaps(screen, LOGPIXELSY));
    ReleaseDC(nullptr, screen);
  }
  return ReplaceFont(font.lfFaceName, pointSize ? pointSize : static_cast<WORD>(usualSize));
}

void CDlgTemplateBlock::GetPixelSize(SIZE* size) const {
  GetDialogUnitSize(size);
  std::u16string face;
  WORD pointSize;
  if (ReadFont(face, pointSize))
    return DialogUnitsToPixels(face.c_str(), pointSize, size->cx, size->cy, size);
  LONG units = GetDialogBaseUnits();
  *size = {size->cx * (units & 0xFFFF) / 4, size->cy * (units >> 16) / 8};
}

void DialogUnitsToPixels(const char16_t* face, int pointSize, int width, int height, SIZE* size) {
  LONG units = GetDialogBaseUnits();
  int unitWidth = units & 0xFFFF, unitHeight = units >> 16;
  if (HDC screen = GetDC(nullptr)) {
    HFONT font = CreateFontW(-MulDiv(pointSize, GetDeviceCaps(screen, LOGPIXELSY), 72), 0, 0, 0, 400, 0, 0, 0,
                             DEFAULT_CHARSET, 0, 0, 0, 0, face);
    HGDIOBJ old = font ? SelectObject(screen, font) : nullptr;
    constexpr std::u16string_view kLetters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    TEXTMETRICW metrics;
    SIZE letters;
    if (old && GetTextMetricsW(screen, &metrics) &&
        GetTextExtentPoint32W(screen, kLetters.data(), static_cast<int>(kLetters.size()), &letters)) {
      unitWidth = (letters.cx + 26) / 52;
      unitHeight = metrics.tmHeight + metrics.tmExternalLeading;
    }
    if (old) SelectObject(screen, old);
    DeleteObject(font);
    ReleaseDC(nullptr, screen);
  }
  *size = {MulDiv(width, unitWidth, 4), MulDiv(height, unitHeight, 8)};
}

DWORD MeasureDialogTemplate(const DLGTEMPLATE* dialog) { return static_cast<DWORD>(ReadLayout(dialog).end); }

const WORD* GetDialogFontField(const DLGTEMPLATE* dialog) {
  return reinterpret_cast<const WORD*>(reinterpret_cast<const uint8_t*>(dialog) + ReadLayout(dialog).font);
}
