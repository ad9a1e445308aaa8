// The picture's shape: turned upright, freed of its lens's faults, squared up, straightened, cropped.
#pragma once

#include "develop/corrections/VignetteCorrection.h"
#include "develop/render/RetouchStage.h"

// The quarter turns of the settings, and of a raw file, in degrees.
int GetTurnAngle(const CDevelopParams& params, const RAWImageInfo* raw);
// What perspective and straightening make of a size, and what a crop leaves of that.
SIZE GetStraightenedSize(SIZE size, const CDevelopParams& params);
RECT GetCropRect(const CropSettings& crop, SIZE size);

struct ShapeStep {
  bool inPlace = false;
  bool retouches = false;  // clones and heals before the crop
  bool isMask = false;     // of a local adjustment: only the shape counts, and speed
  bool isUpright = false;  // without the raw file's turn
  bool isFrame = false;    // that comes again while its shape is worked on; its corners are done
};

class ShapeStage {
 public:
  ShapeStage(const DevelopRenderRequest& request, const RetouchStage& retouch)
      : m_request(request), m_retouch(retouch) {}

  CDIBHandle Apply(const CDIBHandle& source, const CDevelopParams& params, const ShapeStep& step = {});
  // Keeps the frame as its lens left it, and the result.
  CDIBHandle ApplyToFrame(const KeptImage& frame, const CDevelopParams& params);
  // What leaves the shape as it is, and comes before: even corners, and colours that lie upon each other.
  CDIBHandle FinishFrame(CDIBHandle image, const CDevelopParams& params, bool inPlace,
                         const Progress& progress);

  // A rectangle of the result. The image is that part of a source of the full size.
  CDIBHandle ApplyToRegion(CDIBHandle image, const CDevelopParams& params, SIZE fullSize, const RECT& part,
                           const RECT& wanted, bool inPlace);
  // The part that it is made of, and a little more.
  RECT FindPart(const CDevelopParams& params, SIZE fullSize, const RECT& wanted) const;

  // Brings the masks of local adjustments into the shape of the result. False when it fails.
  bool ShapeMasks(CDevelopParams& params, const Progress& progress);
  // Lays those that are upright as the sensor does. False when one can't be turned back.
  bool LayMasksOnSensor(CDevelopParams& params) const;

  // What the result depends on, besides the source and its strokes.
  void AddKey(RenderKey& key, const CDevelopParams& params) const;
  void Forget() { m_unbent.Release(), m_shaped.Release(); }

 private:
  // What an image holds of a picture, counted from the top left.
  struct Part {
    RECT place;
    SIZE whole;
  };
  struct LensStep {
    Part part;
    bool isPart = false;  // the rest lies outside the image
    bool alignsColors = true;
    int quality = 2;
  };

  CDIBHandle EvenCorners(const CDIBHandle& source, const CDevelopParams& params, const Part& part,
                         bool inPlace, const Progress& progress);
  // Whether the lens leaves something to do, besides what the image has been through.
  bool NeedsLens(const CDIBHandle& image, const CDevelopParams& params, bool alignsColors) const;
  CDIBHandle CorrectLens(const CDIBHandle& image, const CDevelopParams& params, const LensStep& step,
                         const Progress& progress) const;
  // Only `wanted` of the result, or all of it.
  CDIBHandle SquareUp(const CDIBHandle& image, const CDevelopParams& params, const Part& part,
                      const RECT* wanted, int quality, const Progress& progress) const;

  const DevelopRenderRequest& m_request;
  const RetouchStage& m_retouch;
  CVignetteCorrection m_vignette;
  KeptImage m_unbent, m_shaped;  // of a frame
};
