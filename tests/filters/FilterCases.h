// All filters, with settings that show their work: the tests run each of them, and the sheet shows it.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "filters/framework/ImageFilter.h"

class AnyValues;

struct FilterCase {
  std::string name;
  std::function<std::unique_ptr<CImageFilter>(int threads)> make;
  std::function<std::unique_ptr<CFilterParams>(const CDIB& source)> params;
  std::function<std::unique_ptr<CFilterParams>(AnyValues& values)> anyParams;  // for the fuzzer
  // Gives them images that fit the picture, where the filter needs some.
  std::function<void(CFilterParams& params, const CDIB& source)> fitImages = {};
  int smallest = 1;     // the sides of a picture that the filter takes
  bool canStop = true;  // whether its callback is asked
  bool isSameInStrips = true;
  bool keepsOpaque = true;    // though it may change the fourth word
  bool worksInPlace = false;  // a source of its format becomes the result
};

std::span<const FilterCase> GetFilterCases();
