#include "filters/blur/PathBlurs.h"

#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"
#include "tests/imaging/ImagingTest.h"

namespace {

struct PathBlurs : ImagingTest {};

struct Sample {
  int x, y;
  bool isFar;
  Bgr24 color;
};

struct Window {
  int red = 0, green = 0, blue = 0, count = 0;

  void Add(const Sample& sample) {
    red += sample.color.red, green += sample.color.green, blue += sample.color.blue;
  }
  void Write(const CDIBHandle& to, const Sample& at) const {
    PixelRow<Bgr24>(*to, at.y)[at.x] = {static_cast<BYTE>(blue / count), static_cast<BYTE>(green / count),
                                        static_cast<BYTE>(red / count)};
  }
};

// Sample by sample. Beside the picture its edge goes on; windows end where the circle goes further away than
// the picture is wide and high.
CDIBHandle SpinSlowly(const CDIBHandle& source, const RadialBlurFields& fields) {
  const CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(source);
  const int width = source->GetWidth(), height = source->GetHeight(), reach = width + height;
  const int cx = static_cast<int>(fields.m_nCenterX * 0.001 * width),
            cy = static_cast<int>(fields.m_nCenterY * 0.001 * height);
  int radii = 0;
  for (double x : {cx, width - cx})
    for (double y : {cy, height - cy}) radii = std::max(radii, static_cast<int>(std::sqrt(x * x + y * y)));
  for (int r = 0; r < radii + 2; ++r) {
    std::vector<Sample> ring;
    const double step = std::atan2(0.4, r);
    for (int i = 0; i * step < 6.2831854820251465; ++i) {
      const int x = static_cast<int>(std::cos(i * step) * r) + cx,
                y = static_cast<int>(std::sin(i * step) * r) + cy;
      const int column = std::clamp(x, 0, width - 1), row = std::clamp(y, 0, height - 1);
      const bool isFar = std::max(std::abs(x - column), std::abs(y - row)) > reach;
      ring.push_back({x, y, isFar, PixelRow<Bgr24>(*source, row)[column]});
    }
    const int n = static_cast<int>(ring.size()),
              k = static_cast<int>(r * std::max(fields.m_nAngle, 0) * 0.0174532925) + 1;
    const int way = fields.m_nDirection == 0 ? n - 1 : 1;
    for (int i = 0; i < n; ++i) {
      if (!source->IsInside(ring[i].x, ring[i].y)) continue;
      Window window;
      for (int j = i; window.count < std::min(k, n) && !ring[j].isFar; j = (j + way) % n, ++window.count)
        window.Add(ring[j]);
      window.Write(result, ring[i]);
    }
  }
  return result;
}

CDIBHandle ZoomSlowly(const CDIBHandle& source, const ZoomBlurFields& fields) {
  const CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(source);
  const int width = source->GetWidth(), height = source->GetHeight();
  const int cx = static_cast<int>(fields.m_nCenterX * 0.001f * width),
            cy = static_cast<int>(fields.m_nCenterY * 0.001f * height);
  const double diagonal = std::sqrt(width * width + height * height);
  const int k = std::max(static_cast<int>(fields.m_nAmount * 0.001 * diagonal * 0.2), 1);
  auto drawRay = [&](int x0, int y0) {
    const double dx = x0 - cx, dy = y0 - cy, angle = std::atan2(dy, dx);
    std::vector<Sample> ray;
    for (double d = std::sqrt(dx * dx + dy * dy); d > 0; d -= 1) {
      const int x = static_cast<int>(std::cos(angle) * d) + cx,
                y = static_cast<int>(std::sin(angle) * d) + cy;
      if (source->IsInside(x, y)) ray.push_back({x, y, false, PixelRow<Bgr24>(*source, y)[x]});
    }
    for (int i = 0, n = static_cast<int>(ray.size()); i < n; ++i) {
      Window window;
      const int way = fields.m_nDirection == 0 ? 1 : -1;
      for (int j = i; j >= 0 && j < n && window.count < k; j += way, ++window.count) window.Add(ray[j]);
      window.Write(result, ray[i]);
    }
  };
  for (int y = 0; y <= height; ++y) drawRay(0, y);
  for (int x = 0; x <= width; ++x) drawRay(x, height);
  for (int y = 0; y <= height; ++y) drawRay(width, y);
  for (int x = 0; x <= width; ++x) drawRay(x, 0);
  return result;
}

TEST_F(PathBlurs, AverageAlongTheirPaths) {
  const POINT centers[] = {{500, 500}, {0, 0}, {1000, 333}, {-700, 2000}, {4000, 400}};
  for (SIZE size : {SIZE{90, 61}, SIZE{1, 1}, SIZE{3, 90}, SIZE{400, 300}}) {
    const CDIBHandle source = MakePattern({.width = size.cx, .height = size.cy});
    for (auto [x, y] : centers) {
      for (int amount : {-10, 0, 45, 1500}) {
        if (size.cx == 400 && (amount != 45 || x != 1000)) continue;  // on threads
        for (int direction : {0, 1}) {
          SCOPED_TRACE(testing::Message() << size.cx << " x " << size.cy << " around " << x << ", " << y
                                          << " by " << amount << ", direction " << direction);
          const CRadialBlurParams spin({x, y, amount, direction});
          EXPECT_TRUE(SamePixels(CRadialBlur().Run(source, &spin), SpinSlowly(source, spin)));
          const CZoomBlurParams zoom({x, y, 10 * amount, direction});
          EXPECT_TRUE(SamePixels(CZoomBlur().Run(source, &zoom), ZoomSlowly(source, zoom)));
        }
      }
    }
  }
}

// Parameters that no dialog would send come to an end, too, and a flat picture stays flat.
TEST_F(PathBlurs, NoCentreIsTooFar) {
  const CDIBHandle source = NewDIB({.width = 200, .height = 100});
  FillDIB(source, RGB(10, 200, 30), 0);
  for (int x : {INT32_MIN, 500, INT32_MAX}) {
    for (int y : {INT32_MIN, 500, INT32_MAX}) {
      const CRadialBlurParams spin({x, y, INT32_MAX, 0});
      const CZoomBlurParams zoom({x, y, INT32_MAX, 0});
      EXPECT_TRUE(SamePixels(CRadialBlur().Run(source, &spin), source)) << x << ", " << y;
      EXPECT_TRUE(SamePixels(CZoomBlur().Run(source, &zoom), source)) << x << ", " << y;
    }
  }
}

}  // namespace
