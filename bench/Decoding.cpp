// A photo of 24 megapixels on its way from a JPEG file in memory to a picture of some size, on one thread.
// The peers: the same library, which decodes as small as it can and lets OpenCV do the rest, and libvips' own
// thumbnails. Ours reduces with the line scaler, whose pixels lie half of one earlier: in small thumbnails
// that makes a difference. It also makes the copy that windows show, which takes time at full size.
#include <cstdio>  // first: the library's header relies on it

#include <jpeglib.h>

#include <cmath>
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Vips.h"
#include "images/Image.h"
#include "images/PageDecode.h"
#include "tools/metadata/StartLibrary.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;

// Soft shapes with some grain, as photographs have them.
std::vector<BYTE> WritePhoto() {
  jpeg_compress_struct info;
  jpeg_error_mgr errors;
  info.err = jpeg_std_error(&errors);
  jpeg_create_compress(&info);
  unsigned char* file = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&info, &file, &size);
  info.image_width = kWidth;
  info.image_height = kHeight;
  info.input_components = 3;
  info.in_color_space = JCS_EXT_BGR;
  jpeg_set_defaults(&info);
  jpeg_set_quality(&info, 90, TRUE);
  jpeg_start_compress(&info, TRUE);
  std::vector<BYTE> row(3 * kWidth);
  uint32_t noise = 1;
  for (int y = 0; y < kHeight; ++y) {
    for (int i = 0; i < 3 * kWidth; ++i) {
      noise = noise * 1664525 + 1013904223;
      double shape = std::sin(i / 700.0) * std::cos(y / 150.0 + i % 3);
      row[i] = static_cast<BYTE>(120 + 100 * shape + (noise >> 28));
    }
    JSAMPROW pointer = row.data();
    jpeg_write_scanlines(&info, &pointer, 1);
  }
  jpeg_finish_compress(&info);
  jpeg_destroy_compress(&info);
  std::vector<BYTE> bytes(file, file + size);
  std::free(file);
  return bytes;
}

// At one part of its size, into memory that stands ready.
void DecodeJpeg(const std::vector<BYTE>& file, unsigned part, cv::Mat& picture) {
  jpeg_decompress_struct info;
  jpeg_error_mgr errors;
  info.err = jpeg_std_error(&errors);
  jpeg_create_decompress(&info);
  jpeg_mem_src(&info, file.data(), file.size());
  jpeg_read_header(&info, TRUE);
  info.out_color_space = JCS_EXT_BGR;
  info.scale_denom = part;
  jpeg_start_decompress(&info);
  picture.create(static_cast<int>(info.output_height), static_cast<int>(info.output_width), CV_8UC3);
  while (info.output_scanline < info.output_height) {
    JSAMPROW row = picture.ptr(static_cast<int>(info.output_scanline));
    jpeg_read_scanlines(&info, &row, 1);
  }
  jpeg_finish_decompress(&info);
  jpeg_destroy_decompress(&info);
}

bench::VipsPixels MakeVipsThumbnail(std::vector<BYTE>& file, int box) {
  VipsImage* picture = nullptr;
  vips_thumbnail_buffer(file.data(), file.size(), &picture, box, nullptr);
  return bench::TakePixels(picture);
}

void DecodeInSteps(IImage& image, const IImageDecodeRequest& request) {
  image.DecodeStart(request);
  while (!image.IsDecodeComplete() && image.DecodeStep(100)) {
  }
  image.DecodeStop(true);
}

}  // namespace

int main(int, char** arguments) {
  VIPS_INIT(arguments[0]);
  vips_cache_set_max(0);  // or it answers from memory
  vips_concurrency_set(1);
  CStartedLibrary library;
  bench::UseThreads(1);
  std::vector<BYTE> file = WritePhoto();
  const struct {
    const char* name;
    DWORD box;
    unsigned part;
    bool inSteps;
  } rows[] = {{"into a box of 2048", 2048, 2, false},
              {"into a box of 2048 in steps", 2048, 2, true},
              {"into a thumbnail of 160", 160, 8, false},
              {"full size", 0, 1, false}};
  for (auto& row : rows) {
    IImage image(u"photo.jpg", file.data(), static_cast<DWORD>(file.size()));
    const IImageDecodeRequest request = {.maxWidth = row.box, .maxHeight = row.box};
    const int width = static_cast<int>(row.box);
    cv::Mat decoded, resized;
    bench::Work work = {
        .name = std::string("JPEG of 24 megapixels ") + row.name + ", 1 thread",
        .amount = 24,
        .unit = "MP/s",
        .ours = [&] { row.inSteps ? DecodeInSteps(image, request) : void(image.Decode(request)); },
        .peer = row.box ? "libjpeg-turbo and OpenCV" : "libjpeg-turbo",
        .theirs =
            [&] {
              DecodeJpeg(file, row.part, decoded);
              if (row.box)
                cv::resize(decoded, resized, {width, (width * kHeight + kWidth / 2) / kWidth}, 0, 0,
                           cv::INTER_AREA);
            }};
    work.ours(), work.theirs();
    cv::flip(row.box ? resized : decoded, decoded, 0);  // our rows count from the bottom
    work.difference = bench::TellDifference(bench::MatOver(image.GetPageDisplayImage(0)), decoded);
    bench::Compare(work);
    if (!row.box || row.inSteps) continue;
    const bench::VipsPixels theirs = MakeVipsThumbnail(file, width);
    cv::cvtColor(cv::Mat(resized.size(), CV_8UC3, theirs.get()), decoded, cv::COLOR_RGB2BGR);
    cv::flip(decoded, decoded, 0);
    work.difference = bench::TellDifference(bench::MatOver(image.GetPageDisplayImage(0)), decoded);
    work.peer = "libvips thumbnail_buffer";
    work.theirs = [&] { MakeVipsThumbnail(file, width); };
    bench::Compare(work);
  }
}
