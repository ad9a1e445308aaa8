#include "develop/render/PhotoColumns.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"

namespace {

PhotoColumns FindInRow(const CDIB& image, int row, COLORREF background) {
  const int red = GetRValue(background), green = GetGValue(background), blue = GetBValue(background);
  PhotoColumns photo = {0, image.GetWidth()};
  WithPixels<Bgr24, Rgba64, Grey8, Grey16>(image, [&]<class Pixel>() {
    const Pixel* pixels = PixelRow<Pixel>(image, row);
    constexpr int kUnit = sizeof(typename Pixel::Channel) == 1 ? 1 : 256;
    const auto isFilled = [&](int x) {
      if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Channel))
        return pixels[x].grey == (red + green + blue) / 3 * kUnit;
      else
        return pixels[x].red == red * kUnit && pixels[x].green == green * kUnit &&
               pixels[x].blue == blue * kUnit;
    };
    while (photo.first < photo.end && isFilled(photo.first)) ++photo.first;
    while (photo.first < photo.end && isFilled(photo.end - 1)) --photo.end;
    return true;
  });
  return photo;
}

}  // namespace

std::vector<PhotoColumns> FindPhoto(const CDIB& image, COLORREF background) {
  constexpr int kMixed = 2;  // pixels along the border, in smaller copies
  const int width = image.GetWidth(), height = image.GetHeight();
  std::vector<PhotoColumns> found(height);
  for (int y = 0; y < height; ++y) found[y] = FindInRow(image, y, background);
  std::vector<PhotoColumns> photo = found;
  for (int y = 0; y < height; ++y) {
    for (int near = std::max(y - kMixed, 0); near <= std::min(y + kMixed, height - 1); ++near) {
      const auto& [first, end] = found[near];
      if (first > 0) photo[y].first = std::max(photo[y].first, first + kMixed);
      if (end < width) photo[y].end = std::min(photo[y].end, end - kMixed);
    }
  }
  return photo;
}

CDIBHandle ExtendPhoto(const CDIBHandle& image, const std::vector<PhotoColumns>& photo) {
  const CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(image);
  const auto hasPhoto = [](const PhotoColumns& columns) { return columns.first < columns.end; };
  const auto lowest = std::ranges::find_if(photo, hasPhoto);
  if (!result || lowest == photo.end()) return result;

  const size_t bytes = result->GetBytesPerPixel();
  const int width = result->GetWidth(), height = result->GetHeight();
  const auto copyRow = [&](int from, int to) {
    std::memcpy(result->GetRow(to), result->GetRow(from), bytes * width);
  };
  const int begin = static_cast<int>(lowest - photo.begin());
  for (int y = begin; y < height; ++y) {
    if (!hasPhoto(photo[y])) {
      copyRow(y - 1, y);
      continue;
    }
    uint8_t* row = result->GetRow(y);
    const auto& [first, end] = photo[y];
    const auto copy = [&](int from, int to) { std::memcpy(row + bytes * to, row + bytes * from, bytes); };
    for (int x = 0; x < first; ++x) copy(first, x);
    for (int x = end; x < width; ++x) copy(end - 1, x);
  }
  for (int y = 0; y < begin; ++y) copyRow(begin, y);
  return result;
}
