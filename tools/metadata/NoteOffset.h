// A camera's private note within its file. Its offsets count from the file's TIFF header, which the exchanged
// metadata doesn't tell.
#pragma once

#include <algorithm>
#include <string_view>

#include "metadata/MetadataItems.h"

// 0 when the file doesn't hold the note as it is.
inline int32_t FindNoteOffset(std::string_view file, const ExifMetadataItem& note) {
  using namespace std::string_view_literals;
  const size_t at = file.find({reinterpret_cast<const char*>(note.GetValuePointer()), note.GetSize()});
  if (at == file.npos) return 0;
  size_t header = 0;
  for (std::string_view mark : {"II*\0"sv, "MM\0*"sv}) {
    if (size_t found = file.rfind(mark, at); found != file.npos) header = std::max(header, found);
  }
  return static_cast<int32_t>(at - header);
}
