// Commands for rows that travel: changes as files.
#include "orvex/changes.h"
#include "orvex/properties.h"
#include "tests/runner/session.h"

#include <fstream>
#include <iterator>

namespace {

std::string fileOf(const Session& session, const Command& command) {
    if (command.words.empty()) throw CaseFailure(command.name + " FILE");
    return session.path(session.plain(command.words[0]));
}

// The number of rows, or what vxGetChanges answers when there are none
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

const CommandRow rows[] = {{"sendchanges", sendChanges}, {"takechanges", takeChanges}};

}  // namespace
