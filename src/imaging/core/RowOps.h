// One row of pixels at a time: from one layout to another, mirrored, thresholded, or picked to another width.
//
// All take the source row, the target row and the number of pixels. Indices are packed with the leftmost
// pixel in the highest bits; a 5-5-5 word has red in bits 10-14, green in 5-9, blue in 0-4.
#pragma once

#include "platform/gdi/BitmapHeaders.h"

// Indices to the colours of a table, as blue-green-red or red-green-blue. Rows of 1, 2 and 4 bits may be
// expanded in their own buffer when it has room for the result.
void ExpandRow1ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void ExpandRow4ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void ExpandRow8ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void ExpandRow1ToRgb(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void ExpandRow8ToRgb(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void ExpandRow1To8(const uint8_t* from, uint8_t* to, int width, uint8_t zero, uint8_t one);
void ExpandRow2To8(const uint8_t* from, uint8_t* to, int width);
void ExpandRow4To8(const uint8_t* from, uint8_t* to, int width);
void ExpandRow2To4(const uint8_t* from, uint8_t* to, int width);
void PackRow8To1(const uint8_t* from, uint8_t* to, int width);
void PackRow8To4(const uint8_t* from, uint8_t* to, int width);

void ConvertRow555To24(const uint8_t* from, uint8_t* to, int width);
void ConvertRow565To24(const uint8_t* from, uint8_t* to, int width);
void ConvertRow444To24(const uint8_t* from, uint8_t* to, int width);
void ConvertRow24To555(const uint8_t* from, uint8_t* to, int width);
void ConvertRow32To24(const uint8_t* from, uint8_t* to, int width);
void ConvertRowRgbaToBgr(const uint8_t* from, uint8_t* to, int width);
void ConvertRowRgbaToBgra(const uint8_t* from, uint8_t* to, int width);  // and back
void SwapRowBgrRgb(const uint8_t* from, uint8_t* to, int width);
void CopyRow64Color(const uint8_t* from, uint8_t* to, int width);  // the target keeps its fourth word
void ConvertRow64OpaqueAlpha(const uint8_t* from, uint8_t* to, int width);
void ConvertRow16To8(const uint8_t* from, uint8_t* to, int width, bool highByte, bool invert);
void ConvertRow12To8(const uint8_t* from, uint8_t* to, int width, bool invert);  // two samples in three bytes
void MapRow8ThroughWordTable(const uint8_t* from, uint8_t* to, int width, const WORD* table);
void MapRow4ThroughWordTable(const uint8_t* from, uint8_t* to, int width, const WORD* table);

// Dark pixels become 1.
void ThresholdRow24To1(const uint8_t* from, uint8_t* to, int width);
void ThresholdRow8To1(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors);
void InvertRow1(const uint8_t* from, uint8_t* to, int width);
void MirrorRow1(uint8_t* row, int width);
void MirrorRow8(uint8_t* row, int width);
void MirrorRow24(uint8_t* row, int width);

// Inks to colours. Planar inks stand in four runs of `width` bytes; inverted ones count from the other end.
void ConvertRowCmykToBgr(const uint8_t* from, uint8_t* to, int width, bool invert, bool planar);
void ConvertRowCmyWithBlackToBgr(const uint8_t* from, uint8_t* to, int width, const uint8_t* black,
                                 bool invert);
// Inks are big-endian, pixels take 8 bytes; the target keeps its fourth word.
void ConvertRowCmyk16ToRgb16(const uint8_t* from, uint8_t* to, int width, const uint8_t* black, bool invert);

// Picks the nearest pixels for another width; false for a depth other than 1, 4, 8, 16, 24, 32 and 64. Rows
// of 1 bit only shrink.
bool ScaleRowNearest(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth, int bits);
void ScaleRow555To24Nearest(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth);
