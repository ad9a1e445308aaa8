#include "develop/settings/SettingsText.h"

#include <algorithm>
#include <cstring>

#include "develop/settings/CommandXmlText.h"
#include "develop/settings/DevelopDocument.h"
#include "develop/settings/DevelopFields.h"
#include "foundation/xml/CommandXml.h"
#include "platform/files/AtomicFile.h"

void CopyDevelopSettingsMasked(const CDevelopParams& source, CDevelopParams& destination,
                               const DevelopEnableMask& mask) {
  AllExposureFields([&](const auto& field) {
    if (mask[field.flag]) destination.Exposure.*field.value = source.Exposure.*field.value;
  });
  if (HasExposure(mask)) {
    destination.Exposure.Active = source.Exposure.Active;
    destination.Exposure.Version = source.Exposure.Version;
  }
  AllGroups([&](const auto& group) {
    if (mask[group.flag]) destination.*group.settings = source.*group.settings;
  });
}

int SetDevelopGroupVersions(CDevelopParams* params, int version, const DevelopEnableMask& mask) {
  if (!params) return 0;
  if (HasExposure(mask)) params->Exposure.Version = version;
  AllGroups([&](const auto& group) {
    if (mask[group.flag]) (params->*group.settings).Version = version;
  });
  return 1;
}

int MergeRotationSettings(const CDevelopParams& added, CDevelopParams& target) {
  const int64_t turns = int64_t{target.Rotation.Rotate90} + added.Rotation.Rotate90;
  target.Rotation.Rotate90 = static_cast<int>(((turns + 1) % 4 + 4) % 4) - 1;
  target.Rotation.Active = 1;

  CropSettings& crop = target.Crop;
  if (target.Perspective.Active) {
    target.Perspective = {.Version = target.Perspective.Version};
    crop.Active = 0;
    crop.Left = crop.Top = 0, crop.Right = crop.Bottom = 1;
    return 0;
  }
  if (crop.Active) {
    const double left = crop.Left, top = crop.Top, right = crop.Right, bottom = crop.Bottom;
    auto set = [&](double l, double t, double r, double b) {
      crop.Left = l, crop.Top = t, crop.Right = r, crop.Bottom = b;
    };
    if (added.Rotation.Rotate90 == 1) set(1 - bottom, left, 1 - top, right);
    if (added.Rotation.Rotate90 == -1) set(top, 1 - right, bottom, 1 - left);
    if (added.Rotation.Rotate90 == 2) set(1 - right, 1 - bottom, 1 - left, 1 - top);
  }
  return 1;
}

namespace {

// The record has no fields for the size of the developed picture.
void KeepCroppedSize(const std::u16string& settings, std::u16string& output, bool turned) {
  int width, height;
  if (!CCommandXmlText(settings.c_str()).GetCroppedRotatedSize(width, height)) return;
  if (turned) std::swap(width, height);
  CCommandXmlText text(output.c_str());
  text.SetCroppedRotatedSize(width, height);
  output = text.GetText();
}

}  // namespace

int ApplyDevelopSettingsText(const std::u16string& settings, std::u16string& output,
                             const CDevelopParams& added) {
  if (settings.empty()) {
    WriteDevelopSettingsDefault(added, output);
    return 1;
  }
  CDevelopParams params;
  ReadDevelopSettingsAllGroups(settings, params);
  const int keptPerspective = MergeRotationSettings(added, params);
  std::u16string written;
  WriteDevelopSettingsDefault(params, written);
  if (keptPerspective) KeepCroppedSize(settings, written, added.Rotation.Rotate90 % 2);
  output = written;
  return keptPerspective;
}

int IsKnownColorProfileName(const char16_t* name) {
  constexpr std::u16string_view kProfiles[] = {u"sRGB Color Space Profile.icm", u"ProPhoto.icm",
                                               u"ColorMatchRGB.icc", u"AdobeRGB1998.icc"};
  return std::ranges::count(kProfiles, std::u16string_view(name)) > 0;
}

namespace {

CDevelopParams ForProfile(const char16_t* profile) {
  CDevelopParams params;
  params.ColorProfile.Active = 1;
  params.ColorProfile.ProfileName = profile;
  return params;
}

void WriteColorProfile(const CDevelopParams& params, std::u16string& output) {
  DevelopEnableMask mask(0);
  mask[kColorProfileFlag] = 1;
  WriteDevelopSettings(params, mask, output);
}

}  // namespace

void MakeColorProfileSettingsText(std::u16string& output, const char16_t* profile) {
  WriteColorProfile(ForProfile(profile), output);
}

int SetColorProfileInSettingsText(const std::u16string& settings, std::u16string& output,
                                  const CDevelopParams& params) {
  if (settings.empty()) {
    WriteColorProfile(params, output);
    return 1;
  }
  CDevelopParams changed;
  DevelopEnableMask mask;
  ReadDevelopSettings(settings, changed, mask);
  mask[kColorProfileFlag] = 1;
  changed.ColorProfile = params.ColorProfile;
  std::u16string written;
  WriteDevelopSettings(changed, mask, written);
  KeepCroppedSize(settings, written, false);
  output = written;
  return 1;
}

int SetColorProfileFileInSettingsText(const std::u16string& settings, std::u16string& output,
                                      const char16_t* profile) {
  return SetColorProfileInSettingsText(settings, output, ForProfile(profile));
}

int ReadLensDistortionVersion(const std::u16string& settings) {
  CCommandXMLParser document;
  int version = -1;
  if (document.Parse(settings)) document.GetInt(u"LensDistortion.Version", version);
  return version;
}

std::u16string LoadRawDefaultsFile(const std::u16string& folder) {
  auto bytes =
      platform::ReadFileContent((folder + u"\\RAW Defaults\\BrightnessContrastDefaultCurve.xml").c_str());
  if (!bytes || bytes->size() < sizeof(char16_t)) return {};
  std::u16string text(bytes->size() / sizeof(char16_t), 0);
  std::memcpy(text.data(), bytes->data(), text.size() * sizeof(char16_t));
  return text.substr(1);  // behind the mark of the byte order
}
