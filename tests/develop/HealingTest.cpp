#include <cairo.h>

#include <cmath>
#include <filesystem>

#include "develop/retouch/OutsideIn.h"
#include "develop/retouch/RepairFilters.h"
#include "filters/geometry/Crop.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/Pixels.h"
#include "tests/develop/Strokes.h"
#include "tests/filters/FilterTest.h"

namespace {

class Healing : public ImagingTest {};

// A line of points, as a hand draws it: with gaps.
std::vector<POINT> Line(POINT from, POINT to) {
  std::vector<POINT> points;
  const int count = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1}) / 3 + 1;
  for (int i = 0; i <= count; ++i)
    points.push_back({from.x + (to.x - from.x) * i / count, from.y + (to.y - from.y) * i / count});
  return points;
}

// To and fro over a stain, each way half a brush below the last.
std::vector<POINT> Rub(POINT middle, int reach, int brush) {
  std::vector<POINT> points;
  for (int y = -reach, side = 1; y <= reach; y += brush / 2, side = -side) {
    const int half = static_cast<int>(std::sqrt(reach * reach - y * y));
    const std::vector<POINT> line =
        Line({middle.x - side * half, middle.y + y}, {middle.x + side * half, middle.y + y});
    points.insert(points.end(), line.begin(), line.end());
  }
  return points;
}

void Scratch(const CDIBHandle& picture, const std::vector<POINT>& points) {
  for (POINT point : points) {
    for (int dy = -3; dy <= 3; ++dy) {
      for (int dx = -3; dx <= 3; ++dx) {
        const int x = point.x + dx, y = point.y + dy, bytes = picture->GetBytesPerPixel();
        if (dx * dx + dy * dy > 9 || !picture->IsInside(x, y)) continue;
        std::memset(picture->GetRow(picture->GetHeight() - 1 - y) + x * bytes, 20, bytes == 3 ? 3 : 6);
      }
    }
  }
}

struct Difference {
  double mean;
  int most;
};
Difference Compare(const CDIBHandle& a, const CDIBHandle& b, const RECT& area) {
  const CDIBHandle first = ConvertDIBToFormat(a, kFormat24), second = ConvertDIBToFormat(b, kFormat24);
  int64_t sum = 0, count = 0;
  int most = 0;
  for (int y = area.top; y < area.bottom; ++y) {
    for (int i = area.left * 3; i < area.right * 3; ++i) {
      const int row = a->GetHeight() - 1 - y;
      const int difference = std::abs(first->GetRow(row)[i] - second->GetRow(row)[i]);
      sum += difference, ++count;
      most = std::max(most, difference);
    }
  }
  return {static_cast<double>(sum) / static_cast<double>(count), most};
}

// Ground that gets brighter to the right and has a grain everywhere.
CDIBHandle MakeGround(int format) {
  CDIBHandle picture = NewDIB(MakeShape(kFormat24, {300, 200}));
  uint32_t state = 1;
  for (int y = 0; y < 200; ++y) {
    for (int x = 0; x < 300; ++x) {
      state = state * 1664525 + 1013904223;
      const int grain = static_cast<int>(state >> 28);
      PixelRow<Bgr24>(*picture, y)[x] = {static_cast<BYTE>(60 + x / 4 + grain),
                                         static_cast<BYTE>(100 + x / 4 + grain),
                                         static_cast<BYTE>(120 + x / 4 + grain)};
    }
  }
  return ConvertDIBToFormat(picture, format);
}

TEST_F(Healing, ScratchesGoAndTheGrainStays) {
  const HealingStroke strokes[] = {
      {Line({150, 100}, {150, 100}), 20, 4, {0, 40}},  // a dot
      {Line({40, 60}, {250, 130}), 20, 4, {0, 40}},    // aslant
      {Line({40, 0}, {260, 0}), 20, 4, {0, 40}},       // on each border,
      {Line({40, 199}, {260, 199}), 20, 4, {0, -40}},  //
      {Line({0, 30}, {0, 170}), 20, 4, {40, 0}},      {Line({299, 30}, {299, 170}), 20, 4, {-40, 0}},  //
      {Line({40, 4}, {260, 9}), 20, 4, {0, 40}},       // and beside it, nearer than the brush is wide
      {Line({40, 195}, {260, 190}), 20, 0, {0, -40}},  //
      {Line({4, 30}, {9, 170}), 20, 4, {40, 0}},       //
      {Line({295, 30}, {290, 170}), 20, 4, {-40, 0}},  //
      {Rub({150, 100}, 30, 20), 20, 4, {80, 0}},      {Rub({0, 199}, 30, 20), 20, 4, {80, -80}},
  };
  for (int format : {kFormat24, kFormat64}) {
    const CDIBHandle clean = MakeGround(format);
    for (const HealingStroke& stroke : strokes) {
      SCOPED_TRACE(testing::Message() << format << ", stroke " << &stroke - strokes);
      const CDIBHandle scratched = factory->CopyDIB(clean);
      Scratch(scratched, stroke.points);
      CRepairBrushParams params = MakeHealing(*scratched, stroke);
      const CDIBHandle before = factory->CopyDIB(scratched), healed = CRepairBrush().Run(scratched, &params);
      ASSERT_TRUE(healed);
      EXPECT_TRUE(SamePixels(scratched, before));
      const Difference difference = Compare(healed, clean, clean->GetRect());
      EXPECT_LT(difference.mean, 1.5);
      EXPECT_LT(difference.most, 40) << "a scratch is 85 and more";

      params.m_bInPlace = true;
      EXPECT_EQ(CRepairBrush().Run(scratched, &params), scratched);
      EXPECT_TRUE(SamePixels(scratched, healed));
    }
  }
}

// With an edge, from 60 to 180, in one of the two areas. How much of its other side is seen beside it follows
// from the widths of the blurs: a fifth of the brush for the ground, three fifths for what isn't grain.
TEST_F(Healing, TheGroundIsSoftAndTheGrainIsFine) {
  // The ground of wide strokes is made in a smaller picture.
  for (const auto& [brush, tolerance] : {std::pair(120, 2), {160, 5}}) {
    const int target = 3 * brush / 2, origin = 9 * brush / 2;
    const struct {
      const char* name;
      int edge, beside;
      double level;
    } rows[] = {{"ground", target, brush / 10, 172.5}, {"grain", origin, brush / 5, 78.4}};
    for (const auto& row : rows) {
      const CDIBHandle picture = NewDIB(MakeShape(kFormat24, {6 * brush, 2 * brush}));
      for (int y = 0; y < 2 * brush; ++y) {
        std::fill_n(picture->GetRow(y), 3 * row.edge, BYTE{60});
        std::fill_n(picture->GetRow(y) + 3 * row.edge, 3 * (6 * brush - row.edge), BYTE{180});
      }
      CRepairBrushParams params =
          MakeHealing(*picture, {Line({target, 0}, {target, 2 * brush}), brush, 0, {origin - target, 0}});
      const CDIBHandle healed = CRepairBrush().Run(picture, &params);
      ASSERT_TRUE(healed);
      EXPECT_NEAR(PixelRow<Bgr24>(*healed, brush)[target + row.beside].green, row.level, tolerance)
          << row.name << ", " << brush;
    }
  }
}

TEST_F(Healing, WhatFailsLeavesThePictureAsItWas) {
  const HealingStroke stroke = {Line({40, 60}, {250, 130}), 20, 4, {0, 40}};
  const CDIBHandle picture = MakeGround(kFormat24), before = factory->CopyDIB(picture);
  const CRepairBrushParams sound = MakeHealing(*picture, stroke);
  auto fails = [&](auto change) {
    CRepairBrushParams params = sound;
    params.m_bInPlace = true;
    change(params);
    return !CRepairBrush().Run(picture, &params) && SamePixels(picture, before);
  };
  EXPECT_TRUE(fails([](auto& params) { params.m_dibSource.Release(); }));
  EXPECT_TRUE(fails([&](auto& params) { params.m_dibSource = factory->GetGreyDIB(50, 50); }));
  EXPECT_TRUE(fails([](auto& params) { params.m_rcTarget = {400, 10, 500, 90}; }));
  EXPECT_TRUE(fails([](auto& params) { params.m_nSourceOffsetX = INT32_MIN; }));
  EXPECT_TRUE(fails([](auto& params) { params.m_nFeather = -7; }));
  // Every step can be stopped.
  struct Heard {
    int count = 0, last = 0, stopAt = INT32_MAX;
  } heard;
  auto listen = [&](auto& params) {
    params.m_pProgressContext = &heard;
    params.m_pfnProgress = [](void* context, int32_t done, int32_t) -> int32_t {
      Heard& heard = *static_cast<Heard*>(context);
      EXPECT_GE(done, heard.last);
      heard.last = done;
      return ++heard.count < heard.stopAt;
    };
  };
  CRepairBrushParams heardParams = sound;
  listen(heardParams);
  ASSERT_TRUE(CRepairBrush().Run(picture, &heardParams));
  EXPECT_EQ(heard.last, 100);
  for (int stopAt = 1, all = heard.count; stopAt <= all; stopAt += all / 7) {
    heard = {.stopAt = stopAt};
    EXPECT_TRUE(fails(listen)) << stopAt << " of " << all;
  }
}

TEST_F(Healing, BothAreasLieInThePicture) {
  const CDIBHandle picture = factory->GetGreyDIB(100, 80);
  struct {
    const char* name;
    RECT wanted;
    POINT offset;
    RECT target, source;  // an empty target: nothing is left
  } rows[] = {
      {"inside", {10, 20, 40, 50}, {30, 5}, {10, 20, 40, 50}, {40, 25, 70, 55}},
      {"source beyond the left and the top", {10, 20, 40, 50}, {-20, -25}, {20, 25, 40, 50}, {0, 0, 20, 25}},
      {"source beyond the right and the bottom",
       {10, 20, 40, 50},
       {70, 40},
       {10, 20, 30, 40},
       {80, 60, 100, 80}},
      {"target beyond the left and the top", {-10, -5, 40, 50}, {20, 10}, {0, 0, 40, 50}, {20, 10, 60, 60}},
      {"target beyond the right", {60, 0, 140, 80}, {-50, 0}, {60, 0, 100, 80}, {10, 0, 50, 80}},
      {"target elsewhere", {200, 0, 240, 80}, {-200, 0}, {}, {}},
      {"source elsewhere", {0, 0, 10, 10}, {0, INT32_MAX}, {}, {}},
      {"nothing", {40, 10, 40, 50}, {0, 0}, {}, {}},
      {"the other way round", {INT32_MAX, 10, INT32_MIN, 50}, {0, 0}, {}, {}},
  };
  for (auto& row : rows) {
    RECT target, source;
    const bool isLeft = CRepairBrush::CalcSourceAndTargetRects(
        *picture,
        {.m_rcTarget = row.wanted, .m_nSourceOffsetX = row.offset.x, .m_nSourceOffsetY = row.offset.y},
        target, source);
    EXPECT_EQ(isLeft, !IsRectEmpty(&row.target)) << row.name;
    EXPECT_TRUE(!isLeft || (target == row.target && source == row.source)) << row.name;
  }
}

TEST_F(Healing, StrokesAreFilledFromOutside) {
  // Blue at the left, red at the right, and a white stroke of 9 pixels between them.
  for (int format : {kFormat24, kFormat64}) {
    CDIBHandle picture = NewDIB(MakeShape(kFormat24, {80, 60}));
    for (int i = 0; i < 80 * 60; ++i) {
      const int x = i % 80;
      PixelRow<Bgr24>(*picture, i / 80)[x] = x < 36   ? Bgr24{200, 0, 0}
                                             : x > 44 ? Bgr24{0, 0, 200}
                                                      : Bgr24{255, 255, 255};
    }
    picture = ConvertDIBToFormat(picture, format);
    std::vector<POINT> stroke;
    for (int y = 0; y < 60; ++y) stroke.push_back({40, y});
    const RECT part = {20, 10, 60, 50};
    const CDIBHandle cut = Make<CCrop>(picture, {.m_rcCrop = part});
    const CDIBHandle filled =
        Make<COutsideIn>(picture, {.m_nFeather = 12, .m_rcTarget = part, .m_vecStroke = stroke});
    ASSERT_TRUE(filled);
    for (int y = 0; y < 40; ++y) {
      for (int x = 0; x < 40; ++x) {
        BYTE color[3];
        filled->GetPixelColor(color, x, y);
        if (x == 20) continue;  // belongs to either side
        EXPECT_EQ(color[0] / 100, x < 20 ? 2 : 0) << x << ", " << y;
        EXPECT_EQ(color[2] / 100, x < 20 ? 0 : 2) << x << ", " << y;
      }
    }
    // A brush that can't be, or no stroke: the part as it is.
    for (int diameter : {0, -4, INT32_MIN, 30'000'000}) {
      EXPECT_TRUE(SamePixels(
          Make<COutsideIn>(picture, {.m_nFeather = diameter, .m_rcTarget = part, .m_vecStroke = stroke}),
          cut))
          << diameter;
    }
    EXPECT_TRUE(SamePixels(Make<COutsideIn>(picture, {.m_nFeather = 12}), picture));
    EXPECT_FALSE(Make<COutsideIn>(picture, {.m_nFeather = 12, .m_rcTarget = {20, 10, 90, 50}}));
  }
}

TEST_F(Healing, SmallSpotsGoWhole) {
  const CDIBHandle ground = factory->GetGreyDIB(40, 30);
  for (int y = 0; y < 30; ++y) std::memset(ground->GetRow(y), 100, 40);
  const CDIBHandle clean = ConvertDIBToFormat(ground, kFormat24);
  for (POINT spot : {POINT{20, 15}, {20, 0}, {20, 29}, {0, 12}, {39, 12}}) {
    const CDIBHandle picture = factory->CopyDIB(clean);
    for (int y = spot.y - 1; y <= spot.y + 1; ++y)
      for (int x = spot.x - 1; x <= spot.x + 1; ++x)
        if (picture->IsInside(x, y)) PixelRow<Bgr24>(*picture, 29 - y)[x] = {250, 250, 250};
    EXPECT_TRUE(SamePixels(Make<COutsideIn>(picture, {.m_nFeather = 5, .m_vecStroke = {spot}}), clean))
        << spot.x << ", " << spot.y;
  }
}

TEST_F(Healing, DiscsGetTheColourAroundThem) {
  const CDIBHandle picture = NewDIB(MakeShape(kFormat24, {60, 40}));
  for (int i = 0; i < 60 * 40; ++i) {
    const double distance = std::hypot(i % 60 - 30, i / 60 - 20);
    PixelRow<Bgr24>(*picture, i / 60)[i % 60] = distance < 28 ? Bgr24{1, 2, 3} : Bgr24{40, 50, 60};
  }
  const CDIBHandle filled = Make<COutsideIn>(picture, {.m_nParam2 = 0});
  ASSERT_TRUE(filled);
  EXPECT_EQ(PixelRow<Bgr24>(*filled, 20)[30], (Bgr24{40, 50, 60}));
  EXPECT_EQ(PixelRow<Bgr24>(*filled, 0)[0], (Bgr24{40, 50, 60}));
  // Nothing lies around so small a picture.
  const CDIBHandle dot = Make<CCrop>(picture, {.m_rcCrop = {5, 5, 6, 6}});
  EXPECT_TRUE(SamePixels(Make<COutsideIn>(dot, {.m_nParam2 = 0}), dot));
  EXPECT_FALSE(Make<COutsideIn>(ConvertDIBToFormat(picture, kFormat64), {.m_nParam2 = 0}));
}

TEST_F(Healing, TexturesAreGreysAroundTheMiddle) {
  for (int format : {kFormat24, kFormat64}) {
    const bool isWide = format == kFormat64;
    const int middle = isWide ? 32768 : 128, full = isWide ? 65535 : 255;
    const CDIBHandle picture = MakePattern(MakeShape(format, {13, 9}));
    auto levelOf = [&](const CDIBHandle& image, int i, int channel) -> int {
      const BYTE* row = image->GetRow(i / 13);
      return isWide ? reinterpret_cast<const WORD*>(row)[i % 13 * 4 + channel] : row[i % 13 * 3 + channel];
    };
    for (int mean : {middle / 2, full, INT32_MIN}) {
      const CDIBHandle texture = Make<CExtractTexture>(picture, {.m_nMeanBrightness = mean});
      const CDIBHandle repaired = Make<CRepair>(picture, {.m_dibTexture = texture, .m_dibSmooth = picture});
      ASSERT_TRUE(repaired);
      for (int i = 0; i < 13 * 9; ++i) {
        const int own = (levelOf(picture, i, 0) + levelOf(picture, i, 1) + levelOf(picture, i, 2)) / 3;
        const auto grain = static_cast<int>(std::clamp<int64_t>(int64_t{own} - mean + middle, 0, full));
        for (int c = 0; c < 3; ++c) {
          ASSERT_EQ(levelOf(texture, i, c), grain);
          ASSERT_EQ(levelOf(repaired, i, c), std::clamp(levelOf(picture, i, c) + grain - middle, 0, full));
        }
      }
    }
    const CDIBHandle other = MakePattern(MakeShape(format, {13, 8})),
                     narrow = MakePattern(MakeShape(isWide ? kFormat24 : kFormat64, {13, 9}));
    for (const CDIBHandle& wrong : {CDIBHandle(), other, narrow}) {
      EXPECT_FALSE(Make<CRepair>(picture, {.m_dibTexture = wrong, .m_dibSmooth = picture}));
      EXPECT_FALSE(Make<CRepair>(picture, {.m_dibTexture = picture, .m_dibSmooth = wrong}));
    }
  }
}

// On a photograph, from ground of the same kind.
TEST_F(Healing, ScratchesGoFromAPhotographCorpus) {
  const std::string file = std::string(CORPUS) + "/raw/flower.png";
  if (!std::filesystem::exists(file)) GTEST_SKIP() << "no sample files";
  cairo_surface_t* surface = cairo_image_surface_create_from_png(file.c_str());
  const SIZE size = {cairo_image_surface_get_width(surface), cairo_image_surface_get_height(surface)};
  const CDIBHandle photo = NewDIB(MakeShape(kFormat32, size));
  const int stride = cairo_image_surface_get_stride(surface);
  for (int y = 0; y < size.cy; ++y) {
    const BYTE* from =
        cairo_image_surface_get_data(surface) + static_cast<ptrdiff_t>(size.cy - 1 - y) * stride;
    std::copy_n(from, 4 * size.cx, photo->GetRow(y));
  }
  cairo_surface_destroy(surface);

  std::vector<POINT> curve;
  for (int i = 0; i < 200; ++i) curve.push_back({100 + i, 300 + static_cast<int>(40 * std::sin(i * 0.05))});
  const HealingStroke strokes[] = {
      {curve, 20, 4, {0, 60}},
      {Line({60, 0}, {400, 0}), 24, 4, {0, 40}},
      {Line({500, 3}, {700, 12}), 24, 4, {0, 40}},
      {Line({4, 100}, {12, 400}), 24, 4, {40, 0}},
  };
  for (int format : {kFormat24, kFormat64}) {
    const CDIBHandle clean = ConvertDIBToFormat(photo, format);
    for (const HealingStroke& stroke : strokes) {
      CDIBHandle scratched = factory->CopyDIB(clean);
      Scratch(scratched, stroke.points);
      const CRepairBrushParams params = MakeHealing(*scratched, stroke);
      const CDIBHandle healed = CRepairBrush().Run(scratched, &params);
      ASSERT_TRUE(healed);
      const Difference difference = Compare(healed, clean, params.m_rcTarget);
      EXPECT_LT(difference.mean, 5) << format << ", stroke " << &stroke - strokes;
      EXPECT_LT(difference.most, 60) << format << ", stroke " << &stroke - strokes;
    }
  }
}

}  // namespace
