// Asks a person for the file, format and encoding to save a report in.
#include "engine/export/save_as.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"

#include <algorithm>
#include <iterator>

namespace {

// In the order of the types in the messages
struct Format {
    int number;
    bool hasHeaders = false, hasEncoding = false;
};
constexpr Format formats[] = {{3, false, true},
                              {3, true, true},
                              {8},
                              {9},
                              {7, false, true},
                              {21},
                              {1},
                              {1, true},
                              {15},
                              {15, true},
                              {20},
                              {20, true},
                              {14, false, true},
                              {19},
                              {12},
                              {10, false, true},
                              {4},
                              {4, true},
                              {2, false, true},
                              {2, true, true},
                              {5},
                              {5, true},
                              {6},
                              {6, true},
                              {13},
                              {17},
                              {18}};
constexpr std::size_t textWithHeaders = 19;
constexpr std::size_t usual[] = {0, 1, 5, 10, 11, 12, 13, 14, 15, 18, 19, 25};  // of the formats above
enum Message { firstTypes = 284, lastTypes = 287, usualTypes = 290 };

constexpr struct {
    const char16_t* name;
    int code;
} encodings[] = {{u"ANSI/DBCS", 2}, {u"Unicode LE", 8}, {u"Unicode BE", 9}, {u"UTF8", 4}};
constexpr int unicode = 1;

// What can be chosen: a type for each format
struct Offer {
    std::vector<FileType> types;
    std::vector<const Format*> formats;
};
Offer offerOf(bool onlyUsual) {
    std::u16string names(vxMessageText(usualTypes));
    if (!onlyUsual) {
        names.clear();
        for (int message = firstTypes; message <= lastTypes; ++message) names += vxMessageText(message);
    }
    Offer offer;
    const std::vector<FileType> types = fileTypes(names, u'|');
    for (std::size_t i = 0; i < types.size(); ++i) {
        const Format& format = formats[onlyUsual ? usual[i] : i];
        if (!canSaveAs(format.number)) continue;
        offer.types.push_back(types[i]);
        offer.formats.push_back(&format);
    }
    return offer;
}

}  // namespace

std::optional<SaveRequest> vxRunSaveDialog(VX_INSTANCE& instance, const SaveRequest& request) {
    constexpr int asksForUsual = 999;
    if (!canAsk(instance)) return {};
    const Offer offer = offerOf(request.format == asksForUsual);
    const auto isWanted = [&](const Format* format) {
        const bool isAny = request.format == 0 || request.format == asksForUsual;
        return isAny ? format == &formats[textWithHeaders]
                     : format->number == std::abs(request.format) && format->hasHeaders == (request.format < 0);
    };
    const auto type = std::ranges::find_if(offer.formats, isWanted);
    const auto encoding =
        std::ranges::find_if(encodings, [&](const auto& each) { return each.code == request.encoding; });
    FileRequest file = {
        .title = Text(u"Save As"),
        .fileName = request.fileName,
        .types = offer.types,
        .type = type == offer.formats.end() ? 0 : static_cast<int>(type - offer.formats.begin()),
        .choiceName = Text(u"&Encoding:"),
        .choice = encoding == std::end(encodings) ? unicode : int(encoding - std::begin(encodings)),
        .hasChoice = [&](int now) { return offer.formats[static_cast<std::size_t>(now)]->hasEncoding; }};
    for (const auto& each : encodings) file.choices.emplace_back(each.name);

    const std::optional<ChosenFile> chosen = askFile(instance, file, &instance.help.saveAs);
    if (!chosen) return {};
    const Format& format = *offer.formats[static_cast<std::size_t>(chosen->type)];
    return SaveRequest{.fileName = chosen->path,
                       .format = format.hasHeaders ? -format.number : format.number,
                       .encoding = chosen->choice < 0 ? request.encoding : encodings[chosen->choice].code};
}
