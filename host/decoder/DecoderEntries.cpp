// What the module's decoder face exports.
#include <algorithm>
#include <cstring>
#include <new>
#include <stdexcept>

#include "host/decoder/Failure.h"
#include "host/decoder/Formats.h"
#include "metadata/MetadataList.h"
#include "platform/files/AtomicFile.h"

#define ENTRY extern "C" __attribute__((visibility("default"))) int

namespace {

struct OpenImage {
  const Format* format = nullptr;
  std::string content;  // of a file that came by its name alone
  std::unique_ptr<CPictureFile> file;
  // Of a page that is asked for in steps.
  std::unique_ptr<CRowReader> rows;
  DWORD page = 0, rowsDone = 0;
};

CPictureFile& GetFile(void* image, DWORD page) {
  CPictureFile& file = *static_cast<OpenImage*>(image)->file;
  if (page >= file.CountPages()) throw CFailure{CFailure::NoSuchPage};
  return file;
}

struct ListRelease {
  void operator()(MD_MetadataList* list) const { list->Release(); }
};

// The kinds of metadata that the page has, for a caller who takes them.
void GiveKinds(const CPictureFile& file, DWORD page, DWORD flag, DWORD& flags, int32_t& count,
               HGLOBAL& kinds) {
  bool isWanted = flags & flag;
  flags &= ~flag;
  count = 0;
  kinds = nullptr;
  if (!isWanted) return;
  std::unique_ptr<MD_MetadataList, ListRelease> list(new CMetadataList);
  AddMetadata(file.FindMetadata(page), *list);
  std::vector<GUID> found(static_cast<size_t>(list->GetCount()));
  for (int i = 0; i < list->GetCount(); ++i) {
    MD_MetadataItem* item = list->GetItem(i);
    item->GetTypeId(&found[static_cast<size_t>(i)]);
    item->Release();
  }
  if (!file.ReadColorProfile(page).empty()) found.push_back(MetadataType::AuxiliaryBlob);
  if (found.empty()) return;
  kinds = GlobalAlloc(GPTR, found.size() * sizeof(GUID));
  if (!kinds) return;
  flags |= flag;
  count = static_cast<int32_t>(found.size());
  std::copy(found.begin(), found.end(), static_cast<GUID*>(kinds));
}

}  // namespace

ENTRY IDP_Init(PlugInHostInfo*) { return 0; }

ENTRY IDP_Free() { return 0; }

ENTRY IDP_GetPlugInInfo(PlugInInfo** info) {
  static std::vector<FormatRecord> records = [] {
    std::vector<FormatRecord> made;
    for (const Format& format : GetFormats()) {
      FormatRecord& record =
          made.emplace_back(FormatRecord{.id = format.id, .extensions = format.extensions});
      std::strncpy(record.description, format.description, sizeof record.description - 1);
      std::strncpy(record.shortName, format.name, sizeof record.shortName - 1);
    }
    return made;
  }();
  static PlugInInfo own{
      .name = "标准图像格式", .count = static_cast<int32_t>(records.size()), .records = records.data()};
  *info = &own;
  return 0;
}

ENTRY IDP_GetSupportedMetadata(DWORD formatId, int32_t* count, const GUID** kinds) {
  return GetMetadataKinds(formatId, count, kinds);
}

ENTRY IDP_GetError(int32_t code, char* text, DWORD size) { return GetErrorText(code, text, size); }

ENTRY IDP_OpenImageW(const IDP_OpenRequestS* request, void** result) {
  return Answer([&] {
    auto image = std::make_unique<OpenImage>();
    Bytes bytes(request->data, request->data ? request->size : 0);
    if (!request->data && request->name && !(request->flags & IDP_OPEN_MEMORY)) {
      image->content = platform::ReadFileContent(request->name).value_or("");
      bytes = {reinterpret_cast<const BYTE*>(image->content.data()), image->content.size()};
    }
    image->format = FindFormat(bytes);
    if (!image->format) throw CFailure{CFailure::ForeignFile};
    image->file = image->format->open(bytes);
    *result = image.release();
  });
}

ENTRY IDP_CloseImage(void* image) {
  delete static_cast<OpenImage*>(image);
  return 0;
}

ENTRY IDP_GetImageInfo(void* image, IDP_ImageInfoS* info) {
  constexpr DWORD kSeveralPages = 0x01, kHasKinds = 0x40;
  return Answer([&] {
    CPictureFile& file = GetFile(image, 0);
    PageShape shape = file.GetShape(0);
    DWORD pages = file.CountPages();
    *info = {.flags = (info->flags & kHasKinds) | (pages > 1 ? kSeveralPages : 0),
             .formatId = static_cast<OpenImage*>(image)->format->id,
             .width = shape.width,
             .height = shape.height,
             .bits = shape.bits,
             .samples = shape.samples,
             .pageCount = static_cast<int32_t>(pages)};
    GiveKinds(file, 0, kHasKinds, info->flags, info->kindCount, info->kinds);
  });
}

ENTRY IDP_GetPageInfo(void* image, DWORD page, IDP_PageInfoS* info) {
  constexpr DWORD kGrey = 0x02, kHasKinds = 0x800;
  return Answer([&] {
    CPictureFile& file = GetFile(image, page);
    PageShape shape = file.GetShape(page);
    *info = {.flags = (info->flags & kHasKinds) | (shape.IsGrey() ? kGrey : 0),
             .width = shape.width,
             .height = shape.height,
             .bits = shape.bits,
             .samples = shape.samples};
    GiveKinds(file, page, kHasKinds, info->flags, info->kindCount, info->kinds);
  });
}

// Into the file that the caller names.
ENTRY IDP_GetColorProfileW(void* image, const IDP_ColorProfileRequestS* request) {
  return Answer([&] {
    std::vector<BYTE> profile = GetFile(image, 0).ReadColorProfile(0);
    if (profile.empty()) throw CFailure{CFailure::NoProfile};
    std::string_view content(reinterpret_cast<const char*>(profile.data()), profile.size());
    if (!platform::ReplaceFileContent(request->fileName, content)) throw CFailure{CFailure::NotWritten};
  });
}

ENTRY IDP_PageDecode(void* image, const IDP_DecodeParamsS* params, IDP_DecodeResultS* result) {
  return Answer([&] {
    CPageWriter writer(*params);
    GetFile(image, params->page).Decode(params->page, writer);
    writer.Finish(*result);
  });
}

ENTRY IDP_PageDecodeStart(void* image, const IDP_DecodeParamsS* params, IDP_DecodeStartInfoS* start) {
  constexpr DWORD kDeep = 0x02;
  return Answer([&] {
    CPictureFile& file = GetFile(image, params->page);
    auto& open = *static_cast<OpenImage*>(image);
    open.rows = params->flags & kDeep ? nullptr : file.ReadRows(params->page, params->width, params->height);
    if (!open.rows) throw CFailure{CFailure::NotInSteps};
    open.page = params->page;
    open.rowsDone = 0;
    const PageShape& shape = open.rows->GetShape();
    *start = {.flags = IDP_ROWS_DOWN,
              .width = static_cast<int32_t>(shape.width),
              .height = static_cast<int32_t>(shape.height),
              .bits = GetBits(shape.layout),
              .colorCount = static_cast<int32_t>(shape.colors.size())};
    std::copy(shape.colors.begin(), shape.colors.end(), start->colors);
  });
}

ENTRY IDP_PageDecodeStep(void* image, IDP_DecodeStepS* step) {
  return Answer([&] {
    auto& open = *static_cast<OpenImage*>(image);
    // A failure ends the steps.
    std::unique_ptr<CRowReader> rows = std::move(open.rows);
    if (!rows || open.rowsDone == rows->GetShape().height) throw CFailure{CFailure::NotInSteps};
    const auto width = static_cast<int32_t>(rows->GetShape().width);
    const auto height = static_cast<int32_t>(rows->GetShape().height);
    const auto row = static_cast<int32_t>(open.rowsDone++);
    *step = {.area = {0, row, width, row + 1},
             .pixels = rows->ReadRow(),
             .done = row + 1,
             .total = height,
             .allDone = static_cast<int32_t>(open.page) * height + row + 1,
             .allTotal = static_cast<int32_t>(open.file->CountPages()) * height};
    open.rows = std::move(rows);
  });
}

ENTRY IDP_PageDecodeStop(void* image) {
  static_cast<OpenImage*>(image)->rows.reset();
  return 0;
}

ENTRY IDP_GetMetadataList(void* image, DWORD page, DWORD, uint64_t, MD_MetadataList* list) {
  return Answer([&] { AddMetadata(GetFile(image, page).FindMetadata(page), *list); });
}
