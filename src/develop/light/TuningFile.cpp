/*
 * Reads one number from the tuning file, or gives back the caller's default.
 */
#include "develop/light/TuningFile.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/Paths.h"
#include "platform/registry/Profile.h"

uint32_t ReadTuningValue(const char16_t* section, const char16_t* key, uint32_t missing,
                         const char16_t* file) {
  struct stat info;
  // lstat doesn't follow a link, so a link isn't a regular file here and counts as missing.
  const bool isOurs = lstat(platform::LocalPath(file).c_str(), &info) == 0 && S_ISREG(info.st_mode) &&
                      (info.st_uid == geteuid() || info.st_uid == 0);
  return isOurs ? GetPrivateProfileIntW(section, key, static_cast<int>(missing), file) : missing;
}
