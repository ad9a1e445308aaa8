// Modules that write images.
#pragma once

#include "plugins/PlugIn.h"

// Exports that are called by one name only. The encode calls with file names or text records
// aren't listed, because CallEncode looks them up itself and has to try the name with a W as well.
inline constexpr PlugInEntry<int32_t, char*, DWORD> IEP_GetError{"IEP_GetError"};
inline constexpr PlugInEntry<DWORD, void*, void*> IEP_GetDefaultEncodeParams{"IEP_GetDefaultEncodeParams"};
inline constexpr PlugInEntry<DWORD, void*, void*> IEP_ShowEncodeParamsDialog{"IEP_ShowEncodeParamsDialog"};
inline constexpr PlugInEntry<DWORD, void*, void*, void*> IEP_GetValidPixelFormats{"IEP_GetValidPixelFormats"};
inline constexpr PlugInEntry<void*, void*> IEP_ImageEncodeFinish{"IEP_ImageEncodeFinish"};
inline constexpr MetadataKindsEntry IEP_GetSupportedMetadata{"IEP_GetSupportedMetadata"};
inline constexpr MetadataKindsEntry IEP_GetNativelySupportedMetadata{"IEP_GetNativelySupportedMetadata"};
inline constexpr PlugInEntry<void*> IEP_SetEncodingInfo{"IEP_SetEncodingInfo"};
// Older ways to hand over extras. The final true has their use noted on the debugger channel, as
// with the old entries of decoders.
inline constexpr PlugInEntry<void*, DWORD, void*, void*> IEP_SetAudio{"IEP_SetAudio", 0, true};
inline constexpr PlugInEntry<void*, DWORD, void*, void*> IEP_SetMetadata{"IEP_SetMetadata", 0, true};
inline constexpr PlugInEntry<void*, DWORD, void*, void*> IEP_SetColorProfile{"IEP_SetColorProfile", 0, true};

class IE_PlugIn : public PlugIn {
 public:
  // The host's own format is offered only where the host allows it.
  IE_PlugIn(std::u16string path, bool ownFormatAllowed)
      : PlugIn(kEncoderKind, std::move(path)), m_ownFormatAllowed(ownFormatAllowed) {}

  // Returns copies, so the caller's list stays valid when the module's description goes; it is
  // empty when there is no description.
  std::vector<IEP_FormatInfoS> GetFormats() const;

  // What stands for the picture and its settings is between the caller and the module.
  int ImageEncode(const IEP_TargetS& target, void* image, void* settings, const IEP_EncodeInfoS& info,
                  void* last);
  int ImageEncodeToBuffer(const IEP_BufferTargetS& target, void* image, void* settings,
                          const IEP_EncodeInfoS& info, void* last);
  // Takes the target once; ImageEncodePage has no parameter for it.
  int ImageEncodeStart(DWORD formatId, const IEP_TargetS& target, void* settings, void* last);
  int ImageEncodePage(void* encoder, DWORD page, void* image, const IEP_EncodeInfoS& info, void* last);
  int SetMetadataList(const char16_t* fileName, DWORD value, void* list, void* last);

 protected:
  bool ShowsFormat(const char* shortName) const override;

 private:
  // The argument types must be spelled out at the call, while those of the two callables are
  // deduced. The body is in the .cpp file, so only code there can use it.
  template <class... Arguments, class Wide, class Narrow>
  int CallEncode(const char* name, const Wide& wide, const Narrow& narrow);

  // Fixed for the life of the object, so ShowsFormat can read it from any thread without a lock.
  const bool m_ownFormatAllowed;
};
