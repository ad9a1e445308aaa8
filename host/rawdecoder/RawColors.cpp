// What the host's development needs to know of a camera's colours.
#include <algorithm>

#include "host/rawdecoder/RawPhoto.h"

namespace {

// Curves that change nothing. The host's development takes its own ones for brightness and contrast only
// where a camera has sent some.
std::u16string MakeIdentityCurves() {
  std::u16string text = u"<command><name/><parameters>";
  auto add = [&](const std::u16string& id, const char16_t* value) {
    text += u"<int id=\"" + id + u"\">" + value + u"</int>";
  };
  add(u"CurveControlWidthEx", u"255");
  add(u"CurveControlHeightEx", u"255");
  for (const char16_t* channel : {u"RGB", u"Red", u"Green", u"Blue"}) {
    const std::u16string name = std::u16string(channel) + u"NodesEx";
    add(u"Num" + name, u"2");
    add(name + u"X0", u"0"), add(name + u"Y0", u"255");
    add(name + u"X1", u"255"), add(name + u"Y1", u"0");
  }
  return text + u"</parameters></command>";
}

template <size_t kRows, size_t kColumns>
dng_matrix ToMatrix(const float (&rows)[kRows][kColumns]) {
  dng_matrix matrix{.rows = 3, .columns = 3};
  bool isEmpty = true;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      matrix.entries[i][j] = rows[i][j];
      isEmpty = isEmpty && rows[i][j] == 0;
    }
  }
  return isEmpty ? dng_matrix() : matrix;
}

// For cameras whose colours the library doesn't know by their matrix: it has a way from them to those of
// screens all the same, for which the photo's own white is daylight.
dng_matrix MatrixFromScreen(const libraw_colordata_t& color, const double (&white)[4]) {
  constexpr float kXyzToScreen[3][3] = {{3.2404542f, -1.5371385f, -0.4985314f},
                                        {-0.9692660f, 1.8760108f, 0.0415560f},
                                        {0.0556434f, -0.2040259f, 1.0572252f}};
  dng_vector balance{.count = 3};
  for (int i = 0; i < 3; ++i) balance.entries[i] = 1 / white[i];
  return balance.AsDiagonal() * Invert(ToMatrix(color.rgb_cam)) * ToMatrix(kXyzToScreen);
}

}  // namespace

void CRawPhoto::ReadColors() {
  const libraw_colordata_t& color = Data().color;
  // Without a white of its own a file gets that of its camera.
  const bool hasWhite = *std::min_element(color.cam_mul, color.cam_mul + 3) > 0;
  const float* white = hasWhite ? color.cam_mul : color.pre_mul;
  const float least = *std::min_element(white, white + 3);
  for (int i = 0; i < 4; ++i) {
    m_info.factors[i] = least > 0 ? white[i == 3 ? 1 : i] / least : 1;
    m_info.multipliers[i] = m_info.factors[i];
  }

  dng_camera_profile& profile = m_renderParams.m_profile;
  constexpr int kNoLight = 65535, kDaylight = 21;
  dng_matrix first = ToMatrix(color.dng_color[0].colormatrix),
             second = ToMatrix(color.dng_color[1].colormatrix);
  if (color.dng_color[0].illuminant == kNoLight) first = {};
  if (color.dng_color[1].illuminant == kNoLight) second = {};
  int light = color.dng_color[0].illuminant;
  if (first.IsEmpty()) std::swap(first, second), light = color.dng_color[1].illuminant;
  if (first.IsEmpty()) {
    profile.colorMatrix1 = ToMatrix(color.cam_xyz);
    if (profile.colorMatrix1.IsEmpty()) profile.colorMatrix1 = MatrixFromScreen(color, m_info.multipliers);
    profile.calibrationIlluminant1 = kDaylight;
  } else {
    profile.colorMatrix1 = first, profile.colorMatrix2 = second;
    profile.calibrationIlluminant1 = light;
    profile.calibrationIlluminant2 = color.dng_color[1].illuminant;
  }
  constexpr float kNotTold = -999;
  const float exposure = color.dng_levels.baseline_exposure;
  m_renderParams.SetBaselineExposure(exposure > kNotTold ? exposure : 0);
  m_curves = MakeIdentityCurves();
}
