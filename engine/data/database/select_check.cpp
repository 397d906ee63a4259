// Checks a new select for a report that saves its rows: its columns must suit the report.
#include "engine/data/database/result.h"
#include "engine/data/database/state.h"
#include "engine/messages/messages.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

namespace {

Text withPlaces(const SqlText& sql) {
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces) text += piece.isReference ? u"?" : piece.text.view();
    return Text(text);
}

// Returns the columns of the select, or std::nullopt if they do not suit the report or cannot be found out.
std::optional<std::vector<ResultColumn>> fittingColumns(VX_INSTANCE& instance, const Text& select) {
    const DatabaseWork work(instance);
    const std::shared_ptr<Database> database = work ? vxDbOpenRequest(instance) : nullptr;
    if (!database) return {};
    DatabaseFailure failure = {0, vxFormatMessage(MessageName::columnsDoNotMatch), select, {}};
    try {
        DatabaseRequest request(*database);
        request.prepare(select);
        std::vector<ResultColumn> described = request.describe();
        if (matchColumns(*instance.table, described)) return described;
    } catch (const DatabaseError& error) {
        failure.code = error.code();
        failure.message = vxFormatMessage(MessageName::selectError, {error.text()});
    }
    tellFailure(instance, failureReceiver(instance), failure);
    return {};
}

}  // namespace

bool suitsUpdate(VX_INSTANCE& instance) {
    VX_TABLE& table = *instance.table;
    if (table.updateTable.empty()) return true;
    const Text select = withPlaces(table.sql);
    const auto described = fittingColumns(instance, select);
    if (!described) return false;
    checkPinned();
    const std::u16string_view only = onlyTable(select);
    if (only.empty())
        table.updateTable = Text();
    else if (!sameName(only, table.updateTable))
        table.updateTable = Text(nameOfTable(only, *described));
    return true;
}
