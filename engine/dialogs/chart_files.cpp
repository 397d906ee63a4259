// Asks a person for a file with the data of a chart: to write, or to read.
#include "engine/dialogs/dialogs.h"
#include "orvex/save.h"
#include "platform/windows/file_dialog.h"

#include <algorithm>
#include <array>

namespace {

// A format is the place in this list, from 1.
constexpr std::u16string_view typesToWrite =
    u"Excel Spreadsheet|*.xls|Text|*.txt|CSV|*.csv|SYLK|*.slk|WKS|*.wks|WK1|*.wk1|DIF|*.dif|dBase 2|*.dbf|"
    u"dBase 3|*.dbf|SQL|*.sql|Excel5|*.xls|XML|*.xml|Excel8 (97 / 2000 / XP / 2003)|*.xls|";
constexpr std::u16string_view typesToRead =
    u"Tab-separated file(.txt)|*.txt|CSV(.csv)|*.csv|XML(.xml)|*.xml|Dbase II & III(.dbf)|*.dbf|";

constexpr std::array encodings = {VX_ENCODING_CODE_PAGE, VX_ENCODING_UTF16_LITTLE_ENDIAN, VX_ENCODING_UTF16_BIG_ENDIAN,
                                  VX_ENCODING_UTF8};

std::optional<ChosenFile> ask(FileRequest request) {
    if (!isVisible(request.owner)) return {};
    request.owner = topLevelOf(request.owner);
    return askFile(request);
}

}  // namespace

std::optional<ChartFile> grSaveAsDialog(WindowHandle owner, bool withHeadings) {
    constexpr int text = 1, unicode = 1;
    const auto chosen = ask({.title = u"Save Graph Data As",
                             .owner = owner,
                             .types = fileTypes(typesToWrite, u'|'),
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
    const auto chosen =
        ask({.title = u"Select Import File", .owner = owner, .writes = false, .types = fileTypes(typesToRead, u'|')});
    return chosen ? std::optional(chosen->path) : std::nullopt;
}
