// Exported functions for query mode, and for the dialogs in which users enter criteria and expressions.
#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/select.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "orvex/criteria.h"
#include "orvex/expressions.h"

namespace {

int canEnter(VX_INSTANCE& instance) { return int{!isNestedChild(instance) && takesCriteria(instance)}; }

Text askedText(VX_INSTANCE& instance) {
    const Criteria& asked = queryState(instance).asked;
    return asked ? criteriaAsText(instance, *asked) : Text();
}
const char16_t* typedLast(VX_INSTANCE& instance) { return copyForHost(instance, askedText(instance)); }

const char16_t* askCriteria(VX_INSTANCE& instance, const char16_t* select, int wantsCriteria,
                            const char16_t* criteria) {
    if (wantsCriteria && criteria) queryState(instance).asked = criteriaFromText(instance, criteria);
    const CriteriaAnswer answer =
        runQueryDialog(instance, wantsCriteria ? CriteriaColumns::all : CriteriaColumns::marked);
    if (answer != CriteriaAnswer::given) return nullptr;
    if (wantsCriteria) {
        const Text typed = askedText(instance);
        return copyForHost(instance, typed.given() ? typed : Text(u""));
    }
    const Criteria& asked = queryState(instance).asked;
    if (!select || !asked) return copyForHost(instance, Text(select));
    // The database decides how values are written in the select.
    const std::shared_ptr<Database> database = vxDbOpenRequest(instance);
    return database ? copyForHost(instance, Text(selectWithCriteria(instance, select, *asked, *database))) : nullptr;
}

Status askExpression(VX_INSTANCE& instance, VX_HANDLE owner, const char16_t** text, const ExpressionRules& rules) {
    if (!text) return Status::badArgument;
    const auto written = vxRunExprDialog(instance, owner, Text(*text), rules);
    if (!written) return Status::cancelled;
    *text = copyForHost(instance, *written);
    return Status::ok;
}
Status anyExpression(VX_INSTANCE& instance, VX_HANDLE owner, const char16_t* title, const char16_t** text,
                     int mayBeEmpty) {
    return askExpression(instance, owner, text, {.title = title, .mayBeEmpty = mayBeEmpty != 0});
}
Status rule(VX_INSTANCE& instance, VX_HANDLE owner, const char16_t* title, const char16_t** text, int mayBeEmpty) {
    return askExpression(instance, owner, text,
                         {.title = title, .mayBeEmpty = mayBeEmpty != 0, .mustBeTrueOrFalse = true});
}

}  // namespace

ORVEX_FUNCTION(int, vxCanChangeQryMode, -5, canEnter, (), ())
ORVEX_FUNCTION(const char16_t*, vxInvokeCriteriaUpdate, nullptr, typedLast, (), ())
ORVEX_FUNCTION(const char16_t*, vxQryDialog, nullptr, askCriteria,
               (const char16_t* select, int wantsCriteria, const char16_t* criteria), (select, wantsCriteria, criteria))
ORVEX_FUNCTION(int, vxExprDialog, -5, anyExpression,
               (VX_HANDLE owner, const char16_t* title, const char16_t** text, int mayBeEmpty),
               (owner, title, text, mayBeEmpty))
ORVEX_FUNCTION(int, vxValidationExprDialog, -5, rule,
               (VX_HANDLE owner, const char16_t* title, const char16_t** text, int mayBeEmpty),
               (owner, title, text, mayBeEmpty))

intptr_t VX_RQXcritDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value) {
    return guarded<intptr_t>("VX_RQXcritDlgProc", [&] {
        const Operation operation(Operation::StartedBy::host);
        return criteriaPage(page, message, word, value);
    });
}
intptr_t vxQryDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value) {
    return askDialog(dialog, u"PQRYDLG", message, word, value);
}
intptr_t vxModifyExprDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value) {
    return askDialog(dialog, u"CMPDILOG", message, word, value);
}
