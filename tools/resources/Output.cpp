/*
 * Collects resources and strings in sorted maps and writes them as records, resources first. A key
 * that is taken keeps its first content, and the caller gets false. Strings become resources only
 * in Records, which gathers them into blocks and sends them through the same WriteRecord, where
 * padding lets each record start at a multiple of four.
 */
#include "Output.h"

#include <utility>

namespace {

constexpr uint16_t kStringType = 6;

void WriteRecord(ByteWriter& out, const ResourceType& type, uint16_t name, const std::vector<uint8_t>& data) {
  ByteWriter names;
  type.text.empty() ? names.Ordinal(type.number) : names.Text(type.text);
  names.Ordinal(name);
  names.Align();

  constexpr uint32_t kSizes = 8, kVersionAndFlags = 16;
  out.U32(static_cast<uint32_t>(data.size()));
  // With numbers for type and name, the names take 8 bytes and the header 32.
  out.U32(static_cast<uint32_t>(kSizes + names.Size() + kVersionAndFlags));
  out.Bytes(names.Content());
  for (uint32_t i = 0; i < kVersionAndFlags; i += 4) out.U32(0);
  out.Bytes(data);
  out.Align();
}

}  // namespace

bool Output::Add(const ResourceType& type, uint16_t name, std::vector<uint8_t> data) {
  return m_resources.try_emplace({type, name}, std::move(data)).second;
}

bool Output::AddString(uint16_t number, const std::u16string& text) {
  return m_strings.try_emplace(number, text).second;
}

std::vector<uint8_t> Output::Records() const {
  ByteWriter out;
  for (auto& [key, data] : m_resources) WriteRecord(out, key.first, key.second, data);

  for (auto next = m_strings.begin(); next != m_strings.end();) {
    // String 35 falls into block 2, which covers 32 to 47 and is stored under the name 3. Numbers
    // without a string get a length of zero.
    int block = next->first / 16;
    ByteWriter texts;
    for (int number = block * 16; number < block * 16 + 16; ++number) {
      bool given = next != m_strings.end() && next->first == number;
      texts.U16(given ? static_cast<uint16_t>(next->second.size()) : 0);
      if (given) texts.Characters((next++)->second);
    }
    WriteRecord(out, {kStringType, {}}, static_cast<uint16_t>(block + 1), texts.Content());
  }
  return out.Content();
}
