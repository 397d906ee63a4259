// Commands that exchange changed rows between reports through files, and import rows.
#include "host/text.h"
#include "orvex/changes.h"
#include "orvex/import.h"
#include "orvex/properties.h"
#include "tests/runner/session.h"

#include <cstdlib>
#include <fstream>
#include <iterator>

namespace {

std::string fileOf(const Session& session, const Command& command) {
    if (command.words.empty()) throw CaseFailure(command.name + " FILE");
    return session.path(session.plain(command.words[0]));
}

// sendchanges FILE: writes the changes of a report to a file. Returns the number of rows, or the negative result of
// vxGetChanges().
Answer sendChanges(Session& session, const Command& command) {
    void* blob = nullptr;
    int rows = 0;
    const int length = vxGetChanges(session.current(), &blob, &rows);
    if (length < 0) return {std::to_string(length)};
    std::ofstream file(fileOf(session, command), std::ios::binary);
    file.write(static_cast<const char*>(blob), length);
    vxStgFree(session.current(), blob);
    return {std::to_string(rows)};
}

Answer takeChanges(Session& session, const Command& command) {
    std::ifstream file(fileOf(session, command), std::ios::binary);
    const std::string blob{std::istreambuf_iterator<char>(file), {}};
    return {std::to_string(vxSetChanges(session.current(), blob.data(), static_cast<int>(blob.size())))};
}

// import FILE [FIRSTROW [LASTROW [FIRSTCOLUMN [LASTCOLUMN [TARGET]]]]]: imports rows from a file. import text, import
// csv and import xml read the lines below the command instead.
Answer importRows(Session& session, const Command& command) {
    constexpr struct {
        const char* name;
        int format;
    } forms[] = {{"text", VX_IMPORT_TEXT}, {"csv", VX_IMPORT_CSV}, {"xml", VX_IMPORT_XML}};
    int numbers[] = {1, 0, 1, 0, 1};
    for (std::size_t i = 1; i < command.words.size() && i <= std::size(numbers); ++i)
        numbers[i - 1] = std::atoi(command.words[i].c_str());
    int format = VX_IMPORT_BY_ENDING;
    for (const auto& form : forms)
        if (command.hasText && command.words.at(0) == form.name) format = form.format | VX_IMPORT_FROM_STRING;
    const std::u16string source = utf16Of(command.hasText ? unescape(command.text) : fileOf(session, command));
    const VX_IMPORT_REQUEST request = {source.c_str(), format,     numbers[0], numbers[1],
                                       numbers[2],     numbers[3], numbers[4]};
    return {std::to_string(vxOpImportFile(session.current(), &request))};
}

const CommandRow rows[] = {{"sendchanges", sendChanges}, {"takechanges", takeChanges}, {"import", importRows}};

}  // namespace
