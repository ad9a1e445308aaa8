// Settings documents: parsed and written, from memory to memory. The peers get the same text in UTF-8.
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <malloc.h>

#include <pugixml.hpp>

#include "bench/Compare.h"
#include "foundation/xml/XmlParser.h"
#include "platform/text/Format.h"
#include "platform/text/Unicode.h"

namespace {

std::u16string SettingsDocument(size_t length) {
  std::u16string text = u"<?xml version=\"1.0\"?><Layers>";
  auto add = [&text](const char16_t* format, auto... arguments) {
    char16_t piece[200];
    _snwprintf(piece, 200, format, arguments...);
    text += piece;
  };
  for (int layer = 0; text.size() < length; ++layer) {
    add(u"<AdjustmentLayerCurves version=\"1\"><Brightness>%d</Brightness>", layer % 200 - 100);
    add(u"<Name>Sky &amp; sea %d</Name>", layer);
    for (int i = 0; i < 5; ++i) {
      add(u"<RGBNodes Index=\"%d\"><X>%.12f</X><Y>%.12f</Y></RGBNodes>", i, (i + layer % 9) / 13.0,
          (i + layer % 7) / 11.0);
    }
    add(u"<Mix Size=\"8\">");
    for (int i = 0; i < 8; i += 2) add(u"<Value Index=\"%d\">%.12f</Value>", i, (i + layer % 9) / 17.0);
    add(u"</Mix></AdjustmentLayerCurves>");
  }
  return text + u"</Layers>";
}

void RunPugixml(const std::string& text) {
  struct Writer : pugi::xml_writer {
    void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
    std::string text;
  } writer;
  pugi::xml_document document;
  document.load_buffer(text.data(), text.size(), pugi::parse_default, pugi::encoding_utf8);
  document.save(writer, "", pugi::format_raw, pugi::encoding_utf8);
}

void RunLibxml2(const std::string& text) {
  xmlDoc* document =
      xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, XML_PARSE_HUGE);
  xmlChar* written;
  int length;
  xmlDocDumpMemory(document, &written, &length);
  xmlFree(written);
  xmlFreeDoc(document);
}

}  // namespace

int main() {
  // Freed memory stays here. Else the time goes into fresh pages, and chance decides who has to take them.
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT32_MAX);

  std::u16string text = SettingsDocument(10 << 20);
  std::string utf8 = platform::Utf8(text);
  auto ours = [&] {
    qel::CXMLParser document;
    document.Parse(text);
    std::u16string written;
    document.Serialize(written);
  };
  bench::Work work = {.name = "parse and write 10 MB of settings",
                      .amount = static_cast<double>(utf8.size()) / 1e6,
                      .unit = "MB/s",
                      .ours = ours};
  work.peer = "libxml2", work.theirs = [&] { RunLibxml2(utf8); };
  bench::Compare(work);
  work.peer = "pugixml", work.theirs = [&] { RunPugixml(utf8); };
  bench::Compare(work);
}
