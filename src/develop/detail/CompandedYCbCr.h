// Rows of coloured pixels as brightness and two colours, and back. All is mixed in linear light and kept with
// the curve of sRGB, so that noise is as strong in the shadows as elsewhere. Any number of threads may
// convert rows at the same time.
#pragma once

#include <vector>

#include "imaging/core/Pixels.h"

class CCompandedYCbCr {
 public:
  CCompandedYCbCr() { BuildTables(); }

  // The shares of red and blue in the brightness; those of television unless set.
  void SetLumaWeights(float red, float blue);

  // The colours lie around 32768.
  void SplitRow(const Bgr24* from, WORD* luma, WORD* cb, WORD* cr, int width) const;
  void SplitRow(const Rgba64* from, WORD* luma, WORD* cb, WORD* cr, int width) const;
  // Values between two of the 256 levels become either of them, by chance that goes by the row's number.
  void MergeRow(const WORD* luma, const WORD* cb, const WORD* cr, Bgr24* to, int width, int row) const;
  // The result takes its alpha from other pixels, which may be its own.
  void MergeRow(const WORD* luma, const WORD* cb, const WORD* cr, const Rgba64* alpha, Rgba64* to,
                int width) const;

  // What the row functions work with.
  struct Weights {
    float red = 0.2126F, blue = 0.0722F, green = 1 - red - blue;
    float blueToGreen = blue / green, redToGreen = red / green;
    float withoutBlue = 1 - blue, withoutRed = 1 - red;
  };
  // Curves from -65536 to 65536, odd ones around 0.
  struct Curves {
    const float* decoding;  // to linear light
    const float* encoding;
  };

 private:
  void BuildTables();
  Curves GetCurves() const;

  Weights m_weights;
  std::vector<float> m_decoding, m_encoding, m_dither;
};
