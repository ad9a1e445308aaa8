/*
 * Scales and sums pictures in ordinary memory, row by row, as the shaders in GraphEffects.cpp do
 * on a device. DrawScaled and DrawSum first check the pictures and return false, with nothing
 * drawn, when they don't fit. Otherwise they get the inputs' rows and let DrawRows call them for
 * each row of the result, which they make in pieces: load into Pixels, calculate, store. Their
 * callers must hold a Scope throughout, since rows from GetRows are good only that long.
 */
#include "platform/graphics/GraphPixels.h"

#include <algorithm>
#include <cmath>

#include "platform/Wide.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/PixelLines.h"

namespace platform {
namespace {

// Bounds the arrays on the stack. A row of 600 pixels is made as 256, 256 and 88.
constexpr int kPiece = 256;  // pixels of a row that are made at once

bool HasLines(const PlacedTexture& picture) {
  const TexelKind kind = picture.texture->GetKind();
  return kind == TexelKind::Bgra8 || kind == TexelKind::Rgba16;
}

// Moves the start along the row, so that pixel x becomes the first one that LoadRow sees.
PixelRows From(const PixelRows& rows, LONG x) { return {rows.At(x, 0), rows.pitch, rows.kind}; }

struct Side {
  LONG first, end;
};

// Which pixels make each one of another size, in one direction. All take as many, some of them none.
class Means {
 public:
  Means(Side made, float step, Side source);

  int GetCount() const { return m_count; }
  // `place` must lie in the range that was given as `made`; it isn't checked.
  LONG GetFirst(LONG place) const { return m_first[static_cast<size_t>(place - m_made)]; }
  const float* GetShares(LONG place) const {
    return m_shares.data() + static_cast<size_t>(place - m_made) * static_cast<size_t>(m_count);
  }

 private:
  LONG m_made;
  int m_count = 1;
  std::vector<LONG> m_first;
  std::vector<float> m_shares;
};

// Puts a box around each place's middle and gives every pixel beneath it the part it covers. With
// step 2, place 3 has the box 6 to 8: pixels 6 and 7, half each. With step 0.5 it is 1.25 to 2.25:
// pixel 1 gets 0.75 and pixel 2 gets 0.25.
Means::Means(Side made, float step, Side source) : m_made(made.first) {
  constexpr double kLeast = 0.001;  // of a pixel, so that places beyond the picture have one
  struct Box {
    double first, end;
  };
  // A place beyond the source ends up with a sliver at the edge, so the nearest pixel counts fully
  // and the division by the box's width is never by 0.
  auto find = [&](LONG place) {
    const double middle = (place + 0.5) * step, reach = 0.5 * std::max(step, 1.0f);
    return Box{std::clamp<double>(middle - reach, source.first, source.end - kLeast),
               std::clamp<double>(middle + reach, source.first + kLeast, source.end)};
  };
  auto first = [](const Box& box) { return static_cast<LONG>(std::floor(box.first)); };
  // The largest count has to be known first, because the shares of all places lie in strides of
  // that length.
  for (LONG i = made.first; i < made.end; ++i)
    m_count = std::max(m_count, static_cast<int>(std::ceil(find(i).end)) - first(find(i)));
  for (LONG i = made.first; i < made.end; ++i) {
    const Box box = find(i);
    // Moved back where the full count would run past the source. With three pixels each and a
    // source that ends at 10, a box over pixel 9 starts at 7 and has the shares 0, 0 and 1.
    m_first.push_back(std::min<LONG>(first(box), source.end - m_count));
    for (LONG x = m_first.back(); x < m_first.back() + m_count; ++x) {
      const double share = std::min<double>(box.end, x + 1) - std::max<double>(box.first, x);
      // Pixels outside the box come out negative and get 0. Dividing by the width makes the shares
      // add up to 1.
      m_shares.push_back(static_cast<float>(std::max(share, 0.0) / (box.end - box.first)));
    }
  }
}

WIDE void Add(const Pixel* line, float share, Pixel* sum, int count) {
  for (int i = 0; i < count; ++i) sum[i] += line[i] * share;
}

// `line` starts with the pixel `start`.
WIDE void MakeMeans(const Pixel* line, LONG start, const Means& means, LONG first, Pixel* result, int count) {
  for (int i = 0; i < count; ++i) {
    const Pixel* pixels = line + (means.GetFirst(first + i) - start);
    const float* shares = means.GetShares(first + i);
    Pixel sum = pixels[0] * shares[0];
    for (int k = 1; k < means.GetCount(); ++k) sum += pixels[k] * shares[k];
    result[i] = sum;
  }
}

WIDE void Combine(Pixel* a, const Pixel* b, const D2D1_VECTOR_4F& c, int count) {
  constexpr float kOne = 65535;
  const Pixel least = {}, most = least + kOne;
  for (int i = 0; i < count; ++i) {
    // Channels run from 0 to 65535, not to 1. The product is therefore divided by 65535 once, and
    // the constant multiplied by it: two halves, 32767.5 each, give 16383.75, a quarter.
    const Pixel sum = c.x / kOne * a[i] * b[i] + c.y * a[i] + c.z * b[i] + c.w * kOne;
    // Keeps each channel within 0 and 65535, as sums with negative or large weights leave that
    // range.
    const Pixel positive = sum > least ? sum : least;
    a[i] = positive < most ? positive : most;
  }
}

}  // namespace

// Adds up the source's rows by their shares first, and then takes means along the one row that
// results. `across` and `down` are worked out once for the whole area, in coordinates of the
// plane, so the corner is taken off only when pixels are loaded.
bool DrawScaled(GlDevice& device, const GlDrawing& drawing, const D2D1_VECTOR_2F& step) {
  const auto& [source, corner] = drawing.inputs[0];
  if (!HasLines(drawing.inputs[0]) || !HasLines(drawing.target)) return false;
  const RECT &area = drawing.area, all = Moved(source->GetRect(), corner.x, corner.y);
  const Means across({area.left, area.right}, step.x, {all.left, all.right}),
      down({area.top, area.bottom}, step.y, {all.top, all.bottom});
  const PixelRows from = device.GetRows(*source, GlDevice::Rows::Read);
  DrawRows(device, drawing, [&](BYTE* result, LONG, LONG y) {
    std::vector<Pixel> line, sum;
    Pixel made[kPiece];
    for (LONG x = area.left; x < area.right; x += kPiece) {
      const auto count = std::min<LONG>(kPiece, area.right - x);
      // The part of the source that this piece needs. With step 2, places 0 to 255 start at pixels
      // 0 to 510 and take two each, so it is 0 to 512.
      const LONG first = across.GetFirst(x), end = across.GetFirst(x + count - 1) + across.GetCount();
      line.resize(static_cast<size_t>(end - first));
      // Back to zero for each piece, as Add only ever adds.
      sum.assign(line.size(), Pixel{});
      for (int k = 0; k < down.GetCount(); ++k) {
        const float share = down.GetShares(y)[k];
        // Rows that merely fill up the common count needn't be loaded.
        if (share == 0) continue;
        LoadRow(From(from, first - corner.x), down.GetFirst(y) + k - corner.y, line.data(), end - first);
        Add(line.data(), share, sum.data(), end - first);
      }
      MakeMeans(sum.data(), first, across, x, made, count);
      const TexelKind kind = drawing.target.texture->GetKind();
      // `result` points into the right row already, hence pitch 0 and row 0. The source's kind
      // goes along because the channels are still in its order.
      StoreRow({result + BytesOf(kind) * static_cast<size_t>(x - area.left), 0, kind}, 0, made, count,
               from.kind);
    }
  });
  return true;
}

bool DrawSum(GlDevice& device, const GlDrawing& drawing, const D2D1_VECTOR_4F& c) {
  const PlacedTexture &a = drawing.inputs[0], &b = drawing.inputs[1];
  // All three must cover the area, since the loads below use x and y less the corner without
  // holding them to the edges.
  for (const PlacedTexture& picture : {a, b, drawing.target})
    if (!HasLines(picture) || !Covers(picture, picture.texture->GetKind(), drawing.area)) return false;
  const PixelRows first = device.GetRows(*a.texture, GlDevice::Rows::Read),
                  second = device.GetRows(*b.texture, GlDevice::Rows::Read);
  const TexelKind kind = drawing.target.texture->GetKind();
  DrawRows(device, drawing, [&](BYTE* result, LONG left, LONG y) {
    Pixel sum[kPiece], other[kPiece];
    for (LONG x = left; x < drawing.area.right; x += kPiece) {
      const auto count = std::min<LONG>(kPiece, drawing.area.right - x);
      LoadRow(From(first, x - a.corner.x), y - a.corner.y, sum, count);
      LoadRow(From(second, x - b.corner.x), y - b.corner.y, other, count);
      // Bgra8 has blue first and Rgba16 red. The second picture is brought into the first one's
      // order, which is also the one that StoreRow is told.
      if ((first.kind == TexelKind::Bgra8) != (second.kind == TexelKind::Bgra8)) SwapRedAndBlue(other, count);
      Combine(sum, other, c, count);
      StoreRow({result + BytesOf(kind) * static_cast<size_t>(x - left), 0, kind}, 0, sum, count, first.kind);
    }
  });
  return true;
}

}  // namespace platform
