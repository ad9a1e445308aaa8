// What the module for the raw pictures of cameras exports.
#include <cstring>

#include "host/decoder/Failure.h"
#include "host/rawdecoder/RawNames.h"
#include "host/rawdecoder/RawPhoto.h"
#include "platform/files/AtomicFile.h"

#define ENTRY extern "C" __attribute__((visibility("default"))) int

namespace {

struct OpenPhoto {
  std::string content;  // of a file that came by its name alone
  std::unique_ptr<CRawPhoto> photo;
};

CRawPhoto& GetPhoto(void* image, DWORD page = 0) {
  if (page != 0) throw CFailure{CFailure::NoSuchPage};
  return *static_cast<OpenPhoto*>(image)->photo;
}

constexpr DWORD kBits = 16, kSamples = 3;

constexpr FailureText kErrors[] = {
    {CFailure::ForeignFile, "此文件不是可以显影的相机原始图像。"},
    {CFailure::DamagedFile, "图像文件已损坏。"},
    {CFailure::TooLarge, "图像太大，内存不足。"},
};

}  // namespace

ENTRY IDP_Init(PlugInHostInfo*) { return 0; }

ENTRY IDP_Free() { return 0; }

// The host knows a decoder for raw pictures by its name.
ENTRY IDP_GetPlugInInfo(PlugInInfo** info) {
  static FormatRecord records[] = {
      {.id = FormatId("CR2\0"), .description = "CR2 原始图像", .shortName = "Cr2", .extensions = kCr2Endings},
      {.id = FormatId("RAW "), .description = "相机原始图像", .shortName = "Raw", .extensions = kRawEndings}};
  static PlugInInfo own{.name = "RAW Plug-in", .count = std::size(records), .records = records};
  *info = &own;
  return 0;
}

ENTRY IDP_GetError(int32_t code, char* text, DWORD size) { return WordFailure(kErrors, code, text, size); }

ENTRY IDP_OpenImageW(const IDP_OpenRequestS* request, void** result) {
  return Answer([&] {
    auto image = std::make_unique<OpenPhoto>();
    std::span<const BYTE> bytes(request->data, request->data ? request->size : 0);
    if (!request->data && request->name && !(request->flags & IDP_OPEN_MEMORY)) {
      image->content = platform::ReadFileContent(request->name).value_or("");
      bytes = {reinterpret_cast<const BYTE*>(image->content.data()), image->content.size()};
    }
    if (bytes.empty()) throw CFailure{CFailure::ForeignFile};
    image->photo = std::make_unique<CRawPhoto>(bytes);
    *result = image.release();
  });
}

ENTRY IDP_CloseImage(void* image) {
  delete static_cast<OpenPhoto*>(image);
  return 0;
}

ENTRY IDP_GetImageInfo(void* image, IDP_ImageInfoS* info) {
  return Answer([&] {
    const CRawPhoto& photo = GetPhoto(image);
    *info = {.formatId = photo.GetFormatId(),
             .width = photo.GetWidth(),
             .height = photo.GetHeight(),
             .bits = kBits,
             .samples = kSamples,
             .pageCount = 1};
  });
}

ENTRY IDP_GetPageInfo(void* image, DWORD page, IDP_PageInfoS* info) {
  return Answer([&] {
    const CRawPhoto& photo = GetPhoto(image, page);
    *info = {.width = photo.GetWidth(), .height = photo.GetHeight(), .bits = kBits, .samples = kSamples};
  });
}

ENTRY IDP_PageDecode(void* image, const IDP_DecodeParamsS* params, IDP_DecodeResultS* result) {
  return Answer([&] { GetPhoto(image, params->page).Decode(*params, *result); });
}

// Developed pictures are upright already.
ENTRY IDP_IsAutoRotated(void*) { return 0; }
