/*
 * Passes images and settings to an encoder module, through its entry for wide text or through the
 * older one for ANSI text. Each public call prepares narrow copies of the records that hold texts
 * and gives CallEncode two callables, one for each kind of entry. CallEncode finds the entry, runs
 * the fitting callable guarded, and turns a missing library, a missing entry or a crash into the
 * codes of the module's kind. The copies live in the public call, so they outlast the module's use
 * of them during it.
 */
#include "plugins/EncoderPlugIn.h"

#include "platform/text/Strings.h"
#include "plugins/NarrowText.h"

namespace {

// The same record with its texts in the ANSI code page. Old modules look at 16 bytes more.
struct NarrowInfo {
  // The copy of the record starts with the wide pointers, which the body then replaces. They point
  // to the texts held beside it, so the whole object must live as long as the record is in use.
  explicit NarrowInfo(const IEP_EncodeInfoS& wide) : text1(wide.text1), text2(wide.text2), info(wide) {
    info.text1 = text1.Get();
    info.text2 = text2.Get();
  }

  CNarrowText text1, text2;
  IEP_EncodeInfoS info;
  // Must stay right behind info, so that a module reading past the record's end meets zeros and
  // not whatever lies on the stack.
  uint64_t zero[2] = {};
};

// Serves both kinds of target, the file and the buffer, since all it needs is a field called name.
template <class Target>
struct NarrowTarget {
  explicit NarrowTarget(const Target& wide) : name(wide.name), target(wide) { target.name = name.Get(); }

  CNarrowText name;
  Target target;
};

}  // namespace

std::vector<IEP_FormatInfoS> IE_PlugIn::GetFormats() const {
  std::vector<IEP_FormatInfoS> formats;
  std::shared_ptr<const PlugInDescription> description = GetDescription();
  for (size_t i = 0; description && i < description->records.size(); ++i) {
    formats.push_back(description->GetRecord<IEP_FormatInfoS>(i));
    // The module filled these arrays and may have left out the end of a text. Setting the zeros
    // limits short name and extension to 7 characters and the description to 39.
    formats.back().shortName[7] = formats.back().extension[7] = formats.back().description[39] = 0;
  }
  return formats;
}

bool IE_PlugIn::ShowsFormat(const char* shortName) const {
  // Letter case doesn't matter, so "MIVO" is held back as well.
  return m_ownFormatAllowed || _stricmp(shortName, "mivo") != 0;
}

// Calls the entry for wide text, or the older one with what `narrow` makes of the arguments.
template <class... Arguments, class Wide, class Narrow>
int IE_PlugIn::CallEncode(const char* name, const Wide& wide, const Narrow& narrow) {
  std::shared_ptr<CPlugInLibrary> library = Acquire();
  if (!library) return GetKind().failed;
  std::string wideName = std::string(name) + "W";
  // Both kinds of entry share one function type, so ANSI text travels under the pointer type of
  // wide text. That is why isWide must choose the callable: the compiler wouldn't notice a mix-up.
  WideOrNarrow<Arguments...> encode(*library, wideName.c_str(), name);
  if (!encode.function) return GetKind().missing;
  int result = 0;
  // True means that the call came back, whatever the module answered, and its result is passed on
  // unchanged.
  if (Run(*library, [&] { result = encode.isWide ? wide(encode.function) : narrow(encode.function); }))
    return result;
  HandleCrash(library.get(), nullptr);
  return GetKind().failed;
}

int IE_PlugIn::ImageEncode(const IEP_TargetS& target, void* image, void* settings,
                           const IEP_EncodeInfoS& info, void* last) {
  // Made even if the module turns out to take wide text, because only CallEncode learns which
  // entry there is.
  NarrowTarget narrowTarget(target);
  NarrowInfo narrowInfo(info);
  return CallEncode<const IEP_TargetS*, void*, void*, const IEP_EncodeInfoS*, void*>(
      "IEP_ImageEncode", [&](auto* encode) { return encode(&target, image, settings, &info, last); },
      [&](auto* encode) { return encode(&narrowTarget.target, image, settings, &narrowInfo.info, last); });
}

int IE_PlugIn::ImageEncodeToBuffer(const IEP_BufferTargetS& target, void* image, void* settings,
                                   const IEP_EncodeInfoS& info, void* last) {
  NarrowTarget narrowTarget(target);
  NarrowInfo narrowInfo(info);
  return CallEncode<const IEP_BufferTargetS*, void*, void*, const IEP_EncodeInfoS*, void*>(
      "IEP_ImageEncodeToBuffer", [&](auto* encode) { return encode(&target, image, settings, &info, last); },
      [&](auto* encode) { return encode(&narrowTarget.target, image, settings, &narrowInfo.info, last); });
}

int IE_PlugIn::ImageEncodeStart(DWORD formatId, const IEP_TargetS& target, void* settings, void* last) {
  NarrowTarget narrowTarget(target);
  return CallEncode<DWORD, const IEP_TargetS*, void*, void*>(
      "IEP_ImageEncodeStart", [&](auto* encode) { return encode(formatId, &target, settings, last); },
      [&](auto* encode) { return encode(formatId, &narrowTarget.target, settings, last); });
}

int IE_PlugIn::ImageEncodePage(void* encoder, DWORD page, void* image, const IEP_EncodeInfoS& info,
                               void* last) {
  // No target is passed with a page, so only the texts of info need a narrow form.
  NarrowInfo narrowInfo(info);
  return CallEncode<void*, DWORD, void*, const IEP_EncodeInfoS*, void*>(
      "IEP_ImageEncodePage", [&](auto* encode) { return encode(encoder, page, image, &info, last); },
      [&](auto* encode) { return encode(encoder, page, image, &narrowInfo.info, last); });
}

int IE_PlugIn::SetMetadataList(const char16_t* fileName, DWORD value, void* list, void* last) {
  // Here the name is an argument of its own and not a field, so no record has to be copied.
  CNarrowText narrowName(fileName);
  return CallEncode<const char16_t*, DWORD, void*, void*>(
      "IEP_SetMetadataList", [&](auto* set) { return set(fileName, value, list, last); },
      [&](auto* set) { return set(narrowName.Get(), value, list, last); });
}
