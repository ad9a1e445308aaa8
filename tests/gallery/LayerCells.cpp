/*
 * Builds the cells of a sheet that shows one photo under a coloured disc, once for each blend
 * mode. MakeLayerCells only collects names and functions; the drawing happens when a cell's
 * function is called. LayColorsOver then makes a Direct2D device of its own, uploads the photo,
 * the colours and the disc that masks them, blends them and reads the result back as a DIB.
 */
#include "tests/gallery/LayerCells.h"

#include <algorithm>
#include <cmath>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/core/DIBFactory.h"
#include "layers/LayerComposition.h"

namespace {

// All hues from left to right, dark below and light above.
CDIBHandle MakeColors(SIZE size) {
  CDIBHandle colors = NewDIB({.width = size.cx, .height = size.cy, .bits = 32});
  for (int y = 0; y < size.cy; ++y) {
    // At half height light and reach are both 0.5, so the first pixel of that row gets the bytes
    // 255, 0, 0, which is pure blue. Towards either end reach shrinks and the three channels close
    // in on black or white.
    const double light = static_cast<double>(y) / size.cy, reach = std::min(light, 1 - light);
    for (int x = 0; x < size.cx; ++x) {
      BYTE* pixel = colors->GetRow(y) + 4 * x;
      for (int c = 0; c < 3; ++c) {
        const double place = std::fmod(6.0 * x / size.cx + 2 * c, 6);
        pixel[c] = static_cast<BYTE>(
            255 * (light + reach * (std::clamp(std::abs(place - 3) - 1, 0.0, 1.0) * 2 - 1)));
      }
      pixel[3] = 255;
    }
  }
  return colors;
}

CDIBHandle MakeDisc(SIZE size) {
  CDIBHandle disc = NewDIB({.width = size.cx, .height = size.cy, .bits = 8});
  for (int y = 0; y < size.cy; ++y) {
    for (int x = 0; x < size.cx; ++x) {
      // The distance is 1 at the middle of each edge. The mask is full up to 0.7, since 4 * (0.95
      // - 0.7) = 1, and falls evenly to 0 at 0.95.
      const double away = std::hypot(2.0 * x / size.cx - 1, 2.0 * y / size.cy - 1);
      disc->GetRow(y)[x] = static_cast<BYTE>(255 * std::clamp(4 * (0.95 - away), 0.0, 1.0));
    }
  }
  return disc;
}

CDIBHandle LayColorsOver(const CDIBHandle& photo, uint32_t mode) {
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  const auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
  if (!wrapper) return {};
  auto upload = [&](const CDIBHandle& image) {
    return wrapper->GetD2DBitmapFromDIB(image, false, true, true);
  };
  const SIZE size = photo->GetSize();
  const float turn = 0.1f, away = 0.05f * static_cast<float>(size.cx);
  // A turn by 0.1 radians, then a shift by 5% of the width on both axes: 20 and -20 for a photo
  // 400 wide.
  const D2D1_MATRIX_3X2_F matrix = {std::cos(turn), std::sin(turn), -std::sin(turn),
                                    std::cos(turn), away,           -away};
  wrapper->BeginDraw();
  const auto result =
      CompositeLayerD2D(wrapper, 1, mode, upload(photo), upload(MakeColors(size)), upload(MakeDisc(size)), {},
                        matrix, true, true, D2D1_BITMAP_OPTIONS_TARGET);
  // The bitmap is read back only once the drawing is closed, and EndDraw also reports failures of
  // the drawing calls before it.
  return SUCCEEDED(wrapper->EndDraw()) ? wrapper->GetDIBFromD2DBitmap(result) : CDIBHandle();
}

}  // namespace

std::vector<SheetCell> MakeLayerCells(const CDIBHandle& photo) {
  constexpr struct {
    const char* name;
    uint32_t mode;
  } kModes[] = {{"normal", 0},      {"screen", 1},     {"multiply", 2},    {"linear dodge", 3},
                {"linear burn", 4}, {"overlay", 5},    {"difference", 6},  {"darken", 7},
                {"lighten", 8},     {"hard light", 9}, {"soft light", 10}, {"hue", 11},
                {"saturation", 12}, {"colour", 13},    {"luminosity", 14}, {"dissolve", 15}};
  std::vector<SheetCell> cells;
  // The capture copies the row and the photo's handle, so a cell can outlive this function and its
  // local kModes.
  for (auto& row : kModes)
    cells.push_back({"layer, " + std::string(row.name), [=] { return LayColorsOver(photo, row.mode); }});
  return cells;
}
