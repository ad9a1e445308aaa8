// Takes rows of 24-bit pixels from one colour profile to another, and keeps the transform for as long as the
// settings that made it last.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "imaging/core/CountedRef.h"
#include "platform/Types.h"

// Where colour settings come from.
class IColorSettingsProvider {
 public:
  virtual ~IColorSettingsProvider() = default;
  virtual std::u16string GetSourceProfilePath() = 0;
  // Whether the platform's own colour system does the work, and not Little CMS.
  virtual bool UseICM() = 0;
};

struct ColorSettings {
  IColorSettingsProvider* provider = nullptr;
  std::recursive_mutex lock;  // held during every call of the provider
};

class CColorTransform {
 public:
  static constexpr DWORD kBgr8 = 0x40419;  // Little CMS's name for blue, green, red

  CColorTransform() = default;
  CColorTransform(const CColorTransform&) = delete;
  CColorTransform& operator=(const CColorTransform&) = delete;
  virtual ~CColorTransform();

  // Transforms the pixels in place; false when nothing was done.
  bool Apply(uint8_t* bits, int height, int width, int stride);
  // Makes the transform anew if the settings have changed; false when they haven't.
  bool Prepare();

  // The explicit path, else the provider's, else the default one.
  std::u16string GetSourceProfilePath();
  bool UseICM();

  // Whether two files hold profiles with the same header.
  static bool IsSameProfile(const std::u16string& a, const std::u16string& b);

 protected:
  virtual bool IsEnabled(const uint8_t* bits, int height, int width) = 0;
  virtual std::u16string GetDestinationProfilePath() = 0;
  virtual std::u16string GetProofProfilePath() = 0;
  // How proofed colours are brought to the display; others always go by relative colorimetry.
  virtual DWORD GetIntent() = 0;
  virtual bool IsProofing() = 0;
  // Marks colours that the proof can't show.
  virtual bool IsGamutCheck() = 0;

  CountedRef<ColorSettings> m_settings;
  std::u16string m_defaultSourcePath, m_explicitSourcePath;
  DWORD m_pixelType = kBgr8;
  std::atomic<bool> m_dirty = true;  // the settings may have changed

 private:
  // What a transform was made from.
  struct Key {
    std::u16string destination, proof;
    DWORD intent = 0, flags = 0, pixelType = 0;
    bool proofing = false, icm = false;
    bool operator==(const Key&) const = default;
  };

  void Build(const std::u16string& source, const Key& key);
  void DeleteTransform(bool icm);

  std::mutex m_lock;  // held while the transform is made and while it works
  void* m_cmsTransform = nullptr;
  struct ColorTransformHandle* m_icmTransform = nullptr;
  std::u16string m_source;
  Key m_key;
};

// Null for a file that is no profile.
struct ProfileHandle* OpenColorProfileFromPath(const std::u16string& path);
