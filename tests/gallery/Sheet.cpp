/*
 * Draws named pictures into a grid and writes it as one PNG. SaveSheet works out the grid and
 * calls each cell's make just before its picture is needed, so it holds one result at a time; Draw
 * copies that into a cairo image and shrinks it to fit.
 */
#include "tests/gallery/Sheet.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"

namespace {

void Draw(cairo_t* sheet, const CDIBHandle& picture, double side) {
  CDIBHandle colors = ConvertDIBToFormat(picture, kFormat24);
  int width = colors->GetWidth(), height = colors->GetHeight();
  cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
  for (int y = 0; y < height; ++y) {
    unsigned char* to = cairo_image_surface_get_data(image) + cairo_image_surface_get_stride(image) * y;
    // The DIB's rows run from the bottom up and cairo's from the top down. Three bytes of each
    // pixel are copied, as CAIRO_FORMAT_RGB24 doesn't use the fourth.
    const Bgr24* from = PixelRow<Bgr24>(*colors, height - 1 - y);
    for (int x = 0; x < width; ++x) std::memcpy(to + 4 * x, from + x, 3);
  }
  // Cairo has to be told of pixels that were written straight into its memory.
  cairo_surface_mark_dirty(image);
  cairo_save(sheet);
  // A picture of 800 x 600 with a side of 400 is drawn at 0.5; a smaller one keeps its size.
  double scale = std::min(side / std::max(width, height), 1.0);
  cairo_scale(sheet, scale, scale);
  cairo_set_source_surface(sheet, image, 0, 0);
  cairo_paint(sheet);
  cairo_restore(sheet);
  cairo_surface_destroy(image);
}

}  // namespace

bool SaveSheet(const std::vector<SheetCell>& cells, const CDIBHandle& photo, const char* pngFile) {
  constexpr int kWidth = 2000, kLine = 16, kGap = 4;
  const int count = static_cast<int>(cells.size());
  // Sixteen cells of a large photo give 4 columns, each 500 wide, and 4 rows; ten cells give 4
  // columns and 3 rows. The lower limit of 1 keeps an empty list from dividing by 0.
  const int columns = std::max(static_cast<int>(std::ceil(std::sqrt(count))), 1);
  const int side = std::min(kWidth / columns, std::max(photo->GetWidth(), photo->GetHeight()) + kGap);
  const int rows = (count + columns - 1) / columns;
  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * side, rows * (side + kLine));
  cairo_t* sheet = cairo_create(surface);
  for (int i = 0; i < count; ++i) {
    // Translations add up, so each cell starts from the origin again.
    cairo_identity_matrix(sheet);
    cairo_translate(sheet, i % columns * side, i / columns * (side + kLine));
    cairo_set_source_rgb(sheet, 1, 1, 1);
    cairo_move_to(sheet, 2, kLine - 4);
    cairo_show_text(sheet, cells[i].name.c_str());
    cairo_translate(sheet, 0, kLine);
    // Without a result the cell stays black under its name.
    if (CDIBHandle result = cells[i].make()) Draw(sheet, result, side - kGap);
  }
  cairo_destroy(sheet);
  bool isSaved = cairo_surface_write_to_png(surface, pngFile) == CAIRO_STATUS_SUCCESS;
  cairo_surface_destroy(surface);
  return isSaved;
}
