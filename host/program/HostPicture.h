// A photo as the host reads it: what it says of itself, and its pixels, upright.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "host/decoder/TiffReader.h"
#include "platform/Types.h"

class CPictureFile;

// Blue, green and red for each pixel. The uppermost row comes first, and each begins at 4 bytes.
struct Pixels {
  Pixels() = default;
  Pixels(int width, int height)
      : width(width), height(height), stride((width * 3 + 3) / 4 * 4), bytes(size_t(stride) * height) {}
  BYTE* At(int x, int y) { return bytes.data() + size_t(stride) * y + 3 * x; }
  const BYTE* At(int x, int y) const { return bytes.data() + size_t(stride) * y + 3 * x; }

  int width = 0, height = 0, stride = 0;
  std::vector<BYTE> bytes;
};

// A file's bytes, which come into memory only where somebody looks.
class CFileView {
 public:
  explicit CFileView(const std::string& path);
  ~CFileView();
  CFileView(const CFileView&) = delete;

  Bytes Get() const { return m_bytes; }

 private:
  Bytes m_bytes;
};

// Everything throws for files that can't be read.
class CHostPicture {
 public:
  explicit CHostPicture(const std::string& path);
  ~CHostPicture();

  SIZE GetSize() const { return m_size; }
  std::string GetDescription() const;
  // As large as fits, but never larger than the photo is.
  Pixels Decode(SIZE limits) const;

 private:
  TiffEntry FindEntry(uint16_t tag, std::vector<BYTE>& values) const;

  CFileView m_content;
  std::unique_ptr<CPictureFile> m_file;
  int m_nOrientation = 1;  // as cameras number the eight ways to hold them
  SIZE m_size;
};

// Its format's number, 0 when the host can't read such files.
DWORD FindPictureFormat(const std::string& path);

// Goes on while it answers true, and throws after a false.
using PictureProgress = std::function<bool(int percent)>;
void WriteJpeg(const Pixels& pixels, const std::string& path, const PictureProgress& progress = {});
