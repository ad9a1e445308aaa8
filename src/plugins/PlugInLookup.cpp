// Who serves a request. The first match in the plug-ins' order counts everywhere.
#include <algorithm>

#include "foundation/files/PathHelpers.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/files/Files.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"
#include "plugins/PlugInManager.h"
#include "plugins/PlugInSettings.h"

namespace {

constexpr char16_t kStandardModule[] = u"IDE_QELStd.qpx";
constexpr char16_t kRawDecoder[] = u"ID_Dravik.qpx";
constexpr char16_t kDngEncoder[] = u"IE_Pelloran.qpx";
constexpr DWORD kUnknownFormat = 1;

bool IsNamed(const PlugIn& plugIn, const char16_t* fileName) {
  return _wcsicmp(plugIn.GetFileName(), fileName) == 0;
}

std::string Narrow(const char16_t* text) { return platform::ToCodePage(CP_ACP, text); }

const char16_t* ExtensionOf(const char16_t* path) { return path ? FindExtension(path) : nullptr; }

template <class Kind>
struct Match {
  Kind* plugIn = nullptr;
  int formatIndex = -1;
  IDP_FormatInfoS format;

  Kind* Tell(int* index) const {
    if (index) *index = formatIndex;
    return plugIn;
  }
};

// The first usable plug-in of the kind with a format that the test takes.
template <class Kind, class Test>
Match<Kind> FindByFormat(const std::vector<Kind*>& plugIns, const Test& test) {
  for (Kind* plugIn : plugIns) {
    auto description = plugIn->GetUsableDescription();
    if (!description) continue;
    auto& formats = description->formats;
    auto found = std::find_if(formats.begin(), formats.end(), test);
    if (found != formats.end()) return {plugIn, static_cast<int>(found - formats.begin()), *found};
  }
  return {};
}

auto HasId(DWORD formatId) {
  return [=](const IDP_FormatInfoS& format) { return format.id == formatId; };
}
auto HasExtension(const char16_t* extension) {
  return
      [name = Narrow(extension)](const IDP_FormatInfoS& format) { return format.HasExtension(name.c_str()); };
}

template <class Kind>
Kind* FindByName(const std::vector<Kind*>& plugIns, const char16_t* fileName) {
  auto found = std::find_if(plugIns.begin(), plugIns.end(), [&](Kind* plugIn) {
    return plugIn->GetUsableDescription() && IsNamed(*plugIn, fileName);
  });
  return found == plugIns.end() ? nullptr : *found;
}

// Tries decoders in the order in which they are added, each once.
class CDecoderTrial {
 public:
  CDecoderTrial(const IDP_OpenRequestS& request, void** image) : m_request(request), m_image(image) {
    if (image) *image = nullptr;
  }

  bool Try(ID_PlugIn* decoder) {
    if (m_opener || std::find(m_tried.begin(), m_tried.end(), decoder) != m_tried.end()) return m_opener;
    m_tried.push_back(decoder);
    void* image = nullptr;
    if (decoder->OpenImage(m_request, &image) != 0) return false;
    m_opener = decoder;
    if (m_image)
      *m_image = image;
    else
      decoder->CloseImage(image);
    return true;
  }

  ID_PlugIn* GetOpener() const { return m_opener; }

 private:
  const IDP_OpenRequestS& m_request;
  void** const m_image;
  std::vector<ID_PlugIn*> m_tried;
  ID_PlugIn* m_opener = nullptr;
};

}  // namespace

bool IsRawDecoderPlugIn(const PlugIn* plugIn) { return plugIn && IsNamed(*plugIn, kRawDecoder); }
bool IsDngEncoderPlugIn(const PlugIn* plugIn) { return plugIn && IsNamed(*plugIn, kDngEncoder); }

ID_PlugIn* PlugInManager::FindDecoderForFile(const IDP_OpenRequestS& request, ID_PlugIn* preferred,
                                             void** image) {
  CDecoderTrial trial(request, image);
  bool isNamed = request.name && *request.name;
  const char16_t* extension = isNamed ? ExtensionOf(request.name) : nullptr;
  // A TIFF file may be a raw picture, and then only one decoder does it justice.
  if (extension && ToLower(extension).find(u"tif") != std::u16string::npos)
    preferred = FindDecoderByFormatId(kFormatCr2);
  if (preferred && trial.Try(preferred)) return preferred;

  std::vector<ID_PlugIn*> decoders = GetPlugIns<ID_PlugIn>();
  if (extension) {
    for (ID_PlugIn* decoder : decoders) {
      auto description = decoder->GetUsableDescription();
      if (!description) continue;
      bool knows =
          std::any_of(description->formats.begin(), description->formats.end(), HasExtension(extension));
      if (knows && trial.Try(decoder)) return trial.GetOpener();
    }
  }

  if (isNamed) {
    if (!m_ignoreFileExtension) return nullptr;
    DWORD attributes = GetFileAttributesW(request.name);
    if (attributes == INVALID_FILE_ATTRIBUTES || attributes & FILE_ATTRIBUTE_DIRECTORY) return nullptr;
  }
  for (ID_PlugIn* decoder : decoders) {
    if (!decoder->HasFlag(PlugIn::kEnabled) || !decoder->AreEntryPointsResolved()) continue;
    if (isNamed && !IsNamed(*decoder, kStandardModule)) continue;
    if (trial.Try(decoder)) return trial.GetOpener();
  }
  return nullptr;
}

ID_PlugIn* PlugInManager::FindDecoderByFormatId(DWORD formatId, int* formatIndex) const {
  return FindByFormat(GetPlugIns<ID_PlugIn>(), HasId(formatId)).Tell(formatIndex);
}

ID_PlugIn* PlugInManager::FindDecoderByExtension(const char16_t* extension, int* formatIndex) const {
  return FindByFormat(GetPlugIns<ID_PlugIn>(), HasExtension(extension)).Tell(formatIndex);
}

bool PlugInManager::IsDecodableFile(const char16_t* path) const {
  const char16_t* extension = ExtensionOf(path);
  return extension && IsDecodableExtension(extension);
}

DWORD PlugInManager::GetDecoderFormatIdForExtension(const char16_t* extension) const {
  auto match = FindByFormat(GetPlugIns<ID_PlugIn>(), HasExtension(extension));
  return match.plugIn ? match.format.id : kUnknownFormat;
}

DWORD PlugInManager::GetDecoderFormatIdForFile(const char16_t* path) const {
  const char16_t* extension = ExtensionOf(path);
  return extension ? GetDecoderFormatIdForExtension(extension) : kUnknownFormat;
}

DWORD PlugInManager::GetDecoderFormatFlags(DWORD formatId) const {
  auto match = FindByFormat(GetPlugIns<ID_PlugIn>(), HasId(formatId));
  return match.plugIn ? match.format.flags : ~0u;
}

bool PlugInManager::GetDecoderFormatText(std::u16string& text, DWORD formatId, bool description) const {
  auto match = FindByFormat(GetPlugIns<ID_PlugIn>(), HasId(formatId));
  if (!match.plugIn) return false;
  text = platform::FromCodePage(CP_ACP, description ? match.format.description : match.format.shortName);
  return true;
}

bool PlugInManager::GetRawDecoderFolder(std::u16string& folder) const {
  std::lock_guard guard(m_lock);
  for (auto& plugIn : m_plugIns) {
    if (plugIn->GetKind().mask != kDecoderPlugIns || !IsNamed(*plugIn, kRawDecoder)) continue;
    folder = FolderOf(plugIn->GetPath());
    return true;
  }
  return false;
}

IE_PlugIn* PlugInManager::FindEncoderByFormatId(DWORD formatId, int* formatIndex) {
  if (!m_ownFormatAllowed && formatId == kFormatOwn) return nullptr;
  for (IE_PlugIn* encoder : GetPlugIns<IE_PlugIn>()) {
    if (!encoder->GetUsableDescription()) continue;
    std::vector<IEP_FormatInfoS> formats = encoder->GetFormats();
    auto found =
        std::find_if(formats.begin(), formats.end(), [=](auto& format) { return format.id == formatId; });
    if (found == formats.end() || encoder->Load() != PlugIn::kLoaded) continue;
    if (formatIndex) *formatIndex = static_cast<int>(found - formats.begin());
    return encoder;
  }
  return nullptr;
}

IE_PlugIn* PlugInManager::FindEncoderByExtension(const char16_t* extension, int* formatIndex) {
  std::string narrow = Narrow(extension);
  auto is = [&](const char* other) { return _stricmp(narrow.c_str(), other) == 0; };
  if (!m_ownFormatAllowed && is("MIVO")) return nullptr;
  if (is("TIF") || is("TIFF")) return FindEncoderByFormatId(kFormatTiff, formatIndex);
  // The decoders know which format an extension means.
  DWORD formatId = GetDecoderFormatIdForExtension(extension);
  if (formatId != kUnknownFormat) return FindEncoderByFormatId(formatId, formatIndex);

  for (IE_PlugIn* encoder : GetPlugIns<IE_PlugIn>()) {
    std::vector<IEP_FormatInfoS> formats = encoder->GetFormats();
    auto found =
        std::find_if(formats.begin(), formats.end(), [&](auto& format) { return is(format.extension); });
    if (found == formats.end() || encoder->Load() != PlugIn::kLoaded) continue;
    if (formatIndex) *formatIndex = static_cast<int>(found - formats.begin());
    return encoder;
  }
  return nullptr;
}

bool PlugInManager::GetEncoderExtension(DWORD formatId, std::u16string& extension) const {
  for (IE_PlugIn* encoder : GetPlugIns<IE_PlugIn>()) {
    for (const IEP_FormatInfoS& format : encoder->GetFormats()) {
      if (format.id != formatId) continue;
      extension = ToLower(platform::FromCodePage(CP_ACP, format.extension));
      return true;
    }
  }
  return false;
}

std::vector<IE_PlugIn*> PlugInManager::GetEncoders(bool all) const {
  std::vector<IE_PlugIn*> encoders = GetPlugIns<IE_PlugIn>();
  if (!all)
    std::erase_if(encoders, [](IE_PlugIn* e) { return IsRawDecoderPlugIn(e) || IsDngEncoderPlugIn(e); });
  return encoders;
}

AM_PlugIn* PlugInManager::FindArchiverByExtension(const char16_t* extension, int* formatIndex) const {
  return FindByFormat(GetPlugIns<AM_PlugIn>(), HasExtension(extension)).Tell(formatIndex);
}

AM_PlugIn* PlugInManager::FindArchiverForFile(const char* path) {
  if (!path) return nullptr;
  std::u16string wide = platform::FromCodePage(CP_ACP, path);
  if (const char16_t* extension = ExtensionOf(wide.c_str())) {
    AM_PlugIn* archiver = FindArchiverByExtension(extension);
    return archiver && archiver->Load() == PlugIn::kLoaded ? archiver : nullptr;
  }
  struct {
    DWORD flags;
    const char* path;
  } request{0, path};
  for (AM_PlugIn* archiver : GetPlugIns<AM_PlugIn>()) {
    void* archive = nullptr;
    if (!archiver->HasFlag(PlugIn::kEnabled) || archiver->Call(AMP_OpenArchive, &request, &archive) != 0)
      continue;
    struct {
      DWORD flags;
      uint64_t first, second;
    } closing{};
    archiver->Call(AMP_CloseArchive, archive, &closing);
    return archiver->Load() == PlugIn::kLoaded ? archiver : nullptr;
  }
  return nullptr;
}

bool PlugInManager::IsArchiveFile(const char16_t* path) const {
  const char16_t* extension = ExtensionOf(path);
  return extension && IsArchiveExtension(extension);
}

DWORD PlugInManager::GetArchiveFormatFlags(const char16_t* path) const {
  const char16_t* extension = ExtensionOf(path);
  if (!extension) return 0;
  auto match = FindByFormat(GetPlugIns<AM_PlugIn>(), HasExtension(extension));
  return match.plugIn ? match.format.flags : ~0u;
}

DC_PlugIn* PlugInManager::FindDevicePlugInByModel(const char16_t* model, int* recordIndex) const {
  std::string name = Narrow(model);
  for (DC_PlugIn* device : GetPlugIns<DC_PlugIn>()) {
    auto description = device->GetUsableDescription();
    for (size_t i = 0; description && i < description->records.size(); ++i) {
      auto record = description->GetRecord<DeviceRecord>(i);
      record.model[sizeof record.model - 1] = 0;
      if (_stricmp(record.model, name.c_str()) != 0) continue;
      if (recordIndex) *recordIndex = static_cast<int>(i);
      return device;
    }
  }
  return nullptr;
}

CX_PlugIn* PlugInManager::FindCommandPlugIn(const char16_t* fileName) const {
  return FindByName(GetPlugIns<CX_PlugIn>(), fileName);
}

PX_PlugIn* PlugInManager::FindPanePlugIn(const char16_t* fileName) const {
  return FindByName(GetPlugIns<PX_PlugIn>(), fileName);
}
