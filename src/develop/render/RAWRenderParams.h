// What a raw file tells of its rendering. Raw decoders fill it in, which are modules of their own: it needs
// nothing but the records of its file format.
#pragma once

#include <algorithm>
#include <string_view>

#include "develop/dng/DngCameraProfile.h"
#include "develop/dng/DngWarp.h"

class CRAWRenderParams {
 public:
  CRAWRenderParams() = default;
  CRAWRenderParams(const CRAWRenderParams& other) { *this = other; }
  virtual ~CRAWRenderParams() = default;

  CRAWRenderParams& operator=(const CRAWRenderParams& other) {
    m_profile = other.m_profile;
    m_warp = other.m_warp;
    m_reserved = other.m_reserved;
    m_whiteLevel = other.m_whiteLevel;
    m_baselineExposure = other.m_baselineExposure;
    std::copy(other.m_colorProfileName, other.m_colorProfileName + kNameLength, m_colorProfileName);
    return *this;  // the terminator was never touched here
  }

  int IsEqual(const CRAWRenderParams& other) const {
    return m_profile == other.m_profile && m_reserved == other.m_reserved &&
           m_whiteLevel == other.m_whiteLevel && Real(m_baselineExposure) == Real(other.m_baselineExposure) &&
           GetName() == other.GetName();
  }

  int GetReservedValue() const { return m_reserved; }
  void SetReservedValue(int value) { m_reserved = value; }
  int GetWhiteLevel() const { return m_whiteLevel; }
  void SetWhiteLevel(int level) { m_whiteLevel = level; }
  double GetBaselineExposure() const { return m_baselineExposure; }
  void SetBaselineExposure(double stops) { m_baselineExposure = stops; }
  char16_t* GetColorProfileName() { return m_colorProfileName; }
  const char16_t* GetColorProfileName() const { return m_colorProfileName; }

  dng_camera_profile m_profile;
  dng_warp_params_rectilinear m_warp;

 private:
  static constexpr int kNameLength = 260;

  // As far as it goes: another module may have left out the terminator.
  std::u16string_view GetName() const {
    std::u16string_view all(m_colorProfileName, kNameLength + 1);
    return all.substr(0, all.find(u'\0'));
  }

  int m_reserved = 0;
  int m_whiteLevel = 0;           // the file's own; 0: not set
  double m_baselineExposure = 0;  // in stops
  char16_t m_colorProfileName[kNameLength + 1] = {};
};
