// Reducing a 24-megapixel picture. zimg works on planes: libyuv takes the channels apart before and puts them
// together behind it. libvips always makes a new picture.
#include <libyuv/planar_functions.h>
#include <zimg.h>

#include <cmath>
#include <cstdlib>
#include <vector>

#include "bench/Compare.h"
#include "bench/Vips.h"
#include "filters/geometry/Resample.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "platform/threads/ThreadPool.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;

struct Kernel {
  const char* name;
  ResampleMethod ours;
  VipsKernel vips;
  zimg_resample_filter_e zimg;
  double a, b;
};
constexpr Kernel kKernels[] = {
    {"Lanczos3", kResampleLanczos3, VIPS_KERNEL_LANCZOS3, ZIMG_RESIZE_LANCZOS, 3, NAN},
    {"Mitchell", kResampleMitchell, VIPS_KERNEL_MITCHELL, ZIMG_RESIZE_BICUBIC, 1.0 / 3, 1.0 / 3}};

// Soft slopes and fine detail under the noise of a sensor.
CDIBHandle MakePicture(int bits) {
  CDIBHandle dib = NewDIB({.width = kWidth, .height = kHeight, .bits = bits});
  int channels = bits / 8;
  ParallelRows(kHeight, [&](int y, int) {
    uint32_t noise = y * 2654435761u + 1;
    for (int x = 0; x < kWidth; ++x) {
      double light = 110 + 60 * std::sin(x / 300.0) * std::cos(y / 500.0) + 30 * std::sin(x * y / 90000.0);
      for (int c = 0; c < channels; ++c) {
        noise = noise * 1664525 + 1013904223;
        dib->GetRow(y)[x * channels + c] = static_cast<BYTE>(light + c * 10 + (noise >> 24) / 16.0);
      }
    }
  });
  return dib;
}

// The channels of a picture of 24 or 32 bits, each by itself.
class Planes {
 public:
  Planes(SIZE size, int count)
      : m_stride((size.cx + 63) / 64 * 64),
        m_height(size.cy),
        m_count(count),
        m_data(static_cast<BYTE*>(std::aligned_alloc(64, size_t{1} * m_stride * size.cy * count))) {}
  ~Planes() { std::free(m_data); }
  Planes(const Planes&) = delete;

  void Split(const CDIBHandle& dib, int first, int end) const {
    const BYTE* from = dib->GetRow(first);
    BYTE *a = Row(0, first), *b = Row(1, first), *c = Row(2, first);
    if (m_count == 3)
      libyuv::SplitRGBPlane(from, dib->GetStride(), a, m_stride, b, m_stride, c, m_stride, dib->GetWidth(),
                            end - first);
    else
      libyuv::SplitARGBPlane(from, dib->GetStride(), a, m_stride, b, m_stride, c, m_stride, Row(3, first),
                             m_stride, dib->GetWidth(), end - first);
  }
  void Merge(const CDIBHandle& dib, int first, int end) const {
    const BYTE *a = Row(0, first), *b = Row(1, first), *c = Row(2, first);
    if (m_count == 3)
      libyuv::MergeRGBPlane(a, m_stride, b, m_stride, c, m_stride, dib->GetRow(first), dib->GetStride(),
                            dib->GetWidth(), end - first);
    else
      libyuv::MergeARGBPlane(a, m_stride, b, m_stride, c, m_stride, Row(3, first), m_stride,
                             dib->GetRow(first), dib->GetStride(), dib->GetWidth(), end - first);
  }

  int GetCount() const { return m_count; }
  int GetStride() const { return m_stride; }
  BYTE* Row(int plane, int y) const { return m_data + (size_t{1} * plane * m_height + y) * m_stride; }

 private:
  int m_stride, m_height, m_count;
  BYTE* m_data;
};

// What zimg prepares once for a size: a graph and its memory for each band of the result, and the planes.
class ZimgReducer {
 public:
  // `shift` moves the places that are read, in pixels of the source.
  ZimgReducer(SIZE size, int channels, const Kernel& kernel, int threads, double shiftX = 0,
              double shiftY = 0)
      : m_source({kWidth, kHeight}, channels), m_result(size, channels) {
    for (int part = 0; part < threads; ++part) {
      int first = size.cy * part / threads, end = size.cy * (part + 1) / threads;
      zimg_image_format from, to;
      zimg_image_format_default(&from, ZIMG_API_VERSION);
      from.width = kWidth, from.height = kHeight;
      from.pixel_type = ZIMG_PIXEL_BYTE, from.pixel_range = ZIMG_RANGE_FULL;
      to = from;
      to.width = size.cx, to.height = end - first;
      double step = static_cast<double>(kHeight) / size.cy;
      from.active_region = {shiftX, first * step + shiftY, kWidth, (end - first) * step};

      zimg_graph_builder_params params;
      zimg_graph_builder_params_default(&params, ZIMG_API_VERSION);
      params.resample_filter = kernel.zimg;
      params.filter_param_a = kernel.a, params.filter_param_b = kernel.b;
      params.cpu_type = ZIMG_CPU_AUTO_64B;
      auto* graph = zimg_filter_graph_build(&from, &to, &params);
      size_t scratchSize;
      zimg_filter_graph_get_tmp_size(graph, &scratchSize);
      m_bands.push_back({first, end, graph, std::aligned_alloc(64, (scratchSize + 63) / 64 * 64)});
    }
  }
  ~ZimgReducer() {
    for (Band& band : m_bands) {
      std::free(band.scratch);
      zimg_filter_graph_free(band.graph);
    }
  }
  ZimgReducer(const ZimgReducer&) = delete;

  void Reduce(const CDIBHandle& source, const CDIBHandle& result) const {
    const int threads = static_cast<int>(m_bands.size());
    ParallelRows({.count = threads, .threads = threads}, [&](int part, int) {
      m_source.Split(source, kHeight * part / threads, kHeight * (part + 1) / threads);
    });
    ParallelRows({.count = threads, .threads = threads}, [&](int part, int) {
      const Band& band = m_bands[part];
      for (int c = 0; c < m_source.GetCount(); ++c) {
        zimg_image_buffer_const in = {ZIMG_API_VERSION, {}};
        in.plane[0] = {m_source.Row(c, 0), m_source.GetStride(), ZIMG_BUFFER_MAX};
        zimg_image_buffer out = {ZIMG_API_VERSION, {}};
        out.plane[0] = {m_result.Row(c, band.first), m_result.GetStride(), ZIMG_BUFFER_MAX};
        zimg_filter_graph_process(band.graph, &in, &out, band.scratch, nullptr, nullptr, nullptr, nullptr);
      }
      m_result.Merge(result, band.first, band.end);
    });
  }

 private:
  struct Band {
    int first, end;
    zimg_filter_graph* graph;
    void* scratch;
  };
  std::vector<Band> m_bands;
  Planes m_source, m_result;
};

bench::VipsPixels ReduceWithVips(const CDIBHandle& source, SIZE size, const Kernel& kernel) {
  VipsImage* in = bench::VipsOver(source);
  VipsImage* out;
  vips_resize(in, &out, static_cast<double>(size.cx) / kWidth, "vscale",
              static_cast<double>(size.cy) / kHeight, "kernel", kernel.vips, nullptr);
  bench::VipsPixels pixels = bench::TakePixels(out);
  g_object_unref(in);
  return pixels;
}

// How far a result is from zimg's. Our reductions read places that lie up to half an output pixel before
// those of the peers, so zimg's are moved there for them.
std::string TellDistance(const BYTE* pixels, SIZE size, const CDIBHandle& source, const Kernel& kernel,
                         bool isOurs) {
  const CDIBHandle theirs = NewDIB({size.cx, size.cy, source->GetBitCount()});
  const double shiftX = isOurs ? 0.5 - 0.5 * kWidth / size.cx : 0,
               shiftY = isOurs ? 0.5 - 0.5 * kHeight / size.cy : 0;
  ZimgReducer(size, source->GetBitCount() / 8, kernel, 1, shiftX, shiftY).Reduce(source, theirs);
  int largest = 0;
  double sum = 0;
  const size_t values = theirs->GetImageSize();  // rows have no gaps
  for (size_t i = 0; i < values; ++i) {
    const int difference = std::abs(pixels[i] - theirs->GetBits()[i]);
    largest = std::max(largest, difference);
    sum += difference;
  }
  char text[80];
  std::snprintf(text, sizeof text, "%.2f from zimg, at most %d", sum / static_cast<double>(values), largest);
  return text;
}

void CompareAll(const CDIBHandle& picture, int width, const Kernel& kernel, int threads, bool fresh) {
  platform::SetMaxWorkers(threads);
  vips_concurrency_set(threads);
  const SIZE size = {width, width * kHeight / kWidth};
  const CDIBHandle theirs = NewDIB({size.cx, size.cy, picture->GetBitCount()});
  const ZimgReducer zimg(size, picture->GetBitCount() / 8, kernel, threads);
  CResampleParams params;
  params.width = size.cx, params.height = size.cy;
  params.method = kernel.ours;
  if (!fresh) params.m_dibOutput = NewDIB(theirs->GetShape());

  char name[100];
  std::snprintf(name, sizeof name, "reduce %d bits to %s%d, %s, %s", picture->GetBitCount(),
                fresh ? "a new picture of " : "", width, kernel.name, bench::NameThreads(threads).c_str());
  bench::Work work = {.name = name, .amount = kWidth * kHeight / 1e6, .unit = "MP/s"};
  work.ours = [&] { CResample().Run(picture, &params); };
  work.peer = "zimg";
  work.theirs = [&] { zimg.Reduce(picture, theirs); };
  work.difference =
      "ours is " + TellDistance(CResample().Run(picture, &params)->GetBits(), size, picture, kernel, true);
  bench::Compare(work);
  work.peer = "libvips";
  work.theirs = [&] { ReduceWithVips(picture, size, kernel); };
  work.difference =
      "theirs is " + TellDistance(ReduceWithVips(picture, size, kernel).get(), size, picture, kernel, false);
  bench::Compare(work);
}

}  // namespace

int main(int, char** arguments) {
  VIPS_INIT(arguments[0]);
  vips_cache_set_max(0);  // or it answers from memory
  CDIBFactory::Startup();
  int cores = GetOmpMaxThreads();
  for (int bits : {24, 32}) {
    CDIBHandle picture = MakePicture(bits);
    for (int width : {2048, 160}) {
      for (const Kernel& kernel : kKernels)
        for (int threads : {1, cores}) CompareAll(picture, width, kernel, threads, false);
    }
    for (int threads : {1, cores}) CompareAll(picture, 2048, kKernels[0], threads, true);
  }
  CDIBFactory::Shutdown();
}
