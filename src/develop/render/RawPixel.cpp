// One pixel of a raw picture, for those who ask for the colour at a place.
#include <cmath>

#include "develop/render/ColorMatrix.h"
#include "develop/render/ToneStage.h"
#include "imaging/core/SaturateToInt.h"

bool ToneStage::RenderRawPixel(const std::array<uint16_t, 4>& camera, uint8_t bgr[3],
                               bool usesAsShotMultipliers) const {
  const RAWImageInfo& info = m_request.rawInfo;
  const RawColorTables& tables = m_rawRenderer.GetTables();
  const double gain = std::exp2(info.renderParams.GetBaselineExposure());
  const double scale = info.whiteLevel > 0 ? 65535.0 / info.whiteLevel : 0;
  const std::array<double, 4> multipliers =
      usesAsShotMultipliers ? RawColorRenderer::GetAsShotMultipliers(m_request) : tables.multipliers;
  ColorMatrix::Channels levels;
  for (int i = 0; i < 4; ++i) {
    const double level = std::min<int>(info.whiteLevel, camera[i]) * scale * multipliers[i] * gain;
    levels[i] = std::clamp(SaturateToInt(level), 0, 65535);
  }

  Rgba64 color = {};
  if (info.colorPlanes < 2) {
    color.red = color.green = color.blue = static_cast<uint16_t>(levels[0]);
  } else {
    if (!m_rawRenderer.IsPrepared()) return false;
    const ColorMatrix matrix(tables.workingToOutput * tables.asShot);
    const int white = SaturateToInt(gain * 65535);
    ColorMatrix::Channels limited = levels;
    for (int& level : limited) level = std::min(level, white);
    color = limited == levels ? matrix.Map(levels) : matrix.MixLight(levels, limited);
  }

  const auto finish = [&](int channel, int level) {
    if (!tables.outputEncoding.IsEmpty()) level = tables.outputEncoding[level];
    if (m_request.cameraCurvesPresent && !tables.curves.IsEmpty())
      level = tables.curves.GetTable(channel)[level];
    return static_cast<uint8_t>(std::min((level + 128) / 256, 255));
  };
  bgr[0] = finish(2, color.blue), bgr[1] = finish(1, color.green), bgr[2] = finish(0, color.red);
  return true;
}
