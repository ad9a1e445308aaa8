#include "imaging/core/ConvertRows.h"

#include "imaging/core/LerpChannel.h"
#include "imaging/core/Wide.h"
#include "imaging/core/WideRows.h"

// Rows start at an even address, so 16-bit channels are read as what they are.
static const WORD* Words(const BYTE* row) { return reinterpret_cast<const WORD*>(row); }
static WORD* Words(BYTE* row) { return reinterpret_cast<WORD*>(row); }

void Convert24To32(const BYTE* from, BYTE* to, int width) {
  for (int x = Convert24To32Wide(from, to, width); x < width; ++x) {
    to[4 * x] = from[3 * x];
    to[4 * x + 1] = from[3 * x + 1];
    to[4 * x + 2] = from[3 * x + 2];
    to[4 * x + 3] = 255;
  }
}

WIDE void Convert24To64(const BYTE* from, BYTE* to, int width) {
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    out[4 * x] = static_cast<WORD>(from[3 * x + 2] << 8);
    out[4 * x + 1] = static_cast<WORD>(from[3 * x + 1] << 8);
    out[4 * x + 2] = static_cast<WORD>(from[3 * x] << 8);
    out[4 * x + 3] = 65535;
  }
}

WIDE void Convert64To24(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[3 * x] = from[8 * x + 5];
    to[3 * x + 1] = from[8 * x + 3];
    to[3 * x + 2] = from[8 * x + 1];
  }
}

WIDE void Convert32To64(const BYTE* from, BYTE* to, int width) {
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    out[4 * x] = static_cast<WORD>(from[4 * x + 2] << 8);
    out[4 * x + 1] = static_cast<WORD>(from[4 * x + 1] << 8);
    out[4 * x + 2] = static_cast<WORD>(from[4 * x] << 8);
    out[4 * x + 3] = static_cast<WORD>(from[4 * x + 3] << 8);
  }
}

WIDE void Convert64To32(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[4 * x] = from[8 * x + 5];
    to[4 * x + 1] = from[8 * x + 3];
    to[4 * x + 2] = from[8 * x + 1];
    to[4 * x + 3] = from[8 * x + 7];
  }
}

void Convert24ToGrey8(const BYTE* from, BYTE* to, int width) {
  for (int x = Convert24ToGrey8Wide(from, to, width); x < width; ++x) {
    to[x] = static_cast<BYTE>((601 * from[3 * x + 1] + 306 * from[3 * x + 2] + 117 * from[3 * x]) >> 10);
  }
}

// The order of these sums decides the last bit, so they stay in doubles as they are.
WIDE void Convert24ToGrey16(const BYTE* from, BYTE* to, int width) {
  constexpr double kByte = 0.00392156862745098;
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    double grey = (from[3 * x + 1] * 0.59 + from[3 * x] * 0.11) + from[3 * x + 2] * 0.3;
    out[x] = static_cast<WORD>(static_cast<int>(grey * kByte * 65535.0));
  }
}

WIDE void Convert64ToGrey16(const BYTE* from, BYTE* to, int width) {
  const WORD* in = Words(from);
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    out[x] =
        static_cast<WORD>(static_cast<int>((in[4 * x + 1] * 0.59 + in[4 * x] * 0.3) + in[4 * x + 2] * 0.11));
  }
}

WIDE void Convert64ToGrey16FromRed(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) Words(to)[x] = Words(from)[4 * x];
}

WIDE void ConvertGrey8ToGrey16(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) Words(to)[x] = static_cast<WORD>(from[x] << 8);
}

WIDE void ConvertGrey16To24(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) to[3 * x] = to[3 * x + 1] = to[3 * x + 2] = from[2 * x + 1];
}

WIDE void ConvertGrey16To32(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[4 * x] = to[4 * x + 1] = to[4 * x + 2] = from[2 * x + 1];
    to[4 * x + 3] = 255;
  }
}

WIDE void ConvertGrey16To64(const BYTE* from, BYTE* to, int width) {
  const WORD* in = Words(from);
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    out[4 * x] = out[4 * x + 1] = out[4 * x + 2] = in[x];
    out[4 * x + 3] = 65535;
  }
}

WIDE void ConvertGrey16ToGrey8(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) to[x] = from[2 * x + 1];
}

WIDE void Convert32ToGrey8(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) to[x] = from[4 * x];
}

WIDE void ConvertGrey8To32(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[4 * x] = to[4 * x + 1] = to[4 * x + 2] = from[x];
    to[4 * x + 3] = 255;
  }
}

WIDE void Desaturate32(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    int grey = (117 * from[4 * x] + 601 * from[4 * x + 1] + 306 * from[4 * x + 2] + 512) >> 10;
    to[4 * x] = to[4 * x + 1] = to[4 * x + 2] = static_cast<BYTE>(grey);
    to[4 * x + 3] = from[4 * x + 3];
  }
}

WIDE void Desaturate64(const BYTE* from, BYTE* to, int width) {
  const WORD* in = Words(from);
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    int grey = (306 * in[4 * x] + 601 * in[4 * x + 1] + 117 * in[4 * x + 2] + 512) >> 10;
    out[4 * x] = out[4 * x + 1] = out[4 * x + 2] = static_cast<WORD>(grey);
    out[4 * x + 3] = in[4 * x + 3];
  }
}

WIDE void Flatten32OntoWhite(const BYTE* from, BYTE* to, int width) {
  for (int x = 0; x < width; ++x) {
    int clear = 255 - from[4 * x + 3];
    for (int i = 0; i < 3; ++i) to[3 * x + i] = LerpChannel8(255, from[4 * x + i], clear);
  }
}

WIDE void Flatten64OntoWhite(const BYTE* from, BYTE* to, int width) {
  const WORD* in = Words(from);
  WORD* out = Words(to);
  for (int x = 0; x < width; ++x) {
    int clear = 65535 - in[4 * x + 3];
    for (int i = 0; i < 3; ++i) out[4 * x + i] = LerpChannel16(65535, in[4 * x + i], clear);
    out[4 * x + 3] = 65535;
  }
}
