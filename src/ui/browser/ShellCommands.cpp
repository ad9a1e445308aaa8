/*
 * Takes apart the DDE commands with which the shell asks a program to open, explore or search a
 * folder, and handles the item lists they refer to. InitDdeCommands reads the command names from
 * the registry into s_commandNames; until then GetDdeCommandKind recognises nothing.
 * ParseDdeCommand first settles the kind, then fetches path, item list and show command from the
 * quoted text and the parts between commas. Lists it returns are copies, to be freed with
 * FreeItemIdList.
 */
#include "ui/browser/ShellCommands.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

#include "foundation/registry/RegistryKey.h"
#include "foundation/shell/IdLists.h"
#include "platform/modules/Modules.h"
#include "platform/text/Numbers.h"
#include "platform/text/Strings.h"
#include "platform/window/Windows.h"

namespace {

// The order is part of the interface: an entry's position plus one is the kind that
// GetDdeCommandKind returns.
constexpr const char16_t* kCommandKeys[] = {
    u"Folder\\shell\\open\\ddeexec", u"Folder\\shell\\explore\\ddeexec", u"Directory\\shell\\find\\ddeexec"};

// Empty until they are read.
std::u16string s_commandNames[std::size(kCommandKeys)];

// "[Name(" gives "Name".
std::u16string NameIn(std::u16string_view command) {
  size_t start = command.find(u'[');
  if (start == command.npos) return {};
  command.remove_prefix(start + 1);
  // Without a parenthesis the whole rest is the name, as substr accepts npos for a length.
  return std::u16string(command.substr(0, command.find(u'(')));
}

}  // namespace

int InitDdeCommands() {
  // The receiver's name and topic only have to be there.
  for (auto path : {u"Folder\\shell\\open\\ddeexec\\application", u"Folder\\shell\\open\\ddeexec\\topic"})
    if (CRegistryKey().OpenReadKey(HKEY_CLASSES_ROOT, path)) return 0;
  for (size_t i = 0; i < std::size(kCommandKeys); ++i) {
    CRegistryKey key;
    char16_t value[MAX_PATH + 1] = {};  // stored texts may lack their terminator
    DWORD size = MAX_PATH * sizeof(char16_t);
    // Size is in bytes and leaves out the last element, which stays zero and ends the text. A
    // missing key stops the loop, but names read before it remain in use.
    if (key.OpenReadKey(HKEY_CLASSES_ROOT, kCommandKeys[i]) || key.QueryString(nullptr, value, &size))
      return 0;
    s_commandNames[i] = NameIn(value);
  }
  return 1;
}

int GetDdeCommandKind(const char16_t* command) {
  std::u16string_view text = command;
  // Cut at the parenthesis first, so that a bracket inside the arguments, as in a folder's name,
  // can't pass for the start of a command.
  std::u16string name = NameIn(text.substr(0, text.find(u'(')));
  // An empty name is refused, since it would equal the entries that haven't been read.
  for (int kind = 1; !name.empty() && kind <= 3; ++kind)
    if (_wcsicmp(name.c_str(), s_commandNames[kind - 1].c_str()) == 0) return kind;
  return 0;
}

namespace {

// The text between the first two quotation marks, and what follows them.
std::u16string_view QuotedPath(std::u16string_view command, std::u16string_view& rest) {
  rest = command;
  size_t start = command.find(u'"');
  size_t end = start == command.npos ? start : command.find(u'"', start + 1);
  // With fewer than two quotation marks the path is empty, and rest remains the whole command.
  if (end == command.npos) return {};
  rest = command.substr(end + 1);
  return command.substr(start + 1, end - start - 1);
}

}  // namespace

BOOL GetDdePath(const char16_t* command, char16_t* path, int size) {
  std::u16string_view rest;
  CopyStringN(path, std::u16string(QuotedPath(command, rest)).c_str(), size);
  // A size of 0 or less means that nothing was written, so path mustn't be read then.
  return size > 0 && *path != 0;
}

namespace {

// What stands behind so many commas, from its first digit on; empty when there is none.
std::u16string NumberBehind(std::u16string_view command, int commas) {
  std::u16string_view rest;
  QuotedPath(command, rest);  // a comma in a folder's name parts nothing
  // Take [Open("C:\a,b", :1234:5678, 1)]. One comma leads to " :1234:5678" and so to "1234:5678";
  // two lead to "1)]", of which _wtoi reads the 1.
  for (; commas > 0; --commas) {
    size_t comma = rest.find(u',');
    if (comma == rest.npos) return {};
    rest.remove_prefix(comma + 1);
  }
  rest = rest.substr(0, rest.find(u','));
  size_t digit = rest.find_first_of(u"0123456789");
  if (digit == rest.npos) return {};
  // A sign directly before the digit is kept, so that negative numbers survive.
  bool hasSign = digit > 0 && (rest[digit - 1] == u'+' || rest[digit - 1] == u'-');
  return std::u16string(rest.substr(digit - hasSign));
}

// The sender shares the list in a block of memory, which goes once it is read.
ITEMIDLIST* TakeSharedList(HANDLE block, DWORD process) {
  HMODULE shell = LoadLibraryW(u"shell32.dll");
  auto find = [&](int number) {
    return GetProcAddress(shell, reinterpret_cast<const char*>(static_cast<uintptr_t>(number)));
  };
  auto lock = reinterpret_cast<ITEMIDLIST* (*)(HANDLE, DWORD)>(find(521));
  auto unlock = reinterpret_cast<BOOL (*)(ITEMIDLIST*)>(find(522));
  auto free = reinterpret_cast<BOOL (*)(HANDLE, DWORD)>(find(523));
  ITEMIDLIST* copy = nullptr;
  // Found by ordinal, and used only when all three are there. The copy is made before unlock,
  // which ends the view; the block is freed even if it couldn't be locked.
  if (lock && unlock && free) {
    if (ITEMIDLIST* shared = lock(block, process)) {
      copy = CopyItemIdList(shared);
      unlock(shared);
    }
    free(block, process);
  }
  FreeLibrary(shell);
  return copy;
}

}  // namespace

ITEMIDLIST* GetDdeItemIdList(const char16_t* command) {
  std::u16string block = NumberBehind(command, 1);
  size_t colon = block.find(u':');
  if (colon == block.npos) return nullptr;
  // The block's number goes through intptr_t, which carries its sign into a wider handle. _wtoi
  // stops at the colon, and the process number begins behind it.
  return TakeSharedList(reinterpret_cast<HANDLE>(intptr_t{_wtoi(block.c_str())}),
                        static_cast<DWORD>(_wtoi(block.c_str() + colon + 1)));
}

int GetDdeShowCommand(const char16_t* command) {
  std::u16string number = NumberBehind(command, 2);
  return number.empty() ? SW_SHOWDEFAULT : _wtoi(number.c_str());
}

int ParseDdeCommand(const char16_t* command, char16_t* path, int size, ITEMIDLIST** list, int* show) {
  CopyStringN(path, u"", size);
  *list = nullptr;
  *show = 0;
  int kind = GetDdeCommandKind(command);
  // An unknown command leaves the cleared results, with show at 0; a known one without a number
  // gets SW_SHOWDEFAULT instead.
  if (!kind) return 0;
  GetDdePath(command, path, size);
  *list = GetDdeItemIdList(command);
  *show = GetDdeShowCommand(command);
  return kind;
}

void CopyStringN(char16_t* destination, const char16_t* source, int size) {
  if (size <= 0) return;
  // Size counts characters with the terminator: 4 turns "folder" into "fol" and a zero.
  std::u16string_view text = std::u16string_view(source).substr(0, static_cast<size_t>(size) - 1);
  *std::copy(text.begin(), text.end(), destination) = 0;
}

UINT GetItemIdListSize(const ITEMIDLIST* list) { return list ? GetIDListSize(list) + 1 : 0; }

ITEMIDLIST* CopyItemIdList(const ITEMIDLIST* list) {
  IMalloc* allocator = nullptr;
  if (!list || FAILED(SHGetMalloc(&allocator))) return nullptr;
  // Takes over the reference from SHGetMalloc, which is released on return.
  platform::ComPtr<IMalloc> owned(allocator);
  auto* copy = static_cast<uint8_t*>(allocator->Alloc(GetItemIdListSize(list)));
  // Copies the list with its closing zero, then clears the one extra byte.
  if (copy) *std::copy_n(reinterpret_cast<const uint8_t*>(list), GetIDListSize(list), copy) = 0;
  return reinterpret_cast<ITEMIDLIST*>(copy);
}

void FreeItemIdList(ITEMIDLIST* list) { FreeIDList(list); }

const ITEMIDLIST* GetNextItemId(const ITEMIDLIST* list) {
  if (!list) return nullptr;
  // cb counts its own two bytes as well. In the closing entry it is 0 and the same place comes
  // back, so loops must stop on cb and not wait for null.
  return reinterpret_cast<const ITEMIDLIST*>(reinterpret_cast<const uint8_t*>(list) + list->mkid.cb);
}
