#include "foundation/system/TickStopwatch.h"

#include "platform/dialog/MessageBox.h"
#include "platform/system/Time.h"
#include "platform/text/Format.h"

namespace {

DWORD s_start;

}  // namespace

void StartTickStopwatch() { s_start = GetTickCount(); }

void ShowTickStopwatch() {
  char16_t text[16];
  swprintf(text, u"%ld ms", GetTickCount() - s_start);
  MessageBoxW(nullptr, text, u"Elapsed Time", MB_OK);
}
