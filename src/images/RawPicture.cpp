/*
 * Takes a decoder's record over into storage of its own, part by part. A part whose bit isn't set
 * keeps the value it had, so several records can add up.
 */
#include "images/RawPicture.h"

#include <algorithm>

#include "plugins/PlugInRecords.h"

namespace {

// A decoder may have left out the end.
template <size_t kLength>
std::u16string TextOf(const char16_t (&text)[kLength]) {
  // Without a terminator the search ends at the array's end and all kLength characters are taken.
  return {text, std::find(text, text + kLength, u'\0')};
}

}  // namespace

void RawPicture::Copy(const IDP_RawDecodeInfoS& from) {
  if (from.parts & 0x01 && from.rawText) text = from.rawText;
  if (from.parts & 0x02) std::copy_n(from.factors, factors.size(), factors.begin());
  if (from.parts & 0x04) {
    const IDP_RawSensorS& sensor = from.sensor;
    info.scaleFactor = sensor.scaleFactor, info.blackLevel = sensor.blackLevel;
    info.colorPlanes = sensor.colorPlanes, info.whiteLevel = sensor.whiteLevel;
    info.patternCode = sensor.patternCode;
    info.decimation = sensor.decimation, info.columnDecimation = sensor.columnDecimation;
    info.halfSizeLevel = sensor.halfSizeLevel;
    // The multipliers need a bit from 0x80 upwards besides 0x04: parts of 0x84 copies them, 0x7F
    // doesn't.
    if (from.parts >= 0x80) std::copy_n(from.multipliers, 4, info.multipliers.begin());
  }
  if (from.parts & 0x08) {
    std::copy_n(from.values2, info.values2.size(), info.values2.begin());
    info.text1 = TextOf(from.text1), info.text2 = TextOf(from.text2), info.text3 = TextOf(from.text3);
    info.value3 = from.value3;
  }
  if (from.parts & 0x10) info.rotation = from.rotation, info.flip = from.flip;
  if (from.parts & 0x20) std::copy_n(from.values4, info.values4.size(), info.values4.begin());
  // The parameters themselves are copied, not the pointer to them.
  if (from.parts & 0x40 && from.renderParams) info.renderParams = *from.renderParams;
}
