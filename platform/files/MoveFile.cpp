// Moving files, to other disks too.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <vector>

#include "platform/Errors.h"
#include "platform/files/AtomicFile.h"
#include "platform/files/FileRecord.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

// Owns the descriptor for one scope, so that every early return closes it; a failed open leaves -1
// here, which is not closed.
struct Descriptor {
  explicit Descriptor(const std::string& local) : number(open(local.c_str(), O_RDONLY | O_CLOEXEC)) {}
  ~Descriptor() {
    if (number >= 0) close(number);
  }
  const int number;
};

// The copy keeps mode 0600 while it is being written, so that other users can't read it before the
// source's own mode is known to apply.
bool CopyToOtherDisk(const std::string& from, const std::string& to) {
  Descriptor source(from);
  struct stat info;
  if (source.number < 0 || fstat(source.number, &info) != 0) return Fail(PathError(from), false);
  StagedFile copy(to);
  if (!copy.Create(0600)) return false;
  std::vector<char> buffer(1 << 20);
  for (;;) {
    ssize_t count = read(source.number, buffer.data(), buffer.size());
    // A signal may interrupt the read before any byte has come; that is no error, so the read is
    // tried again.
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Fail(ErrorFromErrno(errno), false);
    if (count == 0) break;
    if (!copy.Write({buffer.data(), static_cast<size_t>(count)})) return false;
  }
  // These come after the last write, which would set the modification time anew. The mask 0777
  // drops the set-user-ID, set-group-ID and sticky bits.
  const timespec times[] = {info.st_atim, info.st_mtim};
  fchmod(copy.Descriptor(), info.st_mode & 0777);
  futimens(copy.Descriptor(), times);
  return copy.Commit(false);
}

}  // namespace
}  // namespace platform

BOOL MoveFileW(const char16_t* from, const char16_t* to) {
  using namespace platform;
  std::string source = LocalPath(from);
  // With no source the target stays empty too, so one test covers both and the first failure's
  // error stands.
  std::string target = source.empty() ? source : LocalPath(to);
  if (target.empty()) return FALSE;
  if (target == source) {  // a new case for the same name: what was found is the file itself
    std::u16string wanted = FullPath(to);
    while (wanted.ends_with(u'\\')) wanted.pop_back();
    // The lookup gave back the old spelling, so the last component is taken from the caller's
    // text: moving "C:\a\Readme" to "C:\a\README" makes "/a/Readme" into "/a/README".
    target.replace(target.rfind('/') + 1, target.npos, Utf8(wanted.substr(wanted.rfind(u'\\') + 1)));
    if (target == source) return TRUE;
  }
  if (RenameWithoutReplacing(source, target)) return TRUE;
  if (errno != EXDEV) return Fail(PathError(target), FALSE);

  struct stat info;
  // lstat doesn't follow a link, so links are refused here just as folders are.
  if (lstat(source.c_str(), &info) != 0) return Fail(PathError(source), FALSE);
  if (!S_ISREG(info.st_mode)) return Fail(ERROR_NOT_SAME_DEVICE, FALSE);
  if (!CopyToOtherDisk(source, target)) return FALSE;
  unlink(source.c_str());  // the file has arrived, whether or not the old one may be deleted
  return TRUE;
}
