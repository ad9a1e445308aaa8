/*
 * Translates pixels between the stored layouts and Argb, and works out a layout from a bitmap
 * header. ReadBitmapInfo checks the header and gives a BitmapShape, SurfaceAt joins that to an
 * address, and ReadPixels and WritePixels then move runs of one row. Indexed layouts go through
 * the surface's colour table in both directions, by lookup when reading and by the nearest colour
 * when writing.
 */
#include "platform/gdi/Surface.h"

#include <algorithm>
#include <cstring>

namespace platform {
namespace {

constexpr int64_t kMaxSize = 0xFFFFFFFF;  // headers tell sizes in 32 bits

uint16_t Word(const BYTE* at) {
  uint16_t word;
  // Copying bytes works at any address, also where a 16-bit value isn't aligned.
  std::memcpy(&word, at, sizeof word);
  return word;
}

// Five bits spread over 0 to 255, so that the largest value stays the brightest.
Argb Widen(int value) {
  // Drops the higher channels, so From555 can pass the whole word merely shifted.
  value &= 31;
  // The top bits are repeated at the bottom: 31 becomes 248 | 7 = 255, and 16 becomes 128 | 4 =
  // 132.
  return static_cast<Argb>(value << 3 | value >> 2);
}

Argb From555(uint16_t w) { return Widen(w >> 10) << 16 | Widen(w >> 5) << 8 | Widen(w); }
uint16_t To555(Argb c) {
  // Keeps the upper five bits of each channel and drops alpha: 0xFF8000 becomes 0x7C00 | 0x200 =
  // 0x7E00.
  return static_cast<uint16_t>((c >> 9 & 0x7C00) | (c >> 6 & 0x3E0) | (c >> 3 & 0x1F));
}

Argb ToArgb(RGBQUAD color) {
  return static_cast<Argb>(color.rgbRed << 16 | color.rgbGreen << 8 | color.rgbBlue);
}

// Answers runs of one colour without searching again.
class NearestColor {
 public:
  explicit NearestColor(std::span<const RGBQUAD> colors) : m_colors(colors) {}

  int operator()(Argb wanted) {
    // Without alpha no wanted colour can equal the starting value of m_last, so the first call
    // does search.
    wanted &= 0xFFFFFF;
    if (wanted == m_last) return m_index;
    m_last = wanted;
    int best = INT32_MAX;
    // An exact match has distance 0 and ends the search. With an empty table the index stays 0.
    for (size_t i = 0; i < m_colors.size() && best > 0; ++i) {
      int blue = m_colors[i].rgbBlue - static_cast<BYTE>(wanted);
      int green = m_colors[i].rgbGreen - static_cast<BYTE>(wanted >> 8);
      int red = m_colors[i].rgbRed - static_cast<BYTE>(wanted >> 16);
      int distance = blue * blue + green * green + red * red;
      // On a tie the earlier entry stays.
      if (distance >= best) continue;
      best = distance;
      m_index = static_cast<int>(i);
    }
    return m_index;
  }

 private:
  std::span<const RGBQUAD> m_colors;
  Argb m_last = 0xFFFFFFFF;
  int m_index = 0;
};

template <int bits>
int GetIndex(const BYTE* row, int x) {
  constexpr int perByte = 8 / bits;
  // The leftmost pixel sits in the highest bits. With 1 bit, x = 10 is in byte 1, shifted down by
  // 7 - 2 = 5.
  return row[x / perByte] >> (perByte - 1 - x % perByte) * bits & ((1 << bits) - 1);
}

template <int bits>
void SetIndex(BYTE* row, int x, int index) {
  constexpr int perByte = 8 / bits;
  int shift = (perByte - 1 - x % perByte) * bits;
  BYTE& byte = row[x / perByte];
  // Clears the pixel's own bits first and leaves its neighbours in the byte alone. `index` must
  // fit into `bits`.
  byte = static_cast<BYTE>((byte & ~(((1 << bits) - 1) << shift)) | index << shift);
}

template <int bits>
void ReadIndices(const Surface& surface, int x, int y, std::span<Argb> colors) {
  const BYTE* row = surface.Row(y);
  for (Argb& color : colors) {
    auto index = static_cast<size_t>(GetIndex<bits>(row, x++));
    // A table may be shorter than the layout allows; an index behind its end reads as black.
    color = index < surface.colors.size() ? ToArgb(surface.colors[index]) : 0;
  }
}

template <int bits>
void WriteIndices(const Surface& surface, int x, int y, std::span<const Argb> colors) {
  BYTE* row = surface.Row(y);
  // Made anew for each run, so the remembered answer can't outlive the colour table it came from.
  NearestColor nearest(surface.colors);
  for (Argb color : colors) SetIndex<bits>(row, x++, nearest(color));
}

}  // namespace

void ReadPixels(const Surface& surface, int x, int y, std::span<Argb> colors) {
  const BYTE* row = surface.Row(y);
  switch (surface.layout) {
    case PixelLayout::Index1: return ReadIndices<1>(surface, x, y, colors);
    case PixelLayout::Index4: return ReadIndices<4>(surface, x, y, colors);
    case PixelLayout::Index8: return ReadIndices<8>(surface, x, y, colors);
    case PixelLayout::Rgb555:
      for (Argb& color : colors) color = From555(Word(row + 2 * x++));
      return;
    case PixelLayout::Rgb24:
      row += 3 * x;
      for (Argb& color : colors) {
        color = static_cast<Argb>(row[2] << 16 | row[1] << 8 | row[0]);
        row += 3;
      }
      return;
    case PixelLayout::Rgb32: std::memcpy(colors.data(), row + 4 * x, colors.size_bytes()); return;
  }
}

void WritePixels(const Surface& surface, int x, int y, std::span<const Argb> colors) {
  BYTE* row = surface.Row(y);
  switch (surface.layout) {
    case PixelLayout::Index1: return WriteIndices<1>(surface, x, y, colors);
    case PixelLayout::Index4: return WriteIndices<4>(surface, x, y, colors);
    case PixelLayout::Index8: return WriteIndices<8>(surface, x, y, colors);
    case PixelLayout::Rgb555:
      for (Argb color : colors) {
        uint16_t word = To555(color);
        std::memcpy(row + 2 * x++, &word, sizeof word);
      }
      return;
    case PixelLayout::Rgb24:
      row += 3 * x;
      for (Argb color : colors) {
        row[0] = static_cast<BYTE>(color);
        row[1] = static_cast<BYTE>(color >> 8);
        row[2] = static_cast<BYTE>(color >> 16);
        row += 3;
      }
      return;
    case PixelLayout::Rgb32: std::memcpy(row + 4 * x, colors.data(), colors.size_bytes()); return;
  }
}

// Rows are padded to whole 4 bytes: 10 pixels of 24 bits are 240 bits, (240 + 31) / 32 = 8 units,
// 32 bytes. Multiplying in 64 bits keeps wide rows from overflowing.
int64_t BitmapShape::RowBytes() const { return (int64_t{width} * static_cast<int>(layout) + 31) / 32 * 4; }

// The surface borrows `colors` from this shape, so the shape must outlive it unmoved and its table
// must not be resized.
Surface BitmapShape::SurfaceAt(void* bits) const {
  auto stride = static_cast<ptrdiff_t>(RowBytes());
  auto* first = static_cast<BYTE*>(bits);
  // Bottom-up, the uppermost row is stored last. With height 3 and stride 8, top is first + 16,
  // and Row(2) comes back to first.
  return {.top = topDown ? first : first + stride * (height - 1),
          .stride = topDown ? stride : -stride,
          .width = width,
          .height = height,
          .layout = layout,
          .colors = colors};
}

namespace {

std::optional<PixelLayout> LayoutOf(const BITMAPINFO* info) {
  const BITMAPINFOHEADER& header = info->bmiHeader;
  int bits = header.biBitCount;
  if (header.biCompression == BI_RGB) {
    if (bits == 1 || bits == 4 || bits == 8 || bits == 24 || bits == 32)
      return static_cast<PixelLayout>(bits);
    if (bits == 16) return PixelLayout::Rgb555;
  }
  if (header.biCompression == BI_BITFIELDS) {
    uint32_t masks[3];
    std::memcpy(masks, info->bmiColors, sizeof masks);  // red, green, blue: behind 40 bytes in every header
    auto are = [&](uint32_t r, uint32_t g, uint32_t b) {
      return masks[0] == r && masks[1] == g && masks[2] == b;
    };
    // Masks are accepted only where they describe a layout that the readers know; other channel
    // orders give nothing.
    if (bits == 16 && are(0x7C00, 0x3E0, 0x1F)) return PixelLayout::Rgb555;
    if (bits == 32 && are(0xFF0000, 0xFF00, 0xFF)) return PixelLayout::Rgb32;
  }
  return std::nullopt;
}

}  // namespace

std::optional<BitmapShape> ReadBitmapInfo(const BITMAPINFO* info, UINT usage,
                                          std::span<const RGBQUAD> palette) {
  if (!info || info->bmiHeader.biSize < sizeof(BITMAPINFOHEADER)) return std::nullopt;
  const BITMAPINFOHEADER& header = info->bmiHeader;
  auto layout = LayoutOf(info);
  // A negative height means top-down. INT32_MIN is refused because std::abs has no positive value
  // to give for it.
  if (!layout || header.biWidth <= 0 || header.biHeight == 0 || header.biHeight == INT32_MIN)
    return std::nullopt;
  BitmapShape shape{header.biWidth, std::abs(header.biHeight), header.biHeight < 0, *layout, {}};
  if (shape.RowBytes() * shape.height > kMaxSize) return std::nullopt;

  if (header.biBitCount <= 8) {
    DWORD named = 1u << header.biBitCount;
    // A count of 0 stands for the full table, and a larger one is cut to it: with 8 bits, 0 and
    // 300 both give 256, while 16 stays 16.
    shape.colors.resize(header.biClrUsed ? std::min(header.biClrUsed, named) : named);
    // Counting from biSize finds the table behind longer headers too.
    const BYTE* table = reinterpret_cast<const BYTE*>(info) + header.biSize;
    if (usage == DIB_PAL_COLORS) {
      for (RGBQUAD& color : shape.colors) {
        uint16_t index = Word(table);
        // The table holds 16-bit palette indices here, not colours. One outside the palette
        // becomes black.
        color = index < palette.size() ? palette[index] : RGBQUAD{};
        table += sizeof index;
      }
    } else {
      std::memcpy(shape.colors.data(), table, shape.colors.size() * sizeof(RGBQUAD));
    }
  }
  return shape;
}

}  // namespace platform
