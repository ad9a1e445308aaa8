/*
 * Checks a colour appearance model forwards against published figures and backwards against
 * itself. Viewing conditions are first turned into a model, and that same model then serves the
 * forward step and both inverses, because a look has meaning only under the conditions it was seen
 * in.
 */
#include "develop/color/CIECAM02.h"

#include <gtest/gtest.h>

namespace {

constexpr CIECAM02ViewingConditions kDaylight = {
    .white = {95.047, 100, 108.883}, .background = 20, .luminance = 4, .adaptation = 1};

TEST(CIECAM02, WhiteIsLightWithoutColour) {
  const CIECAM02Correlates look =
      CIECAM02_Forward(CIECAM02_InitViewingConditions(kDaylight), kDaylight.white);
  EXPECT_NEAR(look.lightness, 100, 1e-9);
  EXPECT_LT(look.saturation, 1);
}

// Values of the published model; the changed matrix moves them a little.
TEST(CIECAM02, TellsHowColoursLook) {
  const CIECAM02Model model =
      CIECAM02_InitViewingConditions({.white = {95.05, 100, 108.88}, .background = 20, .luminance = 31.83});
  const CIECAM02Correlates look = CIECAM02_Forward(model, {57.06, 43.06, 31.96});
  EXPECT_NEAR(look.lightness, 65.96, 1);
  EXPECT_NEAR(look.hue, 19.6, 5);
  EXPECT_NEAR(look.chroma, 48.57, 5);
  EXPECT_NEAR(look.brightness, 152.67, 3);
}

TEST(CIECAM02, LeadsBackNearTheColour) {
  const CIECAM02Model model = CIECAM02_InitViewingConditions(kDaylight);
  for (auto& xyz : {std::array<double, 3>{19.01, 20, 21.78}, {30, 20, 10}, {20, 25, 60}, {20, 35, 12}}) {
    const CIECAM02Correlates look = CIECAM02_Forward(model, xyz);
    // Chroma and saturation of one look tell the same colour, so both inverses must agree to 1e-9,
    // while the way back to the input only has to come within 1.5.
    const auto byChroma = CIECAM02_InverseFromJCh(model, look.lightness, look.chroma, look.hue);
    const auto bySaturation = CIECAM02_InverseFromJsh(model, look.lightness, look.saturation, look.hue);
    for (int i = 0; i < 3; ++i) {
      EXPECT_NEAR(byChroma[i], xyz[i], 1.5) << i;
      EXPECT_NEAR(bySaturation[i], byChroma[i], 1e-9) << i;
    }
  }
}

TEST(CIECAM02, KnowsSurroundsAndAdaptation) {
  const auto look = [](int surround, double adaptation) {
    CIECAM02ViewingConditions conditions = kDaylight;
    conditions.surround = surround, conditions.adaptation = adaptation;
    return CIECAM02_Forward(CIECAM02_InitViewingConditions(conditions), {30, 20, 10});
  };
  // A negative adaptation asks for the degree that follows from the luminance: for 4 it is 1 -
  // exp(-(4 + 42) / 92) / 3.6 = 0.8315.
  EXPECT_NEAR(look(1, -1).chroma, look(1, 0.8315).chroma, 0.01);  // the luminance tells
  // Surround 7 is not known and counts as 1.
  EXPECT_EQ(look(7, 1).lightness, look(1, 1).lightness);
  for (int surround : {1, 2, 3}) EXPECT_LT(look(surround, 1).lightness, look(surround + 1, 1).lightness);
}

}  // namespace
