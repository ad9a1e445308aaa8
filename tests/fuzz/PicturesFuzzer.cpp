// A file's bytes through the host's standard decoder: its pages, their pixels, and what is shown of their
// metadata.
#include "ShowMetadata.h"
#include "platform/GlobalMemory.h"
#include "plugins/PlugInRecords.h"

extern "C" {
int IDP_OpenImageW(const IDP_OpenRequestS*, void**);
int IDP_CloseImage(void*);
int IDP_GetPageInfo(void*, DWORD, IDP_PageInfoS*);
int IDP_PageDecode(void*, const IDP_DecodeParamsS*, IDP_DecodeResultS*);
int IDP_GetMetadataList(void*, DWORD, DWORD, uint64_t, MD_MetadataList*);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  void* image = nullptr;
  IDP_OpenRequestS request{.flags = IDP_OPEN_MEMORY, .data = bytes, .size = static_cast<DWORD>(size)};
  if (IDP_OpenImageW(&request, &image) != 0) return 0;
  IDP_PageInfoS info{};
  for (DWORD page = 0; page < 3 && IDP_GetPageInfo(image, page, &info) == 0; ++page) {
    auto* list = new CMetadataList;
    IDP_GetMetadataList(image, page, 0, 0, list);
    ShowMetadata(list);
    list->Release();
    if (uint64_t{info.width} * info.height > 1 << 18) continue;  // correct, but slow
    for (DWORD flags : {0x00, 0x02, 0x04}) {
      IDP_DecodeResultS result{};
      IDP_DecodeParamsS params{.flags = flags, .page = page};
      if (IDP_PageDecode(image, &params, &result) == 0) GlobalFree(result.dib);
    }
  }
  IDP_CloseImage(image);
  return 0;
}
