/*
 * Converts the flash between a number's bits and the fields of an XMP structure. One table of
 * shifts and widths drives both directions, so a field changed there is read and written alike.
 */
#include "metadata/xmp/XmpFlash.h"

#include <string>

#include "metadata/TextScan.h"
#include "metadata/xmp/DngXmpSdk.h"
#include "platform/text/Strings.h"

namespace {

constexpr XmpProperty kFlash = "exif:Flash";

constexpr struct {
  XmpProperty property;
  int shift;
  bool isFlag;  // the others have two bits
} kFields[] = {
    {"exif:Fired", 0, true},    {"exif:Return", 1, false},    {"exif:Mode", 3, false},
    {"exif:Function", 5, true}, {"exif:RedEyeMode", 6, true},
};

}  // namespace

std::optional<uint32_t> ReadFlashFromXmp(const dng_xmp_sdk& xmp) {
  std::optional<uint32_t> flash;
  for (auto& field : kFields) {
    dng_string text;
    if (!xmp.GetStructField(kFlash, field.property, text)) continue;
    const int value = field.isFlag ? _stricmp(text.Get(), "True") == 0 : ReadNumber(text.Get());
    const bool counts = field.isFlag ? value : StartsWithDigit(text.Get()) && value < 4;
    // Fired "True" and Mode "3" give 1 | 3 << 3 = 25. Numbers above 3 are left out, as they would
    // spill into the next field.
    if (counts) flash = flash.value_or(0) | value << field.shift;
  }
  return flash;
}

void WriteFlashToXmp(uint32_t flash, dng_xmp_sdk& xmp) {
  // Clears both bits of Return unless the upper one is set, so 1 is written as 0 while 2 and 3
  // stay.
  if (!(flash & 4)) flash &= ~6;  // no detector of the light that comes back
  for (auto& field : kFields) {
    const uint32_t value = flash >> field.shift & (field.isFlag ? 1 : 3);
    dng_string text;
    text.Set(!field.isFlag ? std::to_string(value).c_str() : value ? "True" : "False");
    xmp.SetStructField(kFlash, field.property, text);
  }
}
