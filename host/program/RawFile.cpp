#include "host/program/RawFile.h"

#include <libraw/libraw.h>

#include "host/decoder/Failure.h"

namespace {

void Check(int result) {
  if (result == LIBRAW_SUCCESS) return;
  if (result == LIBRAW_CANCELLED_BY_CALLBACK) throw CFailure{CFailure::Cancelled};
  if (result == LIBRAW_UNSUFFICIENT_MEMORY || result == LIBRAW_TOO_BIG) throw CFailure{CFailure::TooLarge};
  throw CFailure{CFailure::DamagedFile};
}

// The library asks in the midst of its work, which no exception may leave.
int IsUnwanted(void* writer, LibRaw_progress, int, int) {
  try {
    static_cast<CPageWriter*>(writer)->AskToGoOn();
    return 0;
  } catch (CFailure) {
    return 1;
  }
}

// Developed by the library itself, as the camera saw the light.
class CRawFile : public CPictureFile {
 public:
  CRawFile(std::string path, const libraw_image_sizes_t& sizes) : m_path(std::move(path)) {
    m_shape.width = sizes.width, m_shape.height = sizes.height;
    bool isOnItsSide = sizes.flip & 4;
    if (isOnItsSide) std::swap(m_shape.width, m_shape.height);
  }

  PageShape GetShape(DWORD) override { return m_shape; }
  MetadataBlocks FindMetadata(DWORD) const override { return {}; }

  void Decode(DWORD, CPageWriter& writer) override {
    auto raw = std::make_unique<LibRaw>();  // large
    Check(raw->open_file(m_path.c_str()));
    libraw_output_params_t& params = raw->imgdata.params;
    params.use_camera_wb = 1;
    params.no_auto_bright = 1;
    params.gamm[0] = 1 / 2.4, params.gamm[1] = 12.92;  // as sRGB has it
    // A quarter of the pixels serves small pictures, and comes many times as fast.
    params.half_size = writer.GetWantedWidth() && writer.GetWantedWidth() <= m_shape.width / 2 &&
                       writer.GetWantedHeight() <= m_shape.height / 2;
    raw->set_progress_handler(IsUnwanted, &writer);
    Check(raw->unpack());
    Check(raw->dcraw_process());
    int result = LIBRAW_SUCCESS;
    std::unique_ptr<libraw_processed_image_t, decltype(&LibRaw::dcraw_clear_mem)> picture(
        raw->dcraw_make_mem_image(&result), &LibRaw::dcraw_clear_mem);
    Check(result);
    if (!picture || picture->bits != 8 || (picture->colors != 3 && picture->colors != 1))
      throw CFailure{CFailure::DamagedFile};
    Write(*picture, writer);
  }

 private:
  static void Write(const libraw_processed_image_t& picture, CPageWriter& writer) {
    PageShape shape{.width = picture.width, .height = picture.height};
    writer.Start(shape);
    std::vector<BYTE> row(size_t{3} * shape.width);
    const BYTE* pixel = picture.data;
    for (DWORD y = 0; y < shape.height; ++y) {
      for (size_t x = 0; x < row.size(); x += 3, pixel += picture.colors)
        for (int i = 0; i < 3; ++i) row[x + i] = pixel[picture.colors == 3 ? 2 - i : 0];
      writer.Put(y, row.data());
    }
  }

  const std::string m_path;
  PageShape m_shape;
};

}  // namespace

std::unique_ptr<CPictureFile> OpenRaw(const std::string& path) {
  auto raw = std::make_unique<LibRaw>();
  if (raw->open_file(path.c_str()) != LIBRAW_SUCCESS) return nullptr;
  return std::make_unique<CRawFile>(path, raw->imgdata.sizes);
}
