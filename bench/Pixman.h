// Pictures shared with pixman, for the comparisons with it.
#pragma once

#include <pixman.h>

#include <memory>

#include "bench/OpenCv.h"

namespace bench {

using PixmanImage = std::unique_ptr<pixman_image_t, decltype(&pixman_image_unref)>;

// Some rows of a picture of 32 bits, or of a mask, in its own memory.
inline PixmanImage PixmanOver(const cv::Mat& picture, cv::Range rows) {
  auto* bits = const_cast<uint32_t*>(picture.ptr<uint32_t>(rows.start));
  return {pixman_image_create_bits_no_clear(picture.channels() == 1 ? PIXMAN_a8 : PIXMAN_a8r8g8b8,
                                            picture.cols, rows.size(), bits, static_cast<int>(picture.step)),
          pixman_image_unref};
}

// Lays the top over what is below, whole or through a mask.
inline void Composite(pixman_op_t operation, const cv::Mat& top, const cv::Mat& mask, const cv::Mat& below,
                      cv::Range rows) {
  const PixmanImage to = PixmanOver(below, rows), from = PixmanOver(top, rows),
                    through =
                        mask.empty() ? PixmanImage{nullptr, pixman_image_unref} : PixmanOver(mask, rows);
  pixman_image_composite32(operation, from.get(), through.get(), to.get(), 0, 0, 0, 0, 0, 0, below.cols,
                           rows.size());
}

}  // namespace bench
