// The dialog in which the user types a filter: the condition for the rows that are shown.
#include "engine/data/data.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/dialogs/expression_parts.h"
#include "engine/expr/compile.h"
#include "engine/expr/functions.h"
#include "platform/windows/accessibility.h"

#include <algorithm>
#include <iterator>

namespace {

// The values run on from 103, so `lessEqual` is 110. `open` starts again at 112, which makes
// `help` 114.
enum Control {
    expression = 103,
    verify,
    functions,
    columns,
    less,
    greater,
    greaterEqual,
    lessEqual,
    open = 112,
    close,
    help
};

constexpr std::uint32_t stop = styleTabStop, list = stop | styleBorder | listOffers;
// clang-format off
constexpr DialogItem items[] = {
    {u"edit", u"", expression, 7, 7, 284, 66, stop | styleBorder | styleVerticalScroll | editMultiline | editScrollDown},
    {u"button", u"OK", answerOk, 299, 7, 44, 14, stop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 299, 25, 44, 14, stop},
    {u"button", u"&Verify", verify, 299, 43, 44, 14, stop},
    {u"button", u"&Help", help, 299, 61, 44, 14, stop},
    {u"button", u"<", less, 7, 92, 18, 14, stop | styleGroup},
    {u"button", u">", greater, 29, 92, 18, 14, stop},
    {u"button", u"<=", lessEqual, 7, 110, 18, 14, stop},
    {u"button", u">=", greaterEqual, 29, 110, 18, 14, stop},
    {u"button", u"(", open, 7, 128, 18, 14, stop},
    {u"button", u")", close, 29, 128, 18, 14, stop},
    {u"static", u"&Functions:", -1, 56, 80, 110, 10, styleGroup},
    {u"listbox", u"", functions, 56, 92, 134, 64, list},
    {u"static", u"&Columns:", -1, 199, 80, 110, 10, styleGroup},
    {u"listbox", u"", columns, 199, 92, 144, 64, list}};

constexpr struct { int id; std::u16string_view text; } operators[] = {
    {less, u" < "}, {greater, u" > "}, {lessEqual, u" <= "}, {greaterEqual, u" >= "}, {open, u" ( "}, {close, u" ) "}};
// clang-format on

// Returns what is wrong with a filter, or a null text if it is valid. An empty filter is valid.
Text mistakeIn(VX_INSTANCE& owner, std::u16string_view text) {
    if (isBlank(text)) return {};
    // The compiler accepts a result of any type here; mistakeInFilter() then decides whether the
    // expression can serve as a filter.
    const CompiledExpr compiled = vxCompileExpr(symbolsOf(owner), text, Root::any, Written::expression);
    if (compiled.value) return mistakeInFilter(compiled.value);
    // isGood() recognises a mistake by its text. A failure without a text of its own therefore
    // gets a general one, or it would pass as valid.
    return compiled.error.empty() ? vxFormatMessage(MessageName::badExpression) : compiled.error;
}

// begin() shows the present filter, the buttons and lists insert text into the field, and accept()
// copies the field to `result`. The dialog does not change the filter of the report; that is left
// to the caller of runFilterDialog().
class FilterDialog final : public ReportDialog {
public:
    explicit FilterDialog(VX_INSTANCE& instance) : ReportDialog(instance, u"FLTDILOG"), owner_(ownerOfRows(instance)) {}
    Text result;

private:
    void begin() override {
        offerHelp(help, instance_.help.filter);
        startExpressionField(item(expression));
        setAccessibleName(item(expression), u"Filter");
        // The field shows the source text of the filter, and stays empty if there is no filter.
        if (owner_.table->filter) setText(expression, owner_.table->filter->source);
        setListTexts(item(functions), functionExamples());
        columnTexts_ = offerColumns(item(columns), *owner_.table);
    }
    bool accept() override {
        // The text is stored before it is checked. That does no harm: after a mistake the dialog
        // stays open, and the next OK overwrites it.
        result = text(expression);
        return isGood();
    }
    void command(int id, int notice) override {
        // An empty filter is valid, but Verify does not praise it.
        if (id == verify && isGood() && !isBlank(text(expression)))
            tell(vxFormatMessage(MessageName::filterIsGood), MessageName::orvex);
        const auto sign = std::ranges::find(operators, id, [](const auto& each) { return each.id; });
        if (sign != std::end(operators)) insert(sign->text);
        // If nothing is chosen and the number is negative, the cast makes it too large for the
        // comparison in the next line.
        const auto chosen = static_cast<std::size_t>(chosenInList(item(id)));
        if (notice != noticeTaken || chosen >= listTexts(item(id)).size()) return;
        // For a column, the text comes from columnTexts_ and not from the list, because the label
        // of a column without a name, such as "#3=total", is no expression.
        insert(id == columns ? columnTexts_[chosen] : listTexts(item(id))[chosen]);
    }
    void insert(const Text& text) { insertIntoExpression(item(expression), text); }

    // OK and Verify share this check, so both show the same message and put the focus back into
    // the field.
    bool isGood() {
        const Text mistake = mistakeIn(owner_, text(expression));
        if (mistake.given()) tellMistake(expression, mistake);
        return !mistake.given();
    }

    VX_INSTANCE& owner_;  // the report that owns the rows; the filter uses its columns
    std::vector<Text> columnTexts_;
};

}  // namespace

std::optional<Text> runFilterDialog(VX_INSTANCE& instance) {
    if (!canAsk(instance)) return {};
    // run() starts an operation for `instance` only. The dialog also uses the owner of the rows,
    // which can be another report, so that one gets its own operation for as long as the dialog is
    // open.
    const Operation operation(ownerOfRows(instance));
    FilterDialog dialog(instance);
    if (!dialog.run({u"Specify Filter", 350, 163, items})) return {};
    // Blank text is returned as the user typed it, and not as a null text as in vxRunExprDialog().
    return dialog.result;
}
