// develop_photo PHOTO SETTINGS RESULT.png [GROUP[ENTRY]=MASK...]: develops a photo by the settings in a
// document, which may be "" for none. Local adjustments get their masks as pictures that lie over the upright
// photo, white where the adjustment counts in full: "TuningBrushes[0]=sky.png".
#include <png.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>

#include "develop/render/ApplyDevelopProcessing.h"
#include "develop/settings/DevelopDocument.h"
#include "develop/settings/DevelopParams.h"
#include "images/Image.h"
#include "images/PageDecode.h"
#include "imaging/conversion/ConvertDIB.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"
#include "tools/metadata/StartLibrary.h"

namespace {

// Ties the group names of the command line to fields of DevelopSettings. AddMask compares the name
// and follows the pointer, so a further group needs just its line here.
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
  // In "TuningBrushes[0]=sky.png" the bracket stands at 13 and "]=" at 15, so exactly one
  // character lies between them. "[10]=" puts "]=" three behind the bracket and is refused.
  const size_t bracket = argument.find('['), sign = argument.find("]=");
  if (bracket == argument.npos || sign != bracket + 2) return false;
  // A character that is no digit falls outside 0 to 6, as 'a' gives 49, and is refused below
  // before it serves as an index.
  const int entry = argument[bracket + 1] - '0';
  IImage image(PathOf(argument.substr(sign + 2)).c_str());
  if (entry < 0 || entry > 6 || !image.Decode({})) return false;
  for (auto& [name, group] : kGroups) {
    if (name != std::string_view(argument).substr(0, bracket)) continue;
    // A fresh CDevelopParams tells which tool and mask kind belong to the group. The reference
    // keeps that temporary object alive until the end of this round.
    const LocalAdjustmentGroup& known = CDevelopParams().*group;
    // A second argument for the same group and entry replaces the mask of the first.
    CDIBHandle& mask = masks[{known.ToolKind, known.MaskKind}][static_cast<size_t>(entry)];
    mask = ConvertDIBToFormat(image.GetPageDisplayImage(0), kFormatGrey8);
    return !mask.IsNull();
  }
  return false;
}

bool SavePng(const CDIBHandle& picture, const char* file) {
  const CDIBHandle colors = ConvertDIBToFormat(picture, kFormat24);
  if (!colors) return false;
  // Members not named here become zero, and libpng needs `opaque` to be null. The format fits the
  // 24 bits made above. The negative stride below tells libpng that the bottom row comes first in
  // memory.
  png_image png{.version = PNG_IMAGE_VERSION,
                .width = static_cast<png_uint_32>(colors->GetWidth()),
                .height = static_cast<png_uint_32>(colors->GetHeight()),
                .format = PNG_FORMAT_BGR};
  // Rows count from the lowest.
  return png_image_write_to_file(&png, file, 0, colors->GetRow(0), -colors->GetStride(), nullptr) != 0;
}

// Null when the file holds none.
std::optional<std::u16string> ReadSettings(const char* path) {
  if (!*path) return u"";
  std::ifstream file(path, std::ios::binary);
  const std::u16string document = platform::Utf16(std::string(std::istreambuf_iterator<char>(file), {}));
  // The parsed values are dropped: reading them just proves the document usable, and its text goes
  // on to Develop.
  CDevelopParams params;
  DevelopEnableMask mask;
  return ReadDevelopSettings(document, params, mask) ? std::optional(document) : std::nullopt;
}

CDIBHandle Develop(const char* photo, const std::u16string& settings, const LocalMasks& masks) {
  IImage image(PathOf(photo).c_str());
  if (!image.Decode({.deep = true, .rawInfoWanted = true})) return {};
  std::array<float, 4> white{};
  image.GetRawFactors(white.data());
  const bool isRaw = image.IsRawImage();
  // The options borrow the settings, the masks and the raw information by pointer, so `image` and
  // the caller's objects must stand until this returns.
  return ApplyDevelopProcessing(image.GetPageBestImage(0), {.settings = settings.c_str(),
                                                            .eightBitOutput = true,
                                                            .localMasks = &masks,
                                                            .maskState = isRaw,  // turned upright already
                                                            .isRaw = isRaw,
                                                            .asShotMultipliers = white,
                                                            .rawInfo = &image.GetRawInfo(),
                                                            .cameraCurves = image.GetRawText()});
}

int Fail(const char* file, const char* reason) {
  std::fprintf(stderr, "%s: %s\n", file, reason);
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 4) {
    std::fprintf(stderr, "develop_photo PHOTO SETTINGS RESULT.png [GROUP[ENTRY]=MASK...]\n");
    return 2;
  }
  // Declared first and so destroyed last, after the masks and the developed picture.
  CStartedLibrary library;
  // Has to follow the library's constructor, which runs Init, and come before the first mask is
  // decoded.
  PlugInManager::Get().RegisterPlugIn(kDecoderPlugIns, u"ID_Dravik.qpx");
  LocalMasks masks;
  // Masks are read before the photo is developed, so a wrong argument ends the program early and
  // writes no result.
  for (int i = 4; i < count; ++i)
    if (!AddMask(arguments[i], masks))
      return Fail(arguments[i], "no such group, or no mask that can be read");
  const auto settings = ReadSettings(arguments[2]);
  if (!settings) return Fail(arguments[2], "no settings that can be read");
  const CDIBHandle developed = Develop(arguments[1], *settings, masks);
  if (!developed) return Fail(arguments[1], "can't be developed");
  if (!SavePng(developed, arguments[3])) return Fail(arguments[3], "can't be written");
  return 0;
}
