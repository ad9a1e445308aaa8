// Colour profiles, and what turns pixels of one into those of another.
#pragma once

#include "platform/Types.h"

using HPROFILE = struct ProfileHandle*;
using HTRANSFORM = struct ColorTransformHandle*;

inline constexpr DWORD PROFILE_FILENAME = 1;
inline constexpr DWORD PROFILE_READ = 1;

// A profile by its path.
struct PROFILE {
  DWORD dwType;
  void* pProfileData;
  DWORD cbDataSize;
};

// As the file has it.
struct PROFILEHEADER {
  BYTE bytes[128];
};

inline constexpr DWORD NORMAL_MODE = 2;
inline constexpr DWORD INDEX_DONT_CARE = 0;

enum BMFORMAT : int {
  BM_RGBTRIPLETS = 2,  // blue, green, red
};

HPROFILE OpenColorProfileW(const PROFILE* profile, DWORD access, DWORD share, DWORD disposition);
BOOL IsColorProfileValid(HPROFILE profile, BOOL* valid);
BOOL GetColorProfileHeader(HPROFILE profile, PROFILEHEADER* header);
BOOL CloseColorProfile(HPROFILE profile);

// Goes from the first profile to the last; those between are what it proofs for. One intent for all steps, or
// one for each profile. Null when a profile is missing or doesn't fit.
HTRANSFORM CreateMultiProfileTransform(HPROFILE* profiles, DWORD profileCount, DWORD* intents,
                                       DWORD intentCount, DWORD flags, DWORD preferredEngine);
BOOL DeleteColorTransform(HTRANSFORM transform);

// Several threads may share a transform. Rows start at 4 bytes where the stride is 0; source and target may
// be one.
BOOL TranslateBitmapBits(HTRANSFORM transform, void* source, BMFORMAT sourceFormat, DWORD width, DWORD height,
                         DWORD sourceStride, void* target, BMFORMAT targetFormat, DWORD targetStride,
                         void* callback, ULONG callbackData);

// Where the system's profiles lie, for this machine; the size is in bytes, and becomes what the path needs.
BOOL GetColorDirectoryW(const char16_t* machine, char16_t* path, DWORD* size);
