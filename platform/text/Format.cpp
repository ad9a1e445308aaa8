/*
 * Formats UTF-16 text from a printf-like format and arguments that know their type. _vsnwprintf
 * walks the format once: ReadConversion parses a conversion, PutArgument chooses a printer by the
 * letter and checks the argument's kind, and Output stores what fits and counts the rest. A known
 * conversion uses up an argument even if the kind is wrong, so later ones stay in step; an unknown
 * one uses none and is printed as written.
 */
#include "platform/text/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>

#include "platform/text/CodePages.h"

namespace {

using platform::FormatArgument;
using Kind = FormatArgument::Kind;

// One "%..." of a format.
struct Conversion {
  bool left = false, zeros = false, plus = false, half = false;
  int width = 0;
  // -1 when none is given, which differs from 0: "%f" prints six decimals, "%.0f" none.
  int precision = -1;
  char16_t letter = 0;  // 0 when the format ends inside it
};

// What fits into the buffer is kept, the rest only counted.
class Output {
 public:
  // One place is kept for the terminator. With a count of 0 there is no room and the buffer is
  // never touched.
  Output(char16_t* buffer, size_t count) : m_buffer(buffer), m_room(count ? count - 1 : 0) {}
  void Put(char16_t c) {
    if (m_length < m_room) m_buffer[m_length] = c;
    ++m_length;
  }
  template <class Text>
  void Put(const Text& text) {
    for (auto c : text) Put(static_cast<char16_t>(c));
  }
  void Fill(int count, char16_t c) {
    while (count-- > 0) Put(c);
  }
  int Finish(size_t count) {
    // With a count of 4, "abc" ends at index 3 and gives 3; "abcd" is cut there too and gives -1.
    if (count) m_buffer[std::min(m_length, m_room)] = 0;
    return m_length < count ? static_cast<int>(m_length) : -1;
  }

 private:
  char16_t* m_buffer;
  size_t m_room, m_length = 0;
};

bool IsKnown(char16_t letter) {
  return letter && std::u16string_view(u"diuxXefgcsSp").find(letter) != std::u16string_view::npos;
}

int ReadNumber(const char16_t*& at) {
  int number = 0;
  // Capped so that a long row of digits cannot overflow; the digits are still all consumed.
  for (; *at >= '0' && *at <= '9'; ++at) number = std::min(number * 10 + (*at - '0'), 10000);
  return number;
}

Conversion ReadConversion(const char16_t*& at) {
  Conversion c;
  // Zeros before the width are flags: "%05d" sets zeros and leaves 5 as the width.
  for (;; ++at)
    if (*at == '-')
      c.left = true;
    else if (*at == '0')
      c.zeros = true;
    else if (*at == '+')
      c.plus = true;
    else
      break;
  c.width = ReadNumber(at);
  // A point without digits means a precision of 0.
  if (*at == '.') c.precision = ReadNumber(++at);
  // The argument knows its own size: of the length marks only a single h has an effect.
  if (std::u16string_view(at, *at ? 2 : 0) == u"I6" && at[2] == '4') at += 3;
  if (*at == 'h') c.half = true;
  while (*at == 'h' || *at == 'l' || *at == 'w') ++at;
  // At the end of the format the position stays on the terminator, so that the caller's loop stops
  // there.
  if (*at) c.letter = *at++;
  return c;
}

// A number, whose zeros come between the sign and the digits.
void PutNumber(Output& out, const Conversion& c, std::string_view sign, std::string_view digits, bool zeros) {
  // Negative when the number is wider than the field; Fill then does nothing.
  int pad = c.width - static_cast<int>(sign.size() + digits.size());
  if (!c.left && !zeros) out.Fill(pad, ' ');
  out.Put(sign);
  // "%05d" of -42 has a pad of 2 and prints "-0042".
  if (!c.left && zeros) out.Fill(pad, '0');
  out.Put(digits);
  if (c.left) out.Fill(pad, ' ');
}

void PutInteger(Output& out, const Conversion& c, const FormatArgument& argument) {
  int bits = c.half ? 16 : argument.bytes < 4 ? 32 : argument.bytes * 8;
  // Cuts the sign-extended 64 bits to the argument's width. "%hd" of 40000 keeps 16 bits with the
  // top one set, so it prints -25536.
  uint64_t value = static_cast<uint64_t>(argument.integer) << (64 - bits) >> (64 - bits);
  bool isSigned = c.letter == 'd' || c.letter == 'i';
  bool negative = isSigned && value >> (bits - 1);
  // The magnitude is taken without a sign, so even the smallest 64-bit number has one.
  if (negative) value = (~value + 1) << (64 - bits) >> (64 - bits);

  char text[24];
  char* end = std::to_chars(text, std::end(text), value, c.letter == 'x' || c.letter == 'X' ? 16 : 10).ptr;
  if (c.letter == 'X') std::transform(text, end, text, [](char d) { return d >= 'a' ? d - 'a' + 'A' : d; });
  std::string digits(text, end);
  // Precision is the least number of digits, "%.3d" of 7 gives "007", and it switches the zero
  // flag off below.
  if (static_cast<int>(digits.size()) < c.precision) digits.insert(0, c.precision - digits.size(), '0');
  PutNumber(out, c, negative ? "-" : c.plus && isSigned ? "+" : "", digits, c.zeros && c.precision < 0);
}

void PutReal(Output& out, const Conversion& c, double value) {
  char text[1024];  // 309 digits before the point, and what is left behind it
  auto form = c.letter == 'f'   ? std::chars_format::fixed
              : c.letter == 'e' ? std::chars_format::scientific
                                : std::chars_format::general;
  // With the cap, 309 digits, the point and 700 decimals make 1010 characters, which fit into the
  // text.
  int precision = c.precision < 0 ? 6 : std::min(c.precision, 700);
  char* end = std::to_chars(text, std::end(text), std::fabs(value), form, precision).ptr;
  // signbit also finds the minus of -0.0, which a comparison with zero would miss.
  const char* sign = std::signbit(value) ? "-" : c.plus ? "+" : "";
  PutNumber(out, c, sign, std::string_view(text, end), c.zeros && std::isfinite(value));
}

void PutText(Output& out, const Conversion& c, std::u16string_view text) {
  // Cuts UTF-16 units after the length was taken, so the argument needs a terminator even with a
  // precision.
  if (c.precision >= 0) text = text.substr(0, c.precision);
  int pad = c.width - static_cast<int>(text.size());
  if (!c.left) out.Fill(pad, ' ');
  out.Put(text);
  if (c.left) out.Fill(pad, ' ');
}

void PutArgument(Output& out, const Conversion& c, const FormatArgument& argument) {
  switch (c.letter) {
    case 'd':
    case 'i':
    case 'u':
    case 'x':
    case 'X':
      // An argument of another kind prints nothing, not even the padding.
      if (argument.kind == Kind::Integer) PutInteger(out, c, argument);
      break;
    case 'e':
    case 'f':
    case 'g':
      if (argument.kind == Kind::Real) PutReal(out, c, argument.real);
      break;
    case 'c':
      if (argument.kind == Kind::Integer) {
        char16_t one = static_cast<char16_t>(argument.integer);
        PutText(out, c, {&one, 1});
      }
      break;
    case 's':
    case 'S':
      if (argument.kind == Kind::Wide) PutText(out, c, argument.wide ? argument.wide : u"(null)");
      if (argument.kind == Kind::Narrow)
        PutText(out, c, argument.narrow ? platform::FromCodePage(CP_ACP, argument.narrow) : u"(null)");
      break;
    case 'p':
      if (argument.kind == Kind::Integer || argument.kind == Kind::Real) break;
      // Always 16 upper-case digits; the new Conversion drops the width and flags of the format.
      // Text pointers print their address too.
      PutInteger(out, {.precision = 16, .letter = 'X'}, reinterpret_cast<uintptr_t>(argument.pointer));
      break;
  }
}

}  // namespace

int _vsnwprintf(char16_t* buffer, size_t count, const char16_t* format, platform::FormatArguments arguments) {
  Output out(buffer, count);
  auto argument = arguments.begin();
  // In "100% of" the space counts as an unknown letter, so "% " is printed as it stands.
  // Conversions beyond the last argument print nothing.
  for (const char16_t* at = format; *at;) {
    const char16_t* start = at;
    if (char16_t c = *at++; c != '%')
      out.Put(c);
    else if (*at == '%')
      out.Put(*at++);
    else if (Conversion conversion = ReadConversion(at); !IsKnown(conversion.letter))
      out.Put(std::u16string_view(start, at - start));  // a plain per cent sign in a text
    else if (argument != arguments.end())
      PutArgument(out, conversion, *argument++);
  }
  return out.Finish(count);
}
