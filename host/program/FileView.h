// A file's bytes, which come into memory only where somebody looks.
#pragma once

#include <string>

#include "host/decoder/TiffReader.h"

// Throws for a file that can't be read, and for an empty one.
class CFileView {
 public:
  explicit CFileView(const std::string& path);
  ~CFileView();
  CFileView(const CFileView&) = delete;

  Bytes Get() const { return m_bytes; }

 private:
  Bytes m_bytes;
};
