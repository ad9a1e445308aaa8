/*
 * Brightens or darkens a region of a picture by gains that depend on two images, of the dark and
 * of the bright levels around each pixel. Process makes these images or takes kept ones, and
 * ApplyFilter then runs LocalContrastRows over the region's rows in parallel. The images stay in
 * the object with their settings and key, so callers can also prepare, read or take them apart
 * from a run. They have the size of the source, not of the region, and reuse is tested against
 * that size. Rows are stored from the bottom, while regions count from the top.
 */
#include "develop/light/LocalContrastEnhancement.h"

#include <algorithm>
#include <cstring>

#include "develop/light/LocalContrastRows.h"
#include "filters/blur/GreyRows.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/processing/Geometry.h"

namespace {

// Both images over the whole range, unless they span it together already.
void Normalize(const LocalMinMax& levels) {
  struct Range {
    int least = 255, most = 0;
  };
  auto find = [](const CDIB& image) {
    Range range;
    for (int y = 0; y < image.GetHeight(); ++y) {
      const auto [least, most] = std::minmax_element(image.GetRow(y), image.GetRow(y) + image.GetWidth());
      range = {std::min<int>(range.least, *least), std::max<int>(range.most, *most)};
    }
    return range;
  };
  const Range ranges[] = {find(*levels.min), find(*levels.max)};
  // One image that falls short of the range is enough to go on; the table of a full one then
  // changes nothing.
  if (std::all_of(ranges, ranges + 2, [](const Range& r) { return r.least == 0 && r.most == 255; })) return;
  for (int i = 0; i < 2; ++i) {
    const CDIB& image = i == 0 ? *levels.min : *levels.max;
    const auto [least, most] = ranges[i];
    std::array<uint8_t, 256> table;
    for (int level = 0; level < 256; ++level) {
      // Each image is stretched by its own range: with 50 to 200, level 125 becomes 75 * 255 / 150
      // = 127. An image of a single level would divide by 0 and becomes 128 throughout. The clamp
      // below is for table entries outside the range, which no pixel uses.
      const int stretched = most == least ? 128 : (level - least) * 255 / (most - least);
      table[level] = static_cast<uint8_t>(std::clamp(stretched, 0, 255));
    }
    for (int y = 0; y < image.GetHeight(); ++y)
      for (uint8_t& level : std::span(image.GetRow(y), image.GetWidth())) level = table[level];
  }
}

bool IsInside(const RECT& part, const CDIB& image) {
  return part.left >= 0 && part.top >= 0 && part.right <= image.GetWidth() &&
         part.bottom <= image.GetHeight();
}

RECT GetRegion(const CDIB& source, const CLCEParams& params) {
  // IsRectEmpty also holds for a rectangle with reversed sides, so IsInside only has to look for
  // parts that stick out.
  return IsRectEmpty(&params.m_rcParam) ? source.GetRect() : params.m_rcParam;
}

LocalMinMaxSettings GetLevelSettings(const CLCEParams& params) {
  // The numbers are crossed: the second sets the radius for the minimum, the first that for the
  // maximum.
  return {.minRadius = params.m_nMinMax2,
          .maxRadius = params.m_nMinMax1,
          .mode = params.m_nMinMax3,
          .weightModel = params.m_nMinMax4};
}

}  // namespace

void CLocalContrastEnhancement::EnableCache(bool enable) {
  CImageFilter::EnableCache(enable);
  m_keepsLevels = enable;
  if (!enable) ClearMinMaxDIBs();
}

void CLocalContrastEnhancement::ClearMinMaxDIBs() { m_levels = {}, m_key = {}; }

bool CLocalContrastEnhancement::TakeMinMaxDIBs(CDIBHandle& min, CDIBHandle& max) {
  // Asked before the moves, since afterwards the handles are no longer here to judge by. The
  // caller's min and max are overwritten even when the answer is false.
  const bool areThere = static_cast<bool>(m_levels);
  min = std::move(m_levels.min), max = std::move(m_levels.max);
  return areThere;
}

bool CLocalContrastEnhancement::GetLevelsAt(int x, int y, int* maxLevel, int* minLevel) const {
  if (!m_levels || x < 1 || y < 1 || !m_levels.min->IsInside(x, y)) return false;
  // Row 0 is the lowest one: in a picture 100 high, y = 1 is row 98.
  const int row = m_levels.min->GetHeight() - 1 - y;
  if (maxLevel) *maxLevel = m_levels.max->GetRow(row)[x];
  if (minLevel) *minLevel = m_levels.min->GetRow(row)[x];
  return true;
}

bool CLocalContrastEnhancement::PrepareMinMaxDIBs(const CDIBHandle& source,
                                                  const LocalMinMaxSettings& settings, bool normalize,
                                                  const Progress& progress, const SIZE* key) {
  if (!source) return false;
  const SIZE name = key ? *key : SIZE();
  if (m_keepsLevels && m_levels && m_settings == settings && m_key == name &&
      m_levels.min->IsSameSize(source))
    return true;
  if (!CreateMinMaxDIBs(source, settings, normalize, progress)) return false;
  // Set only now, because CreateMinMaxDIBs clears the key along with the old images.
  m_key = name;
  return true;
}

bool CLocalContrastEnhancement::CreateMinMaxDIBs(const CDIBHandle& source,
                                                 const LocalMinMaxSettings& settings, bool normalize,
                                                 const Progress& progress) {
  // Comes first so that a failure or a stop leaves no images of an earlier picture behind.
  ClearMinMaxDIBs();
  DeltaTimer timer(u"LocalContrastEnhancement::CreateMinMaxDIBs()");
  const CDIBHandle levels = source->GetPixelFormat() == kFormatGrey8 ? MakeGreysDirect(source) : source;
  timer.Report(u"Get luminance image", 1, 1);
  m_levels = IP_LocalMinMax(levels, settings, progress);
  timer.Report(u"IP_LocalMinMax     ", 1, 1);
  m_settings = settings;
  if (!m_levels) return false;
  if (normalize) Normalize(m_levels);
  // Needs the finished images and the mode in m_settings, so it comes last. If the counting fails,
  // the images still stand.
  if (m_createsHistograms) CreateMinMaxHistograms(source);
  return true;
}

SIZE CLocalContrastEnhancement::GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const {
  const RECT region = GetRegion(*source, Own(params));
  return IsInside(region, *source) ? GetRectSize(region) : SIZE();
}

CDIBHandle CLocalContrastEnhancement::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CLCEParams& params = Own(allParams);
  const RECT region = GetRegion(*source, params);
  if (!IsInside(region, *source)) return {};
  const LocalMinMaxSettings settings = GetLevelSettings(params);
  const bool normalize = params.m_nMinMax5 != 0;
  Progress progress = params;

  // Somebody who tunes the levels looks at them.
  if (const uint32_t shown = ReadTuningValue(u"LocalLevels", u"Debug", 0)) {
    CDIBHandle result;
    // 1 shows the dark levels and 2 the bright ones; a higher number gives no image at all.
    if (shown <= 2 && CreateMinMaxDIBs(source, settings, normalize, progress))
      result = shown == 1 ? m_levels.min : m_levels.max;
    ClearMinMaxDIBs();
    return result;
  }

  if (params.m_vecCurve1.size() < 256 || params.m_vecCurve2.size() < 256) return {};
  const bool areKept =
      m_bCacheEnabled && m_levels && m_settings == settings && m_levels.min->IsSameSize(source);
  if (!areKept) {
    // New levels get the first nine tenths of the progress and the filter the rest; with kept
    // levels the filter has all of it.
    if (!CreateMinMaxDIBs(source, settings, normalize, progress.Step(0, 0.9))) return {};
    progress = progress.Step(0.9, 1);
  }
  CDIBHandle output = MakeOutput(source, &params, false);
  return output && ApplyFilter(*source, *output, region, params, progress) ? output : CDIBHandle();
}

bool CLocalContrastEnhancement::ApplyFilter(const CDIB& source, const CDIB& output, const RECT& region,
                                            const CLCEParams& params, const Progress& progress) {
  DeltaTimer timer(u"CLocalContrastEnhancement::ApplyFilter");
  m_outputLevels = {};
  const LocalContrastRows rows(params, source.Is16BitPerChannel() ? 65535 : 255);
  // Each thread counts into an array of its own, so no locks are needed, and the sums are made
  // after the loop. Without collecting there are no arrays and the rows get null.
  std::vector<std::array<uint32_t, 256>> counts(m_collectsOutput ? GetOmpMaxThreads() : 0);
  // Output row 0 is the region's lowest: in a source 100 high, a region from 10 to 30 starts at
  // stored row 70 and ends at row 89.
  const int lowest = source.GetHeight() - region.bottom, left = region.left;
  const bool done = WithPixels<Grey8, Grey16, Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
    return ParallelRows(LoopWithShare(output, progress, PerCents::kNearest), [&](int y, int thread) {
      const int from = lowest + y;
      rows.Enhance(PixelRow<Pixel>(source, from) + left, PixelRow<Pixel>(output, y), output.GetWidth(),
                   {m_levels.min->GetRow(from) + left, m_levels.max->GetRow(from) + left},
                   counts.empty() ? nullptr : counts[thread].data());
    });
  });
  for (const auto& ofThread : counts)
    for (int i = 0; i < 256; ++i) m_outputLevels[i] += ofThread[i];
  return done;
}
