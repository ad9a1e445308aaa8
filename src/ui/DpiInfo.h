// How measures for a screen of 96 dots per inch become pixels on the user's screen, which is asked only once.
#pragma once

#include "platform/Types.h"

class CDpiInfo {
 public:
  void Init();
  // The next use asks the screen again.
  void Invalidate() { bInitialised = false; }

  int GetDpiX() {
    Init();
    return dpiX;
  }
  int GetDpiY() {
    Init();
    return dpiY;
  }

  // Cut to whole pixels.
  int ScaleX(int x) { return Scale(x, GetDpiX()); }
  int ScaleY(int y) { return Scale(y, GetDpiY()); }
  float ScaleXF(float x) { return static_cast<float>(GetDpiX()) * x / 96; }
  float ScaleYF(float y) { return static_cast<float>(GetDpiY()) * y / 96; }
  // Rounded.
  int UnscaleX(int x);
  int UnscaleY(int y);
  SIZE ScaleSize(SIZE size);
  POINT ScaleSize(POINT point);
  SIZE UnscaleSize(SIZE size);
  POINT UnscaleSize(POINT point);
  void ScaleRect(RECT* rect);

  // Only the factors 1, 1.25, 1.5 and 2, for pictures and fonts that look right in no other size.
  static double GetSteppedScale(int numerator, int denominator);
  int ScaleXStepped(int x) { return static_cast<int>(GetSteppedScale(GetDpiX(), 96) * x); }
  int ScaleYStepped(int y) { return static_cast<int>(GetSteppedScale(GetDpiY(), 96) * y); }
  int UnscaleXStepped(int x) { return static_cast<int>(x / GetSteppedScale(GetDpiX(), 96)); }
  int UnscaleYStepped(int y) { return static_cast<int>(y / GetSteppedScale(GetDpiY(), 96)); }
  int GetSnappedDpiX() { return Snap(GetDpiX()); }
  int GetSnappedDpiY() { return Snap(GetDpiY()); }
  // A value of 0 or less stands for none: that of the next lower step is taken.
  int SelectByDpi(int base, int at120, int at144, int at192);

  int GetUnscaledSystemMetricX(int metric);
  int GetUnscaledSystemMetricY(int metric);
  // In the measures of 96 dots per inch.
  bool IsResolutionAtLeast(int width, int height);

 private:
  static int Scale(int value, int dpi) {
    return static_cast<int>(static_cast<float>(dpi) * static_cast<float>(value) / 96.0f);
  }
  static int Snap(int dpi);

  bool bInitialised = false;
  int dpiX = 96, dpiY = 96;
};

// The one that everybody uses.
extern CDpiInfo g_dpiInfo;
