// Every filter with any settings, on small pictures of all formats, in strips or not, stopped or not.
#include <cstdlib>

#include "imaging/core/DIBFactory.h"
#include "tests/filters/FilterCases.h"
#include "tests/fuzz/AnyPicture.h"

// Chooses a filter case, then draws the picture, the strip setting and the parameters for it from
// the same input, and runs the filter once. The output shape is asked for before the run, so that
// more than 262144 pixels are turned down early. A missing picture is still passed to Run.
extern "C" int LLVMFuzzerInitialize(int*, char***) {
  CDIBFactory::Startup();
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  AnyValues values({bytes, size});
  const auto cases = GetFilterCases();
  const FilterCase& filterCase = cases[values.Below(static_cast<int>(cases.size()))];
  CDIBHandle picture = MakeAnyPicture(values);
  auto filter = filterCase.make(1 + values.Below(4));
  int calls = values.Raw<uint8_t>();
  const bool isHeard = calls < 128;
  auto params = filterCase.anyParams(values);
  // About one time in eight the images in the parameters are left unfitted, to try sizes that
  // don't match the picture.
  if (picture && filterCase.fitImages && values.Below(8) != 0) filterCase.fitImages(*params, *picture);
  if (values.Make<bool>()) params->m_nFirstRow = values.Make<int>(), params->m_nEndRow = values.Make<int>();
  params->m_fPixelScale = values.Make<bool>() ? values.Make<float>() : 1;
  params->m_bInPlace = values.Make<bool>();
  if (isHeard) {
    params->m_pProgressContext = &calls;
    params->m_pfnProgress = [](void* context, int32_t, int32_t) -> int32_t {
      // With calls at 2 this answers 1, 1 and then 0, which asks for a stop.
      return (*static_cast<int*>(context))-- > 0;
    };
  }
  if (picture) {
    // Whoever asks for a huge picture gets it, but slowly.
    const DIBShape result = filter->GetOutputShape(picture, params.get());
    if (int64_t{result.width} * result.height > 1 << 18) return 0;
  }
  CDIBHandle result = filter->Run(picture, params.get());
  if (result && (result->GetWidth() < 1 || result->GetHeight() < 1)) std::abort();
  return 0;
}
