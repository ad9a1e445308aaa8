// The kernels that convolutions are known by: thirty-three presets, and a form as text.
#pragma once

#include <string>

#include "platform/Types.h"

// Copied and compared as a whole; parameter objects of several filters carry one.
struct ConvolutionKernel {
  char16_t szName[260] = {};
  int32_t nValues[49] = {};  // row by row, without gaps
  int32_t nSize = 0;         // of a side: at most 7
  int32_t nDivisor = 0;
  int32_t nOffset = 0;
  int32_t nIndex = 0;  // the preset's number

  bool operator==(const ConvolutionKernel&) const = default;
};
static_assert(sizeof(ConvolutionKernel) == 732);

// Fills the record with preset 0 to 32; 0 for any other number, and the record stays.
int GetConvolutionKernel(ConvolutionKernel* kernel, int index);

// "name,size,values…,divisor,offset"; 0 and an empty text for a size outside 0 to 7.
int FormatConvolutionKernel(std::u16string& text, const ConvolutionKernel& kernel);

// The reverse, whose `nIndex` stays as it was. 0, and the record untouched, for a text that holds no kernel.
int ParseConvolutionKernel(const std::u16string& text, ConvolutionKernel* kernel);
