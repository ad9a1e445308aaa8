/*
 * Finds the encoder for a file by its extension, asks it which metadata kinds it supports for that
 * format, and turns the answer into one flag per kind. TIFF files are first tried as raw pictures,
 * since their extension doesn't tell. The two shorter functions put fixed kinds and options into
 * QueryMetadataWriteSupport.
 */
#include "plugins/MetadataWriteSupport.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "foundation/files/PathHelpers.h"
#include "foundation/text/ResourceStrings.h"
#include "metadata/MetadataList.h"
#include "platform/Errors.h"
#include "platform/files/Files.h"
#include "plugins/PlugInManager.h"

namespace {

// A TIFF file may be a raw picture of a camera, which another encoder writes.
IE_PlugIn* FindEncoderForRawTiff(const char16_t* path, int* formatIndex) {
  // Opening the file with the CR2 decoder is the test; the image is closed at once. If that fails,
  // null comes back with `formatIndex` untouched, and the caller keeps the encoder it had.
  PlugInManager& manager = PlugInManager::Get();
  ID_PlugIn* decoder = manager.FindDecoderByFormatId(kFormatCr2);
  void* image = nullptr;
  if (!decoder || decoder->OpenImage({.name = path}, &image) != 0) return nullptr;
  decoder->CloseImage(image);
  return manager.FindEncoderByExtension(u"cr2", formatIndex);
}

// Another program may have the file for a moment.
bool IsWritable(const char16_t* path) {
  // Three tries with 100 ms between them, so a locked file costs about 200 ms. Any other error,
  // such as a missing file or denied access, answers at once.
  for (int tries = 3;;) {
    HANDLE file = CreateFileW(path, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_EXISTING,
                              FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file != INVALID_HANDLE_VALUE) return CloseHandle(file);
    if (GetLastError() != ERROR_SHARING_VIOLATION || --tries == 0) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
}

}  // namespace

// `writable` needs room for as many flags as there are kinds. Set them beforehand, because some
// ways out leave them as they were.
bool QueryMetadataWriteSupport(const char16_t* path, std::span<const GUID> kinds, bool* writable,
                               bool nativeOnly, bool checkWritable, bool* isRawFamily) {
  if (isRawFamily) *isRawFamily = false;
  const char16_t* extension = path ? FindExtension(path) : nullptr;
  if (!extension || !*extension) return false;

  int formatIndex = 0;
  IE_PlugIn* encoder = PlugInManager::Get().FindEncoderByExtension(extension, &formatIndex);
  // Covers "tif" and "tiff" in any case.
  if (ToLower(extension).find(u"tif") != std::u16string::npos) {
    if (IE_PlugIn* rawEncoder = FindEncoderForRawTiff(path, &formatIndex)) encoder = rawEncoder;
  }
  std::vector<IEP_FormatInfoS> formats;
  if (encoder) formats = encoder->GetFormats();
  // Also the way out without an encoder, whose list stays empty; below this line `encoder` isn't
  // null.
  if (static_cast<size_t>(formatIndex) >= formats.size()) return false;
  if (isRawFamily) *isRawFamily = IsDngEncoderPlugIn(encoder) || IsRawDecoderPlugIn(encoder);

  const DWORD formatId = formats[formatIndex].id;
  const std::vector<GUID> known = encoder->GetMetadataKinds(
      nativeOnly ? IEP_GetNativelySupportedMetadata : IEP_GetSupportedMetadata, formatId);
  if (nativeOnly && known.empty()) return true;
  for (size_t i = 0; i < kinds.size(); ++i) writable[i] = std::ranges::count(known, kinds[i]) > 0;
  // The file is opened only if asked for and at least one flag is set.
  return !checkWritable || std::count(writable, writable + kinds.size(), true) == 0 || IsWritable(path);
}

void GetMetadataWriteSupport(const char16_t* path, bool nativeOnly, bool* exif, bool* iptc, bool* xmp,
                             bool* isRawFamily, bool checkWritable) {
  constexpr GUID kKinds[] = {MetadataType::Exif, MetadataType::Iptc, MetadataType::XmpPacket};
  // Starting from false makes a file without an encoder count as one that takes none of the three.
  bool writable[3] = {};
  QueryMetadataWriteSupport(path, kKinds, writable, nativeOnly, checkWritable, isRawFamily);
  *exif = writable[0];
  *iptc = writable[1];
  *xmp = writable[2];
}

// XMP is asked for but left out of the answer. A format that no encoder knows counts as read-only,
// and the file isn't tested for write access.
bool IsMetadataReadOnlyFormat(const char16_t* path, bool* isRawFamily) {
  bool exif, iptc, xmp;
  GetMetadataWriteSupport(path, true, &exif, &iptc, &xmp, isRawFamily, false);
  return !exif && !iptc;
}
