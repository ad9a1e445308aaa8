/*
 * Converts text between UTF-16 and code pages with UTF-8 as the step between: iconv translates
 * UTF-8 to or from the page, and is left out when the page is UTF-8 itself. The ANSI and OEM pages
 * are two atomics shared by the whole process, which RealPage looks up for each conversion. Narrow
 * and Widen do the work both for the exported calls, which share their argument check and
 * delivery, and for the layer's own FromCodePage and ToCodePage.
 */
#include "platform/text/CodePages.h"

#include <iconv.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <optional>

#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

std::atomic<UINT> g_ansiPage = CP_UTF8, g_oemPage = CP_UTF8;

// Has to come before a page is compared or named, since CP_ACP, CP_OEMCP and CP_THREAD_ACP only
// stand for another page.
UINT RealPage(UINT codePage) {
  if (codePage == CP_ACP || codePage == CP_THREAD_ACP) return g_ansiPage;
  return codePage == CP_OEMCP ? g_oemPage.load() : codePage;
}

// The names that iconv knows: 1252 becomes "CP1252".
std::string PageName(UINT codePage) {
  return codePage == CP_UTF8 ? "UTF-8" : "CP" + std::to_string(codePage);
}

// How many bytes to leave out where a character cannot be converted.
size_t SkippedBytes(const char* at, size_t left, bool isUtf8) {
  // In UTF-8 the continuation bytes go with their first byte, so a character of three bytes yields
  // one substitute, not three. In other pages a single byte is skipped.
  size_t count = 1;
  while (isUtf8 && count < left && (at[count] & 0xC0) == 0x80) ++count;
  return count;
}

// Nothing when the system doesn't know one of the pages.
std::optional<std::string> Convert(UINT from, UINT to, std::string_view text, std::string_view substitute,
                                   bool& substituted) {
  iconv_t converter = iconv_open(PageName(to).c_str(), PageName(from).c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) return {};
  std::string result;
  char* in = const_cast<char*>(text.data());
  size_t left = text.size();
  while (left) {
    char piece[512];
    char* out = piece;
    size_t room = sizeof piece;
    // E2BIG only means that the piece is full; the next round goes on from where iconv moved `in`.
    // Other errors leave `in` at the character that failed.
    bool failed = iconv(converter, &in, &left, &out, &room) == static_cast<size_t>(-1) && errno != E2BIG;
    // Comes before the substitute, because the piece may hold text converted ahead of the failure.
    result.append(piece, out);
    if (!failed) continue;
    substituted = true;
    // Added without conversion, so the substitute must already be in the target page.
    result += substitute;
    size_t skip = SkippedBytes(in, left, from == CP_UTF8);
    in += skip;
    left -= skip;
  }
  iconv_close(converter);
  return result;
}

std::optional<std::string> Narrow(UINT codePage, std::u16string_view text, std::string_view substitute,
                                  bool& substituted) {
  codePage = RealPage(codePage);
  std::string utf8 = Utf8(text);
  // With UTF-8 as the target iconv is not asked, and `substituted` stays as it was.
  return codePage == CP_UTF8 ? utf8 : Convert(CP_UTF8, codePage, utf8, substitute, substituted);
}

std::optional<std::u16string> Widen(UINT codePage, std::string_view text) {
  codePage = RealPage(codePage);
  if (codePage == CP_UTF8) return Utf16(text);
  bool substituted = false;
  auto utf8 = Convert(codePage, CP_UTF8, text, "\xEF\xBF\xBD", substituted);
  return utf8 ? std::optional(Utf16(*utf8)) : std::nullopt;
}

// The whole input, with its terminator when the length is -1; empty when the arguments make no sense.
template <class Char, class Result>
std::basic_string_view<Char> Input(const Char* text, int length, const Result* buffer, int size) {
  // A length of 0 gives an empty view as well, which the callers refuse. Terminated text is never
  // empty here, since "" still has its terminator.
  if (!text || length < -1 || size < 0 || (size && !buffer)) return {};
  return {text, length < 0 ? std::char_traits<Char>::length(text) + 1 : length};
}

// Both directions give out their result in the same way.
template <class Text, class Char>
int Deliver(const std::optional<Text>& result, Char* buffer, int size) {
  // No result means that iconv does not know the page.
  if (!result) return Fail(ERROR_INVALID_PARAMETER, 0);
  int length = static_cast<int>(result->size());
  if (size == 0) return length;
  // All or nothing: a buffer that is too small is left untouched. No terminator is added either;
  // it is there only if the input included it.
  if (length > size) return Fail(ERROR_INSUFFICIENT_BUFFER, 0);
  std::copy(result->begin(), result->end(), buffer);
  return length;
}

}  // namespace

void SetCodePages(UINT ansi, UINT oem) {
  g_ansiPage = ansi;
  g_oemPage = oem;
}

std::u16string FromCodePage(UINT codePage, std::string_view text) {
  return Widen(codePage, text).value_or(u"");
}

std::string ToCodePage(UINT codePage, std::u16string_view text) {
  bool substituted = false;
  return Narrow(codePage, text, "?", substituted).value_or("");
}

}  // namespace platform

int WideCharToMultiByte(UINT codePage, DWORD, const char16_t* text, int length, char* buffer, int size,
                        const char* substitute, BOOL* substituted) {
  auto input = platform::Input(text, length, buffer, size);
  if (input.empty()) return platform::Fail(ERROR_INVALID_PARAMETER, 0);
  bool replaced = false;
  auto result = platform::Narrow(codePage, input, substitute ? substitute : "?", replaced);
  // Also set when only the size is asked for, as the conversion runs in full either way.
  if (substituted) *substituted = replaced;
  return platform::Deliver(result, buffer, size);
}

int MultiByteToWideChar(UINT codePage, DWORD, const char* text, int length, char16_t* buffer, int size) {
  auto input = platform::Input(text, length, buffer, size);
  if (input.empty()) return platform::Fail(ERROR_INVALID_PARAMETER, 0);
  return platform::Deliver(platform::Widen(codePage, input), buffer, size);
}

UINT GetACP() { return platform::RealPage(CP_ACP); }

BOOL CharToOemA(const char* text, char* oem) {
  // The result is complete in a temporary before it is copied, so both pointers may name the same
  // buffer if it has the room.
  std::strcpy(oem, platform::ToCodePage(CP_OEMCP, platform::FromCodePage(CP_ACP, text)).c_str());
  return TRUE;
}

BOOL OemToCharA(const char* oem, char* text) {
  std::strcpy(text, platform::ToCodePage(CP_ACP, platform::FromCodePage(CP_OEMCP, oem)).c_str());
  return TRUE;
}

BOOL IsDBCSLeadByte(BYTE byte) {
  // Only these double-byte pages have lead bytes; with UTF-8 the answer is FALSE for every byte,
  // though its characters can be longer.
  switch (GetACP()) {
    case 932: return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
    case 936:
    case 949:
    case 950: return byte >= 0x81 && byte <= 0xFE;
    default: return FALSE;
  }
}
