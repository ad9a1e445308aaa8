#include "metadata/exif/ExifTags.h"

#include <algorithm>

#include "foundation/text/ResourceStrings.h"
#include "platform/modules/Resources.h"
#include "platform/text/Format.h"

namespace {

// The names are in resources/metadata.rc.
struct Tag {
  uint16_t tag, name, group, flags;
  bool listed;
};

constexpr Tag kTags[] = {
    {1, 35001, 0, 0, true},       {5, 35002, 0, 0, true},       {8, 35003, 0, 0, true},
    {11, 35004, 0, 0, true},      {270, 35005, 2, 2, true},     {271, 35006, 1, 2, true},
    {272, 35007, 1, 2, true},     {274, 35008, 1, 0, true},     {282, 35009, 1, 0, true},
    {283, 35010, 1, 0, true},     {296, 35011, 1, 0, false},    {305, 35012, 1, 0, true},
    {306, 35013, 1, 2, true},     {315, 35014, 2, 2, true},     {318, 35015, 2, 0, false},
    {319, 35016, 1, 0, false},    {529, 35017, 1, 0, false},    {531, 35018, 1, 0, true},
    {532, 35019, 1, 0, false},    {33432, 35020, 2, 2, true},   {33434, 35021, 2, 0, true},
    {33437, 35022, 2, 0, true},   {34850, 35023, 2, 0, true},   {34852, 35024, 2, 0, false},
    {34855, 35025, 2, 0, true},   {34856, 35026, 2, 0, false},  {34864, 37828, 2, 0, false},
    {34865, 37829, 2, 0, false},  {34866, 37830, 2, 0, false},  {34867, 37831, 2, 0, false},
    {34868, 37832, 2, 0, false},  {34869, 37833, 2, 0, false},  {36864, 35027, 12, 0, false},
    {36867, 35028, 2, 2, true},   {36868, 35029, 2, 2, true},   {37121, 35030, 2, 0, true},
    {37122, 35031, 2, 0, false},  {37377, 35032, 2, 0, true},   {37378, 35033, 2, 0, true},
    {37379, 35034, 2, 0, true},   {37380, 35035, 2, 0, true},   {37381, 35036, 2, 0, true},
    {37382, 35037, 2, 0, true},   {37383, 35038, 2, 0, true},   {37384, 35039, 2, 0, true},
    {37385, 35040, 2, 0, true},   {37386, 35041, 2, 0, true},   {37500, 35042, 12, 0, false},
    {37510, 35043, 2, 2, true},   {37520, 35044, 2, 2, false},  {37521, 35045, 2, 2, false},
    {37522, 35046, 2, 2, false},  {40960, 35047, 12, 0, false}, {40961, 35048, 2, 0, true},
    {40962, 35049, 2, 4, true},   {40963, 35050, 2, 4, true},   {40964, 35051, 2, 0, false},
    {40965, 35052, 2, 0, false},  {41483, 35053, 2, 0, false},  {41484, 35054, 2, 0, false},
    {41486, 35055, 2, 0, true},   {41487, 35056, 2, 0, true},   {41488, 35057, 2, 0, true},
    {41492, 35058, 2, 0, false},  {41493, 35059, 2, 0, true},   {41495, 35060, 2, 0, true},
    {41728, 35061, 12, 0, false}, {41729, 35062, 2, 0, false},  {41730, 35063, 2, 0, false},
    {45056, 35064, 12, 0, false}, {45057, 35065, 3, 0, true},   {45058, 35066, 3, 0, true},
    {45059, 35067, 3, 0, true},   {45060, 35068, 3, 0, true},   {45061, 35069, 3, 0, false},
    {45062, 35070, 3, 0, true},   {45063, 35071, 3, 0, true},   {45064, 35072, 3, 0, false},
    {45065, 35073, 3, 0, false},  {45066, 35074, 3, 0, false},  {45067, 35075, 3, 0, false},
    {45068, 35076, 3, 0, true},   {45069, 35077, 3, 0, true},   {45070, 35078, 3, 0, false},
    {45071, 35079, 3, 0, false},  {45072, 35080, 3, 0, false},  {45073, 35081, 3, 0, false},
    {45074, 35082, 3, 0, false},  {45075, 35083, 3, 0, false},  {45076, 35084, 3, 0, false},
    {45077, 35085, 3, 0, false},  {45078, 35086, 3, 0, false},  {45079, 35087, 3, 0, false},
    {45080, 35088, 3, 0, false},  {45081, 35089, 3, 0, false},  {45082, 35090, 3, 0, false},
    {37396, 35124, 2, 0, false},  {41985, 35128, 2, 0, false},  {41986, 35115, 2, 0, false},
    {41987, 35116, 2, 0, false},  {41988, 35117, 2, 0, false},  {41989, 35118, 2, 0, false},
    {41990, 35125, 2, 0, false},  {41991, 35119, 2, 0, false},  {41992, 35120, 2, 0, false},
    {41993, 35121, 2, 0, false},  {41994, 35126, 2, 0, false},  {41995, 35127, 2, 0, false},
    {41996, 35122, 2, 0, false},  {42016, 35123, 2, 0, false},  {42032, 37822, 1, 0, false},
    {42033, 37823, 1, 0, false},  {42034, 37824, 1, 0, false},  {42035, 37825, 1, 0, false},
    {42036, 37826, 1, 0, false},  {42037, 37827, 1, 0, false},
};

const Tag* Find(uint16_t tag) {
  auto* found = std::find_if(std::begin(kTags), std::end(kTags), [&](auto& row) { return row.tag == tag; });
  return found == std::end(kTags) ? nullptr : found;
}

int Load(HMODULE module, int number, char16_t* out, uint32_t outLength) {
  return LoadStringW(module ? module : g_hResourceModule, number, out, static_cast<int>(outLength));
}

}  // namespace

uint32_t GetTagGroup(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->group : 0xFFFFFFFF;
}

int GetTagGroup(uint16_t tag, uint16_t* group) {
  auto* row = Find(tag);
  if (row) *group = row->group;
  return row != nullptr;
}

uint32_t GetTagNameId(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->name : 0;
}

uint32_t GetTagFlags(uint16_t tag) {
  auto* row = Find(tag);
  return row ? row->flags : 0;
}

int IsListedTag(uint16_t tag) {
  auto* row = Find(tag);
  return row && row->listed;
}

int LoadTagName(HMODULE module, uint16_t tag, char16_t* out, uint32_t outLength) {
  if (auto* row = Find(tag)) return Load(module, row->name, out, outLength);
  _snwprintf(out, outLength, u"%04X", tag);
  return 1;
}

int LoadTagGroupName(HMODULE module, uint32_t group, char16_t* out, uint32_t outLength) {
  constexpr int kFirst = 35303, kTechnical = 35310;
  if (group <= 6) Load(module, kFirst + static_cast<int>(group), out, outLength);
  if (group == 12) Load(module, kTechnical, out, outLength);
  return 1;
}
