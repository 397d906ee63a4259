/*
 * Turns the text of a value into a literal, an expression tree or both. A list goes to
 * compileList(), which makes one value for each item, and other roots go to compileOne(), which
 * splits the text, parses the expression, settles the root and then reads the literal. Helpers
 * report a mistake by throwing it, and vxCompileExpr() is where it becomes an error text. A text
 * that cannot be compiled yet becomes a pending value with a provisional literal, and
 * completeExpression() later puts the compiled result into that same object.
 */
#include "engine/expr/compile.h"

#include "engine/expr/parser.h"
#include "engine/expr/tree.h"
#include "engine/messages/messages.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

namespace {

constexpr std::size_t longestError = 255;

CompiledExpr failed(Mistake mistake) { return {.error = messageTemplate(mistake).substr(0, longestError)}; }

// Returns the type of the values for which a Root stands, or `none` if it stands for values of any type.
ResultType typeOf(Root root) {
    switch (root) {
        case Root::boolean:
            return ResultType::boolean;
        // Both have the same type, so the difference between them survives only in the root.
        // literalOf() still needs it to convert the literal of a Root::whole.
        case Root::number:
        case Root::whole:
            return ResultType::number;
        case Root::text:
        case Root::format:
        case Root::pointer:
            return ResultType::text;
        case Root::time:
            return ResultType::time;
        case Root::date:
        case Root::datetime:
            return ResultType::date;
        case Root::picture:
            return ResultType::picture;
        default:
            return ResultType::none;
    }
}

// Not an exact inverse of typeOf(): a number gives Root::number even if Root::whole was asked for,
// and a date gives Root::datetime. A type without a root throws, and valueOfTree() and
// vxCompileColumnKey() pass that exception on to their callers.
Root rootOf(ResultType type) {
    switch (type) {
        case ResultType::text:
            return Root::text;
        case ResultType::number:
            return Root::number;
        case ResultType::boolean:
            return Root::boolean;
        case ResultType::time:
            return Root::time;
        case ResultType::date:
            return Root::datetime;
        case ResultType::picture:
            return Root::picture;
        default:
            throw Mistake::wantsPicture;
    }
}

// Settles the root once the type of the expression is known. Root::any with a date result becomes
// Root::datetime, Root::whole with a number stays Root::whole, and Root::boolean with a number
// throws.
Root chosenRoot(Root asked, ResultType found) {
    const ResultType type = typeOf(asked);
    if (type == ResultType::none) return rootOf(found);
    if (found != type) throw wanted(type);
    return asked == Root::date ? Root::datetime : asked;
}

ColumnType columnTypeOf(Root root) {
    const ResultType type = typeOf(root);
    return type == ResultType::none ? ColumnType::text : columnTypeOf(type);
}

// Leaves readAsText to the caller. It has to be set correctly, because completeExpression()
// derives from it how the source is to be read again.
Attr newValue(Root root, const Text& source, ExprTree tree) {
    Attr value = Attr::make();
    value->root = root;
    value->source = source;
    value->tree = std::move(tree);
    value->needsEvaluation = root != Root::boolean && root != Root::picture;
    return value;
}

// The text of a value contains a literal, an expression, or both with a tab between them.

struct Parts {
    std::optional<std::u16string_view> literal, expression;
};

// The order of the tests matters. A tab decides before the content is looked at, and only the
// first tab separates, so later ones stay in the expression. Without a tab, "12" with Root::number
// is a literal and "price * 2" an expression, but with Root::whole both are literals, and the
// second fails in literalOf(). The parts are views, so `text` must outlive them.
Parts partsOf(std::u16string_view text, Root root, Written written) {
    if (written == Written::expression) return {.expression = text};
    if (const std::size_t tab = text.find(u'\t'); tab != text.npos) return {text.substr(0, tab), text.substr(tab + 1)};
    if (root == Root::number && !isNumber(text, NumberForm::neutral)) return {.expression = text};
    return {.literal = text};
}

// Types differ in how they treat unreadable text: a number throws, a date or time gives an empty
// value, and a boolean is false for everything except "yes", "true" and "1".
Value literalOf(std::u16string_view text, Root root) {
    const auto moment = [&](DateTimeMode mode) {
        const auto value = parseDateTime(text, mode);
        return value ? Value(*value) : Value();
    };
    switch (typeOf(root)) {
        case ResultType::boolean:
            return isWord(text, "yes") || isWord(text, "true") || text == u"1";
        case ResultType::time:
            return moment(DateTimeMode::time);
        case ResultType::date:
            return moment(DateTimeMode::datetime);
        case ResultType::text:
            return Text(text);
        case ResultType::number: {
            const auto number = parseNumber(text, NumberForm::neutral);
            if (!number) throw Mistake::wantsNumber;
            return root == Root::whole ? lowInt32(*number) : *number;
        }
        default:
            return {};
    }
}

CompiledExpr compileOne(const VX_SYMBOL_TABLE& symbols, std::u16string_view text, Root root, Written written) {
    const Parts parts = partsOf(text, root, written);
    ExprParser::Node tree;
    if (parts.expression) {
        Scanner scanner(*parts.expression);
        ExprParser parser(symbols, scanner);
        tree = parser.expression();
        parser.end();
        // This also drops a literal before the tab: "0", a tab and some spaces give no value at
        // all.
        if (!tree) return {};
        // Has to come before chosenRoot(), which compares the result type of the tree with the
        // type that was asked for.
        if (typeOf(root) == ResultType::number) countAsNumber(tree.get());
    }
    root = chosenRoot(root, tree ? tree->result : typeOf(root));
    // The tree is not moved, because its display length is still needed below.
    Attr value = newValue(root, text, tree);
    if (parts.literal) value->literal = literalOf(*parts.literal, root);
    value->readAsText = written == Written::value;
    return {std::move(value), {}, columnTypeOf(root), vxExprDisplayLength(symbols, tree.get())};
}

CompiledExpr compileList(const VX_SYMBOL_TABLE& symbols, std::u16string_view text) {
    Attr list = newValue(Root::list, text, nullptr);
    list->readAsText = false;
    Scanner scanner(text);
    do {
        // Taken before parsing, which moves the scanner on. The text from here to the position
        // after the item becomes the source of the item.
        const std::size_t start = scanner.peek().start;
        ExprTree item = ExprParser(symbols, scanner).expression();
        // A missing item ends the list. Whatever follows it is left to end() below.
        if (!item) break;
        if (item->result == ResultType::picture) throw Mistake::wantsPicture;
        list->items.push_back(valueOfTree(std::move(item), text.substr(start, scanner.position() - start)));
    } while (scanner.accept(u','));
    ExprParser(symbols, scanner).end();
    if (list->items.empty()) return {};
    // The list as a whole is described by the type and length of its first item.
    const VX_ATTR_EXPR& first = *list->items[0];
    return {list, {}, columnTypeOf(first.root), vxExprDisplayLength(symbols, first.tree.get())};
}

}  // namespace

CompiledExpr vxCompileExpr(const VX_SYMBOL_TABLE& symbols, std::u16string_view text, Root root, Written written) {
    try {
        return root == Root::list ? compileList(symbols, text) : compileOne(symbols, text, root, written);
    } catch (Mistake mistake) { return failed(mistake); }
}

Attr vxCompileExprForInstance(VX_INSTANCE& instance, std::u16string_view text, Root root, bool alwaysTell) {
    const Written written = root == Root::whole || root == Root::format ? Written::value : Written::expression;
    CompiledExpr compiled = vxCompileExpr(symbolsOf(instance), text, root, written);
    const ExprState& state = exprState(instance);
    const bool isSilent = instance.hostWantsNoMessages || state.requestDepth > 0;
    // `alwaysTell` overrides only the setting of the instance that suppresses messages. It has no
    // effect while isSilent is set.
    if (!compiled.error.empty() && !isSilent && (alwaysTell || !instance.suppressesMessages()))
        state.edit->showMistake(instance, compiled.error);
    return std::move(compiled.value);
}

// The expression must not be empty. An aggregate is looked for only if the expression is a
// condition.
Text mistakeInFilter(const Attr& expression) {
    if (expression->root != Root::boolean) return vxFormatMessage(MessageName::isNoCondition);
    return vxExprHasAggregate(expression->tree.get()) ? vxFormatMessage(MessageName::hasAggregate) : Text();
}

ColumnType columnTypeOf(const Attr& expression) {
    return expression ? columnTypeOf(expression->root) : ColumnType::text;
}

Attr valueOfTree(ExprTree tree, const Text& source) {
    if (!tree) return {};
    // Read before the tree is moved into the value, after which `tree` is empty.
    const Root root = rootOf(tree->result);
    Attr value = newValue(root, source, std::move(tree));
    value->readAsText = false;
    return value;
}

// Pending values

CompiledExpr vxNewAttrRecord(std::u16string_view text, Root root, Written written) {
    // Root::plainText marks a pending value whose type is open. completeExpression() turns it back
    // into Root::any.
    Attr value = newValue(root == Root::any ? Root::plainText : root, text, nullptr);
    value->pending = true;
    value->readAsText = written == Written::value;
    // Until the text is compiled, the value has a neutral content that fits its type: true, 0 or
    // an empty text.
    switch (typeOf(root)) {
        case ResultType::boolean:
            value->literal = value->cached = true;
            break;
        case ResultType::number:
            value->literal = value->cached = 0.0;
            break;
        case ResultType::text:
            value->literal = value->cached = Text(u"");
            break;
        default:
            break;
    }
    const Parts parts = partsOf(text, root, written);
    if (parts.literal && parts.expression) {  // the literal is used until the expression is compiled
        // A literal that cannot be read is not reported here, and the neutral content stays.
        // completeExpression() reads the same source again and returns the mistake then.
        try {
            value->literal = value->cached = literalOf(*parts.literal, root);
        } catch (Mistake) {}
    }
    const bool isText = typeOf(root) == ResultType::boolean || typeOf(root) == ResultType::text || root == Root::list;
    return {std::move(value), {}, isText ? ColumnType::text : ColumnType::number, isText ? 10 : 8};
}

CompiledExpr completeExpression(const VX_SYMBOL_TABLE& symbols, const Attr& pending) {
    const Root root = pending->root == Root::plainText ? Root::any : pending->root;
    const Written written = pending->readAsText ? Written::value : Written::expression;
    CompiledExpr compiled = vxCompileExpr(symbols, pending->source, root, written);
    if (!compiled.value) return compiled;
    // The assignment below replaces the whole object, so what was set on the pending value has to
    // be carried over first. If compiling fails, the function has already returned and the pending
    // value is unchanged.
    compiled.value->units = pending->units;
    compiled.value->valueType = pending->valueType;
    *pending = *compiled.value;
    // Callers must get the shared object, not the temporary one from which it was filled.
    compiled.value = pending;
    return compiled;
}

// Columns as expressions

Attr vxCompileColumnKey(const VX_SYMBOL_TABLE& symbols, int column) {
    if (!symbols.hasColumn(column)) return {};
    const VX_SYMBOL_TABLE::Column& described = symbols.column(column);
    const std::optional<ExprKind> kind = columnKind(described.type);
    if (!kind) return {};
    const auto node = vxNewExprNode(*kind);
    node->column = column;
    // An empty name counts as one that starts with '#', so it fails the test below and [0] is not
    // read from an empty text.
    const char16_t first = described.name.empty() ? u'#' : described.name.view()[0];
    const bool hasPlainName = first >= u'a' && first <= u'z' && canBeNamed(described.name);
    // The name becomes the source of the value. Column 3 keeps the name "salary", but with the
    // name "Salary" it is written by its number, as "#3".
    const Text name = hasPlainName ? described.name : Text(u"#" + std::u16string(plainText(double(column)).view()));
    Attr value = newValue(rootOf(node->result), name, node);
    value->readAsText = false;
    return value;
}
