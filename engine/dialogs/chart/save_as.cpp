// Asks a person for the file to save the data of a chart in.
#include "engine/dialogs/chart/sheet.h"
#include "engine/messages/messages.h"
#include "platform/windows/file_dialog.h"

namespace {

enum Message { title = 1500, types = 1501 };

// The file dialog knows an encoding only by its position here, while the result carries the code:
// choosing the third entry gives position 2 and so code 9.
constexpr struct {
    const char16_t* name;
    int code;
} encodings[] = {{u"ANSI/DBCS", 2}, {u"Unicode LE", 8}, {u"Unicode BE", 9}, {u"UTF8", 4}};

}  // namespace

std::optional<GraphFile> grAskFile(WindowHandle owner, const GraphFile& file) {
    // Both are positions in lists that start at 0, so the dialog opens with "Unicode LE" chosen.
    constexpr int text = 1, unicode = 1;
    FileRequest request = {.title = vxFormatMessage(title),
                           .owner = owner,
                           .fileName = file.name,
                           .types = fileTypes(vxMessageText(types), u'|'),
                           .type = text,
                           .choiceName = Text(u"&Encoding:"),
                           .choice = unicode,
                           .optionName = Text(u"Header&s"),
                           .option = file.withHeadings};
    for (const auto& each : encodings) request.choices.emplace_back(each.name);
    const std::optional<ChosenFile> chosen = askFile(request);
    if (!chosen) return {};
    // The types in GraphFile are numbered from 1, so a chosen type at position 1 is returned as 2.
    return GraphFile{chosen->path, chosen->type + 1, encodings[chosen->choice].code, chosen->option};
}
