// Every filter with any settings, on small pictures of all formats, in strips or not, stopped or not.
#include <cstdlib>

#include "imaging/core/DIBFactory.h"
#include "tests/filters/FilterCases.h"
#include "tests/fuzz/AnyValues.h"

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  CDIBFactory::Startup();
  return 0;
}

static CDIBHandle MakePicture(AnyValues& values) {
  constexpr int kFormats[] = {kFormat24,       kFormat32,       kFormat64,      kFormat555,
                              kFormatGrey1,    kFormatGrey4,    kFormatGrey8,   kFormatGrey16,
                              kFormatPalette1, kFormatPalette4, kFormatPalette8};
  const int format = kFormats[values.Below(std::size(kFormats))];
  SIZE size = {values.Below(72), values.Below(72)};
  switch (values.Below(8)) {
    case 0: size = {size.cx * 60, 1 + size.cy % 3}; break;
    case 1: size = {1 + size.cx % 3, size.cy * 60}; break;
  }
  DIBShape shape = MakeShape(format, size);
  RGBQUAD colors[256];
  if (format == kFormatPalette1 || format == kFormatPalette4 || format == kFormatPalette8) {
    for (int i = 0; i < 256; ++i) colors[i] = {BYTE(i * 7), BYTE(i * 31), BYTE(255 - i), 0};
    shape.colors = 1 << shape.bits, shape.palette = colors;
  }
  CDIBHandle picture = NewDIB(shape);
  const int step = values.Raw<uint8_t>();
  for (int y = 0; picture && y < picture->GetHeight(); ++y)
    for (int x = 0; x < picture->GetStride(); ++x) picture->GetRow(y)[x] = BYTE(x * step + y * 101 + x * y);
  return picture;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  AnyValues values({bytes, size});
  const auto cases = GetFilterCases();
  const FilterCase& filterCase = cases[values.Below(static_cast<int>(cases.size()))];
  CDIBHandle picture = MakePicture(values);
  auto filter = filterCase.make(1 + values.Below(4));
  int calls = values.Raw<uint8_t>();
  const bool isHeard = calls < 128;
  auto params = filterCase.anyParams(values);
  if (isHeard) {
    params->m_pProgressContext = &calls;
    params->m_pfnProgress = [](void* context, int32_t, int32_t) -> int32_t {
      return (*static_cast<int*>(context))-- > 0;
    };
  }
  if (picture) {
    // Whoever asks for a huge picture gets it, but slowly.
    const SIZE result = filter->GetOutputSize(picture, params.get());
    if (int64_t{result.cx} * result.cy > 1 << 18) return 0;
  }
  CDIBHandle result = filter->Run(picture, params.get());
  if (result && (result->GetWidth() < 1 || result->GetHeight() < 1)) std::abort();
  return 0;
}
