#include "bench/LibExif.h"

#include <libexif/exif-data.h>

int CountLibExifLines(std::string_view block) {
  ExifData* photo = exif_data_new_from_data(reinterpret_cast<const unsigned char*>(block.data()),
                                            static_cast<unsigned>(block.size()));
  ExifMnoteData* note = exif_data_get_mnote_data(photo);
  const unsigned count = note ? exif_mnote_data_count(note) : 0;
  int lines = 0;
  char value[1024];
  for (unsigned i = 0; i < count; ++i)
    lines += exif_mnote_data_get_title(note, i) && exif_mnote_data_get_value(note, i, value, sizeof value);
  exif_data_unref(photo);
  return lines;
}
