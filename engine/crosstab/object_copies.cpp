#include "engine/crosstab/object_copies.h"

#include "engine/compiler/context.h"
#include "engine/compiler/walk.h"
#include "engine/crosstab/crosstab.h"
#include "engine/expr/compile.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "engine/props/delegates.h"
#include "engine/syntaxgen/looks.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <map>
#include <optional>
#include <unordered_map>

namespace {

// The names of columns and fields in the definition, each with the name that it has in the crosstab. Columns also have
// their numbers here, such as "#2".
using Names = std::map<std::u16string, std::u16string>;

// Takes an expression from the definition. Replaces the names of columns and fields in it by the names that they have
// in the crosstab. Texts in quotes stay as they are.
Text renamed(const Text& expression, const Names& names) {
    constexpr std::u16string_view original = u".original";
    std::u16string result;
    std::size_t copied = 0;
    Scanner scanner(expression);
    for (Token token = scanner.next(); token.kind != TokenKind::end; token = scanner.next()) {
        if (token.kind != TokenKind::word && token.kind != TokenKind::columnNumber) continue;
        const Text word = lowerCase(Text(expression.view().substr(token.start, token.end - token.start)));
        // In a word such as `sales.amount.original`, only `amount` is the name of the column.
        const std::size_t length = word.size() - (word.view().ends_with(original) ? original.size() : 0);
        const std::size_t first = word.view().substr(0, length).rfind(u'.') + 1;
        const auto known = names.find(std::u16string(word.view().substr(first, length - first)));
        if (known == names.end()) continue;
        result.append(expression.view().substr(copied, token.start + first - copied)).append(known->second);
        copied = token.start + length;
    }
    return Text(result.append(expression.view().substr(copied)));
}

// Replaces words such as "@year" by the key of the column. Such a word ends at one of the characters in `end`: a space,
// or within an expression a quote.
std::u16string withKey(std::u16string_view text, std::u16string_view key, std::u16string_view end) {
    std::u16string result;
    for (std::size_t at = 0; at < text.size();) {
        if (text[at] != u'@') {
            result += text[at++];
            continue;
        }
        result += key;
        at = std::min(text.size(), text.find_first_of(end, at));
    }
    return result;
}

// Doubles each "&", because a single one would mark an access key in a text on the screen.
std::u16string withoutAccelerator(std::u16string_view key) {
    std::u16string result;
    for (const char16_t c : key) result.append(c == u'&' ? 2 : 1, c);
    return result;
}

std::u16string escaped(std::u16string_view key) {  // for a text in quotes
    std::u16string result;
    appendEscaped(result, key, u"\"'~");
    return result;
}

// Objects that are copied together. Their expressions are compiled when all names are known.
struct Copies {
    struct Waiting {
        VX_GOB* object;
        int group, total;  // -1 for none
    };
    Names names;
    std::vector<Waiting> waiting;
};

struct Extent {
    int left, right;
};

class ObjectCopier {
public:
    ObjectCopier(ModifyRequest& change, VX_INSTANCE& definition, const CrosstabCells& cells)
        : change_(change), instance_(change.target), definition_(definition), cells_(cells) {}

    void makeAll(const DefinedPage& page) {
        Copies once;
        std::vector<Extent> groups;
        const auto isAlone = [](const PageColumn& column) { return !column.repeats && column.total < 0; };
        for (const PageColumn& column : page.columns)
            if (isAlone(column)) addColumn(column, -1, once);
        finishExpressions(once, -1);
        for (int group = 0; group < cells_.groupCount(); ++group) {
            Copies copies = {once.names};
            const int left = edge_ ? *edge_ + gap() : 0;
            for (const PageColumn& column : page.columns)
                if (column.repeats && column.object->kind == ObjectKind::column) addColumn(column, group, copies);
            groups.push_back({left, edge_.value_or(left)});
            for (const PageColumn& column : page.columns)
                if (column.repeats && column.object->kind == ObjectKind::compute &&
                    cells_.levelsClosedBy(group) >= std::max(0, column.total - 1))
                    addColumn(column, group, copies);
            finishExpressions(copies, group);
        }
        for (const PageColumn& column : page.columns)
            if (column.total == 0) addColumn(column, -1, once);
        for (const VX_GOB* other : page.others) add(*other, leftOf(*other), -1, -1, once);
        finishExpressions(once, -1);
        widenSpans(groups);
    }

private:
    int gap() const { return std::max(1, vxPixelsToUnitsX(instance_, 1)); }

    // Adds the names and numbers that the columns of the definition have in the crosstab, even if no object shows them.
    void nameColumns(int group, Copies& copies) const {
        const VX_TABLE &defined = *definition_.table, &made = *instance_.table;
        for (int column = 1; column <= defined.columnCount(); ++column)
            if (const int number = cells_.columnFor(column, group); number > 0) {
                copies.names[std::u16string(defined.column(column).name.view())] =
                    std::u16string(made.column(number).name.view());
                copies.names[u'#' + decimalText(column)] = u'#' + decimalText(number);
            }
    }

    int headerLevelOf(const VX_BAND& model) const {  // -1 for other bands
        if (&model == &definition_.header) return 0;
        const auto& further = definition_.furtherHeaders;
        const auto found = std::ranges::find(further, &model, [](const auto& band) { return band.get(); });
        return found == further.end() ? -1 : static_cast<int>(found - further.begin()) + 1;
    }

    Attr whole(int number, const Attr& model) {
        return compileValue(change_.compile, decimalText(number), Root::whole, Written::value, model->units);
    }
    Attr constant(const Attr& model, const std::u16string& text) {
        Attr value = Attr::make(*model);
        value->tree = {};
        value->literal = value->cached = Text(text);
        std::u16string source = text;  // what follows a TAB would be an expression
        std::ranges::replace(source, u'\t', u' ');
        value->source = Text(source);
        return value;
    }

    Text uniqueName(const Text& wanted) {
        constexpr std::size_t longest = 40, longestStem = 34;
        if (wanted.empty()) return {};
        const auto isFree = [&](const Text& name) { return !instance_.objectNames.contains(name); };
        if (wanted.size() <= longest && isFree(wanted)) return wanted;
        const Text stem(wanted.view().substr(0, longestStem));
        for (int& number = usedNumbers_[stem];;)
            if (const Text name(withNumber(stem, ++number)); isFree(name)) return name;
    }

    // The expressions of a copied object still have names from the definition. Replaces them by the names in the
    // crosstab, and marks the expressions so that they are compiled again later.
    void waitForNames(VX_GOB& object, const Names& names) {
        forEachValue(instance_, object, [&](Attr& value) {
            if (hasExpression(value)) value = deferAgain(change_.compile, value, renamed(value->source, names));
        });
    }

    VX_GOB* add(const VX_GOB& model, int left, int group, int total, Copies& copies) {
        VX_BAND* const band = bandLike(instance_, definition_, *model.band);
        if (!band) return nullptr;
        std::unique_ptr<VX_GOB> copied = model.copy();
        VX_GOB& object = *copied;
        object.name = uniqueName(model.name);
        if (!object.name.empty()) crosstabState(instance_).copies[&model].push_back(object.name);
        if (!model.name.empty() && object.name != model.name)
            copies.names[std::u16string(model.name.view())] = std::u16string(object.name.view());
        const int by = left - leftOf(model);
        if (auto* line = as<VX_GOB_LINE>(&object); line && by != 0) {
            line->x1 = whole(numberIn(line->x1) + by, line->x1);
            line->x2 = whole(numberIn(line->x2) + by, line->x2);
        } else if (by != 0 && object.x) {
            object.x = whole(left, object.x);
        }
        vxRegisterObject(change_.compile, *band, std::move(copied));
        if (auto* field = as<VX_GOB_COMPUTE>(&object)) change_.compile.computes.push_back(field);
        change_.noteCreated(object);
        copies.waiting.push_back({&object, group, total});
        return &object;
    }

    // Adds one column of the page with the objects that belong to it. If it appears only once, `group` is -1.
    void addColumn(const PageColumn& column, int group, Copies& copies) {
        const auto* const model = as<VX_GOB_COLUMN>(column.object);
        const int number = model ? cells_.columnFor(model->column, group) : 0;
        if (model && number == 0) return;
        const int left = edge_ ? *edge_ + gap() : column.left();
        VX_GOB* const object = add(*column.object, left, group, column.total, copies);
        if (!object) return;
        if (auto* shown = as<VX_GOB_COLUMN>(object)) {
            shown->column = number;
            VX_COLUMN_DESC& shows = instance_.table->column(number);
            if (!shows.shownBy) shows.shownBy = shown;
            change_.noteEditor(*shown);
        }
        for (const VX_GOB* stacked : column.stacked) addStacked(column, *stacked, left, group, copies);
        edge_ = left + widthOf(*object);
    }

    void addStacked(const PageColumn& column, const VX_GOB& model, int left, int group, Copies& copies) {
        const int level = headerLevelOf(*model.band);
        const std::size_t levels = cells_.levelCount();
        const bool isUpper = group >= 0 && level >= 1 && static_cast<std::size_t>(level) < levels;
        if (isUpper && group > 0 && !cells_.beginsAt(group, static_cast<std::size_t>(level))) return;
        // If there are several headers, the topmost one has the names of the expressions, which are needed only once.
        if (group > 0 && level == 0 && !definition_.furtherHeaders.empty() && !holdsKey(model)) return;
        VX_GOB* const object = add(model, left + leftOf(model) - column.left(), group, column.total, copies);
        if (!object || group < 0) return;
        if (isUpper) spans_.push_back({object, group, static_cast<std::size_t>(level)});
        if (!holdsKey(*object)) return;
        auto& text = *as<VX_GOB_TEXT>(object);
        const auto& keys = cells_.shownKeysOf(group);
        const std::size_t place = column.total > 0 ? placeOfTotal(keys, column.total)
                                  : isUpper        ? static_cast<std::size_t>(level) - 1
                                                   : keys.size() - 1;
        text.text =
            constant(text.text, withKey(std::get<Text>(text.text->literal), withoutAccelerator(keys[place]), u" "));
    }
    static bool holdsKey(const VX_GOB& object) {
        const auto* text = as<VX_GOB_TEXT>(&object);
        const auto* shown = text && text->text ? std::get_if<Text>(&text->text->literal) : nullptr;
        return shown && shown->view().find(u'@') != std::u16string_view::npos;
    }
    static std::size_t placeOfTotal(const std::vector<Text>& keys, int total) {
        return keys.size() - std::min(keys.size(), static_cast<std::size_t>(total));
    }

    void finishExpressions(Copies& copies, int group) {
        nameColumns(group, copies);
        for (const Copies::Waiting& each : copies.waiting) {
            auto* field = as<VX_GOB_COMPUTE>(each.object);
            if (field && each.total > 0 && field->expression) {
                const auto& keys = cells_.keysOf(each.group);
                const std::size_t place = placeOfTotal(keys, each.total);
                std::u16string key(keys[place].view());
                // If there are more than two column expressions, join the keys of all levels down to the level of the
                // total, the outermost key first.
                if (keys.size() > 2)
                    for (std::size_t outer = place; outer-- > 0;) key.insert(0, keys[outer].view());
                field->expression = Attr::make(*field->expression);
                field->expression->source = Text(withKey(field->expression->source, escaped(key), u"\""));
            }
            waitForNames(*each.object, copies.names);
        }
        copies.waiting.clear();
    }

    // Makes each heading that is above several groups of columns as wide as all of them together.
    void widenSpans(const std::vector<Extent>& groups) {
        for (const Span& span : spans_) {
            int last = span.group;
            while (last + 1 < cells_.groupCount() && !cells_.beginsAt(last + 1, span.level)) ++last;
            const int left = groups[span.group].left, right = groups[last].right;
            if (last > span.group) span.object->width = whole(right - left, span.object->width);
        }
    }

    // A heading of an upper level. It can be above several groups of columns.
    struct Span {
        VX_GOB* object;
        int group;
        std::size_t level;
    };

    ModifyRequest& change_;
    VX_INSTANCE& instance_;
    VX_INSTANCE& definition_;
    const CrosstabCells& cells_;

    std::optional<int> edge_;  // right edge of the columns so far
    std::vector<Span> spans_;
    std::unordered_map<Text, int> usedNumbers_;  // for each name, the last number that was added to make it unique
};

}  // namespace

std::u16string withNumber(std::u16string_view name, int number) {
    return std::u16string(name) + u"_" + decimalText(number);
}

void copyObjects(ModifyRequest& change, VX_INSTANCE& definition, const DefinedPage& page, const CrosstabCells& cells) {
    ObjectCopier(change, definition, cells).makeAll(page);
}
