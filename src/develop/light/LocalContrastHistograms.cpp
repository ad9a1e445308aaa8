// The part of local contrast that counts levels against those of their surroundings.
#include <algorithm>
#include <new>

#include "develop/light/LocalContrastEnhancement.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/Pixels.h"

namespace {

// Which of a pixel's levels counts.
enum class Counted { kLeast, kMost, kLuminance, kEach, kNone };

Counted ReadCounted(const char16_t* key, uint32_t missing, bool isWhite, const char16_t* file) {
  const uint32_t type = ReadTuningValue(u"LocalLevels", key, missing, file);
  constexpr Counted kOfBlack[] = {Counted::kLeast, Counted::kMost, Counted::kLuminance, Counted::kEach};
  // 0 picks the channel nearest the histogram's own end, the least for black and the most for
  // white, and 1 the opposite. The order of both lists is the meaning of the numbers in the tuning
  // file.
  constexpr Counted kOfWhite[] = {Counted::kMost, Counted::kLeast, Counted::kLuminance, Counted::kEach};
  return type > 3 ? Counted::kNone : isWhite ? kOfWhite[type] : kOfBlack[type];
}

struct ColorLevels {
  uint8_t blue, green, red, luminance;
};

void Count(const ColorLevels& levels, Counted counted, uint32_t* row) {
  const auto [blue, green, red, luminance] = levels;
  switch (counted) {
    case Counted::kLeast: ++row[std::min({blue, green, red})]; break;
    case Counted::kMost: ++row[std::max({blue, green, red})]; break;
    case Counted::kLuminance: ++row[luminance]; break;
    // Channels of equal level raise the same count, by up to three for one pixel.
    case Counted::kEach: ++row[blue], ++row[green], ++row[red]; break;
    case Counted::kNone: break;
  }
}

// The high byte of a word, and a byte itself.
template <class Channel>
uint8_t ToByte(Channel value) {
  return static_cast<uint8_t>(value >> 8 * (sizeof(Channel) - 1));
}

}  // namespace

bool CLocalContrastEnhancement::CreateMinMaxHistograms(const CDIBHandle& source, const char16_t* tuningFile) {
  DeltaTimer timer(u"CLocalContrastEnhancement::CreateMinMaxHistograms");
  const bool isByExtremes = m_settings.mode > kLevelsOfLuminance;
  // The defaults follow how the images were made: with a mode above kLevelsOfLuminance, the most
  // for black and each channel for white, otherwise the luminance for both.
  const Counted ofBlack = ReadCounted(u"BlackClippingType", isByExtremes ? 1 : 2, false, tuningFile);
  const Counted ofWhite = ReadCounted(u"WhiteClippingType", isByExtremes ? 3 : 2, true, tuningFile);
  // Returning here, or when memory runs out below, keeps the histograms of an earlier count.
  if (!source || !m_levels || !m_levels.min->IsSameSize(source)) return false;
  const CDIBHandle image = source->GetPixelFormat() == kFormatGrey8 ? MakeGreysDirect(source) : source;
  // The parentheses after the type set all counts to 0. A failed allocation gives null instead of
  // an exception.
  std::unique_ptr<LevelHistogram> black(new (std::nothrow) LevelHistogram()),
      white(new (std::nothrow) LevelHistogram());
  if (!image || !black || !white) return false;
  m_luminance = {};

  const bool done = WithPixels<Grey8, Grey16, Bgr24, Bgra32, Rgba64>(*image, [&]<class Pixel>() {
    for (int y = 0; y < image->GetHeight(); ++y) {
      const Pixel* row = PixelRow<Pixel>(*image, y);
      const uint8_t *min = m_levels.min->GetRow(y), *max = m_levels.max->GetRow(y);
      for (int x = 0; x < image->GetWidth(); ++x) {
        // A row of 256 counts starts at the surrounding level times 256: a pixel of level 30 where
        // the dark level is 10 adds to entry 2590.
        uint32_t *blackRow = &(*black)[min[x] * 256], *whiteRow = &(*white)[max[x] * 256];
        if constexpr (requires { row->grey; }) {
          // A grey has just one level, so the counting types don't matter here, and even kNone
          // counts it.
          const uint8_t level = ToByte(row[x].grey);
          ++blackRow[level], ++whiteRow[level], ++m_luminance[level];
        } else {
          const uint8_t blue = ToByte(row[x].blue), green = ToByte(row[x].green), red = ToByte(row[x].red);
          // The weights in GetLuminance add up to 1024, so bytes give 255 at most and the cast
          // loses nothing.
          const auto luminance = static_cast<uint8_t>(LocalContrastGains::GetLuminance(red, green, blue));
          const ColorLevels levels = {blue, green, red, luminance};
          Count(levels, ofBlack, blackRow), Count(levels, ofWhite, whiteRow), ++m_luminance[luminance];
        }
      }
    }
    return true;
  });
  // Three counts for each pixel become about one.
  auto thin = [&](LevelHistogram& histogram, Counted counted) {
    // Rounds up so that a level that occurred never drops to 0: counts of 1 to 3 become 1, and 4
    // becomes 2. Greys were counted once and are left alone.
    if (!image->IsGrey() && counted == Counted::kEach)
      for (uint32_t& count : histogram) count = (count + 2) / 3;
  };
  thin(*black, ofBlack), thin(*white, ofWhite);
  // Handed over only after thinning, so the getters don't give half-made counts to whoever asks
  // between calls.
  m_blackLevels = std::move(black), m_whiteLevels = std::move(white);
  return done;
}
