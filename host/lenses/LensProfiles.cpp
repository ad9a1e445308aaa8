#include "host/lenses/LensProfiles.h"

#include <lensfun/lensfun.h>

#include <optional>

#include "platform/text/Unicode.h"

namespace {

// Loaded once, which takes a while.
const lfDatabase& GetDatabase() {
  struct Loaded : lfDatabase {
    Loaded() { Load(); }
  };
  static const Loaded database;
  return database;
}

// The best match of a list that the database made.
template <class Item>
const Item* TakeFirst(const Item** list) {
  const Item* first = list ? list[0] : nullptr;
  lf_free(list);
  return first;
}

// So the database marks mounts from which no lens can be taken.
bool HasFixedLens(const lfCamera& camera) { return camera.Mount[0] >= 'a' && camera.Mount[0] <= 'z'; }

class LensProfile : public CLensFunModWrapper {
 public:
  LensProfile(const lfCamera& camera, const lfLens& lens, const AutoLensCorrectionParams& params)
      : m_camera(camera), m_lens(lens), m_params(params), m_isApart(params.m_bDoTCA) {}

  int Initialize(int height, int width) override {
    m_height = height, m_width = width;
    auto scale = static_cast<float>(m_params.m_dScale);
    if (scale == 0) {
      // As large as it must be to fill its frame. The library always adds some reserve, which would soften
      // pictures that need none.
      constexpr float kReserve = 1.001f;
      Prepare(LF_MODIFY_DISTORTION, 1, false);
      scale = m_modifier->GetAutoScale(false);
      if (!(scale > kReserve)) scale = 1;
    }
    Prepare(LF_MODIFY_DISTORTION | LF_MODIFY_SCALE | (m_isApart ? LF_MODIFY_TCA : 0), scale,
            m_params.m_bForward);
    return 1;
  }

  void MapPositions(float x, float y, int columns, int rows, float* positions) override {
    if (m_isApart ? m_modifier->ApplySubpixelGeometryDistortion(x, y, columns, rows, positions)
                  : m_modifier->ApplyGeometryDistortion(x, y, columns, rows, positions))
      return;
    // There is nothing to correct.
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        for (int pair = 0; pair < (m_isApart ? 3 : 1); ++pair) {
          *positions++ = x + static_cast<float>(column);
          *positions++ = y + static_cast<float>(row);
        }
      }
    }
  }

  int FitsRequest(const AutoLensCorrectionParams* params, int height, int width) override {
    return *params == m_params && height == m_height && width == m_width;
  }
  int MapsChannelsApart() override { return m_isApart; }
  void SetMapChannelsApart(int apart) override { m_isApart = apart; }

 private:
  void Prepare(int corrections, float scale, bool isForward) {
    m_modifier.emplace(&m_lens, m_camera.CropFactor, m_width, m_height);
    m_modifier->Initialize(&m_lens, LF_PF_U8, static_cast<float>(m_params.m_dFocalLength),
                           static_cast<float>(m_params.m_dAperture),
                           static_cast<float>(m_params.m_dFocalDistance), scale, m_lens.Type, corrections,
                           isForward);
  }

  const lfCamera& m_camera;
  const lfLens& m_lens;
  const AutoLensCorrectionParams m_params;
  bool m_isApart;
  int m_height = 0, m_width = 0;
  std::optional<lfModifier> m_modifier;
};

}  // namespace

CLensFunModWrapper* CreateLensFunModWrapper(AutoLensCorrectionParams params) {
  // Without a name the database offers any.
  if (params.m_strCameraModel.empty()) return nullptr;
  const lfDatabase& database = GetDatabase();
  const lfCamera* camera = TakeFirst(database.FindCamerasExt(
      platform::Utf8(params.strCameraMaker).c_str(), platform::Utf8(params.m_strCameraModel).c_str()));
  if (!camera || (params.m_strLensModel.empty() && !HasFixedLens(*camera))) return nullptr;
  const lfLens* lens = TakeFirst(database.FindLenses(camera, platform::Utf8(params.m_strLensMaker).c_str(),
                                                     platform::Utf8(params.m_strLensModel).c_str()));
  return lens ? new LensProfile(*camera, *lens, params) : nullptr;
}
