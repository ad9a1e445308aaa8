/*
 * Carries each line of a page from the source's format and size into the section that is
 * displayed. The constructor and Begin settle the scaling, the colours and the gamma; after that
 * Take, for lines in order, or TakeSingle, for rows that tell their place, brings a line to its
 * new length and hands it to Finish, which corrects, reduces and stores it. With fitted colours,
 * Finish also keeps a 24-bit copy in m_mapping while the image shows a preliminary version. Once
 * all lines are in, BeginMapping has to run once before MapNextRow replaces that version row by
 * row.
 */
#include "images/PageLines.h"

#include <algorithm>
#include <cstring>

#include "images/PageImages.h"
#include "imaging/conversion/ExpandRow.h"
#include "imaging/conversion/LogicalPalette.h"
#include "imaging/conversion/ReduceColors.h"
#include "imaging/core/RowOps.h"
#include "imaging/drawing/DIBSections.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/text/Numbers.h"

namespace {

constexpr int kFailed = -1, kNoSuchMethod = -3;

// The palette formats are reached by counting: 1 bit gives kFormatPalette1 itself, 8 bits the
// value 7 above it. The enumeration has to keep these distances.
DIBPixelFormat FormatOf(int bits) {
  return bits == 24   ? kFormat24
         : bits == 16 ? kFormat555
                      : static_cast<DIBPixelFormat>(kFormatPalette1 - 1 + bits);
}

// Changes the colours wherever the image has them: in the section that contexts draw, and behind its header.
void SetColors(const CDIB& image, const RGBQUAD* colors, int count) {
  // GDI changes a section's colour table only through a context that has the section selected. The
  // previous bitmap goes back in before the context is deleted.
  HDC context = CreateCompatibleDC(nullptr);
  HGDIOBJ previous = SelectObject(context, image.GetBitmapHandle());
  SetDIBColorTable(context, 0, static_cast<UINT>(count), colors);
  SelectObject(context, previous);
  DeleteDC(context);
  std::copy_n(colors, count, image.GetPalette());
  image.GetInfoHeader()->biClrUsed = image.GetInfoHeader()->biClrImportant = static_cast<DWORD>(count);
}

// Each pixel gets the new colour that is closest to the one that it shows.
void ShowInColors(const CDIB& image, const RGBQUAD* colors, int count) {
  // This points into the image's own palette, so the pixels have to be translated before SetColors
  // overwrites it.
  const RGBQUAD* shown = image.GetPalette();
  uint8_t closest[256] = {};
  for (int i = 0; i < image.GetNumColors(); ++i) {
    auto distance = [&](const RGBQUAD& color) {
      int red = color.rgbRed - shown[i].rgbRed, green = color.rgbGreen - shown[i].rgbGreen,
          blue = color.rgbBlue - shown[i].rgbBlue;
      return red * red + green * green + blue * blue;
    };
    auto isCloser = [&](const RGBQUAD& a, const RGBQUAD& b) { return distance(a) < distance(b); };
    // Distances are squared sums over the three channels: from (10,10,10) it is 300 to black and
    // 180075 to white, so black's index is taken. Of equally close colours the first wins.
    closest[i] = static_cast<uint8_t>(std::min_element(colors, colors + count, isCloser) - colors);
  }
  for (int y = 0; y < image.GetHeight(); ++y) {
    uint8_t* row = image.GetRow(y);
    std::transform(row, row + image.GetWidth(), row, [&](uint8_t index) { return closest[index]; });
  }
}

}  // namespace

// From here on m_source means length and number of lines, so both are swapped for columns. m_bits
// stops at 24 because ToKnownBits drops the fourth byte of 32-bit pixels.
CPageLines::CPageLines(const Plan& plan)
    : m_placement(plan.source.flags, plan.size, plan.request.topDown),
      m_source{plan.source.width, plan.source.height},
      m_sourceBits(plan.source.bits),
      m_bits(std::min(plan.source.bits, 24)) {
  if (m_placement.IsColumns()) std::swap(m_source.cx, m_source.cy);
  if (m_bits > 8) return;
  const int all = 1 << m_bits;
  // A source that tells no colour count is taken to use the full table: 16 colours for 4 bits.
  m_colorCount = plan.source.colorCount < 1 ? all : std::min(plan.source.colorCount, all);
  std::copy_n(plan.source.colors, m_colorCount, m_colors);
}

int CPageLines::Begin(const Plan& plan, DecodedPage& page) {
  // Up to this length, four bytes per pixel still fit into an int.
  if (m_source.cx > INT32_MAX / 4) return kFailed;  // no image has such lines
  const IImageDecodeRequest& request = plan.request;
  const SIZE lines = {m_placement.GetLineLength(), m_placement.GetLineCount()};
  const bool isGrey = plan.isGrey && m_bits <= 8;
  if (m_source != lines) {
    m_scaling = request.fastScaling && m_bits > 8 ? kPick : kAverage;
    // The scaler has to get the source's bits and colours, so it is set up before the grey ramp
    // and the new m_bits replace them.
    if (m_scaling == kAverage &&
        !m_scaler.Init(m_source, lines, m_bits, isGrey, m_colors, plan.sharpen, m_placement.IsFromEnd()))
      return kFailed;
    if (isGrey) {
      m_colorCount = 256;
      for (int i = 0; i < 256; ++i) m_colors[i] = {uint8_t(i), uint8_t(i), uint8_t(i), 0};
    }
    // Any scaled line has 24 bits, or 8 when it is grey, even if the source had 1 or 16.
    m_bits = isGrey ? 8 : 24;
  }
  // Sized for 24 bits, the most that a line has after scaling. m_plain is filled before scaling
  // and needs the source's length.
  for (std::vector<uint8_t>* line : {&m_scaled, &m_corrected, &m_expanded, &m_reduced})
    line->resize(static_cast<size_t>(RowBytes(lines.cx, 24)));
  if (m_sourceBits == 32) m_plain.resize(size_t{3} * m_source.cx);

  int targetBits = m_bits;
  // PlanColors compares with the bits of a scaled line, so it can't run before the scaling is
  // settled.
  if (int code = PlanColors(plan)) return code;
  if (m_reducer) targetBits = request.bitCount;
  RGBQUAD colors[256] = {};
  int colorCount = m_reducer ? m_reducer->GetPalette(colors) : m_colorCount;
  if (!m_reducer) std::copy_n(m_colors, 256, colors);
  if (targetBits > 8) colorCount = 0;
  // Images with a palette get the gamma here, in their colours alone. Above 8 bits the colour
  // count is 0 and Finish corrects the pixels instead.
  if (request.gamma > 0 && request.gamma != 1) {
    m_gamma.emplace().SetGamma(request.gamma);
    m_gamma->ApplyToPalette(colors, colorCount);
  }

  const SIZE size = m_placement.GetSize();
  SectionInfo info = {{.biSize = sizeof(BITMAPINFOHEADER),
                       .biWidth = size.cx,
                       .biHeight = request.topDown ? -size.cy : size.cy,
                       .biPlanes = 1,
                       .biBitCount = static_cast<WORD>(targetBits),
                       .biXPelsPerMeter = 2835,
                       .biYPelsPerMeter = 2835,
                       .biClrUsed = static_cast<DWORD>(colorCount),
                       .biClrImportant = static_cast<DWORD>(colorCount)}};
  std::copy_n(colors, colorCount, info.colors);
  m_image = TakeSection(CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, nullptr, nullptr, 0));
  if (!m_image) return kFailed;
  page.displayImage = m_image;
  page.isTopDown = request.topDown;
  if (colorCount) page.palette.reset(CreateLogicalPalette(colors, colorCount, 1));
  return 0;
}

// Chooses how the colours become fewer, if they have to.
int CPageLines::PlanColors(const Plan& plan) {
  const IImageDecodeRequest& request = plan.request;
  const int length = m_placement.GetLineLength();
  const bool isForced = request.forcePalette && request.bitCount == 8;
  int method = request.colorMethod;
  // A forced palette leaves no room for colours fitted to the page, so the errors are spread
  // instead.
  if (isForced && method == kColorsFitted) method = kColorsDiffused;
  // An image that already has few enough bits stays as it is: a 4-bit page is not reduced for a
  // request of 8, unless the palette is forced.
  if (request.bitCount >= m_bits && !isForced) return 0;
  if (request.bitCount == 16) {
    if (method != kColorsNearest && method != kColorsPattern) return kNoSuchMethod;
    // Only 24-bit lines get here, since 16 is below m_bits and m_bits is at most 24.
    m_reducer.emplace(65536, method == kColorsNearest ? kReducePlain : kReduceOrderedTo555, length, 24);
    return 0;
  }
  if (request.bitCount != 8) return kFailed;
  if (method < kColorsNearest || method > kColorsFitted) return kNoSuchMethod;
  if (method == kColorsFitted) {
    m_mapping = CPaletteMapping::Make(m_placement.GetSize());
    if (!m_mapping) return kFailed;
  }
  // Errors can't be passed on between rows that come in any order.
  int shown = std::min<int>(method, m_placement.IsSingleRows() ? kReduceOrdered : kReduceDiffused);
  // For fitted colours this reducer makes the preliminary version that shows until the second
  // pass. The limit above compares values of two enumerations, which have to keep the same order.
  m_reducer.emplace(240, shown, length, m_bits, m_colors, m_colorCount);
  return 0;
}

// The line in 24 bits where nothing behind it knows 32.
const uint8_t* CPageLines::ToKnownBits(const uint8_t* line) {
  // The converted line lies in a buffer that the next call overwrites.
  if (m_sourceBits != 32) return line;
  ConvertRow32To24(line, m_plain.data(), m_source.cx);
  return m_plain.data();
}

// The line by itself, as short as it has to be.
const uint8_t* CPageLines::Narrow(const uint8_t* line) {
  uint8_t* scaled = m_scaled.data();
  const int length = m_placement.GetLineLength();
  switch (m_scaling) {
    case kKeep: return line;
    // Only TakeSingle gets here; Take averages through ProcessRow, which also joins neighbouring
    // lines.
    case kAverage: m_scaler.ShrinkRow(line, scaled); break;
    case kPick:
      if (m_sourceBits == 16)
        ScaleRow555To24Nearest(line, m_source.cx, scaled, length);
      else
        ScaleRowNearest(line, m_source.cx, scaled, length, 24);
  }
  return scaled;
}

void CPageLines::Take(const uint8_t* line, bool isLast) {
  const int count = m_placement.GetLineCount();
  int arrived = m_linesArrived++, wanted = m_linesDone;
  // The scaler can be done before the last line comes.
  if (wanted == count) return;
  // Lines that come from the end are counted back to their true places: of 100 source lines for
  // 50, the first is 99 and the line wanted is 49.
  if (m_placement.IsFromEnd()) arrived = m_source.cy - 1 - arrived, wanted = count - 1 - wanted;
  // Picks evenly spread lines: for 10 reduced to 4 these are 0, 3, 5 and 8. Checking first spares
  // the others their conversion.
  if (m_scaling == kPick && arrived != MulDiv(wanted, m_source.cy, count)) return;
  line = ToKnownBits(line);
  if (m_scaling != kAverage) return Finish(Narrow(line), m_linesDone++);
  // One source line can contribute to two lines of the picture, so the scaler may want it again.
  // The last one is repeated until the picture is full.
  do {
    if (m_scaler.ProcessRow(line, m_scaled.data())) Finish(m_scaled.data(), m_linesDone++);
  } while (m_scaler.WantsRowAgain() || (isLast && m_linesDone < count));
}

int CPageLines::TakeSingle(const uint8_t* line, int sourceRow) {
  const int at = static_cast<int>(int64_t{sourceRow} * m_placement.GetLineCount() / m_source.cy);
  Finish(Narrow(ToKnownBits(line)), at);
  return at;
}

void CPageLines::Finish(const uint8_t* line, int at) {
  const int length = m_placement.GetLineLength();
  if (m_gamma && m_image->GetBitCount() > 8) {
    uint8_t* corrected = m_corrected.data();
    // The line may still be the decoder's own memory or a row of the stored image, so the
    // correction works on a copy.
    std::memcpy(corrected, line, static_cast<size_t>(length) * m_bits / 8);
    auto* words = reinterpret_cast<WORD*>(corrected);
    m_bits == 16 ? m_gamma->ApplyToRow555(words, words, length)
                 : m_gamma->ApplyToRow24InPlace(corrected, length);
    line = corrected;
  }
  // The picture for the second pass keeps the uncorrected colours; BeginMapping applies the gamma
  // to the palette found from them.
  if (m_mapping) {
    ExpandRowTo24(FormatOf(m_bits), m_colors, line, length, m_expanded.data());
    m_placement.Put(m_mapping->GetPicture(), at, m_expanded.data());
  }
  if (m_reducer) {
    m_reducer->MapRow(line, m_reduced.data(), at);
    line = m_reduced.data();
  }
  m_placement.Put(*m_image, at, line);
}

void CPageLines::BeginMapping(DecodedPage& page) {
  RGBQUAD colors[256] = {};
  int count = m_mapping->FindColors(colors);
  if (m_gamma) m_gamma->ApplyToPalette(colors, count);
  // The rows that are still to be mapped go on showing the picture.
  ShowInColors(*m_image, colors, count);
  SetColors(*m_image, colors, count);
  page.palette.reset(CreateLogicalPalette(colors, count, 1));
}

void CPageLines::MapNextRow() {
  // There is no check for the end; the caller stops when the count reaches the picture's height.
  const int y = m_rowsMapped++;
  m_mapping->MapRow(m_placement.GetRow(m_mapping->GetPicture(), y), m_placement.GetRow(*m_image, y));
}
