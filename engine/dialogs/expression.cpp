// The dialog in which the user writes an expression.
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/dialogs/expression_parts.h"
#include "engine/expr/compile.h"
#include "engine/expr/functions.h"
#include "engine/props/delegates.h"

#include <algorithm>
#include <iterator>

namespace {

// The numbers count up from 110, so `verify` is 111 and `close` is 119. A name inserted in the
// middle shifts those after it.
enum Control { expression = 110, verify, columns, functions, plus, minus, open, times, divide, close, help = 122 };

constexpr std::uint32_t stop = styleTabStop, list = stop | styleBorder | listOffers;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"&Expression:", -1, 7, 6, 286, 12},
    {u"edit", u"", expression, 7, 24, 286, 70, stop | styleBorder | styleVerticalScroll | editMultiline | editScrollDown},
    {u"button", u"OK", answerOk, 300, 9, 40, 14, stop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 300, 28, 40, 14, stop},
    {u"button", u"&Verify", verify, 300, 48, 40, 14, stop},
    {u"button", u"&Help", help, 300, 68, 40, 14, stop},
    {u"button", u"+", plus, 6, 111, 14, 14, stop | styleGroup},
    {u"button", u"-", minus, 26, 111, 14, 14, stop},
    {u"button", u"*", times, 6, 136, 14, 14, stop},
    {u"button", u"/", divide, 26, 136, 14, 14, stop},
    {u"button", u"(", open, 6, 161, 14, 14, stop},
    {u"button", u")", close, 26, 161, 14, 14, stop},
    {u"static", u"&Functions:", -1, 50, 99, 45, 9, styleGroup},
    {u"listbox", u"", functions, 50, 111, 90, 65, list},
    {u"static", u"&Columns:", -1, 153, 99, 45, 10, styleGroup},
    {u"listbox", u"", columns, 153, 111, 190, 65, list}};

// Each sign brings its own spaces, so it stays apart from the text on both sides of the cursor.
constexpr struct { int id; std::u16string_view text; } signs[] = {
    {plus, u" + "}, {minus, u" - "}, {times, u" * "}, {divide, u" / "}, {open, u" ( "}, {close, u" ) "}};
// clang-format on

class ExpressionDialog final : public ReportDialog {
public:
    ExpressionDialog(VX_INSTANCE& instance, const Text& text, const ExpressionRules& rules)
        : ReportDialog(instance, u"CMPDILOG"), result(text), rules_(rules) {}
    Text result;

private:
    void begin() override {
        offerHelp(help, {});
        startExpressionField(item(expression));
        setText(expression, result);
        setListTexts(item(functions), functionExamples());
        // A dynamic crosstab is made from a definition with other columns. Its expressions use the columns of that
        // definition.
        VX_INSTANCE* const definition = propertyState(instance_).crosstab->definitionOf(instance_);
        columnTexts_ = offerColumns(item(columns), definition ? *definition->table : *instance_.table);
    }
    bool accept() override {
        if (!check()) return false;
        // A blank text gets this far only if the rules allow it. It becomes a null text, so the
        // caller does not receive stray spaces as an expression.
        result = isBlank(text(expression)) ? Text() : text(expression);
        return true;
    }
    void command(int id, int notice) override {
        // check() has already shown a message if there is a mistake. A blank field that is allowed
        // gets no message at all.
        if (id == verify && check() && !isBlank(text(expression)))
            tell(vxFormatMessage(MessageName::expressionIsGood), MessageName::orvex);
        const auto sign = std::ranges::find(signs, id, [](const auto& each) { return each.id; });
        if (sign != std::end(signs)) insertIntoExpression(item(expression), sign->text);
        // The cast turns a negative number into a very large one, so the comparison below also
        // rejects a list without a choice.
        const auto chosen = static_cast<std::size_t>(chosenInList(item(id)));
        if (notice != noticeTaken || chosen >= listTexts(item(id)).size()) return;
        // The list of columns shows other texts than it inserts: column 3 without a name may
        // appear as "#3=total", but " #3 " is inserted. Both are found by the same index, so the
        // list must keep the order in which offerColumns() has filled it.
        insertIntoExpression(item(expression), id == columns ? columnTexts_[chosen] : listTexts(item(id))[chosen]);
    }

    // Returns whether the expression is valid. If it is not, the user sees a message.
    bool check() {
        const Text written = text(expression);
        if (isBlank(written)) {
            // Says what is missing only where an empty field is a mistake; otherwise blank text is
            // valid and is not compiled.
            if (!rules_.mayBeEmpty) tellMistake(expression, vxFormatMessage(MessageName::expressionMissing));
            return rules_.mayBeEmpty;
        }
        // This reaches only the default call of the compiler. A `read` function gets nothing but
        // the text, so it has to know by itself which results it accepts.
        const Root root = rules_.mustBeTrueOrFalse ? Root::boolean : Root::any;
        const CompiledExpr compiled = rules_.read
                                          ? rules_.read(written)
                                          : vxCompileExpr(symbolsOf(instance_), written, root, Written::expression);
        if (!compiled.value) tellMistake(expression, compiled.error);
        return bool(compiled.value);
    }

    // This is a copy, but anything that the function `read` refers to must still exist while the
    // dialog is open.
    const ExpressionRules rules_;
    std::vector<Text> columnTexts_;
};

}  // namespace

std::optional<Text> vxRunExprDialog(VX_INSTANCE& instance, WindowHandle owner, const Text& expression,
                                    const ExpressionRules& rules) {
    // Unlike canAsk(), this does not require a visible window of the report, as the dialog can
    // open in front of another `owner`.
    if (instance.suppressesMessages()) return {};
    ExpressionDialog dialog(instance, expression, rules);
    const std::u16string_view title = rules.title.empty() ? u"Modify Expression" : rules.title.view();
    // std::nullopt means Cancel here. An emptied field returns a null text instead, so callers
    // must tell the two apart.
    if (!dialog.run({title, 350, 183, items}, owner)) return {};
    return dialog.result;
}
