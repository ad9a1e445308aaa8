// The shell's item lists: copying, joining and comparing them, and the folders and names that they stand for.
// Every list handed out is the caller's, who frees it with FreeIDList.
#pragma once

#include "platform/shell/ShellFolder.h"

// Bytes with the closing zero; 0 for null.
UINT GetIDListSize(const ITEMIDLIST* list);
ITEMIDLIST* CopyIDList(const ITEMIDLIST* list);
// Either may be null; so is the answer when both are.
ITEMIDLIST* ConcatIDLists(const ITEMIDLIST* first, const ITEMIDLIST* second);
void FreeIDList(ITEMIDLIST* list);

// Null when no second item follows.
const ITEMIDLIST* NextIDListItem(const ITEMIDLIST* list);
// The list without its last item, which goes into a list of its own when asked for.
ITEMIDLIST* SplitIDListParent(const ITEMIDLIST* list, ITEMIDLIST** last);
// Where in the list the first item stands that the prefix doesn't share, byte for byte.
const ITEMIDLIST* SkipCommonIDListPrefix(const ITEMIDLIST* list, const ITEMIDLIST* prefix);
ITEMIDLIST* CopyFirstIDListItem(const ITEMIDLIST* list);
BOOL AreIDListsEqual(const ITEMIDLIST* first, const ITEMIDLIST* second);

// Null on failure. The attributes, where given, say which ones are asked for and then which ones are set.
ITEMIDLIST* PathToIDList(const char16_t* path, ULONG* attributes);
ITEMIDLIST* ParseDisplayNameInFolder(IShellFolder* folder, const char16_t* path, ULONG* attributes);
// An array-new text, or null.
char16_t* GetDisplayNameInFolder(IShellFolder* folder, const ITEMIDLIST* item, DWORD flags);
// No attribute is left set when the folder can't be reached.
BOOL GetChildAttributes(const ITEMIDLIST* folder, UINT count, const ITEMIDLIST** children, ULONG* attributes);

// With a reference for the caller, or null.
IShellFolder* BindToShellFolder(const ITEMIDLIST* list);
IShellFolder* PathToShellFolder(const char16_t* path);
