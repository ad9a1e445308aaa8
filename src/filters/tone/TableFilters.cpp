/*
 * Each filter here computes its result once per channel level, puts it into tables, and then only
 * looks pixels up row by row. Where several pixel types are accepted, the tables are made after
 * the type is known, since their length and full value follow from it. The tables are locals of
 * Render or of its lambda and outlive the run over the rows.
 */
#include "filters/tone/TableFilters.h"

#include <algorithm>

#include "filters/framework/ForRows.h"
#include "imaging/processing/LevelTables.h"

bool CRGB::Render(const CDIB& source, const CDIB& output, const CRGBParams& params) {
  Progress progress = params;
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    auto makeTable = [](int change) {
      // A change of 50 gives the factor 1.5, which sends 100 to 150; 0 keeps each level, and -100
      // gives black.
      const float factor = static_cast<float>(change) * 0.01F + 1;
      return MakeLevelTable<Pixel>([=](int i) {
        // The half comes after the clamp, so that cutting off the fraction rounds to the nearest
        // level and still can't pass the full value.
        return std::clamp(static_cast<float>(i) * factor, 0.0F, static_cast<float>(kFull<Pixel>)) + 0.5F;
      });
    };
    const auto red = makeTable(params.m_nRed), green = makeTable(params.m_nGreen),
               blue = makeTable(params.m_nBlue);
    auto body = [&, map = ColorMap<Pixel>(red, green, blue)](int y) {
      MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), map);
    };
    return ForRows(params, output, body,
                   [&](int y, int) { return progress.Report(y + 1, output.GetHeight()); });
  });
}

bool CPosterize::Render(const CDIB& source, const CDIB& output, const CPosterizeParams& params) {
  // At least 2, because the scale divides by levels - 1.
  const auto levels = static_cast<float>(std::clamp(params.m_nLevels, 2, 255));
  const float step = 256 / levels, scale = 256 / (levels - 1);
  // A level begins once more entries than a step has lie behind the last one's beginning.
  int count = 0, level = 0;
  // This function keeps count and level between calls, so it depends on being asked for the
  // entries once each and in rising order. With 4 levels the step is 64 and the scale 85.33:
  // entries 0 to 64 give 0, those from 65 give 86, from 131 give 174, and from 197 give 255.
  const auto table = MakeLevelTable<Bgr24>([&](int i) {
    if (static_cast<float>(count) > step) {
      // The last level would overshoot without the limit: in the example entry 197 comes to 262.
      level = std::min(static_cast<int>(static_cast<float>(i) / step * scale), 255);
      count = 0;
    } else {
      ++count;
    }
    return level;
  });
  return WithPixels<Bgr24>(source, [&]<class Pixel>() {
    return ForRows(params, output, [&, map = ColorMap<Pixel>(table)](int y) {
      MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), map);
    });
  });
}

bool CCurves::Render(const CDIB& source, const CDIB& output, const CCurvesParams& params) {
  Progress progress = params;
  return WithPixels<Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
    // The tables index the curves without a check, so all four must have an entry for the full
    // value as well.
    for (const auto* curve : {&params.m_vecMaster, &params.m_vecRed, &params.m_vecGreen, &params.m_vecBlue})
      if (curve->size() <= size_t{kFull<Pixel>}) return false;
    auto makeTable = [&](const std::vector<int>& curve) {
      return MakeLevelTable<Pixel>([&](int i) {
        // Adds what the channel's curve and the master curve each change. At level 100, a red of
        // 120 and a master of 90 give 110. The sum is made in 64 bits because curve entries may be
        // any int.
        return std::clamp<int64_t>(int64_t{curve[i]} + params.m_vecMaster[i] - i, 0, kFull<Pixel>);
      });
    };
    const auto red = makeTable(params.m_vecRed), green = makeTable(params.m_vecGreen),
               blue = makeTable(params.m_vecBlue);
    auto body = [&, map = ColorMap<Pixel>(red, green, blue)](int y) {
      const Pixel* from = PixelRow<Pixel>(source, y);
      Pixel* to = PixelRow<Pixel>(output, y);
      if (params.m_bClipWarning)
        MapRow(from, to, source.GetWidth(), [=](Pixel pixel) { return MarkClipped(pixel, map(pixel)); });
      else
        MapRow(from, to, source.GetWidth(), map);
    };
    // Reports on every 20th row only; the others answer true, which lets the run go on.
    return ForRows(params, output, body,
                   [&](int y, int) { return y % 20 != 0 || progress.Report(y, output.GetHeight()); });
  });
}
