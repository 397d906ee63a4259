#include "engine/crosstab/define.h"

#include "engine/compiler/write.h"
#include "engine/crosstab/cells.h"
#include "engine/crosstab/crosstab.h"
#include "engine/expr/compile.h"
#include "engine/expr/tree.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "engine/syntaxgen/looks.h"
#include "engine/syntaxgen/syntaxgen.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <utility>

namespace {

// The keys of a group of columns: one for each column expression, from the outermost level to the innermost.
using Keys = std::vector<Text>;

bool isPlainName(std::u16string_view text) {
    return !text.empty() && isLetter(text[0]) && text.find_first_of(u" ()+*-/:%='\",") == text.npos;
}

// The parts of a value such as "sum(amount for crosstab)".
struct ValueText {
    explicit ValueText(std::u16string_view text) {
        const std::size_t open = text.find(u'(');
        if (open == text.npos) {
            argument = text;
            return;
        }
        function = text.substr(0, open);
        const std::u16string_view inside = withoutLeading(text.substr(open + 1));
        argument = inside.substr(0, inside.find_first_of(u" )"));
        const std::u16string_view range = u"for crosstab)";
        const bool isWhole = sameName(trimmed(inside.substr(argument.size())), range);
        if (!isWhole) argument = {};
    }
    std::u16string name() const { return std::u16string(isPlainName(argument) ? argument : u"val"); }
    std::u16string heading() const {
        if (function.empty()) return headingOf(name());
        return headingOf(std::u16string(function) + (isPlainName(argument) ? u" of " + name() : u""));
    }
    bool isAggregate() const {
        static constexpr std::string_view functions[] = {"sum", "max", "min", "avg", "count"};
        return std::ranges::any_of(functions, [&](std::string_view each) { return isWord(function, each); });
    }
    // The function for totals of this value. Counts are added up.
    std::u16string total() const {
        return isWord(function, "count") ? u"sum" : std::u16string(lowerCase(Text(function)).view());
    }
    std::u16string_view function, argument;
};

// A column that the new crosstab takes over from the old one.
struct Kept {
    Text name;
    VX_GOB_COLUMN* object = nullptr;
};

class Definer {
public:
    // The rows are in `source`. The new crosstab gets the style of `model`.
    Definer(VX_INSTANCE& source, VX_INSTANCE& model, const VX_GOB_CROSSTAB& crosstab, CrosstabKind kind)
        : source_(source),
          model_(model),
          crosstab_(crosstab),
          isDynamic_(kind == CrosstabKind::dynamic),
          columns_(crosstabItems(source, crosstab.columns)),
          rows_(crosstabItems(source, crosstab.rows)),
          values_(crosstabItems(source, crosstab.values)) {}

    // Lets columns that `model_` already has keep their name and format. `lists` has the expressions from which
    // `model_` was made.
    void keepColumnsOf(const VX_GOB_CROSSTAB& lists) {
        const std::vector<Attr> rows = crosstabItems(source_, lists.rows),
                                values = crosstabItems(source_, lists.values);
        const auto note = [&](const std::vector<Attr>& items, std::size_t before) {
            for (std::size_t i = 0; i < items.size(); ++i) {
                const int number = static_cast<int>(before + i) + 1;
                if (!model_.table->hasColumn(number)) return;
                const VX_COLUMN_DESC& column = model_.table->column(number);
                kept_.push_back({items[i]->source, {column.name, as<VX_GOB_COLUMN>(column.shownBy)}});
            }
        };
        note(rows, 0);
        note(values, rows.size());
    }

    DefinedCrosstab define() {
        DefinedCrosstab defined;
        if (columns_.empty() || rows_.empty() || values_.empty() || !findKeys(defined.hasTooMany)) return defined;
        for (const Attr& row : rows_) addRowColumn(row);
        for (std::size_t group = 0; group < keys_.size(); ++group) addGroup(group);
        addGrandTotals();
        alignHeights();
        nameTheLists();
        if (!isDynamic_) writeKeys();

        table_.source = Text(selectText(source_.table->sql));
        table_.arguments = source_.table->arguments;
        const GeneratedSyntax syntax = generateFromColumns(std::move(table_), presentation());
        if (syntax.text.given()) defined.report = compileText(syntax.text, source_.hostContext);
        return defined;
    }

private:
    // Finds the keys of the columns. Returns false if there are none. A dynamic crosstab finds its keys later, so until
    // then it has texts such as "@year".
    bool findKeys(bool& hasTooMany) {
        if (isDynamic_) {
            Keys placeholders;
            for (const Attr& column : columns_)
                placeholders.emplace_back(isPlainName(column->source) ? u"@" + std::u16string(column->source.view())
                                                                      : std::u16string(u"@col"));
            keys_.push_back(placeholders);
            shownKeys_.push_back(placeholders);
            return true;
        }
        const auto cells = source_.rows.set->count() > 0 ? computeCells(source_, crosstab_) : nullptr;
        if (cells) {
            keys_ = cells->columnKeys;
            shownKeys_ = cells->shownKeys;
        }
        hasTooMany = cells && cells->hasTooMany;
        return !keys_.empty();
    }

    // Returns a column of the source whose format suits the results of an expression. Null if there is none, or if the
    // expression counts values.
    const VX_COLUMN_DESC* matchingColumn(const Attr& expression) const {
        if (isWord(ValueText(expression->source).function, "count")) return nullptr;
        const ColumnType type = columnTypeOf(expression);
        for (const VX_EXPR_NODE* node : vxExprCollectColumnRefs(expression)) {
            const VX_COLUMN_DESC& column = source_.table->column(node->column);
            const bool isSame = type == ColumnType::number ? holdsNumbers(column.type) : column.type == type;
            if (isSame || &column == columnItself(expression)) return &column;
        }
        return nullptr;
    }
    const Kept* keptFor(const Attr& expression) const {
        const auto found = std::ranges::find(kept_, expression->source, &std::pair<Text, Kept>::first);
        return found == kept_.end() ? nullptr : &found->second;
    }

    // Returns the column of the source if the expression is its name, or its sum, minimum or maximum as in sum(amount
    // for crosstab). Otherwise returns null.
    const VX_COLUMN_DESC* columnItself(const Attr& expression) const {
        static constexpr std::string_view functions[] = {"", "sum", "min", "max"};
        const ValueText text(expression->source);
        if (std::ranges::none_of(functions, [&](std::string_view each) { return isWord(text.function, each); }))
            return nullptr;
        const auto& columns = source_.table->columns;
        const auto found = std::ranges::find_if(
            columns, [&](const VX_COLUMN_DESC& column) { return sameName(column.name, trimmed(text.argument)); });
        return found == columns.end() ? nullptr : &*found;
    }

    // Gives a column the type of an expression. If columnItself() finds a column of the source, further details are
    // known: the length of texts, whether dates have a time, and the number of decimal places.
    void takeType(GeneratedColumn& column, const Attr& expression) const {
        constexpr int usualText = 20;
        const VX_COLUMN_DESC* const itself = columnItself(expression);
        const ColumnType type = columnTypeOf(expression);
        column.stored.type = type;
        if (type == ColumnType::text) {
            const bool isKnown = itself && holdsTexts(itself->type) && itself->length > 0;
            column.stored.length = isKnown ? itself->length : usualText;
            column.characters = std::min(column.stored.length, 2 * usualText);
        } else if (itself && type == ColumnType::datetime && holdsDatesOrTimes(itself->type)) {
            column.stored.type = itself->type;
        } else if (type == ColumnType::number) {
            // There can be many columns side by side. So only whole numbers from the source, and their sums, get space
            // for the longest number.
            constexpr int usualDigits = 7;
            const bool isCount = isWord(ValueText(expression->source).function, "count");
            const bool isWhole =
                itself && (itself->type == ColumnType::wholeNumber || itself->type == ColumnType::unsignedNumber);
            column.isWhole = isCount || isWhole;
            column.digits = isWhole ? 0 : usualDigits;
            if (!itself || itself->type != ColumnType::decimal) return;
            column.stored.type = itself->type;
            column.stored.decimalPlaces = itself->decimalPlaces;
        }
    }

    GeneratedColumn columnFor(const Attr& expression, const std::u16string& name) const {
        constexpr int usualDate = 12, usualMoment = 22;
        GeneratedColumn column;
        column.stored.name = Text(name);
        column.characters = usualDate;
        takeType(column, expression);
        if (column.stored.type == ColumnType::datetime) column.characters = usualMoment;
        const VX_COLUMN_DESC* const like = matchingColumn(expression);
        if (like) column.stored.values = like->values;
        const Kept* const kept = keptFor(expression);
        if (kept) column.stored.name = kept->name;
        VX_GOB_COLUMN* const model = kept ? kept->object : like ? as<VX_GOB_COLUMN>(like->shownBy) : nullptr;
        if (!model) return column;
        column.look = lookOf(*model, Ruler(model_.units));
        // The average of whole numbers can have decimal places, so a new column does not get a format that hides them.
        const Text format = textIn(model->format);
        const bool hidesPlaces =
            isWord(ValueText(expression->source).function, "avg") && format.view().find(u'.') == format.view().npos;
        if (format != u"[general]" && (kept || !hidesPlaces)) column.format = format;
        column.editedAs = GeneratedEdit{model->edit, model->editName};
        column.height = roomFor(numberIn(model->height));
        // A column that the old crosstab already had keeps its width, unless its heading needs more space. A new column
        // becomes at least as wide as `model`, the object whose format it gets, because a sum can need more space than
        // the numbers that it adds up.
        (kept ? column.width : column.minWidth) = roomFor(numberIn(model->width));
        return column;
    }

    void addRowColumn(const Attr& row) {
        const bool isPlain = isPlainName(row->source);
        GeneratedColumn column = columnFor(row, isPlain ? std::u16string(row->source.view()) : u"row_column");
        column.heading = isPlain ? headingOf(row->source) : std::u16string(row->source.view());
        table_.columns.push_back(std::move(column));
    }

    // Whether the key of a group differs from that of the previous group, at this level or an outer one. Levels count
    // from 0.
    bool beginsAt(std::size_t group, std::size_t level) const {
        const auto end = static_cast<std::ptrdiff_t>(level) + 1;
        return group == 0 || !std::equal(keys_[group].begin(), keys_[group].begin() + end, keys_[group - 1].begin());
    }
    // Returns how many levels of keys end with this group, without the innermost level. A level ends if the next group
    // has another key at this level or at an outer one, or if there is no next group.
    std::size_t levelsClosedBy(std::size_t group) const {
        const std::size_t upper = columns_.size() - 1;
        if (group + 1 == keys_.size()) return upper;
        std::size_t closed = 0;
        for (std::size_t level = 0; level < upper; ++level) closed += beginsAt(group + 1, level);
        return closed;
    }

    void addGroup(std::size_t group) {
        const Keys& keys = shownKeys_[group];
        const std::size_t first = table_.columns.size();
        for (const Attr& value : values_) {
            const ValueText text(value->source);
            GeneratedColumn column = columnFor(value, text.name());
            column.heading = values_.size() == 1 ? std::u16string(keys.back().view()) : text.heading();
            column.total = Text(text.isAggregate() ? text.total() : u"");
            table_.columns.push_back(std::move(column));
        }
        // If there is only one value expression, the innermost keys are the headings of its columns.
        const std::size_t above = keys.size() - (values_.size() == 1 ? 1 : 0);
        for (std::size_t level = 0; level < above; ++level) {
            if (!beginsAt(group, level)) continue;
            std::size_t last = group;
            while (last + 1 < keys_.size() && !beginsAt(last + 1, level)) ++last;
            auto& texts = table_.columns[first].above;
            texts.resize(level + 2);
            texts[level + 1] = {std::u16string(keys[level].view()), columnsBetween(group, last)};
        }
        for (std::size_t level = 1; level <= levelsClosedBy(group); ++level)
            for (std::size_t value = 0; value < values_.size(); ++value) addTotal(value, level, group);
    }
    // The number of columns from group `first` to group `last`, including both groups and the totals between them.
    int columnsBetween(std::size_t first, std::size_t last) const {
        std::size_t count = values_.size();
        for (std::size_t group = first; group < last; ++group)
            count += values_.size() + levelsClosedBy(group) * aggregateCount();
        return static_cast<int>(count);
    }
    std::size_t aggregateCount() const {
        return static_cast<std::size_t>(
            std::ranges::count_if(values_, [](const Attr& value) { return ValueText(value->source).isAggregate(); }));
    }

    // Adds a total of a value expression over several columns, if the expression is an aggregate such as sum(). If
    // `level` is 0, the total is over all columns. Otherwise it is over the columns that have the same keys as `group`,
    // apart from the `level` innermost keys.
    void addTotal(std::size_t value, std::size_t level, std::size_t group) {
        const Keys& keys = keys_[group];
        const ValueText text(values_[value]->source);
        if (!text.isAggregate()) return;
        GeneratedColumn column = columnFor(values_[value], u"");
        column.stored.name = Text((level > 0 ? u"" : u"grand_") + std::u16string(text.function) + u"_" + text.name());
        column.editedAs.reset();
        // A total can need more space than the values of its columns. So the width of these columns is only the
        // smallest width for the total.
        column.minWidth = std::max(column.minWidth, std::exchange(column.width, 0));
        column.total = Text(text.total());
        std::u16string expression = u"crosstab" + text.total() + u"(" + decimalText(value + 1);
        column.heading = values_.size() == 1 ? u"Grand Total" : u"Total " + text.heading();
        if (level > 0) {
            const std::size_t place = keys.size() - level - 1;
            std::u16string key(keys[place].view());
            // With more than two levels, join the keys of all levels down to this one, the outermost key first.
            if (!isDynamic_ && keys.size() > 2)
                for (std::size_t outer = place; outer-- > 0;) key.insert(0, keys[outer].view());
            expression += u", " + decimalText(level + 1) + u", " + quotedText(key);
            column.heading = std::u16string(shownKeys_[group][place].view()) + u" " + text.heading();
        }
        column.expression = Text(expression + u")");
        table_.columns.push_back(std::move(column));
    }
    void addGrandTotals() {
        for (std::size_t value = 0; value < values_.size(); ++value) addTotal(value, 0, 0);
    }

    // Makes all columns equally high. Otherwise some would have the height of a column in the source, and the lines
    // between rows would be uneven.
    void alignHeights() {
        const int tallest = std::ranges::max(table_.columns, {}, &GeneratedColumn::height).height;
        for (GeneratedColumn& column : table_.columns) column.height = tallest;
    }

    // Writes the names of the column expressions into the topmost header. If there is only one value expression, also
    // writes its name there.
    void nameTheLists() {
        const auto nameAt = [&](std::size_t column, const std::u16string& text) {
            if (column >= table_.columns.size()) return;
            auto& texts = table_.columns[column].above;
            if (texts.empty()) texts.resize(1);
            texts[0].text = text;
        };
        if (values_.size() == 1) nameAt(0, ValueText(values_[0]->source).heading());
        std::u16string names;
        for (const Attr& column : columns_)
            names += (names.empty() ? u"" : u", ") +
                     (isPlainName(column->source) ? headingOf(column->source) : std::u16string(column->source.view()));
        nameAt(rows_.size(), names);
    }

    // Writes the key of each column, and for upper levels also the number of columns that have it.
    void writeKeys() {
        const std::size_t levels = columns_.size();
        for (std::size_t level = levels; level-- > 0;) {
            std::u16string texts;
            std::size_t count = 0;
            for (std::size_t group = 0; group < keys_.size(); ++group) {
                count += values_.size();
                const bool ends = group + 1 == keys_.size() || beginsAt(group + 1, level);
                const std::u16string key(keys_[group][level].view());
                if (level + 1 == levels) {
                    for (std::size_t value = 0; value < values_.size(); ++value) texts += key + u'\t';
                } else if (ends) {
                    texts += key + u' ' + decimalText(count) + u'\t';
                    count = 0;
                }
            }
            table_.crosstabData.emplace_back(texts.substr(0, texts.size() - 1));
        }
    }

    Presentation presentation() const {
        Presentation wanted = *readPresentation(u"style(type=crosstab)", &model_);
        wanted.headers = static_cast<int>(columns_.size()) + (values_.size() > 1 ? 2 : 1);
        Presentation::Crosstab& lists = wanted.crosstab;
        lists.columns = crosstab_.columns->source;
        lists.rows = crosstab_.rows->source;
        lists.values = crosstab_.values->source;
        lists.sourceNames = crosstab_.sourceNames.empty() ? namesOfSource() : crosstab_.sourceNames;
        lists.isOnly = true;
        lists.isDynamic = isDynamic_;
        lists.rowCount = static_cast<int>(rows_.size());
        return wanted;
    }
    Text namesOfSource() const {
        std::u16string names;
        for (const VX_COLUMN_DESC& column : source_.table->columns)
            if (!column.compute && !column.isDestroyed) (names += names.empty() ? u"" : u", ") += column.name.view();
        return Text(names);
    }

    VX_INSTANCE& source_;
    VX_INSTANCE& model_;
    const VX_GOB_CROSSTAB& crosstab_;
    const bool isDynamic_;
    const std::vector<Attr> columns_, rows_, values_;
    std::vector<Keys> keys_, shownKeys_;  // as stored in definitions, and as the user sees them
    // Columns of the old crosstab that can be kept, each with the text of its expression.
    std::vector<std::pair<Text, Kept>> kept_;
    GeneratedTable table_;
};

const VX_GOB_CROSSTAB* crosstabIn(const VX_INSTANCE& report) {
    if (!report.foreground) return nullptr;
    for (const auto& object : report.foreground->objects)
        if (const auto* crosstab = as<VX_GOB_CROSSTAB>(object.get())) return crosstab;
    return nullptr;
}

}  // namespace

DefinedCrosstab defineCrosstab(VX_INSTANCE& report, CrosstabKind kind) {
    const VX_GOB_CROSSTAB* crosstab = crosstabIn(report);
    return crosstab ? Definer(report, report, *crosstab, kind).define() : DefinedCrosstab();
}

DefinedCrosstab redefineCrosstab(VX_INSTANCE& report, const CrosstabLists& lists, CrosstabKind kind) {
    const VX_GOB_CROSSTAB* const old = vxGetCrosstabDef(report);
    VX_INSTANCE* const source = old ? vxDescribeRetrieveResult(report) : nullptr;
    if (!source) return {};
    // The new columns get their format from existing ones. For a dynamic crosstab, these are the columns of its
    // definition, because the definition has each column only once.
    VX_INSTANCE* const definition = findInstance(crosstabState(report).definition);
    VX_GOB_CROSSTAB crosstab = *old;
    const auto list = [](const Text& text) { return vxNewAttrRecord(text, Root::list, Written::expression).value; };
    crosstab.columns = list(lists.columns);
    crosstab.rows = list(lists.rows);
    crosstab.values = list(lists.values);
    Definer definer(*source, definition ? *definition : report, crosstab, kind);
    definer.keepColumnsOf(*old);
    return definer.define();
}

std::optional<ChangedLists> compareCrosstabLists(VX_INSTANCE& report, const CrosstabLists& lists) {
    const VX_GOB_CROSSTAB* const old = vxGetCrosstabDef(report);
    VX_INSTANCE* const source = old ? vxDescribeRetrieveResult(report) : nullptr;
    if (!source) return {};
    const auto textsOf = [&](const auto& list) {
        std::vector<Text> texts;
        for (const Attr& item : crosstabItems(*source, list)) texts.push_back(item->source);
        return texts;
    };
    const std::vector<Text> columns = textsOf(lists.columns), rows = textsOf(lists.rows),
                            values = textsOf(lists.values);
    if (columns.empty() || rows.empty() || values.empty()) return {};
    return ChangedLists{columns != textsOf(old->columns), !std::ranges::is_permutation(rows, textsOf(old->rows)),
                        !std::ranges::is_permutation(values, textsOf(old->values))};
}
