/*
 * Paints the picture as crossing ribbons, with the background in the holes between them. Render
 * works out ribbon and gap sizes, then makes tables for the columns, the rows and the shades,
 * which the row loop only reads. For each pixel the two Strand entries decide which ribbon is on
 * top and how far away the next one is that covers it. That distance picks the shade to darken the
 * source pixel with.
 */
#include "filters/artistic/Weave.h"

#include <cmath>

#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SaturateToInt.h"

namespace {

struct Ribbons {
  int64_t width, gap;
};

Ribbons FindRibbons(const CDIB& source, const CWeaveParams& params) {
  double shorter = std::min(source.GetWidth(), source.GetHeight());
  int64_t width = std::max(1, SaturateToInt(shorter * (params.m_nRibbonWidth * 0.001)));
  // The gap is given in thousandths of four ribbon widths: with ribbons of 50 pixels, 250 makes a
  // gap of 50.
  int64_t gap = SaturateToInt(params.m_nGapWidth * (static_cast<double>(width) * 4) * 0.001);
  // Gaps are even and at least 2: 7 becomes 8.
  return {width, std::max<int64_t>(2, gap + (gap % 2 == 1))};
}

// A column among the upright ribbons, or a row among the others.
struct Strand {
  int number;  // of the ribbon that it belongs to, or that lies before its gap
  bool isRibbon;
  // The way to the next ribbon that lies on top of one which crosses them all here: even ones do so, or odd
  // ones.
  int64_t toTop[2];
};

std::vector<Strand> FindStrands(int length, const Ribbons& ribbons) {
  const int64_t step = ribbons.width + ribbons.gap;
  std::vector<Strand> strands(length);
  for (int at = 0; at < length; ++at) {
    Strand& strand = strands[at];
    strand.number = static_cast<int>(at / step);
    strand.isRibbon = at % step < ribbons.width;
    for (int odd : {0, 1}) {
      // The last ribbon of this parity that begins at or before this place; -1 when there is none
      // yet, as for odd ones at ribbon 0.
      int last = strand.number % 2 == odd ? strand.number : strand.number - 1;
      // Measured from the end of the last such ribbon and to the start of the next. With ribbons
      // of 10 and gaps of 2, place 15 is 5 behind the end of ribbon 0 and 9 before ribbon 2, so
      // toTop[0] is 5.
      int64_t sinceLast = at - last * step - ribbons.width, toNext = (last + 2) * step - at;
      strand.toTop[odd] = last < 0 ? toNext : std::min(std::abs(sinceLast), std::abs(toNext));
    }
  }
  return strands;
}

// Ribbons get darker where they go under another one.
std::vector<int> MakeShades(int64_t reach, int longest) {
  // A ribbon of 1 pixel has a reach of 0; the table is empty then, and nothing is divided by it.
  std::vector<int> shades(std::min<int64_t>(reach, longest));
  for (size_t i = 0; i < shades.size(); ++i) {
    double way = static_cast<double>(i) / static_cast<double>(reach);
    // The exponent comes to 4 * way, so the shade is -204 beside the covering ribbon, -18 at half
    // the reach and close to 0 at its end.
    shades[i] = static_cast<int>(std::pow(0.3, ((1 - way) - 1) * -4) * 0.8 * -255);
  }
  return shades;
}

}  // namespace

bool CWeave::Render(const CDIB& source, const CDIB& output, const CWeaveParams& params) {
  const int width = source.GetWidth(), height = source.GetHeight();
  const Ribbons ribbons = FindRibbons(source, params);
  const std::vector<Strand> columns = FindStrands(width, ribbons), rows = FindStrands(height, ribbons);
  const std::vector<int> shades = MakeShades(ribbons.width / 2, std::max(width, height));
  const Bgr24 background = {GetBValue(params.m_clrBackground), GetGValue(params.m_clrBackground),
                            GetRValue(params.m_clrBackground)};
  return ForRows(params, output, [&](int y) {
    const Bgr24* from = PixelRow<Bgr24>(source, y);
    Bgr24* to = PixelRow<Bgr24>(output, y);
    const Strand& row = rows[y];
    for (int x = 0; x < width; ++x) {
      const Strand& column = columns[x];
      // Where two ribbons cross, the row's is on top if the sum of their numbers is odd, which
      // makes the pattern alternate in both directions.
      bool isRowOnTop = row.isRibbon && (!column.isRibbon || (row.number + column.number) % 2 != 0);
      if (!isRowOnTop && !column.isRibbon) {
        to[x] = background;
        continue;
      }
      // A row's ribbon is covered by columns of its own parity, a column's by rows of the other
      // one. This has to match the rule for isRowOnTop, or shadows would fall beside the wrong
      // crossings.
      int64_t toTop = isRowOnTop ? column.toTop[row.number % 2] : row.toTop[(column.number + 1) % 2];
      int shade = toTop < static_cast<int64_t>(shades.size()) ? shades[toTop] : 0;
      // Shades are 0 or below, so only the lower bound needs a check.
      auto darken = [=](uint8_t value) { return static_cast<uint8_t>(std::max(value + shade, 0)); };
      to[x] = {darken(from[x].blue), darken(from[x].green), darken(from[x].red)};
    }
  });
}
