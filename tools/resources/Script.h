// The text of a resource script, token by token. What is wrong in it ends the compiler with file and line.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

struct Token {
  enum Kind { Word, Number, Text, Mark, End } kind;
  std::string text;  // of a text: its content, without quotes and escapes
  uint32_t number = 0;
  int line = 0;
};

struct ScriptError : std::runtime_error {
  ScriptError(const std::filesystem::path& file, int line, const std::string& message);
};

std::vector<Token> ReadTokens(const std::filesystem::path& file);

class Script {
 public:
  explicit Script(const std::filesystem::path& file);

  // Makes every `NAME = number` of a C++ header known here, so that code and script share their numbers.
  void ReadNames(const std::string& header);

  bool AtEnd() const { return m_tokens[m_next].kind == Token::End; }
  bool NextIs(Token::Kind kind) const { return m_tokens[m_next].kind == kind; }

  // Takes the word or mark when it comes next.
  bool Accept(std::string_view wordOrMark);
  void Expect(std::string_view wordOrMark);
  std::string Word();
  std::u16string Text();
  // Numbers and names of numbers, joined by "|".
  uint32_t Number();
  uint16_t Number16();
  // Behind a comma.
  uint32_t NextNumber() { return Expect(","), Number(); }
  uint16_t NextNumber16() { return Expect(","), Number16(); }

  // Goes on with the text of another file, then with what comes here.
  void Insert(const std::string& name);

  // The path of a file named in the script, which is looked for beside it.
  std::filesystem::path FileBeside(const std::string& name);
  // The script and all that it named.
  const std::vector<std::filesystem::path>& Files() const { return m_files; }

  // The next token is not what it should be.
  [[noreturn]] void Fail(const std::string& message) const;
  // What was just read cannot be.
  [[noreturn]] void Reject(const std::string& message) const;

 private:
  std::vector<std::filesystem::path> m_files;
  std::vector<Token> m_tokens;
  std::map<std::string, uint32_t> m_names;
  size_t m_next = 0;
};
