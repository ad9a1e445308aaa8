// The language of the user, by its published number.
#include <cstdlib>
#include <string>

#include "platform/Setup.h"
#include "platform/text/Locale.h"

namespace {

// The published numbers of languages, the commonest country of each first.
struct {
  const char* name;
  LANGID id;
} constexpr kLanguages[] = {{"en_US", 0x0409}, {"en_GB", 0x0809}, {"zh_CN", 0x0804}, {"zh_TW", 0x0404},
                            {"de_DE", 0x0407}, {"fr_FR", 0x040C}, {"es_ES", 0x0C0A}, {"it_IT", 0x0410},
                            {"ja_JP", 0x0411}, {"ko_KR", 0x0412}, {"nl_NL", 0x0413}, {"pl_PL", 0x0415},
                            {"pt_BR", 0x0416}, {"pt_PT", 0x0816}, {"ru_RU", 0x0419}, {"sv_SE", 0x041D}};

LANGID LanguageFromEnvironment() {
  std::string name;
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(variable);
    if (name.empty() && value) name = value;
  }
  for (auto& language : kLanguages)
    if (name.substr(0, 5) == language.name) return language.id;
  for (auto& language : kLanguages)
    if (name.size() >= 2 && name.substr(0, 2) == std::string(language.name, 2)) return language.id;
  return kLanguages[0].id;
}

LANGID& Current() {
  static LANGID language = LanguageFromEnvironment();
  return language;
}

}  // namespace

LANGID GetUserDefaultLangID() { return Current(); }

void platform::SetUserLanguage(LANGID language) { Current() = language; }
