#include "plugins/DecoderPlugIn.h"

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
    HandleCrashOnFile(*library, request.name);
    return kCrashed;
  }
  if (result == 0) Quarantine::Get().RegisterOpenImage(*image, request);
  return result;
}

int ID_PlugIn::CloseImage(void* image) {
  // Forgotten first: once it is closed, another thread's image may get the same handle.
  const std::u16string path = Quarantine::Get().UnregisterOpenImage(image);
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;
  auto* close = reinterpret_cast<int (*)(void*)>(FindEntry(*library, "IDP_CloseImage"));
  int result = 0;
  if (Run(*library, [&] { result = close(image); })) return result;
  HandleCrashOnFile(*library, path.c_str());
  return GetKind().failed;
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
  HandleCrash(library.get(), image);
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

int ID_PlugIn::Complete(CPlugInLibrary& library, PlugInDescription& description) {
  if (!FindEntry(library, IDP_GetSupportedMetadata.name)) return 0;
  for (IDP_FormatInfoS& format : description.formats) {
    int32_t count = 0;
    const GUID* kinds = nullptr;
    int result = CallIn(library, nullptr, IDP_GetSupportedMetadata, format.id, &count, &kinds);
    if (result != 0) return result;
    if (count > 0 && kinds) format.metadataKinds.assign(kinds, kinds + count);
  }
  return 0;
}
