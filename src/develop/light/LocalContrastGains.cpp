/*
 * Maps a pixel's level to a new one by two gains: a brightening one, picked by the bright level
 * around it, and a darkening one, picked by the dark level. The constructor copies the gains and
 * prepares either a table of curves or, if asked for, one of tones; the mapping methods then only
 * read, so threads can share an object. With curves, each channel goes through LookUp by itself.
 * Without them, levels are multiplied, drawn down from the top of the range, limited and passed
 * through AddTone.
 */
#include "develop/light/LocalContrastGains.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>

#include "imaging/core/ParallelRows.h"

std::unique_ptr<LocalCurveTable> MakeLocalCurveTable(std::span<const double> gains, bool is16Bit) {
  assert(gains.size() >= 256);
  constexpr float kRange = 50;
  auto table = std::make_unique<LocalCurveTable>();
  std::array<float, 256> light;
  for (int i = 0; i < 256; ++i) {
    const float x = static_cast<float>(i) / 255;
    // Runs from 0 to 1. The logarithm and cube root below undo it, so that a gain of 1 gives tone
    // i again.
    light[i] = (std::pow(kRange, x * x * x) - 1) / (kRange - 1);
  }
  ParallelRows(256, [&](int row, int) {
    const auto gain = static_cast<float>(gains[row]), scale = (kRange - 1) * gain * gain * gain;
    for (int i = 0; i < 256; ++i) {
      // Dark levels gain more than bright ones: a gain of 2 takes level 51 to about 99, but 255
      // only to about 294, which is limited after the lookup.
      const float tone = 255 * std::cbrt(std::log(light[i] * scale + 1) / std::log(kRange));
      // Entry 0 is a tone of 0 in both kinds of table, as a factor for it would need a division by
      // 0.
      table->rows[row][i] = is16Bit && i > 0 ? tone / static_cast<float>(i) : tone;
    }
  });
  return table;
}

LocalContrastGains::LocalContrastGains(std::span<const double> brightening, std::span<const double> darkening,
                                       const LocalContrastSettings& settings)
    : m_settings(settings) {
  assert(brightening.size() >= 256 && darkening.size() >= 256 && settings.full > 0);
  // Copied because the spans may view vectors that die right after construction, as those from
  // LocalContrastRows do.
  std::copy_n(brightening.begin(), 256, m_brightening.begin());
  std::copy_n(darkening.begin(), 256, m_darkening.begin());
  m_darkens = std::any_of(m_darkening.begin(), m_darkening.end(), [](double gain) { return gain > 1; });
  if (settings.usesCurveTable) {
    // LookUp tells factors from tones by the size of Channel, so words must come with a full above
    // 255 and bytes with 255.
    m_curves = MakeLocalCurveTable(m_brightening, settings.full > 255);
  } else if (settings.hasLogarithmicTone || settings.hasSineTone) {
    for (int i = 0; i <= settings.full; ++i) {
      double x = static_cast<double>(i) / settings.full;
      // Keeps 0 and 1 in place and lifts what lies between: 0.2 becomes log 2.4 / log 8, about
      // 0.42.
      if (settings.hasLogarithmicTone) x = std::log(7 * x + 1) / std::log(8.0);
      if (settings.hasSineTone)
        x += ((std::sin((x - 0.5) * std::numbers::pi) + 1) / 2 - x) * settings.sineWeight;
      m_tones.push_back(static_cast<uint16_t>(x * settings.full + 0.5));
    }
  }
}

int LocalContrastGains::AddTone(int level, double brightening) const {
  if (m_tones.empty()) return level;
  // A brightening of 1 keeps the level and 2 or more takes the whole tone: at 1.5, level 51 with a
  // tone of 107 becomes 79. The level is an index into m_tones, so callers limit it first.
  const double share = std::min(brightening - 1, 1.0);
  return Round((1 - share) * level + share * m_tones[level]);
}

template <class Channel>
double LocalContrastGains::LookUp(int level, uint8_t dark, uint8_t bright) const {
  const double gain = m_darkening[dark];
  const std::array<float, 256>& curve = m_curves->rows[bright];
  const double tone = sizeof(Channel) == 1 ? curve[level] : static_cast<double>(curve[level >> 8]) * level;
  // Darkening stretches the distance from the top: with a full of 255, tone 200 and gain 1.2 give
  // 240 - 51 = 189, while 255 stays where it is.
  return tone * gain + (1 - gain) * m_settings.full;
}

template <class Channel>
int LocalContrastGains::MapGrey(int level, uint8_t dark, uint8_t bright) const {
  if (m_curves) return Round(LookUp<Channel>(level, dark, bright));
  const double brightening = m_brightening[bright], darkening = m_darkening[dark];
  const double lift = (darkening - 1) * m_settings.full * (m_settings.scalesDarkening ? brightening : 1);
  return AddTone(Round(level * brightening * darkening - lift), brightening);
}

template <class Channel>
ClippedChannels LocalContrastGains::MapColors(int& red, int& green, int& blue, uint8_t dark,
                                              uint8_t bright) const {
  ClippedChannels clipped;
  auto limit = [&](double value) {
    // Put as a negation so that a value that is no number counts as low, in step with Round, which
    // makes it 0.
    clipped.low += !(value > -0.5);
    clipped.high += value >= m_settings.full + 0.5;
    return Round(value);
  };
  if (m_curves) {
    for (int* channel : {&red, &green, &blue}) *channel = limit(LookUp<Channel>(*channel, dark, bright));
    return clipped;
  }

  constexpr bool kBytes = sizeof(Channel) == 1;
  const double brightening = m_brightening[bright], darkening = m_darkening[dark],
               gain = brightening * darkening;
  const double share = m_settings.colorShare;
  const int luminance = GetLuminance(red, green, blue);
  const double lit = luminance * gain;
  // What is drawn down from the top of the range: by each channel itself, and by their luminance.
  const double depth = (darkening - 1) * m_settings.full,
               scale = m_settings.scalesDarkening ? brightening : 1;
  const double ofChannels = share * depth * scale, ofLuminance = (depth - share * depth) * scale;
  double factor = 1, offset = 0;
  if (kBytes) {
    // A lit luminance of 0 can't be divided by, so black has the whole depth taken off as an
    // offset instead.
    const bool isMixed = share != 1 && lit != 0;
    if (m_darkens && isMixed) factor = (lit - ofLuminance) / lit;
    if (m_darkens) offset = isMixed ? ofChannels : depth * scale;
  } else if (share == 1) {
    offset = depth;
  } else if (depth > 0) {
    factor = std::max(lit - ofLuminance, 0.0) / lit;  // no number for black, which stays black
    offset = ofChannels;
  }
  const bool isMixed = kBytes ? share < 1 : share != 1;
  for (int* channel : {&red, &green, &blue}) {
    const int own = *channel;
    double value = own * gain;
    // Mixes the channel's own rise with that of the luminance: at gain 2 and share 0.67, a channel
    // of 60 in a colour of luminance 50 gets 60 + 40.2 + 16.5 = 116.7, not 120.
    if (isMixed) value = own + share * (value - own) + (1 - share) * (lit - luminance);
    *channel = AddTone(limit(factor * value - offset), brightening);
  }
  return clipped;
}

int LocalContrastGains::MapLuminance(int red, int green, int blue, uint8_t dark, uint8_t bright) const {
  const double darkening = m_darkening[dark], depth = (darkening - 1) * m_settings.full;
  const double lit = GetLuminance(red, green, blue) * m_brightening[bright] * darkening;
  return Round(m_settings.colorShare != 1 && depth > 0 ? lit - depth : lit);
}

// The template bodies are in this file alone, so another channel type needs its own lines here to
// link.
template int LocalContrastGains::MapGrey<uint8_t>(int, uint8_t, uint8_t) const;
template int LocalContrastGains::MapGrey<uint16_t>(int, uint8_t, uint8_t) const;
template ClippedChannels LocalContrastGains::MapColors<uint8_t>(int&, int&, int&, uint8_t, uint8_t) const;
template ClippedChannels LocalContrastGains::MapColors<uint16_t>(int&, int&, int&, uint8_t, uint8_t) const;
