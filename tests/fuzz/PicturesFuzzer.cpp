// A file's bytes as photos are opened, through the host's standard module: its pages, their pixels, and what
// is shown of their metadata.
#include "ShowMetadata.h"
#include "platform/GlobalMemory.h"
#include "plugins/Image.h"

static void DecodePages(const IDP_OpenRequestS& request) {
  void* opened = nullptr;
  ID_PlugIn* decoder = PlugInManager::Get().FindDecoderForFile(request, nullptr, &opened);
  if (!decoder) return;
  IDP_PageInfoS info{};
  for (DWORD page = 0; page < 3 && decoder->CallForImage(IDP_GetPageInfo, opened, page, &info) == 0; ++page) {
    if (uint64_t{info.width} * info.height > 1 << 18) continue;  // correct, but slow
    for (DWORD flags : {0x00, 0x02, 0x04}) {
      IDP_DecodeResultS result{};
      IDP_DecodeParamsS params{.flags = flags, .page = page};
      if (decoder->CallForImage(IDP_PageDecode, opened, &params, &result) == 0) GlobalFree(result.dib);
    }
  }
  decoder->CloseImage(opened);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  // GIF files keep no metadata, so XMP replaces what the others have.
  for (const char16_t* name : {u"a.jpg", u"a.gif"}) {
    IImage image(name, bytes, static_cast<DWORD>(size));
    for (int page = 0; page < 3 && image.SetCurrentPage(page) == 0; ++page)
      ShowMetadata(image.GetExifMetadata(-1), image.GetIptcMetadata(-1), image.GetQelMetadata(-1));
  }
  DecodePages({.flags = IDP_OPEN_MEMORY, .name = u"a.jpg", .data = bytes, .size = static_cast<DWORD>(size)});
  return 0;
}
