/*
 * Finds red eyes in a rectangle of a picture and recolours them. IP_RedeyeCorrectRect runs the
 * steps in order: cut out the part and a blurred copy, measure the redness of the blurred one,
 * build a mask from a threshold, group its pixels into components, flag those that look like eyes,
 * and turn these into weights for RecolorRedEyePixel. Finding works on the blurred copy, weights
 * and colours on the sharp pixels. Mask, labels and weights share one layout, row by row without
 * padding, so both pieces must have the same size.
 */
#include "filters/redeye/RedEyeCorrection.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

#include "filters/blur/GaussianBlur.h"
#include "filters/geometry/Crop.h"
#include "filters/redeye/RedEyeTests.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/analysis/ConnectedComponents.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/Geometry.h"

namespace {

using Component = CConnectedComponents::Component;

constexpr int kLeastPixels = 10;  // of an eye

// The colours that the presets give the pupil, by their numbers.
constexpr COLORREF kPupilColors[] = {0x101010, 0x302010, 0x002020, 0x203010, 0x202020};

// The rectangle counts memory rows.
CDIBHandle CutOut(const CDIBHandle& image, const RECT& rect) {
  const int height = image->GetHeight();
  // The crop counts rows from the other end, so top and bottom change places: of 100 rows, 10 to
  // 30 become 70 to 90.
  CCropParams params({.m_rcCrop = {rect.left, height - rect.bottom, rect.right, height - rect.top}});
  return CCrop().Run(image, &params);
}

// The rectangle of a blurred picture, of which nobody sees the rest.
CDIBHandle CutOutBlurred(const CDIBHandle& image, const RECT& rect) {
  // One pixel more on each side matches the blur radius of 1, so that border pixels blend with
  // their real neighbours. At the edge of the image the clip takes this margin back, and the
  // offsets in the last cut are then 0 instead of 1.
  RECT wider = {rect.left - 1, rect.top - 1, rect.right + 1, rect.bottom + 1};
  ClipRectToBounds(&wider, 0, image->GetWidth(), 0, image->GetHeight());
  CDIBHandle part = CutOut(image, wider);
  if (!part) return {};
  CGaussianBlurParams params({.m_fRadius = 1, .m_bIntegerRadius = true});
  part = CGaussianBlur().Run(part, &params);
  if (!part) return {};
  return CutOut(
      part, {rect.left - wider.left, rect.top - wider.top, rect.right - wider.left, rect.bottom - wider.top});
}

struct RednessSum {
  double sum = 0, max = 0;
  int64_t count = 0;

  void Add(const RednessSum& other) {
    sum += other.sum;
    max = std::max(max, other.max);
    count += other.count;
  }
  void Add(double redness) { Add({redness, redness, 1}); }
  double GetMean() const { return count > 0 ? sum / static_cast<double>(count) : 0; }
};

// What an eye is known by.
struct EyeTraits {
  RednessSum redness = {};
  double roundness = 0;
  double highlight = 0;  // the brightest colourless pixel in it or beside it
};

// 2 for a disc.
double GetRoundness(const CConnectedComponents& components, const Component& component) {
  // A pixel counts 1 if it is in both the circle and the component, -1 if in just one of them, and
  // 0 if in neither. A filled box of 10 by 10 comes to about 1.7, one of 40 by 4 to about -0.1, so
  // long shapes can fall below 0.
  const double a = component.width / 2.0, b = component.height / 2.0, radius = std::min(a, b);
  int64_t balance = 0;
  for (int y = component.top; y < component.bottom; ++y) {
    for (int x = component.left; x < component.right; ++x) {
      const double dx = x - component.centerX, dy = y - component.centerY;
      const bool isInside = radius * radius >= dx * dx + dy * dy;
      const bool isOwn = components.GetLabelAt(x, y) == component.label;
      if (isInside || isOwn) balance += isInside && isOwn ? 1 : -1;
    }
  }
  return static_cast<double>(balance) / (std::numbers::pi * a * b) + 1;
}

template <class Pixel>
EyeTraits GetTraits(const CDIB& area, const CConnectedComponents& components, const Component& component) {
  // The highlight is sought up to a third of the size past the component, since a colourless glint
  // need not belong to the red pixels.
  const int dx = component.width / 3, dy = component.height / 3;
  const int left = std::max(component.left - dx, 0), top = std::max(component.top - dy, 0);
  const int right = std::min(component.right + dx, area.GetWidth() - 1);
  const int bottom = std::min(component.bottom + dy, area.GetHeight() - 1);
  RednessSum own;
  int highlight = 0;
  for (int y = top; y < bottom; ++y) {
    const Pixel* row = PixelRow<Pixel>(area, y);
    for (int x = left; x < right; ++x) {
      const int red = row[x].red, green = row[x].green, blue = row[x].blue;
      // The least channel is high just when all three are: 240, 235, 230 gives 230, while a red of
      // 250, 40, 40 gives 40.
      const int least = std::min({red, green, blue});
      if (least > highlight && IsInsideInscribedEllipse(x - left, y - top, right - left, bottom - top))
        highlight = least;
      if (components.GetLabelAt(x, y) == component.label) own.Add(GetRednessMetric(red, green, blue));
    }
  }
  return {own, GetRoundness(components, component), static_cast<double>(highlight) / kFull<Pixel>};
}

}  // namespace

RedEyeAreaStatistics GetRedEyeAreaStatistics(const CDIBHandle& area) {
  RednessSum red;
  if (CDIBHandle image = ConvertDIBToFormat(area, kFormat24)) {
    const int width = image->GetWidth(), height = image->GetHeight();
    for (int y = 0; y < height; ++y) {
      const Bgr24* row = PixelRow<Bgr24>(*image, y);
      for (int x = 0; x < width; ++x) {
        const auto [b, g, r] = row[x];
        if (IsRedPixel(r, g, b) && IsInsideInscribedEllipse(x, y, width, height))
          red.Add(GetRednessMetric(r, g, b));
      }
    }
  }
  // Without a red pixel the mean is 0 / 0, which is no number. Nothing exceeds the threshold made
  // from it, so the mask stays empty. GetMean would give 0 here, and a threshold of 0 would let in
  // pixels of the slightest redness.
  const RedEyeAreaStatistics result = {red.max, red.sum / static_cast<double>(red.count)};
  DebugPrintf(u"GetRedEyeAreaStatistics: MaxMetric = %lf\n", result.MaxMetric);
  DebugPrintf(u"GetRedEyeAreaStatistics: AveMetric = %lf\n", result.AveMetric);
  return result;
}

std::vector<int> BuildRedEyeMask(const CDIB& area, double threshold) {
  std::vector<int> mask(static_cast<size_t>(area.GetWidth()) * area.GetHeight());
  WithPixels<Bgr24, Rgba64>(area, [&]<class Pixel>() {
    return ParallelRows(LoopOver(area), [&, width = area.GetWidth()](int y, int) {
      const Pixel* row = PixelRow<Pixel>(area, y);
      int* to = &mask[static_cast<size_t>(width) * y];
      for (int x = 0; x < width; ++x)
        to[x] = GetRednessMetric(row[x].red, row[x].green, row[x].blue) > threshold;
    });
  });
  return mask;
}

std::vector<int> GetComponentFlags(const CDIB& area, const CConnectedComponents& components,
                                   std::vector<double>* scores) {
  const int count = components.GetComponentCount();
  // Leaves before the division by the pixel count below; scores is not touched then.
  if (count == 0) return {};
  std::vector<EyeTraits> traits(count);
  // Stripes across a large picture lie in boxes as large as that, each of them.
  RowLoop loop = LoopOver(area);
  loop.count = count;
  WithPixels<Bgr24, Rgba64>(area, [&]<class Pixel>() {
    return ParallelRows(loop, [&](int i, int) {
      // Labels count from 1, the vectors from 0. Each step writes just its own entry, so the steps
      // can run side by side.
      traits[i] = GetTraits<Pixel>(area, components, *components.GetComponent(i + 1));
    });
  });

  std::vector<double> points(count);
  RednessSum all;
  double roundness = 0;
  int64_t pixels = 0;
  int largest = 0;
  for (int i = 0; i < count; ++i) {
    const Component& component = *components.GetComponent(i + 1);
    const EyeTraits& eye = traits[i];
    // Smaller regions keep 0 points. In a product one weak trait pulls down the whole: 0.8 * 1.5 *
    // 0.5 is 0.6.
    if (component.pixelCount >= kLeastPixels)
      points[i] = eye.redness.GetMean() * eye.roundness * eye.highlight;
    // These sums, the average roundness and the largest size go into the debug output and do not
    // affect the flags.
    all.Add(eye.redness);
    roundness += component.pixelCount * eye.roundness;
    pixels += component.pixelCount;
    largest = std::max(largest, component.pixelCount);
  }
  roundness /= static_cast<double>(pixels);

  std::vector<double> best = points;
  best.push_back(0);  // for a region that is alone
  std::partial_sort(best.begin(), best.begin() + 2, best.end(), std::greater<>());
  // A second region passes along with the best one if it has more than 0.67 of its points: 0.6 and
  // 0.5 give a threshold of 0.5 and both pass, 0.6 and 0.3 give 0.402 and the first passes alone.
  // The added 0 keeps the threshold from going negative.
  const double threshold = std::max(0.67 * best[0], best[1]);
  DebugPrintf(
      u"GetComponentFlags: Average/Max Metrics: Redness = %5.3lf/%5.3lf Roundness = %5.3lf "
      u"Combined = %5.3lf Threshold = %4.3lf\n",
      all.GetMean(), all.max, roundness, all.GetMean() * roundness, threshold);
  DebugPrintf(u"GetComponentFlags: Size Metrics:    Max = %4d Thresh = %4d\n", largest, kLeastPixels);

  std::vector<int> flags(count);
  for (int i = 0; i < count; ++i) {
    const int size = components.GetComponent(i + 1)->pixelCount;
    // The size is tested again, because with 0 points throughout the threshold is 0 and tiny
    // regions would pass as well.
    flags[i] = size >= kLeastPixels && points[i] >= threshold;
    DebugPrintf(
        u"GetComponentFlags: %c Component[%3d] Metrics: %4d Pels Redness-Ave = %5.3lf "
        u"Roundness = %5.3lf MaxMinSample = %5.3lf Overall = %5.3lf \n",
        flags[i] ? u'*' : u' ', i + 1, size, traits[i].redness.GetMean(), traits[i].roundness,
        traits[i].highlight, points[i]);
  }
  DebugPrintf(u"GetComponentFlags:-------------------------------------------------\n");
  if (scores) *scores = std::move(points);
  return flags;
}

// The channels must run from 0 to 1. Above a luma of 0.33 the redness is multiplied by luma /
// 0.33, which is 1 at that border, so there is no leap. A redness of 0.05 at a luma of 0.5 gives
// 0.53.
double GetRednessMetricWithLuma(double red, double green, double blue) {
  const double redness = GetRednessMetric(red, green, blue);
  const double luma = 0.299 * red + 0.587 * green + 0.114 * blue;
  return std::min(7 * (luma > 0.33 ? redness * luma * 3.0303030303030303 : redness), 1.0);
}

std::vector<double> ComputeRedEyeBlendMask(const CDIB& area, const CConnectedComponents& components,
                                           const std::vector<int>& flags, double strengthFactor) {
  const int width = area.GetWidth(), height = area.GetHeight();
  std::vector<double> weights(static_cast<size_t>(width) * height);
  // Full inside an ellipse, and down to nothing at one that is `far` times as large.
  const double far = strengthFactor + 1.4;
  for (int i = 0; i < components.GetComponentCount(); ++i) {
    if (!flags[i]) continue;
    const Component& eye = *components.GetComponent(i + 1);
    // The inner ellipse has a third of the box as its half axes. At a factor of 1, far is 2.4 and
    // the outer ellipse reaches 0.8 of the width from the centre, which is past the box.
    const double a = eye.width / 3.0, b = eye.height / 3.0;
    const int left = std::max(static_cast<int>(eye.centerX - far * a), 0);
    const int top = std::max(static_cast<int>(eye.centerY - far * b), 0);
    const int right = std::min(width - 1, static_cast<int>(far * a + eye.centerX + 0.5));
    const int bottom = std::min(height - 1, static_cast<int>(far * b + eye.centerY + 0.5));
    WithPixels<Bgr24, Rgba64>(area, [&]<class Pixel>() {
      constexpr double kUnit = 1.0 / kFull<Pixel>;
      for (int y = top; y <= bottom; ++y) {
        const Pixel* row = PixelRow<Pixel>(area, y);
        for (int x = left; x <= right; ++x) {
          const double dx = x - eye.centerX, dy = y - eye.centerY;
          const double distance = dx * dx / (a * a) + dy * dy / (b * b);
          if (distance > far * far) continue;
          double weight =
              GetRednessMetricWithLuma(row[x].red * kUnit, row[x].green * kUnit, row[x].blue * kUnit);
          // The distance is a squared one in units of the inner ellipse. With far at 2.4, a
          // distance of 4 keeps 1.76 / 4.76, about 0.37. A factor of 0 or more makes far at least
          // 1.4, so the divisor stays above 0.
          if (distance > 1) weight *= (far * far - distance) / (far * far - 1);
          double& sum = weights[static_cast<size_t>(width) * y + x];
          // Eyes whose ellipses overlap add up, and the cap keeps the sum a valid share for the
          // blend.
          sum = std::min(sum + weight, 1.0);
        }
      }
      return true;
    });
  }
  // This comes after the cap, so the factor is the highest weight that a pixel can get.
  for (double& weight : weights) weight *= strengthFactor;
  return weights;
}

template <class Pixel>
Pixel RecolorRedEyePixel(Pixel pixel, double weight, COLORREF color) {
  // The negated test also leaves the pixel alone when the weight is no number.
  if (!(weight > 0)) return pixel;
  // COLORREF has 8 bits for a channel; in 64-bit images 0x20 becomes 0x2000.
  constexpr int kScale = kFull<Pixel> == 255 ? 1 : 256;
  auto blend = [=](int from, int to) {
    return static_cast<typename Pixel::Channel>(from * (1 - weight) + to * kScale * weight + 0.5);
  };
  const int red = pixel.red, green = pixel.green, blue = pixel.blue;
  // Red goes down to the other colours first, and then with them towards the pupil.
  const int paler = static_cast<int>(std::min(red / 2, (green + blue) / 2) * weight + red * (1 - weight));
  // Red 200 beside green 60 and blue 50 pales to 127 at a weight of 0.5, and ends at 80 when the
  // pupil's red is 0x20.
  pixel.red = blend(paler, GetRValue(color));
  pixel.green = blend(green, GetGValue(color));
  pixel.blue = blend(blue, GetBValue(color));
  return pixel;
}
// The template is defined in this source file, so callers elsewhere can link to these two forms.
template Bgr24 RecolorRedEyePixel(Bgr24, double, COLORREF);
template Rgba64 RecolorRedEyePixel(Rgba64, double, COLORREF);

// Writes inside the rectangle alone, so result should already hold a copy of the source. It
// returns false when no component is found as well, and when progress refuses; in that case some
// rows of result are recoloured already.
bool IP_RedeyeCorrectRect(const CDIBHandle& source, const CDIBHandle& result, const RECT& rect, int strength,
                          int pupilColorPreset, COLORREF customColor, const Progress& progress) try {
  if (!source || !result || !result->HasShape(source->GetShape())) return false;
  if (source->GetPixelFormat() != kFormat24 && source->GetPixelFormat() != kFormat64) return false;
  RECT part = rect;
  ClipRectToBounds(&part, 0, source->GetWidth(), 0, source->GetHeight());
  if (IsRectEmpty(&part)) return false;
  // A strength outside 0 to 100 counts as 50. The root lifts low values, 25 to 0.5, and the factor
  // sets both the reach and the weight of the correction.
  const double factor = std::sqrt((strength < 0 || strength > 100 ? 50 : strength) * 0.01);
  const bool hasPreset = pupilColorPreset >= 0 && pupilColorPreset < int{std::size(kPupilColors)};
  const COLORREF color = hasPreset ? kPupilColors[pupilColorPreset] : customColor;

  CDIBHandle area = CutOut(source, part), blurred = CutOutBlurred(source, part);
  if (!area || !blurred) return false;
  const auto [max, mean] = GetRedEyeAreaStatistics(blurred);
  const int width = area->GetWidth(), height = area->GetHeight();
  CConnectedComponents components;
  // The threshold lies nearer to the mean: a maximum of 0.9 and a mean of 0.3 give about 0.43.
  const double threshold = max * (55 / 255.0) + mean * (200 / 255.0);
  if (!components.SetMask(BuildRedEyeMask(*blurred, threshold).data(), width, height)) return false;
  if (!components.Label(true) || components.GetComponentCount() == 0) return false;
  const std::vector<int> flags = GetComponentFlags(*blurred, components);
  const std::vector<double> weights = ComputeRedEyeBlendMask(*area, components, flags, factor);

  return WithPixels<Bgr24, Rgba64>(*source, [&]<class Pixel>() {
    for (int y = 0; y < height; ++y) {
      const Pixel* from = PixelRow<Pixel>(*source, part.top + y) + part.left;
      Pixel* to = PixelRow<Pixel>(*result, part.top + y) + part.left;
      const double* weight = &weights[static_cast<size_t>(width) * y];
      for (int x = 0; x < width; ++x) to[x] = RecolorRedEyePixel(from[x], weight[x], color);
      if (!progress.Report(y, height)) return false;
    }
    return true;
  });
} catch (const std::bad_alloc&) {
  return false;
}

// The copy supplies what lies outside the rectangle. If the correction fails or is broken off, the
// copy is dropped and an empty handle returned, so callers do not get a half recoloured picture.
CDIBHandle CorrectRedeyeDIB(const CDIBHandle& source, int strength, const RECT& rect, int pupilColorPreset,
                            COLORREF customColor, const Progress& progress) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  CDIBHandle result = factory ? factory->CopyDIB(source) : CDIBHandle();
  return IP_RedeyeCorrectRect(source, result, rect, strength, pupilColorPreset, customColor, progress)
             ? result
             : CDIBHandle();
}
