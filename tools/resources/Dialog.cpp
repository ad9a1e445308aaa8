// NUMBER DIALOG x, y, width, height       DIALOGEX gives the extended form
// STYLE n   EXSTYLE n   MENU n   CLASS "name"   CAPTION "text"
// FONT size, "face"                       DIALOGEX also: , weight, italic, charset
// BEGIN
//   CONTROL "text" or number, id, "class", style, x, y, width, height, exstyle (optional)
//     BEGIN n, n ... END                  words for the control when it is made (optional)
//   #include "file"                       controls that several dialogs share
// END
#include <map>
#include <string>

#include "Output.h"
#include "Script.h"
#include "Statements.h"
#include "platform/text/Unicode.h"

namespace {

constexpr uint32_t DS_SETFONT = 0x40;

// These have numbers in templates instead of their names.
const std::map<std::u16string, uint16_t> kClasses = {{u"Button", 0x80},    {u"Edit", 0x81},
                                                     {u"Static", 0x82},    {u"ListBox", 0x83},
                                                     {u"ScrollBar", 0x84}, {u"ComboBox", 0x85}};

struct Box {
  uint16_t x, y, width, height;
};

Box ReadBox(Script& script) {
  Box box;
  box.x = script.Number16();
  box.y = script.NextNumber16();
  box.width = script.NextNumber16();
  box.height = script.NextNumber16();
  return box;
}

void WriteBox(ByteWriter& out, const Box& box) {
  for (uint16_t value : {box.x, box.y, box.width, box.height}) out.U16(value);
}

void ReadFont(Script& script, ByteWriter& font, bool extended) {
  font.U16(script.Number16());
  script.Expect(",");
  std::u16string face = script.Text();
  if (extended) {
    uint16_t weight = 0, italic = 0, charset = 1;
    if (script.Accept(",")) {
      weight = script.Number16();
      italic = script.NextNumber16();
      charset = script.NextNumber16();
    }
    font.U16(weight);
    font.U16(static_cast<uint16_t>((italic & 0xFF) | charset << 8));
  }
  font.Text(face);
}

void ReadControl(Script& script, ByteWriter& out, bool extended) {
  ByteWriter title;
  script.NextIs(Token::Text) ? title.Text(script.Text()) : title.Ordinal(script.Number16());
  uint32_t id = script.NextNumber();
  script.Expect(",");
  std::u16string name = script.Text();
  uint32_t style = script.NextNumber();
  script.Expect(",");
  Box box = ReadBox(script);
  uint32_t exStyle = script.Accept(",") ? script.Number() : 0;

  ByteWriter data;
  if (script.Accept("BEGIN")) {
    do data.U16(script.Number16());
    while (script.Accept(","));
    script.Expect("END");
  }

  out.Align();
  if (extended) out.U32(0);  // help number
  out.U32(extended ? exStyle : style);
  out.U32(extended ? style : exStyle);
  WriteBox(out, box);
  extended ? out.U32(id) : out.U16(static_cast<uint16_t>(id));
  auto known = kClasses.find(name);
  known != kClasses.end() ? out.Ordinal(known->second) : out.Text(name);
  out.Bytes(title.Content());
  // The classic form counts the count's own two bytes, too.
  size_t count = data.Size() && !extended ? data.Size() + 2 : data.Size();
  out.U16(static_cast<uint16_t>(count));
  out.Bytes(data.Content());
}

}  // namespace

std::vector<uint8_t> ReadDialog(Script& script, bool extended) {
  Box box = ReadBox(script);
  uint32_t style = 0, exStyle = 0;
  ByteWriter menu, windowClass, font;
  std::u16string caption;
  while (!script.Accept("BEGIN"))
    if (script.Accept("STYLE"))
      style = script.Number();
    else if (script.Accept("EXSTYLE"))
      exStyle = script.Number();
    else if (script.Accept("MENU"))
      menu.Ordinal(script.Number16());
    else if (script.Accept("CLASS"))
      windowClass.Text(script.Text());
    else if (script.Accept("CAPTION"))
      caption = script.Text();
    else if (script.Accept("FONT"))
      ReadFont(script, font, extended);
    else
      script.Fail("expected STYLE, EXSTYLE, MENU, CLASS, CAPTION, FONT or BEGIN");
  if (font.Size()) style |= DS_SETFONT;
  if (style & DS_SETFONT && !font.Size()) script.Reject("the style asks for a FONT");

  ByteWriter out;
  if (extended) {
    out.U16(1);
    out.U16(0xFFFF);
    out.U32(0);  // help number
  }
  out.U32(extended ? exStyle : style);
  out.U32(extended ? style : exStyle);
  size_t countAt = out.Size();
  out.U16(0);
  WriteBox(out, box);
  for (const ByteWriter* field : {&menu, &windowClass})
    field->Size() ? out.Bytes(field->Content()) : out.U16(0);
  out.Text(caption);
  out.Bytes(font.Content());

  uint16_t count = 0;
  while (!script.Accept("END")) {
    if (script.Accept("#")) {
      script.Expect("include");
      script.Insert(platform::Utf8(script.Text()));
      continue;
    }
    script.Expect("CONTROL");
    ReadControl(script, out, extended);
    ++count;
  }
  out.SetU16(countAt, count);
  return out.Content();
}
