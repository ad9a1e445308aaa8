// The arithmetic of the conversions between direct formats, a row at a time. The target may not be the
// source, except where it says so.
#pragma once

#include "platform/Types.h"

using RowConverter = void(const uint8_t* from, uint8_t* to, int width);

RowConverter Convert24To32, Convert24To64, Convert64To24, Convert32To64, Convert64To32;
RowConverter Convert24ToGrey16, Convert64ToGrey16, Convert64ToGrey16FromRed, ConvertGrey8ToGrey16;
RowConverter ConvertGrey16To24, ConvertGrey16To32, ConvertGrey16To64, ConvertGrey16ToGrey8;
RowConverter Convert24ToGrey8, Convert32ToGrey8, ConvertGrey8To32;

// These work in place.
RowConverter Desaturate32, Desaturate64;

RowConverter Flatten32OntoWhite, Flatten64OntoWhite;
