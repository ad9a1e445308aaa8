#include "develop/corrections/VignetteCorrection.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "filters/framework/ForRows.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/Geometry.h"
#include "imaging/processing/HighlightRolloff.h"

namespace {

int GetStrength(const CVignetteCorrectionParams& params) { return std::clamp(params.m_nStrength, -100, 100); }

bool IsPart(const CVignetteCorrectionParams& params) {
  return params.m_sizeFull.cx > 0 && params.m_sizeFull.cy > 0;
}

bool FitsWhole(const CVignetteCorrectionParams& params, SIZE size) {
  const RECT& part = params.m_rcRect;
  return part.left >= 0 && part.top >= 0 && part.right <= params.m_sizeFull.cx &&
         part.bottom <= params.m_sizeFull.cy && GetRectSize(part) == size;
}

void ChangeRow(const uint8_t* gains, const uint8_t* levels, int perGain, int width, const Bgr24* from,
               Bgr24* to) {
  for (int x = 0; x < width; ++x) {
    // Most of a picture lies out of the vignette's reach.
    constexpr int kMany = 8;
    if (uint64_t many; x + kMany <= width && (std::memcpy(&many, gains + x, kMany), many == 0)) {
      if (from != to) std::memcpy(to + x, from + x, kMany * sizeof(Bgr24));
      x += kMany - 1;
      continue;
    }
    const uint8_t* level = levels + gains[x] * perGain;
    to[x] = {level[from[x].blue], level[from[x].green], level[from[x].red]};
  }
}

void ChangeRow(const uint8_t* gains, const uint16_t* levels, int perGain, int width, const Rgba64* from,
               Rgba64* to) {
  for (int x = 0; x < width; ++x) {
    const uint16_t* level = levels + gains[x] * perGain;
    auto change = [level](int value) {
      const int low = level[value >> 8], step = level[(value >> 8) + 1] - low;
      return static_cast<uint16_t>(low + std::lrint(static_cast<float>(step * (value & 255)) / 256));
    };
    to[x] = {change(from[x].red), change(from[x].green), change(from[x].blue), change(from[x].alpha)};
  }
}

// Without tables, so that the sensor's own levels keep their proportions.
void MultiplyRow(const uint16_t* gains, bool darkens, int top, int width, const Rgba64* from, Rgba64* to) {
  for (int x = 0; x < width; ++x) {
    const double factor = darkens ? (65536 - gains[x]) / 65536.0 : 1 + gains[x] / 28160.0;
    auto change = [&](int value) {
      return static_cast<uint16_t>(std::min(value * factor, static_cast<double>(top)));
    };
    to[x] = {change(from[x].red), change(from[x].green), change(from[x].blue), change(from[x].alpha)};
  }
}

}  // namespace

template <class Level>
void CVignetteCorrection::Levels<Level>::Fill(int newTop, bool newDarkens) {
  if (!table.empty() && top == newTop && darkens == newDarkens) return;
  std::vector<Level> levels(256 * kPerGain);
  const double scale = sizeof(Level) == 1 ? 1 : 256;
  ParallelRows(256, [&](int gain, int) {
    Level* level = &levels[gain * kPerGain];
    const double factor = newDarkens ? (256 - gain) / 256.0 : 1 + gain / 128.0;
    for (int i = 0; i < 256; ++i) {
      double changed = newTop * GainWithHighlightRolloffDefault(i * scale / newTop, factor) + 0.5;
      level[i] = static_cast<Level>(changed < newTop ? changed : newTop);
    }
    level[256] = level[255];
  });
  table = std::move(levels), top = newTop, darkens = newDarkens;
}

void CVignetteCorrection::EnableCache(bool enable) {
  if (!enable) m_gains.Release(), m_levels8 = {}, m_levels16 = {};
  CImageFilter::EnableCache(enable);
}

CDIBHandle CVignetteCorrection::Process(const CDIBHandle& source, const CFilterParams* filterParams) {
  const CVignetteCorrectionParams& params = Own(filterParams);
  if (IsPart(params) && !FitsWhole(params, source->GetSize())) return {};
  const bool isSame = GetStrength(params) == 0;
  if (!params.m_bInPlace)
    return isSame ? CDIBFactory::GetInstance()->CopyDIB(source) : TFilter::Process(source, filterParams);
  return isSame || Render(*source, *source, params) ? source : CDIBHandle();
}

bool CVignetteCorrection::Render(const CDIB& source, const CDIB& output,
                                 const CVignetteCorrectionParams& params) {
  const int strength = GetStrength(params), top = std::clamp(params.m_nWhiteLevel, 1, 65535);
  const bool isWide = source.GetBitCount() == 64, multiplies = isWide && params.m_bUseWhiteLevel;
  const bool darkens = strength < 0;
  const int amount = static_cast<int>(2.56 * std::abs(strength)) - 1;
  const VignetteGainsShape shape = {.size = IsPart(params) ? params.m_sizeFull : source.GetSize(),
                                    .radius = params.m_nRadius / 2,
                                    .amount = multiplies ? amount * 256 : amount,
                                    .hasWords = multiplies};
  if (!m_gains || m_shape != shape) {
    m_gains = MakeVignetteGains(shape);
    m_shape = shape;
  }
  if (!m_gains) return false;
  if (!isWide) m_levels8.Fill(255, darkens);
  if (isWide && !multiplies) m_levels16.Fill(top, darkens);

  const int left = IsPart(params) ? params.m_rcRect.left : 0;
  const int bottom = IsPart(params) ? params.m_sizeFull.cy - params.m_rcRect.bottom : 0;
  const int width = source.GetWidth();
  auto change = [&](int y) {
    const uint8_t* gains = m_gains->GetRow(GetVignetteRow(shape.size.cy, y + bottom));
    if (!isWide) {
      ChangeRow(gains + left, m_levels8.table.data(), m_levels8.kPerGain, width, PixelRow<Bgr24>(source, y),
                PixelRow<Bgr24>(output, y));
      return;
    }
    const Rgba64* from = PixelRow<Rgba64>(source, y);
    Rgba64* to = PixelRow<Rgba64>(output, y);
    if (multiplies)
      MultiplyRow(reinterpret_cast<const uint16_t*>(gains) + left, darkens, top, width, from, to);
    else
      ChangeRow(gains + left, m_levels16.table.data(), m_levels16.kPerGain, width, from, to);
  };
  Progress progress = params;
  return ForRows(params, output, change,
                 [&](int y, int) { return y % 10 != 0 || progress.Report(y, source.GetHeight()); });
}
