/*
 * Transforms 24-bit pixels in place, with either the platform's colour system or Little CMS. Apply
 * first calls Prepare, which gathers the settings into a key and has Build make a new transform if
 * the key or the source profile has changed. Each system has its own handle, but both share one
 * stored key and source path. The settings are read before m_lock is taken, so the provider's lock
 * and m_lock are never held together here.
 */
#include "imaging/conversion/ColorTransform.h"

#include <lcms2.h>

#include <cstring>
#include <utility>

#include "imaging/core/ParallelRows.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/gdi/ColorProfiles.h"

// The header spells the number out and so needs no lcms2.h; the build stops here if the two ever
// differ.
static_assert(CColorTransform::kBgr8 == TYPE_BGR_8);

namespace {

constexpr DWORD kIcmFlags = 2;

}  // namespace

HPROFILE OpenColorProfileFromPath(const std::u16string& path) {
  if (path.empty() || path.size() >= MAX_PATH) return nullptr;
  std::u16string text = path;
  // The size is in bytes and counts the closing null: a path of 10 characters gives 22.
  PROFILE record{PROFILE_FILENAME, text.data(), static_cast<DWORD>((text.size() + 1) * sizeof(char16_t))};
  HPROFILE profile = OpenColorProfileW(&record, PROFILE_READ, FILE_SHARE_READ, OPEN_EXISTING);
  BOOL valid = FALSE;
  if (profile && IsColorProfileValid(profile, &valid) && valid) return profile;
  CloseColorProfile(profile);
  return nullptr;
}

CColorTransform::~CColorTransform() {
  DeleteTransform(true);
  DeleteTransform(false);
}

void CColorTransform::DeleteTransform(bool icm) {
  // The exchange empties the member as the handle is deleted, so a second call does nothing and
  // Prepare sees that no transform exists.
  if (icm && m_icmTransform) DeleteColorTransform(std::exchange(m_icmTransform, nullptr));
  if (!icm && m_cmsTransform) cmsDeleteTransform(std::exchange(m_cmsTransform, nullptr));
}

bool CColorTransform::UseICM() {
  if (!m_settings || !m_settings->provider) return false;
  std::lock_guard guard(m_settings->lock);
  return m_settings->provider->UseICM();
}

std::u16string CColorTransform::GetSourceProfilePath() {
  if (!m_explicitSourcePath.empty()) return m_explicitSourcePath;
  if (!m_settings || !m_settings->provider) return m_defaultSourcePath;
  std::lock_guard guard(m_settings->lock);
  return m_settings->provider->GetSourceProfilePath();
}

// Profiles at different paths can thus share a transform. A file that can't be read makes the
// answer false, which leads to a new transform.
bool CColorTransform::IsSameProfile(const std::u16string& a, const std::u16string& b) {
  PROFILEHEADER headers[2];
  bool read = true;
  for (int i = 0; i < 2; ++i) {
    HPROFILE profile = OpenColorProfileFromPath(i == 0 ? a : b);
    read = profile && GetColorProfileHeader(profile, &headers[i]) && read;
    if (profile) CloseColorProfile(profile);
  }
  return read && std::memcmp(&headers[0], &headers[1], sizeof headers[0]) == 0;
}

bool CColorTransform::Prepare() {
  if (!m_dirty) return false;
  std::u16string source = GetSourceProfilePath();
  Key key{.destination = GetDestinationProfilePath(),
          .proof = GetProofProfilePath(),
          .intent = GetIntent(),
          .proofing = IsProofing(),
          .icm = UseICM()};
  if (key.icm) {
    key.flags = kIcmFlags;
  } else {
    // The gamut check enters the key only while proofing, so that switching it at other times
    // causes no rebuild.
    if (key.proofing) key.flags = cmsFLAGS_SOFTPROOFING | (IsGamutCheck() ? cmsFLAGS_GAMUTCHECK : 0);
    key.pixelType = m_pixelType;
  }

  std::lock_guard guard(m_lock);
  bool exists = key.icm ? m_icmTransform != nullptr : m_cmsTransform != nullptr;
  // Only a transform of the wanted kind counts as existing. The header comparison opens both
  // files, so it comes last and only when the paths differ.
  if (!exists || key != m_key || (source != m_source && !IsSameProfile(source, m_source))) Build(source, key);
  m_dirty = false;
  return true;
}

void CColorTransform::Build(const std::u16string& source, const Key& key) {
  // Only the kind about to be made is deleted; a transform of the other system stays in its
  // member.
  DeleteTransform(key.icm);
  if (key.icm) {
    HPROFILE profiles[] = {OpenColorProfileFromPath(source),
                           key.proofing ? OpenColorProfileFromPath(key.proof) : nullptr,
                           OpenColorProfileFromPath(key.destination)};
    // The intents stand in the order of the profiles: source, proof, destination. Without proofing
    // there are two profiles and one intent, the last of these, so key.intent has no effect then.
    DWORD intents[] = {key.intent, key.intent, INTENT_RELATIVE_COLORIMETRIC};
    if (key.proofing) {
      m_icmTransform = CreateMultiProfileTransform(profiles, 3, intents, 3, NORMAL_MODE, INDEX_DONT_CARE);
    } else {
      HPROFILE ends[] = {profiles[0], profiles[2]};
      m_icmTransform = CreateMultiProfileTransform(ends, 2, &intents[2], 1, NORMAL_MODE, INDEX_DONT_CARE);
    }
    for (HPROFILE profile : profiles)
      if (profile) CloseColorProfile(profile);
  } else {
    auto open = [](const std::u16string& path) {
      return cmsOpenProfileFromFile(platform::LocalPath(path).c_str(), "r");
    };
    cmsHPROFILE from = open(source), to = open(key.destination),
                proof = key.proofing ? open(key.proof) : nullptr;
    if (key.proofing) {
      m_cmsTransform = cmsCreateProofingTransform(from, key.pixelType, to, key.pixelType, proof, key.intent,
                                                  INTENT_RELATIVE_COLORIMETRIC, key.flags);
    } else {
      m_cmsTransform =
          cmsCreateTransform(from, key.pixelType, to, key.pixelType, INTENT_RELATIVE_COLORIMETRIC, key.flags);
    }
    for (cmsHPROFILE profile : {from, to, proof}) cmsCloseProfile(profile);
  }
  m_source = source;
  m_key = key;
}

bool CColorTransform::Apply(uint8_t* bits, int height, int width, int stride) {
  if (!bits || !IsEnabled(bits, height, width)) return false;
  Prepare();
  bool icm = UseICM();
  RowLoop rows{.count = height, .threads = ThreadsForPixels(int64_t{width} * height)};

  // Held until all rows are done, since a Prepare on another thread could otherwise delete the
  // transform while they use it.
  std::lock_guard guard(m_lock);
  if (icm) {
    return m_icmTransform && ParallelRows(rows, [&](int y, int) {
             // The cast comes before the product, so large images don't overflow an int.
             uint8_t* row = bits + static_cast<ptrdiff_t>(stride) * y;
             TranslateBitmapBits(m_icmTransform, row, BM_RGBTRIPLETS, width, 1, 0, row, BM_RGBTRIPLETS, 0,
                                 nullptr, 0);
           });
  }
  // The rows hold three bytes per pixel, so a transform made for another m_pixelType is refused.
  if (!m_cmsTransform || cmsGetTransformInputFormat(m_cmsTransform) != TYPE_BGR_8) return false;
  return ParallelRows(rows, [&](int y, int) {
    uint8_t* row = bits + static_cast<ptrdiff_t>(stride) * y;
    cmsDoTransform(m_cmsTransform, row, row, width);
  });
}
