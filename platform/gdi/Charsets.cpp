/*
 * Finds the character set that belongs to a code page in a fixed table.
 */
#include "platform/gdi/Charsets.h"

#include "platform/Errors.h"

namespace {

constexpr CHARSETINFO kCharsets[] = {
    {0, 1252},   {238, 1250}, {204, 1251}, {161, 1253}, {162, 1254}, {177, 1255}, {178, 1256},
    {186, 1257}, {163, 1258}, {222, 874},  {128, 932},  {134, 936},  {129, 949},  {136, 950},
};

}  // namespace

BOOL TranslateCharsetInfo(const void* codePage, CHARSETINFO* info, DWORD flags) {
  if (!info || flags != TCI_SRCCODEPAGE) return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
  for (const CHARSETINFO& row : kCharsets) {
    // The pointer is the number itself and is never read through. A value of 1252 finds character
    // set 0.
    if (row.ciACP != reinterpret_cast<uintptr_t>(codePage)) continue;
    *info = row;
    return TRUE;
  }
  return platform::Fail(ERROR_INVALID_PARAMETER, FALSE);
}
