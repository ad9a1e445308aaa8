// Settings documents: parsed and written, from memory to memory, as UTF-16 on both sides.
#include <libxml/parser.h>
#include <libxml/tree.h>
#include <malloc.h>

#include <pugixml.hpp>

#include "bench/Compare.h"
#include "foundation/xml/XmlParser.h"
#include "platform/text/Format.h"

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

std::u16string RunOurs(const std::u16string& text) {
  qel::CXMLParser document;
  document.Parse(text);
  std::u16string written;
  document.Serialize(written);
  return written;
}

std::u16string RunPugixml(const std::u16string& text) {
  struct Writer : pugi::xml_writer {
    void write(const void* data, size_t size) override {
      text.append(static_cast<const char16_t*>(data), size / 2);
    }
    std::u16string text;
  } writer;
  pugi::xml_document document;
  document.load_buffer(text.data(), 2 * text.size(), pugi::parse_default, pugi::encoding_utf16_le);
  document.save(writer, "", pugi::format_raw, pugi::encoding_utf16_le);
  return std::move(writer.text);
}

std::u16string RunLibxml2(const std::u16string& text) {
  xmlDoc* document = xmlReadMemory(reinterpret_cast<const char*>(text.data()),
                                   static_cast<int>(2 * text.size()), nullptr, "UTF-16LE", XML_PARSE_HUGE);
  xmlChar* written;
  int length;
  xmlDocDumpMemoryEnc(document, &written, &length, "UTF-16LE");
  std::u16string result(reinterpret_cast<const char16_t*>(written), static_cast<size_t>(length) / 2);
  xmlFree(written);
  xmlFreeDoc(document);
  return result;
}

// Declarations and the breaks around the document are each writer's own.
std::u16string FindDocument(const std::u16string& text) {
  const size_t start = text.find(u"<Layers>"), end = text.find(u"</Layers>");
  return start < end && end != text.npos ? text.substr(start, end - start) : text;
}

}  // namespace

int main() {
  // Freed memory stays here. Else the time goes into fresh pages, and chance decides who has to take them.
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT32_MAX);

  const std::u16string text = SettingsDocument(10 << 20), ours = FindDocument(RunOurs(text));
  const struct {
    const char* name;
    std::u16string (*run)(const std::u16string& text);
  } peers[] = {{"libxml2", RunLibxml2}, {"pugixml", RunPugixml}};
  for (auto& peer : peers)
    bench::Compare({.name = "parse and write settings of 10 million characters, UTF-16",
                    .amount = static_cast<double>(text.size()) / 1e6,
                    .unit = "million/s",
                    .ours = [&] { RunOurs(text); },
                    .peer = peer.name,
                    .theirs = [&] { peer.run(text); },
                    .difference = FindDocument(peer.run(text)) == ours ? "same text" : "ANOTHER TEXT"});
}
