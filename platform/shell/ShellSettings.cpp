/*
 * Touches a single field, and only when the mask asks.
 */
#include "platform/shell/ShellSettings.h"

void SHGetSettings(SHELLFLAGSTATE* settings, DWORD mask) {
  if (mask & SSF_NOCONFIRMRECYCLE) settings->fNoConfirmRecycle = FALSE;
}
