/*
 * Opens colour profiles from files, chains them into transforms with Little CMS and runs rows of
 * 24-bit pixels through these. Profiles and transforms are objects behind handles, and each
 * releases its library resource when the last owner lets go. A transform is made from opened
 * profiles and doesn't keep the Profile objects afterwards.
 */
#include "platform/gdi/ColorProfiles.h"

#include <lcms2.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/Handles.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"

using namespace platform;

namespace {

struct Profile : Object {
  ~Profile() override { cmsCloseProfile(profile); }

  PROFILEHEADER header = {};
  cmsHPROFILE profile = nullptr;  // null for a file that is no profile
};

struct Transform : Object {
  explicit Transform(cmsHTRANSFORM value) : transform(value) {}
  ~Transform() override { cmsDeleteTransform(transform); }

  const cmsHTRANSFORM transform;
};

// Fails only when the file can't be opened. A file shorter than the header leaves the remaining
// bytes as they were, which is zero for a new Profile.
bool ReadHeader(const char16_t* path, PROFILEHEADER& header) {
  HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return false;
  DWORD read = 0;
  ReadFile(file, &header, sizeof header, &read, nullptr);
  CloseHandle(file);
  return true;
}

}  // namespace

HPROFILE OpenColorProfileW(const PROFILE* profile, DWORD access, DWORD, DWORD disposition) {
  if (!profile || profile->dwType != PROFILE_FILENAME || !profile->pProfileData || access != PROFILE_READ ||
      disposition != OPEN_EXISTING)
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  auto* path = static_cast<const char16_t*>(profile->pProfileData);
  auto object = std::make_shared<Profile>();
  if (!ReadHeader(path, object->header)) return nullptr;
  // A file that exists but is no profile still gets a handle, with a null `profile`.
  // IsColorProfileValid reports it, and CreateMultiProfileTransform refuses it.
  object->profile = cmsOpenProfileFromFile(LocalPath(path).c_str(), "r");
  return NewHandle<HPROFILE>(std::move(object));
}

BOOL IsColorProfileValid(HPROFILE profile, BOOL* valid) {
  auto object = FromHandle<Profile>(profile);
  if (!object || !valid) return FALSE;
  *valid = object->profile != nullptr;
  return TRUE;
}

BOOL GetColorProfileHeader(HPROFILE profile, PROFILEHEADER* header) {
  auto object = FromHandle<Profile>(profile);
  if (!object || !header) return FALSE;
  *header = object->header;
  return TRUE;
}

BOOL CloseColorProfile(HPROFILE profile) {
  // Looked up as a profile first, so that the handle is taken away only once it has proved to be
  // one.
  if (!FromHandle<Profile>(profile)) return FALSE;
  TakeObject(profile);
  return TRUE;
}

HTRANSFORM CreateMultiProfileTransform(HPROFILE* profiles, DWORD profileCount, DWORD* intents,
                                       DWORD intentCount, DWORD, DWORD) {
  if (!profiles || profileCount < 2 || !intents || (intentCount != 1 && intentCount != profileCount))
    return Fail(ERROR_INVALID_PARAMETER, nullptr);
  // Keeps the profiles open until the transform exists, even if another thread closes their
  // handles meanwhile.
  std::vector<std::shared_ptr<Profile>> held;
  std::vector<cmsHPROFILE> steps;
  std::vector<cmsUInt32Number> stepIntents;
  for (DWORD i = 0; i < profileCount; ++i) {
    auto object = FromHandle<Profile>(profiles[i]);
    if (!object || !object->profile) return Fail(ERROR_INVALID_PARAMETER, nullptr);
    // Colours go into a profile between the others and come out of it again.
    int times = i == 0 || i == profileCount - 1 ? 1 : 2;
    steps.insert(steps.end(), times, object->profile);
    stepIntents.insert(stepIntents.end(), times, intents[intentCount == 1 ? 0 : i]);
    held.push_back(std::move(object));
  }
  // The library reads one entry per step from each array, hence the size of `steps` and not
  // `profileCount`. Black point compensation is off, and adaptation to the white point is
  // complete.
  std::vector<cmsBool> blackPoints(steps.size(), FALSE);
  std::vector<cmsFloat64Number> adaptation(steps.size(), 1.0);
  // Both ends are fixed to 8-bit blue, green, red, which is why TranslateBitmapBits accepts
  // BM_RGBTRIPLETS alone.
  cmsHTRANSFORM transform = cmsCreateExtendedTransform(
      nullptr, static_cast<cmsUInt32Number>(steps.size()), steps.data(), blackPoints.data(),
      stepIntents.data(), adaptation.data(), nullptr, 0, TYPE_BGR_8, TYPE_BGR_8, 0);
  if (!transform) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  return NewHandle<HTRANSFORM>(std::make_shared<Transform>(transform));
}

BOOL DeleteColorTransform(HTRANSFORM transform) {
  if (!FromHandle<Transform>(transform)) return FALSE;
  TakeObject(transform);
  return TRUE;
}

BOOL TranslateBitmapBits(HTRANSFORM transform, void* source, BMFORMAT sourceFormat, DWORD width, DWORD height,
                         DWORD sourceStride, void* target, BMFORMAT targetFormat, DWORD targetStride, void*,
                         ULONG) {
  auto object = FromHandle<Transform>(transform);
  if (!object) return FALSE;
  if (!source || !target || sourceFormat != BM_RGBTRIPLETS || targetFormat != BM_RGBTRIPLETS)
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // Rounded up to 4 bytes: 5 pixels take 15 bytes, and the row 16.
  DWORD packed = (width * 3 + 3) / 4 * 4;
  for (DWORD y = 0; y < height; ++y) {
    // Widened before multiplying, so that the offset in a large picture doesn't wrap at 32 bits.
    auto* from = static_cast<BYTE*>(source) + size_t{y} * (sourceStride ? sourceStride : packed);
    auto* to = static_cast<BYTE*>(target) + size_t{y} * (targetStride ? targetStride : packed);
    // Goes row by row, since the two strides may differ and the padding isn't pixels.
    cmsDoTransform(object->transform, from, to, width);
  }
  return TRUE;
}

BOOL GetColorDirectoryW(const char16_t* /*machine*/, char16_t* path, DWORD* size) {
  constexpr std::u16string_view kFolder = u"C:\\usr\\share\\color\\icc";
  // The size needed is stored whether or not the call succeeds, so a null path serves to ask for
  // it. The 22 characters and the terminator make 46 bytes.
  const DWORD room = std::exchange(*size, static_cast<DWORD>((kFolder.size() + 1) * sizeof(char16_t)));
  if (!path || room < *size) return platform::Fail(ERROR_INSUFFICIENT_BUFFER, FALSE);
  // `copy` writes no terminator but answers the number of characters, which is where the 0
  // belongs.
  path[kFolder.copy(path, kFolder.size())] = 0;
  return TRUE;
}
