// Raw files of a few pixels, as cameras write them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct SmallDng {
  int width = 48, height = 36;
  std::string pattern = "0112";  // red, green and blue of the cells, row after row from the top left
  int patternSide = 2;
  uint16_t black = 100, white = 1100;
  uint16_t orientation = 1;

  // The sample of a cell, from the top left.
  uint16_t SampleAt(int x, int y) const {
    return static_cast<uint16_t>(black + (x * 37 + y * 91) % (white - black + 1));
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
    const Entry entries[] = {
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
        {50721, kSRational, {11, 10, 0, 1, 0, 1, 0, 1, 1, 1, 0, 1, 0, 1, 0, 1, 9, 10}},
        {50728, kRational, {1, 2, 1, 1, 4, 5}},
        {50778, kShort, {21}},
    };
    std::string file("II*\0", 4), extra;
    auto put = [](std::string& to, uint32_t value, int bytes) {
      for (int i = 0; i < bytes; ++i) to += static_cast<char>(value >> 8 * i);
    };
    put(file, 8 + size, 4);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) put(file, SampleAt(x, y), 2);
    put(file, std::size(entries), 2);
    const size_t behind = file.size() + 12 * std::size(entries) + 4;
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
