// NUMBER MENU
// BEGIN
//   MENUITEM "text", id                      then GRAYED or CHECKED (optional)
//   MENUITEM SEPARATOR
//   POPUP "text" BEGIN ... END               GRAYED may stand behind the text
// END
//
// NUMBER TOOLBAR width, height               of one picture
// BEGIN
//   BUTTON id                                its picture is the next one in the BITMAP of that number
//   SEPARATOR
// END
#include "Output.h"
#include "Script.h"
#include "Statements.h"

namespace {

constexpr uint16_t kGrayed = 0x1, kChecked = 0x8, kPopup = 0x10, kLast = 0x80;

uint16_t ReadState(Script& script) {
  uint16_t state = 0;
  while (true) {
    script.Accept(",");
    if (script.Accept("GRAYED"))
      state |= kGrayed;
    else if (script.Accept("CHECKED"))
      state |= kChecked;
    else
      return state;
  }
}

void ReadItems(Script& script, ByteWriter& out) {
  script.Expect("BEGIN");
  size_t last = 0;
  uint16_t flags = 0;
  while (!script.Accept("END")) {
    last = out.Size();
    if (script.Accept("POPUP")) {
      std::u16string text = script.Text();
      flags = static_cast<uint16_t>(kPopup | ReadState(script));
      out.U16(flags);
      out.Text(text);
      ReadItems(script, out);
      continue;
    }
    script.Expect("MENUITEM");
    std::u16string text;
    uint16_t id = 0;
    flags = 0;
    if (!script.Accept("SEPARATOR")) {
      text = script.Text();
      script.Expect(",");
      id = script.Number16();
      flags = ReadState(script);
    }
    out.U16(flags);
    out.U16(id);
    out.Text(text);
  }
  if (!last) script.Reject("a menu needs an item");
  out.SetU16(last, flags | kLast);
}

}  // namespace

std::vector<uint8_t> ReadMenu(Script& script) {
  ByteWriter out;
  out.U16(0);  // version
  out.U16(0);  // the items follow at once
  ReadItems(script, out);
  return out.Content();
}

std::vector<uint8_t> ReadToolBar(Script& script) {
  ByteWriter out;
  out.U16(1);  // version
  out.U16(script.Number16());
  out.U16(script.NextNumber16());
  size_t countAt = out.Size();
  out.U16(0);
  script.Expect("BEGIN");
  uint16_t count = 0;
  for (; !script.Accept("END"); ++count) {
    if (script.Accept("SEPARATOR")) {
      out.U16(0);
      continue;
    }
    script.Expect("BUTTON");
    out.U16(script.Number16());
  }
  out.SetU16(countAt, count);
  return out.Content();
}
