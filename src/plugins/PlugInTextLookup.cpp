// What the user reads of plug-ins: the filters of file dialogs, and what result codes mean.
#include <algorithm>

#include "foundation/text/ResourceStrings.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"
#include "plugins/PlugInManager.h"
#include "plugins/PlugInSettings.h"
#include "resources/PlugInNumbers.h"

namespace {

std::u16string Wide(const std::string& text) { return platform::FromCodePage(CP_ACP, text); }

template <class Format, class Name>
void SortByShortName(std::vector<Format>& formats, const Name& name) {
  // The sort is stable, so formats with equal short names stay in the order in which their
  // plug-ins were asked.
  std::stable_sort(formats.begin(), formats.end(),
                   [&](auto& a, auto& b) { return CompareFormatShortNames(name(a), name(b)) < 0; });
}

// The text numbers for the codes 0, -1, -2 ... of each kind. A kind without a row has no texts of its own.
struct {
  PlugInKindMask kind;
  // The index is the negated code: -5 from a decoder picks texts[5], 6747. Places without a text
  // of their own hold 6743, the value of IDS_UNKNOWN_ERROR. A new row must fill them too, since an
  // omitted place would be 0.
  short texts[14];
} constexpr kErrorTexts[] = {
    {kDecoderPlugIns, {6742, 6743, 6744, 6745, 6746, 6747, 6748, 6749, 6750, 6751, 6752, 6757, 6743, 6743}},
    {kEncoderPlugIns, {6742, 6743, 6744, 6745, 6746, 6761, 6750, 6757, 6762, 6763, 6748, 6764, 6743, 6765}},
    {kArchivePlugIns, {6742, 6748, 6749, 6747, 6754, 6745, 6755, 6746, 6756, 6757, 6743, 6758, 6743, 6743}},
    {kDevicePlugIns, {6742, 6744, 6746, 6743, 6745, 6757, 6760, 6743, 6743, 6743, 6743, 6743, 6743, 6743}},
    {kCommandPlugIns, {6742, 6743, 6744, 6745, 6746, 6759, 6757, 6743, 6743, 6743, 6743, 6743, 6743, 6743}},
};

}  // namespace

// With descriptions, each format gets its own pair of label and patterns; without, one pair covers
// them all. Each part ends in a null, and one more null closes the list.
std::u16string PlugInManager::BuildDecoderFilter(bool descriptions) const {
  std::vector<IDP_FormatInfoS> formats;
  for (ID_PlugIn* decoder : GetPlugIns<ID_PlugIn>()) {
    auto description = decoder->GetUsableDescription();
    if (!description) continue;
    formats.insert(formats.end(), description->formats.begin(), description->formats.end());
  }
  SortByShortName(formats, [](auto& format) { return format.shortName.c_str(); });

  std::u16string filter, all;
  for (const IDP_FormatInfoS& format : formats) {
    std::u16string patterns;
    for (const std::string& extension : format.extensions) patterns += u"*." + Wide(extension) + u';';
    // The last semicolon stays here, as it parts this format from the next; in `patterns` it is
    // cut off below, so jpg and jpeg give "*.jpg;*.jpeg".
    all += patterns;
    if (!descriptions) continue;
    if (!patterns.empty()) patterns.pop_back();
    std::u16string name = Wide(format.shortName);
    for (char16_t& c : name) c = towupper(c);
    filter += name + u' ' + Wide(format.description) + u" (" + patterns + u')' + u'\0' + patterns + u'\0';
  }
  if (!descriptions) {
    LoadResourceString(filter, IDS_ALL_FORMATS, g_plugInSettings.resources);
    if (!all.empty()) all.pop_back();
    filter += u'\0' + all + u'\0';
  }
  return filter + u'\0';
}

// The index counts the sorted pairs from 0. It is also 0 when no format has the selected id, so
// the caller can't tell that from a match in the first place.
std::u16string PlugInManager::BuildEncoderFilter(DWORD selectedId, DWORD flags, int* selectedIndex) const {
  enum { kWithDng = 2, kWithRaw = 4, kWithOwn = 16, kOwnFormats = 31 };
  // 31 covers the bits 2, 4 and 16, so this one step turns off all three groups: flags of 22
  // become 0.
  if (!m_ownFormatAllowed) flags &= ~kOwnFormats;
  std::vector<IEP_FormatInfoS> formats;
  for (IE_PlugIn* encoder : GetPlugIns<IE_PlugIn>()) {
    bool isHidden = IsRawDecoderPlugIn(encoder) && !(flags & kWithRaw);
    if (!encoder->GetUsableDescription() || isHidden) continue;
    for (const IEP_FormatInfoS& format : encoder->GetFormats()) {
      if (_stricmp(format.shortName, "DNG") == 0 && !(flags & kWithDng)) continue;
      if (_stricmp(format.shortName, "MIVO") == 0 && !(flags & kWithOwn)) continue;
      formats.push_back(format);
    }
  }
  SortByShortName(formats, [](auto& format) { return format.shortName; });

  std::u16string filter;
  if (selectedIndex) *selectedIndex = 0;
  for (size_t i = 0; i < formats.size(); ++i) {
    filter += Wide(formats[i].shortName) + u" - " + Wide(formats[i].description) + u'\0';
    filter += u"*." + ToLower(Wide(formats[i].extension)) + u'\0';
    if (selectedIndex && formats[i].id == selectedId) *selectedIndex = static_cast<int>(i);
  }
  // A pair ends in a null already, so one more closes the list; an empty list has to bring both.
  return filter + (filter.empty() ? std::u16string(2, u'\0') : std::u16string(1, u'\0'));
}

std::u16string PlugInManager::GetErrorText(const PlugInKind& kind, PlugIn* plugIn, int code) const {
  constexpr int kFirstOwnCode = -1000;
  // Command and pane modules have no words of their own.
  if (plugIn && code <= kFirstOwnCode && kind.mask != kCommandPlugIns && kind.mask != kPanePlugIns) {
    char text[512] = {};
    std::string entry = std::string(kind.prefix) + "GetError";
    // The call is offered 511 bytes, so the zeroed last one still ends the text when all others
    // are filled. A result other than 0 goes on to the table, where codes this low find no place
    // and get the unknown error.
    int result = plugIn->Call(PlugInEntry<int32_t, char*, DWORD>{entry.c_str()}, code, text, sizeof text - 1);
    if (result == 0) return Wide(text);
  }
  int number = IDS_UNKNOWN_ERROR;
  // An encoder's -5 gives texts[5], 6761. Positive codes, codes below -13 and kinds without a row
  // keep IDS_UNKNOWN_ERROR.
  for (auto& row : kErrorTexts)
    if (row.kind == kind.mask && code <= 0 && -code < static_cast<int>(std::size(row.texts)))
      number = row.texts[-code];
  std::u16string text;
  LoadResourceString(text, number, g_plugInSettings.resources);
  return text;
}
