#include "imaging/core/ConvertDIB.h"

#include "imaging/core/ConvertBits.h"
#include "imaging/core/ConvertRows.h"
#include "imaging/core/LerpChannel.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/RowOps.h"

namespace {

DIBShape ShapeFor(const CDIB& source, int format) {
  int bits = format == kFormatGrey16  ? 16
             : format == kFormatGrey8 ? 8
             : format == kFormat64    ? 64
             : format == kFormat32    ? 32
                                      : 24;
  return {.width = source.GetWidth(),
          .height = source.GetHeight(),
          .bits = bits,
          .grey16 = format == kFormatGrey16};
}

// A new image of the format, each row made by `convert`. With a callback the rows come one after the other,
// unless the work is worth threads, whose first then reports its own.
CDIBHandle ConvertRows(const CDIBHandle& source, int format, RowConverter* convert, Progress progress,
                       bool parallel = false) {
  CDIBHandle target = source ? NewDIB(ShapeFor(*source, format)) : CDIBHandle();
  if (!target) return {};
  int width = source->GetWidth(), height = source->GetHeight();
  RowLoop loop{.count = height, .threads = ThreadsForPixels(int64_t{width} * height)};
  if (progress.callback) {
    if (!parallel) loop.threads = 1;
    loop.report = [=](int row, int) { return progress.Report(row, height); };
  }
  const CDIB &from = *source, &to = *target;
  bool done = ParallelRows(loop, [&, width](int y, int) { convert(from.GetRow(y), to.GetRow(y), width); });
  return done ? target : CDIBHandle();
}

struct Step {
  int from, to;
  DIBConverter* convert;
};
// Conversions that need no detour.
constexpr Step kSteps[] = {
    {kFormat24, kFormat32, ConvertDIB24To32},         {kFormat24, kFormat64, ConvertDIB24To64},
    {kFormat24, kFormatGrey16, ConvertDIB24ToGrey16}, {kFormat32, kFormat24, ConvertDIB32To24},
    {kFormat32, kFormat64, ConvertDIB32To64},         {kFormat32, kFormatGrey8, ConvertDIB32ToGrey8},
    {kFormat64, kFormat24, ConvertDIB64To24},         {kFormat64, kFormat32, ConvertDIB64To32},
    {kFormat64, kFormatGrey16, ConvertDIB64ToGrey16}, {kFormatGrey16, kFormat24, ConvertDIBGrey16To24},
    {kFormatGrey16, kFormat32, ConvertDIBGrey16To32}, {kFormatGrey16, kFormat64, ConvertDIBGrey16To64},
    {kFormatGrey8, kFormat32, ConvertDIBGrey8To32},   {kFormat24, kFormatGrey8, ConvertDIB24ToGrey8},
};

DIBConverter* FindStep(int from, int to) {
  for (const Step& step : kSteps) {
    if (step.from == from && step.to == to) return step.convert;
  }
  return nullptr;
}

bool IsDeep(int format) { return format == kFormat64 || format == kFormatGrey16 || format == kFormat32; }

}  // namespace

CDIBHandle ConvertDIBToFormat(const CDIBHandle& source, int format, FilterProgressCallback callback,
                              void* context, const RGBQUAD* palette, int colorCount) {
  if (!source) return {};
  int from = source->GetPixelFormat();
  if (from == format && (source->GetBitCount() > 8 || !palette)) return source;
  if (DIBConverter* step = FindStep(from, format)) return step(source, callback, context);

  Progress progress{callback, context};
  // All else goes through 24 bits, on the side that knows more than palettes.
  if (IsDeep(format)) {
    CDIBHandle middle = ConvertBitsToFormat(source, kFormat24, progress);
    return middle ? FindStep(kFormat24, format)(middle, callback, context) : CDIBHandle();
  }
  CDIBHandle start = IsDeep(from) ? FindStep(from, kFormat24)(source, callback, context) : source;
  return start ? ConvertBitsToFormat(start, format, progress, palette, colorCount) : CDIBHandle();
}

CDIBHandle ConvertDIBToRGBFormat(const CDIBHandle& source, FilterProgressCallback callback, void* context) {
  if (!source) return {};
  int format = source->GetPixelFormat();
  bool isDeep = format == kFormat64 || format == kFormatGrey16;
  return ConvertDIBToFormat(source, isDeep ? kFormat64 : kFormat24, callback, context);
}

CDIBHandle ConvertDIBToAlphaFormat(const CDIBHandle& source) {
  if (!source || source->HasAlpha()) return source;
  int from = source->GetPixelFormat();
  bool wide = GetFormatConversionCost(from, kFormat64) <= GetFormatConversionCost(from, kFormat32);
  return ConvertDIBToFormat(source, wide ? kFormat64 : kFormat32);
}

bool ConvertDIBTo8BitPerChannel(CDIBHandle& dib, FilterProgressCallback callback, void* context) {
  if (!dib) return false;
  if (!dib->Is16BitPerChannel()) return true;
  bool isColor = dib->GetPixelFormat() == kFormat64;
  CDIBHandle result = (isColor ? ConvertDIB64To24 : ConvertDIBGrey16ToGrey8)(dib, callback, context);
  if (!result) return false;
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
  return ParallelRows(
      {.count = image.GetHeight(), .threads = ThreadsForPixels(int64_t{width} * image.GetHeight())},
      [&](int y, int) { convert(image.GetRow(y), image.GetRow(y), width); });
}

CDIBHandle FlattenAlphaOntoWhite(const CDIBHandle& source, FilterProgressCallback callback, void* context) {
  switch (source ? source->GetBitCount() : 0) {
    case 32: return ConvertRows(source, kFormat24, Flatten32OntoWhite, {callback, context});
    case 64: return ConvertRows(source, kFormat64, Flatten64OntoWhite, {callback, context});
    default: return {};
  }
}

// What each step makes, of which rows.
#define DEFINE_CONVERTER(name, format, row, ...)                                              \
  CDIBHandle name(const CDIBHandle& source, FilterProgressCallback callback, void* context) { \
    return ConvertRows(source, format, row, {callback, context} __VA_OPT__(, ) __VA_ARGS__);  \
  }
DEFINE_CONVERTER(ConvertDIB24To32, kFormat32, Convert24To32)
DEFINE_CONVERTER(ConvertDIB32To24, kFormat24, ConvertRow32To24)
DEFINE_CONVERTER(ConvertDIB24To64, kFormat64, Convert24To64)
DEFINE_CONVERTER(ConvertDIB32To64, kFormat64, Convert32To64)
DEFINE_CONVERTER(ConvertDIB64To32, kFormat32, Convert64To32)
DEFINE_CONVERTER(ConvertDIB24ToGrey16, kFormatGrey16, Convert24ToGrey16)
DEFINE_CONVERTER(ConvertDIB24ToGrey8, kFormatGrey8, Convert24ToGrey8)
DEFINE_CONVERTER(ConvertDIB64ToGrey16, kFormatGrey16, Convert64ToGrey16)
DEFINE_CONVERTER(ConvertDIB64ToGrey16FromRed, kFormatGrey16, Convert64ToGrey16FromRed)
DEFINE_CONVERTER(ConvertDIBGrey8ToGrey16, kFormatGrey16, ConvertGrey8ToGrey16)
DEFINE_CONVERTER(ConvertDIBGrey16To24, kFormat24, ConvertGrey16To24)
DEFINE_CONVERTER(ConvertDIBGrey16To32, kFormat32, ConvertGrey16To32)
DEFINE_CONVERTER(ConvertDIBGrey16To64, kFormat64, ConvertGrey16To64)
DEFINE_CONVERTER(ConvertDIBGrey16ToGrey8, kFormatGrey8, ConvertGrey16ToGrey8)
DEFINE_CONVERTER(ConvertDIB32ToGrey8, kFormatGrey8, Convert32ToGrey8, true)
DEFINE_CONVERTER(ConvertDIBGrey8To32, kFormat32, ConvertGrey8To32)
#undef DEFINE_CONVERTER

CDIBHandle ConvertDIB64To24(const CDIBHandle& source, FilterProgressCallback callback, void* context) {
  if (!source || source->GetPixelFormat() != kFormat64) return {};
  return ConvertRows(source, kFormat24, Convert64To24, {callback, context}, true);
}
