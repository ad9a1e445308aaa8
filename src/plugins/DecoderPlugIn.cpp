#include "plugins/DecoderPlugIn.h"

#include <algorithm>

#include "plugins/NarrowText.h"
#include "plugins/Quarantine.h"

int ID_PlugIn::OpenImage(const IDP_OpenRequestS& request, void** image) {
  if (Quarantine::Get().Contains(request)) return kQuarantined;
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;

  CNarrowText name(request.name);
  IDP_OpenRequestS narrow = request;
  narrow.name = name.Get();
  WideOrNarrow<const IDP_OpenRequestS*, void**> open(*library, "IDP_OpenImageW", "IDP_OpenImage");
  int result = 0;
  if (!Run(*library, [&] { result = open.function(open.isWide ? &request : &narrow, image); })) {
    HandleCrashOnFile(request.name);
    return kCrashed;
  }
  if (result == 0) Quarantine::Get().RegisterOpenImage(*image, request);
  return result;
}

int ID_PlugIn::CloseImage(void* image) {
  int result = CallForImage(PlugInEntry<void*>{"IDP_CloseImage"}, image);
  if (result != GetKind().missing) Quarantine::Get().UnregisterOpenImage(image);
  return result;
}

int ID_PlugIn::GetColorProfile(void* image, const IDP_ColorProfileRequestS& request) {
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;

  CNarrowText name(request.fileName);
  IDP_ColorProfileRequestS narrow = request;
  narrow.fileName = name.Get();
  WideOrNarrow<void*, const IDP_ColorProfileRequestS*> ask(*library, "IDP_GetColorProfileW",
                                                           "IDP_GetColorProfile");
  if (!ask.function) return GetKind().missing;
  int result = 0;
  if (Run(*library, [&] { result = ask.function(image, ask.isWide ? &request : &narrow); })) return result;
  HandleCrash(image);
  return kCrashed;
}

int ID_PlugIn::IsAutoRotated(void* image) {
  if (!AreEntryPointsResolved()) return -1;
  return CallForImage(PlugInEntry<void*>{"IDP_IsAutoRotated", -1}, image);
}

int ID_PlugIn::GetRAWRotateInfo(void* image, void* first, void* second) {
  if (!AreEntryPointsResolved()) return -1;
  return CallForImage(PlugInEntry<void*, void*, void*>{"IDP_GetRAWRotateInfo", -1}, image, first, second);
}

bool ID_PlugIn::SupportsMetadata(DWORD formatId, const GUID& kind) {
  int32_t count = 0;
  const GUID* kinds = nullptr;
  if (Call(IDP_GetSupportedMetadata, formatId, &count, &kinds) != 0 || count < 1 || !kinds) return false;
  return std::find(kinds, kinds + count, kind) != kinds + count;
}

int ID_PlugIn::Complete(PlugInDescription& description) {
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;
  if (!FindEntry(*library, IDP_GetSupportedMetadata.name)) return 0;
  for (IDP_FormatInfoS& format : description.formats) {
    int32_t count = 0;
    const GUID* kinds = nullptr;
    int result = CallIn(*library, nullptr, IDP_GetSupportedMetadata, format.id, &count, &kinds);
    if (result != 0) return result;
    if (count > 0 && kinds) format.metadataKinds.assign(kinds, kinds + count);
  }
  return 0;
}
