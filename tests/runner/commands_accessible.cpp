// The command `accessible`, which uses a report as a screen reader does.
#include "orvex/accessible.h"
#include "orvex/properties.h"
#include "tests/runner/session.h"

namespace {

Session* listening = nullptr;

// accessible: reads the texts, the state and the position of each object, as a screen reader does, and runs the
// object's default action. Returns the number of objects. Meanwhile the program is notified of changes. While the
// program handles such a notification, the command `sweep` (commands_host.cpp) can make it close the report, for
// example.
Answer accessible(Session& session, const Command&) {
    VX_ACCESSIBLE all = {};
    KR_CreateOrvexAccessible(session.window(), &all);
    if (!all.table) return {"no report"};
    listening = &session;
    const VX_ACCESSIBLE_FUNC hear = [](VX_HANDLE, int, int) { listening->hostRuns(); };
    vxListenToAccessibles(hear, 1);
    const VX_ACCESSIBLE_TABLE& table = *all.table;
    int count = 0;
    table.get_accChildCount(all.object, &count);
    for (int i = 1; i <= count; ++i) {
        VX_HANDLE child = 0;
        if (table.get_accChild(all.object, i, &child) != 0) continue;
        for (const auto ask : {table.get_accName, table.get_accValue, table.get_accDescription,
                               table.get_accDefaultAction, table.get_accKeyboardShortcut}) {
            const char16_t* text = nullptr;
            ask(child, 0, &text);
            vxStgFree(0, text);
        }
        table.accDoDefaultAction(child, 0);
        table.accDoDefaultAction(child, 1);
        int number = 0, left = 0, top = 0, width = 0, height = 0;
        table.get_accState(child, 0, &number);
        table.accLocation(child, &left, &top, &width, &height, 0);
        table.Release(child);
    }
    table.Release(all.object);
    vxListenToAccessibles(hear, 0);
    return {std::to_string(count)};
}

const CommandRow row = {"accessible", accessible};

}  // namespace
