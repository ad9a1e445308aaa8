// Modules that open image files and decode their pages.
#pragma once

#include <algorithm>
#include <map>

#include "plugins/PlugIn.h"

// The exports of a decoder module beyond those that all modules have. Where the first argument is `void*`, it
// is an open image.
inline constexpr PlugInEntry<void*, IDP_ImageInfoS*> IDP_GetImageInfo{"IDP_GetImageInfo"};
inline constexpr PlugInEntry<void*, DWORD, IDP_PageInfoS*> IDP_GetPageInfo{"IDP_GetPageInfo"};
inline constexpr PlugInEntry<void*, IDP_DecodeParamsS*, IDP_DecodeResultS*> IDP_PageDecode{"IDP_PageDecode"};
inline constexpr PlugInEntry<void*, IDP_DecodeParamsS*, IDP_DecodeStartInfoS*> IDP_PageDecodeStart{
    "IDP_PageDecodeStart"};
inline constexpr PlugInEntry<void*, IDP_DecodeStepS*> IDP_PageDecodeStep{"IDP_PageDecodeStep"};
inline constexpr PlugInEntry<void*> IDP_PageDecodeStop{"IDP_PageDecodeStop"};
inline constexpr PlugInEntry<void*, DWORD, DWORD, uint64_t, MD_MetadataList*> IDP_GetMetadataList{
    "IDP_GetMetadataList"};
inline constexpr MetadataKindsEntry IDP_GetSupportedMetadata{"IDP_GetSupportedMetadata"};
inline constexpr PlugInEntry<int32_t, char*, DWORD> IDP_GetError{"IDP_GetError"};
inline constexpr PlugInEntry<void*> IDP_CreateView{"IDP_CreateView"};
inline constexpr PlugInEntry<void*, void*> IDP_PreTranslateMessage{"IDP_PreTranslateMessage"};
// Older ways to the metadata; their use is noted on the debugger channel.
inline constexpr PlugInEntry<void*, DWORD, void*> IDP_GetMetadata{"IDP_GetMetadata", 0, true};
inline constexpr PlugInEntry<void*> IDP_FreeMetadata{"IDP_FreeMetadata", 0, true};
inline constexpr PlugInEntry<void*, DWORD, void*, void*> IDP_GetEmbeddeddata{"IDP_GetEmbeddeddata", 0, true};
inline constexpr PlugInEntry<void*> IDP_FreeEmbeddeddata{"IDP_FreeEmbeddeddata", 0, true};
inline constexpr PlugInEntry<void*, void*> IDP_GetAudio{"IDP_GetAudio", 0, true};

class ID_PlugIn : public PlugIn {
 public:
  static constexpr int kQuarantined = -7, kCrashed = -12;

  explicit ID_PlugIn(std::u16string path) : PlugIn(kDecoderKind, std::move(path)) {}

  // Refuses a file in quarantine before any module sees it.
  int OpenImage(const IDP_OpenRequestS& request, void** image);
  int CloseImage(void* image);
  int GetColorProfile(void* image, const IDP_ColorProfileRequestS& request);

  // -1, without loading the module, when nothing is known of such an entry.
  int IsAutoRotated(void* image);
  int GetRAWRotateInfo(void* image, void* first, void* second);

  bool SupportsMetadata(DWORD formatId, const GUID& kind) {
    return std::ranges::count(GetMetadataKinds(IDP_GetSupportedMetadata, formatId), kind) > 0;
  }

  // What the decoder knows of a page, with a reference for the caller: an empty list when it fails.
  MD_MetadataList* ReadMetadataList(void* image, DWORD page, int* result);

 protected:
  int Complete(CPlugInLibrary& library, PlugInDescription& description) override;

 private:
  std::mutex m_imagesLock;
  std::multimap<void*, std::shared_ptr<CPlugInLibrary>> m_images;  // the open ones keep their module
};
