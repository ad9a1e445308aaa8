// Develop settings of all three forms: what was read is written, and reads the same from then on.
#include <cstdlib>
#include <filesystem>

#include "develop/settings/DevelopDocument.h"
#include "develop/settings/OldSettings.h"
#include "develop/settings/SettingsText.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace {

std::u16string ReadAndWrite(const std::u16string& text) {
  CDevelopParams params;
  ReadDevelopSettingsAllGroups(text, params);
  std::u16string written;
  WriteDevelopSettingsDefault(params, written);
  return written;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  platform::SetRegistryFile(std::filesystem::temp_directory_path() /
                            "fuzzers.db");  // without anybody's defaults
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::u16string text = platform::Utf16({reinterpret_cast<const char*>(bytes), size});

  // Writing loses digits and what can't be stored, but only once.
  const std::u16string written = ReadAndWrite(ReadAndWrite(text));
  if (ReadAndWrite(written) != written) std::abort();

  CDevelopParams params;
  CameraCurves curves;
  ReadLegacyCurveSettings(text, &curves, &params.ToneCurves);
  std::u16string turned;
  params.Rotation.Rotate90 = 1;
  ApplyDevelopSettingsText(text, turned, params);
  SetColorProfileFileInSettingsText(turned, turned, u"ProPhoto.icm");
  return 0;
}
