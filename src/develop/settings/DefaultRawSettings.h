// Settings with which the raw pictures of a camera begin. They are kept in the registry, a document for each
// camera; "Generic" holds for all. May be called from any thread.
#pragma once

#include <string>

#include "develop/settings/DevelopEnableMask.h"
#include "develop/settings/DevelopParams.h"

// Copies those of the wanted groups that are stored, and tells them in the mask. Answers 1.
int LoadDefaultRawSettings(const std::u16string& model, DevelopEnableMask& mask, CDevelopParams& params);
// These change the groups of the mask and keep the others. 0 when the registry refuses; the change holds
// until the module goes then.
int SaveDefaultRawSettings(const std::u16string& model, const DevelopEnableMask& mask,
                           const CDevelopParams& params);
int RemoveDefaultRawSettingsGroups(const std::u16string& model, const DevelopEnableMask& mask);

int LoadGenericDefaultRawSettings(DevelopEnableMask& mask, CDevelopParams& params);
int SaveGenericDefaultRawSettings(const DevelopEnableMask& mask, const CDevelopParams& params);
int RemoveGenericDefaultRawSettingsGroups(const DevelopEnableMask& mask);
