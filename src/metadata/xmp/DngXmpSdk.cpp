/*
 * Reads, changes and writes an XMP packet through Exempi. Parse checks the text before the toolkit
 * sees it; the getters test a property's form before they touch the result, and the setters first
 * go through PrepareToSet, which supplies an empty packet if needed and clears away a value of
 * another form. The objects share one toolkit, of which each takes a reference in Start, so
 * InitializeSDK has to come before Parse or a first setter.
 */
#include "metadata/xmp/DngXmpSdk.h"

#include <exempi/xmp.h>

#include <algorithm>
#include <mutex>
#include <optional>
#include <string>

namespace {

// The toolkit counts its starts and stops, but not for several threads.
std::mutex g_startLock;

// Pairs each successful xmp_init with one xmp_terminate. When the start fails the constructor
// throws, so the destructor doesn't run and no stop is counted.
struct CToolkit {
  CToolkit() {
    std::lock_guard lock(g_startLock);
    if (!xmp_init()) throw dng_exception("The XMP toolkit doesn't start.");
  }
  ~CToolkit() {
    std::lock_guard lock(g_startLock);
    xmp_terminate();
  }
};

// Guards the pointer g_toolkit, not the work on packets.
std::mutex g_lock;
std::shared_ptr<CToolkit> g_toolkit;

struct FreeString {
  void operator()(_XmpString* text) const { xmp_string_free(text); }
};

// Owns a toolkit string and passes as the bare pointer where the toolkit wants to write a text.
// What Get returns belongs to this object, so it has to be copied before the object goes.
class CXmpString {
 public:
  operator XmpStringPtr() const { return m_pText.get(); }
  const char* Get() const { return xmp_string_cstr(m_pText.get()); }

 private:
  std::unique_ptr<_XmpString, FreeString> m_pText{xmp_string_new()};
};

// The bits of the property's form, or nothing when it is missing. Asking for a form that it hasn't got makes
// the toolkit complain on the error stream. The text may be null.
std::optional<uint32_t> FindProperty(XmpPtr packet, const XmpProperty& property, XmpStringPtr text) {
  uint32_t form = 0;
  // A null packet counts as a missing property, which is why the getters pass m_pPacket on without
  // a test.
  if (!packet || !xmp_get_property(packet, property.nameSpace, property.name, text, &form)) return {};
  return form;
}

// The toolkit takes a path in place of a name. The field's own namespace isn't used, so its name
// has to bring the prefix along.
std::string FieldPath(const XmpProperty& structure, const XmpProperty& field) {
  return std::string(structure.name) + '/' + field.name;
}

// The toolkit works through nested elements by recursion, and compares each name with all others in its
// place. No real packet comes near these limits; a made one would end the program, or keep it busy for hours.
bool IsReasonable(std::string_view packet) {
  constexpr int kMaxDepth = 200, kMaxNames = 20'000;
  int depth = 0, names = 0;
  size_t at = 0;
  // Goes one character past the start of the end mark; what is left of the mark holds no '<' and
  // doesn't disturb the search. Without an end mark, npos is cut to size() - 1 and the scan ends
  // at size().
  auto skip = [&](std::string_view end) { at = std::min(packet.find(end, at), packet.size() - 1) + 1; };
  while ((at = packet.find('<', at)) != packet.npos) {
    std::string_view tag = packet.substr(at);
    if (tag.starts_with("<!--")) {
      // Steps over the opening first, or its two dashes could count as part of the closing mark.
      at += 4;
      skip("-->");
    } else if (tag.starts_with("<![CDATA[")) {
      skip("]]>");
    } else if (tag.starts_with("<?")) {
      skip("?>");
    } else {
      size_t end = 1;
      char quote = 0;
      // A '>' within quotes doesn't end the tag.
      for (; end < tag.size() && (quote || tag[end] != '>'); ++end) {
        if (quote) {
          if (tag[end] == quote) quote = 0;
        } else if (tag[end] == '"' || tag[end] == '\'') {
          quote = tag[end];
          // An opening quote stands for one attribute, so a tag with two attributes counts three
          // names.
          ++names;
        }
      }
      if (tag.starts_with("</")) {
        // A stray closing tag mustn't take the depth below zero, where it would make up for real
        // nesting later on.
        depth = std::max(depth - 1, 0);
      } else {
        // A tag that closes itself has a slash before its '>' and adds no depth.
        depth += tag[end - 1] != '/';
        names += !tag.starts_with("<rdf:li>");  // items of an array have none
      }
      at += end;
    }
    if (depth > kMaxDepth || names > kMaxNames) return false;
  }
  return true;
}

}  // namespace

void dng_xmp_sdk::Free::operator()(_Xmp* packet) const { xmp_free(packet); }

// The new toolkit has all its namespaces before g_toolkit points to it, so a Start in another
// thread can't take one that lacks them.
void dng_xmp_sdk::InitializeSDK(const dng_xmp_namespace* namespaces) {
  auto toolkit = std::make_shared<CToolkit>();
  for (; namespaces->uri; ++namespaces)
    xmp_register_namespace(namespaces->uri, namespaces->prefix, CXmpString());
  // Declared after the local pointer, the lock is released before it. The former toolkit, which
  // the swap leaves in that pointer, thus stops outside g_lock.
  std::lock_guard lock(g_lock);
  g_toolkit.swap(toolkit);
}

void dng_xmp_sdk::TerminateSDK() {
  // Stands before the lock for the same reason. Objects that still hold a reference put off the
  // stop until they let go.
  std::shared_ptr<CToolkit> last;
  std::lock_guard lock(g_lock);
  g_toolkit.swap(last);
}

void dng_xmp_sdk::Start() {
  // The packet has to go first: replacing m_toolkit may stop the toolkit it was made with, and
  // xmp_free needs that running.
  m_pPacket.reset();
  m_unread.clear();
  std::lock_guard lock(g_lock);
  m_toolkit = g_toolkit;
  if (!m_toolkit) throw dng_exception("The XMP toolkit isn't started.");
}

void dng_xmp_sdk::Parse(std::string_view packet) {
  Start();
  packet = packet.substr(0, packet.find('\0'));  // UTF-16 would get past the check
  if (!IsReasonable(packet)) {
    // Start has left no packet, so Serialize gives back this text.
    m_unread = packet;
    throw dng_exception("The XMP packet is too complex.");
  }
  m_pPacket.reset(xmp_new(packet.data(), packet.size()));
  if (!m_pPacket) {
    // Who writes a shorter packet over a longer one may leave the rest of that behind it.
    constexpr std::string_view kEnd = "</x:xmpmeta>";
    size_t end = packet.find(kEnd);
    if (end != packet.npos) m_pPacket.reset(xmp_new(packet.data(), end + kEnd.size()));
  }
  if (!m_pPacket) throw dng_exception("The XMP packet can't be read.");
}

bool dng_xmp_sdk::Exists(const XmpProperty& property) const {
  return m_pPacket && xmp_has_property(m_pPacket.get(), property.nameSpace, property.name);
}

void dng_xmp_sdk::Remove(const XmpProperty& property) {
  if (m_pPacket) xmp_delete_property(m_pPacket.get(), property.nameSpace, property.name);
}

bool dng_xmp_sdk::GetString(const XmpProperty& property, dng_string& text) const {
  CXmpString value;
  if (!FindProperty(m_pPacket.get(), property, value)) return false;
  text.Set(value.Get());
  return true;
}

bool dng_xmp_sdk::GetStringList(const XmpProperty& property, dng_string_list& list) const {
  CXmpString value;
  if (!XMP_IS_PROP_ARRAY(FindProperty(m_pPacket.get(), property, value).value_or(0))) return false;
  // Cleared only after the form is known to fit, so a failure leaves the caller's list as it was.
  list = {};
  // The toolkit counts items from 1, and the first number without an item ends the loop.
  for (int i = 1; xmp_get_array_item(m_pPacket.get(), property.nameSpace, property.name, i, value, nullptr);
       ++i) {
    dng_string item;
    item.Set(value.Get());
    list.Append(item);
  }
  return true;
}

bool dng_xmp_sdk::GetAltLangDefault(const XmpProperty& property, dng_string& text) const {
  CXmpString value;
  if (!XMP_IS_ARRAY_ALTTEXT(FindProperty(m_pPacket.get(), property, value).value_or(0))) return false;
  if (!xmp_get_localized_text(m_pPacket.get(), property.nameSpace, property.name, "", "x-default", nullptr,
                              value, nullptr))
    return false;
  text.Set(value.Get());
  return true;
}

bool dng_xmp_sdk::GetStructField(const XmpProperty& structure, const XmpProperty& field,
                                 dng_string& text) const {
  if (!XMP_IS_PROP_STRUCT(FindProperty(m_pPacket.get(), structure, nullptr).value_or(0))) return false;
  // The path is a temporary that lives until the end of this statement, long enough for the call.
  return GetString({structure.nameSpace, FieldPath(structure, field).c_str()}, text);
}

// The toolkit refuses to write over another form, and the new value would be lost.
void dng_xmp_sdk::PrepareToSet(const XmpProperty& property, uint32_t form) {
  if (!m_pPacket) {
    // Start also drops m_unread, so setting something after a refused packet begins with an empty
    // one.
    Start();
    m_pPacket.reset(xmp_new_empty());
  }
  auto found = FindProperty(m_pPacket.get(), property, nullptr);
  // Form 0 asks for a simple value; otherwise the wanted bit has to be there. A plain ordered
  // array lacks the bit for alternative texts, so SetAltLangDefault has it removed.
  if (found && (form ? !(*found & form) : !XMP_IS_PROP_SIMPLE(*found))) Remove(property);
}

void dng_xmp_sdk::SetString(const XmpProperty& property, const dng_string& text) {
  PrepareToSet(property, 0);
  xmp_set_property(m_pPacket.get(), property.nameSpace, property.name, text.Get(), 0);
}

void dng_xmp_sdk::SetStringList(const XmpProperty& property, const dng_string_list& list, bool isBag) {
  PrepareToSet(property, 0);
  // PrepareToSet keeps a simple value, and this takes that away too. Arrays are already gone by
  // then, so the items below never join old ones. An empty list leaves no property at all.
  Remove(property);
  const uint32_t form = XMP_PROP_VALUE_IS_ARRAY | (isBag ? 0 : XMP_PROP_ARRAY_IS_ORDERED);
  for (int i = 0; i < list.Count(); ++i)
    xmp_append_array_item(m_pPacket.get(), property.nameSpace, property.name, form, list[i].Get(), 0);
}

void dng_xmp_sdk::SetAltLangDefault(const XmpProperty& property, const dng_string& text) {
  PrepareToSet(property, XMP_PROP_ARRAY_IS_ALTTEXT);
  xmp_set_localized_text(m_pPacket.get(), property.nameSpace, property.name, "", "x-default", text.Get(), 0);
}

void dng_xmp_sdk::SetStructField(const XmpProperty& structure, const XmpProperty& field,
                                 const dng_string& text) {
  PrepareToSet(structure, XMP_PROP_VALUE_IS_STRUCT);
  // SetString prepares the field in turn, so a field of another form is replaced as well.
  SetString({structure.nameSpace, FieldPath(structure, field).c_str()}, text);
}

void dng_xmp_sdk::DeleteStructField(const XmpProperty& structure, const XmpProperty& field) {
  dng_string text;
  // The text isn't needed; reading it makes sure that the parent is a structure and has the field.
  if (GetStructField(structure, field, text))
    Remove({structure.nameSpace, FieldPath(structure, field).c_str()});
}

std::string dng_xmp_sdk::Serialize() const {
  if (!m_pPacket) return m_unread;
  CXmpString text;
  // A failure gives an empty text too, which callers can't tell from having no metadata.
  if (!xmp_serialize(m_pPacket.get(), text, XMP_SERIAL_OMITPACKETWRAPPER, 0)) return {};
  return text.Get();
}
