#include "filters/edges/CrayonDrawing.h"

#include "filters/edges/Sobel.h"
#include "filters/tone/Negative.h"

CDIBHandle CCrayonDrawing::Process(const CDIBHandle& source, const CFilterParams* params) {
  CSobelParams slopes;
  slopes.ReportTo(*params);
  CDIBHandle bright = CSobel().Run(source, &slopes);
  if (!bright) return bright;
  CNegativeParams negative;
  negative.ReportTo(*params);
  return CNegative().Run(bright, &negative);
}
