// Pictures of the common file formats, decoded as a whole.
#pragma once

#include <memory>

#include "platform/Errors.h"
#include "platform/Types.h"

class CImage {
 public:
  // Fails for what is no picture, or a broken one; the image is empty then.
  HRESULT Load(const void* file, size_t size);

  bool IsNull() const { return !m_picture; }
  int GetWidth() const;
  int GetHeight() const;
  // 24: blue, green, red. 32: alpha behind them, by which they aren't multiplied.
  int GetBPP() const;
  // y counts from the top, and the rest of the row lies behind the pixel. Null outside the image.
  const void* GetPixelAddress(int x, int y) const;

 private:
  std::shared_ptr<void> m_picture;
};
