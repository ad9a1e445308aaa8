// PNG files.
#include <png.h>

#include <algorithm>
#include <bit>
#include <cstring>

#include "host/decoder/Failure.h"
#include "host/decoder/PictureFile.h"

namespace {

// The library's state. Its errors leave as exceptions: on this processor all code can be unwound, C too.
class CPngReader {
 public:
  explicit CPngReader(Bytes file) : m_rest(file) {
    m_png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, this,
        [](png_structp, png_const_charp) { throw CFailure{CFailure::DamagedFile}; },
        [](png_structp, png_const_charp) {});
    if (!m_png) throw std::bad_alloc();
    try {
      m_info = png_create_info_struct(m_png);
      if (!m_info) throw std::bad_alloc();
      png_set_read_fn(m_png, this, Read);
      png_read_info(m_png, m_info);
    } catch (...) {
      png_destroy_read_struct(&m_png, &m_info, nullptr);
      throw;
    }
  }
  ~CPngReader() { png_destroy_read_struct(&m_png, &m_info, nullptr); }
  CPngReader(const CPngReader&) = delete;

  // What the library will hand over, after the conversions that bring it into one of our layouts.
  PageShape Prepare();
  void ReadRows(CPageWriter& writer, DWORD height);
  std::vector<BYTE> ReadColorProfile() const;

 private:
  static void Read(png_structp png, png_bytep out, size_t size) {
    Bytes& rest = static_cast<CPngReader*>(png_get_io_ptr(png))->m_rest;
    if (size > rest.size()) png_error(png, "end of file");
    std::memcpy(out, rest.data(), size);
    rest = rest.subspan(size);
  }

  Bytes m_rest;
  png_structp m_png = nullptr;
  png_infop m_info = nullptr;
};

PageShape CPngReader::Prepare() {
  PageShape shape{.width = png_get_image_width(m_png, m_info),
                  .height = png_get_image_height(m_png, m_info),
                  .bits = png_get_bit_depth(m_png, m_info),
                  .samples = png_get_channels(m_png, m_info)};
  int type = png_get_color_type(m_png, m_info), bits = static_cast<int>(shape.bits);
  bool hasAlpha = type & PNG_COLOR_MASK_ALPHA || png_get_valid(m_png, m_info, PNG_INFO_tRNS);

  if (bits == 16 && std::endian::native == std::endian::little) png_set_swap(m_png);
  if (shape.samples == 1 && !hasAlpha && bits < 16) {
    if (bits == 2) png_set_packing(m_png);  // a byte for each pixel
    shape.layout = bits == 1 ? Layout::Index1 : bits == 4 ? Layout::Index4 : Layout::Index8;
    shape.colors = GreyRamp(bits);
    png_colorp colors = nullptr;
    int count = 0;
    if (type == PNG_COLOR_TYPE_PALETTE && png_get_PLTE(m_png, m_info, &colors, &count)) {
      std::fill(shape.colors.begin(), shape.colors.end(), RGBQUAD{});
      std::transform(colors, colors + std::min<size_t>(count, shape.colors.size()), shape.colors.begin(),
                     [](png_color c) {
                       return RGBQUAD{c.blue, c.green, c.red, 0};
                     });
    }
    if (bits == 2) shape.colors.resize(256);
    return shape;
  }
  if (shape.samples == 1 && !hasAlpha) {
    shape.layout = Layout::Grey16;
    return shape;
  }
  png_set_expand(m_png);
  png_set_gray_to_rgb(m_png);
  if (bits == 16) {
    png_set_add_alpha(m_png, 0xFFFF, PNG_FILLER_AFTER);
    shape.layout = Layout::Rgba64;
  } else {
    png_set_bgr(m_png);
    shape.layout = hasAlpha ? Layout::Bgra32 : Layout::Bgr24;
  }
  return shape;
}

void CPngReader::ReadRows(CPageWriter& writer, DWORD height) {
  int passes = png_set_interlace_handling(m_png);
  png_read_update_info(m_png, m_info);
  size_t stride = png_get_rowbytes(m_png, m_info);
  // Later passes fill in what earlier ones left out.
  auto rows = std::make_unique_for_overwrite<BYTE[]>(stride * (passes > 1 ? height : 1));
  for (int pass = 0; pass < passes; ++pass) {
    for (DWORD y = 0; y < height; ++y) {
      BYTE* row = rows.get() + (passes > 1 ? stride * y : 0);
      png_read_row(m_png, row, nullptr);
      if (pass == passes - 1)
        writer.Put(y, row);
      else if (y % 64 == 0)
        writer.AskToGoOn();
    }
  }
}

std::vector<BYTE> CPngReader::ReadColorProfile() const {
  png_charp name = nullptr;
  png_bytep profile = nullptr;
  png_uint_32 size = 0;
  int compression = 0;
  if (!png_get_iCCP(m_png, m_info, &name, &compression, &profile, &size)) return {};
  return {profile, profile + size};
}

class CPngFile : public CPictureFile {
 public:
  explicit CPngFile(Bytes file) : m_file(file), m_shape(CPngReader(file).Prepare()) {}

  PageShape GetShape(DWORD) override { return m_shape; }
  void Decode(DWORD, CPageWriter& writer) override {
    CPngReader reader(m_file);
    PageShape shape = reader.Prepare();
    writer.Start(shape);
    reader.ReadRows(writer, shape.height);
  }
  MetadataBlocks FindMetadata(DWORD page) const override;
  std::vector<BYTE> ReadStoredProfile(DWORD) const override { return CPngReader(m_file).ReadColorProfile(); }

 private:
  Bytes m_file;
  PageShape m_shape;
};

// Metadata may stand behind the picture, which need not be read for it.
MetadataBlocks CPngFile::FindMetadata(DWORD) const {
  using namespace std::string_view_literals;
  MetadataBlocks blocks;
  platform::ByteReader reader(m_file);
  for (size_t at = 8; auto start = reader.U32(at);) {
    size_t size = __builtin_bswap32(*start);
    auto kind = reader.Part(at + 4, 4), content = reader.Part(at + 8, size);
    if (!kind || !content) break;
    auto is = [&](const char* name) { return std::memcmp(kind->data(), name, 4) == 0; };
    std::string_view text(reinterpret_cast<const char*>(content->data()), size);
    // An XMP packet stands uncompressed, without language and translated keyword.
    constexpr auto kXmp = "XML:com.adobe.xmp\0\0\0\0\0"sv;
    if (is("eXIf")) blocks.exif = *content;
    if (is("iTXt") && text.starts_with(kXmp)) blocks.xmp = text.substr(kXmp.size());
    at += size + 12;
  }
  return blocks;
}

}  // namespace

std::unique_ptr<CPictureFile> OpenPng(Bytes file) { return std::make_unique<CPngFile>(file); }
