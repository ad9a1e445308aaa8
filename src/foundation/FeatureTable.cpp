/*
 * Keeps two arrays of switches in one global object, which the free functions at the end reach by
 * index. Main switches start on and extra ones off, before the lists of defaults are laid over
 * both.
 */
#include "foundation/FeatureTable.h"

#include "foundation/StartOrder.h"

namespace {

struct Default {
  uint8_t index, value;
};
// Entries of 1 matter when the defaults are applied again, after SetFlag has turned such a switch
// off. Indices aren't checked on use, so each must fit its array.
constexpr Default kDefaults[] = {{50, 0},  {55, 0},  {63, 0},  {87, 0},  {91, 0}, {93, 0},
                                 {94, 0},  {95, 1},  {96, 0},  {97, 0},  {98, 1}, {99, 1},
                                 {100, 1}, {102, 1}, {103, 0}, {104, 1}, {105, 1}};
constexpr Default kExtraDefaults[] = {{4, 1}, {5, 0}};

template <class Table>
bool Holds(const Table& table, int index) {
  return index >= 0 && index < static_cast<int>(table.size());
}

}  // namespace

START_ORDER(kStartFeatureTable) CFeatureTable g_FeatureTable;

CFeatureTable::CFeatureTable() {
  m_flags.fill(1);
  m_extraFlags.fill(0);
  ApplyDefaults();
}

void CFeatureTable::ApplyDefaults() {
  for (Default d : kDefaults) m_flags[d.index] = d.value;
  for (Default d : kExtraDefaults) m_extraFlags[d.index] = d.value;
}

uint8_t CFeatureTable::Flag(int index) const { return Holds(m_flags, index) ? m_flags[index] : 0; }

uint8_t CFeatureTable::ExtraFlag(int index) const {
  return Holds(m_extraFlags, index) ? m_extraFlags[index] : 0;
}

int CFeatureTable::SetFlag(int index, int value) {
  if (!Holds(m_flags, index)) return 0;
  // Any value but 0 is stored as 1. The answer tells whether the index exists, not what the switch
  // was before.
  m_flags[index] = value != 0;
  return 1;
}

uint8_t IsFeatureEnabled(int index) { return g_FeatureTable.Flag(index); }
uint8_t IsExtraFeatureEnabled(int index) { return g_FeatureTable.ExtraFlag(index); }
int SetFeatureEnabled(int index, int value) { return g_FeatureTable.SetFlag(index, value); }
