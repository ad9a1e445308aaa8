/*
 * Compares the scaler, which takes a picture row by row, with a slow reference that holds it whole
 * and averages in 12-bit fixed point. Both must agree byte for byte, so the reference has to keep
 * the same order of passes and the same rounding. Init prepares a picture and may be called again
 * for the next; then ProcessRow takes rows and tells when a target row is finished, while
 * WantsRowAgain asks for the same row once more. Sharpening, low depths and packed bitmaps are
 * checked with small pictures.
 */
#include "imaging/scaling/LineScaler.h"

#include <random>

#include "ImagingTest.h"
#include "platform/GlobalMemory.h"
#include "platform/text/Numbers.h"

namespace {

using Bytes = std::vector<BYTE>;

// One pass of the mean, value by value: next() gives the source's values in turn and the last one for ever.
template <class Next>
Bytes Average(int from, int to, const Next& next) {
  Bytes result;
  // A target is full at a weight of 4096, and each source value brings `step`. The first target
  // needs only 2048, hence its shift by 11. Without the lower bound, 20000 values for one target
  // would round to a step of 0, and the loop would never end.
  int step = std::max(1, MulDiv(to, 4096, from)), missing = 2048;
  for (int64_t sum = 0, i = 0; static_cast<int>(result.size()) < to; ++i) {
    int value = next(std::min<int>(static_cast<int>(i), from - 1)), weight = step;
    // `step` is at most 4096 when reducing, so a value completes one target at most and its rest
    // opens the next. With 0, 10, 20 and a step of 2048, 0 is complete at once, then (10 * 2048 +
    // 20 * 2048 + 2048) >> 12 gives 15.
    if (weight >= missing) {
      result.push_back(static_cast<BYTE>((value * missing + sum) >> (result.empty() ? 11 : 12)));
      weight -= missing;
      // The whole step is taken off below, including the part just used up, so 4096 is added here
      // rather than assigned.
      missing += 4096;
      sum = 2048;
    }
    sum += value * weight;
    missing -= step;
  }
  return result;
}

// The whole result by plain loops: down the columns, then along the rows.
Bytes ReducePlainly(const Bytes& pixels, SIZE from, SIZE to, int channels) {
  Bytes lower(static_cast<size_t>(from.cx) * channels * to.cy),
      result(static_cast<size_t>(to.cx) * channels * to.cy);
  int fromBytes = from.cx * channels, toBytes = to.cx * channels;
  for (int x = 0; x < fromBytes; ++x) {
    Bytes column =
        Average(from.cy, to.cy, [&](int y) { return pixels[static_cast<size_t>(y) * fromBytes + x]; });
    for (int y = 0; y < to.cy; ++y) lower[static_cast<size_t>(y) * fromBytes + x] = column[y];
  }
  // Equal widths must skip the second pass: with a step of 4096 and a first target of 2048, it
  // would mix each value half and half with the one before. Equal heights do go through the first
  // pass and are mixed that way.
  if (from.cx == to.cx) return lower;
  for (int y = 0; y < to.cy; ++y) {
    for (int channel = 0; channel < channels; ++channel) {
      const BYTE* first = &lower[static_cast<size_t>(y) * fromBytes + channel];
      Bytes row = Average(from.cx, to.cx, [&](int x) { return first[x * channels]; });
      for (int x = 0; x < to.cx; ++x)
        result[static_cast<size_t>(y) * toBytes + x * channels + channel] = row[x];
    }
  }
  return result;
}

// Feeds the rows, and the last one again as long as rows are missing. `finished` tells which calls gave one.
Bytes Reduce(CLineScaler& scaler, const Bytes& pixels, int stride, int rows, int targetStride, int targetRows,
             std::string* finished = nullptr) {
  Bytes result(static_cast<size_t>(targetStride) * targetRows);
  // `done` moves on only with a finished row, so calls that finish nothing are given the same
  // target again.
  for (int y = 0, done = 0; done < targetRows; ++y) {
    do {
      bool finishes = scaler.ProcessRow(&pixels[static_cast<size_t>(std::min(y, rows - 1)) * stride],
                                        &result[static_cast<size_t>(done) * targetStride]);
      done += finishes;
      if (finished) *finished += finishes ? '1' : '0';
    } while (scaler.WantsRowAgain());
  }
  return result;
}

// The same rows in the opposite order.
Bytes Turn(const Bytes& pixels, int stride) {
  // The size has to be a multiple of `stride`, otherwise the iterator would step past the
  // beginning.
  Bytes turned;
  for (auto row = pixels.end(); row != pixels.begin(); row -= stride)
    turned.insert(turned.end(), row - stride, row);
  return turned;
}

std::vector<RGBQUAD> Ramp() {
  std::vector<RGBQUAD> colors(256);
  for (int i = 0; i < 256; ++i)
    colors[i].rgbBlue = colors[i].rgbGreen = colors[i].rgbRed = static_cast<BYTE>(i);
  return colors;
}

TEST(LineScaler, EqualsPlainLoops) {
  std::mt19937 random(3);
  auto upTo = [&](int most) { return 1 + static_cast<int>(random() % most); };
  for (int round = 0; round < 300; ++round) {
    // Every tenth round has a picture that may be very wide but is low, every twentieth a target
    // one pixel wide, and every seventh swaps the axes, so that the long side can be the height
    // too.
    SIZE from = {upTo(round % 10 ? 300 : 20000), upTo(round % 10 ? 60 : 6)};
    SIZE to = {upTo(std::min(from.cx, 300)), upTo(from.cy)};
    if (round % 20 == 0) to.cx = 1;
    if (round % 7 == 0) std::swap(from.cx, from.cy), std::swap(to.cx, to.cy);
    int channels = round % 2 ? 3 : 1;
    int stride = from.cx * channels, targetStride = to.cx * channels;
    Bytes pixels(static_cast<size_t>(stride) * from.cy);
    for (BYTE& byte : pixels) byte = static_cast<BYTE>(random());
    SCOPED_TRACE(testing::Message() << from.cx << " x " << from.cy << " to " << to.cx << " x " << to.cy);

    CLineScaler scaler;
    ASSERT_TRUE(scaler.Init(from, to, 8 * channels, channels == 1, Ramp().data(), false));
    const Bytes expected = ReducePlainly(pixels, from, to, channels);
    ASSERT_EQ(Reduce(scaler, pixels, stride, from.cy, targetStride, to.cy), expected);

    for (bool sharpen : {false, true}) {
      ASSERT_TRUE(scaler.Init(from, to, 8 * channels, channels == 1, Ramp().data(), sharpen));
      const Bytes usual = Reduce(scaler, pixels, stride, from.cy, targetStride, to.cy);
      // With the last argument set, the scaler expects the rows from the other end. The result
      // must still be the usual one, although the first target, with its half weight, makes the
      // mean itself lopsided.
      ASSERT_TRUE(scaler.Init(from, to, 8 * channels, channels == 1, Ramp().data(), sharpen, true));
      const Bytes turned = Reduce(scaler, Turn(pixels, stride), stride, from.cy, targetStride, to.cy);
      ASSERT_EQ(Turn(turned, targetStride), usual) << "the last row first, sharpened: " << sharpen;
    }
  }
}

TEST(LineScaler, GivesRowsAsSoonAsTheyAreComplete) {
  Bytes pixels = {0, 10, 20, 30, 40, 50, 60, 70, 80, 90};
  std::string finished;
  CLineScaler scaler;
  scaler.Init({1, 10}, {1, 5}, 8, true, Ramp().data(), false);
  EXPECT_EQ(Reduce(scaler, pixels, 1, 10, 1, 5, &finished), (Bytes{0, 15, 35, 55, 75}));
  // The first row completes its target alone, then each target takes two more rows. Nine calls are
  // enough, and a further one gives nothing.
  EXPECT_EQ(finished, "101010101");
  BYTE more;
  EXPECT_FALSE(scaler.ProcessRow(&pixels[9], &more));

  // Sharpened rows come one later.
  Bytes wide(10 * 6, 100);
  finished.clear();
  scaler.Init({6, 10}, {3, 5}, 8, true, Ramp().data(), true);
  EXPECT_EQ(Reduce(scaler, wide, 6, 10, 3, 5, &finished), Bytes(15, 100));
  // The first target is held back until the third call, and the fifth one follows with the tenth.
  EXPECT_EQ(finished, "0010101011");
}

TEST(LineScaler, ReadsEveryDepth) {
  const RGBQUAD colors[16] = {{10, 20, 30, 0}, {50, 60, 70, 0}, {0, 0, 0, 0}, {90, 100, 110, 0}};
  const WORD word = 31 << 10 | 16 << 5 | 1;
  struct {
    const char* name;
    int bits;
    bool grey;
    // The first pixel is in the highest bits: 0x40 begins with index 0, 0x80 with index 1 and 0x31
    // with index 3.
    Bytes row;
    // For 5-5-5 the streamed values have their low bits filled from their own high ones, so 16
    // becomes 128 | 4 = 132 and 31 becomes 255. A single row gives the merely shifted 128 and 248.
    Bytes streamed, single;  // the first pixel of two
  } rows[] = {
      {"1 bit", 1, false, {0x40}, {10, 20, 30}, {10, 20, 30}},
      {"1 bit to grey", 1, true, {0x80}, {60}, {60}},
      {"4 bits", 4, false, {0x31}, {90, 100, 110}, {90, 100, 110}},
      {"4 bits to grey", 4, true, {0x31}, {100}, {100}},
      {"5-5-5", 16, false, {word & 0xFF, word >> 8, 0, 0}, {8, 132, 255}, {8, 128, 248}},
  };
  for (auto& row : rows) {
    CLineScaler scaler;
    ASSERT_TRUE(scaler.Init({2, 1}, {2, 1}, row.bits, row.grey, colors, false)) << row.name;
    Bytes result(6);
    scaler.ShrinkRow(row.row.data(), result.data());
    EXPECT_EQ(Bytes(result.begin(), result.begin() + row.single.size()), row.single) << row.name;
    EXPECT_TRUE(scaler.ProcessRow(row.row.data(), result.data())) << row.name;
    EXPECT_EQ(Bytes(result.begin(), result.begin() + row.streamed.size()), row.streamed) << row.name;
  }
}

TEST(LineScaler, RefusesWhatItCannotReduce) {
  CLineScaler scaler;
  EXPECT_FALSE(scaler.Init({10, 10}, {11, 5}, 24, false, nullptr, false));
  EXPECT_FALSE(scaler.Init({10, 10}, {5, 0}, 24, false, nullptr, false));
  EXPECT_FALSE(scaler.Init({10, 10}, {5, 5}, 32, false, nullptr, false));
  EXPECT_FALSE(scaler.Init({10, 10}, {5, 5}, 24, true, nullptr, false));
  BYTE row[30] = {}, target[30];
  EXPECT_FALSE(scaler.ProcessRow(row, target));
}

TEST(RowSharpener, SharpensPackedBitmapsInPlace) {
  struct Bitmap {
    BITMAPINFOHEADER header;
    BYTE rows[3][12];
  };
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof(Bitmap));
  auto* bitmap = static_cast<Bitmap*>(GlobalLock(block));
  *bitmap = {{.biSize = 40, .biWidth = 3, .biHeight = 3, .biPlanes = 1, .biBitCount = 24}, {}};
  // In the middle, blue falls below 0 and green rises above 255; red has an edge beside it.
  for (auto& row : bitmap->rows)
    for (int x = 0; x < 3; ++x) row[3 * x] = 100, row[3 * x + 1] = 90, row[3 * x + 2] = x == 2 ? 116 : 100;
  // With eight equal neighbours, blue comes to 28 * 10 - 12 * 100, which is negative, and green to
  // (28 * 240 - 12 * 90 + 7) >> 4 = 352.
  bitmap->rows[1][3] = 10;
  bitmap->rows[1][4] = 240;
  Bitmap before = *bitmap;
  EXPECT_TRUE(CRowSharpener::SharpenPackedDIB(block));
  EXPECT_EQ(bitmap->rows[1][3], 0);
  EXPECT_EQ(bitmap->rows[1][4], 255);
  // The weights are 28 for the pixel, -2 for a direct neighbour and -1 for a diagonal one, 16
  // together, hence the shift by 4. Here they give 96, less than 100 because of the brighter
  // column at the right.
  EXPECT_EQ(bitmap->rows[1][5], (28 * 100 - 2 * (100 + 116 + 100 + 100) - (100 + 116 + 100 + 116) + 7) >> 4);
  // With the middle pixel put back, nothing else may differ: the outer pixels, the padding and the
  // header have to stay as they were.
  std::memcpy(&bitmap->rows[1][3], &before.rows[1][3], 3);
  EXPECT_EQ(std::memcmp(bitmap, &before, sizeof before), 0);

  bitmap->header.biHeight = 4;  // more rows than the block holds
  EXPECT_FALSE(CRowSharpener::SharpenPackedDIB(block));
  GlobalUnlock(block);
  GlobalFree(block);
}

}  // namespace
