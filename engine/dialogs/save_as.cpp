// The dialog that asks the user for the file, format and encoding in which a report is saved.
#include "engine/export/save_as.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "orvex/save.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace {

constexpr struct {
    const char16_t* name;
    int code;
} encodings[] = {{u"ANSI/DBCS", VX_ENCODING_CODE_PAGE},
                 {u"Unicode LE", VX_ENCODING_UTF16_LITTLE_ENDIAN},
                 {u"Unicode BE", VX_ENCODING_UTF16_BIG_ENDIAN},
                 {u"UTF8", VX_ENCODING_UTF8}};
constexpr int placeOf(int encoding) {
    return static_cast<int>(std::ranges::find(encodings, encoding, [](const auto& each) { return each.code; }) -
                            std::begin(encodings));
}
constexpr int ansi = placeOf(VX_ENCODING_CODE_PAGE), unicode = placeOf(VX_ENCODING_UTF16_LITTLE_ENDIAN),
              utf8 = placeOf(VX_ENCODING_UTF8);

// Returns the usual encoding of a format, or `otherwise` if it has none. Most applications expect SQL files in UTF-8,
// and DIF files in the ANSI code page.
int usualEncoding(const SaveFormat& format, int otherwise) {
    return format.number == VX_SAVE_SQL ? utf8 : format.number == VX_SAVE_DIF ? ansi : otherwise;
}

// The file types that the user can choose. A format that can have headers is listed twice, without and with them.
struct Choice {
    const SaveFormat* format;
    bool hasHeaders;
};
struct Offer {
    std::vector<FileType> types;
    std::vector<Choice> choices;

    // Returns the choice for a format number, which is negative if headers are wanted. If a format always or never has
    // headers, the sign does not matter. A format that the user cannot choose is replaced by text with headers.
    int choiceOf(int wanted) const {
        const auto isWanted = [&](const Choice& choice) {
            const bool fits = choice.hasHeaders == (wanted < 0) || !choice.format->traits.headers;
            return choice.format->number == std::abs(wanted) && fits;
        };
        const auto found = std::ranges::find_if(choices, isWanted);
        return found != choices.end() ? static_cast<int>(found - choices.begin()) : choiceOf(-VX_SAVE_TEXT);
    }
    // Returns the choice for a file extension. If several formats have this extension, returns the first one that has
    // the trait `isUsual`, or the last one if none has it. If the format is offered with and without headers, returns
    // the choice with headers.
    std::optional<int> typeOf(std::u16string_view ending) const {
        const SaveFormat* found = nullptr;
        for (const Choice& choice : choices) {
            const std::u16string patterns = u';' + std::u16string(choice.format->patterns) + u';';
            const bool suits = patterns.find(u";*" + std::u16string(lowerCase(Text(ending))) + u';') != patterns.npos;
            if (suits && !(found && found->traits.isUsual)) found = choice.format;
        }
        return found ? std::optional(choiceOf(-found->number)) : std::nullopt;
    }
    void add(const SaveFormat& format, bool hasHeaders) {
        const std::u16string_view headers = hasHeaders ? u" with headers" : u"";
        types.push_back({Text(std::u16string(format.name).append(headers)), Text(format.patterns)});
        choices.push_back({&format, hasHeaders});
    }
};
Offer offerOf(bool onlyUsual) {
    Offer offer;
    for (const SaveFormat& format : saveFormats()) {
        if (format.name.empty() || (onlyUsual && !format.traits.isUsual)) continue;
        offer.add(format, false);
        if (format.traits.headers) offer.add(format, true);
    }
    return offer;
}

}  // namespace

std::optional<SaveRequest> runSaveDialog(VX_INSTANCE& instance, const SaveRequest& request) {
    constexpr int asksForAny = 0;
    const bool asksForUsual = request.format == SaveRequest::usualFormats;
    const bool isOpen = request.format == asksForAny || asksForUsual;
    if (!canAsk(instance)) return {};
    const Offer offer = offerOf(asksForUsual);
    const auto found = std::ranges::find_if(encodings, [&](const auto& each) { return each.code == request.encoding; });
    const int encoding = found == std::end(encodings) ? unicode : static_cast<int>(found - std::begin(encodings));
    // Returns the encoding that is selected when the user changes to a format. It can be the one that the program has
    // passed, but only if the program has requested this format, or none.
    const auto usualChoice = [&](int now) {
        const SaveFormat& format = *offer.choices[now].format;
        return usualEncoding(format, isOpen || format.number == std::abs(request.format) ? encoding : unicode);
    };
    FileRequest file = {.title = Text(u"Save As"),
                        .fileName = request.fileName,
                        .types = offer.types,
                        .type = offer.choiceOf(request.format),
                        .choiceName = Text(u"&Encoding:"),
                        .choice = encoding,
                        .hasChoice = [&](int now) { return offer.choices[now].format->traits.encoding; },
                        .usualChoice = usualChoice};
    if (isOpen) file.typeOf = [&](std::u16string_view ending) { return offer.typeOf(ending); };
    for (const auto& each : encodings) file.choices.emplace_back(each.name);

    const std::optional<ChosenFile> chosen = askFile(instance, file, &instance.help.saveAs);
    if (!chosen) return {};
    const auto& [format, hasHeaders] = offer.choices[chosen->type];
    return SaveRequest{.fileName = chosen->path,
                       .format = hasHeaders ? -format->number : format->number,
                       .encoding = chosen->choice < 0 ? request.encoding : encodings[chosen->choice].code};
}
