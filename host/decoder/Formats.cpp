#include "host/decoder/Formats.h"

#include <algorithm>

#include "host/decoder/Failure.h"
#include "metadata/MetadataList.h"

namespace {

using namespace std::string_view_literals;
using namespace MetadataType;

constexpr GUID kKinds[] = {Exif, XmpPacket, Iptc};

const Format kFormats[] = {
    {FormatId("JPG\0"), "JPG", "JPEG 图像", "jpg\0jpeg\0jpe\0jfif\0", "\xFF\xD8\xFF"sv, {}, OpenJpeg, kKinds},
    {FormatId("PNG\0"), "PNG", "PNG 图像", "png\0", "\x89PNG\r\n\x1A\n"sv, {}, OpenPng, {kKinds, 2}},
    {FormatId("GIF\0"), "GIF", "GIF 图像", "gif\0", "GIF87a"sv, "GIF89a"sv, OpenGif, {}},
    {FormatId("TIFF"), "TIF", "TIFF 图像", "tif\0tiff\0", "II*\0"sv, "MM\0*"sv, OpenTiff, kKinds},
};

constexpr FailureText kErrors[] = {
    {CFailure::ForeignFile, "此文件不是 JPEG、PNG、GIF 或 TIFF 图像。"},
    {CFailure::DamagedFile, "图像文件已损坏。"},
    {CFailure::TooLarge, "图像太大，内存不足。"},
    {CFailure::NotWritten, "此模块不能保存图像。"},
};

}  // namespace

std::span<const Format> GetFormats() { return kFormats; }

const Format* FindFormat(DWORD id) {
  auto* found = std::find_if(std::begin(kFormats), std::end(kFormats), [&](auto& f) { return f.id == id; });
  return found == std::end(kFormats) ? nullptr : found;
}

const Format* FindFormat(Bytes file) {
  std::string_view start(reinterpret_cast<const char*>(file.data()), file.size());
  auto* found = std::find_if(std::begin(kFormats), std::end(kFormats), [&](auto& f) {
    return start.starts_with(f.signature) ||
           (!f.otherSignature.empty() && start.starts_with(f.otherSignature));
  });
  return found == std::end(kFormats) ? nullptr : found;
}

int GetMetadataKinds(DWORD formatId, int32_t* count, const GUID** kinds) {
  const Format* format = FindFormat(formatId);
  *count = format ? static_cast<int32_t>(format->metadata.size()) : 0;
  *kinds = *count ? format->metadata.data() : nullptr;
  return 0;
}

int GetErrorText(int32_t code, char* text, DWORD size) { return WordFailure(kErrors, code, text, size); }
