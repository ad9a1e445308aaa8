#include "images/ImageTexts.h"

#include "foundation/files/PathHelpers.h"
#include "foundation/text/ResourceStrings.h"
#include "images/Image.h"
#include "platform/text/Strings.h"
#include "platform/text/SystemMessages.h"
#include "platform/text/Unicode.h"
#include "plugins/PlugInManager.h"
#include "resources/PlugInNumbers.h"

namespace {

std::u16string Number(int value) { return platform::Utf16(std::to_string(value)); }

std::u16string Load(int number, HMODULE module) {
  std::u16string text;
  LoadResourceString(text, number, module);
  return text;
}

// What stands behind the size; nothing for other depths.
constexpr struct {
  int depth;
  const char16_t* text;
} kDepths[] = {
    {1, u"x2"},    {2, u"x4"},    {3, u"x8"},    {4, u"x16"},   {5, u"x32"},   {6, u"x64"},
    {7, u"x128"},  {8, u"x256"},  {12, u"x12b"}, {15, u"x15b"}, {16, u"x16b"}, {18, u"x18b"},
    {24, u"x24b"}, {32, u"x32b"}, {48, u"x48b"}, {64, u"x64b"},
};

// Sound and film have a picture of this size in place of one of their own.
bool IsPlaceholder(const ImageCaption& caption) {
  if (!caption.withFormat || caption.size != SIZE{32, 32}) return false;
  const ID_PlugIn* decoder = PlugInManager::Get().FindDecoderByFormatId(caption.formatId);
  if (!decoder) return false;
  return _wcsicmp(decoder->GetFileName(), u"ID_Kestrune.qpx") == 0 ||
         _wcsicmp(decoder->GetFileName(), u"ID_Kestrune2.qpx") == 0;
}

std::u16string DescribeSize(const ImageCaption& caption) {
  std::u16string text;
  if (caption.pageCount > 1) text += Number(caption.pageCount) + u'@';
  text += Number(caption.size.cx) + u'x' + Number(caption.size.cy);
  for (auto& row : kDepths)
    if (row.depth == caption.depth) text += row.text;
  return text + u' ';
}

}  // namespace

std::u16string BuildImageCaptionText(const ImageCaption& caption) {
  std::u16string text = caption.path ? caption.path : u"";
  if (!caption.withFolder) text = FileNameOf(text);
  if (!text.empty()) text += u' ';
  if (caption.size.cx == 0 || caption.size.cy == 0) return ToLower(text);

  if (caption.parenthesize) text += u'(';
  if (!IsPlaceholder(caption)) text += DescribeSize(caption);
  std::u16string format;
  if (caption.withFormat && PlugInManager::Get().GetDecoderFormatText(format, caption.formatId, false))
    text += format;
  if (caption.parenthesize) text += u')';
  return ToLower(text);
}

std::u16string IImage::GetFormatName() const {
  std::u16string name;
  return PlugInManager::Get().GetDecoderFormatText(name, m_info.formatId, false) ? name : u"Unknown";
}

std::u16string IImage::GetErrorText() const {
  return PlugInManager::Get().GetErrorText(kDecoderKind, m_decoder, m_lastResult);
}

std::u16string IImage::GetColorDepthText(HMODULE module) const {
  const Page* page = GetPage(m_currentPage);
  const bool isGrey = page && page->flags & kGrey;
  switch (DWORD bits = page ? page->info.bits * page->info.samples : 0) {
    case 15:
    case 16: return Load(isGrey ? IDS_DEPTH_GREY_HIGH : IDS_DEPTH_HIGH, module);
    case 24:
    case 32: return Load(isGrey ? IDS_DEPTH_GREY_TRUE : IDS_DEPTH_TRUE, module);
    default: {
      if (bits < 1 || bits > 8) return Load(isGrey ? IDS_DEPTH_GREY : IDS_DEPTH_UNKNOWN, module);
      if (!isGrey) return Number(1 << bits);
      char16_t text[80] = {};
      DWORD_PTR levels = DWORD_PTR{1} << bits;
      FormatMessageW(FORMAT_MESSAGE_FROM_STRING | FORMAT_MESSAGE_ARGUMENT_ARRAY,
                     Load(IDS_DEPTH_GREY_LEVELS, module).c_str(), 0, 0, text, std::size(text), &levels);
      return text;
    }
  }
}
