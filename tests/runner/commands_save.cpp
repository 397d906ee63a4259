// Commands that save reports as files.
#include "host/text.h"
#include "orvex/save.h"
#include "tests/runner/session.h"

#include <cstdlib>

namespace {

struct FormatName {
    const char* name;
    int format;
};
constexpr FormatName formats[] = {
    {"excel2", VX_SAVE_EXCEL2},
    {"text", VX_SAVE_TEXT},
    {"csv", VX_SAVE_CSV},
    {"sylk", VX_SAVE_SYLK},
    {"wks", VX_SAVE_WKS},
    {"wk1", VX_SAVE_WK1},
    {"dif", VX_SAVE_DIF},
    {"dbase2", VX_SAVE_DBASE2},
    {"dbase3", VX_SAVE_DBASE3},
    {"sql", VX_SAVE_SQL},
    {"excel5", VX_SAVE_EXCEL5},
    {"pdf", VX_SAVE_PDF},
    {"xml", VX_SAVE_XML},
    {"xslfo", VX_SAVE_XSLFO},
    {"htmltable", VX_SAVE_HTML_TABLE},
    {"html", VX_SAVE_HTML_PAGE},
    {"excel8", VX_SAVE_EXCEL8},
    {"report", VX_SAVE_REPORT},
    {"wmf", VX_SAVE_METAFILE},
    {"emf", VX_SAVE_ENHANCED_METAFILE},
};

// Finds a format by its name or number. If the word begins with "-", the result is negative, and the file gets headers.
int formatCalled(const std::string& word) {
    const bool hasHeaders = word.starts_with("-");
    const std::string name = word.substr(std::size_t{hasHeaders});
    for (const FormatName& format : formats)
        if (format.name == name) return hasHeaders ? -format.format : format.format;
    return std::atoi(word.c_str());
}

int numberAt(const Command& command, std::size_t index, int otherwise) {
    return index < command.words.size() ? std::atoi(command.words[index].c_str()) : otherwise;
}

// save ascii FILE SEPARATOR QUOTE LINEEND [KEEP [ENCODING]]: saves the texts that the report shows. If KEEP is 1, line
// breaks within a text are kept.
int saveAscii(const Session& session, const Command& command, const std::u16string& file) {
    if (command.words.size() < 5) throw CaseFailure("save ascii FILE SEPARATOR QUOTE LINEEND");
    std::u16string texts[3];
    for (std::size_t i = 0; i < 3; ++i) texts[i] = utf16Of(session.plain(command.words[i + 2]));
    return vxSaveAsAsciiEncoded(session.current(), file.c_str(), texts[0].c_str(), texts[1].c_str(), texts[2].c_str(),
                                numberAt(command, 5, 0), numberAt(command, 6, VX_ENCODING_UTF8));
}

// save FORMAT FILE [ENCODING]: saves the report, and returns the result of vxOpSaveAs().
Answer save(Session& session, const Command& command) {
    if (command.words.size() < 2) throw CaseFailure("save FORMAT FILE");
    const std::u16string file = utf16Of(session.path(session.plain(command.words[1])));
    const int result = command.words[0] == "ascii"
                           ? saveAscii(session, command, file)
                           : vxOpSaveAs(session.current(), file.c_str(), formatCalled(command.words[0]),
                                        numberAt(command, 2, VX_ENCODING_UTF8));
    return {std::to_string(result)};
}

const CommandRow rows[] = {{"save", save}};

}  // namespace
