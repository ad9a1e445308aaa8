// The levels around each pixel of a photograph of 24 megapixels, which local contrast goes by.
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "develop/light/LocalContrastEnhancement.h"
#include "develop/light/LocalLevelPasses.h"
#include "imaging/conversion/ConvertDIB.h"

namespace {

constexpr int kRadius = 80;

// The same steps: each pixel is mixed with nine means of its surroundings, those the most that are like it.
class WeightedPass {
 public:
  explicit WeightedPass(const LevelPassTuning& tuning)
      : m_own(tuning.weights.own), m_smoothing(kRadius / tuning.smoothing), m_reach(kRadius - m_smoothing) {
    for (int i = 0; i < 256; ++i) m_weights.at<float>(i) = static_cast<float>(tuning.weights.neighbour[i]);
  }

  void Run(const cv::Mat& from, cv::Mat& to) {
    cv::blur(from, m_means, {2 * m_smoothing + 1, 2 * m_smoothing + 1}, {-1, -1}, cv::BORDER_REPLICATE);
    cv::copyMakeBorder(m_means, m_wide, m_reach, m_reach, m_reach, m_reach, cv::BORDER_REPLICATE);
    bench::InStrips(from.rows, [&](cv::Range rows) {
      static thread_local cv::Mat distance, weight, level, total, sum;
      const cv::Mat own = from.rowRange(rows);
      own.convertTo(sum, CV_32F, m_own);
      total.create(sum.size(), CV_32F);
      total = m_own;
      for (int dy : {0, m_reach, 2 * m_reach}) {
        for (int dx : {0, m_reach, 2 * m_reach}) {
          const cv::Mat mean = m_wide(cv::Rect(dx, rows.start + dy, own.cols, own.rows));
          cv::absdiff(mean, own, distance);
          cv::LUT(distance, m_weights, weight);
          mean.convertTo(level, CV_32F);
          cv::add(total, weight, total);
          cv::multiply(level, weight, level);
          cv::add(sum, level, sum);
        }
      }
      cv::divide(sum, total, to.rowRange(rows), 1, CV_8U);
    });
  }

 private:
  const int m_own, m_smoothing, m_reach;
  cv::Mat m_weights = cv::Mat(1, 256, CV_32F), m_means, m_wide;
};

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const int all = platform::GetMaxWorkers();
    const CDIBHandle photo = bench::LoadPhoto(), greys = ConvertDIBToFormat(photo, kFormatGrey8),
                     ours = ConvertDIBToFormat(photo, kFormatGrey8),
                     theirs = ConvertDIBToFormat(photo, kFormatGrey8);
    const LevelPassTuning tuning = ReadLevelPassTuning(kWeightPower);
    WeightedPass pass(tuning);
    const cv::Mat from = bench::MatOver(greys);
    cv::Mat to = bench::MatOver(theirs);
    for (int threads : {1, all}) {
      const std::string onThreads = ", " + bench::NameThreads(threads);
      bench::UseThreads(threads);
      IP_LocalLevelWeightedPass(*greys, *ours, kRadius, tuning);
      pass.Run(from, to);
      bench::Compare({.name = "one weighted pass, radius 80, 8-bit greys" + onThreads,
                      .amount = 24,
                      .unit = "MP/s",
                      .ours = [&] { IP_LocalLevelWeightedPass(*greys, *ours, kRadius, tuning); },
                      .peer = "OpenCV, the same steps",
                      .theirs = [&] { pass.Run(from, to); },
                      .difference = bench::TellDifference(ours, theirs)});
      CLocalContrastEnhancement filter;
      bench::TellTime("both local levels, radii 2000 and 400, 24 bits" + onThreads, [&] {
        filter.ClearMinMaxDIBs();
        filter.PrepareMinMaxDIBs(photo, {.minRadius = 400, .maxRadius = 2000});
      });
    }
  }
  CDIBFactory::Shutdown();
}
