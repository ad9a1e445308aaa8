/*
 * Converts single rows of pixels between formats. Each converter takes a source row, a target row
 * and a width in pixels, and keeps no state, so different rows can run on different threads.
 * MakeRow applies a function to one pixel after another; two converters first let a wide routine
 * do the start of the row, and a few copy bytes directly. Pixels of 24 and 32 bits start with
 * blue, those of 64 bits with red, so the conversions between them swap the ends.
 */
#include "imaging/conversion/ConvertRows.h"

#include "imaging/conversion/WideRows.h"
#include "imaging/core/LerpChannel.h"
#include "imaging/core/Pixels.h"
#include "platform/Wide.h"

namespace {

// Makes each pixel of a row from one of another kind.
template <class From, class To, class Make>
inline void MakeRow(const uint8_t* from, uint8_t* to, int width, const Make& make) {
  auto* in = reinterpret_cast<const From*>(from);
  auto* out = reinterpret_cast<To*>(to);
  // The pixel is read in full before the result is stored, so both rows may be the same memory if
  // From and To have equal size. Desaturation in place depends on this.
  for (int x = 0; x < width; ++x) out[x] = make(in[x]);
}

// A byte becomes the high one of a word, and back.
constexpr WORD Widen(int channel) { return static_cast<WORD>(channel << 8); }
// Undoes Widen exactly: 200 becomes 51200 and then 200 again. The low byte is cut off and not
// rounded, so 511 gives 1.
constexpr uint8_t Narrow(int channel) { return static_cast<uint8_t>(channel >> 8); }

}  // namespace

void Convert24To32(const uint8_t* from, uint8_t* to, int width) {
  int done = Convert24To32Wide(from, to, width);
  // `done` is the number of pixels already written. After 16 of 18, the rest starts at byte 48 of
  // the source and byte 64 of the target.
  MakeRow<Bgr24, Bgra32>(from + 3 * done, to + 4 * done, width - done, [](Bgr24 p) -> Bgra32 {
    return {p.blue, p.green, p.red, 255};
  });
}

WIDE void Convert24To64(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Bgr24, Rgba64>(from, to, width, [](Bgr24 p) -> Rgba64 {
    // Alpha is set to the full 65535, while a colour byte of 255 widens only to 65280.
    return {Widen(p.red), Widen(p.green), Widen(p.blue), 65535};
  });
}

WIDE void Convert32To64(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Bgra32, Rgba64>(from, to, width, [](Bgra32 p) -> Rgba64 {
    return {Widen(p.red), Widen(p.green), Widen(p.blue), Widen(p.alpha)};
  });
}

// These pick the high bytes out of the words: shifting words down would take up to four times as long.
WIDE void Convert64To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    // In a little-endian word the high byte comes second. The words are red, green, blue and
    // alpha, so bytes 1, 3 and 5 are the high ones of red, green and blue.
    to[3 * x] = from[8 * x + 5];
    to[3 * x + 1] = from[8 * x + 3];
    to[3 * x + 2] = from[8 * x + 1];
  }
}

WIDE void Convert64To32(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[4 * x] = from[8 * x + 5];
    to[4 * x + 1] = from[8 * x + 3];
    to[4 * x + 2] = from[8 * x + 1];
    // Byte 7 is the high one of alpha.
    to[4 * x + 3] = from[8 * x + 7];
  }
}

WIDE void ConvertGrey16To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) to[3 * x] = to[3 * x + 1] = to[3 * x + 2] = from[2 * x + 1];
}

WIDE void ConvertGrey16ToGrey8(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) to[x] = from[2 * x + 1];
}

void Convert24ToGrey8(const uint8_t* from, uint8_t* to, int width) {
  int done = Convert24ToGrey8Wide(from, to, width);
  MakeRow<Bgr24, Grey8>(from + 3 * done, to + done, width - done, [](Bgr24 p) -> Grey8 {
    // The weights add up to 1024, so a grey pixel keeps its value and white stays 255. The shift
    // cuts the fraction: pure green gives 153255 >> 10 = 149. The wide routine has to agree with
    // this sum, or the end of a row would look different.
    return {static_cast<uint8_t>((601 * p.green + 306 * p.red + 117 * p.blue) >> 10)};
  });
}

// The order of these sums decides the last bit, so they stay in doubles as they are.
WIDE void Convert24ToGrey16(const uint8_t* from, uint8_t* to, int width) {
  constexpr double kByte = 0.00392156862745098;
  MakeRow<Bgr24, Grey16>(from, to, width, [](Bgr24 p) -> Grey16 {
    double grey = (p.green * 0.59 + p.blue * 0.11) + p.red * 0.3;
    // Stretches 0 to 255 over the whole 16-bit range, about 257 per step, where Widen would give
    // multiples of 256. The cast cuts the fraction, so a tiny change in the sum can move the
    // result by one.
    return {static_cast<WORD>(static_cast<int>(grey * kByte * 65535.0))};
  });
}

WIDE void Convert64ToGrey16(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Rgba64, Grey16>(from, to, width, [](Rgba64 p) -> Grey16 {
    // Red is added before blue here, unlike in the 24-bit version. Doubles may round differently
    // in another order, and the cast then cuts to another value.
    return {static_cast<WORD>(static_cast<int>((p.green * 0.59 + p.red * 0.3) + p.blue * 0.11))};
  });
}

WIDE void Convert64ToGrey16FromRed(const uint8_t* from, uint8_t* to, int width) {
  // Copies the red word unchanged, so no weighting or rounding touches it.
  MakeRow<Rgba64, Grey16>(from, to, width, [](Rgba64 p) -> Grey16 { return {p.red}; });
}

WIDE void ConvertGrey8ToGrey16(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Grey8, Grey16>(from, to, width, [](Grey8 p) -> Grey16 { return {Widen(p.grey)}; });
}

WIDE void ConvertGrey16To32(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Grey16, Bgra32>(from, to, width, [](Grey16 p) -> Bgra32 {
    uint8_t grey = Narrow(p.grey);
    return {grey, grey, grey, 255};
  });
}

WIDE void ConvertGrey16To64(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Grey16, Rgba64>(from, to, width, [](Grey16 p) -> Rgba64 {
    return {p.grey, p.grey, p.grey, 65535};
  });
}

WIDE void Convert32ToGrey8(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Bgra32, Grey8>(from, to, width, [](Bgra32 p) -> Grey8 { return {p.blue}; });
}

WIDE void ConvertGrey8To32(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Grey8, Bgra32>(from, to, width, [](Grey8 p) -> Bgra32 { return {p.grey, p.grey, p.grey, 255}; });
}

WIDE void Desaturate32(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Bgra32, Bgra32>(from, to, width, [](Bgra32 p) -> Bgra32 {
    // Adding 512, half of 1024, rounds to the nearest value, where Convert24ToGrey8 cuts: pure
    // green becomes 150 here and 149 there.
    auto grey = static_cast<uint8_t>((117 * p.blue + 601 * p.green + 306 * p.red + 512) >> 10);
    return {grey, grey, grey, p.alpha};
  });
}

WIDE void Desaturate64(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Rgba64, Rgba64>(from, to, width, [](Rgba64 p) -> Rgba64 {
    // The largest sum, 65535 * 1024 + 512, is about 67 million and fits in an int.
    auto grey = static_cast<WORD>((306 * p.red + 601 * p.green + 117 * p.blue + 512) >> 10);
    return {grey, grey, grey, p.alpha};
  });
}

WIDE void Flatten32OntoWhite(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Bgra32, Bgr24>(from, to, width, [](Bgra32 p) -> Bgr24 {
    // `clear` is the share of white that shows through: an alpha of 255 gives 0, one of 55 gives
    // 200.
    auto flatten = [clear = 255 - p.alpha](uint8_t channel) { return LerpChannel8(255, channel, clear); };
    return {flatten(p.blue), flatten(p.green), flatten(p.red)};
  });
}

WIDE void Flatten64OntoWhite(const uint8_t* from, uint8_t* to, int width) {
  MakeRow<Rgba64, Rgba64>(from, to, width, [](Rgba64 p) -> Rgba64 {
    auto flatten = [clear = 65535 - p.alpha](WORD channel) { return LerpChannel16(65535, channel, clear); };
    // The white is already mixed into the colours, so the pixel becomes opaque; keeping the old
    // alpha would blend it a second time.
    return {flatten(p.red), flatten(p.green), flatten(p.blue), 65535};
  });
}
