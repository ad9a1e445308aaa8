/*
 * Makes 8-bit images with a palette, or 16-bit ones, from other images. ReduceColorsDIB checks the
 * request, creates the target and leaves the mapping to a quantizer or a reducer, both of which
 * get the source as 24-bit rows from top index to bottom. ReduceColorsForScreen only reads the
 * depth of the screen and chooses the arguments.
 */
#include "imaging/conversion/ReduceColors.h"

#include "imaging/conversion/ColorQuantizer.h"
#include "imaging/conversion/ColorReducer.h"
#include "imaging/conversion/ExpandRow.h"
#include "imaging/core/DIBFactory.h"
#include "platform/gdi/DeviceContexts.h"

namespace {

// Both write the palette that they map to and answer how many colours it has.
int MapWithQuantizer(const CDIBHandle& source, const CDIBHandle& target, int colors, const RGBQUAD* palette) {
  CRowExpander rows(*source);
  CColorQuantizer quantizer(colors, true, source->GetWidth());
  if (palette) {
    quantizer.SetPalette(palette);
  } else {
    // Without a given palette the image is read twice: the histogram needs every row before the
    // palette can be built, and mapping needs the palette.
    for (int y = 0; y < source->GetHeight(); ++y) quantizer.AddRowToHistogram(rows.Read(y));
    quantizer.BuildPalette();
  }
  for (int y = 0; y < source->GetHeight(); ++y) quantizer.MapRow(rows.Read(y), target->GetRow(y));
  return quantizer.GetPalette(target->GetPalette());
}

int MapWithReducer(const CDIBHandle& source, const CDIBHandle& target, int colors, int method) {
  CRowExpander rows(*source);
  CColorReducer reducer(colors, method, source->GetWidth(), 24);
  for (int y = 0; y < source->GetHeight(); ++y) reducer.MapRow(rows.Read(y), target->GetRow(y), y);
  // A target without a palette answers 0, which the 16-bit caller ignores.
  return target->GetPalette() ? reducer.GetPalette(target->GetPalette()) : 0;
}

}  // namespace

CDIBHandle ReduceColorsDIB(const CDIBHandle& source, int method, int bits, int colors,
                           const RGBQUAD* palette) {
  if (!source || source->GetPixelFormat() == kFormatNone || (palette && method != kColorsDiffused)) return {};
  // 16 bits pass only with 0 colours, 8 bits only with 2 to 256, and other depths never.
  if (bits == 16 ? colors != 0 : bits != 8 || colors < 2 || colors > 256) return {};
  CDIBHandle target = NewDIB({.width = source->GetWidth(), .height = source->GetHeight(), .bits = bits});
  if (!target) return {};

  if (bits == 16) {
    MapWithReducer(source, target, 65536, method == kColorsPattern ? kReduceOrderedTo555 : kReducePlain);
    return target;
  }
  target->GetInfoHeader()->biClrUsed = target->GetInfoHeader()->biClrImportant = colors;
  if (method == kColorsFitted || palette) {
    MapWithQuantizer(source, target, colors, palette);
    return target;
  }
  // These two values go to the reducer unchanged, so its numbering has to agree with theirs. Other
  // methods that get here map plainly.
  bool dithers = method == kColorsPattern || method == kColorsDiffused;
  // An answer of 0 colours discards the target.
  return MapWithReducer(source, target, colors, dithers ? method : kReducePlain) > 0 ? target : CDIBHandle();
}

CDIBHandle ReduceColorsForScreen(const CDIBHandle& source, bool useReducer) {
  if (!source) return {};
  HDC screen = GetDC(nullptr);
  int depth = GetDeviceCaps(screen, BITSPIXEL);
  ReleaseDC(nullptr, screen);
  // Deeper images are reduced on an 8-bit screen in either case, those of 8 bits or fewer only
  // with the reducer. If a reduction fails, the result is empty and not the source.
  if (depth == 8 && source->GetBitCount() > 8)
    return ReduceColorsDIB(source, useReducer ? kColorsDiffused : kColorsFitted, 8, 236);
  if (depth == 8 && useReducer) return ReduceColorsDIB(source, kColorsDiffused, 8, 240);
  if (depth == 16 && source->GetBitCount() > 16) return ReduceColorsDIB(source, kColorsPattern, 16, 0);
  return source;
}
