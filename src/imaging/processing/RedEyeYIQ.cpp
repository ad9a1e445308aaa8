#include "imaging/processing/RedEyeYIQ.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"

namespace {

struct Span {
  int first, end;
};

// The ellipse in a rectangle, as far as it lies in the image. Rows count as they lie in memory.
class Ellipse {
 public:
  Ellipse(const RECT& rect, SIZE image) : m_width(image.cx) {
    const int64_t bottom = int64_t{image.cy} - rect.bottom, top = int64_t{image.cy} - rect.top;
    m_centerX = (int64_t{rect.left} + rect.right) / 2;
    m_centerY = (bottom + top) / 2;
    m_halfWidth = (int64_t{rect.right} - rect.left) / 2;
    m_halfHeight = (top - bottom) / 2;
    rows = Clip(bottom, top, image.cy);
    columns = Clip(rect.left, rect.right, image.cx);
    m_lowest = bottom;
  }

  Span rows, columns;  // of the rectangle

  Span GetColumns(int y) const {
    if (y <= m_lowest || m_halfHeight <= 0) return {0, 0};
    const auto away = static_cast<double>(y - m_centerY), high = static_cast<double>(m_halfHeight);
    const auto half = static_cast<int64_t>(std::sqrt(std::max(1 - away * away / (high * high), 0.0)) *
                                           static_cast<double>(m_halfWidth));
    return Clip(m_centerX - half + 1, m_centerX + half, m_width);
  }

 private:
  static Span Clip(int64_t first, int64_t end, int side) {
    const auto from = std::clamp<int64_t>(first, 0, side);
    return {static_cast<int>(from), static_cast<int>(std::clamp<int64_t>(end, from, side))};
  }

  int m_width;
  int64_t m_centerX, m_centerY, m_halfWidth, m_halfHeight, m_lowest;
};

// A byte for each pixel of the rectangle, and for those around it, which are never marked.
class Marks {
 public:
  Marks(Span rows, Span columns)
      : m_first({columns.first - 1, rows.first - 1}),
        m_stride(columns.end - columns.first + 2),
        m_marks(static_cast<size_t>(rows.end - rows.first + 2) * m_stride) {}

  uint8_t& At(int x, int y) {
    return m_marks[static_cast<size_t>(m_stride) * (y - m_first.y) + x - m_first.x];
  }

  int CountAround(int x, int y) {
    int count = 0;
    for (int row = y - 1; row <= y + 1; ++row) count += At(x - 1, row) + At(x, row) + At(x + 1, row);
    return count;
  }

 private:
  POINT m_first;
  int m_stride;
  std::vector<uint8_t> m_marks;
};

template <class Pixel>
class Recolor {
 public:
  Recolor(int mode, COLORREF color) : m_mode(mode) {
    RGBToHSL8(GetRValue(color), GetGValue(color), GetBValue(color), m_hue, m_saturation, m_lightness);
  }

  void operator()(Pixel& pixel) const {
    const int red = pixel.red, green = pixel.green, blue = pixel.blue;
    auto limit = [](int value) {
      return static_cast<typename Pixel::Channel>(std::min(value, kFull<Pixel>));
    };
    switch (m_mode) {
      case 0:
        pixel.red = limit((red + 2 * (green + blue)) / 5);
        pixel.blue = limit(std::max(blue + 10, green));
        return;
      case 1:
        pixel.red = limit((red + 2 * (green + blue)) / 5);
        pixel.green = pixel.blue = limit(std::min(green, blue));
        return;
      case 2:
        pixel.red = limit(std::max(green, blue));
        pixel.green = limit(green + 10);
        return;
      case 3: return SetHSL(pixel, kNoHue, 0, static_cast<float>(GetLightness(pixel) * 0.8));
      default: return SetHSL(pixel, m_hue, m_saturation, m_lightness * GetLightness(pixel));
    }
  }

 private:
  static float GetLightness(const Pixel& pixel) {
    float hue, saturation, lightness;
    RGBToHSL<kFull<Pixel>>(pixel.red, pixel.green, pixel.blue, hue, saturation, lightness);
    return lightness;
  }
  static void SetHSL(Pixel& pixel, float hue, float saturation, float lightness) {
    HSLToRGB<kFull<Pixel>>(hue, saturation, lightness, pixel.red, pixel.green, pixel.blue);
  }

  int m_mode;
  float m_hue, m_saturation, m_lightness;
};

// The levels' share of the threshold: from 2 down to 1/4.
template <class Pixel>
double GetLevelFactor(int level) {
  constexpr int kHalf = kFull<Pixel> / 2;
  const double left = kFull<Pixel> - double{kFull<Pixel> == 255 ? 1 : 256} * level;
  return left >= kFull<Pixel> - kHalf ? left / kHalf : left * 0.75 / kHalf + 0.25;
}

template <class Pixel>
bool Correct(const CDIB& source, const CDIB& result, int level, const RECT& rect, int mode, COLORREF color,
             const Progress& progress) {
  const Ellipse ellipse(rect, source.GetSize());
  std::vector<double> roots(kFull<Pixel> + 1);
  for (int i = 0; i <= kFull<Pixel>; ++i) roots[i] = std::pow(i, 1.0 / 3);
  // How orange or red a pixel is: the I of the colour space YIQ.
  auto getChroma = [roots = roots.data()](const Pixel& pixel) {
    return 0.596 * roots[pixel.red] - 0.275 * roots[pixel.green] - 0.321 * roots[pixel.blue];
  };
  // Calls use(x, y, row) for the ellipse.
  auto forPixels = [&](const CDIB& image, const auto& use) {
    for (int y = ellipse.rows.first; y < ellipse.rows.end; ++y) {
      const Span columns = ellipse.GetColumns(y);
      Pixel* row = PixelRow<Pixel>(image, y);
      for (int x = columns.first; x < columns.end; ++x) use(x, y, row[x]);
      if (!progress.Report(y, source.GetHeight())) return false;
    }
    return true;
  };

  double sum = 0, max = 0, min = 1;
  int64_t count = 1;
  bool goesOn = forPixels(source, [&](int, int, const Pixel& pixel) {
    const double chroma = getChroma(pixel);
    sum += chroma;
    ++count;
    if (chroma > max)
      max = chroma;
    else
      min = std::min(min, chroma);
  });
  if (!goesOn) return false;
  const double threshold =
      ((max - min) * 0.2 + sum / static_cast<double>(count)) * GetLevelFactor<Pixel>(level);

  Marks stands(ellipse.rows, ellipse.columns), isRed = stands;
  goesOn = forPixels(
      source, [&](int x, int y, const Pixel& pixel) { stands.At(x, y) = getChroma(pixel) > threshold; });
  // Single pixels are noise, and small holes belong to the eye.
  const int right = source.GetWidth() - 1, top = source.GetHeight() - 1;
  goesOn = goesOn && forPixels(source, [&](int x, int y, const Pixel&) {
             const bool isAtBorder = x == 0 || y == 0 || x == right || y == top;
             isRed.At(x, y) = isAtBorder ? stands.At(x, y) : stands.CountAround(x, y) > 2;
           });
  if (!goesOn) return false;

  for (int y = 0; &result != &source && y < source.GetHeight(); ++y)
    std::copy_n(PixelRow<Pixel>(source, y), source.GetWidth(), PixelRow<Pixel>(result, y));
  const Recolor<Pixel> recolor(mode, color);
  return forPixels(result, [&](int x, int y, Pixel& pixel) {
    if (isRed.At(x, y)) recolor(pixel);
  });
}

}  // namespace

bool IP_RedeyeCorrectRectYIQ(const CDIBHandle& source, const CDIBHandle& result, int level, const RECT& rect,
                             int mode, COLORREF color, const Progress& progress) try {
  if (!source || !result || !result->HasShape(source->GetShape())) return false;
  return WithPixels<Bgr24, Rgba64>(*source, [&]<class Pixel>() {
    return Correct<Pixel>(*source, *result, level, rect, mode, color, progress);
  });
} catch (const std::bad_alloc&) {
  return false;
}

CDIBHandle CorrectRedeyeDIBYIQ(const CDIBHandle& source, int level, const RECT& rect, int mode,
                               COLORREF color, const Progress& progress) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  CDIBHandle copy = factory ? factory->CopyDIB(source) : CDIBHandle();
  return IP_RedeyeCorrectRectYIQ(copy, copy, level, rect, mode, color, progress) ? copy : CDIBHandle();
}
