/*
 * Tests the registry calls against a file in a temporary folder: values, sizes, deletion, listing,
 * access rights, damaged or missing files, and use by several writers at once. The fixture points
 * the registry at a path of its own before each test, and setting the same path again makes the
 * next call read what was stored. Tests reach keys through handles, which they close themselves;
 * the small helpers turn results into status codes or text that can be compared directly. Where a
 * test copies, moves or damages the file, it matters whether the registry still has it open.
 */
#include "platform/registry/Registry.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>

#include "platform/Errors.h"
#include "platform/Setup.h"
#include "platform/registry/RegistryStore.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf8;

class Registry : public testing::Test {
 protected:
  Registry() { platform::SetRegistryFile(File()); }
  // The settings belong to the process and would reach into the next test. This body runs before
  // m_folder is destroyed, so the registry has let go of the file before its folder goes.
  ~Registry() override {
    platform::SetRegistryFile("");
    platform::SetMachineKeysReadOnly(false);
  }

  std::string Path(const std::string& name) const { return m_folder.path + "/" + name; }
  // Neither "new" nor "folder" exists at first, so the first key created in a test also shows that
  // missing folders are made.
  std::string File() const { return Path("new/folder/registry.db"); }

  // Opens the key if it exists already, with full access either way. The caller closes it.
  static HKEY Create(const char16_t* path, HKEY root = HKEY_CURRENT_USER) {
    HKEY key = nullptr;
    EXPECT_EQ(RegCreateKeyExW(root, path, 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, &key, nullptr), 0);
    return key;
  }
  // Tells only whether the key can be opened; the handle is closed at once, so no test has to care
  // for it.
  static LSTATUS Open(const char16_t* path, REGSAM access = KEY_READ, HKEY root = HKEY_CURRENT_USER) {
    HKEY key = nullptr;
    LSTATUS result = RegOpenKeyExW(root, path, 0, access, &key);
    if (result == 0) RegCloseKey(key);
    return result;
  }
  // Stores exactly data.size() bytes. No terminator is added, even for REG_SZ.
  static LSTATUS Set(HKEY key, const char16_t* name, const std::string& data, DWORD type = REG_BINARY) {
    return RegSetValueExW(key, name, 0, type, reinterpret_cast<const BYTE*>(data.data()), data.size());
  }
  // Failures come back as text, so one comparison covers both outcomes: a missing value gives
  // "failed: 2". Data of more than 100 bytes would give "failed: 234", which is ERROR_MORE_DATA.
  static std::string Get(HKEY key, const char16_t* name) {
    char data[100];
    DWORD size = sizeof data;
    LSTATUS result = RegQueryValueExW(key, name, nullptr, nullptr, reinterpret_cast<BYTE*>(data), &size);
    return result == 0 ? std::string(data, size) : "failed: " + std::to_string(result);
  }

  tests::TempFolder m_folder;
};

TEST_F(Registry, KeepsValuesUnderNamesOfAnyCase) {
  HKEY key = Create(u"Software\\Größe\\Ж");
  EXPECT_EQ(Set(key, u"C:\\Fotos\\Ä.JPG", "one"), 0);
  // The same name in another case, beyond ASCII too, so this replaces "one" instead of adding a
  // second value.
  EXPECT_EQ(Set(key, u"c:\\fotos\\ä.jpg", "two"), 0);
  // A null name means the key's default value, which is read below under the empty name.
  EXPECT_EQ(Set(key, nullptr, ""), 0);
  RegCloseKey(key);

  platform::SetRegistryFile(File());  // as the next process finds it
  HKEY again = nullptr;
  ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"SOFTWARE\\GRÖßE\\ж", 0, KEY_READ, &again), 0);
  EXPECT_EQ(Get(again, u"C:\\FOTOS\\ä.jpg"), "two");
  EXPECT_EQ(Get(again, u""), "");
  EXPECT_EQ(Get(again, u"C:\\Fotos"), "failed: 2");
  // The handle was opened with KEY_READ, and its rights count, not those of the handle that
  // created the key.
  EXPECT_EQ(Set(again, u"a", "refused"), ERROR_ACCESS_DENIED);
  RegCloseKey(again);
  // 6 is ERROR_INVALID_HANDLE: a closed handle must not reach the key any more.
  EXPECT_EQ(Get(again, u""), "failed: 6");
  // Ignoring case doesn't make "ß" equal to "ss".
  EXPECT_EQ(Open(u"Software\\Grösse"), ERROR_FILE_NOT_FOUND);

  struct stat file, folder;
  ASSERT_EQ(stat(File().c_str(), &file), 0);
  ASSERT_EQ(stat(Path("new/folder").c_str(), &folder), 0);
  // Only the owner may read or write the file, or enter the folder made for it.
  EXPECT_EQ(file.st_mode & 0777, 0600u);
  EXPECT_EQ(folder.st_mode & 0777, 0700u);
}

TEST_F(Registry, TellsTheSizeBeforeTheData) {
  HKEY key = Create(u"Sizes");
  Set(key, u"v", "12345", REG_SZ);
  // Registry calls return their errors. The 77 must still be there at the end, even after calls
  // that failed.
  SetLastError(77);
  BYTE data[8] = {};
  struct {
    BYTE* data;
    DWORD room;
    LSTATUS result;
    int first;
  } rows[] = {{nullptr, 0, 0, 0}, {data, 4, ERROR_MORE_DATA, 0}, {data, 5, 0, '1'}, {data, 8, 0, '1'}};
  // The rows share data, so their order counts: with room for 4 of the 5 bytes nothing may be
  // copied, and data[0] can only show that while no row has succeeded yet. The full size is told
  // in every row, also when data is null.
  for (auto& row : rows) {
    DWORD type = 0, size = row.room;
    EXPECT_EQ(RegQueryValueExW(key, u"v", nullptr, &type, row.data, &size), row.result) << row.room;
    EXPECT_EQ(size, 5u) << row.room;
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(data[0], row.first) << row.room;
  }
  DWORD size = 8;
  EXPECT_EQ(RegQueryValueExW(key, u"none", nullptr, nullptr, data, &size), ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(GetLastError(), 77u);
  RegCloseKey(key);
}

TEST_F(Registry, NarrowCallsConvertTextsOnly) {
  HKEY key = Create(u"Narrow");
  auto bytes = [](const char* text) { return reinterpret_cast<const BYTE*>(text); };
  // "é" takes two bytes in UTF-8, three with its terminator. As REG_SZ it is stored as UTF-16, E9
  // 00 00 00, which are the four bytes expected below; as REG_BINARY the three bytes stay as they
  // are.
  EXPECT_EQ(RegSetValueExA(key, "é", 0, REG_SZ, bytes("é"), 3), 0);
  EXPECT_EQ(RegSetValueExA(key, "b", 0, REG_BINARY, bytes("é"), 3), 0);
  EXPECT_EQ(Get(key, u"É"), std::string("\xE9\0\0\0", 4));
  EXPECT_EQ(Get(key, u"b"), std::string("é", 3));

  BYTE data[8];
  DWORD size = 2;
  // Two bytes are too few. The failed call sets size to 3, and the next call uses just that as its
  // room.
  EXPECT_EQ(RegQueryValueExA(key, "é", nullptr, nullptr, data, &size), ERROR_MORE_DATA);
  EXPECT_EQ(size, 3u);
  EXPECT_EQ(RegQueryValueExA(key, "é", nullptr, nullptr, data, &size), 0);
  EXPECT_STREQ(reinterpret_cast<char*>(data), "é");
  RegCloseKey(key);
}

TEST_F(Registry, DeletesKeysWithoutSubKeys) {
  HKEY parent = Create(u"Parent"), child = Create(u"Parent\\Child");
  Set(child, u"v", "1");
  // A key that still has a sub key is refused, and nothing below it is removed.
  EXPECT_EQ(RegDeleteKeyW(HKEY_CURRENT_USER, u"Parent"), ERROR_ACCESS_DENIED);
  EXPECT_EQ(RegDeleteKeyW(parent, u""), ERROR_INVALID_PARAMETER);
  EXPECT_EQ(RegDeleteKeyW(parent, u"child"), 0);
  EXPECT_EQ(RegDeleteKeyW(parent, u"child"), ERROR_FILE_NOT_FOUND);

  // The new key has the path of the deleted one but is another key: it starts without values, and
  // child, still open on the old one, gets 1018, ERROR_KEY_DELETED, rather than the new key's
  // data.
  HKEY next = Create(u"Parent\\Child"), below = nullptr;
  EXPECT_EQ(Get(next, u"v"), "failed: 2");
  EXPECT_EQ(Get(child, u"v"), "failed: 1018");
  EXPECT_EQ(Set(child, u"v", "2"), ERROR_KEY_DELETED);
  EXPECT_EQ(RegDeleteValueW(child, u"v"), ERROR_KEY_DELETED);
  EXPECT_EQ(RegCreateKeyExW(child, u"x", 0, nullptr, 0, KEY_READ, nullptr, &below, nullptr),
            ERROR_KEY_DELETED);
  // A handle to a deleted key is still a handle and has to be closed like the others.
  for (HKEY key : {parent, child, next}) EXPECT_EQ(RegCloseKey(key), 0);
}

TEST_F(Registry, ListsNamesUntilTheyEnd) {
  HKEY key = Create(u"List");
  // Keys and values are added out of order; the lists below are expected sorted by name, whatever
  // the case.
  for (auto name : {u"List\\Bb", u"List\\a"}) RegCloseKey(Create(name));
  for (auto name : {u"two", u"One"}) Set(key, name, "12");
  HKEY other = Create(u"List\\Bb");
  for (auto name : {u"x", u"y"}) Set(other, name, "");

  auto list = [&](auto next) {
    std::string names;
    char16_t name[4];
    DWORD index = 0, size = 4;
    // size goes in as the room with the terminator and comes back as the length without it, so it
    // is set to 4 again for each name. "One" and "two" just fit.
    for (; next(index, name, &size) == 0; ++index, size = 4) names += Utf8({name, size}) + ";";
    return names;
  };
  EXPECT_EQ(list([&](DWORD index, char16_t* name, DWORD* size) {
              return RegEnumKeyExW(key, index, name, size, nullptr, nullptr, nullptr, nullptr);
            }),
            "a;Bb;");
  EXPECT_EQ(list([&](DWORD index, char16_t* name, DWORD* size) {
              return RegEnumValueW(key, index, name, size, nullptr, nullptr, nullptr, nullptr);
            }),
            "One;two;");
  EXPECT_EQ(list([&](DWORD index, char16_t* name, DWORD* size) {
              // Listing another key in between must not move the place in this one, in case the
              // position is remembered from call to call.
              DWORD room = *size;  // two walks at once
              RegEnumValueW(other, index, name, &room, nullptr, nullptr, nullptr, nullptr);
              return RegEnumValueW(key, index, name, size, nullptr, nullptr, nullptr, nullptr);
            }),
            "One;two;");
  char16_t name[3];
  DWORD size = 3;
  // "One" needs room for four characters with its terminator. The next call asks for index 2 where
  // the key has two values, and the end is reported although the room is too small as well.
  EXPECT_EQ(RegEnumValueW(key, 0, name, &size, nullptr, nullptr, nullptr, nullptr), ERROR_MORE_DATA);
  EXPECT_EQ(RegEnumValueW(key, 2, name, &size, nullptr, nullptr, nullptr, nullptr), ERROR_NO_MORE_ITEMS);
  RegCloseKey(other);
  RegCloseKey(key);
}

TEST_F(Registry, MachineKeysCanRefuseWriting) {
  // Has to come before the switch, as it could not be created afterwards.
  RegCloseKey(Create(u"Software\\Shared", HKEY_LOCAL_MACHINE));
  platform::SetMachineKeysReadOnly(true);
  HKEY key = nullptr;
  // Refused alike whether the key exists or would have to be made; the refused "New" must not be
  // found below.
  for (auto path : {u"Software\\Shared", u"Software\\New"}) {
    EXPECT_EQ(RegCreateKeyExW(HKEY_LOCAL_MACHINE, path, 0, nullptr, 0, KEY_WRITE, nullptr, &key, nullptr),
              ERROR_ACCESS_DENIED);
  }
  EXPECT_EQ(RegDeleteKeyW(HKEY_LOCAL_MACHINE, u"Software\\Shared"), ERROR_ACCESS_DENIED);
  EXPECT_EQ(Set(HKEY_LOCAL_MACHINE, u"v", "1"), ERROR_ACCESS_DENIED);
  EXPECT_EQ(Open(u"Software\\Shared", KEY_READ, HKEY_LOCAL_MACHINE), 0);
  EXPECT_EQ(Open(u"Software\\New", KEY_READ, HKEY_LOCAL_MACHINE), ERROR_FILE_NOT_FOUND);
  // What was made below the machine's root doesn't show up below the user's.
  EXPECT_EQ(Open(u"Software", KEY_READ), ERROR_FILE_NOT_FOUND);
}

// A file that can't be opened gives an empty string.
std::string ReadAll(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(Registry, SetsADamagedFileAside) {
  HKEY key = Create(u"Before");
  // Makes the file long enough that cutting it at 50,000 bytes loses part of this value.
  Set(key, u"v", std::string(90'000, 'x'));
  RegCloseKey(key);
  platform::SetRegistryFile("");  // closes the file, and its log goes into it
  std::string healthy = ReadAll(File());
  ASSERT_GT(healthy.size(), 90'000u);

  std::string overwritten = healthy;
  // Overwrites bytes 4096 to 8191. The first 4096 stay, so this file still begins like a healthy
  // one and the damage lies further in.
  overwritten.replace(4096, 4096, 4096, 'z');
  struct {
    const char* name;
    std::string content;
  } rows[] = {
      {"no database", std::string(5000, '?')}, {"cut off", healthy.substr(0, 50'000)}, {"page", overwritten}};
  for (auto& row : rows) {
    std::string file = Path(row.name) + "/registry.db";
    std::filesystem::create_directory(Path(row.name));
    std::ofstream(file, std::ios::binary) << row.content;
    std::string reported;
    // The sink writes to a variable of this round. The next round replaces it, and after the loop
    // it is taken away, because by then that variable is gone.
    platform::SetEventSink([&](auto&, auto& text) { reported = Utf8(text); });
    platform::SetRegistryFile(file);

    // The old content is given up as a whole: the key is missing, and the calls after it work on a
    // new, empty file.
    EXPECT_EQ(Open(u"Before"), ERROR_FILE_NOT_FOUND) << row.name;
    HKEY next = Create(u"After");
    EXPECT_EQ(Set(next, u"v", "1"), 0) << row.name;
    EXPECT_EQ(Get(next, u"v"), "1") << row.name;
    RegCloseKey(next);

    std::string aside;
    for (auto& entry : std::filesystem::directory_iterator(Path(row.name))) {
      std::string found = entry.path();
      // A log may be set aside along with the file and has the same beginning, so it is passed
      // over by its ending.
      if (found.starts_with(file + ".damaged-") && !found.ends_with("-wal")) aside = found;
    }
    // The damaged bytes must be kept unchanged. Comparing with true keeps a failure from printing
    // all of them.
    EXPECT_EQ(ReadAll(aside) == row.content, true) << row.name;
    EXPECT_NE(reported.find(aside), std::string::npos) << row.name << ": " << reported;
  }
  platform::SetEventSink(nullptr);
}

TEST_F(Registry, BeginsAnewWhenTheFileIsDeleted) {
  HKEY old = Create(u"Key");
  Set(old, u"v", "old");
  // The file loses its name while old has it open; on POSIX systems its content lives on until it
  // is closed.
  std::filesystem::remove(File());
  HKEY next = Create(u"Key");
  EXPECT_EQ(Get(next, u"v"), "failed: 2");
  EXPECT_EQ(Set(next, u"v", "new"), 0);
  // The old handle may still read what it had, but a write there would vanish with the file, so it
  // is refused.
  EXPECT_EQ(Get(old, u"v"), "old");
  EXPECT_EQ(Set(old, u"v", "lost"), ERROR_KEY_DELETED);
  RegCloseKey(old);  // and with it the old file, whose log must not take the new one's place
  RegCloseKey(next);
  // Reads from the disk again, which shows that closing the old file left the new one whole.
  platform::SetRegistryFile(File());
  next = Create(u"Key");
  EXPECT_EQ(Get(next, u"v"), "new");
  RegCloseKey(next);
}

TEST_F(Registry, FailsWhereNoFileCanBeOpened) {
  std::filesystem::create_directory(Path("taken"));
  std::ofstream(Path("file")) << "text";
  // In the first path a folder stands where the file should be, in the second a file where its
  // folder should be. Both must stay as they are.
  for (auto path : {"taken", "file/registry.db"}) {
    platform::SetRegistryFile(Path(path));
    HKEY key = nullptr;
    EXPECT_NE(RegCreateKeyExW(HKEY_CURRENT_USER, u"a", 0, nullptr, 0, KEY_READ, nullptr, &key, nullptr), 0);
    EXPECT_EQ(key, nullptr);
  }
  EXPECT_TRUE(std::filesystem::is_directory(Path("taken")));
  EXPECT_EQ(ReadAll(Path("file")), "text");
}

TEST_F(Registry, CanBeReadWhereNothingCanBeWritten) {
  HKEY key = Create(u"Key");
  Set(key, u"v", "kept");
  RegCloseKey(key);
  platform::SetRegistryFile("");
  // Nothing can be put beside the file, as on a full disk. The name has what addresses give a meaning.
  std::string folder = Path("50% full? #1"), file = folder + "/registry.db";
  std::filesystem::create_directory(folder);
  std::filesystem::rename(File(), file);
  // A folder of this name stands in the way of the log, so no log can be written.
  std::filesystem::create_directory(file + "-wal");
  platform::SetRegistryFile(file);
  for (bool isFull : {true, false}) {
    // The registry path isn't set again here: writing has to work as soon as the obstacle is gone.
    if (!isFull) std::filesystem::remove(file + "-wal");
    key = Create(u"Key");
    EXPECT_EQ(Get(key, u"v"), "kept") << isFull;
    EXPECT_EQ(Set(key, u"new", "") != 0, isFull);
    EXPECT_EQ(RegDeleteValueW(key, u"v") != 0, isFull);
    RegCloseKey(key);
  }
}

// The last program that wrote there was killed, and its log never went into the file.
TEST_F(Registry, ReadsTheLogInAProtectedFolder) {
  HKEY key = Create(u"Key");
  Set(key, u"v", "latest");
  std::string folder = Path("protected");
  std::filesystem::create_directory(folder);
  // Copied while key is still open, so that the latest value is in the log and not yet in the file
  // itself.
  for (auto end : {"", "-wal", "-shm"}) std::filesystem::copy(File() + end, folder + "/registry.db" + end);
  RegCloseKey(key);
  constexpr auto kReading = std::filesystem::perms(0555);
  // Another user must be able to pass through the temporary folder to reach the protected one.
  std::filesystem::permissions(Path(""), std::filesystem::perms(0755));
  for (auto& entry : std::filesystem::directory_iterator(folder)) permissions(entry.path(), kReading);
  std::filesystem::permissions(folder, kReading);

  platform::SetRegistryFile(folder + "/registry.db");
  const uid_t user = geteuid();
  ASSERT_EQ(seteuid(user ? user : 65534), 0);  // who may do everything writes there all the same
  // The result is kept until the user and the permissions are restored; checks that end the test
  // at once would leave the process as another user.
  std::string value = "not found";
  if (RegOpenKeyExW(HKEY_CURRENT_USER, u"Key", 0, KEY_READ, &key) == 0) value = Get(key, u"v");
  EXPECT_NE(Set(key, u"v", "later"), 0);
  RegCloseKey(key);
  platform::SetRegistryFile("");
  ASSERT_EQ(seteuid(user), 0);
  // An ordinary user can't delete files from a folder without the right to write there.
  std::filesystem::permissions(folder, std::filesystem::perms(0755));
  EXPECT_EQ(value, "latest");
}

TEST_F(Registry, ServesThreadsAndOtherProcesses) {
  RegCloseKey(Create(u"Shared"));
  constexpr int kValues = 100;
  auto write = [&](char16_t writer) {
    platform::RegistryStore store(File());  // a connection of its own, as another process has
    auto key = store.AddKey(store.kCurrentUser, u"Shared");
    // Writes names of 1 to 100 equal letters, so the two writers together add 200 different
    // values.
    for (int i = 0; i < kValues; ++i) store.SetValue(key, std::u16string(i + 1, writer), REG_BINARY, {});
  };
  std::thread writers[] = {std::thread(write, u'a'), std::thread(write, u'b'), std::thread([] {
                             // Goes through the registry calls instead of a store of its own, and
                             // so competes with both writers for the same file.
                             for (int i = 0; i < kValues; ++i) RegCloseKey(Create(u"Shared\\Below"));
                           })};
  for (auto& writer : writers) writer.join();
  HKEY key = Create(u"Shared");
  char16_t name[kValues + 1];
  DWORD size = kValues + 1;
  // Index 199 exists only if none of the 200 values was lost. The longest name has 100 characters,
  // hence one more for the terminator.
  EXPECT_EQ(RegEnumValueW(key, 2 * kValues - 1, name, &size, nullptr, nullptr, nullptr, nullptr), 0);
  RegCloseKey(key);
}

}  // namespace
