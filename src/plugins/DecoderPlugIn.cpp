/*
 * Calls the exports of a decoder module while holding a reference to its library; where the
 * module's code goes through Run, a crash comes back as an error code. OpenImage enters an image
 * both with the quarantine and in m_images, and CloseImage takes it out of both before the module
 * sees the handle again. Each opened image must therefore go back through CloseImage, or its
 * library stays referenced.
 */
#include "plugins/DecoderPlugIn.h"

#include <utility>

#include "metadata/MetadataList.h"
#include "plugins/MetadataCheck.h"
#include "plugins/NarrowText.h"
#include "plugins/Quarantine.h"

int ID_PlugIn::OpenImage(const IDP_OpenRequestS& request, void** image) {
  if (Quarantine::Get().Contains(request)) return kQuarantined;
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;

  CNarrowText name(request.name);
  // The narrow record points into name, so both must live until the call is over. Which record is
  // passed depends on the entry that the module offers.
  IDP_OpenRequestS narrow = request;
  narrow.name = name.Get();
  WideOrNarrow<const IDP_OpenRequestS*, void**> open(*library, "IDP_OpenImageW", "IDP_OpenImage");
  int result = 0;
  if (!Run(*library, [&] { result = open.function(open.isWide ? &request : &narrow, image); })) {
    HandleCrashOnFile(*library, request.name);
    return kCrashed;
  }
  if (result != 0) return result;
  try {
    Quarantine::Get().RegisterOpenImage(*image, request);
    std::lock_guard guard(m_imagesLock);
    m_images.emplace(*image, std::move(library));
  } catch (...) {
    // If the bookkeeping throws, the image is closed here, and the caller's pointer is already
    // null by then, so nobody can close it twice.
    CloseImage(std::exchange(*image, nullptr));
    throw;
  }
  return 0;
}

int ID_PlugIn::CloseImage(void* image) {
  // Forgotten first: once it is closed, another thread's image may get the same handle.
  const std::u16string path = Quarantine::Get().UnregisterOpenImage(image);
  // Leaves the map under the lock but is destroyed after it: dropping the last reference destroys
  // the library object, which shouldn't happen with the lock held or while the module is still
  // closing the image.
  decltype(m_images)::node_type opener;  // until the end of the call
  {
    std::lock_guard guard(m_imagesLock);
    if (auto found = m_images.find(image); found != m_images.end()) opener = m_images.extract(found);
  }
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

MD_MetadataList* ID_PlugIn::ReadMetadataList(void* image, DWORD page, int* result) {
  auto* list = new CMetadataList;
  *result = GetKind().failed;
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return list;
  *result = CallIn(*library, nullptr, IDP_GetMetadataList, image, page, 0u, uint64_t{0}, list);
  // An empty list needs no check and goes out with the module's own result.
  if (list->GetCount() == 0) return list;
  bool isWhole = false;
  // The check walks through items that the module filled in, so it runs guarded like a call. After
  // a failed call it is skipped, and isWhole stays false, so the caller gets a fresh, empty list.
  if (*result != GetKind().failed && !Run(*library, [&] { isWhole = HasWholeItems(*list); }))
    HandleCrash(library.get(), nullptr);
  if (isWhole) return list;
  // The old list is left as it is: releasing broken items could crash, too.
  *result = GetKind().failed;
  return new CMetadataList;
}

int ID_PlugIn::Complete(CPlugInLibrary& library, PlugInDescription& description) {
  // A module without this export isn't an error: its formats just get no metadata kinds here.
  // Otherwise the first failure ends the loop and is passed on.
  if (!FindEntry(library, IDP_GetSupportedMetadata.name)) return 0;
  for (IDP_FormatInfoS& format : description.formats) {
    int result = TakeMetadataKinds(library, IDP_GetSupportedMetadata, format.id, format.metadataKinds);
    if (result != 0) return result;
  }
  return 0;
}
