/*
 * Warps images backwards: for each pixel of the output, Warp asks a function for the place in the
 * source that it comes from, and fetches the colour there. The Render methods turn their settings
 * into constants once and hand Warp a lambda that works out one place from x and y. Warp deals
 * with places outside the source, Sample with interpolation and shading. Since pixels are read
 * from elsewhere than they are written, source and output must be separate images.
 */
#include "filters/geometry/Warps.h"

#include <cmath>

#include "filters/framework/ForRows.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/SampleKernels.h"

namespace {

// Where a pixel comes from, and how much brighter it becomes.
struct Place {
  double x, y;
  int shade = 0;
};

struct WarpRules {
  bool keepOutside = false;  // what comes from outside keeps its own column or row, else it takes the fill
  COLORREF fillColor = 0;
  int interpolation = 0;  // 0: none, 1: bilinear, else bicubic
};

template <class Pixel>
Pixel MakeFill(COLORREF color) {
  Pixel fill = {GetBValue(color), GetGValue(color), GetRValue(color)};
  if constexpr (sizeof(Pixel) == 4) fill.alpha = 255;
  return fill;
}

template <class Pixel>
Pixel Sample(const SampleSource<Pixel>& source, const Place& at, int interpolation) {
  // The place must lie inside the source, as nothing is checked here. The casts cut off the
  // fraction, so 3.9 is column 3. Images of 32 bits stay with this pixel, whatever the
  // interpolation.
  Pixel pixel = source.rows[static_cast<int>(at.y)][static_cast<int>(at.x)];
  if constexpr (std::is_same_v<Pixel, Bgr24>) {
    if (interpolation == 1)
      IP_SampleBilinear24(source, &pixel, {at.x, at.y});
    else if (interpolation != 0)
      IP_SampleBicubic24(source, &pixel, {at.x, at.y});
  }
  if (at.shade != 0) {
    // Without the clamp the cast would wrap: 250 with a shade of 20 would become 14 instead of
    // 255.
    auto shade = [&](uint8_t value) { return static_cast<uint8_t>(std::clamp(value + at.shade, 0, 255)); };
    pixel.blue = shade(pixel.blue), pixel.green = shade(pixel.green), pixel.red = shade(pixel.red);
  }
  return pixel;
}

// find(x, y) gives the place of a pixel; what is no number lies outside.
template <class Find>
bool Warp(const CDIB& source, const CDIB& output, const FilterSettings& params, const WarpRules& rules,
          const Find& find) {
  return WithPixels<Bgr24, Bgra32>(source, [&]<class Pixel>() {
    const SampleSource<Pixel> pixels(source);
    const Pixel fill = MakeFill<Pixel>(rules.fillColor);
    return ForRows(params, output, [&](int y) {
      Pixel* to = PixelRow<Pixel>(output, y);
      for (int x = 0; x < output.GetWidth(); ++x) {
        Place at = find(x, y);
        // The negated tests are what puts a place that is no number outside; at.x < 0 || at.x >=
        // width would let it through to the cast in Sample.
        bool isBeside = !(at.x >= 0 && at.x < pixels.width), isAbove = !(at.y >= 0 && at.y < pixels.height);
        if ((isBeside || isAbove) && !rules.keepOutside) {
          to[x] = fill;
          continue;
        }
        // Column and row are mended apart: a place beside the source but in a valid row keeps its
        // warped row.
        if (isBeside) at.x = x;
        if (isAbove) at.y = y;
        to[x] = Sample(pixels, at, rules.interpolation);
      }
    });
  });
}

}  // namespace

bool CSwirl::Render(const CDIB& source, const CDIB& output, const CSwirlParams& params) {
  auto toCentre = [](int thousandths, int length) {
    return static_cast<int>(static_cast<float>(std::clamp(thousandths, 0, 1000)) * 0.001f *
                            static_cast<float>(length));
  };
  const int centreX = toCentre(params.m_nCenterX, source.GetWidth());
  const int centreY = toCentre(params.m_nCenterY, source.GetHeight());
  const double radius = source.GetDiagonal() * (std::clamp(params.m_nRadius, 0, 1000) * 0.001);
  const int twist = std::clamp(params.m_nTwist, -200, 200), falloff = std::clamp(params.m_nFalloff, 1, 100);
  // At a twist of 200 the centre turns by half a circle, at 150 by 135 degrees.
  const double most = std::abs(twist) * 0.005 * 3.1415927410125732;
  const int reach = static_cast<int>(radius);
  const WarpRules rules = {.keepOutside = params.m_bKeepEdges, .fillColor = params.m_clrBackground};
  return Warp(source, output, params, rules, [&](int x, int y) -> Place {
    const Place still = {double{1} * x, double{1} * y};
    int dx = x - centreX, dy = y - centreY;
    if (twist == 0 || (std::abs(dx) >= reach && std::abs(dy) >= reach)) return still;
    double distance = std::sqrt(double{1} * dx * dx + double{1} * dy * dy);
    if (distance >= radius) return still;
    // The cosine falls from 1 at the centre to 0 at the rim, so the circle joins the still rest
    // without a step. Half way out it is 0.707, and with a falloff of 2 the turn there is half of
    // the greatest.
    double turn = std::pow(std::cos(distance / radius * 1.5707963249999999), falloff) * most;
    double angle = std::atan2(dy, dx) + (twist > 0 ? turn : -turn);
    // The added half makes Sample's cut a rounding to the nearest pixel. An axis that is not
    // distorted keeps its whole number.
    return {params.m_bDistortX ? std::cos(angle) * distance + centreX + 0.5 : x,
            params.m_bDistortY ? std::sin(angle) * distance + centreY + 0.5 : y};
  });
}

bool CBulge::Render(const CDIB& source, const CDIB& output, const CBulgeParams& params) {
  const double centreX = params.m_nCenterX * 0.001 * source.GetWidth();
  const double centreY = params.m_nCenterY * 0.001 * source.GetHeight();
  const double radius = source.GetDiagonal() * (params.m_nRadius * 0.001), reach = std::trunc(radius);
  const double strength = std::abs(params.m_nStrength * 0.0003);
  // With this scale both curves below map 0 to 0 and the radius to itself, so there is no break at
  // the rim. An m_nStrength of 100 and a radius of 100 give a strength of 0.03 and a scale of
  // 72.1.
  const double scale = radius / std::log(strength * radius + 1);
  const WarpRules rules = {.keepOutside = params.m_bKeepEdges,
                           .fillColor = params.m_clrBackground,
                           .interpolation = params.m_nInterpolation};
  return Warp(source, output, params, rules, [&](int x, int y) -> Place {
    const Place still = {double{1} * x, double{1} * y};
    bool isBeside = std::abs(x - std::trunc(centreX)) >= reach;
    // At strength 0 the curve below would end in 0 / 0, so such pixels leave here.
    if (params.m_nStrength == 0 || (isBeside && std::abs(y - std::trunc(centreY)) >= reach)) return still;
    double dx = x - centreX, dy = y - centreY, distance = std::sqrt(dx * dx + dy * dy);
    if (distance >= radius) return still;
    double angle = std::atan2(dy, dx);
    // With the scale of 72.1, distance 50 reads from 33.3 at m_nStrength 100, which magnifies, and
    // from 66.1 at -100, which shrinks.
    double from = params.m_nStrength < 0 ? std::log(distance * strength + 1) * scale
                                         : (std::pow(2.7182818, distance / scale) - 1) / strength;
    return {params.m_bDistortX ? std::cos(angle) * from + centreX : x,
            params.m_bDistortY ? std::sin(angle) * from + centreY : y};
  });
}

bool CRipple::Render(const CDIB& source, const CDIB& output, const CRippleParams& params) {
  const double centreX = std::clamp(params.m_nCenterX, 0, 1000) * 0.001 * source.GetWidth();
  const double centreY = std::clamp(params.m_nCenterY, 0, 1000) * 0.001 * source.GetHeight();
  const double amplitude = std::clamp(params.m_nAmplitude, 1, 100) * source.GetDiagonal() * 0.002;
  // Rings lie 2 pi periods apart: a diagonal of 1000 and a wavelength of 10 give a period of 4 and
  // about 25 pixels. The lower bound of 1 keeps the divisor above 0.
  const double period = std::clamp(params.m_nWavelength, 1, 100) * source.GetDiagonal() * 0.0004;
  const int shading = std::clamp(params.m_nShading, 0, 100);
  const WarpRules rules = {.keepOutside = params.m_bKeepEdges, .fillColor = params.m_clrBackground};
  return Warp(source, output, params, rules, [&](int x, int y) -> Place {
    double dx = x - centreX, dy = y - centreY, distance = std::sqrt(dx * dx + dy * dy);
    double angle = std::atan2(dy, dx), wave = std::sin(distance / period), from = distance + wave * amplitude;
    // Where the wave is positive, the pixel is fetched from farther out and darkened; where it is
    // negative, it is brightened.
    return {params.m_bDistortX ? std::cos(angle) * from + centreX + 0.5 : x,
            params.m_bDistortY ? std::sin(angle) * from + centreY + 0.5 : y,
            static_cast<int>(-shading * wave)};
  });
}

bool CRadialWaves::Render(const CDIB& source, const CDIB& output, const CRadialWavesParams& params) {
  auto toCentre = [](int thousandths, int length) {
    return static_cast<float>(thousandths) * 0.001f * static_cast<float>(length);
  };
  const float centreX = toCentre(params.m_nCenterX, source.GetWidth());
  const float centreY = toCentre(params.m_nCenterY, source.GetHeight());
  const auto diagonal = static_cast<float>(source.GetDiagonal());
  const float amplitude = static_cast<float>(params.m_nAmplitude) * 0.0001f * diagonal;
  // The folds become fewer as m_nWaveCount rises: 480 gives 20. With a whole number the sine is 0
  // on both sides of the jump of atan2 between pi and -pi, so the folds meet there.
  const double waves = 500.0 - params.m_nWaveCount;
  const WarpRules rules = {.keepOutside = params.m_bKeepEdges, .fillColor = params.m_clrBackground};
  return Warp(source, output, params, rules, [&](int x, int y) -> Place {
    float dx = static_cast<float>(x) - centreX, dy = static_cast<float>(y) - centreY;
    double distance = std::sqrt(double{dx * dx} + double{dy * dy}), part = distance / diagonal;
    double angle = std::atan2(double{dy}, double{dx}), wave = std::sin(waves * angle);
    double from = distance + amplitude * wave * part;
    double shade = std::trunc(-double{1} * params.m_nShading * wave) * part;
    return {params.m_bDistortX ? static_cast<float>(std::cos(angle) * from) + centreX + 0.5 : x,
            params.m_bDistortY ? static_cast<float>(std::sin(angle) * from) + centreY + 0.5 : y,
            std::clamp(SaturateToInt(shade), -255, 255)};
  });
}

DIBShape CShear::GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const {
  DIBShape shape = source->GetShape();
  SIZE size = params->m_dibOutput ? params->m_dibOutput->GetSize() : source->GetSize();
  shape.width = size.cx, shape.height = size.cy;
  return shape;
}

bool CShear::Render(const CDIB& source, const CDIB& output, const CShearParams& params) {
  // An amount of 100 gives a slope of 0.3. A pivot of 0 becomes 1 and stands for the middle, -500
  // for the first column or row, 500 for the far edge.
  const double slope = params.m_nAmount * 0.002 * 1.5, pivot = params.m_nPivot * 0.002 + 1;
  const double pivotX = std::trunc(source.GetWidth() * 0.5 * pivot);
  const double pivotY = std::trunc(source.GetHeight() * 0.5 * pivot);
  const WarpRules rules = {.fillColor = params.m_clrBackground, .interpolation = params.m_nInterpolation};
  return Warp(source, output, params, rules, [&](int x, int y) -> Place {
    // The column or row at the pivot stays. With a slope of 0.3, a row whose y is 50 greater is
    // read 15 columns further right.
    if (params.m_bVertical) return {double{1} * x, (x - pivotX) * slope + y};
    return {x + (y - pivotY) * slope, double{1} * y};
  });
}
