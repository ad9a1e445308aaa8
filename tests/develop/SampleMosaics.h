// The mosaics of the sample files, read without their format: all but the samples is known.
#pragma once

#include <cairo.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "develop/detail/CFAPattern.h"
#include "tests/develop/Mosaics.h"

inline const std::string kCorpus = CORPUS;

class CorpusTest : public ImagingTest {
 protected:
  // A skip during set-up keeps the test body from running, so the tests pass over a missing folder
  // without failing.
  void SetUp() override {
    if (!std::filesystem::exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }
};

// Width and height are those stored in the file. The image that is read is smaller by the skipped
// columns and rows.
struct SampleFile {
  const char* name;
  int width, height, bits;
  float black, white;
  uint32_t code;
  bool isTurned;
  int skippedColumns, skippedRows;  // at the left and at the bottom, so that the code fits
  double light[3];
  double matrix[3][3];  // the photograph's linear colours to the sensor's
};

inline const SampleFile kRggb = {
    "flower-rggb.dng",
    1452,
    968,
    12,
    256,
    4000,
    0x49494949,
    false,
    0,
    0,
    {0.52, 1, 0.64},
    {{0.38480, 0.10923, 0.02601}, {0.14001, 0.72002, 0.13997}, {0.01922, 0.14081, 0.47996}}};
inline const SampleFile kGbrg = {
    "flower-gbrg.dng",
    967,
    1452,
    16,
    1024,
    16000,
    0x94949494,
    true,
    0,
    0,
    {0.5969, 1, 0.5231},
    {{0.42224, 0.14825, 0.02643}, {0.14949, 0.73642, 0.11409}, {0.01727, 0.13283, 0.37302}}};

inline const SampleFile kSix = {
    "flower-6x6.dng",
    1452,
    968,
    12,
    200,
    4095,
    kCFA6x6,
    false,
    2,
    1,
    {0.52, 1, 0.64},
    {{0.38480, 0.10923, 0.02601}, {0.14001, 0.72002, 0.13997}, {0.01922, 0.14081, 0.47996}}};

// Gives an image with one sample per pixel, in the channel that the pattern names there, scaled so
// that black is 0 and white is 65535.
inline CDIBHandle ReadMosaic(const SampleFile& file) {
  std::ifstream stream(kCorpus + "/raw/" + file.name, std::ios::binary);
  // The samples start after the 8 bytes of the TIFF header, row after row without padding: 1452
  // samples of 12 bits take 2178 bytes.
  stream.seekg(8);
  std::vector<unsigned char> row(file.width * file.bits / 8);
  CDIBHandle image = NewDIB(
      {.width = file.width - file.skippedColumns, .height = file.height - file.skippedRows, .bits = 64});
  // The file runs from top to bottom, while row 0 of the image is the bottom one. With a skipped
  // row the loop ends early, and the file's last row is never read.
  for (int y = image->GetHeight() - 1; y >= 0; --y) {
    stream.read(reinterpret_cast<char*>(row.data()), row.size());
    // Only one channel of each pixel is written below, so the others must be cleared here.
    std::memset(image->GetRow(y), 0, image->GetStride());
    for (int x = 0; x < image->GetWidth(); ++x) {
      int bit = (x + file.skippedColumns) * file.bits, value = row[bit / 8] << 8 | row[bit / 8 + 1];
      // Two 12-bit samples share three bytes. Sample 0 starts at bit 0 and is the upper 12 bits of
      // bytes 0 and 1; sample 1 starts at bit 12 and is the lower 12 bits of bytes 1 and 2.
      if (file.bits == 12) value = bit % 8 == 0 ? value >> 4 : value & 4095;
      // With black 256 and white 4000, a value of 2128 gives 0.5 and is stored as 32768. Values
      // beyond either end are clamped.
      float light = (value - file.black) / (file.white - file.black);
      WordsAt(image, x, y)[cfa_colour_at(file.code, y, x)] =
          std::lround(std::clamp(light, 0.0f, 1.0f) * 65535);
    }
  }
  // A file that can't be opened or is too short gives an empty handle.
  return stream ? image : CDIBHandle();
}

// How near a picture of 64 bits is to the photograph, in dB, without its border. getExpected(bgr) makes three
// channels from 0 to 1 of a pixel there.
template <class GetExpected>
double CompareToPhotograph(const CDIBHandle& picture, const SampleFile& file,
                           const GetExpected& getExpected) {
  cairo_surface_t* truth = cairo_image_surface_create_from_png((kCorpus + "/raw/flower.png").c_str());
  const unsigned char* bits = cairo_image_surface_get_data(truth);
  const int stride = cairo_image_surface_get_stride(truth), width = cairo_image_surface_get_width(truth);
  double sum = 0;
  int64_t count = 0;
  for (int y = 16; y < picture->GetHeight() - 16; ++y) {
    for (int x = 16; x < picture->GetWidth() - 16; ++x) {
      // The PNG has its top row first, so y is flipped. Counting from the top also means that a
      // row skipped at the bottom needs no correction.
      int column = x + file.skippedColumns, row = picture->GetHeight() - 1 - y;
      // For a turned sample 1452 high, with a photograph as wide, picture column x is photograph
      // row x, and picture row y, from the bottom, is photograph column y.
      if (file.isTurned) std::swap(column, row), column = width - 1 - column;
      const std::array<double, 3> expected = getExpected(bits + size_t(row) * stride + 4 * column);
      for (int i = 0; i < 3; ++i) {
        const double error = WordsAt(picture, x, y)[i] / 65535. - expected[i];
        sum += error * error, ++count;
      }
    }
  }
  cairo_surface_destroy(truth);
  // An even error of 0.01 gives a mean square of 0.0001, thus 40 dB; equal pictures give infinity.
  // The picture must be over 32 pixels each way, or there is nothing to average.
  return -10 * std::log10(sum / count);
}
