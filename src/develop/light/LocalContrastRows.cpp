/*
 * Turns rows of source pixels into rows of the result. The constructor translates the settings
 * into gains and one finishing table, which joins a strength curve and an S-curve. Enhance then
 * sends each pixel through the gains with its dark and bright surroundings, applies the finish,
 * and marks clipped colours or counts levels where asked. It is const and writes only to the
 * caller's row and counts, so threads can share an object if each has its own.
 */
#include "develop/light/LocalContrastRows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/core/SaturateToInt.h"

namespace {

// Light in the dark, as much as the strength says.
std::vector<uint16_t> MakeStrengthTable(int strength, int full) {
  // Strength 100 gives a range of 21 and takes level 51 of 255 to 134. Strength 0 would give a
  // range of 1, whose logarithm is 0 and can't be a divisor; MakeFinish skips this table then.
  const double part = strength / 100.0, range = 1 + 20 * part * part;
  std::vector<uint16_t> table(full + 1);
  for (int i = 0; i <= full; ++i)
    table[i] = static_cast<uint16_t>(full * std::log(1 + (range - 1) * i / full) / std::log(range));
  return table;
}

std::vector<uint16_t> MakeSCurve(int amount, int full) {
  const double middle = full / 2.0;
  std::vector<uint16_t> table(full + 1);
  for (int i = 0; i <= full; ++i) {
    // The wave meets the straight line at 0, the middle and the top. With amount 50, level 64 of
    // 255 has a wave of about 37.6 and ends at 51; a negative amount bends the other way.
    const double wave = (std::sin((i - middle) * std::numbers::pi / full) + 1) * middle;
    table[i] = static_cast<uint16_t>(std::clamp(SaturateToInt(i + (wave - i) * amount / 100 + 0.5), 0, full));
  }
  return table;
}

std::vector<uint16_t> MakeFinish(const LCEFields& settings, int full) {
  const int strength = std::clamp(settings.m_nApply6, 0, 100), amount = settings.m_nApply7;
  std::vector<uint16_t> table;
  if (strength != 0) table = MakeStrengthTable(strength, full);
  if (amount == 0) return table;
  const std::vector<uint16_t> curve = MakeSCurve(amount, full);
  if (table.empty()) return curve;
  // Strength comes first and the S-curve works on its result, so one lookup does both. The table
  // stays empty when neither is set.
  for (uint16_t& level : table) level = curve[level];
  return table;
}

std::vector<double> ToNumbers(const std::vector<Real<double>>& curve) { return {curve.begin(), curve.end()}; }

}  // namespace

// The share comes in per cent, so 67 becomes 0.67. The sine weight isn't set here and keeps its
// default.
LocalContrastRows::LocalContrastRows(const LCEFields& settings, int full)
    : m_gains(ToNumbers(settings.m_vecCurve1), ToNumbers(settings.m_vecCurve2),
              {.full = full,
               .colorShare = settings.m_nApply1 / 100.0,
               .usesCurveTable = settings.m_nApply4 != 0,
               .scalesDarkening = settings.m_nApply5 != 0,
               .hasLogarithmicTone = settings.m_nApply2 != 0,
               .hasSineTone = settings.m_nApply3 != 0}),
      m_finish(MakeFinish(settings, full)),
      m_full(full),
      m_showsClipping(settings.m_nApply8 != 0),
      m_countsColors(settings.m_nApply4 == 0) {}

template <class Pixel>
void LocalContrastRows::Enhance(const Pixel* from, Pixel* to, int count, const Surroundings& around,
                                uint32_t* counts) const {
  using Channel = typename Pixel::Channel;
  constexpr bool kWords = sizeof(Channel) == 2;
  for (int x = 0; x < count; ++x) {
    const uint8_t dark = around.dark[x], bright = around.bright[x];
    if constexpr (requires { from->grey; }) {
      const int level = Finish(m_gains.MapGrey<Channel>(from[x].grey, dark, bright));
      to[x].grey = static_cast<Channel>(level);
      // Words are rounded to the nearest of 256 levels; without the limit, 65535 would land at
      // 256, past the end.
      if (counts) ++counts[kWords ? std::min((level + 128) >> 8, 255) : level];
    } else {
      int red = from[x].red, green = from[x].green, blue = from[x].blue;
      // Has to come before MapColors, which overwrites the three channels. The finish isn't part
      // of this count.
      if (kWords && counts && m_countsColors)
        ++counts[m_gains.MapLuminance(red, green, blue, dark, bright) >> 8];
      const ClippedChannels clipped = m_gains.MapColors<Channel>(red, green, blue, dark, bright);
      red = Finish(red), green = Finish(green), blue = Finish(blue);
      // Green marks a pixel with all three channels below the range, red one with any channel
      // above it. The clipping is that of the gains, before the finish.
      if (m_showsClipping && clipped.low == 3) red = blue = 0, green = m_full;
      if (m_showsClipping && clipped.high > 0) red = m_full, green = blue = 0;
      Pixel pixel = from[x];  // with its alpha
      pixel.red = static_cast<Channel>(red);
      pixel.green = static_cast<Channel>(green);
      pixel.blue = static_cast<Channel>(blue);
      to[x] = pixel;
    }
  }
}

// One line for each format that ApplyFilter passes in; a format added there needs one here as
// well.
template void LocalContrastRows::Enhance(const Grey8*, Grey8*, int, const Surroundings&, uint32_t*) const;
template void LocalContrastRows::Enhance(const Grey16*, Grey16*, int, const Surroundings&, uint32_t*) const;
template void LocalContrastRows::Enhance(const Bgr24*, Bgr24*, int, const Surroundings&, uint32_t*) const;
template void LocalContrastRows::Enhance(const Bgra32*, Bgra32*, int, const Surroundings&, uint32_t*) const;
template void LocalContrastRows::Enhance(const Rgba64*, Rgba64*, int, const Surroundings&, uint32_t*) const;
