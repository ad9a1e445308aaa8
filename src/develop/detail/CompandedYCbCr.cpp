/*
 * Converts rows of pixels to brightness and two colour differences, and back. Splitting turns the
 * pixels into linear light, mixes them with the weights and encodes the results with a curve;
 * merging takes the same steps in reverse. Both go through a row in blocks, with a small buffer on
 * the stack, and only read the tables and weights, so rows can be converted side by side. The
 * weights must be set before that, and must be the same for splitting and merging.
 */
#include "develop/detail/CompandedYCbCr.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/SrgbCurve.h"
#include "imaging/processing/RandomSequence.h"
#include "platform/Wide.h"

namespace {

using Weights = CCompandedYCbCr::Weights;
using Curves = CCompandedYCbCr::Curves;

constexpr int kRange = 65536, kDithers = 4093;
// So many pixels are worked on at a time.
constexpr int kBlock = 512;

// Between the two entries around the place.
[[gnu::always_inline]] inline float LookUp(const float* curve, float place) {
  // Only the entry is clamped, not the fraction. Above 65535 the result stays at the last value,
  // because the entry behind it is equal. Slightly below 0 it goes on along the first step of the
  // curve, so callers clamp what they store.
  int whole = static_cast<int>(place);
  int entry = std::min(std::max(whole, 0), kRange - 1);
  return curve[entry] + (curve[entry + 1] - curve[entry]) * (place - static_cast<float>(whole));
}
// The same for values below 0, which mirror those above.
[[gnu::always_inline]] inline float LookUpSigned(const float* curve, float place) {
  float value = LookUp(curve, std::abs(place));
  return place < 0 ? -value : value;
}

[[gnu::always_inline]] inline WORD Rounded(float value) {
  return static_cast<WORD>(std::min(std::max(static_cast<int>(value + 0.5F), 0), 65535));
}

// Pixels as linear light.
struct Light {
  float red[kBlock], green[kBlock], blue[kBlock];
};

WIDE void SplitLight(const Light& light, const Weights& weights, const float* encoding, WORD* luma, WORD* cb,
                     WORD* cr, int count) {
  const Weights w = weights;
  const float blueScale = 1 / w.withoutBlue, redScale = 1 / w.withoutRed;
  for (int x = 0; x < count; ++x) {
    float red = light.red[x], green = light.green[x], blue = light.blue[x];
    float y = w.red * red + w.green * green + w.blue * blue;
    // This is blue minus y, divided by the largest share it can reach, so it spans the same range
    // as the light itself. Grey gives 0 and is stored as 32768; full blue gives about 65535, which
    // is halved, moved up by 32768 and clamped to 65535.
    float toBlue = (-w.red * red - w.green * green + w.withoutBlue * blue) * blueScale;
    float toRed = (w.withoutRed * red - w.green * green - w.blue * blue) * redScale;
    luma[x] = Rounded(LookUp(encoding, y));
    cb[x] = Rounded(LookUpSigned(encoding, toBlue) * 0.5F + 32768);
    cr[x] = Rounded(LookUpSigned(encoding, toRed) * 0.5F + 32768);
  }
}

// Back to the curve of sRGB, from 0 to 65535 but for a trace of it.
WIDE void MergeLight(const WORD* luma, const WORD* cb, const WORD* cr, const Weights& weights,
                     const Curves& curves, Light& light, int count) {
  const Weights w = weights;
  const float *decoding = curves.decoding, *encoding = curves.encoding;
  for (int x = 0; x < count; ++x) {
    float y = decoding[luma[x]];
    // Undoes the halving and the shift: 32768 becomes place 0 and 32868 becomes 200. A stored 0
    // reads place -65536, the very first entry of the table.
    float toBlue = decoding[2 * cb[x] - kRange] * w.withoutBlue;
    float toRed = decoding[2 * cr[x] - kRange] * w.withoutRed;
    light.red[x] = LookUp(encoding, y + toRed);
    // Follows from y being the weighted sum of the three: what blue and red have above y, green
    // must have below it, in proportion to their weights.
    light.green[x] = LookUp(encoding, y - w.blueToGreen * toBlue - w.redToGreen * toRed);
    light.blue[x] = LookUp(encoding, y + toBlue);
  }
}

WIDE void DitherChannel(const float* from, const float* dither, uint8_t* to, int step, int count) {
  for (int x = 0; x < count; ++x) {
    // Divides by 256 and adds a fraction below 1 before cutting off. 25700 is 100.39 levels, so it
    // becomes 101 where the dither is at least about 0.61, and 100 elsewhere. Near white the sum
    // can pass 255, hence the clamp.
    int level = static_cast<int>(from[x] * 0.00390625F + dither[x]);
    to[x * step] = static_cast<uint8_t>(std::min(std::max(level, 0), 255));
  }
}

template <class Use>
void InBlocks(int width, const Use& use) {
  for (int first = 0; first < width; first += kBlock) use(first, std::min(kBlock, width - first));
}

}  // namespace

// The other fields aren't named here, so their default initialisers compute them anew from the
// given red and blue.
void CCompandedYCbCr::SetLumaWeights(float red, float blue) { m_weights = {.red = red, .blue = blue}; }

void CCompandedYCbCr::BuildTables() {
  m_decoding.resize(2 * kRange + 1);
  m_encoding.resize(2 * kRange + 1);
  constexpr int kPart = 4096;
  ParallelRows(kRange / kPart, [this](int part, int) {
    // Each part writes its own entries on both sides of the middle, which is place 0, so parts can
    // run at the same time.
    for (int i = part * kPart; i < (part + 1) * kPart; ++i) {
      float x = static_cast<float>(i) * (1 / 65535.F);
      float linear = DecodeSrgb(x) * 65535, curved = EncodeSrgb(x) * 65535;
      m_decoding[kRange - i] = -linear, m_decoding[kRange + i] = linear;
      m_encoding[kRange - i] = -curved, m_encoding[kRange + i] = curved;
    }
  });
  // The loop fills places -65535 to 65535. The two outermost repeat their neighbours: LookUp reads
  // one entry beyond 65535, and MergeLight reads -65536.
  for (auto* table : {&m_decoding, &m_encoding}) {
    table->front() = (*table)[1];
    table->back() = (*table)[2 * kRange - 1];
  }

  // It begins anew behind its end, so that any block can be read from any place.
  RandomSequence random(1);
  m_dither.resize(kDithers + kBlock);
  for (int i = 0; i < kDithers; ++i) m_dither[i] = static_cast<float>(random.Next() % 10000) * 0.0001F;
  std::copy_n(m_dither.begin(), kBlock, m_dither.begin() + kDithers);
}

CCompandedYCbCr::Curves CCompandedYCbCr::GetCurves() const {
  return {m_decoding.data() + kRange, m_encoding.data() + kRange};
}

void CCompandedYCbCr::SplitRow(const Bgr24* from, WORD* luma, WORD* cb, WORD* cr, int width) const {
  const Curves curves = GetCurves();
  InBlocks(width, [&](int first, int count) {
    Light light;
    for (int x = 0; x < count; ++x) {
      // A level stands for the middle of the 256 that it covers.
      auto linear = [&](uint8_t level) { return curves.decoding[256 * level + 127]; };
      const Bgr24& pixel = from[first + x];
      light.red[x] = linear(pixel.red), light.green[x] = linear(pixel.green),
      light.blue[x] = linear(pixel.blue);
    }
    SplitLight(light, m_weights, curves.encoding, luma + first, cb + first, cr + first, count);
  });
}

void CCompandedYCbCr::SplitRow(const Rgba64* from, WORD* luma, WORD* cb, WORD* cr, int width) const {
  const Curves curves = GetCurves();
  InBlocks(width, [&](int first, int count) {
    Light light;
    for (int x = 0; x < count; ++x) {
      const Rgba64& pixel = from[first + x];
      light.red[x] = curves.decoding[pixel.red];
      light.green[x] = curves.decoding[pixel.green];
      light.blue[x] = curves.decoding[pixel.blue];
    }
    SplitLight(light, m_weights, curves.encoding, luma + first, cb + first, cr + first, count);
  });
}

void CCompandedYCbCr::MergeRow(const WORD* luma, const WORD* cb, const WORD* cr, Bgr24* to, int width,
                               int row) const {
  RandomSequence random(1, row);
  const int red = random.Next(), green = random.Next(), blue = random.Next();
  InBlocks(width, [&](int first, int count) {
    Light light;
    MergeLight(luma + first, cb + first, cr + first, m_weights, GetCurves(), light, count);
    // Pixel x of the row uses entry (place + 1 + x) % 4093 however the row is cut into blocks. A
    // block that starts at the last entry, 4092, reads up to 4603, which the repeated 512 entries
    // cover.
    auto dither = [&](int place) { return &m_dither[(place + 1 + first) % kDithers]; };
    DitherChannel(light.blue, dither(blue), &to[first].blue, sizeof(Bgr24), count);
    DitherChannel(light.green, dither(green), &to[first].green, sizeof(Bgr24), count);
    DitherChannel(light.red, dither(red), &to[first].red, sizeof(Bgr24), count);
  });
}

void CCompandedYCbCr::MergeRow(const WORD* luma, const WORD* cb, const WORD* cr, const Rgba64* alpha,
                               Rgba64* to, int width) const {
  InBlocks(width, [&](int first, int count) {
    Light light;
    MergeLight(luma + first, cb + first, cr + first, m_weights, GetCurves(), light, count);
    // The alpha of a pixel is read before that pixel is written, so alpha and to may be the same
    // row.
    for (int x = 0; x < count; ++x)
      to[first + x] = {Rounded(light.red[x]), Rounded(light.green[x]), Rounded(light.blue[x]),
                       alpha[first + x].alpha};
  });
}
