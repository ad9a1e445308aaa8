// Takes commands and needless separators out of menus, and finds where a command stands.
#pragma once

#include "platform/Types.h"

struct FeatureMenuRow {
  int32_t feature;   // its switch
  int32_t position;  // of the submenu in the menu
  int32_t command;
};

// Removes the commands whose feature is off.
void RemoveDisabledFeatureMenuItems(HMENU menu, const FeatureMenuRow* rows, int count);

// Takes the submenu that directly holds the command out of the menu above it. True only when the command is
// an item of `menu` itself, which stays as it is then.
bool RemoveSubMenuHoldingCommand(HMENU menu, UINT command);

// The innermost menu that directly holds the first occurrence of the command. `position` receives that of the
// item of `menu` under which it lies, -1 when it is an item of `menu` or isn't there.
HMENU FindSubMenuHoldingCommand(HMENU menu, UINT command, int* position = nullptr);

// Afterwards the menu neither starts nor ends with a separator, and no two follow each other.
void RemoveRedundantMenuSeparators(HMENU menu);
void TidyMenuSeparatorsRecursive(HMENU menu);
