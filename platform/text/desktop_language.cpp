/*
 * Reads the desktop's language from environment variables, and derives a Windows code page from a
 * language by its script or, failing that, by the language itself.
 */
#include "platform/text/desktop_language.h"

#include <unicode/locid.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>

std::string desktopLanguage(const char* category) {
    // The first variable that is set and not empty decides. If it says C, the later ones are not
    // tried.
    for (const char* variable : {"LC_ALL", category, "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value) continue;
        std::string name = value;
        // Has to be found before the name is cut at "." or "@" below.
        const std::size_t at = name.find('@');  // "sr_RS@latin" has another alphabet than "sr_RS"
        const std::string script = at != name.npos && name.substr(at) == "@latin" ? "_Latn" : "";
        name = name.substr(0, name.find_first_of(".@"));
        if (name == "C" || name == "POSIX") return {};
        // The script goes before the region: "sr_RS@latin" gives "sr_Latn_RS". Without a region it
        // goes to the end, as in "sr_Latn".
        return script.empty() ? name : name.insert(std::min(name.find('_'), name.size()), script);
    }
    return {};
}

std::string codePageOf(const std::string& language) {
    UErrorCode failed = U_ZERO_ERROR;
    icu::Locale locale = icu::Locale::createCanonical(language.c_str());
    // Adds the usual script if the name has none, such as Cyrl for "ru_RU", so that the table can
    // be searched by script.
    locale.addLikelySubtags(failed);
    if (language.empty() || U_FAILURE(failed)) return "windows-1252";
    // Most scripts have one code page. For the Latin script it depends on the language.
    static constexpr struct {
        std::string_view scriptOrLanguage, codePage;
    } codePages[] = {
        {"Cyrl", "windows-1251"}, {"Grek", "windows-1253"}, {"Hebr", "windows-1255"}, {"Arab", "windows-1256"},
        {"Thai", "windows-874"},  {"Jpan", "windows-932"},  {"Hans", "windows-936"},  {"Kore", "windows-949"},
        {"Hant", "windows-950"},  {"bs", "windows-1250"},   {"cs", "windows-1250"},   {"hr", "windows-1250"},
        {"hu", "windows-1250"},   {"pl", "windows-1250"},   {"ro", "windows-1250"},   {"sk", "windows-1250"},
        {"sl", "windows-1250"},   {"sq", "windows-1250"},   {"sr", "windows-1250"},   {"az", "windows-1254"},
        {"tr", "windows-1254"},   {"uz", "windows-1254"},   {"et", "windows-1257"},   {"lt", "windows-1257"},
        {"lv", "windows-1257"},   {"vi", "windows-1258"},
    };
    // The first match wins, so scripts must stay before languages: "sr_RS" is found as Cyrl, while
    // "sr_Latn_RS" gets as far as "sr".
    for (const auto& [name, codePage] : codePages)
        if (name == locale.getScript() || name == locale.getLanguage()) return std::string(codePage);
    return "windows-1252";
}
