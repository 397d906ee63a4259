// Asks a person for the file, format and encoding to save a report in.
#include "engine/export/save_as.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace {

constexpr struct {
    const char16_t* name;
    int code;
} encodings[] = {{u"ANSI/DBCS", 2}, {u"Unicode LE", 8}, {u"Unicode BE", 9}, {u"UTF8", 4}};
constexpr int unicode = 1;

// What can be chosen: a type for each format, and one more if it can have headers
struct Choice {
    const SaveFormat* format;
    bool hasHeaders;
};
struct Offer {
    std::vector<FileType> types;
    std::vector<Choice> choices;

    // Some formats always have headers, or never. What people cannot choose begins as a text with headers.
    int choiceOf(int wanted) const {
        const auto isWanted = [&](const Choice& choice) {
            const bool fits = choice.hasHeaders == (wanted < 0) || !choice.format->traits.headers;
            return choice.format->number == std::abs(wanted) && fits;
        };
        const auto found = std::ranges::find_if(choices, isWanted);
        return found != choices.end() ? static_cast<int>(found - choices.begin()) : choiceOf(-textFormat);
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

std::optional<SaveRequest> vxRunSaveDialog(VX_INSTANCE& instance, const SaveRequest& request) {
    constexpr int asksForUsual = 999;
    if (!canAsk(instance)) return {};
    const Offer offer = offerOf(request.format == asksForUsual);
    const auto encoding =
        std::ranges::find_if(encodings, [&](const auto& each) { return each.code == request.encoding; });
    FileRequest file = {.title = Text(u"Save As"),
                        .fileName = request.fileName,
                        .types = offer.types,
                        .type = offer.choiceOf(request.format),
                        .choiceName = Text(u"&Encoding:"),
                        .choice = encoding == std::end(encodings) ? unicode : int(encoding - std::begin(encodings)),
                        .hasChoice = [&](int now) { return offer.choices[now].format->traits.encoding; }};
    for (const auto& each : encodings) file.choices.emplace_back(each.name);

    const std::optional<ChosenFile> chosen = askFile(instance, file, &instance.help.saveAs);
    if (!chosen) return {};
    const auto& [format, hasHeaders] = offer.choices[chosen->type];
    return SaveRequest{.fileName = chosen->path,
                       .format = hasHeaders ? -format->number : format->number,
                       .encoding = chosen->choice < 0 ? request.encoding : encodings[chosen->choice].code};
}
