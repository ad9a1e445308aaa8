/*
 * Runs the resource compiler as a process of its own on short scripts and compares what it prints
 * with the message expected. Each row of the table goes through Compile, which writes the script
 * to a fresh folder and also checks that exit code, output and result file agree.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "tests/TempFolder.h"

namespace {

// What the compiler says to a script, without the folder; empty when it compiles.
std::string Compile(const std::string& script) {
  tests::TempFolder folder;
  std::ofstream(folder.path + "/a.rc") << script;
  // The cd lets messages name a plain a.rc, and 2>&1 brings the error output into the pipe.
  std::string command = "cd '" + folder.path + "' && " RESOURCE_COMPILER " a.rc a.res a.d 2>&1";
  FILE* run = popen(command.c_str(), "r");
  // Output beyond 1000 bytes is not read, so expected messages must stay shorter.
  char text[1000];
  std::string said(text, fread(text, 1, sizeof(text), run));
  bool compiled = pclose(run) == 0;
  // Success must be silent and leave a.res behind; failure must say something and leave none.
  EXPECT_EQ(compiled, said.empty()) << script;
  EXPECT_EQ(compiled, std::filesystem::exists(folder.path + "/a.res")) << script;
  return said;
}

TEST(ResourceCompiler, SaysWhereAScriptIsWrong) {
  // Script, then expected output; an empty second text means that the script must compile.
  const char* rows[][2] = {
      {"STRINGTABLE BEGIN 1 \"a\" END /* fine */ 2 DIALOG 0, 0, 9, 9 BEGIN END", ""},
      {"STRINGTABLE BEGIN\n 1 \"a\"\n 1 \"b\"\nEND", "a.rc:3: string 1 is there twice\n"},
      {"STRINGTABLE BEGIN\n 70000 \"a\"\nEND", "a.rc:2: the number must fit 16 bits\n"},
      {"STRINGTABLE BEGIN 1 \"a\"", "a.rc:1: expected a number, found \"the end of the file\"\n"},
      {"\nSTRINGTABLE BEGIN 1 \"open\nEND", "a.rc:2: a text without its closing quote\n"},
      {"7 RCDATA \"missing.bin\"", "a.rc:1: cannot read the file missing.bin\n"},
      {"7 PICTURE \"a.rc\"",
       "a.rc:1: expected DIALOG, DIALOGEX, MENU, TOOLBAR, VERSIONINFO, ICON, CURSOR, BITMAP, RCDATA, HTML or "
       "a type in quotes, "
       "found \"PICTURE\"\n"},
      {"7 MENU\nBEGIN POPUP \"a\" BEGIN END END", "a.rc:2: a menu needs an item\n"},
      {"7 ICON \"a.rc\"", "a.rc:1: the file holds no pictures of that kind, or compressed ones\n"},
      {"7 BITMAP \"a.rc\"", "a.rc:1: the file is no bitmap\n"},
      {"IDD_MAIN DIALOG 0, 0, 9, 9", "a.rc:1: expected a number, found \"IDD_MAIN\"\n"},
      {"7 DIALOG 0, 0, 9, 9 BEGIN\n#include \"a.rc\" END", "a.rc:2: expected CONTROL, found \"7\"\n"},
      {"7 DIALOG 0, 0, 9, 9\nSTYLE 0x40\nBEGIN END", "a.rc:3: the style asks for a FONT\n"},
      {"7 DIALOG 0, 0, 9, 9 BEGIN END\n7 DIALOG 0, 0, 9, 9 BEGIN END", "a.rc:2: resource 7 is there twice\n"},
  };
  for (auto& [script, error] : rows) EXPECT_EQ(Compile(script), error);
}

}  // namespace
