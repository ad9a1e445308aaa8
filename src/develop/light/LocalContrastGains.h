// What local contrast makes of one pixel, given how dark and how bright its surroundings are.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// For each level of the surroundings, what becomes of each level of a pixel: tones as the eye sees them,
// which light scales. For 16 bits the entries are factors, by the high byte.
struct LocalCurveTable {
  std::array<std::array<float, 256>, 256> rows;
};
std::unique_ptr<LocalCurveTable> MakeLocalCurveTable(std::span<const double> gains, bool is16Bit);

struct LocalContrastSettings {
  int full = 255;            // the largest value of a channel
  double colorShare = 0.67;  // of the gain that each channel gets by itself; the rest goes by their luminance
  bool usesCurveTable = true;
  // These are for work without that table.
  bool scalesDarkening = true;  // by the brightening
  bool hasLogarithmicTone = true;
  bool hasSineTone = true;
  double sineWeight = 0.5;
};

// A level below 0 or above the largest value before it is limited.
struct ClippedChannels {
  int low = 0, high = 0;
};

class LocalContrastGains {
 public:
  // Gains by the level of the bright and of the dark surroundings, 256 each; 1 changes nothing.
  LocalContrastGains(std::span<const double> brightening, std::span<const double> darkening,
                     const LocalContrastSettings& settings);

  // Channels are bytes or words. `dark` and `bright` are the levels of the surroundings.
  template <class Channel>
  int MapGrey(int level, uint8_t dark, uint8_t bright) const;
  template <class Channel>
  ClippedChannels MapColors(int& red, int& green, int& blue, uint8_t dark, uint8_t bright) const;

  // How bright a colour is, in the scale of its channels.
  static constexpr int GetLuminance(int red, int green, int blue) {
    return (306 * red + 601 * green + 117 * blue + 512) >> 10;
  }
  // The luminance that colours get without the curve table.
  int MapLuminance(int red, int green, int blue, uint8_t dark, uint8_t bright) const;

 private:
  int Round(double value) const {
    if (!(value > -0.5)) return 0;  // also what is no number
    return value >= m_settings.full + 0.5 ? m_settings.full : static_cast<int>(value + 0.5);
  }
  template <class Channel>
  double LookUp(int level, uint8_t dark, uint8_t bright) const;
  int AddTone(int level, double brightening) const;

  const LocalContrastSettings m_settings;
  std::array<double, 256> m_brightening, m_darkening;
  bool m_darkens = false;
  std::unique_ptr<LocalCurveTable> m_curves;
  std::vector<uint16_t> m_tones;  // empty when there are none
};
