// Linear gradients: from one colour to another, and with transparency laid over what is there.
#pragma once

#include "platform/Types.h"

// A corner with its colour; the channels have 16 bits.
struct TRIVERTEX {
  LONG x, y;
  WORD Red, Green, Blue, Alpha;
};
struct GRADIENT_RECT {
  ULONG UpperLeft, LowerRight;  // which of the corners
};
inline constexpr ULONG GRADIENT_FILL_RECT_V = 1;

// Fills rectangles from their upper edge down. Other kinds fail.
BOOL GradientFill(HDC context, const TRIVERTEX* corners, ULONG count, const void* rectangles,
                  ULONG rectangleCount, ULONG kind);

namespace Gdiplus {

using ARGB = DWORD;  // 0xAARRGGBB
using REAL = float;

enum Status { Ok = 0, InvalidParameter = 2 };

class Color {
 public:
  Color(ARGB value) : m_value(value) {}
  ARGB GetValue() const { return m_value; }

 private:
  ARGB m_value;
};

struct Point {
  Point(int x, int y) : X(x), Y(y) {}
  int X, Y;
};

struct RectF {
  RectF(REAL x, REAL y, REAL width, REAL height) : X(x), Y(y), Width(width), Height(height) {}
  REAL X, Y, Width, Height;
};

enum LinearGradientMode { LinearGradientModeHorizontal, LinearGradientModeVertical };

// Runs from the first colour to the second, and begins anew behind that.
class LinearGradientBrush {
 public:
  LinearGradientBrush(const RectF& area, const Color& first, const Color& second, LinearGradientMode mode);
  LinearGradientBrush(const Point& from, const Point& to, const Color& first, const Color& second);

  // Nowhere when the gradient has no length.
  bool IsUsable() const { return m_across != 0 || m_down != 0; }
  ARGB At(int x, int y) const;

 private:
  double m_x, m_y;          // where it begins
  double m_across, m_down;  // how much of it one pixel to the right or down is
  ARGB m_first, m_second;
};

class Graphics {
 public:
  explicit Graphics(HDC context) : m_context(context) {}

  // Edges that lie between pixels go to the nearest.
  Status FillRectangle(const LinearGradientBrush* brush, const RectF& area);
  Status FillRectangle(const LinearGradientBrush* brush, REAL x, REAL y, REAL width, REAL height) {
    return FillRectangle(brush, RectF(x, y, width, height));
  }

 private:
  HDC m_context;
};

}  // namespace Gdiplus
