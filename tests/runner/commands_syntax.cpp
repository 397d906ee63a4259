// The command `generate`, for reports whose definition the engine writes itself.
#include "host/text.h"
#include "orvex/calls.h"
#include "orvex/syntax.h"
#include "tests/runner/session.h"

namespace {

// generate DESCRIPTION, with a select statement below it: generates a definition for the statement and compiles it.
// Returns "ok", or what is wrong.
Answer generate(Session& session, const Command& command) {
    const auto connection = session.connections.find("it");
    if (connection == session.connections.end()) throw CaseFailure("connect first");
    char16_t error[256];
    const char16_t* syntax =
        vxSyntaxFromSQL(connection->second.transaction, command.hasText ? utf16Of(command.text).c_str() : nullptr,
                        nullptr, utf16Of(command.rest).c_str(), error);
    if (!syntax) return textAnswer(utf8Of(error));
    const Answer compiled =
        session.run({.name = "compile", .words = {}, .rest = {}, .text = utf8Of(syntax), .hasText = true});
    vxSyntaxFree(syntax);
    const VX_CALL_VALUE transaction{.kind = VX_CALL_HANDLE, .handle = connection->second.transaction};
    vxCallByName(
        "vxSetTrans", session.current(), &transaction, 1, [](void*, const VX_CALL_VALUE*) {}, nullptr);
    return *error ? textAnswer(utf8Of(error)) : compiled;
}

const CommandRow rows[] = {{"generate", generate}};

}  // namespace
