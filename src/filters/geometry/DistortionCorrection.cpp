/*
 * Computes each output pixel from the place in the source where the lens had put it. For each run
 * of a row, Render takes plain pixel places or those of a lens profile, centres and zooms them,
 * bends them, and lets the sampler fetch the colours; red and blue may get places of their own.
 * Process has to prepare the edge mask in m_edges before that, as Render only reads it. The mask
 * outlives a run and is built anew when size, frame, part or radius change.
 */
#include "filters/geometry/DistortionCorrection.h"

#include <cmath>

#include "filters/blur/GaussianBlur.h"
#include "filters/edges/Convolve.h"
#include "filters/framework/ForRows.h"
#include "filters/geometry/DistortionModel.h"
#include "filters/geometry/FringeReduction.h"
#include "filters/geometry/GeometrySampler.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "platform/Wide.h"

namespace {

// The frame around the source, in which the lens is centred. Rows count from the lowest one.
struct Frame {
  // Without m_bUseSourceGeometry the source is the frame. With it but no full size given, the
  // frame keeps the source's size and only the offsets apply.
  Frame(const CDIB& source, const CDistortionCorrectionParams& params) : size(source.GetSize()) {
    bool isGiven = params.m_sizeFull.cx > 0 && params.m_sizeFull.cy > 0;
    if (!params.m_bUseSourceGeometry) return;
    if (isGiven) size = params.m_sizeFull;
    left = params.m_rcSource.left;
    // m_rcSource counts from the top: in a frame 1000 high, a part that ends at 700 has its lowest
    // row at 300.
    bottom = size.cy - std::clamp(params.m_rcSource.bottom, 0, size.cy);
  }

  SIZE size;
  int left = 0, bottom = 0;  // of the source
};

// From the corrected picture back to the source.
struct Lens {
  Lens(const Frame& frame, const CDistortionCorrectionParams& params)
      : left(frame.left),
        bottom(frame.bottom),
        centreX(frame.size.cx * (params.m_nCenterX * 0.001)),
        centreY(frame.size.cy * (params.m_nCenterY * 0.001)),
        width(frame.size.cx),
        diagonal(
            std::sqrt(double{1} * frame.size.cx * frame.size.cx + double{1} * frame.size.cy * frame.size.cy)),
        zoom(100.0 / LimitDistortionScale(params.m_nScale)),
        factor(GetDistortionFactor(params.m_nAmount, params.m_nMode)),
        isFisheye(params.m_nMode == kDistortionFisheye) {
    // Empty radii tell locate that nothing is bent; the fisheye has a formula of its own and needs
    // none.
    if (!isFisheye && params.m_nAmount != 0) FillRadii();
  }

  void FillRadii();

  // The centre comes from thousandths of the frame: 500 with a width of 4000 is 2000. The zoom is
  // inverse: a scale of 200 gives 0.5, so places lie half as far out and the picture looks twice
  // as large.
  double left, bottom, centreX, centreY, width, diagonal, zoom, factor;
  bool isFisheye;
  // The source's radius for each corrected one, both shares of the diagonal; empty without distortion.
  std::vector<float> radii;
};

// Solved ten times for each pixel of the diagonal instead of once for each pixel.
void Lens::FillRadii() {
  constexpr int kMost = 1'000'000, kPart = 1024;
  // A frame of 4000 by 3000 has a diagonal of 5000, which makes 50000 steps. The one entry more is
  // for radius 1 itself.
  const int count = static_cast<int>(std::min<double>(10 * std::trunc(diagonal), kMost));
  radii.resize(count + 1);
  ParallelRows(count / kPart + 1, [&](int part, int) {
    int end = std::min((part + 1) * kPart, count + 1);
    for (int i = part * kPart; i < end; ++i)
      radii[i] = static_cast<float>(SolveDistortionRadius(factor, static_cast<double>(i) / count));
  });
}

// Turns places of the corrected picture into offsets from the centre.
WIDE void Centre(const Lens& lens, int count, SampleRun::Places& places) {
  for (int i = 0; i < count; ++i) {
    places.x[i] = (lens.left + places.x[i] - lens.centreX) * lens.zoom;
    places.y[i] = (lens.bottom + places.y[i] - lens.centreY) * lens.zoom;
  }
}

WIDE void Straighten(const Lens& lens, double factor, int count, SampleRun::Places& places) {
  // The centre as the source counts it, which undoes the offsets that Centre added.
  const double centreX = lens.centreX - lens.left, centreY = lens.centreY - lens.bottom;
  for (int i = 0; i < count; ++i) {
    places.x[i] = factor * places.x[i] + centreX;
    places.y[i] = factor * places.y[i] + centreY;
  }
}

// `most` are the radii for those that lie beyond the frame's.
WIDE void Unbend(const Lens& lens, double factor, int count, const double* most, double* used,
                 SampleRun::Places& places) {
  const double centreX = lens.centreX - lens.left, centreY = lens.centreY - lens.bottom;
  const double share = 1 / lens.diagonal, steps = static_cast<double>(lens.radii.size()) - 1;
  const float* radii = lens.radii.data();
  for (int i = 0; i < count; ++i) {
    // Choices only between what is there already, or the loop isn't vectorised.
    double dx = places.x[i], dy = places.y[i], limit = most[i];
    double radius = factor * (std::sqrt(dx * dx + dy * dy) * share);
    radius = radius > 1 ? limit : radius;
    // A NaN fails this comparison too and becomes 0, so the index below stays in the table.
    radius = radius >= 0 ? radius : 0;
    used[i] = radius;
    double divisor = radius == 0 ? 1 : radius;  // the centre stays, whatever it is multiplied by
    // Source radius over corrected radius. If radius 0.5 has the entry 0.45, bend is 0.9, and with
    // factor 1 a pixel 1000 right of the centre is fetched 900 right of it. With at most a million
    // steps a float holds the last index exactly, so rounding can't pass the end.
    double bend = radii[static_cast<int>(static_cast<float>(steps * radius))] / divisor;
    places.x[i] = factor * dx * bend + centreX;
    places.y[i] = factor * dy * bend + centreY;
  }
}

void UnbendFisheye(const Lens& lens, int count, SampleRun::Places& places) {
  for (int i = 0; i < count; ++i) {
    double dx = places.x[i] * lens.zoom, dy = places.y[i] * lens.zoom;
    double view = std::sqrt(dy * dy + dx * dx) * (lens.factor / lens.width);
    // At view 1 the offset shrinks to atan(1), about 0.785 of itself. At the centre 0 / 0 would
    // give NaN, hence the 1.
    double shrink = view == 0 ? 1 : std::atan(view) / view;
    places.x[i] = dx * shrink + lens.centreX - lens.left;
    places.y[i] = dy * shrink + lens.centreY - lens.bottom;
  }
}

// Where a lens profile takes the pixels of a row.
class ProfileRows {
 public:
  ProfileRows(const CDIB& source, const Frame& frame, const CDistortionCorrectionParams& params)
      : m_profile(params.m_pLensProfile.get()), m_frame(frame), m_width(source.GetWidth()) {
    if (m_profile && source.IsGrey()) m_profile->SetMapChannelsApart(0);
    if (!params.m_bUseLensProfile || !m_profile || !m_profile->Initialize(frame.size.cy, frame.size.cx))
      m_profile = nullptr;
    if (!m_profile) return;
    m_pairs = m_profile->MapsChannelsApart() ? 3 : 1;
    m_isApart = m_pairs == 3 && params.m_bUseLensProfileTCA && !source.IsGrey();
    // Room for the channels apart, whatever the profile says.
    m_rows.assign(GetOmpMaxThreads(), std::vector<float>(size_t{6} * m_width));
  }

  explicit operator bool() const { return m_profile; }
  bool IsApart() const { return m_isApart; }

  // Fills the thread's buffer for a whole row. Get reads from it, so this has to be called first
  // for each row.
  void Map(int row, int thread) {
    m_profile->MapPositions(static_cast<float>(m_frame.left),
                            static_cast<float>(int64_t{m_frame.bottom} + row), m_width, 1,
                            m_rows[thread].data());
  }
  // Of red, green and blue: 0, 1 and 2.
  void Get(int thread, int channel, const SampleRun& run, SampleRun::Places& places) const {
    const auto left = static_cast<float>(m_frame.left), bottom = static_cast<float>(m_frame.bottom);
    // With three pairs, blue of run.first = 10 starts at 2 * 3 * 10 + 4 = 64. With one pair all
    // channels share it.
    const float* pair = &m_rows[thread][size_t{2} * m_pairs * run.first] + (m_pairs == 3 ? 2 * channel : 0);
    for (int i = 0; i < run.count; ++i, pair += 2 * m_pairs) {
      // The profile answers in the frame, while Centre adds the offset to places in the source, so
      // it is taken off here.
      places.x[i] = pair[0] < 0 ? 0 : pair[0] - left;
      places.y[i] = pair[1] < 0 ? 0 : pair[1] - bottom;
    }
  }

 private:
  // Not owned: the parameters have to outlive this object. Null when no profile is used.
  CLensFunModWrapper* m_profile;
  const Frame m_frame;
  const int m_width;
  int m_pairs = 1;
  bool m_isApart = false;
  std::vector<std::vector<float>> m_rows;  // of each thread
};

}  // namespace

CDIBHandle CDistortionCorrection::Process(const CDIBHandle& source, const CFilterParams* filterParams) {
  const CDistortionCorrectionParams& params = Own(filterParams);
  if (params.m_nAmount == 0 && !params.m_bUseLensProfile && params.m_nBlueYellow == 0 &&
      params.m_nRedCyan == 0 && params.m_nDefringeStrength == 0)
    return CDIBFactory::GetInstance()->CopyDIB(source);
  if (params.m_nDefringeStrength > 0 && !source->IsGrey()) {
    RECT part = params.m_bUseSourceGeometry ? params.m_rcSource : source->GetRect();
    float radius = GetDefringeRadius(params.m_nDefringeRadius, params.m_fPixelScale);
    if (!GetBlurredEdgeMask(source, params.m_sizeFull, part, radius)) return {};
  }
  return TFilter::Process(source, filterParams);
}

bool CDistortionCorrection::GetBlurredEdgeMask(const CDIBHandle& source, SIZE frame, const RECT& part,
                                               float radius) {
  if (m_edges && m_edges->IsSameSize(source) && m_edgesFrame == frame && m_edgesPart == part &&
      std::abs(m_edgesRadius - radius) < 1e-5f)
    return true;
  // Released before anything can fail, so no mask is left that belongs to other numbers.
  m_edges.Release();
  constexpr int kLeast = 3;  // pixels for an edge to lie between
  // Not a failure: Render finds no mask and leaves the fringes alone.
  if (std::min(source->GetWidth(), source->GetHeight()) < kLeast) return true;
  CDIBHandle edges = CEdgeDetect().Run(source);
  if (edges) edges = ConvertDIBToFormat(edges, kFormatGrey8);
  if (!edges) return false;
  CGaussianBlurParams blur({.m_fRadius = radius});
  m_edges = CGaussianBlur().Run(edges, &blur);
  if (!m_edges) return false;
  m_edgesFrame = frame, m_edgesPart = part, m_edgesRadius = radius;
  return true;
}

void CDistortionCorrection::EnableCache(bool enable) {
  if (!enable) m_edges.Release();
  CImageFilter::EnableCache(enable);
}

bool CDistortionCorrection::Render(const CDIB& source, const CDIB& output,
                                   const CDistortionCorrectionParams& params) {
  DeltaTimer timer(u"CDistortionCorrection::IP_DistortionCorrection");
  const Frame frame(source, params);
  const Lens lens(frame, params);
  ProfileRows profile(source, frame, params);

  const bool isColored = !source.IsGrey();
  const bool hasShifts = isColored && (params.m_nRedCyan != 0 || params.m_nBlueYellow != 0);
  // At 50, red gets 0.996 and blue 1.004. Without distortion, 2000 pixels from the centre, red is
  // fetched 8 pixels nearer to it and blue 8 pixels farther out.
  const double redFactor = params.m_nRedCyan * -0.01 * 0.008 + 1;
  const double blueFactor = params.m_nBlueYellow * 0.01 * 0.008 + 1;
  // The mask can be absent for a tiny picture or stem from a source of another size.
  const bool hasFringes =
      isColored && params.m_nDefringeStrength > 0 && m_edges && m_edges->GetSize() == source.GetSize();
  const FringeReduction fringes(params, hasFringes ? m_edges : CDIBHandle());
  GeometrySampler sampler(source, {.interpolation = params.m_nInterpolation,
                                   .sums = Rounding::Down,
                                   .fillColor = params.m_clrBackground,
                                   .transparentFill = params.m_bTransparentBackground,
                                   .blendEdges = params.m_bSmoothEdges && !params.m_bKeepEdges});

  auto locate = [&](int row, int thread, SampleRun& run) {
    auto start = [&](int channel, SampleRun::Places& places) {
      if (profile) {
        profile.Get(thread, channel, run, places);
      } else {
        for (int i = 0; i < run.count; ++i) places.x[i] = run.first + i, places.y[i] = row;
      }
      Centre(lens, run.count, places);
    };
    start(1, run.places);
    run.hasOwnRedAndBlue = hasShifts || profile.IsApart();
    if (lens.isFisheye) {
      UnbendFisheye(lens, run.count, run.places);
      // The run is already marked as having places for red and blue, so they have to be filled;
      // here they equal green's.
      if (run.hasOwnRedAndBlue) run.red = run.blue = run.places;
      return;
    }
    if (run.hasOwnRedAndBlue) start(0, run.red), start(2, run.blue);
    if (lens.radii.empty()) {
      Straighten(lens, 1, run.count, run.places);
      if (run.hasOwnRedAndBlue) Straighten(lens, redFactor, run.count, run.red);
      if (run.hasOwnRedAndBlue) Straighten(lens, blueFactor, run.count, run.blue);
      return;
    }
    // At first `most` holds 1 and `green` takes the radii used for green. These then limit red and
    // blue, which write theirs to `most`; writing them to `green` would spoil the limit for blue.
    double most[SampleRun::kMost], green[SampleRun::kMost];
    std::fill_n(most, run.count, 1);
    Unbend(lens, 1, run.count, most, green, run.places);
    if (run.hasOwnRedAndBlue) Unbend(lens, redFactor, run.count, green, most, run.red);
    if (run.hasOwnRedAndBlue) Unbend(lens, blueFactor, run.count, green, most, run.blue);
  };

  Progress progress = params;
  return ForRows(
      params, output,
      [&](int row, int thread) {
        if (profile) profile.Map(row, thread);
        auto find = [&](SampleRun& run) {
          locate(row, thread, run);
          // Judges the places just found, so it has to follow locate.
          sampler.MarkOutside(run, row, params.m_bKeepEdges ? kOwnPlace : kFillOutside);
        };
        sampler.FillRow(output, row, find, [&](const SampleRun& run) { fringes.Reduce(run, output, row); });
      },
      [&](int, int finished) { return progress.Report(finished, source.GetHeight()); });
}
