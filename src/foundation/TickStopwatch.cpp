/*
 * Shows the milliseconds since the last start; the unsigned subtraction stays right when the tick
 * count wraps to 0.
 */
#include "foundation/TickStopwatch.h"

#include "platform/Format.h"
#include "platform/Time.h"
#include "platform/dialog/MessageBox.h"

static DWORD s_start;

void StartTickStopwatch() { s_start = GetTickCount(); }

void ShowTickStopwatch() {
  char16_t text[16];
  swprintf(text, u"%ld ms", GetTickCount() - s_start);
  MessageBoxW(nullptr, text, u"Elapsed Time", MB_OK);
}
