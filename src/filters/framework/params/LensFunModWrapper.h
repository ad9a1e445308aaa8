// What an optional library of lens profiles knows of one camera and lens: where the pixels of a corrected
// image lie in the uncorrected one.
#pragma once

struct AutoLensCorrectionParams;

class CLensFunModWrapper {
 public:
  virtual ~CLensFunModWrapper() = default;

  virtual int Initialize(int height, int width) = 0;  // 0 when it can't
  // For each pixel from x, y on one position (x, y), or three when the channels go apart: red, green, blue.
  virtual void MapPositions(float x, float y, int columns, int rows, float* positions) = 0;
  // Whether this object was made for equal parameters and this size.
  virtual int FitsRequest(const AutoLensCorrectionParams* params, int height, int width) = 0;
  virtual int MapsChannelsApart() = 0;
  virtual void SetMapChannelsApart(int apart) = 0;  // 0 for grey images
};
