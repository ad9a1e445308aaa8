// What the module's encoder face exports. It tells which metadata the formats keep; nothing is written
// through it.
#include <cstring>

#include "host/decoder/Failure.h"
#include "host/decoder/Formats.h"

#define ENTRY extern "C" __attribute__((visibility("default"))) int

ENTRY IEP_Init(PlugInHostInfo*) { return 0; }

ENTRY IEP_Free() { return 0; }

ENTRY IEP_GetPlugInInfo(PlugInInfo** info) {
  static std::vector<IEP_FormatInfoS> records = [] {
    std::vector<IEP_FormatInfoS> made;
    for (const Format& format : GetFormats()) {
      IEP_FormatInfoS& record = made.emplace_back(IEP_FormatInfoS{.id = format.id});
      std::strncpy(record.description, format.description, sizeof record.description - 1);
      std::strncpy(record.shortName, format.name, sizeof record.shortName - 1);
      std::strncpy(record.extension, format.extensions, sizeof record.extension - 1);
    }
    return made;
  }();
  static PlugInInfo own{
      .name = "标准图像格式", .count = static_cast<int32_t>(records.size()), .records = records.data()};
  *info = &own;
  return 0;
}

ENTRY IEP_GetSupportedMetadata(DWORD formatId, int32_t* count, const GUID** kinds) {
  return GetMetadataKinds(formatId, count, kinds);
}

ENTRY IEP_GetNativelySupportedMetadata(DWORD formatId, int32_t* count, const GUID** kinds) {
  return GetMetadataKinds(formatId, count, kinds);
}

ENTRY IEP_GetError(int32_t code, char* text, DWORD size) { return GetErrorText(code, text, size); }

ENTRY IEP_GetValidPixelFormats(DWORD, void*, void*, void*) { return CFailure::NotWritten; }

ENTRY IEP_ImageEncodeW(const IEP_TargetS*, void*, void*, const IEP_EncodeInfoS*, void*) {
  return CFailure::NotWritten;
}
