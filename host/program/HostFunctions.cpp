#include "host/program/HostFunctions.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "host/decoder/Failure.h"
#include "host/program/HostPicture.h"
#include "host/program/WriteJpeg.h"
#include "platform/GlobalMemory.h"
#include "platform/files/Paths.h"
#include "platform/gdi/BitmapHeaders.h"
#include "platform/text/Unicode.h"

namespace {

std::string ToLocal(const char* path) { return platform::LocalPath(platform::Utf16(path)); }

// Nothing but a number crosses the border.
template <class Work>
int Answer(const Work& work) noexcept {
  try {
    work();
    return 0;
  } catch (CFailure failure) {
    return failure.code;
  } catch (...) {
    return -1;
  }
}

int GetImageInfo(const char* path, HostImageInfo* info) {
  return Answer([&] {
    SIZE size = CHostPicture(ToLocal(path), CHostPicture::WithoutPixels).GetSize();
    info->width = size.cx;
    info->height = size.cy;
  });
}

HGLOBAL PackBitmap(const Pixels& pixels) {
  BITMAPINFOHEADER header = {.biSize = sizeof(header),
                             .biWidth = pixels.width,
                             .biHeight = pixels.height,
                             .biPlanes = 1,
                             .biBitCount = 24};
  auto* block = static_cast<BYTE*>(GlobalAlloc(GPTR, sizeof(header) + pixels.bytes.size()));
  if (!block) throw CFailure{CFailure::TooLarge};
  std::memcpy(block, &header, sizeof(header));
  BYTE* row = block + sizeof(header);
  for (int y = pixels.height - 1; y >= 0; --y, row += pixels.stride)
    std::memcpy(row, pixels.At(0, y), static_cast<size_t>(pixels.stride));
  return block;
}

int GetThumbnail(const char* path, HostThumbnailRequest* request) {
  return Answer([&] {
    SIZE limits = {static_cast<LONG>(request->width), static_cast<LONG>(request->height)};
    request->bitmap = PackBitmap(CHostPicture(ToLocal(path)).Decode(limits));
  });
}

int GetMetadataValue(const char* path, int, HostMetadataRequest* request) {
  constexpr DWORD kText = 1;
  return Answer([&] {
    if (std::strcmp(request->name, "Description") != 0) throw CFailure{CFailure::NoSuchPage};
    std::string text = CHostPicture(ToLocal(path), CHostPicture::WithoutPixels).GetDescription();
    request->value = HeapAlloc(GetProcessHeap(), 0, text.size() + 1);
    if (!request->value) throw CFailure{CFailure::TooLarge};
    std::memcpy(request->value, text.c_str(), text.size() + 1);
    request->type = kText;
  });
}

// Named after the photo, since the name goes out with it.
std::string MakeTemporaryFile(const std::string& photo) {
  std::string name = std::filesystem::path(photo).stem();
  if (name.size() > 100) name = "photo";
  const std::filesystem::path folder = std::filesystem::temp_directory_path();
  std::string path = folder / (name + ".jpg");
  int file = open(path.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600);
  if (file < 0) {  // somebody has one of that name
    path = folder / (name + "-XXXXXX.jpg");
    file = mkstemps(path.data(), 4);
  }
  if (file < 0) throw CFailure{CFailure::NotWritten};
  close(file);
  return path;
}

int ConvertToJpeg(const char* path, const DWORD* limits, int, char* written, HostProgress progress,
                  void* context) {
  return Answer([&] {
    SIZE size = {static_cast<LONG>(limits[0]), static_cast<LONG>(limits[1])};
    std::string photo = ToLocal(path);
    CHostPicture picture(photo);
    auto goOn = [&](int percent) { return !progress || progress(context, percent); };
    Pixels pixels = picture.Decode(size, [&](int percent) { return goOn(percent / 2); });
    pixels.colorProfile = picture.ReadColorProfile();
    std::string target = MakeTemporaryFile(photo), drive = platform::Utf8(platform::DrivePath(target));
    if (drive.size() >= MAX_PATH) {
      std::filesystem::remove(target);
      throw CFailure{CFailure::NotWritten};
    }
    WriteJpeg(pixels, target, [&](int percent) { return goOn(50 + percent / 2); });
    std::strcpy(written, drive.c_str());
  });
}

int RefuseUnknownCall() { return -1; }

}  // namespace

HostCallbacks GetHostFunctions() {
  HostCallbacks callbacks;
  void* refuse = reinterpret_cast<void*>(RefuseUnknownCall);
  std::fill_n(reinterpret_cast<void**>(&callbacks), sizeof(callbacks) / sizeof(void*), refuse);
  callbacks.GetImageInfo = GetImageInfo;
  callbacks.GetThumbnail = GetThumbnail;
  callbacks.GetMetadataValue = GetMetadataValue;
  callbacks.ConvertToJpeg = ConvertToJpeg;
  return callbacks;
}

CSelection::CSelection(const std::vector<std::string>& photos) {
  for (const std::string& photo : photos)
    m_paths.push_back(platform::Utf8(platform::DrivePath(std::filesystem::absolute(photo).native())));
  for (size_t i = 0; i < photos.size(); ++i) {
    HostItem item = {};
    item.path = m_paths[i].c_str();
    item.format = FindPictureFormat(photos[i]);
    m_items.push_back(item);
  }
}
