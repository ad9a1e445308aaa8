/*
 * Fills the colour tables by taking each node of the grid into the appearance model, changing its
 * look there and coming back. FillColorLUTs sets up one model and one Changes, whose band curves
 * are made once, and all rows then just read them. GetLook leads in, Changes::Apply works on
 * lightness, saturation and hue, and WriteNode leads out to 16 bits.
 */
#include "develop/color/AppearanceTables.h"

#include <algorithm>
#include <cmath>

#include "develop/color/CIECAM02.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/SrgbCurve.h"

namespace {

constexpr std::array<float, 8> kBoundaries = {0, 47, 80, 143, 195, 235, 280, 327};
// Both tables must have this many nodes along each colour, as FillColorLUTs doesn't ask them for
// their size.
constexpr uint32_t kNodes = 8;

float Square(float x) { return x * x; }

// A colour as it looks.
struct Look {
  float lightness, saturation, hue;
};

class Changes {
 public:
  explicit Changes(const AdvancedColorFields& settings)
      : m_settings(settings),
        m_hues(BuildHueBandCurve(settings.hueBands)),
        m_saturations(BuildHueBandCurve(settings.saturationBands)),
        m_lightness(BuildHueBandCurve(settings.lightnessBands)) {}

  Look Apply(Look look, float moreSaturation) const;

 private:
  const AdvancedColorFields& m_settings;
  std::array<float, 256> m_hues, m_saturations, m_lightness;
};

// Band, room and the shares of blue, orange and magenta come from the look as it was passed in, so
// mode 2 still goes by the old hue after setting a new one. Modes other than 1 and 2 use no bands.
Look Changes::Apply(Look look, float moreSaturation) const {
  auto& [lightness, saturation, hue] = look;
  // The 328 is -32 and a full circle: hue 122 gives 450 / 360 = 1.25, so place 0.25 and entry 64.
  const float place = std::fmod((hue + 328) * 0.0027777778F, 1.F);  // on the circle of the bands
  const auto band = static_cast<size_t>(place >= 0 ? std::min(std::lrint(place * 255), 255L) : 0);
  // Each is 1 at its centre and falls off around it. Magenta's is measured around the circle: its
  // centre is 0.9, and place 0 is 0.5 - 0.4 = 0.1 away.
  const float isBlue = std::exp(-15 * Square(place - 0.75F)),
              isOrange = std::exp(-15 * Square(place - 0.083333336F)),
              isMagenta = std::exp(-15 * Square(0.5F - std::abs(place - 0.4F)));
  // Blues that are full already get less.
  const float room = 1 - std::max((saturation - 50) * 0.02F, 0.F) * isBlue;

  float more = moreSaturation + m_settings.saturation;
  if (more > 0) more *= room;
  float turn = 0, light = 0;
  if (m_settings.mode == 1 || m_settings.mode == 2)
    light = saturation * saturation * 0.0001F * m_lightness[band];
  if (m_settings.mode == 1) {
    more += m_saturations[band];
    turn = m_hues[band];
  } else if (m_settings.mode == 2) {
    more = moreSaturation;
    if (light < 0) light *= 2;
    saturation *= m_settings.colorizeSaturation;
    hue = m_settings.colorizeHue + 32;
  }

  if (light > 0) lightness = std::pow(lightness * 0.1F, 1 - 0.6F * light) * 10 * std::exp2(1.2F * light);
  if (light < 0)
    lightness =
        std::pow(lightness * 0.1F, 1 - 0.4F * light * lightness) * 10 * std::exp2(0.5F * light * lightness);
  // The hue may leave 0 to 360 here, as the way back takes just sines and cosines of it.
  hue += turn * 45;

  float spared = 0, plain = 0;  // what the two settings of saturation add
  const float amount = m_settings.protectedSaturation,
              care = std::min(isMagenta * 0.9F + isOrange * 0.4F, 0.9F);
  if (amount > 0) spared = (amount * std::max(1 - care, 0.F) * room + 1) * saturation - saturation;
  if (amount < 0)
    spared = std::max(amount * std::max(1 - care * 0.33333334F, 0.F) * 3 * 0.5F + 1, 0.F) * saturation -
             saturation;
  if (more > 0)
    plain =
        (std::max(1 - (isMagenta * 0.2F + isOrange * 0.1F), 0.F) * more * 0.5F + 1) * saturation - saturation;
  if (more < 0) plain = std::max(more + 1, 0.F) * saturation - saturation;
  // In one direction the larger of them counts.
  const auto [least, most] = std::minmax({spared, plain});
  // Additions of 10 and 20 give 20, not 30, while -10 and 20 give 10.
  saturation += std::clamp(spared + plain, least, most);
  return look;
}

// The sums of the matrix go into the model as they are, and WriteNode takes them back as they are:
// a factor put in here needs its inverse there.
Look GetLook(const CIECAM02Model& model, float red, float green, float blue) {
  const float r = DecodeSrgb(red), g = DecodeSrgb(green), b = DecodeSrgb(blue);
  const CIECAM02Correlates look = CIECAM02_Forward(
      model, {0.4124F * r + 0.3576F * g + 0.1805F * b, 0.2126F * r + 0.7152F * g + 0.0722F * b,
              0.0193F * r + 0.1192F * g + 0.9505F * b});
  return {static_cast<float>(look.lightness), static_cast<float>(look.saturation),
          static_cast<float>(look.hue)};
}

void WriteNode(const CIECAM02Model& model, const Look& look, uint16_t* node) {
  const auto xyz = CIECAM02_InverseFromJsh(model, look.lightness, look.saturation, look.hue);
  const auto x = static_cast<float>(xyz[0]), y = static_cast<float>(xyz[1]), z = static_cast<float>(xyz[2]);
  const float colors[] = {3.2406F * x - 1.5372F * y - 0.4986F * z, -0.9689F * x + 1.8758F * y + 0.0415F * z,
                          0.0557F * x - 0.204F * y + 1.057F * z};
  for (int i = 0; i < 3; ++i) {
    const float light = colors[i] >= 0 ? std::min(colors[i], 1.F) : 0;  // what is no number is black
    node[i] = static_cast<uint16_t>(std::clamp(static_cast<int>(EncodeSrgb(light) * 65535 + 0.5F), 0, 65535));
  }
  // The way back is no exact inverse, so a grey could come out tinted; green serves for all three.
  // The negated test also catches a saturation that is no number.
  if (!(look.saturation > 0)) node[0] = node[2] = node[1];
}

}  // namespace

std::array<float, 256> BuildHueBandCurve(const AdvancedColorFields::Bands& amounts) {
  std::array<float, 256> curve = {};
  for (size_t i = 0; i < curve.size(); ++i) {
    const float x = static_cast<float>(i) * 360 * 0.00390625F;
    float& sum = curve[i];
    // The first band lies on both sides of 0.
    for (size_t band = 0; band <= 8; ++band) {
      // A band is flat up to 10 degrees from its boundaries and fades beyond. At 47, bands 1 and 2
      // are both 10 away and weigh e^-0.5 = 0.61 each; two amounts of 1 make 1.21, which the clamp
      // below brings back to 1.
      const float low = band == 0 ? -33 : kBoundaries[band - 1] + 10,
                  high = band == 8 ? 360 : kBoundaries[band] - 10;
      const float away = x < low ? low - x : x > high ? x - high : 0;
      sum += amounts[band % 8] * std::pow(2.7182817F, -0.005F * away * away);
    }
    // It stays between the bands on both sides of the nearest boundary.
    const size_t next = std::ranges::min_element(kBoundaries, {}, [x](float b) { return std::abs(b - x); }) -
                        kBoundaries.begin();
    // The braces pick the std::minmax that returns copies; the one with two arguments would refer
    // to temporaries that are gone.
    const auto [least, most] = std::minmax({float{amounts[next]}, float{amounts[(next + 1) % 8]}});
    sum = std::clamp(sum, least, most);
  }
  return curve;
}

void FillColorLUTs(const AdvancedColorFields& settings, CColorLUT& table, CColorLUT* slices) {
  const CIECAM02Model model =
      CIECAM02_InitViewingConditions({.white = {0.950470F * 100, 1.F * 100, 1.088830F * 100},
                                      .background = 20,
                                      .luminance = 4,
                                      .surround = 1,
                                      .adaptation = 1});
  const Changes changes(settings);
  // Each row writes just the nodes of its own red, so no lock is needed.
  ParallelRows(kNodes, [&](int row, int) {
    const auto red = static_cast<uint32_t>(row);
    for (uint32_t green = 0; green < kNodes; ++green) {
      for (uint32_t blue = 0; blue < kNodes; ++blue) {
        const auto share = [](uint32_t node) { return static_cast<float>(node) / (kNodes - 1); };
        const Look look = GetLook(model, share(red), share(green), share(blue));
        WriteNode(model, changes.Apply(look, 0), table.GetNode({red, green, blue}));
        for (uint32_t slice = 0; slices && slice < 3; ++slice)
          WriteNode(model, changes.Apply(look, static_cast<float>(slice) - 1),
                    slices->GetNode({slice, red, green, blue}));
      }
    }
  });
}
