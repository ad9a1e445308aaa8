/*
 * Converts between measures for 96 dots per inch and pixels. The methods get the screen's values
 * through GetDpiX and GetDpiY, which run Init first, so callers need no set-up. The values are
 * kept until Invalidate is called.
 */
#include "ui/DpiInfo.h"

#include "platform/gdi/DeviceContexts.h"
#include "platform/text/Numbers.h"
#include "platform/window/SystemSettings.h"

// Set up at compile time, so start-up code in other modules can use it already.
constinit CDpiInfo g_dpiInfo;

void CDpiInfo::Init() {
  if (bInitialised) return;
  // Without a screen context the values stay as they were, 96 at first.
  if (HDC screen = GetDC(nullptr)) {
    dpiX = GetDeviceCaps(screen, LOGPIXELSX);
    dpiY = GetDeviceCaps(screen, LOGPIXELSY);
    ReleaseDC(nullptr, screen);
  }
  bInitialised = true;
}

int CDpiInfo::UnscaleX(int x) { return MulDiv(x, 96, GetDpiX()); }
int CDpiInfo::UnscaleY(int y) { return MulDiv(y, 96, GetDpiY()); }
// MulDiv rounds: at 144 dpi, 3 becomes 5 here but 4 in ScaleX.
SIZE CDpiInfo::ScaleSize(SIZE s) { return {MulDiv(s.cx, GetDpiX(), 96), MulDiv(s.cy, GetDpiY(), 96)}; }
POINT CDpiInfo::ScaleSize(POINT p) { return {MulDiv(p.x, GetDpiX(), 96), MulDiv(p.y, GetDpiY(), 96)}; }
SIZE CDpiInfo::UnscaleSize(SIZE s) { return {UnscaleX(s.cx), UnscaleY(s.cy)}; }
POINT CDpiInfo::UnscaleSize(POINT p) { return {UnscaleX(p.x), UnscaleY(p.y)}; }

void CDpiInfo::ScaleRect(RECT* rect) {
  *rect = {ScaleX(rect->left), ScaleY(rect->top), ScaleX(rect->right), ScaleY(rect->bottom)};
}

double CDpiInfo::GetSteppedScale(int numerator, int denominator) {
  double scale = static_cast<double>(numerator) / denominator;
  return scale < 1.25 ? 1.0 : scale < 1.5 ? 1.25 : scale < 2.0 ? 1.5 : 2.0;
}

// Values below 120 pass unchanged: 110 stays 110, while 130 becomes 120.
int CDpiInfo::Snap(int dpi) { return dpi >= 192 ? 192 : dpi >= 144 ? 144 : dpi >= 120 ? 120 : dpi; }

// At 192 dpi with at192 = 0 and at144 = 30, the answer is 30.
int CDpiInfo::SelectByDpi(int base, int at120, int at144, int at192) {
  int dpi = GetSnappedDpiY();
  if (dpi >= 192 && at192 > 0) return at192;
  if (dpi >= 144 && at144 > 0) return at144;
  if (dpi >= 120 && at120 > 0) return at120;
  return base;
}

int CDpiInfo::GetUnscaledSystemMetricX(int metric) { return UnscaleX(GetSystemMetrics(metric)); }
int CDpiInfo::GetUnscaledSystemMetricY(int metric) { return UnscaleY(GetSystemMetrics(metric)); }

bool CDpiInfo::IsResolutionAtLeast(int width, int height) {
  return GetUnscaledSystemMetricX(SM_CXSCREEN) >= width && GetUnscaledSystemMetricY(SM_CYSCREEN) >= height;
}
