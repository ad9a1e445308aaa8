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

// Without pixels along the border, which are mixed with the background in smaller copies.
std::vector<PhotoColumns> LeaveBorder(const std::vector<PhotoColumns>& photo, int width) {
  constexpr int kMixed = 2;
  const int height = static_cast<int>(photo.size());
  std::vector<PhotoColumns> inner = photo;
  for (int y = 0; y < height; ++y) {
    for (int near = std::max(y - kMixed, 0); near <= std::min(y + kMixed, height - 1); ++near) {
      const auto& [first, end] = photo[near];
      if (first > 0) inner[y].first = std::max(inner[y].first, first + kMixed);
      if (end < width) inner[y].end = std::min(inner[y].end, end - kMixed);
    }
  }
  return inner;
}

}  // namespace

std::vector<PhotoColumns> FindPhoto(const CDIB& image, COLORREF background) {
  std::vector<PhotoColumns> photo(image.GetHeight());
  for (int y = 0; y < image.GetHeight(); ++y) photo[y] = FindInRow(image, y, background);
  return photo;
}

CDIBHandle ExtendPhoto(const CDIBHandle& image, const std::vector<PhotoColumns>& photo) {
  const CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(image);
  const std::vector<PhotoColumns> inner = LeaveBorder(photo, image->GetWidth());
  const auto hasPhoto = [](const PhotoColumns& columns) { return columns.first < columns.end; };
  const auto lowest = std::ranges::find_if(inner, hasPhoto);
  if (!result || lowest == inner.end()) return result;

  const size_t bytes = result->GetBytesPerPixel();
  const int width = result->GetWidth(), height = result->GetHeight();
  const auto copyRow = [&](int from, int to) {
    std::memcpy(result->GetRow(to), result->GetRow(from), bytes * width);
  };
  const int begin = static_cast<int>(lowest - inner.begin());
  for (int y = begin; y < height; ++y) {
    if (!hasPhoto(inner[y])) {
      copyRow(y - 1, y);
      continue;
    }
    uint8_t* row = result->GetRow(y);
    const auto& [first, end] = inner[y];
    const auto copy = [&](int from, int to) { std::memcpy(row + bytes * to, row + bytes * from, bytes); };
    for (int x = 0; x < first; ++x) copy(first, x);
    for (int x = end; x < width; ++x) copy(end - 1, x);
  }
  for (int y = 0; y < begin; ++y) copyRow(begin, y);
  return result;
}
