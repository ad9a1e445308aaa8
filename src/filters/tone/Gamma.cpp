/*
 * Corrects a picture through one CGammaTable, which is filled before the rows run in parallel.
 * With up to 8 bits only the colour table is corrected and the rows are copied; pixels of 16 and
 * 24 bits go through the table themselves. The colours to correct come from the parameters, not
 * from the source.
 */
#include "filters/tone/Gamma.h"

#include <algorithm>
#include <cstring>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GammaTable.h"
#include "imaging/core/ParallelRows.h"

// Sizes are compared first, so memcmp stays within both tables; empty ones skip it, as their
// data() may be null.
bool GammaFields::operator==(const GammaFields& other) const {
  return m_dGamma == other.m_dGamma && m_vecPalette.size() == other.m_vecPalette.size() &&
         (m_vecPalette.empty() || std::memcmp(m_vecPalette.data(), other.m_vecPalette.data(),
                                              sizeof(RGBQUAD) * m_vecPalette.size()) == 0);
}

CDIBHandle CGamma::ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) {
  // As greys of 8 bits it would need colours that nobody can know beforehand.
  return source->GetPixelFormat() == kFormatGrey16 ? ConvertDIBToFormat(source, kFormat24)
                                                   : TFilter::ConvertToSupportedFormat(source, params);
}

CDIBHandle CGamma::Process(const CDIBHandle& source, const CFilterParams* filterParams) {
  const CGammaParams& params = Own(filterParams);
  // Written as a negation, so that a gamma that is no number fails too.
  if (!(params.m_dGamma >= 0)) return {};
  CGammaTable table;
  table.SetGamma(params.m_dGamma);

  DIBShape shape = source->GetShape();
  std::vector<RGBQUAD> colors = params.m_vecPalette;
  if (shape.bits <= 8) {
    if (colors.empty()) return {};
    // Must come before data() is taken for the shape, since resizing can move the entries. Missing
    // colours are filled with zeros, surplus ones dropped.
    colors.resize(source->GetNumColors());
    table.ApplyToPalette(colors.data(), static_cast<int>(colors.size()));
    shape.palette = colors.data();
  } else if (source->GetPixelFormat() != kFormat555 && source->GetPixelFormat() != kFormat24) {
    return {};
  }
  // Pictures with a table get a new image even when in place is asked for, because their result
  // lies in the new palette.
  CDIBHandle output = params.m_bInPlace && shape.bits > 8 ? source : NewDIB(shape);
  if (!output) return {};
  bool done = ParallelRows(LoopOver(*output), [&](int y, int) {
    const uint8_t* from = source->GetRow(y);
    uint8_t* to = output->GetRow(y);
    switch (shape.bits) {
      case 16:
        table.ApplyToRow555(reinterpret_cast<const WORD*>(from), reinterpret_cast<WORD*>(to), shape.width);
        break;
      case 24: table.ApplyToRow24(from, to, shape.width); break;
      default: std::memcpy(to, from, (size_t{1} * shape.width * shape.bits + 7) / 8);
    }
  });
  return done ? output : CDIBHandle();
}
