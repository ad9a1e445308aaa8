// Single changes to settings, as records and as stored texts.
#pragma once

#include <string>

#include "develop/settings/DevelopEnableMask.h"
#include "develop/settings/DevelopParams.h"

// Copies the groups whose flags are set; platform and what filters are told stay.
void CopyDevelopSettingsMasked(const CDevelopParams& source, CDevelopParams& destination,
                               const DevelopEnableMask& mask);
// 0 without a record.
int SetDevelopGroupVersions(CDevelopParams* params, int version, const DevelopEnableMask& mask);

// Turns the target by the quarter turns of the first record, and its crop with it. 0 when a perspective stood
// in the way: it is switched off then, and the crop is that of the whole picture.
int MergeRotationSettings(const CDevelopParams& added, CDevelopParams& target);
// The same with stored settings; without any, the record's own are written.
int ApplyDevelopSettingsText(const std::u16string& settings, std::u16string& output,
                             const CDevelopParams& added);

// The four profiles that pictures can be developed for, by the names of their files.
int IsKnownColorProfileName(const char16_t* name);
void MakeColorProfileSettingsText(std::u16string& output, const char16_t* profile);
// Stored settings with another profile; without any, the profile alone. Answer 1.
int SetColorProfileInSettingsText(const std::u16string& settings, std::u16string& output,
                                  const CDevelopParams& params);
int SetColorProfileFileInSettingsText(const std::u16string& settings, std::u16string& output,
                                      const char16_t* profile);

// -1 when the text doesn't tell.
int ReadLensDistortionVersion(const std::u16string& settings);

// The curve file in the folder "RAW Defaults"; empty when it can't be read.
std::u16string LoadRawDefaultsFile(const std::u16string& folder);
