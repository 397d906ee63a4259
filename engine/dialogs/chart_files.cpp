// The dialogs that ask the user for a file with the data of a chart, to write or to read it.
#include "engine/dialogs/dialogs.h"
#include "engine/messages/messages.h"
#include "orvex/save.h"
#include "platform/windows/file_dialog.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array encodings = {VX_ENCODING_CODE_PAGE, VX_ENCODING_UTF16_LITTLE_ENDIAN, VX_ENCODING_UTF16_BIG_ENDIAN,
                                  VX_ENCODING_UTF8};

std::optional<ChosenFile> ask(FileRequest request) {
    if (request.owner && !isVisible(request.owner)) return {};  // `owner` is 0 if the chart has no window
    request.owner = topLevelOf(request.owner);
    return askFile(request);
}

}  // namespace

std::optional<ChartFile> grSaveAsDialog(WindowHandle owner, bool withHeadings) {
    constexpr int text = 1, unicode = 1;
    const auto chosen =
        ask({.title = Text(messageTemplate(MessageName::saveChartData)),
             .owner = owner,
             .types = fileTypes(messageTemplate(MessageName::chartFileTypes), u'|'),  // ordered by format number
             .type = text,
             .choiceName = u"&Encoding:",
             .choices = {u"ANSI/DBCS", u"Unicode LE", u"Unicode BE", u"UTF8"},
             .choice = unicode,
             .tickName = u"Header&s",
             .isTicked = withHeadings});
    if (!chosen) return {};
    return ChartFile{chosen->path, chosen->type + 1, encodings[std::max(0, chosen->choice)], chosen->isTicked};
}

std::optional<Text> grImportFileDialog(WindowHandle owner) {
    const auto chosen = ask({.title = Text(messageTemplate(MessageName::selectImportFile)),
                             .owner = owner,
                             .writes = false,
                             .types = fileTypes(messageTemplate(MessageName::chartImportTypes), u'\t')});
    return chosen ? std::optional(chosen->path) : std::nullopt;
}
