// Another select for a report whose rows go back to the database: it has to give the same columns.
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

// False: why, was told.
bool fits(VX_INSTANCE& instance, const Text& select) {
    const DatabaseWork work(instance);
    const std::shared_ptr<Database> database = work ? vxDbOpenRequest(instance) : nullptr;
    if (!database) return false;
    DatabaseFailure failure = {0, vxFormatMessage(MessageName::columnsDoNotMatch), select, {}};
    try {
        DatabaseRequest request(*database);
        request.prepare(select);
        if (matchColumns(*instance.table, request.describe())) return true;
    } catch (const DatabaseError& error) {
        failure.code = error.code();
        failure.message = vxFormatMessage(MessageName::selectError, {error.text()});
    }
    tellFailure(instance, failuresHeardBy(instance), failure);
    return false;
}

}  // namespace

bool suitsUpdate(VX_INSTANCE& instance) {
    VX_TABLE& table = *instance.table;
    if (table.updateTable.empty()) return true;
    const Text select = withPlaces(table.sql);
    if (!fits(instance, select)) return false;
    checkPinned();
    const std::u16string_view only = onlyTable(select);
    if (only.empty())
        table.updateTable = Text();
    else if (!sameName(only, table.updateTable))
        table.updateTable = Text(only);
    return true;
}
