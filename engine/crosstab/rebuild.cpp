#include "engine/crosstab/rebuild.h"

#include "engine/compiler/context.h"
#include "engine/compiler/walk.h"
#include "engine/data/data.h"
#include "engine/data/rows.h"
#include "engine/expr/compile.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/tree.h"
#include "engine/layout/objects.h"
#include "engine/model/names.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "engine/props/modify_request.h"
#include "engine/props/questions.h"
#include "engine/props/statements.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

using Names = std::map<std::u16string, std::u16string>;  // of columns and fields: as written, and in a copy

int numberOf(const Attr& attribute) {
    const auto* number = attribute ? std::get_if<double>(&attribute->literal) : nullptr;
    return number ? static_cast<int>(*number) : 0;
}

// A line has the places of its ends instead.
int leftOf(const VX_GOB& object) {
    const auto* line = as<VX_GOB_LINE>(&object);
    return line ? std::min(numberOf(line->x1), numberOf(line->x2)) : numberOf(object.x);
}
int widthOf(const VX_GOB& object) {
    const auto* line = as<VX_GOB_LINE>(&object);
    return line ? std::abs(numberOf(line->x1) - numberOf(line->x2)) : numberOf(object.width);
}

std::u16string decimalText(int number) {
    std::u16string text;
    appendNumber(text, number);
    return text;
}

std::u16string withNumber(std::u16string_view name, int number) {
    return std::u16string(name) + u"_" + decimalText(number);
}

// Words that are names take those of the copy; texts in quotes stay as they are.
Text renamed(const Text& expression, const Names& names) {
    std::u16string result;
    std::size_t copied = 0;
    Scanner scanner(expression);
    for (Token token = scanner.next(); token.kind != TokenKind::end; token = scanner.next()) {
        const auto known = token.kind == TokenKind::word
                               ? names.find(std::u16string(lowerCase(Text(token.content)).view()))
                               : names.end();
        if (known == names.end()) continue;
        result.append(expression.view().substr(copied, token.start - copied)).append(known->second);
        copied = token.end;
    }
    return Text(result.append(expression.view().substr(copied)));
}

// "@year" and the like stand for the key of the column, up to the next blank, or within an expression up to the quote.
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

std::u16string escaped(const std::u16string& key) {  // for a text in quotes
    std::u16string result;
    for (const char16_t character : key) {
        if (character == u'"' || character == u'\'' || character == u'~') result += u'~';
        result += character;
    }
    return result;
}

// An object of the detail that makes a column on the page, with everything that stands above and below it.
struct PageColumn {
    const VX_GOB* object = nullptr;
    std::vector<const VX_GOB*> stacked;
    bool repeats = false;
    int total = -1;  // which level of the keys it sums up; -1: it is no total

    int left() const { return leftOf(*object); }
    int right() const { return left() + widthOf(*object); }
};

class Rebuild {
public:
    Rebuild(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells)
        : instance_(instance),
          definition_(definition),
          cells_(cells),
          state_(crosstabState(instance)),
          change_(instance, instance, u""),
          rowColumns_(static_cast<int>(cells.rowTypes.size())),
          valueCount_(static_cast<int>(cells.valueTypes.size())) {}

    void run() {
        findPageColumns();
        destroyOldObjects();
        const bool isOther = std::exchange(state_.definitionIsOther, false);
        if (isOther) takeBands();
        makeTable();
        if (isOther) arrangeAsDefined();
        storeCells(instance_, cells_);
        makeObjects();
        change_.recalcAggregates = change_.remeasureWidth = change_.updateScrollBars = change_.rebuildGrid = true;
        change_.follow(Then::relayoutRows);
        change_.act();
    }

private:
    // What the definition has

    bool showsValue(const VX_GOB& object) const {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        return column && column->column > rowColumns_;
    }
    void classify(PageColumn& column) {
        column.repeats = showsValue(*column.object);
        const auto* field = as<VX_GOB_COMPUTE>(column.object);
        if (!field) return;
        for (const VX_EXPR_NODE* function : vxExprCollectCrosstabFunctions(field->expression))
            column.total = std::max(column.total, static_cast<int>(function->keyLevel));
        if (column.total >= 0) {
            column.repeats = column.total > 0;
            return;
        }
        column.repeats = std::ranges::any_of(vxExprCollectColumnRefs(field->expression),
                                             [&](const VX_EXPR_NODE* node) { return node->column > rowColumns_; });
    }
    void findPageColumns() {
        for (const auto& object : definition_.detail.objects)
            if (object->kind == ObjectKind::column || object->kind == ObjectKind::compute)
                columns_.emplace_back().object = object.get();
        std::ranges::stable_sort(columns_, {}, &PageColumn::left);
        for (PageColumn& column : columns_) classify(column);
        forEachBand(definition_, [&](VX_BAND& band) {
            for (const auto& object : band.objects) {
                if (object->kind == ObjectKind::crosstab || isPageColumn(*object)) continue;
                PageColumn* const around = columnOf(*object);
                (around ? around->stacked : others_).push_back(object.get());
            }
        });
    }
    bool isPageColumn(const VX_GOB& object) const {
        return std::ranges::find(columns_, &object, &PageColumn::object) != columns_.end();
    }
    // An object belongs to the column that its left half touches.
    PageColumn* columnOf(const VX_GOB& object) {
        if (&*object.band == definition_.foreground.get() || &*object.band == definition_.background.get())
            return nullptr;
        const int left = leftOf(object), middle = left + std::max(1, widthOf(object) / 2);
        for (PageColumn& column : columns_)
            if (left < column.right() && column.left() < middle) return &column;
        return nullptr;
    }

    // The table

    void makeTable() {
        VX_TABLE& table = *instance_.table;
        const VX_TABLE& model = *definition_.table;
        const int groups = static_cast<int>(cells_.columnKeys.size());
        std::vector<VX_COLUMN_DESC> columns;
        state_.columns.clear();
        for (int column = 1; column <= rowColumns_; ++column) {
            columns.push_back(model.column(std::min(column, model.columnCount())));
            state_.columns.emplace_back();
        }
        UniqueNames names;  // two values may be called amount and amount_1: the next group has neither name
        for (const VX_COLUMN_DESC& column : model.columns) names.add(column.name);
        for (int group = 0; group < groups; ++group)
            for (int value = 1; value <= valueCount_; ++value) {
                VX_COLUMN_DESC& column =
                    columns.emplace_back(model.column(std::min(rowColumns_ + value, model.columnCount())));
                const Text name = column.name;
                for (int number = group; group > 0 && !names.add(column.name); ++number)
                    column.name = column.databaseName = Text(withNumber(name, number));
                state_.columns.push_back({value, cells_.columnKeys[static_cast<std::size_t>(group)]});
            }
        for (VX_COLUMN_DESC& column : columns) column.shownBy = nullptr;
        table.columns = std::move(columns);
        table.crosstabData = textsOfKeys();
        vxBuildColumnNameTable(instance_);
        startRowsOfTable(instance_);
    }

    // The keys as they are kept with a definition: the innermost of each column, and for each level above them the keys
    // with the number of columns that they span.
    std::vector<Text> textsOfKeys() const {
        const int groups = static_cast<int>(cells_.columnKeys.size());
        const std::size_t levels = groups > 0 ? cells_.columnKeys[0].size() : 0;
        std::vector<Text> texts;
        for (std::size_t level = 0; level < levels; ++level) {
            const std::size_t place = levels - 1 - level;
            std::u16string text;
            for (int group = 0, next; group < groups; group = next) {
                next = group + 1;
                while (level > 0 && next < groups && !beginsAt(next, place + 1)) ++next;
                const Text& key = cells_.columnKeys[static_cast<std::size_t>(group)][place];
                if (level > 0) {
                    text.append(key).append(u" ").append(decimalText((next - group) * valueCount_)).append(u"\t");
                } else {
                    for (int value = 0; value < valueCount_; ++value) text.append(key).append(u"\t");
                }
            }
            text.pop_back();
            texts.emplace_back(text);
        }
        return texts;
    }

    // Objects

    void destroyOldObjects() {
        std::vector<VX_GOB*> old;
        forEachObject(instance_, [&](VX_GOB& object) {
            if (object.kind != ObjectKind::crosstab) old.push_back(&object);
        });
        for (VX_GOB* object : old) destroyObject(change_, *object);
        state_.copies.clear();
    }

    // Objects find their bands by the places of those in the definition.
    void takeBands() {
        const auto take = [](VX_BAND& band, const VX_BAND& model) {
            band.height = model.height;
            band.heightAutosize = model.heightAutosize;
            band.level = model.level;
            band.color = model.color ? vxExprCopy(model.color) : Attr();
        };
        take(instance_.header, definition_.header);
        take(instance_.detail, definition_.detail);
        take(instance_.summary, definition_.summary);
        take(instance_.footer, definition_.footer);
        instance_.furtherHeaders.clear();
        for (const auto& model : definition_.furtherHeaders)
            take(*instance_.furtherHeaders.emplace_back(std::make_unique<VX_BAND>()), *model);
        instance_.background = definition_.background ? std::make_unique<VX_BAND>() : nullptr;
        instance_.groups.clear();
        instance_.sparseNames = definition_.sparseNames;
    }
    // A filter goes on as far as it names columns that are still there.
    void arrangeAsDefined() {
        VX_TABLE& table = *instance_.table;
        const Text filter = table.filter ? table.filter->source : Text();
        for (VX_INSTANCE* each : {&instance_, &definition_})
            each->table->filter =
                filter.given() ? vxCompileExpr(symbolsOf(*each), filter, Root::boolean, Written::expression).value
                               : Attr();
        if (!vxTableSetSortKeys(symbolsOf(instance_), definition_.table->sort.source, table.sort)) table.sort = {};
    }

    VX_BAND* bandLike(const VX_BAND& model) {
        VX_BAND* found = nullptr;
        std::vector<VX_BAND*> own;
        forEachBand(instance_, [&](VX_BAND& band) { own.push_back(&band); });
        std::size_t place = 0;
        forEachBand(definition_, [&](VX_BAND& band) {
            if (&band == &model && place < own.size()) found = own[place];
            ++place;
        });
        return found;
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
        const std::u16string_view stem = wanted.view().substr(0, longestStem);
        for (int number = 1;; ++number)
            if (const Text name(withNumber(stem, number)); isFree(name)) return name;
    }

    // Expressions are read again with the names that they mean now.
    void waitForNames(VX_GOB& object, const Names& names) {
        forEachValue(instance_, object, [&](Attr& value) {
            if (hasExpression(value)) value = waitAgain(change_.compile, value, renamed(value->source, names));
        });
    }

    VX_GOB* add(const VX_GOB& model, int left, Names& names) {
        VX_BAND* const band = bandLike(*model.band);
        if (!band) return nullptr;
        std::unique_ptr<VX_GOB> copied = model.copy();
        VX_GOB& object = *copied;
        object.name = uniqueName(model.name);
        if (!object.name.empty()) state_.copies[&model].push_back(object.name);
        if (!model.name.empty() && object.name != model.name)
            names[std::u16string(model.name.view())] = std::u16string(object.name.view());
        const int by = left - leftOf(model);
        if (auto* line = as<VX_GOB_LINE>(&object); line && by != 0) {
            line->x1 = whole(numberOf(line->x1) + by, line->x1);
            line->x2 = whole(numberOf(line->x2) + by, line->x2);
        } else if (by != 0 && object.x) {
            object.x = whole(left, object.x);
        }
        vxRegisterObject(change_.compile, *band, std::move(copied));
        if (auto* field = as<VX_GOB_COMPUTE>(&object)) change_.compile.computes.push_back(field);
        change_.noteCreated(object);
        made_.push_back(&object);
        return &object;
    }

    // One column of the page with what belongs to it. The key is that of the group, none for what appears once.
    void addColumn(const PageColumn& column, int group, Names& names) {
        const int left = edge_ ? *edge_ + gap() : column.left();
        const std::size_t first = made_.size();
        VX_GOB* const object = add(*column.object, left, names);
        if (!object) return;
        if (auto* shown = as<VX_GOB_COLUMN>(object)) {
            shown->column = ++lastColumn_;
            instance_.table->column(lastColumn_).shownBy = shown;
            names[std::u16string(definition_.table->column(as<VX_GOB_COLUMN>(column.object)->column).name.view())] =
                std::u16string(instance_.table->column(lastColumn_).name.view());
            change_.noteEditor(*shown);
        }
        for (const VX_GOB* stacked : column.stacked) addStacked(column, *stacked, left, group, names);
        edge_ = left + widthOf(*object);
        for (std::size_t i = first; i < made_.size(); ++i) waiting_.push_back({made_[i], group, column.total});
    }

    void addStacked(const PageColumn& column, const VX_GOB& model, int left, int group, Names& names) {
        const int level = headerLevelOf(*model.band);
        const std::size_t levels = cells_.columnKeys.empty() ? 0 : cells_.columnKeys[0].size();
        const bool isUpper = group >= 0 && level >= 1 && static_cast<std::size_t>(level) < levels;
        if (isUpper && group > 0 && !beginsAt(group, static_cast<std::size_t>(level))) return;
        // The highest of several headers names what the keys are, once.
        if (group > 0 && level == 0 && !definition_.furtherHeaders.empty() && !holdsKey(model)) return;
        VX_GOB* const object = add(model, left + leftOf(model) - column.left(), names);
        if (!object || group < 0) return;
        if (isUpper) spans_.push_back({object, group, static_cast<std::size_t>(level)});
        if (!holdsKey(*object)) return;
        auto& text = *as<VX_GOB_TEXT>(object);
        const auto& keys = cells_.columnKeys[static_cast<std::size_t>(group)];
        const std::size_t place = column.total > 0 ? placeOfTotal(keys, column.total)
                                  : isUpper        ? static_cast<std::size_t>(level) - 1
                                                   : keys.size() - 1;
        text.text = constant(text.text, withKey(std::get<Text>(text.text->literal), keys[place], u" "));
    }
    static bool holdsKey(const VX_GOB& object) {
        const auto* text = as<VX_GOB_TEXT>(&object);
        const auto* shown = text && text->text ? std::get_if<Text>(&text->text->literal) : nullptr;
        return shown && shown->view().find(u'@') != std::u16string_view::npos;
    }
    static std::size_t placeOfTotal(const std::vector<Text>& keys, int total) {
        return keys.size() - std::min(keys.size(), static_cast<std::size_t>(total));
    }

    // Whether another key of this level, counted from 1, begins with the group.
    bool beginsAt(int group, std::size_t level) const {
        const auto& now = cells_.columnKeys[static_cast<std::size_t>(group)];
        const auto& before = cells_.columnKeys[static_cast<std::size_t>(group - 1)];
        return !std::equal(now.begin(), now.begin() + static_cast<std::ptrdiff_t>(level), before.begin());
    }
    // How many upper levels end with the group.
    int levelsClosedBy(int group) const {
        const int levels = static_cast<int>(cells_.columnKeys[0].size());
        if (group + 1 == static_cast<int>(cells_.columnKeys.size())) return levels - 1;
        int closed = 0;
        for (int level = 1; level < levels; ++level) closed += beginsAt(group + 1, static_cast<std::size_t>(level));
        return closed;
    }

    int gap() const { return std::max(1, vxPixelsToUnitsX(instance_, 1)); }

    void makeObjects() {
        Names once;
        const auto isAlone = [](const PageColumn& column) { return !column.repeats && column.total < 0; };
        for (const PageColumn& column : columns_)
            if (isAlone(column)) addColumn(column, -1, once);
        finishExpressions(once);
        for (int group = 0; group < static_cast<int>(cells_.columnKeys.size()); ++group) {
            Names names = once;
            const int left = edge_ ? *edge_ + gap() : 0;
            for (const PageColumn& column : columns_)
                if (column.repeats && column.object->kind == ObjectKind::column) addColumn(column, group, names);
            groupEnds_.push_back({left, edge_.value_or(left)});
            for (const PageColumn& column : columns_)
                if (column.repeats && column.object->kind == ObjectKind::compute &&
                    levelsClosedBy(group) >= std::max(0, column.total - 1))
                    addColumn(column, group, names);
            finishExpressions(names);
        }
        for (const PageColumn& column : columns_)
            if (column.total == 0) addColumn(column, -1, once);
        for (const VX_GOB* other : others_) {
            VX_GOB* const object = add(*other, leftOf(*other), once);
            if (object) waiting_.push_back({object, -1, -1});
        }
        finishExpressions(once);
        widenSpans();
    }

    void finishExpressions(const Names& names) {
        for (const Waiting& each : waiting_) {
            auto* field = as<VX_GOB_COMPUTE>(each.object);
            if (field && each.total > 0 && field->expression) {
                const auto& keys = cells_.columnKeys[static_cast<std::size_t>(each.group)];
                const std::size_t place = placeOfTotal(keys, each.total);
                std::u16string key(keys[place].view());
                if (keys.size() > 2)  // then it is known by all keys around it too
                    for (std::size_t outer = place; outer-- > 0;) key.insert(0, keys[outer].view());
                field->expression = Attr::make(*field->expression);
                field->expression->source = Text(withKey(field->expression->source, escaped(key), u"\""));
            }
            waitForNames(*each.object, names);
        }
        waiting_.clear();
    }

    // The key of an upper level stands over all columns that have it.
    void widenSpans() {
        for (const Span& span : spans_) {
            int last = span.group;
            while (last + 1 < static_cast<int>(cells_.columnKeys.size()) && !beginsAt(last + 1, span.level)) ++last;
            const int left = groupEnds_[static_cast<std::size_t>(span.group)].first,
                      right = groupEnds_[static_cast<std::size_t>(last)].second;
            if (last > span.group) span.object->width = whole(right - left, span.object->width);
        }
    }

    struct Waiting {
        VX_GOB* object;
        int group, total;
    };
    struct Span {
        VX_GOB* object;
        int group;
        std::size_t level;
    };

    VX_INSTANCE& instance_;
    VX_INSTANCE& definition_;
    const CrosstabCells& cells_;
    CrosstabState& state_;
    ModifyRequest change_;
    const int rowColumns_, valueCount_;

    std::vector<PageColumn> columns_;
    std::vector<const VX_GOB*> others_;
    std::vector<VX_GOB*> made_;
    std::vector<Waiting> waiting_;
    std::vector<Span> spans_;
    std::optional<int> edge_;                     // of the columns so far
    std::vector<std::pair<int, int>> groupEnds_;  // left and right of each
    int lastColumn_ = 0;
};

}  // namespace

void storeCells(VX_INSTANCE& instance, const CrosstabCells& cells) {
    RowSet& rows = *instance.rows.set;
    for (const CrosstabCells::Row& row : cells.rows) {
        const RowId added = rows.append();
        int column = 0;
        for (const std::vector<Value>* values : {&row.keys, &row.values})
            for (const Value& value : *values)
                if (++column <= rows.columnCount()) rows.store(added, column, value);
    }
}

void rebuildCrosstab(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells) {
    Rebuild(instance, definition, cells).run();
}
