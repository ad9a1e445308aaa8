// The commands that the shell sends to a program which shows folders, and the item lists that stand in them.
#pragma once

#include "platform/shell/ShellFolder.h"

// Reads which commands the user's shell sends; 1 when it is set up to send all of them.
int InitDdeCommands();

// 1 open, 2 explore, 3 find, 0 for anything else.
int GetDdeCommandKind(const char16_t* command);
// The folder, cut to the buffer; nonzero when there is one.
BOOL GetDdePath(const char16_t* command, char16_t* path, int size);
// Null when the command has none.
ITEMIDLIST* GetDdeItemIdList(const char16_t* command);
int GetDdeShowCommand(const char16_t* command);
// All of it at once. What isn't found is empty; the answer is the kind.
int ParseDdeCommand(const char16_t* command, char16_t* path, int size, ITEMIDLIST** list, int* show);

void CopyStringN(char16_t* destination, const char16_t* source, int size);

// One byte more than the list and its closing zero take; 0 for null.
UINT GetItemIdListSize(const ITEMIDLIST* list);
// Has that size, too, and belongs to the caller.
ITEMIDLIST* CopyItemIdList(const ITEMIDLIST* list);
void FreeItemIdList(ITEMIDLIST* list);
const ITEMIDLIST* GetNextItemId(const ITEMIDLIST* list);
