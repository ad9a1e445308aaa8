// Develops one decoded picture by the settings in a document, and tells beforehand how large it gets.
#pragma once

#include <array>
#include <map>
#include <optional>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

class CDevelopParams;
struct DevelopRenderRequest;
struct RAWImageInfo;

// The masks of a local adjustment group's entries, by the pair of numbers that names the group.
using LocalMasks = std::map<std::pair<int, int>, std::array<CDIBHandle, 7>>;

struct DevelopJob {
  const char16_t* settings = nullptr;  // null changes nothing
  double renderScale = 1;              // of the picture, against the whole one
  Progress progress = {};
  bool inPlace = false;  // the source may become the result
  bool eightBitOutput = false;
  const LocalMasks* localMasks = nullptr;
  int maskState = 0;  // how far these have been turned already

  // Of pictures with the channels of a camera.
  bool isRaw = false;
  std::optional<std::array<float, 4>> asShotMultipliers = {};
  const RAWImageInfo* rawInfo = nullptr;
  const char16_t* cameraCurves = nullptr;  // a text, or the number of one of the host's
};

// Empty when it fails or is stopped.
CDIBHandle ApplyDevelopProcessing(const CDIBHandle& source, const DevelopJob& job);

// What turning, straightening and cropping make of a size.
SIZE GetDevelopedSize(SIZE size, int renderMode, const CDevelopParams& params,
                      const DevelopRenderRequest& request);
// The size to decode at, so that the developed picture fits the target, or is one step larger.
SIZE FitDevelopOutputSize(SIZE target, SIZE source, const CDevelopParams& params,
                          const DevelopRenderRequest& request);
