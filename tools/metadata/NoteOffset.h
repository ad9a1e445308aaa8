// A camera's private note within its file. Its offsets count from the file's TIFF header, which the exchanged
// metadata doesn't tell.
#pragma once

#include <string_view>

#include "metadata/MetadataItems.h"

// 0 when the file doesn't hold the note as it is.
inline int32_t FindNoteOffset(std::string_view file, const ExifMetadataItem& note) {
  using namespace std::string_view_literals;
  const size_t at = file.find({reinterpret_cast<const char*>(note.GetValuePointer()), note.GetSize()});
  if (at == file.npos) return 0;
  for (size_t header = at; header > 0; --header) {
    const std::string_view mark = file.substr(header - 1, 4);
    if (mark == "II*\0"sv || mark == "MM\0*"sv) return static_cast<int32_t>(at - header + 1);
  }
  return static_cast<int32_t>(at);
}
