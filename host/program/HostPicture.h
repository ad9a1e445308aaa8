// A photo as the host reads it: what it says of itself, and its pixels, upright.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "host/decoder/TiffReader.h"
#include "host/program/Pixels.h"
#include "platform/Types.h"

class CPictureFile;

// Everything throws for files that can't be read.
class CHostPicture {
 public:
  enum Use { Everything, WithoutPixels, SizeAlone };
  explicit CHostPicture(const std::string& path, Use use = Everything);
  ~CHostPicture();

  SIZE GetSize() const { return m_size; }
  std::string GetDescription() const;
  // As large as fits, but never larger than the photo is.
  Pixels Decode(SIZE limits, const PictureProgress& progress = {}) const;
  // What tells how the decoded colours look; empty for the usual ones.
  std::vector<BYTE> ReadColorProfile() const;

 private:
  void Open();
  void ReadSize();
  TiffEntry FindEntry(uint16_t tag, std::vector<BYTE>& values) const;

  std::string m_content, m_rawDescription;
  std::unique_ptr<CPictureFile> m_file;
  int m_nOrientation = 1;  // as cameras number the eight ways to hold them
  SIZE m_size = {};
};

// Whether a JPEG file has ended before its picture.
bool IsTornJpeg(const std::string& path);

// Its format's number, 0 when the host can't read such files.
DWORD FindPictureFormat(const std::string& path);
