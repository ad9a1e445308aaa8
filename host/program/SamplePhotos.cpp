#include "host/program/SamplePhotos.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <stdexcept>

#include "host/decoder/Failure.h"
#include "host/program/WriteJpeg.h"

namespace {

struct Color {
  double red, green, blue;
};

Color Mix(const Color& a, const Color& b, double share) {
  return {a.red + (b.red - a.red) * share, a.green + (b.green - a.green) * share,
          a.blue + (b.blue - a.blue) * share};
}

// A sun above hills that fade into the distance.
struct Landscape {
  const char* name;
  int width, height;
  Color zenith, horizon, hills;
  double sunX, sunY;  // shares of the picture
};
constexpr Landscape kLandscapes[] = {
    {"sunrise.jpg", 1600, 1067, {62, 84, 140}, {255, 190, 130}, {46, 38, 66}, 0.30, 0.52},
    {"noon.jpg", 1200, 1600, {52, 120, 200}, {200, 228, 245}, {38, 92, 66}, 0.66, 0.18},
    // Too large to be sent as it is.
    {"evening.jpg", 3600, 2400, {28, 30, 70}, {232, 116, 96}, {24, 18, 40}, 0.72, 0.58}};

Color GetSky(const Landscape& scene, double x, double y) {
  constexpr Color kSun = {255, 246, 214};
  double dx = (x - scene.sunX) * scene.width / scene.height, dy = y - scene.sunY;
  double distance = std::sqrt(dx * dx + dy * dy);
  Color sky = Mix(scene.zenith, scene.horizon, std::pow(std::min(1.0, y / 0.75), 1.4));
  double glow = distance < 0.045 ? 1 : 0.75 * std::exp(-(distance - 0.045) * 9);
  return Mix(sky, kSun, glow);
}

double GetHillTop(int hill, double x) {
  return 0.62 + 0.09 * hill + 0.045 * std::sin(x * (5 + 2 * hill) + hill * 2.1) +
         0.018 * std::sin(x * (17 + 5 * hill) + hill);
}

Pixels Paint(const Landscape& scene) {
  constexpr int kHills = 4;
  Pixels picture(scene.width, scene.height);
  for (int column = 0; column < scene.width; ++column) {
    double x = double(column) / scene.width, tops[kHills];
    for (int hill = 0; hill < kHills; ++hill) tops[hill] = GetHillTop(hill, x);
    for (int row = 0; row < scene.height; ++row) {
      double y = double(row) / scene.height;
      Color color = GetSky(scene, x, y);
      for (int hill = 0; hill < kHills; ++hill) {
        // One soft row at the edge, so that it isn't jagged.
        double cover = std::clamp((y - tops[hill]) * scene.height, 0.0, 1.0);
        if (cover > 0) color = Mix(color, Mix(scene.horizon, scene.hills, 0.4 + 0.2 * hill), cover);
      }
      BYTE* pixel = picture.At(column, row);
      pixel[0] = static_cast<BYTE>(color.blue);
      pixel[1] = static_cast<BYTE>(color.green);
      pixel[2] = static_cast<BYTE>(color.red);
    }
  }
  return picture;
}

}  // namespace

std::vector<std::string> MakeSamplePhotos(const std::string& folder) {
  std::filesystem::create_directories(folder);
  std::vector<std::string> photos;
  for (const Landscape& scene : kLandscapes) {
    photos.push_back(folder + "/" + scene.name);
    if (std::filesystem::exists(photos.back())) continue;
    try {
      WriteJpeg(Paint(scene), photos.back());
    } catch (CFailure) {
      throw std::runtime_error("can't write " + photos.back());
    }
  }
  return photos;
}
