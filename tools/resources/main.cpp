// The resource compiler: a script in, one file of compiled resources out, and the list of all files that the
// script named, in the form that build tools read.
//
//   #include "Numbers.h"                       every `NAME = number` in it can be used below
//   STRINGTABLE BEGIN number "text" ... END
//   number DIALOG ...                          see Dialog.cpp
//   number MENU ...   number TOOLBAR ...       see Commands.cpp
//   number VERSIONINFO ...                     see Version.cpp
//   number ICON "file.ico"                     also CURSOR "file.cur" and BITMAP "file.bmp"
//   number RCDATA "file"                       also HTML, or a type of one's own in quotes
#include <cstdio>
#include <fstream>
#include <iterator>

#include "Images.h"
#include "Output.h"
#include "Script.h"
#include "Statements.h"
#include "platform/text/Unicode.h"

namespace {

constexpr uint16_t kCursorType = 1, kBitmapType = 2, kIconType = 3, kMenuType = 4, kDialogType = 5,
                   kDataType = 10, kVersionType = 16, kHtmlType = 23, kToolBarType = 241;
constexpr uint16_t kGroups = 11;  // what this adds to the type of icons and cursors makes the lists of them

void ReadStrings(Script& script, Output& output) {
  script.Expect("BEGIN");
  while (!script.Accept("END")) {
    uint16_t number = script.Number16();
    if (!output.AddString(number, script.Text()))
      script.Reject("string " + std::to_string(number) + " is there twice");
  }
}

std::vector<uint8_t> ReadFile(Script& script) {
  if (!script.NextIs(Token::Text)) script.Fail("expected a file name in quotes");
  std::string name = platform::Utf8(script.Text());
  std::ifstream in(script.FileBeside(name), std::ios::binary);
  if (!in) script.Reject("cannot read the file " + name);
  return {std::istreambuf_iterator<char>(in), {}};
}

// The pictures are numbered from the icon's own number on: other scripts of the module have other icons, and
// each would begin at 1.
std::vector<uint8_t> ReadIcon(Script& script, Output& output, uint16_t type, uint16_t name) {
  auto add = [&](const std::vector<uint8_t>& picture) {
    uint16_t number = name;
    while (!output.Add({type, {}}, number, picture)) ++number;
    return number;
  };
  std::vector<uint8_t> group = ReadIconFile(ReadFile(script), type == kCursorType, add);
  if (group.empty()) script.Reject("the file holds no pictures of that kind, or compressed ones");
  return group;
}

void ReadResource(Script& script, Output& output) {
  uint16_t name = script.Number16();
  ResourceType type;
  std::vector<uint8_t> data;
  if (script.NextIs(Token::Text)) {
    type.text = script.Text();
    data = ReadFile(script);
  } else if (script.Accept("DIALOG")) {
    type.number = kDialogType;
    data = ReadDialog(script, false);
  } else if (script.Accept("DIALOGEX")) {
    type.number = kDialogType;
    data = ReadDialog(script, true);
  } else if (script.Accept("MENU")) {
    type.number = kMenuType;
    data = ReadMenu(script);
  } else if (script.Accept("TOOLBAR")) {
    type.number = kToolBarType;
    data = ReadToolBar(script);
  } else if (script.Accept("VERSIONINFO")) {
    type.number = kVersionType;
    data = ReadVersion(script);
  } else if (script.Accept("ICON")) {
    type.number = kIconType + kGroups;
    data = ReadIcon(script, output, kIconType, name);
  } else if (script.Accept("CURSOR")) {
    type.number = kCursorType + kGroups;
    data = ReadIcon(script, output, kCursorType, name);
  } else if (script.Accept("BITMAP")) {
    type.number = kBitmapType;
    data = ReadBitmapFile(ReadFile(script));
    if (data.empty()) script.Reject("the file is no bitmap");
  } else if (script.Accept("RCDATA")) {
    type.number = kDataType;
    data = ReadFile(script);
  } else if (script.Accept("HTML")) {
    type.number = kHtmlType;
    data = ReadFile(script);
  } else {
    script.Fail(
        "expected DIALOG, DIALOGEX, MENU, TOOLBAR, VERSIONINFO, ICON, CURSOR, BITMAP, RCDATA, HTML or a type "
        "in quotes");
  }
  if (!output.Add(type, name, std::move(data)))
    script.Reject("resource " + std::to_string(name) + " is there twice");
}

void Compile(const char* scriptFile, const char* outputFile, const char* dependencyFile) {
  Script script(scriptFile);
  Output output;
  while (!script.AtEnd()) {
    if (script.Accept("#")) {
      script.Expect("include");
      script.ReadNames(platform::Utf8(script.Text()));
    } else if (script.Accept("STRINGTABLE")) {
      ReadStrings(script, output);
    } else {
      ReadResource(script, output);
    }
  }

  std::vector<uint8_t> records = output.Records();
  std::ofstream out(outputFile, std::ios::binary);
  out.write(reinterpret_cast<const char*>(records.data()), static_cast<std::streamsize>(records.size()));
  std::ofstream dependencies(dependencyFile);
  dependencies << outputFile << ":";
  for (auto& file : script.Files()) dependencies << " " << file.string();
  dependencies << "\n";
  if (!out.flush() || !dependencies.flush())
    throw std::runtime_error(std::string(outputFile) + ": cannot be written");
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) {
    std::fprintf(stderr, "usage: resource_compiler SCRIPT OUTPUT DEPENDENCIES\n");
    return 2;
  }
  try {
    Compile(argv[1], argv[2], argv[3]);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
