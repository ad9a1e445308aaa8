#include "filters/edges/ConvolutionKernels.h"

#include <algorithm>

#include "foundation/text/ResourceStrings.h"
#include "platform/text/Numbers.h"
#include "platform/text/Unicode.h"

namespace {

struct Preset {
  int nameId;
  const char16_t* name;  // where there is no text of that number
  int size, divisor, offset;
  int values[49];
};
// clang-format off
constexpr Preset kPresets[] = {
    {8102, u"Blur 3X3", 3, 1, 0, {1, 1, 1,  1, 1, 1,  1, 1, 1}},
    {8103, u"Blur 5x5", 5, 1, 0,
     {1, 1, 1, 1, 1,
      1, 1, 1, 1, 1,
      1, 1, 1, 1, 1,
      1, 1, 1, 1, 1,
      1, 1, 1, 1, 1}},
    {8101, u"Blur 7x7", 7, 1, 0,
     {1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1,
      1, 1, 1, 1, 1, 1, 1}},
    {8104, u"Edge Detect 3x3", 3, 1, 0, {-1, -1, -1,  -1, 8, -1,  -1, -1, -1}},
    {8105, u"Edge Detect Horizontal 3x3", 3, 1, 0, {-1, -1, -1,  2, 2, 2,  -1, -1, -1}},
    {8106, u"Edge Detect Vertical 3x3", 3, 1, 0, {-1, 2, -1,  -1, 2, -1,  -1, 2, -1}},
    {8107, u"Edge Detect Left Diagonal 3x3", 3, 1, 0, {2, -1, -1,  -1, 2, -1,  -1, -1, 2}},
    {8108, u"Edge Detect Right Diagonal 3x3", 3, 1, 0, {-1, -1, 2,  -1, 2, -1,  2, -1, -1}},
    {8109, u"Sobel North 3x3", 3, 1, 0, {-1, -2, -1,  0, 0, 0,  1, 2, 1}},
    {8110, u"Sobel West 3x3", 3, 1, 0, {-1, 0, 1,  -2, 0, 2,  -1, 0, 1}},
    {8111, u"Sobel East 3x3", 3, 1, 0, {1, 0, -1,  2, 0, -2,  1, 0, -1}},
    {8112, u"Sobel South 3x3", 3, 1, 0, {1, 2, 1,  0, 0, 0,  -1, -2, -1}},
    {8113, u"Sobel NorthEast 3x3", 3, 1, 0, {-1, -2, 1,  0, -1, 2,  1, 0, 0}},
    {8114, u"Sobel SouthWest 3x3", 3, 1, 0, {0, 1, 2,  -1, 0, 1,  -2, -1, 0}},
    {8115, u"Sobel NorthWest 3x3", 3, 1, 0, {-2, -1, 0,  -1, 0, 1,  0, 1, 2}},
    {8116, u"Sobel SouthEast 3x3", 3, 1, 0, {2, 1, 0,  1, 0, -1,  0, -1, -2}},
    {8117, u"Laplacian 3x3", 3, 1, 0, {0, -1, 0,  -1, 4, -1,  0, -1, 0}},
    {8118, u"Laplacian 5x5", 5, 1, 0,
     {-1, -1, -1, -1, -1,
      -1, -1, -1, -1, -1,
      -1, -1, 24, -1, -1,
      -1, -1, -1, -1, -1,
      -1, -1, -1, -1, -1}},
    {8119, u"Smooth 3x3", 3, 1, 0, {1, 2, 1,  2, 4, 2,  1, 2, 1}},
    {8121, u"Smooth 5x5", 5, 1, 0,
     {1, 1, 1, 1, 1,
      1, 4, 4, 4, 1,
      1, 4, 12, 4, 1,
      1, 4, 4, 4, 1,
      1, 1, 1, 1, 1}},
    {8122, u"High Pass 3x3", 3, 1, 0, {-1, -1, -1,  -1, 9, -1,  -1, -1, -1}},
    {8123, u"High Pass 5X5", 5, 1, 0,
     {0, -1, -1, -1, 0,
      -1, 2, -4, 2, -1,
      -1, -4, 13, -4, -1,
      -1, 2, -4, 2, -1,
      0, -1, -1, -1, 0}},
    {8120, u"Gauss 3x3", 3, 1, 0, {1, 2, 1,  2, 4, 2,  1, 2, 1}},
    {8124, u"Gauss 5x5", 5, 1, 0,
     {2, 7, 12, 7, 2,
      7, 31, 52, 31, 7,
      15, 52, 127, 52, 15,
      7, 31, 52, 31, 7,
      2, 7, 12, 7, 2}},
    {8125, u"Gauss 7x7", 7, 1, 0,
     {1, 1, 2, 2, 2, 1, 1,
      1, 2, 2, 4, 2, 2, 1,
      2, 2, 4, 8, 4, 2, 2,
      2, 4, 8, 16, 8, 4, 2,
      2, 2, 4, 8, 4, 2, 2,
      1, 2, 2, 4, 2, 2, 1,
      1, 1, 2, 2, 2, 1, 1}},
    {8126, u"Outline Weak 3x3", 3, 1, 0, {1, 1, 1,  1, -7, 1,  1, 1, 1}},
    {8127, u"Outline Shift 7x7", 7, 1, 0,
     {1, 0, 1, 0, 1, 0, 1,
      0, 1, 0, 1, 0, 1, 0,
      1, 0, 1, 0, 1, 0, 1,
      0, 0, 0, -13, 0, 0, 0,
      1, 0, 0, 0, 0, 0, 1,
      0, 1, 0, 1, 0, 1, 0,
      1, 0, 1, 0, 1, 0, 1}},
    {8128, u"Outline Strong 7x7", 7, 1, 0,
     {1, 1, 1, 1, 1, 1, 1,
      1, 0, 0, 0, 0, 0, 1,
      1, 0, 0, 0, 0, 0, 1,
      1, 0, 0, -23, 0, 0, 1,
      1, 0, 0, 0, 0, 0, 1,
      1, 0, 0, 0, 0, 0, 1,
      1, 1, 1, 1, 1, 1, 1}},
    {8129, u"OutlineTrace 5x5", 5, 1, 0,
     {1, 1, 1, 1, 1,
      1, -3, -3, -3, 1,
      1, -3, 10, 1, -3,
      1, -3, -3, -3, 1,
      1, 1, 1, 1, 1}},
    {8130, u"Crosshatch 5x5", 5, 1, 0,
     {1, 0, -1, 0, 1,
      0, 0, 1, 0, 0,
      -1, 1, 1, 1, -1,
      0, 0, 1, 0, 0,
      1, 0, -1, 0, 1}},
    {8131, u"Emboss 3x3", 3, 1, 128, {-1, 0, 1,  -1, 0, 1,  -1, 0, 1}},
    {8132, u"Tint 3x3", 3, 30, 0, {1, 1, 1,  1, 1, 1,  1, 1, 1}},
    {8133, u"Relief 3x3", 3, 1, 0, {-1, 0, 0,  0, 0, 0,  0, 0, -1}},
};
// clang-format on

bool CopyName(std::u16string_view name, ConvolutionKernel& kernel) {
  if (name.size() >= std::size(kernel.szName)) return false;
  std::ranges::fill(std::ranges::copy(name, kernel.szName).out, std::end(kernel.szName), u'\0');
  return true;
}

bool IsSize(int size) { return size >= 0 && size <= 7; }

}  // namespace

int GetConvolutionKernel(ConvolutionKernel* kernel, int index) {
  if (index < 0 || index >= static_cast<int>(std::size(kPresets))) return 0;
  const Preset& preset = kPresets[index];
  *kernel = {.nSize = preset.size, .nDivisor = preset.divisor, .nOffset = preset.offset, .nIndex = index};
  std::ranges::copy(preset.values, kernel->nValues);
  std::u16string name;
  if (!LoadResourceString(name, preset.nameId, g_hResourceModule) || !CopyName(name, *kernel))
    CopyName(preset.name, *kernel);
  return 1;
}

int FormatConvolutionKernel(std::u16string& text, const ConvolutionKernel& kernel) {
  text.clear();
  if (!IsSize(kernel.nSize)) return 0;
  text.assign(kernel.szName, std::ranges::find(kernel.szName, u'\0'));
  auto add = [&](int number) { text += platform::Utf16("," + std::to_string(number)); };
  add(kernel.nSize);
  for (int i = 0; i < kernel.nSize * kernel.nSize; ++i) add(kernel.nValues[i]);
  add(kernel.nDivisor);
  add(kernel.nOffset);
  return 1;
}

int ParseConvolutionKernel(const std::u16string& text, ConvolutionKernel* kernel) {
  size_t at = 0;
  // Commas that follow one another count as one.
  auto next = [&](std::u16string& field) {
    at = text.find_first_not_of(u',', at);
    if (at == text.npos) return false;
    size_t end = std::min(text.find(u',', at), text.size());
    field = text.substr(at, end - at);
    at = end;
    return true;
  };
  std::u16string field;
  auto nextNumber = [&](int32_t& number) {
    bool isThere = next(field);
    if (isThere) number = _wtoi(field.c_str());
    return isThere;
  };

  ConvolutionKernel read = *kernel;
  if (!next(field) || !CopyName(field, read) || !nextNumber(read.nSize) || !IsSize(read.nSize)) return 0;
  for (int i = 0; i < read.nSize * read.nSize; ++i)
    if (!nextNumber(read.nValues[i])) return 0;
  if (!nextNumber(read.nDivisor) || !nextNumber(read.nOffset)) return 0;
  *kernel = read;
  return 1;
}
