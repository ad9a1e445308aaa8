// The module's texts, dialogs and pictures come from several scripts, none of which knows of the others.
#include <gtest/gtest.h>

#include "platform/gdi/LoadImages.h"
#include "platform/modules/ResourceFile.h"
#include "platform/modules/Resources.h"

TEST(ModuleResources, EachIsThereOnce) {
  const platform::ResourceFile file = platform::ResourceFile::Read(MODULE_FILE);
  const struct {
    const char* name;
    const char16_t* type;
  } rows[] = {{"icon", RT_GROUP_ICON}, {"picture of an icon", RT_ICON}, {"block of texts", RT_STRING}};
  for (const auto& row : rows) {
    const platform::Resource *last = nullptr, *next = nullptr;
    for (size_t i = 0; (next = file.FindByIndex(row.type, i)); ++i, last = next)
      EXPECT_FALSE(last && last->name == next->name) << row.name << ' ' << next->name.number;
    EXPECT_TRUE(last) << row.name;
  }
}
