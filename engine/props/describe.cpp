/*
 * Reads a request item by item and collects the results in one DescribeRequest. The kind of the
 * name at the start of an item decides whether an expression is evaluated or an attribute is
 * looked up and passed to describeAttribute(). All items share one scanner, so each has to leave
 * it behind the text that it has read. For a dynamic crosstab, attributes come from its
 * definition, but expressions are evaluated with the rows of the crosstab itself.
 */
#include "engine/props/describe.h"

#include "engine/data/database/retrieve.h"
#include "engine/data/nest.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compile.h"
#include "engine/expr/symbols.h"
#include "engine/model/evaluation_row.h"
#include "engine/props/delegates.h"
#include "engine/props/describe_request.h"
#include "engine/props/names.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Evaluates an expression for a row: evaluate("price * 2", 3). If the report has rows, but none with this number, uses
// the last or the first one.
bool describeEvaluate(DescribeRequest& request) {
    Scanner& scanner = request.scanner;
    if (!scanner.accept(TokenKind::open)) return false;
    const auto text = scanner.take(TokenKind::string);
    if (!text || !scanner.accept(u',')) return false;
    const auto digits = scanner.take(TokenKind::integer);
    if (!digits || !scanner.accept(TokenKind::close)) return false;

    VX_INSTANCE& instance = request.crosstab ? *request.crosstab : *request.target;
    const Attr expression = vxCompileExprForInstance(instance, text->content, Root::any);
    if (!expression) return false;
    // The expression is new to the report, so its aggregates have to be registered before it is
    // evaluated.
    vxExprRegisterAggregates(instance, expression);
    if (!retrieveRestIfNeeded(instance)) return false;
    // Row numbers count from 1, indexes from 0. With 5 rows, number 9 becomes 5 and then index 4,
    // while number 0 gives -1, which is raised to index 0. Without rows, the index is 0, too.
    const int row = std::min(leadingLong(digits->content), rowCountOf(instance));
    const EvaluationRow evaluated(instance, std::max(row - 1, 0));
    return request.answer(vxEvalExprText(instance, expression));
}

bool describeItem(DescribeRequest& request) {
    const TakenName name = takeName(request.scanner, *request.target);
    switch (name.kind) {
        case TakenName::Kind::word:
            return name.attribute == u"evaluate" && describeEvaluate(request);
        case TakenName::Kind::report: {
            const FoundAttribute found = findReportAttribute(*request.target, request.scanner, name.attribute);
            request.index = found.index;
            return describeAttribute(request, found.subject, found.entry);
        }
        case TakenName::Kind::object:
        case TakenName::Kind::column: {
            // A name such as `#2` may give only a column. Then the object is the one that shows
            // this column.
            request.object = name.object ? name.object : request.target->table->column(name.column).shownBy;
            // An object without a column leaves the earlier value in place. After `price.color
            // title.color`, `object` is the title, but `column` is still that of price.
            if (name.column) request.column = name.column;
            const FoundAttribute found = findAttribute(*request.target, name);
            return describeAttribute(request, found.subject, found.entry);
        }
        default:
            return false;
    }
}

// Returns false if an item has failed. The items after it are not read.
bool vxDescribeParse(DescribeRequest& request) {
    // An empty request succeeds with an empty result. The "!" continues the last line: if the
    // first item answers 255 and the second fails without adding text, the result is `255!`.
    while (!request.scanner.atEnd()) {
        if (describeItem(request)) continue;
        request.append(u"!");
        return false;
    }
    return true;
}

Described run(VX_INSTANCE& instance, std::u16string_view text, bool ofDefinition) {
    DescribeRequest request(instance, text);
    if (VX_INSTANCE* definition = ofDefinition ? propertyState(instance).crosstab->definitionOf(instance) : nullptr) {
        request.target = definition;
        request.crosstab = &instance;
    }
    const bool succeeded = vxDescribeParse(request);
    return {request.text(), !succeeded, request.object, request.column};
}

// Expressions reach describe() through this object. It has no state, so all reports can share it.
struct ExprPropsDelegateImpl : ExprPropsDelegate {
    Text describe(VX_INSTANCE& instance, std::u16string_view request) override {
        return run(instance, request, true).answer;
    }
} describing;

}  // namespace

Text vxDescribeInstance(VX_INSTANCE& instance, std::u16string_view request) {
    if (!isNestedChild(instance)) return run(instance, request, true).answer;
    const NestState& nest = *instance.nest;
    // Evaluation in a nested report depends on the parent row that it belongs to, so that row is
    // entered first. A negative position is replaced by 0, the first row.
    const int row = nest.parent->rows.set->positionOf(nest.parentRow, RowBuffer::primary);
    EnteredReports entered;
    return entered.enter(instance, std::max(row, 0)) ? run(instance, request, true).answer : Text();
}

Described vxDescribeForAutomation(VX_INSTANCE& instance, std::u16string_view request) {
    Described described = run(instance, request, true);
    // Search the crosstab itself, too, because it has objects that its definition does not have.
    if (described.failed && propertyState(instance).crosstab->definitionOf(instance))
        described = run(instance, request, false);
    return described;
}

void startProperties(VX_INSTANCE& instance) { exprState(instance).describe = &describing; }
