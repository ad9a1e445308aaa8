/*
 * Converts whole images by running a row converter over them. ConvertDIBToFormat first looks for a
 * direct step in kDirect and otherwise goes through 24 bits, leaving palettes and 5-5-5 to
 * ConvertBitsToFormat. ConvertRows makes the target and spreads the rows over threads; a stopped
 * or failed run gives an empty handle. Sources stay as they are, except that DesaturateDIB writes
 * into the image it is given.
 */
#include "imaging/conversion/ConvertDIB.h"

#include <algorithm>
#include <iterator>

#include "imaging/conversion/ConvertBits.h"
#include "imaging/core/LerpChannel.h"
#include "imaging/core/ParallelRows.h"

namespace {

// A new image of the format, each row made by `convert`. With a callback the rows come one after the other,
// unless the work is worth threads, whose first then reports its own.
CDIBHandle ConvertRows(const CDIBHandle& source, int format, RowConverter* convert, Progress progress,
                       bool parallel = false) {
  if (!source) return {};
  int width = source->GetWidth(), height = source->GetHeight();
  CDIBHandle target = NewDIB(MakeShape(format, source->GetSize()));
  if (!target) return {};
  RowLoop loop = LoopOver(*target);
  // Bytes that only change places take an eighth of the time.
  if (!source->Is16BitPerChannel() && !target->Is16BitPerChannel())
    loop.threads = ThreadsForPixels(int64_t{width} * height / 4);
  if (progress.callback) {
    if (!parallel) loop.threads = 1;
    loop.report = [=](int row, int) { return progress.Report(row, height); };
  }
  const CDIB &from = *source, &to = *target;
  bool done = ParallelRows(loop, [&, width](int y, int) { convert(from.GetRow(y), to.GetRow(y), width); });
  return done ? target : CDIBHandle();
}

// What needs no detour through 24 bits.
constexpr DIBConversion kDirect[] = {ConvertDIB24To32,     ConvertDIB24To64,     ConvertDIB24ToGrey16,
                                     ConvertDIB24ToGrey8,  ConvertDIB32To24,     ConvertDIB32To64,
                                     ConvertDIB32ToGrey8,  ConvertDIB64To24,     ConvertDIB64To32,
                                     ConvertDIB64ToGrey16, ConvertDIBGrey16To24, ConvertDIBGrey16To32,
                                     ConvertDIBGrey16To64, ConvertDIBGrey8To32};

// A pair in the table takes precedence over the way through 24 bits, which can change the result:
// 32 bits to 8-bit grey takes the blue channel and no weighted sum. The first match wins, so each
// pair should appear once.
const DIBConversion* FindDirect(int from, int to) {
  auto found = std::find_if(std::begin(kDirect), std::end(kDirect),
                            [=](const DIBConversion& c) { return c.from == from && c.to == to; });
  return found == std::end(kDirect) ? nullptr : found;
}

// Each format named here needs an entry both from and to 24 bits in kDirect, because
// ConvertDIBToFormat uses those lookups without a null check.
bool IsDeep(int format) { return format == kFormat64 || format == kFormatGrey16 || format == kFormat32; }

}  // namespace

CDIBHandle DIBConversion::operator()(const CDIBHandle& source, FilterProgressCallback callback,
                                     void* context) const {
  // The colours of an index don't count, the bytes of a pixel do.
  if (!source || source->GetBitCount() != GetFormatInfo(from).bits) return {};
  return ConvertRows(source, to, row, {callback, context}, inParallel);
}

CDIBHandle ConvertDIBToFormat(const CDIBHandle& source, int format, FilterProgressCallback callback,
                              void* context, const RGBQUAD* palette, int colorCount) try {
  if (!source) return {};
  int from = source->GetPixelFormat();
  if (from == format && (source->GetBitCount() > 8 || !palette)) return source;
  if (auto* direct = FindDirect(from, format)) return (*direct)(source, callback, context);

  Progress progress{callback, context};
  // All else goes through 24 bits, on the side that knows more than palettes.
  if (IsDeep(format)) {
    // The only deep source that gets here is 32 bits going to 16-bit grey; the other deep pairs
    // are direct. Both steps report to the callback, which therefore sees the rows counted twice.
    CDIBHandle middle = ConvertBitsToFormat(source, kFormat24, progress);
    return middle ? (*FindDirect(kFormat24, format))(middle, callback, context) : CDIBHandle();
  }
  // Deep sources drop to 24 bits first; others are passed on as they are, without a copy.
  CDIBHandle start = IsDeep(from) ? (*FindDirect(from, kFormat24))(source, callback, context) : source;
  return start ? ConvertBitsToFormat(start, format, progress, palette, colorCount) : CDIBHandle();
} catch (const std::bad_alloc&) {
  // Running out of memory for a scratch buffer ends like any other failure, with an empty handle.
  return {};
}

CDIBHandle ConvertDIBToRGBFormat(const CDIBHandle& source, FilterProgressCallback callback, void* context) {
  if (!source) return {};
  // This holds for 16-bit grey too, which thus becomes 64-bit colour.
  int format = source->Is16BitPerChannel() ? kFormat64 : kFormat24;
  return ConvertDIBToFormat(source, format, callback, context);
}

CDIBHandle ConvertDIBToAlphaFormat(const CDIBHandle& source) {
  if (!source || source->HasAlpha()) return source;
  int from = source->GetPixelFormat();
  // On equal cost the 64-bit format wins.
  bool wide = GetFormatConversionCost(from, kFormat64) <= GetFormatConversionCost(from, kFormat32);
  return ConvertDIBToFormat(source, wide ? kFormat64 : kFormat32);
}

bool ConvertDIBTo8BitPerChannel(CDIBHandle& dib, FilterProgressCallback callback, void* context) {
  if (!dib) return false;
  // Nothing to do counts as success, and the handle keeps its image.
  if (!dib->Is16BitPerChannel()) return true;
  bool isColor = dib->GetPixelFormat() == kFormat64;
  CDIBHandle result = (isColor ? ConvertDIB64To24 : ConvertDIBGrey16ToGrey8)(dib, callback, context);
  if (!result) return false;
  // The flags are copied before the handle changes, as `dib` still refers to the old image here.
  result->AddFlags(dib->GetFlags());
  dib = result;
  return true;
}

bool DesaturateDIB(const CDIBHandle& dib) {
  int bits = dib ? dib->GetBitCount() : 0;
  if (bits != 32 && bits != 64) return false;
  RowConverter* convert = bits == 32 ? Desaturate32 : Desaturate64;
  const CDIB& image = *dib;
  int width = image.GetWidth();
  // Source and target are the same row, which works because the converters read a whole pixel
  // before they write one of equal size.
  return ParallelRows(LoopOver(image), [&](int y, int) { convert(image.GetRow(y), image.GetRow(y), width); });
}

CDIBHandle FlattenAlphaOntoWhite(const CDIBHandle& source, FilterProgressCallback callback, void* context) {
  switch (source ? source->GetBitCount() : 0) {
    // The 32-bit result loses its alpha channel; the 64-bit one keeps its format, with alpha set
    // to full.
    case 32: return ConvertRows(source, kFormat24, Flatten32OntoWhite, {callback, context});
    case 64: return ConvertRows(source, kFormat64, Flatten64OntoWhite, {callback, context});
    default: return {};
  }
}
