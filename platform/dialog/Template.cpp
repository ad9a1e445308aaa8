/*
 * Turns the packed bytes of a dialog template into a DialogTemplate, in one pass from front to
 * back. A single offset runs through header, names, font and items, so the reads must stand in the
 * order of the fields in memory. A read beyond the end yields zero or an empty text and clears a
 * flag that stays cleared; the result is given out only if the flag still stands at the end. Item
 * data points into the given bytes, which must outlive the result.
 */
#include "platform/dialog/Template.h"

#include <algorithm>
#include <cstdint>

#include "platform/ByteReader.h"

namespace platform {

namespace {

constexpr DWORD kHasFont = 0x40;  // DS_SETFONT

class Reader {
 public:
  explicit Reader(std::span<const BYTE> bytes) : m_reader(bytes) {}

  std::optional<DialogTemplate> Read() {
    // In the classic form this word is the upper half of the style, which is why the offset stays
    // at 0 there.
    m_isExtended = m_reader.U16(2) == 0xFFFF;
    DialogTemplate dialog = {};
    if (m_isExtended) {
      m_at = 8;
      dialog.exStyle = Next<DWORD>();
      dialog.style = Next<DWORD>();
    } else {
      dialog.style = Next<DWORD>();
      dialog.exStyle = Next<DWORD>();
    }
    int count = Next<WORD>();
    dialog.x = Next<int16_t>();
    dialog.y = Next<int16_t>();
    dialog.width = Next<int16_t>();
    dialog.height = Next<int16_t>();
    NextName();  // the menu: dialogs have none here
    dialog.windowClass = NextName();
    dialog.title = NextText();
    if (dialog.style & kHasFont) dialog.font = NextFont();
    for (int i = 0; i < count && m_isWhole; ++i) dialog.items.push_back(NextItem());
    return m_isWhole ? std::optional(std::move(dialog)) : std::nullopt;
  }

 private:
  template <class T>
  T Next() {
    auto value = m_reader.Get<T>(m_at);
    m_isWhole = m_isWhole && value;
    m_at += sizeof(T);
    return value.value_or(T{});
  }

  std::u16string NextText() {
    auto text = m_reader.Text<char16_t>(m_at);
    m_isWhole = m_isWhole && text;
    if (!text) return {};
    // The ending zero counts too: "OK" moves the offset by 6 bytes.
    m_at += (text->size() + 1) * sizeof(char16_t);
    return *text;
  }

  TemplateName NextName() {
    if (m_reader.U16(m_at) != 0xFFFF) return {0, NextText()};
    m_at += 2;
    return {Next<WORD>(), {}};
  }

  LOGFONTW NextFont() {
    LOGFONTW font = {.lfHeight = Next<WORD>(), .lfWeight = 400, .lfCharSet = DEFAULT_CHARSET};
    if (m_isExtended) {
      if (WORD weight = Next<WORD>()) font.lfWeight = weight;
      font.lfItalic = Next<BYTE>();
      font.lfCharSet = Next<BYTE>();
    }
    std::u16string face = NextText();
    // The struct began as zeros, so a face name that is cut still ends with one.
    std::copy_n(face.begin(), std::min<size_t>(face.size(), LF_FACESIZE - 1), font.lfFaceName);
    return font;
  }

  TemplateItem NextItem() {
    // Items start at multiples of four, counted from the template's first byte: 61 goes to 64, and
    // 64 stays.
    m_at = (m_at + 3) & ~size_t{3};
    TemplateItem item = {};
    if (m_isExtended) {
      m_at += 4;  // the help number
      item.exStyle = Next<DWORD>();
      item.style = Next<DWORD>();
    } else {
      item.style = Next<DWORD>();
      item.exStyle = Next<DWORD>();
    }
    item.x = Next<int16_t>();
    item.y = Next<int16_t>();
    item.width = Next<int16_t>();
    item.height = Next<int16_t>();
    // The sign is kept, so a classic 0xFFFF becomes 0xFFFFFFFF, the same -1 that the extended form
    // stores in full.
    item.id = m_isExtended ? Next<DWORD>() : static_cast<DWORD>(Next<int16_t>());
    item.windowClass = NextName();
    item.title = NextName();
    size_t size = Next<WORD>();
    if (!m_isExtended && size >= 2) size -= 2;  // the classic count includes itself
    if (auto data = m_reader.Part(m_at, size))
      item.data = *data;
    else
      m_isWhole = false;
    m_at += size;
    return item;
  }

  ByteReader m_reader;
  size_t m_at = 0;
  bool m_isExtended = false, m_isWhole = true;
};

}  // namespace

std::span<const BYTE> TemplateBytes(const DLGTEMPLATE* dialog) {
  return {reinterpret_cast<const BYTE*>(dialog), dialog ? size_t{PTRDIFF_MAX} : 0};
}

std::optional<DialogTemplate> ReadDialogTemplate(std::span<const BYTE> bytes) { return Reader(bytes).Read(); }

}  // namespace platform
