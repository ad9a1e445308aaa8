#include "filters/artistic/AddNoise.h"

#include <algorithm>
#include <cstdlib>

#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"

bool CAddNoise::Render(const CDIB& source, const CDIB& output, const CAddNoiseParams& params) {
  if (source.GetBitCount() != 24) return false;
  const int density = std::clamp(params.m_nDensity, 1, 1000);
  const int amplitude = std::clamp(params.m_nAmplitude, 1, 255);
  const int step = RandomSequence::kMax / (2 * amplitude);
  auto stepOf = [](int tint) { return RandomSequence::kMax / std::max(tint, 1); };
  const int redStep = stepOf(GetRValue(params.m_clrTint)), greenStep = stepOf(GetGValue(params.m_clrTint)),
            blueStep = stepOf(GetBValue(params.m_clrTint));
  const int keyRed = GetRValue(params.m_clrKey), keyGreen = GetGValue(params.m_clrKey),
            keyBlue = GetBValue(params.m_clrKey);

  RandomSequence random(std::clamp(params.m_nSeed, 1, 999));
  auto drawNoise = [&] { return random.Next() / step - amplitude; };
  auto add = [](uint8_t value, int noise) { return static_cast<uint8_t>(std::clamp(value + noise, 0, 255)); };
  Progress progress = params;
  for (int y = 0; y < source.GetHeight(); ++y) {
    const Bgr24* from = PixelRow<Bgr24>(source, y);
    Bgr24* to = PixelRow<Bgr24>(output, y);
    for (int x = 0; x < source.GetWidth(); ++x) {
      const Bgr24 pixel = to[x] = from[x];
      int chance = random.Next() / 32;
      if (params.m_bUseKeyColor)
        chance += 3 * (std::abs(keyRed - pixel.red) + std::abs(keyGreen - pixel.green) +
                       std::abs(keyBlue - pixel.blue));
      if (chance > density) continue;
      if (params.m_bMonochrome) {
        uint8_t grey = add(pixel.red, drawNoise());
        to[x] = {grey, grey, grey};
        continue;
      }
      int red = drawNoise(), green = drawNoise(), blue = drawNoise();
      if (params.m_bTint) {
        red += random.Next() / redStep;
        green += random.Next() / greenStep;
        blue += random.Next() / blueStep;
      }
      to[x] = {add(pixel.blue, blue), add(pixel.green, green), add(pixel.red, red)};
    }
    if (!progress.Report(y, source.GetHeight())) return false;
  }
  return true;
}
