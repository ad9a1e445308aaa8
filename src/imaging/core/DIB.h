// The one image object of the imaging library: a bitmap header with its colour table, and the pixel memory
// that belongs to it, wherever that came from.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/PixelFormat.h"
#include "imaging/core/PixelMemory.h"

// The bytes of a row of so many bits per pixel: rows start at 4 bytes, and pixels of 15 bits take two.
constexpr int64_t RowBytes(int64_t width, int bits) {
  return (width * (bits == 15 ? 16 : bits) + 31) / 32 * 4;
}

// Rows of 32-bit images of our own start at 16 bytes.
constexpr int64_t PaddedStride32(int64_t width) { return (width * 4 + 15) / 16 * 16; }

// What an image is to be: its size, its depth and its colours.
struct DIBShape {
  int width = 0, height = 0;
  int bits = 24;
  int colors = 0;                    // without a palette: all that the depth can name, as a ramp of greys
  const RGBQUAD* palette = nullptr;  // `colors` entries
  bool grey16 = false;               // 16 bits: one grey value instead of three channels
};

// An image of the format; palettes are ramps of greys.
constexpr DIBShape MakeShape(int format, SIZE size) {
  return {.width = size.cx,
          .height = size.cy,
          .bits = GetFormatInfo(format).bits,
          .grey16 = format == kFormatGrey16};
}

// A block of rows of an image that lives in several blocks.
struct CDIBStrip {
  int rows, stride;
  PixelBlock memory;
};

// Rows are stored bottom-up: row 0 in memory is the lowest one of the picture. GetRow counts rows in memory,
// the pixel calls count y from the top.
class CDIB {
 public:
  ~CDIB();
  CDIB(const CDIB&) = delete;
  CDIB& operator=(const CDIB&) = delete;

  int GetWidth() const { return m_header ? std::abs(m_header->biWidth) : 0; }
  int GetHeight() const { return m_header ? std::abs(m_header->biHeight) : 0; }
  SIZE GetSize() const { return {GetWidth(), GetHeight()}; }
  SIZE GetDimensions() const { return GetSize(); }
  RECT GetRect() const { return {0, 0, GetWidth(), GetHeight()}; }
  double GetDiagonal() const;
  int GetBitCount() const { return m_header ? m_header->biBitCount : 0; }
  int GetBytesPerPixel() const { return GetBitCount() / 8; }
  int GetNumColors() const { return m_header ? GetHeaderColorCount(m_header) : 0; }
  RGBQUAD* GetPalette() const;  // null where there are no colours
  DIBPixelFormat GetPixelFormat() const {
    return m_header ? GetPixelFormatFromHeader(m_header) : kFormatNone;
  }
  int GetChannelCount() const;
  bool Is16BitPerChannel() const;
  bool HasAlpha() const;
  bool IsGrey() const;
  bool IsInside(int x, int y) const { return x >= 0 && y >= 0 && x < GetWidth() && y < GetHeight(); }
  bool IsSameSize(const CDIBHandle& other) const;

  // From one row in memory to the next. Rows of 32-bit images and of images in strips start at 16 bytes.
  int GetStride() const { return m_stride; }
  DWORD GetImageSize() const { return static_cast<DWORD>(int64_t{m_stride} * GetHeight()); }
  DWORD GetPackedImageSize() const {
    return static_cast<DWORD>(RowBytes(GetWidth(), GetBitCount()) * GetHeight());
  }

  uint8_t* GetBits() const { return m_bits; }  // null for an image in strips
  BITMAPINFOHEADER* GetInfoHeader() const { return m_header; }
  HBITMAP GetBitmapHandle() const { return m_hBitmap; }
  bool IsStriped() const { return !m_strips.empty(); }

  // Row y in memory order; null outside the image.
  uint8_t* GetRow(int y) const;

  // The colour of a pixel, y counted from the top; black outside the image. The whole pixel of a 64- or
  // 32-bit image goes to the raw outputs. Bit counts that hold no colours leave the outputs untouched.
  void GetPixelColor(uint8_t bgr[3], int x, int y, uint64_t* raw64 = nullptr, DWORD* raw32 = nullptr) const;
  void GetPixelBGRA(uint8_t bgra[4], int x, int y) const;
  // For 24-bit images in one block; x and y lie inside.
  void SetPixel24(int x, int y, const uint8_t bgr[3]);

  // A word that belongs to the callers.
  DWORD GetFlags() const { return m_userFlags; }
  void AddFlags(DWORD flags) { m_userFlags |= flags; }
  void ClearFlags() { m_userFlags = 0; }
  // The memory outlives the image from now on.
  void ClearOwnership() { m_ownsMemory = false; }

  // All rows in memory order without padding beyond 4 bytes.
  bool CopyBitsTo(uint8_t* buffer) const;
  PixelBlock CopyBits() const;

  // A fixed global block with header, colours and pixels, which the caller frees; null without memory.
  HGLOBAL CopyToGlobal() const;

  // The colours for the platform's contexts, which the caller deletes; null above 8 bits.
  HPALETTE CreatePalette(double gamma) const;
  // A bitmap for the platform's drawing calls, which the caller deletes; with `topDown` the uppermost row
  // comes first in its memory. Null for layouts that the platform doesn't know, and without memory.
  HBITMAP CreateDIBSection(bool topDown = false) const;

  // The shape of an image that would hold the same kind of pixels.
  DIBShape GetShape() const;
  // Whether size, depth and kind of pixels are those; the colours don't count.
  bool HasShape(const DIBShape& shape) const;

 private:
  friend class CDIBFactory;

  CDIB() = default;

  // Each of these fills an empty image. Memory that was handed in stays the caller's until the image is
  // registered.
  bool Create(const DIBShape& shape, uint8_t* memory, DWORD userFlags, bool allowStrips);
  bool CreateView(const DIBShape& shape, const CDIBHandle& parent, size_t offset);
  bool Attach(const BITMAPINFOHEADER* header, uint8_t* memory);
  bool Share(const BITMAPINFOHEADER* header, const CDIBHandle& parent);
  bool CreateFromGlobal(HGLOBAL block, bool copy);  // keeps the block in m_hGlobal, or copies it
  bool CreateFromSection(HBITMAP bitmap);
  bool ReadDIBFromDisk(const std::u16string& path, bool allowStrips, bool useStrips);

  static bool CanHold(const DIBShape& shape);
  void MakeHeader(const DIBShape& shape);
  void CopyHeader(const BITMAPINFOHEADER* header);
  bool AllocateMemory(bool allowStrips);
  bool AllocateStrips();
  uint8_t* DetachBits();
  const void* GetMemoryKey() const { return m_strips.empty() ? m_bits : m_strips.front().memory.get(); }

  HGLOBAL m_hGlobal = nullptr;  // a packed bitmap that header and bits lie in; it stays locked
  std::unique_ptr<uint8_t[]> m_headerBlock;
  BITMAPINFOHEADER* m_header = nullptr;
  HBITMAP m_hBitmap = nullptr;  // the section whose memory the image uses
  uint8_t* m_bits = nullptr;
  CDIBHandle m_parent;  // the image whose memory this one uses
  bool m_ownsMemory = true;
  DWORD m_userFlags = 0;
  std::vector<CDIBStrip> m_strips;
  int m_stride = 0;
};
