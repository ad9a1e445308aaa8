/*
 * Works out how much shadow tint each lightness gets and runs the tinting over the rows. The
 * tint's tables depend on the pixel type, so Render builds them only once that type is known.
 */
#include "filters/tone/SplitTone.h"

#include <algorithm>
#include <functional>

#include "develop/light/LCELightCurve.h"
#include "filters/framework/ForRows.h"
#include "filters/tone/SplitToning.h"
#include "imaging/processing/LevelTables.h"

std::vector<double> MakeShadowWeights(int balance, size_t count) {
  const float away = std::abs(static_cast<float>(balance)) * 0.02F;
  std::vector<double> weights(count);
  CLCELightCurve::MakeGaussianCurve(away * 0.75F + 0.25F, 0, 1, 0.216, true, false, weights);
  if (balance >= 0) {
    // Turning the curve round and taking it from 1 makes entry i into 1 minus entry count - 1 - i.
    // Balances of 50 and -50 thus give mirrored weights, and 0 takes this branch, too.
    std::reverse(weights.begin(), weights.end());
    for (double& weight : weights) weight = 1 - weight;
  }
  return weights;
}

CDIBHandle CSplitTone::Process(const CDIBHandle& source, const CFilterParams* params) {
  const CSplitToningParams& own = Own(params);
  const bool tints = own.m_nShadowsSaturation != 0 || own.m_nHighlightsSaturation != 0;
  return tints ? TFilter::Process(source, params) : source;
}

bool CSplitTone::Render(const CDIB& source, const CDIB& output, const CSplitToningParams& params) {
  Progress progress = params;
  return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
    const SplitToning<Pixel> tint(params);
    return ForRows(
        params, output,
        [&](int y) {
          // Passed by reference, because the tint carries three tables that would be costly to
          // copy.
          MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y), source.GetWidth(), std::cref(tint));
        },
        [&](int, int finished) { return progress.Report(finished, output.GetHeight()); });
  });
}
