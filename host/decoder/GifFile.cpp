// GIF files, with each frame drawn over those before it.
#include <gif_lib.h>

#include <algorithm>
#include <cstring>

#include "host/decoder/Failure.h"
#include "host/decoder/PictureFile.h"

namespace {

// How a frame is drawn, and what becomes of it before the next one.
struct Frame {
  DWORD left, top, width, height;
  bool isInterlaced;
  GraphicsControlBlock control;
  std::vector<RGBQUAD> colors;

  bool Covers(DWORD canvasWidth, DWORD canvasHeight) const {
    return !left && !top && width >= canvasWidth && height >= canvasHeight;
  }
};

// Reads frame after frame. The library's own way to read all at once would believe any size that a file
// tells.
class CGifReader {
 public:
  explicit CGifReader(Bytes file) : m_rest(file) {
    m_gif = DGifOpen(this, Read, nullptr);
    if (!m_gif) throw CFailure{CFailure::DamagedFile};
  }
  ~CGifReader() { DGifCloseFile(m_gif, nullptr); }
  CGifReader(const CGifReader&) = delete;

  DWORD GetWidth() const { return static_cast<DWORD>(m_gif->SWidth); }
  DWORD GetHeight() const { return static_cast<DWORD>(m_gif->SHeight); }

  // False behind the last one. Then its pixels must be read or skipped.
  bool ReadFrame(Frame& frame);
  void SkipPixels();
  // Calls back with each row and its number, not always in their order.
  template <class Use>
  void ReadPixels(const Frame& frame, const Use& use);

 private:
  static int Read(GifFileType* gif, GifByteType* out, int size) {
    Bytes& rest = static_cast<CGifReader*>(gif->UserData)->m_rest;
    size_t count = std::min<size_t>(size, rest.size());
    std::copy_n(rest.data(), count, out);
    rest = rest.subspan(count);
    return static_cast<int>(count);
  }
  static void Check(int result) {
    if (result == GIF_ERROR) throw CFailure{CFailure::DamagedFile};
  }

  Bytes m_rest;
  GifFileType* m_gif;
};

bool CGifReader::ReadFrame(Frame& frame) {
  frame.control = {.TransparentColor = NO_TRANSPARENT_COLOR};
  for (GifRecordType type = UNDEFINED_RECORD_TYPE; type != IMAGE_DESC_RECORD_TYPE;) {
    if (m_rest.empty()) return false;  // many files lack their end mark
    Check(DGifGetRecordType(m_gif, &type));
    if (type == TERMINATE_RECORD_TYPE) return false;
    if (type != EXTENSION_RECORD_TYPE) continue;
    int kind = 0;
    GifByteType* block = nullptr;
    Check(DGifGetExtension(m_gif, &kind, &block));
    if (kind == GRAPHICS_EXT_FUNC_CODE && block)
      DGifExtensionToGCB(std::min<size_t>(block[0], 4), block + 1, &frame.control);
    while (block) Check(DGifGetExtensionNext(m_gif, &block));
  }
  Check(DGifGetImageDesc(m_gif));
  const GifImageDesc& image = m_gif->Image;
  frame.left = static_cast<DWORD>(image.Left), frame.top = static_cast<DWORD>(image.Top);
  frame.width = static_cast<DWORD>(image.Width), frame.height = static_cast<DWORD>(image.Height);
  frame.isInterlaced = image.Interlace;
  frame.colors = GreyRamp(8);
  if (const ColorMapObject* map = image.ColorMap ? image.ColorMap : m_gif->SColorMap) {
    std::transform(map->Colors, map->Colors + std::min(map->ColorCount, 256), frame.colors.begin(),
                   [](GifColorType c) {
                     return RGBQUAD{c.Blue, c.Green, c.Red, 0};
                   });
  }
  return true;
}

void CGifReader::SkipPixels() {
  int codeSize = 0;
  GifByteType* block = nullptr;
  Check(DGifGetCode(m_gif, &codeSize, &block));
  while (block) Check(DGifGetCodeNext(m_gif, &block));
}

template <class Use>
void CGifReader::ReadPixels(const Frame& frame, const Use& use) {
  if (!frame.width || !frame.height) return SkipPixels();  // their data stands there all the same
  constexpr struct { DWORD first, step; } kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}, {0, 1}};
  std::vector<BYTE> row(frame.width);
  auto readPass = [&](auto pass) {
    for (DWORD y = pass.first; y < frame.height; y += pass.step) {
      Check(DGifGetLine(m_gif, row.data(), static_cast<int>(frame.width)));
      use(y, row);
    }
  };
  if (frame.isInterlaced)
    std::for_each_n(kPasses, 4, readPass);
  else
    readPass(kPasses[4]);
}

// What the frames before a page have left, and the page on it.
class CCanvas {
 public:
  CCanvas(DWORD width, DWORD height) : m_nWidth(width), m_nHeight(height), m_pixels(size_t{width} * height) {}

  void Draw(CGifReader& gif, const Frame& frame) {
    if (frame.control.DisposalMode == DISPOSE_PREVIOUS) m_saved = m_pixels;
    gif.ReadPixels(frame, [&](DWORD y, const std::vector<BYTE>& row) {
      ForEachPixel(frame, y, [&](DWORD x, RGBQUAD& pixel) {
        if (row[x] == frame.control.TransparentColor) return;
        pixel = frame.colors[row[x]];
        pixel.rgbReserved = 0xFF;
      });
    });
  }
  void Dispose(const Frame& frame) {
    if (frame.control.DisposalMode == DISPOSE_PREVIOUS) m_pixels.swap(m_saved);
    if (frame.control.DisposalMode != DISPOSE_BACKGROUND) return;
    for (DWORD y = 0; y < frame.height; ++y)
      ForEachPixel(frame, y, [](DWORD, RGBQUAD& pixel) { pixel = {}; });
  }
  const RGBQUAD* GetRow(DWORD y) const { return m_pixels.data() + size_t{m_nWidth} * y; }

 private:
  // The pixels of a frame's row that lie on the canvas.
  template <class Use>
  void ForEachPixel(const Frame& frame, DWORD y, const Use& use) {
    if (frame.top + y >= m_nHeight || frame.left >= m_nWidth) return;
    RGBQUAD* row = m_pixels.data() + size_t{m_nWidth} * (frame.top + y) + frame.left;
    for (DWORD x = 0, end = std::min(frame.width, m_nWidth - frame.left); x < end; ++x) use(x, row[x]);
  }

  const DWORD m_nWidth, m_nHeight;
  std::vector<RGBQUAD> m_pixels, m_saved;
};

class CGifFile : public CPictureFile {
 public:
  explicit CGifFile(Bytes file);

  DWORD CountPages() const override { return static_cast<DWORD>(m_shapes.size()); }
  PageShape GetShape(DWORD page) override { return m_shapes[page]; }
  void Decode(DWORD page, CPageWriter& writer) override;
  MetadataBlocks FindMetadata(DWORD) const override { return {}; }

 private:
  // Where the last page was left, so that a caller who takes them in turn waits for each frame once.
  struct Player {
    Player(Bytes file, const PageShape& shape) : gif(file), canvas(shape.width, shape.height) {}

    CGifReader gif;
    CCanvas canvas;
    Frame frame;
    DWORD framesDrawn = 0;
  };

  Bytes m_file;
  std::vector<PageShape> m_shapes;
  std::unique_ptr<Player> m_pPlayer;
};

CGifFile::CGifFile(Bytes file) : m_file(file) {
  CGifReader gif(file);
  Frame frame;
  try {
    while (gif.ReadFrame(frame)) {
      PageShape shape{.width = gif.GetWidth(), .height = gif.GetHeight(), .samples = 1};
      bool isWhole = m_shapes.empty() && frame.Covers(shape.width, shape.height) &&
                     frame.control.TransparentColor == NO_TRANSPARENT_COLOR;
      shape.layout = isWhole ? Layout::Index8 : Layout::Bgra32;
      if (isWhole) shape.colors = frame.colors;
      m_shapes.push_back(std::move(shape));
      gif.SkipPixels();
    }
  } catch (CFailure) {  // the frames before the damage can be shown
  }
  if (m_shapes.empty()) throw CFailure{CFailure::DamagedFile};
}

void CGifFile::Decode(DWORD page, CPageWriter& writer) {
  const PageShape& shape = m_shapes[page];
  CheckSize(uint64_t{shape.width} * shape.height, m_file.size());
  writer.Start(shape);
  if (shape.layout == Layout::Index8) {
    CGifReader gif(m_file);
    Frame frame;
    gif.ReadFrame(frame);
    gif.ReadPixels(frame, [&](DWORD y, const std::vector<BYTE>& row) {
      if (y < shape.height) writer.Put(y, row.data());
    });
    return;
  }
  auto player = std::move(m_pPlayer);  // gone if a frame fails
  if (!player || player->framesDrawn > page) player = std::make_unique<Player>(m_file, shape);
  while (player->framesDrawn <= page) {
    if (player->framesDrawn) player->canvas.Dispose(player->frame);
    player->gif.ReadFrame(player->frame);
    player->canvas.Draw(player->gif, player->frame);
    ++player->framesDrawn;
  }
  for (DWORD y = 0; y < shape.height; ++y) writer.Put(y, player->canvas.GetRow(y));
  m_pPlayer = std::move(player);
}

}  // namespace

std::unique_ptr<CPictureFile> OpenGif(Bytes file) { return std::make_unique<CGifFile>(file); }
