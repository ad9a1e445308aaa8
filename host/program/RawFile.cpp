#include "host/program/RawFile.h"

#include "host/rawdecoder/RawStream.h"
#include "platform/FaultGuard.h"

namespace {

// Damaged files can make the library crash. What it held is lost then, so the work owns all of that itself.
template <class Work>
void RunLibrary(const Work& work) {
  int failure = CFailure::DamagedFile;
  platform::RunGuarded([&] { failure = Answer(work); });
  if (failure) throw CFailure{static_cast<CFailure::Code>(failure)};
}

struct OpenLibrary {  // large
  explicit OpenLibrary(const std::string& path) : stream(path.c_str()) {}

  RawStream<LibRaw_file_datastream> stream;
  LibRaw library;
};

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
  CRawFile(std::string path, DWORD width, DWORD height)
      : m_path(std::move(path)), m_shape{.width = width, .height = height} {}

  PageShape GetShape(DWORD) override { return m_shape; }
  MetadataBlocks FindMetadata(DWORD) const override { return {}; }

  void Decode(DWORD, CPageWriter& writer) override {
    RunLibrary([&] { Develop(writer); });
  }

 private:
  void Develop(CPageWriter& writer) {
    auto open = std::make_unique<OpenLibrary>(m_path);
    LibRaw& raw = open->library;
    CheckRaw(open->stream.OpenIn(raw));
    libraw_output_params_t& params = raw.imgdata.params;
    params.use_camera_wb = 1;
    params.no_auto_bright = 1;
    params.gamm[0] = 1 / 2.4, params.gamm[1] = 12.92;  // as sRGB has it
    // A quarter of the pixels serves small pictures, and comes many times as fast.
    params.half_size = writer.GetWantedWidth() && writer.GetWantedWidth() <= m_shape.width / 2 &&
                       writer.GetWantedHeight() <= m_shape.height / 2;
    raw.set_progress_handler(IsUnwanted, &writer);
    const LibraryAlone alone;
    CheckRaw(raw.unpack());
    CheckRaw(raw.dcraw_process());
    int result = LIBRAW_SUCCESS;
    std::unique_ptr<libraw_processed_image_t, decltype(&LibRaw::dcraw_clear_mem)> picture(
        raw.dcraw_make_mem_image(&result), &LibRaw::dcraw_clear_mem);
    CheckRaw(result);
    if (!picture || picture->bits != 8 || (picture->colors != 3 && picture->colors != 1))
      throw CFailure{CFailure::DamagedFile};
    Write(*picture, writer);
  }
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

std::unique_ptr<CPictureFile> OpenRaw(const std::string& path, std::string* description) {
  std::unique_ptr<CPictureFile> file;
  RunLibrary([&] {
    auto open = std::make_unique<OpenLibrary>(path);
    LibRaw& raw = open->library;
    if (open->stream.OpenIn(raw) != LIBRAW_SUCCESS) return;
    if (description) *description = raw.imgdata.other.desc;
    // Upright, and with the shape that oblong pixels give it.
    raw.adjust_sizes_info_only();
    file = std::make_unique<CRawFile>(path, raw.imgdata.sizes.iwidth, raw.imgdata.sizes.iheight);
  });
  return file;
}
