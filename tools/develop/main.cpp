// develop_photo PHOTO SETTINGS RESULT.png [GROUP[ENTRY]=MASK...]: develops a photo by the settings in a
// document, which may be "" for none. Local adjustments get their masks as pictures that lie over the upright
// photo, white where the adjustment counts in full: "TuningBrushes[0]=sky.png".
#include <png.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "develop/render/ApplyDevelopProcessing.h"
#include "develop/settings/DevelopParams.h"
#include "images/Image.h"
#include "images/PageDecode.h"
#include "imaging/conversion/ConvertDIB.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"
#include "tools/metadata/StartLibrary.h"

namespace {

constexpr struct {
  std::string_view name;
  LocalAdjustmentGroup DevelopSettings::*group;
} kGroups[] = {
    {"TuningBrushes", &DevelopSettings::TuningBrushes},
    {"TuningGradients", &DevelopSettings::TuningGradients},
    {"TuningRadialGradients", &DevelopSettings::TuningRadialGradients},
    {"DetailBrushes", &DevelopSettings::DetailBrushes},
    {"DetailGradients", &DevelopSettings::DetailGradients},
    {"DetailRadialGradients", &DevelopSettings::DetailRadialGradients},
};

std::u16string PathOf(const std::string& name) {
  return platform::DrivePath(std::filesystem::absolute(name).native());
}

bool AddMask(const std::string& argument, LocalMasks& masks) {
  const size_t bracket = argument.find('['), sign = argument.find("]=");
  if (bracket == argument.npos || sign != bracket + 2) return false;
  const int entry = argument[bracket + 1] - '0';
  IImage image(PathOf(argument.substr(sign + 2)).c_str());
  if (entry < 0 || entry > 6 || !image.Decode({})) return false;
  for (auto& [name, group] : kGroups) {
    if (name != std::string_view(argument).substr(0, bracket)) continue;
    const LocalAdjustmentGroup& known = CDevelopParams().*group;
    CDIBHandle& mask = masks[{known.ToolKind, known.MaskKind}][static_cast<size_t>(entry)];
    mask = ConvertDIBToFormat(image.GetPageDisplayImage(0), kFormatGrey8);
    return !mask.IsNull();
  }
  return false;
}

bool SavePng(const CDIBHandle& picture, const char* file) {
  const CDIBHandle colors = ConvertDIBToFormat(picture, kFormat24);
  if (!colors) return false;
  png_image png{.version = PNG_IMAGE_VERSION,
                .width = static_cast<png_uint_32>(colors->GetWidth()),
                .height = static_cast<png_uint_32>(colors->GetHeight()),
                .format = PNG_FORMAT_BGR};
  // Rows count from the lowest.
  return png_image_write_to_file(&png, file, 0, colors->GetRow(0), -colors->GetStride(), nullptr) != 0;
}

bool Develop(const char* photo, const std::string& settings, const LocalMasks& masks, const char* result) {
  IImage image(PathOf(photo).c_str());
  if (!image.Decode({.deep = true, .rawInfoWanted = true})) return false;
  std::array<float, 4> white{};
  image.GetRawFactors(white.data());
  const bool isRaw = image.IsRawImage();
  const std::u16string document = platform::Utf16(settings);
  const CDIBHandle developed =
      ApplyDevelopProcessing(image.GetPageBestImage(0), {.settings = document.c_str(),
                                                         .eightBitOutput = true,
                                                         .localMasks = &masks,
                                                         .maskState = isRaw,  // turned upright already
                                                         .isRaw = isRaw,
                                                         .asShotMultipliers = white,
                                                         .rawInfo = &image.GetRawInfo(),
                                                         .cameraCurves = image.GetRawText()});
  return developed && SavePng(developed, result);
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 4) {
    std::fprintf(stderr, "develop_photo PHOTO SETTINGS RESULT.png [GROUP[ENTRY]=MASK...]\n");
    return 2;
  }
  CStartedLibrary library;
  PlugInManager::Get().RegisterPlugIn(kDecoderPlugIns, u"ID_Dravik.qpx");
  LocalMasks masks;
  for (int i = 4; i < count; ++i) {
    if (AddMask(arguments[i], masks)) continue;
    std::fprintf(stderr, "%s: no such group, or no mask that can be read\n", arguments[i]);
    return 1;
  }
  std::ifstream file(arguments[2], std::ios::binary);
  const std::string settings(std::istreambuf_iterator<char>(file), {});
  if ((*arguments[2] && !file) || !Develop(arguments[1], settings, masks, arguments[3])) {
    std::fprintf(stderr, "%s: can't be developed\n", arguments[1]);
    return 1;
  }
  return 0;
}
