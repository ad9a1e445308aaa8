/*
 * Maps single pixels through local contrast gains that Setup builds and keeps. The public calls
 * for 8 and 16 bits share two templates, which cut the levels to the range of the channel and the
 * surroundings to bytes before they ask the gains. Setup has to succeed first, for until then each
 * result is 0.
 */
#include "develop/light/LCEProcessor.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace {

template <class Channel>
Channel Limit(int level) {
  return static_cast<Channel>(std::clamp<int>(level, 0, std::numeric_limits<Channel>::max()));
}

}  // namespace

bool CLCEProcessor::Setup(std::span<const double> brightening, std::span<const double> darkening,
                          double colorShare, int full, bool usesCurveTable) {
  // A refused call leaves the gains of an earlier Setup in place.
  if (brightening.size() < 256 || darkening.size() < 256) return false;
  std::vector<double> gains(brightening.begin(), brightening.end());
  // Only the part above 1 shrinks: a gain of 3 becomes 1 + 0.45 * 2 = 1.9, and 1 stays 1. With a
  // curve table the gains go in as given.
  if (!usesCurveTable)
    for (double& gain : gains) gain = 1 + 0.45 * (gain - 1);
  m_gains.emplace(gains, darkening,
                  LocalContrastSettings{.full = std::clamp(full, 1, 65535),
                                        .colorShare = colorShare,
                                        .usesCurveTable = usesCurveTable,
                                        .sineWeight = 0.6});
  return true;
}

template <class Channel>
Channel CLCEProcessor::ApplyGrey(int level, int dark, int bright) const {
  if (!m_gains) return 0;
  return Limit<Channel>(
      m_gains->MapGrey<Channel>(Limit<Channel>(level), Limit<uint8_t>(dark), Limit<uint8_t>(bright)));
}
uint8_t CLCEProcessor::ApplyGrey8(int level, int dark, int bright) const {
  return ApplyGrey<uint8_t>(level, dark, bright);
}
uint16_t CLCEProcessor::ApplyGrey16(int level, int dark, int bright) const {
  return ApplyGrey<uint16_t>(level, dark, bright);
}

template <class Channel>
void CLCEProcessor::ApplyColors(int& red, int& green, int& blue, int dark, int bright) const {
  // The channels are input and output at once, so without gains they must be set to 0 here, or the
  // caller's values would remain.
  for (int* channel : {&red, &green, &blue}) *channel = m_gains ? Limit<Channel>(*channel) : 0;
  if (m_gains) m_gains->MapColors<Channel>(red, green, blue, Limit<uint8_t>(dark), Limit<uint8_t>(bright));
}
void CLCEProcessor::ApplyRGB8(int& red, int& green, int& blue, int dark, int bright) const {
  ApplyColors<uint8_t>(red, green, blue, dark, bright);
}
void CLCEProcessor::ApplyRGB16(int& red, int& green, int& blue, int dark, int bright) const {
  ApplyColors<uint16_t>(red, green, blue, dark, bright);
}
