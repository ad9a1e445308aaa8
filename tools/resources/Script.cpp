/*
 * Splits a whole script into tokens first, then lets the caller walk through them with one
 * position, m_next. Accept moves on only when the token fits, while Expect and the readers of
 * words, texts and numbers throw when it doesn't. The list ends with an End token that none of
 * them takes, which keeps m_next in range. Names must be loaded by ReadNames before Number meets
 * them, and Insert puts another file's tokens in at the current position.
 */
#include "Script.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <fstream>
#include <iterator>
#include <optional>

#include "platform/text/Unicode.h"

namespace {

bool IsWordCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

std::string ReadFile(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  if (!in) throw std::runtime_error(file.string() + ": cannot be read");
  return {std::istreambuf_iterator<char>(in), {}};
}

// The whole word must be used up: "0x1F" gives 31, while "12px" and 4294967296 give nothing. The
// prefix is cut off because from_chars doesn't take it, and a leading zero doesn't mean octal.
std::optional<uint32_t> ParseNumber(std::string_view digits) {
  int base = digits.starts_with("0x") || digits.starts_with("0X") ? 16 : 10;
  if (base == 16) digits.remove_prefix(2);
  uint32_t value;
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
  if (error != std::errc{} || end != digits.data() + digits.size()) return {};
  return value;
}

}  // namespace

ScriptError::ScriptError(const std::filesystem::path& file, int line, const std::string& message)
    : std::runtime_error(file.string() + ":" + std::to_string(line) + ": " + message) {}

std::vector<Token> ReadTokens(const std::filesystem::path& file) {
  std::string source = ReadFile(file);
  std::vector<Token> tokens;
  int line = 1;
  size_t at = 0;
  auto startsWith = [&](std::string_view text) { return source.compare(at, text.size(), text) == 0; };
  // Moves through the source and counts the line ends it passes. `end` may be npos, as when the
  // last line is a comment, and is then cut to the end of the source.
  auto skipTo = [&](size_t end) {
    end = std::min(end, source.size());
    for (; at < end; ++at) line += source[at] == '\n';
  };
  auto readText = [&] {
    Token text{Token::Text, {}, 0, line};
    // A text can't run over the end of its line. The token was made before this loop, so it has
    // the line of the opening quote.
    for (++at; at < source.size() && source[at] != '\n'; ++at) {
      if (source[at] == '"') return ++at, text;
      if (source[at] != '\\') {
        text.text += source[at];
        continue;
      }
      constexpr std::string_view kEscapes = "n\nr\rt\t\\\\\"\"";  // letter and meaning in turn
      size_t escape = 0;
      char letter = ++at < source.size() ? source[at] : 0;
      while (escape < kEscapes.size() && kEscapes[escape] != letter) escape += 2;
      // The search went in steps of two and so compared letters, not meanings. A backslash at the
      // very end of the file gives the letter 0, which isn't in the list, and ends here as well.
      if (escape >= kEscapes.size()) throw ScriptError(file, line, "unknown escape in a text");
      text.text += kEscapes[escape + 1];
    }
    throw ScriptError(file, text.line, "a text without its closing quote");
  };

  while (at < source.size()) {
    if (startsWith("//")) {
      // Stops in front of the line end, which the next round skips as space and counts.
      skipTo(source.find('\n', at));
    } else if (startsWith("/*")) {
      size_t end = source.find("*/", at + 2);
      if (end == std::string::npos) throw ScriptError(file, line, "a comment without its end");
      skipTo(end + 2);
    } else if (std::isspace(static_cast<unsigned char>(source[at]))) {
      skipTo(at + 1);
    } else if (source[at] == '"') {
      tokens.push_back(readText());
    } else if (IsWordCharacter(source[at])) {
      size_t start = at;
      while (at < source.size() && IsWordCharacter(source[at])) ++at;
      Token word{Token::Word, source.substr(start, at - start), 0, line};
      // A word that starts with a digit has to be a number as a whole, so "3D" is an error. A
      // minus sign is a mark of its own and is left to Script::Number.
      if (std::isdigit(static_cast<unsigned char>(word.text[0]))) {
        auto number = ParseNumber(word.text);
        if (!number) throw ScriptError(file, line, "\"" + word.text + "\" is no number of 32 bits");
        word.kind = Token::Number;
        word.number = *number;
      }
      tokens.push_back(word);
    } else {
      tokens.push_back({Token::Mark, std::string(1, source[at++]), 0, line});
    }
  }
  // The text is there for Fail, which quotes the token it found.
  tokens.push_back({Token::End, "the end of the file", 0, line});
  return tokens;
}

Script::Script(const std::filesystem::path& file) : m_files{file}, m_tokens(ReadTokens(file)) {}

void Script::ReadNames(const std::string& header) {
  std::vector<Token> tokens = ReadTokens(FileBeside(header));
  // Starts at 1 and stops before the last token, so both neighbours exist. "A = 5" is taken, but
  // "A = B" and "A = -1" are not, since no number follows the sign directly.
  for (size_t i = 1; i + 1 < tokens.size(); ++i)
    if (tokens[i].text == "=" && tokens[i - 1].kind == Token::Word && tokens[i + 1].kind == Token::Number)
      m_names[tokens[i - 1].text] = tokens[i + 1].number;
}

void Script::Insert(const std::string& name) {
  std::vector<Token> tokens = ReadTokens(FileBeside(name));
  // Takes the line of the token read last, so Insert needs one to have been read before.
  for (Token& token : tokens) token.line = m_tokens[m_next - 1].line;  // what is wrong there is wrong here
  // The End token of the inserted file is left out, or the script would seem to end there.
  m_tokens.insert(m_tokens.begin() + static_cast<ptrdiff_t>(m_next), tokens.begin(), tokens.end() - 1);
}

bool Script::Accept(std::string_view wordOrMark) {
  const Token& token = m_tokens[m_next];
  // The kind is checked as well, so a quoted "END" doesn't pass for the word that closes a block.
  bool found = (token.kind == Token::Word || token.kind == Token::Mark) && token.text == wordOrMark;
  m_next += found;
  return found;
}

void Script::Expect(std::string_view wordOrMark) {
  if (!Accept(wordOrMark)) Fail("expected " + std::string(wordOrMark));
}

std::string Script::Word() {
  if (!NextIs(Token::Word)) Fail("expected a word");
  return m_tokens[m_next++].text;
}

std::u16string Script::Text() {
  if (!NextIs(Token::Text)) Fail("expected a text in quotes");
  return platform::Utf16(m_tokens[m_next++].text);
}

uint32_t Script::Number() {
  uint32_t value = 0;
  do {
    bool negative = Accept("-");
    const Token& token = m_tokens[m_next];
    auto name = m_names.find(token.text);
    if (token.kind != Token::Number && (token.kind != Token::Word || name == m_names.end()))
      Fail("expected a number");
    uint32_t part = token.kind == Token::Number ? token.number : name->second;
    // A minus counts for its own part alone. Negative parts wrap around, so "-1" becomes
    // 0xFFFFFFFF.
    value |= negative ? 0 - part : part;
    ++m_next;
  } while (Accept("|"));
  return value;
}

uint16_t Script::Number16() {
  uint32_t value = Number();
  // Lets through 0 to 65535 and, in their wrapped form, -32768 to -1: "-1" ends as 0xFFFF, while
  // 70000 is rejected.
  if (value > 0xFFFF && value < 0xFFFF8000) Reject("the number must fit 16 bits");
  return static_cast<uint16_t>(value);
}

std::filesystem::path Script::FileBeside(const std::string& name) {
  // The first entry is the script itself, so names inside inserted files are looked for beside the
  // script, too. The path is noted before anyone reads the file.
  m_files.push_back(m_files.front().parent_path() / name);
  return m_files.back();
}

void Script::Fail(const std::string& message) const {
  const Token& token = m_tokens[m_next];
  throw ScriptError(m_files.front(), token.line, message + ", found \"" + token.text + "\"");
}

void Script::Reject(const std::string& message) const {
  // The value has been taken already, so its line is that of the token before m_next.
  throw ScriptError(m_files.front(), m_tokens[m_next - 1].line, message);
}
