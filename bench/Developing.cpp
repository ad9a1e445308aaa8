// A raw photo of 24 megapixels, from the samples as its file holds them to a picture of 24 bits. Both come
// within 8 levels of the photograph that the samples were made of, each with colours of its own.
#include <omp.h>

#include <cmath>
#include <cstring>
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/Photo.h"
#include "develop/render/ApplyDevelopProcessing.h"
#include "host/rawdecoder/RawPhoto.h"
#include "images/RawPicture.h"
#include "imaging/scaling/ResampleDIB.h"
#include "platform/PixelBlocks.h"
#include "platform/threads/ThreadPool.h"
#include "tests/host/SmallDng.h"

namespace {

constexpr int kWidth = bench::kPhotoWidth, kHeight = bench::kPhotoHeight;

// The photograph as the file's camera would have seen it.
std::string WriteRawFile() {
  const CDIBHandle photo = bench::LoadPhoto();
  const SmallDng dng = {.width = kWidth, .height = kHeight, .black = 256, .white = 16000};
  std::string file = dng.Write();
  // Of red, green and blue light, for each of its colours; white light makes 1/2, 1 and 4/5.
  constexpr float kShares[3][3] = {
      {0.217f, 0.188f, 0.095f}, {0.213f, 0.715f, 0.072f}, {0.014f, 0.088f, 0.698f}};
  float light[256];
  for (int i = 0; i < 256; ++i) light[i] = std::pow(static_cast<float>(i) / 255, 2.2f);
  constexpr size_t kHeader = 8;
  for (int y = 0; y < kHeight; ++y) {
    const Bgr24* pixels = PixelRow<Bgr24>(*photo, kHeight - 1 - y);
    for (int x = 0; x < kWidth; ++x) {
      const float* shares = kShares[dng.ColorAt(x, y)];
      const float level = shares[0] * light[pixels[x].red] + shares[1] * light[pixels[x].green] +
                          shares[2] * light[pixels[x].blue];
      const auto sample =
          static_cast<uint16_t>(dng.black + level * static_cast<float>(dng.white - dng.black));
      std::memcpy(&file[kHeader + 2 * (size_t{kWidth} * y + x)], &sample, 2);
    }
  }
  return file;
}

// Unpacks the file once.
class OurPhoto {
 public:
  explicit OurPhoto(const std::string& file)
      : m_photo({reinterpret_cast<const BYTE*>(file.data()), file.size()}) {}

  CDIBHandle Develop(SIZE size) {
    IDP_DecodeResultS result{};
    m_photo.Decode({.width = static_cast<DWORD>(size.cx), .height = static_cast<DWORD>(size.cy)}, result);
    RawPicture raw;
    raw.Copy(*result.raw);
    CDIBHandle samples = CDIBFactory::GetInstance()->CreateFromGlobal(result.dib, false);
    const char16_t kNoSharpening[] =
        u"<command><name>Develop</name><parameters><int id=\"Sharpening.Active\">0</int></parameters>"
        u"</command>";
    CDIBHandle developed = ApplyDevelopProcessing(std::move(samples), {.settings = kNoSharpening,
                                                                       .inPlace = true,
                                                                       .eightBitOutput = true,
                                                                       .isRaw = true,
                                                                       .asShotMultipliers = raw.factors,
                                                                       .rawInfo = &raw.info,
                                                                       .cameraCurves = raw.text.c_str()});
    if (!developed) std::abort();
    return developed->GetWidth() > size.cx ? ResampleDIB(developed, size, kResizeAverage) : developed;
  }

 private:
  CRawPhoto m_photo;
};

class TheirPhoto {
 public:
  explicit TheirPhoto(std::string& file) {
    m_library->open_buffer(file.data(), file.size());
    m_library->unpack();
    libraw_output_params_t& params = m_library->imgdata.params;
    params.use_camera_wb = 1, params.no_auto_bright = 1;
    params.user_qual = 2;
  }

  // It halves pictures itself; the rest is OpenCV's.
  void Develop(SIZE size) {
    m_library->imgdata.params.half_size = size.cx < kWidth;
    m_library->dcraw_process();
    int code = 0;
    libraw_processed_image_t* picture = m_library->dcraw_make_mem_image(&code);
    if (!picture) std::abort();
    if (size.cx < kWidth) {
      const cv::Mat half(picture->height, picture->width, CV_8UC3, picture->data);
      cv::resize(half, m_reduced, {size.cx, size.cy}, 0, 0, cv::INTER_AREA);
    }
    LibRaw::dcraw_clear_mem(picture);
    m_library->free_image();
  }

 private:
  std::unique_ptr<LibRaw> m_library = std::make_unique<LibRaw>();
  cv::Mat m_reduced;
};

// In megabytes, from one line of what the system tells of this program.
double ReadMemory(const char* line) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;)
    if (double size; word == line && status >> size) return size / 1024;
  return 0;
}

double MeasurePeak(const std::function<void()>& run) {
  platform::AllocateLarge(0, [] { return nullptr; });  // lets go of what is kept ready
  std::ofstream("/proc/self/clear_refs") << 5;         // the peak begins anew
  const double before = ReadMemory("VmRSS:");
  run();
  return ReadMemory("VmHWM:") - before;
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    std::string file = WriteRawFile();
    OurPhoto ours(file);
    TheirPhoto theirs(file);
    ours.Develop({64, 64});  // unpacks
    const struct {
      const char* name;
      int threads;
      SIZE size;
    } rows[] = {{"Bayer photo, 1 thread", 1, {kWidth, kHeight}},
                {"Bayer photo, all threads", platform::GetMaxWorkers(), {kWidth, kHeight}},
                {"Bayer photo into 2048, all threads", platform::GetMaxWorkers(), {2048, 1365}}};
    for (auto& row : rows) {
      platform::SetMaxWorkers(row.threads);
      omp_set_num_threads(row.threads);
      const auto develop = [&] { ours.Develop(row.size); };
      const auto developTheirs = [&] { theirs.Develop(row.size); };
      const int theirPeak = static_cast<int>(MeasurePeak(developTheirs)),
                ourPeak = static_cast<int>(MeasurePeak(develop));
      bench::Compare({.name = row.name,
                      .amount = 24,
                      .unit = "MP/s",
                      .ours = develop,
                      .peer = "LibRaw",
                      .theirs = developTheirs,
                      .difference = "ours take " + std::to_string(ourPeak) + " MB, theirs " +
                                    std::to_string(theirPeak)});
    }
  }
  CDIBFactory::Shutdown();
}
