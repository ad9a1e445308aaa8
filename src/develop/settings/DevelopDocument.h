// Settings as "Develop" documents: one parameter for each field, under the names of the group and the field.
#pragma once

#include <string>

#include "develop/settings/DevelopEnableMask.h"
#include "develop/settings/DevelopParams.h"

// Writes the groups whose flags are set; answers 1.
int WriteDevelopSettings(const CDevelopParams& params, const DevelopEnableMask& mask, std::u16string& text);
void WriteDevelopSettingsDefault(const CDevelopParams& params, std::u16string& text);

// Takes over the groups that the document holds, and tells them in the mask; the older forms are understood,
// too. Strokes are added to those that are there. 0, and nothing changed, when the text is no such document.
int ReadDevelopSettings(const std::u16string& text, CDevelopParams& params, DevelopEnableMask& mask);
void ReadDevelopSettingsAllGroups(const std::u16string& text, CDevelopParams& params);
