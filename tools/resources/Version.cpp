// NUMBER VERSIONINFO
// FILEVERSION n, n, n, n   PRODUCTVERSION n, n, n, n
// BEGIN
//   BLOCK "StringFileInfo" BEGIN BLOCK "080404B0" BEGIN VALUE "CompanyName", "text" ... END END
//   BLOCK "VarFileInfo" BEGIN VALUE "Translation", 0x804, 1200 END
// END
#include "Output.h"
#include "Script.h"
#include "Statements.h"

namespace {

// Length, length of the value, whether that is text, key; then value and inner blocks, each at a multiple
// of 4.
size_t BeginBlock(ByteWriter& out, const std::u16string& key) {
  out.Align();
  size_t start = out.Size();
  out.U16(0);
  out.U16(0);
  out.U16(1);
  out.Text(key);
  return start;
}

void EndBlock(ByteWriter& out, size_t start) { out.SetU16(start, static_cast<uint16_t>(out.Size() - start)); }

void ReadValue(Script& script, ByteWriter& out) {
  size_t start = BeginBlock(out, script.Text());
  script.Expect(",");
  out.Align();
  size_t valueAt = out.Size();
  if (script.NextIs(Token::Text)) {
    out.Text(script.Text());
    out.SetU16(start + 2, static_cast<uint16_t>((out.Size() - valueAt) / 2));
  } else {
    do out.U16(script.Number16());
    while (script.Accept(","));
    out.SetU16(start + 2, static_cast<uint16_t>(out.Size() - valueAt));
    out.SetU16(start + 4, 0);
  }
  EndBlock(out, start);
}

void ReadBlocks(Script& script, ByteWriter& out) {
  script.Expect("BEGIN");
  while (!script.Accept("END")) {
    if (script.Accept("VALUE")) {
      ReadValue(script, out);
    } else {
      script.Expect("BLOCK");
      size_t start = BeginBlock(out, script.Text());
      ReadBlocks(script, out);
      EndBlock(out, start);
    }
  }
}

void ReadNumbers(Script& script, uint32_t (&version)[2]) {
  for (int i = 0; i < 4; ++i) {
    if (i > 0) script.Expect(",");
    version[i / 2] = version[i / 2] << 16 | script.Number16();
  }
}

}  // namespace

std::vector<uint8_t> ReadVersion(Script& script) {
  uint32_t file[2] = {}, product[2] = {};
  while (true)
    if (script.Accept("FILEVERSION"))
      ReadNumbers(script, file);
    else if (script.Accept("PRODUCTVERSION"))
      ReadNumbers(script, product);
    else
      break;

  constexpr uint32_t kSignature = 0xFEEF04BD, kRecordVersion = 0x10000, kFlagMask = 0x3F, kSystem = 0x40004,
                     kLibrary = 2;
  ByteWriter out;
  size_t start = BeginBlock(out, u"VS_VERSION_INFO");
  out.Align();
  size_t valueAt = out.Size();
  for (uint32_t value : {kSignature, kRecordVersion, file[0], file[1], product[0], product[1], kFlagMask, 0u,
                         kSystem, kLibrary, 0u, 0u, 0u})
    out.U32(value);
  out.SetU16(start + 2, static_cast<uint16_t>(out.Size() - valueAt));
  out.SetU16(start + 4, 0);
  ReadBlocks(script, out);
  EndBlock(out, start);
  return out.Content();
}
