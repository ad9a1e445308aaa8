// What a development makes of each level: white balance, exposure, contrast, light and style. Channels and
// levels go up to `full`.
#pragma once

#include <optional>
#include <vector>

#include "develop/color/AdvancedColorProcessorParams.h"
#include "develop/settings/DevelopParams.h"

// --- White balance

struct ChannelGains {
  double red = 1, green = 1, blue = 1;
};

// 1 for settings that leave the white as the camera saw it.
ChannelGains ComputeWhiteBalanceGains(const WhiteBalanceSettings& settings);
// A new record's temperature counts as none.
bool IsWhiteBalanceActive(const WhiteBalanceSettings& settings);
// How far the gains hold at each brightness, of 16384: up to white they fade out.
std::vector<int> MakeWhiteBalanceWeights(int full);

// --- Exposure

// What a level becomes. Recovery darkens bright ones, and a gain leaves them room.
int ExposeLevel(double level, double full, double recovery, double gain);

// The levels that the indices of a picture with a palette stand for; others stand for themselves.
std::vector<int> GetSourceLevels(const CDIB& source);
std::vector<int> MakeExposureTable(const std::vector<int>& levels, double recovery, double gain);

// For exposures that differ from place to place: what 256 of them, from -5 EV in steps of 10/256, make of
// each level of 8 bits.
class LocalExposureTable {
 public:
  // A row for each of the levels. The entries are so many times as fine. Does nothing while all that stays
  // and the recovery is the same within 0.0001.
  void Prepare(const std::vector<int>& levels, int scale, double recovery);
  const int* GetRow(int row) const { return m_table.data() + row * 256; }

 private:
  std::vector<int> m_levels, m_table;
  int m_scale = 1;
  double m_recovery = 0;
};

// --- Levels, contrast and fill light

struct ToneAmounts {
  double black = 0, white = 1;  // shares of the range
  double contrast = 0, fill = 0;

  ToneAmounts() = default;
  explicit ToneAmounts(const ExposureSettings& settings);

  // These two may also be sums of all that holds at a place.
  void SetContrast(double perCent) { contrast = perCent * (perCent > 0 ? 0.02 : 0.01); }
  void SetFillLight(double light) { fill = light * light; }
};

// What becomes of a level; it may lie outside the range.
int ToneLevel(int level, int full, const ToneAmounts& amounts);
std::vector<int> MakeToneTable(int full, const ToneAmounts& amounts);

// --- Colours and style

// Nothing when colours stay. Raw pictures have no highlights here whose loss of colour is to be made up for.
// Mode 2 has no use for saturations that differ from place to place.
std::optional<CAdvancedColorProcessorParams> MakeColorParams(const CDevelopParams& settings, bool isRaw);

// The look of film in the wrong chemicals: the channels of an entry are what each makes of that level.
template <class Pixel>
std::vector<Pixel> BuildCrossProcessCurves();
