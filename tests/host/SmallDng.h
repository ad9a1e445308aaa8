// Raw files of a few pixels, as cameras write them, and changes to such files.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

struct SmallDng {
  int width = 48, height = 36;
  std::string pattern = "0112";  // red, green and blue of the cells, row after row from the top left
  int patternSide = 2;
  uint16_t black = 100, white = 1100;
  uint16_t full = 65535;  // no sample is higher
  uint16_t orientation = 1;
  uint32_t pixelWidth = 2, pixelHeight = 2;
  std::string description;

  // The sample of a cell, from the top left.
  uint16_t SampleAt(int x, int y) const {
    return std::min(full, static_cast<uint16_t>(black + (x * 37 + y * 91) % (white - black + 1)));
  }
  int ColorAt(int x, int y) const {
    return pattern[static_cast<size_t>(y % patternSide * patternSide + x % patternSide)] - '0';
  }

  std::string Write() const {
    struct Entry {
      uint16_t tag, type;
      std::vector<uint32_t> values;
    };
    constexpr uint16_t kByte = 1, kText = 2, kShort = 3, kLong = 4, kRational = 5, kSRational = 10;
    const auto side = static_cast<uint32_t>(patternSide);
    std::vector<uint32_t> cells;
    for (char cell : pattern) cells.push_back(static_cast<uint32_t>(cell - '0'));
    const uint32_t size = static_cast<uint32_t>(2 * width * height);
    std::vector<Entry> entries = {
        {254, kLong, {0}},
        {256, kLong, {static_cast<uint32_t>(width)}},
        {257, kLong, {static_cast<uint32_t>(height)}},
        {258, kShort, {16}},
        {259, kShort, {1}},
        {262, kShort, {32803}},
        {271, kText, {'S', 'a', 0}},
        {272, kText, {'M', 'o', 0}},
        {273, kLong, {8}},
        {274, kShort, {orientation}},
        {277, kShort, {1}},
        {278, kLong, {static_cast<uint32_t>(height)}},
        {279, kLong, {size}},
        {33421, kShort, {side, side}},
        {33422, kByte, cells},
        {50706, kByte, {1, 4, 0, 0}},
        {50708, kText, {'S', 'a', ' ', 'M', 'o', 0}},
        {50714, kShort, {black}},
        {50717, kShort, {white}},
        {50718, kRational, {pixelWidth, 2, pixelHeight, 2}},
        {50721, kSRational, {11, 10, 0, 1, 0, 1, 0, 1, 1, 1, 0, 1, 0, 1, 0, 1, 9, 10}},
        {50728, kRational, {1, 2, 1, 1, 4, 5}},
        {50778, kShort, {21}},
    };
    if (!description.empty()) {
      entries.push_back({270, kText, {description.begin(), description.end()}});
      entries.back().values.push_back(0);
    }
    std::string file("II*\0", 4), extra;
    auto put = [](std::string& to, uint32_t value, int bytes) {
      for (int i = 0; i < bytes; ++i) to += static_cast<char>(value >> 8 * i);
    };
    put(file, 8 + size, 4);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) put(file, SampleAt(x, y), 2);
    put(file, static_cast<uint32_t>(entries.size()), 2);
    const size_t behind = file.size() + 12 * entries.size() + 4;
    for (const Entry& entry : entries) {
      const int bytes = entry.type <= kText ? 1 : entry.type == kShort ? 2 : 4;
      std::string values;
      for (uint32_t value : entry.values) put(values, value, bytes);
      put(file, entry.tag, 2), put(file, entry.type, 2);
      put(file, static_cast<uint32_t>(entry.values.size() / (entry.type >= kRational ? 2 : 1)), 4);
      if (values.size() > 4) {
        put(file, static_cast<uint32_t>(behind + extra.size()), 4);
        extra += values + std::string(values.size() % 2, '\0');
      } else {
        values.resize(4);
        file += values;
      }
    }
    put(file, 0, 4);
    return file + extra;
  }
};

struct DngEntry {
  uint16_t tag, type;
  uint32_t count, value;
};

// Puts an entry in the place of the first directory's one with that tag.
inline void ReplaceEntry(std::string& file, uint16_t tag, const DngEntry& entry) {
  const bool isBigEndian = file[0] == 'M';
  auto place = [&](int i, int bytes) { return 8 * (isBigEndian ? bytes - 1 - i : i); };
  auto read = [&](size_t at, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i)
      value |= uint32_t{static_cast<unsigned char>(file[at + i])} << place(i, bytes);
    return value;
  };
  auto write = [&](size_t at, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file[at + i] = static_cast<char>(value >> place(i, bytes));
  };
  size_t at = read(4, 4) + 2;
  while (read(at, 2) != tag) at += 12;
  constexpr uint16_t kShort = 3;
  write(at, entry.tag, 2), write(at + 2, entry.type, 2), write(at + 4, entry.count, 4);
  write(at + 8, entry.value, entry.type == kShort && entry.count == 1 ? 2 : 4);
}

// Tells of more pixels than it can hold.
inline std::string MakeGiantDng() {
  constexpr uint16_t kLong = 4;
  std::string file = SmallDng().Write();
  ReplaceEntry(file, 256, {256, kLong, 1, 25704});
  ReplaceEntry(file, 257, {257, kLong, 1, 27508});
  return file;
}

// One of its boxes has no length: who goes from box to box never leaves it.
inline std::string MakeCircle() {
  constexpr char kBoxes[] =
      "\0\0\0\x18"
      "ftypcrx \0\0\0\1crx isom"
      "\0\0\0\1moov";
  std::string file(kBoxes, sizeof kBoxes - 1);
  file.resize(112);
  return file;
}
