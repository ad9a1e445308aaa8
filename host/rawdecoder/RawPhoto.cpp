#include "host/rawdecoder/RawPhoto.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <numeric>
#include <string_view>

#include "develop/detail/CFAPattern.h"
#include "host/decoder/Failure.h"
#include "platform/GlobalMemory.h"
#include "platform/threads/ThreadPool.h"

namespace {

constexpr int kFullLevel = 65535;
constexpr DWORD kCompressionWide = 1001;
constexpr uint64_t kMostPixels = 1 << 29;

// The colours of the host's pattern of 6 x 6, from its lowest row on.
constexpr int kPeriod = 6;
constexpr std::string_view kSixBySix = "110112112110201021112110110112021201";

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

int OnProgress(void* context, LibRaw_progress, int done, int total) {
  auto& params = *static_cast<const IDP_DecodeParamsS*>(context);
  return params.progress && !params.progress(params.progressContext, done, std::max(total, 1));
}

// Throws what went wrong while a file was read.
void Check(int result) {
  if (result == LIBRAW_SUCCESS) return;
  if (result == LIBRAW_CANCELLED_BY_CALLBACK) throw CFailure{CFailure::Cancelled};
  if (result == LIBRAW_UNSUFFICIENT_MEMORY || result == LIBRAW_TOO_BIG) throw CFailure{CFailure::TooLarge};
  if (result == LIBRAW_FILE_UNSUPPORTED || result == LIBRAW_NOT_IMPLEMENTED)
    throw CFailure{CFailure::ForeignFile};
  throw CFailure{CFailure::DamagedFile};
}

dng_matrix ToMatrix(const float (&rows)[4][3]) {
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

}  // namespace

// What black and white are for each cell of the sensor. Cameras tell it for all cells, for each colour, and
// for the cells of a pattern; what they tell adds up.
class CRawPhoto::Levels {
 public:
  struct Cell {
    uint16_t Scale(int sample) const {
      // Exact, and several times as fast as whole numbers.
      return static_cast<uint16_t>(std::clamp<double>(kFullLevel * (sample - black) / range, 0, kFullLevel));
    }

    int word;  // of the pixel, for the colour
    double black, range;
  };

  explicit Levels(const CRawPhoto& photo)
      : m_color(photo.Data().color), m_rows(m_color.cblack[4]), m_columns(m_color.cblack[5]) {
    if (uint64_t{m_rows} * m_columns + 6 > std::size(m_color.cblack)) m_rows = m_columns = 0;
    if (!photo.IsMosaic()) return;
    const bool isSix = photo.Data().idata.filters == kCFA6x6;
    m_cellRows.resize(std::lcm(isSix ? 6 : 8, std::max(m_rows, 1u)));
    const unsigned period = std::lcm(isSix ? 6 : 2, std::max(m_columns, 1u));
    for (unsigned row = 0; row < m_cellRows.size(); ++row) {
      for (unsigned column = 0; column < period; ++column) {
        const int plane = photo.m_library->COLOR(static_cast<int>(row), static_cast<int>(column));
        m_cellRows[row].push_back(MakeCell(row, column, plane));
      }
    }
  }

  Cell MakeCell(unsigned row, unsigned column, int plane) const {
    double black = double{1} * m_color.black + m_color.cblack[plane];
    if (m_rows && m_columns) black += m_color.cblack[6 + row % m_rows * m_columns + column % m_columns];
    return {.word = plane == 3 ? 1 : plane, .black = black, .range = std::max(m_color.maximum - black, 1.)};
  }
  // Those of a row of the mosaic, which repeat.
  std::span<const Cell> GetRow(int row) const { return m_cellRows[row % m_cellRows.size()]; }

 private:
  const libraw_colordata_t& m_color;
  unsigned m_rows, m_columns;
  std::vector<std::vector<Cell>> m_cellRows;
};

CRawPhoto::CRawPhoto(std::span<const BYTE> file) : m_library(std::make_unique<LibRaw>()) {
  // It only reads them.
  Check(m_library->open_buffer(const_cast<BYTE*>(file.data()), file.size()));
  const libraw_image_sizes_t& sizes = Data().sizes;
  m_width = sizes.width, m_height = sizes.height;
  if (Data().idata.colors == 4 || Data().idata.is_foveon || m_width < 8 || m_height < 8)
    throw CFailure{CFailure::ForeignFile};
  m_rotation = sizes.flip == 6 ? 90 : sizes.flip == 3 ? 180 : sizes.flip == 5 ? 270 : 0;
  if (Data().idata.filters == kCFA6x6) AlignSixBySix();
  constexpr BYTE kCr2Mark[] = {'C', 'R', 2};
  const bool isCr2 = file.size() > 11 && std::equal(kCr2Mark, kCr2Mark + 3, file.begin() + 8);
  m_formatId = isCr2 ? FormatId("CR2\0") : FormatId("RAW ");
}

// The second green counts as the first.
int CRawPhoto::GetColor(int row, int column) const {
  const int color = m_library->COLOR(row + m_top, column + m_left);
  return color == 3 ? 1 : color;
}

// Rows are stored from the lowest on.
uint32_t CRawPhoto::GetPatternCode() const {
  if (!IsMosaic()) return 0;
  if (Data().idata.filters == kCFA6x6) return kCFA6x6;
  uint32_t code = 0;
  for (int row = 7; row >= 0; --row)
    for (int column : {1, 0}) code = code << 2 | static_cast<uint32_t>(GetColor(m_height - 1 - row, column));
  return code;
}

// The host's pattern begins in the lower left corner: what doesn't belong to a whole one is left out.
void CRawPhoto::AlignSixBySix() {
  const int width = m_width, height = m_height;
  for (int below = 0; below < kPeriod; ++below) {
    for (m_left = 0; m_left < kPeriod; ++m_left) {
      auto fits = [&](int i) {
        return GetColor(height - 1 - below - i / kPeriod, i % kPeriod) == kSixBySix[i] - '0';
      };
      int i = 0;
      while (i < kPeriod * kPeriod && fits(i)) ++i;
      if (i < kPeriod * kPeriod) continue;
      m_width = (width - m_left) / kPeriod * kPeriod;
      m_height = (height - below) / kPeriod * kPeriod;
      m_top = height - below - m_height;
      return;
    }
  }
  throw CFailure{CFailure::ForeignFile};
}

void CRawPhoto::Unpack() {
  if (m_isUnpacked) return;
  Check(m_library->unpack());
  const auto& raw = Data().rawdata;
  // Numbers with a fraction, and sensors that lie askew, are nothing that the host can develop.
  if ((!raw.raw_image && !raw.color3_image && !raw.color4_image) || raw.ioparams.fuji_width)
    throw CFailure{CFailure::ForeignFile};
  m_isUnpacked = true;
  ReadColors();
}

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

void CRawPhoto::WriteMosaicRow(const Levels& levels, int row, uint16_t* pixels) const {
  const uint16_t* samples = GetSamples(row);
  const auto cells = levels.GetRow(row + m_top);
  size_t next = m_left % cells.size();
  for (int x = 0; x < m_width; ++x, pixels += 4) {
    const Levels::Cell& cell = cells[next];
    const uint64_t pixel = uint64_t{cell.Scale(samples[x])} << 16 * cell.word;  // one store for all words
    std::memcpy(pixels, &pixel, sizeof pixel);
    if (++next == cells.size()) next = 0;
  }
}

// Both greens share the word.
void CRawPhoto::WriteHalfRow(const Levels& levels, int row, uint16_t* pixels) const {
  const std::span<const Levels::Cell> cells[] = {levels.GetRow(2 * row), levels.GetRow(2 * row + 1)};
  const uint16_t* samples[] = {GetSamples(2 * row), GetSamples(2 * row + 1)};
  size_t next = 0;
  for (int x = 0; x + 1 < m_width; x += 2, pixels += 4) {
    int sums[3] = {};
    for (int i = 0; i < 4; ++i) {
      const Levels::Cell& cell = cells[i / 2][next + i % 2];
      sums[cell.word] += cell.Scale(samples[i / 2][x + i % 2]);
    }
    pixels[0] = static_cast<uint16_t>(sums[0]), pixels[2] = static_cast<uint16_t>(sums[2]);
    pixels[1] = static_cast<uint16_t>((sums[1] + 1) / 2), pixels[3] = 0;
    if ((next += 2) == cells[0].size()) next = 0;
  }
}

void CRawPhoto::WritePlainRow(const Levels& levels, int row, uint16_t* pixels) const {
  const auto& raw = Data().rawdata;
  const int planes = raw.color4_image ? 4 : raw.color3_image ? 3 : 1, all = row + Data().sizes.top_margin;
  const auto* first = raw.color4_image   ? &raw.color4_image[0][0]
                      : raw.color3_image ? &raw.color3_image[0][0]
                                         : raw.raw_image;
  const auto* samples = reinterpret_cast<const uint16_t*>(reinterpret_cast<const uint8_t*>(first) +
                                                          size_t{Data().sizes.raw_pitch} * all) +
                        size_t{Data().sizes.left_margin} * planes;
  for (int x = 0; x < m_width; ++x, pixels += 4, samples += planes)
    for (int i = 0; i < 4; ++i)
      pixels[i] = i < std::min(planes, 3) ? levels.MakeCell(row, x, i).Scale(samples[i]) : 0;
}

const uint16_t* CRawPhoto::GetSamples(int row) const {
  const libraw_image_sizes_t& sizes = Data().sizes;
  return Data().rawdata.raw_image + size_t{sizes.raw_pitch} / 2 * (row + m_top + sizes.top_margin) + m_left +
         sizes.left_margin;
}

void CRawPhoto::Decode(const IDP_DecodeParamsS& params, IDP_DecodeResultS& result) {
  m_library->set_progress_handler(OnProgress, const_cast<IDP_DecodeParamsS*>(&params));
  struct Forget {
    LibRaw& library;
    ~Forget() { library.set_progress_handler(nullptr, nullptr); }
  } forget{*m_library};
  Unpack();

  const uint32_t code = GetPatternCode();
  const bool isHalf = IsTwoByTwo(code) && params.width && params.height && params.width <= GetWidth() / 2 &&
                      params.height <= GetHeight() / 2;
  const int width = isHalf ? m_width / 2 : m_width, height = isHalf ? m_height / 2 : m_height;
  const uint64_t size = uint64_t{8} * width * height;
  if (size / 8 > kMostPixels) throw CFailure{CFailure::TooLarge};
  struct Free {
    void operator()(void* block) const { GlobalFree(block); }
  };
  std::unique_ptr<void, Free> block(GlobalAlloc(GMEM_FIXED, sizeof(BITMAPINFOHEADER) + size));
  if (!block) throw CFailure{CFailure::TooLarge};
  auto* header = static_cast<BITMAPINFOHEADER*>(block.get());
  *header = {.biSize = sizeof *header,
             .biWidth = width,
             .biHeight = height,
             .biPlanes = 1,
             .biBitCount = 64,
             .biCompression = kCompressionWide,
             .biSizeImage = static_cast<DWORD>(size)};

  const Levels levels(*this);
  auto writeRow = [&](int y) {
    auto* row = reinterpret_cast<uint16_t*>(header + 1) + size_t{4} * width * (height - 1 - y);
    if (isHalf)
      WriteHalfRow(levels, y, row);
    else if (code)
      WriteMosaicRow(levels, y, row);
    else
      WritePlainRow(levels, y, row);
  };
  std::atomic<int> next = 0;
  std::atomic<bool> isStopped = false;
  platform::ShareWork(platform::GetMaxWorkers(), [&](int thread) {
    constexpr int kBand = 64;
    for (int first; !isStopped && (first = next.fetch_add(kBand)) < height;) {
      for (int y = first; y < std::min(first + kBand, height); ++y) writeRow(y);
      if (thread == 0 &&
          OnProgress(const_cast<IDP_DecodeParamsS*>(&params), LIBRAW_PROGRESS_LOAD_RAW, first, height))
        isStopped = true;
    }
  });
  if (isStopped) throw CFailure{CFailure::Cancelled};
  result.dib = block.release();

  constexpr uint64_t kHasRawInfo = 0x01;
  result.flags |= kHasRawInfo;
  m_info.parts = 0x01 | 0x02 | 0x04 | 0x10 | 0x40 | 0x80;
  m_info.rawText = m_curves.c_str();
  m_info.sensor = {.scaleFactor = 1,
                   .blackLevel = 0,
                   .colorPlanes = Data().idata.colors == 1 ? 1 : 3,
                   .whiteLevel = kFullLevel,
                   .patternCode = isHalf ? 0 : code,
                   .decimation = 1,
                   .columnDecimation = 1,
                   .halfSizeLevel = isHalf ? 1 : 0};
  m_info.rotation = m_rotation;
  m_info.renderParams = &m_renderParams;
  result.raw = &m_info;
}
