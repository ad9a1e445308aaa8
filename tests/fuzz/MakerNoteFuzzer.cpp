// A camera's private note, and the smaller one that is made of the entries that were shown. The first two
// bytes choose the camera, the byte order and where offsets count from.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "ShowMetadata.h"
#include "metadata/makernotes/MakerNote.h"

using namespace std::string_literals;

namespace {

// A model each whose notes are laid out in a way of their own, and how the notes begin.
const struct Camera {
  const char16_t *make, *model;
  std::string header;
  bool isRepeatable = true;
} kCameras[] = {
    {u"SAMSUNG", u"NX10", ""},
    {u"SAMSUNG", u"GX10", "AOC\0MM"s},
    {u"Panasonic", u"DMC-FZ10", "Panasonic\0\0\0"s},
    {u"Panasonic", u"DMC-GF1", "Panasonic\0\0\0"s},
    {u"SONY", u"DSLR-A700", "SONY DSC \0\0\0"s},
    {u"SONY", u"DSLR-A230", ""},
    {u"SONY", u"NEX-5", ""},
    {u"SONY EPSON", u"NEX-5", "", false},  // read as both
    {u"SEIKO EPSON CORP.", u"", "EPSON\0\1\0"s},
    {u"OLYMPUS", u"", "OLYMP\0\1\0"s},
    {u"NIKON", u"", "Nikon\0\1\0"s},
    {u"NIKON", u"", "Nikon\0\2\0\0\0II*\0\10\0\0\0"s},
    {u"NIKON", u"", ""},
    {u"CASIO", u"", ""},
    {u"FUJIFILM", u"", "FUJIFILM\14\0\0\0"s, false},  // its new note has no header
    {u"Canon", u"", ""},
    {u"Minolta Co., Ltd.", u"", ""},
    {u"PENTAX", u"PENTAX Optio 550", "PENTAX \0II"s},
    {u"Acme", u"", ""},
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  if (size < 2) return 0;
  const Camera& camera = kCameras[bytes[0] % std::size(kCameras)];
  const uint32_t littleEndian = bytes[1] & 1;
  const int32_t base = bytes[1] & 2 ? 100 : 0;
  std::vector<uint8_t> note(camera.header.begin(), camera.header.end());
  if (bytes[1] & 4) {  // a number of entries that is hard to guess: half of the bytes are theirs
    const auto count = static_cast<uint8_t>(std::min<size_t>(size / 24 + 1, 200));
    note.insert(note.end(), {littleEndian ? count : uint8_t{0}, littleEndian ? uint8_t{0} : count});
  }
  note.insert(note.end(), bytes + 2, bytes + size);

  const uint16_t speed = 200;
  ExifMetadata photo;
  photo.Add(new ExifMetadataItem(34855, ExifType::Short, &speed, 2));
  uint8_t* blob = nullptr;
  uint32_t blobSize;
  auto decode = [&](int32_t base, uint8_t** blobOut) {
    Table<char16_t> names, values;
    names.m_bOwnsItems = values.m_bOwnsItems = TRUE;
    MakerNoteMake make;
    DecodeMakerNoteData(&photo, note.data(), static_cast<uint32_t>(note.size()), camera.make, camera.model,
                        base, littleEndian, nullptr, names, values, &make, 1, blobOut, &blobSize);
    if (names.m_nCount != values.m_nCount) std::abort();
    return names.m_nCount;
  };
  const int lines = decode(base, &blob);
  if (!blob) return 0;
  note.assign(blob, blob + blobSize);
  delete[] blob;
  const bool isNikon = camera.make == u"NIKON"s && !camera.header.empty();
  const int linesAgain = decode(isNikon ? base : 0, &blob);
  delete[] blob;
  if (linesAgain != lines && camera.isRepeatable) std::abort();
  return 0;
}
