// Pictures of any two formats and sizes laid onto each other, in all modes, with and without masks.
#include "imaging/compositing/Compositor.h"
#include "imaging/core/DIBFactory.h"
#include "tests/fuzz/AnyPicture.h"

// Draws two pictures, a mask for each and one set of parameters, and hands the same set to three
// ways of compositing, while pasting takes just the clip. Nothing is compared: an input fails only
// by crashing or by what a sanitizer reports.
extern "C" int LLVMFuzzerInitialize(int*, char***) {
  CDIBFactory::Startup();
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  AnyValues values({bytes, size});
  CDIBHandle to = MakeAnyPicture(values), from = MakeAnyPicture(values);
  auto makeMask = [&](const CDIBHandle& image) {
    // No draw is spent on a missing picture. A mask always asks for its picture's size.
    if (!image || values.Make<bool>()) return CDIBHandle();
    return MakeAnyPicture(values, values.Make<bool>() ? kFormatGrey8 : kFormatGrey16, image->GetSize());
  };
  CDIBHandle toMask = makeMask(to), fromMask = makeMask(from);
  const RECT clip = values.Make<RECT>();
  const int32_t weight = values.Make<int32_t>();
  const CompositeParams params = {.alphaHandling = AlphaHandling(values.Below(4)),
                                  .x = values.Make<int32_t>(),
                                  .y = values.Make<int32_t>(),
                                  .blendMode = BlendMode(values.Make<uint32_t>() % 20),
                                  .opacity = values.Make<uint32_t>(),
                                  .clip = values.Make<bool>() ? &clip : nullptr,
                                  .modeWeight = values.Make<bool>() ? &weight : nullptr};
  // The first two calls need a target; the last two are also tried without one.
  if (to) CompositeToNewImage(to, toMask, from, fromMask, params);
  if (to) PasteToNewImage(to, from, clip);
  CompositeImages(to, toMask, from, fromMask, params);
  CompositeWithMask(to, toMask, from, fromMask, params);
  return 0;
}
