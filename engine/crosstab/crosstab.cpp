#include "engine/crosstab/crosstab.h"

#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "engine/crosstab/date_texts.h"
#include "engine/crosstab/define.h"
#include "engine/crosstab/rebuild.h"
#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/result.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/select.h"
#include "engine/data/delegates.h"
#include "engine/expr/compile.h"
#include "engine/expr/functions.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/notify/notify.h"
#include "engine/props/delegates.h"
#include "engine/rows/rows.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <utility>

namespace {

// Registers a hidden report that belongs to the crosstab.
VX_INSTANCE& makeHidden(std::unique_ptr<VX_INSTANCE> instance) {
    VX_INSTANCE& made = registerInstance(std::move(instance));
    startRows(made);
    return made;
}

VX_INSTANCE* definitionOf(VX_INSTANCE& instance) {
    CrosstabState& state = crosstabState(instance);
    if (VX_INSTANCE* known = findInstance(state.definition)) return known;
    CompiledReport copy = compileText(vxWriteSyntax(instance), instance.hostContext);
    if (!copy.instance) return nullptr;
    VX_INSTANCE& made = makeHidden(std::move(copy.instance));
    state.definition = made.handle;
    state.order.remember(made);
    return &made;
}

// The parts of a date that the expressions of a crosstab use, as in date(start) or hour(start).
struct Parts {
    bool day = false, time = false;
};
Parts partsTaken(const VX_GOB_CROSSTAB& crosstab, const Text& column) {
    Parts taken;
    for (const Attr& list : {crosstab.columns, crosstab.rows, crosstab.values}) {
        Scanner scanner(list ? list->source.view() : std::u16string_view());
        while (!scanner.atEnd()) {
            const Token name = scanner.next();
            const auto* function = name.kind == TokenKind::word ? findExprFunction(name.content) : nullptr;
            if (!function || !scanner.accept(TokenKind::open) || !sameName(scanner.peek().content, column)) continue;
            taken.day |= function->form == CallForm::date || function->arguments[0] == Argument::date;
            taken.time |= function->form == CallForm::time || function->arguments[0] == Argument::timeOrDate;
        }
    }
    return taken;
}

struct DataCrosstabDelegateImpl final : DataCrosstabDelegate {
    VX_INSTANCE* sourceFor(VX_INSTANCE& instance, const std::vector<ResultColumn>& described) override {
        const VX_GOB_CROSSTAB* crosstab = vxGetCrosstabDef(instance);
        if (!crosstab) return nullptr;
        const auto names = vxGetCrosstabSourceList(crosstab->sourceNames);
        auto table = vxBuildTableFromResult(*instance.table, described, names.value_or(std::vector<Text>()));
        std::vector<int> guessedTexts = takeTypes(*instance.table, *crosstab, *table, described);
        VX_INSTANCE& source = makeCrosstabSource(instance, std::move(table));
        crosstabState(instance).guessedTexts = std::move(guessedTexts);
        return &source;
    }
    bool makeCells(VX_INSTANCE& instance) override { return vxCrosstabCalcData(instance); }

private:
    // Finds the types of source columns if the database does not report them, or if it stores dates as texts. Usually a
    // column gets the type of the crosstab's column with the same name. But that type may not suit. For example, the
    // crosstab may only count the values, or it may show only dates although one of its expressions uses the time.
    // Returns the columns of texts whose type is still unknown.
    static std::vector<int> takeTypes(const VX_TABLE& crosstab, const VX_GOB_CROSSTAB& lists, VX_TABLE& source,
                                      const std::vector<ResultColumn>& described) {
        std::vector<int> guessedTexts;
        for (std::size_t i = 0; i < described.size(); ++i) {
            const bool isDeclared = described[i].type != DatabaseType::unknown && !described[i].isGuessed;
            if (isDeclared && !described[i].keepsDates) continue;
            VX_COLUMN_DESC& column = source.columns[i];
            const auto same = std::ranges::find(crosstab.columns, column.name, &VX_COLUMN_DESC::name);
            const Parts taken = partsTaken(lists, column.name);
            const auto holdsParts = [&](ColumnType type) {
                return type == ColumnType::date ? !taken.time : type != ColumnType::time || !taken.day;
            };
            const bool isSame = same != crosstab.columns.end() &&
                                (described[i].type == DatabaseType::unknown || holdsParts(same->type)) &&
                                (holdsTexts(same->type) || canFetchAs(described[i], fetchedAs(same->type)));
            if (!isSame) {
                // If no type is known because there is no value, a number is most likely, unless the expressions of the
                // crosstab use the column as a date.
                const bool isDate = taken.day || taken.time;
                if (described[i].type == DatabaseType::unknown && !isDate) column.type = ColumnType::number;
                if (column.type == ColumnType::text && !isDeclared) guessedTexts.push_back(static_cast<int>(i) + 1);
                continue;
            }
            column.type = same->type;
            column.decimalPlaces = same->decimalPlaces;
        }
        return guessedTexts;
    }
};

DataCrosstabDelegateImpl& sourceRows() {
    static DataCrosstabDelegateImpl rows;
    return rows;
}

const CrosstabColumn* columnOf(VX_INSTANCE& instance, int number) {
    const std::vector<CrosstabColumn>& columns = crosstabState(instance).columns;
    const bool isThere = number >= 1 && number <= static_cast<int>(columns.size());
    return isThere ? &columns[number - 1] : nullptr;
}

struct ExprCrosstabDelegateImpl final : ExprCrosstabDelegate {
    bool isValue(VX_INSTANCE& instance, int column, int value) override {
        const CrosstabColumn* found = columnOf(instance, column);
        return found && value > 0 && found->value == value;
    }
    // Whether a column shows this value expression for this key. The innermost key has level 1. If there are three or
    // more column expressions, `key` must also contain the keys of all outer levels.
    bool matchesKey(VX_INSTANCE& instance, int column, int value, int level, const Text& key) override {
        const CrosstabColumn* found = isValue(instance, column, value) ? columnOf(instance, column) : nullptr;
        const int count = found ? static_cast<int>(found->keys.size()) : 0, last = count - level;
        if (last < 0 || last >= count) return false;
        const auto isKey = [&](const std::vector<Text>& keys) {
            if (count < 3) return keys[last] == key;
            std::u16string all;
            for (int i = 0; i <= last; ++i) all += keys[i].view();
            return Text(all) == key;
        };
        return isKey(found->keys) || isKey(found->shownKeys);
    }
};

// After a retrieve that returns rows, the objects in a dynamic crosstab are copies of the objects in its definition.
// vxDescribe and vxModify use the objects in the definition. In static mode, they use the copies.
struct PropsCrosstabDelegateImpl final : PropsCrosstabDelegate {
    VX_INSTANCE* definitionOf(VX_INSTANCE& instance) override {
        return instance.crosstab && !instance.crosstab->isStatic ? findInstance(instance.crosstab->definition)
                                                                 : nullptr;
    }
    void remake(VX_INSTANCE& instance) override {
        if (VX_INSTANCE* const definition = findInstance(crosstabState(instance).definition))
            crosstabState(instance).order.restore(*definition);
        if (isFetchingRows(instance)) return;  // the cells are made when all rows have been fetched
        vxNotifyHostMessage(instance, MessageName::readingData);
        vxCrosstabCalcData(instance);
        arrangeRows(instance);
        vxNotifyHostMessage(instance, MessageName::ready);
    }
    std::vector<Text> copiesOf(VX_INSTANCE& instance, const VX_GOB& model) override {
        const auto found = crosstabState(instance).copies.find(&model);
        return found == crosstabState(instance).copies.end() ? std::vector<Text>() : found->second;
    }
    void sourceChanged(VX_INSTANCE& instance) override { crosstabState(instance).forgetSource(); }
    bool change(VX_INSTANCE& instance, const CrosstabLists& lists) override {
        return vxCrosstabRebuild(instance, lists);
    }
    bool* staticMode(VX_INSTANCE& instance) override {
        const bool hasDefinition = instance.crosstab && findInstance(instance.crosstab->definition);
        return hasDefinition ? &instance.crosstab->isStatic : nullptr;
    }
};

// Returns the keys of the columns in a crosstab that is not dynamic. There is an element for each column, except for
// those with row keys. Returns none if the texts in `crosstabData` contradict each other.
std::vector<std::vector<Text>> designedKeys(const VX_TABLE& table, std::size_t rowColumns) {
    std::vector<std::vector<Text>> keys;
    for (std::size_t level = 0; level < table.crosstabData.size(); ++level) {
        std::u16string_view texts = table.crosstabData[level];
        std::size_t place = 0;
        // If the text of the innermost keys ends with a tab, an empty key follows, but only if there is still a column
        // for it.
        const auto isOver = [&] { return texts.empty() && (level > 0 || place + rowColumns >= table.columns.size()); };
        for (std::size_t tab = 0; tab != texts.npos && !isOver();) {
            tab = texts.find(u'\t');
            std::u16string_view key = texts.substr(0, tab);
            texts.remove_prefix(tab == texts.npos ? texts.size() : tab + 1);
            std::size_t columns = 1;
            if (level > 0) {  // in upper levels, a key is followed by the number of its columns
                const std::size_t blank = key.rfind(u' ');
                const std::u16string_view digits = key.substr(blank == key.npos ? key.size() : blank + 1);
                if (digits.empty() || !std::ranges::all_of(digits, isDigit)) return {};
                columns = static_cast<std::size_t>(leadingLong(digits));
                key = key.substr(0, blank);
            }
            for (; columns > 0 && place < maxCrosstabColumns; --columns, ++place) {
                if (level == 0) keys.emplace_back();
                if (place < keys.size()) keys[place].insert(keys[place].begin(), Text(key));
            }
        }
        if (place != keys.size()) return {};
    }
    return keys;
}

// Fills a crosstab that is not dynamic. Its columns exist already, and each gets the values of its keys. Returns false
// if the definition does not match the cells.
bool fillDesignedColumns(VX_INSTANCE& instance, const CrosstabCells& cells) {
    CrosstabState& state = crosstabState(instance);
    const std::size_t rowColumns = cells.rowTypes.size(), valueCount = cells.valueTypes.size();
    const auto columnCount = static_cast<std::size_t>(instance.table->columnCount());
    const std::vector<std::vector<Text>> keys = designedKeys(*instance.table, rowColumns);
    if (columnCount <= rowColumns || (columnCount - rowColumns) % valueCount != 0 ||
        keys.size() != columnCount - rowColumns)
        return false;
    state.columns.assign(rowColumns, {});
    for (std::size_t i = 0; i < keys.size(); ++i)
        state.columns.push_back({static_cast<int>(i % valueCount) + 1, keys[i], keys[i]});

    CrosstabCells placed;
    for (const CrosstabCells::Row& row : cells.rows) {
        CrosstabCells::Row& to = placed.rows.emplace_back();
        to.keys = row.keys;
        for (std::size_t i = 0; i < keys.size(); ++i) {
            const std::size_t place = cells.groupWith(keys[i]) * valueCount + i % valueCount;
            to.values.push_back(place < row.values.size() ? row.values[place] : Value());
        }
    }
    vxResetRows(instance);
    checkPinned();
    storeCells(instance, placed);
    return true;
}

}  // namespace

CrosstabState& crosstabState(VX_INSTANCE& instance) {
    return instance.crosstab ? *instance.crosstab : instance.crosstab.make();
}

namespace {

void destroyHidden(InstanceHandle& hidden) {
    if (VX_INSTANCE* instance = findInstance(std::exchange(hidden, 0))) destroyInstance(*instance);
}

}  // namespace

void CrosstabState::forgetSource() { destroyHidden(source); }
void CrosstabState::close() {
    destroyHidden(source);
    destroyHidden(definition);
}

VX_INSTANCE* crosstabSource(VX_INSTANCE& instance) { return findInstance(crosstabState(instance).source); }

VX_INSTANCE& makeCrosstabSource(VX_INSTANCE& instance, std::unique_ptr<VX_TABLE> table) {
    CrosstabState& state = crosstabState(instance);
    state.forgetSource();
    auto source = std::make_unique<VX_INSTANCE>();
    source->table = std::move(table);
    VX_INSTANCE& made = makeHidden(std::move(source));
    vxBuildColumnNameTable(made);
    crosstabState(made).isSource = true;
    state.source = made.handle;
    state.guessedTexts.clear();
    return made;
}

VX_INSTANCE* vxDescribeRetrieveResult(VX_INSTANCE& instance) {
    if (VX_INSTANCE* known = crosstabSource(instance)) {
        vxApplyCrosstabSourceNames(instance, *known->table);
        vxBuildColumnNameTable(*known);
        return known;
    }
    const std::shared_ptr<Database> database = connectionOf(instance).transaction;
    if (!database) return nullptr;
    try {
        std::u16string select = selectText(instance.table->sql);
        if (isSelectNotation(select)) select = selectNotationToSql(select, *database);
        const auto described = describeWithoutArguments(*database, onOneLine(select), instance.table->arguments);
        return described ? sourceRows().sourceFor(instance, described->columns) : nullptr;
    } catch (const DatabaseError&) { return nullptr; }
}

void startCrosstab(VX_INSTANCE& instance) {
    static ExprCrosstabDelegateImpl values;
    static PropsCrosstabDelegateImpl definition;
    databaseDelegates(instance).crosstab = &sourceRows();
    exprState(instance).crosstab = &values;
    propertyState(instance).crosstab = &definition;
    // For a dynamic crosstab, definitionOf() stores a copy of the definition. This has to be done before the columns of
    // the crosstab are arranged as a grid. Otherwise the copy would have the positions of this grid.
    const VX_GOB_CROSSTAB* crosstab = vxGetCrosstabDef(instance);
    if (!crosstab || !crosstab->isDynamic) return;
    instance.table->crosstabData.clear();  // a dynamic crosstab gets its keys from the rows
    definitionOf(instance);
}

namespace {

// Notifies the program of the next steps. Call this before the first of these steps begins, and not in between. The
// program can run any code when it is notified, and could change the rows that a step is using.
void tell(VX_INSTANCE& instance, std::initializer_list<MessageName> steps) {
    for (const MessageName step : steps) vxNotifyHostMessage(instance, step);
}

void explain(VX_INSTANCE& instance, MessageName message) {
    instance.messageText = vxFormatMessage(message);
    showMessage(instance, instance.messageText);
}

}  // namespace

bool vxCrosstabCalcData(VX_INSTANCE& instance) {
    const VX_GOB_CROSSTAB* crosstab = vxGetCrosstabDef(instance);
    if (crosstab) instance.messageText = Text();
    VX_INSTANCE* const source = crosstab ? crosstabSource(instance) : nullptr;
    if (!source || source->rows.set->count() == 0) return true;
    source->rows.set->throwIfBusy();
    Operation operation(instance);
    operation.pin(*source);
    tell(instance, {MessageName::calculatingColumns, MessageName::calculatingRows});
    for (const int column : std::exchange(crosstabState(instance).guessedTexts, {})) takeWrittenDates(*source, column);
    const std::vector<std::vector<Text>> designed =
        crosstab->isDynamic ? std::vector<std::vector<Text>>()
                            : designedKeys(*instance.table, crosstabItems(*source, crosstab->rows).size());
    const std::unique_ptr<CrosstabCells> cells = computeCells(*source, *crosstab, designed);
    VX_INSTANCE* const definition = cells && crosstab->isDynamic ? definitionOf(instance) : nullptr;
    bool isMade = false;
    if (definition) {
        operation.pin(*definition);
        tell(instance, {MessageName::populatingCrosstab, MessageName::buildingCrosstab});
        rebuildCrosstab(instance, *definition, *cells);
        isMade = true;
    } else if (cells && !crosstab->isDynamic) {
        tell(instance, {MessageName::populatingCrosstab});
        isMade = fillDesignedColumns(instance, *cells);
    }
    if (!isMade)
        explain(instance, MessageName::refreshCrosstab);
    else if (cells->hasTooMany && crosstab->isDynamic)
        explain(instance, MessageName::tooManyCrosstabColumns);
    return isMade;
}

bool vxCrosstabRebuild(VX_INSTANCE& instance, const CrosstabLists& lists) {
    if (VX_INSTANCE* const source = crosstabSource(instance)) source->rows.set->throwIfBusy();
    Operation operation(instance);
    DefinedCrosstab defined = redefineCrosstab(instance, lists, CrosstabKind::dynamic);
    checkPinned();
    VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(instance);
    if (!defined.report.instance || !crosstab) return false;
    const auto list = [](const Text& text) { return vxNewAttrRecord(text, Root::list, Written::expression).value; };
    crosstab->columns = list(lists.columns);
    crosstab->rows = list(lists.rows);
    crosstab->values = list(lists.values);
    crosstab->isDynamic = true;
    instance.table->crosstabData.clear();
    CrosstabState& state = crosstabState(instance);
    VX_INSTANCE* const old = findInstance(state.definition);
    // The paper and other settings of the report do not depend on the lists of expressions. So the new definition keeps
    // them.
    const std::u16string whole = vxWriteSyntax(*defined.report.instance, {}, old ? old : &instance);
    if (CompiledReport again = compileText(whole, instance.hostContext); again.instance)
        defined.report = std::move(again);
    VX_INSTANCE& definition = makeHidden(std::move(defined.report.instance));
    state.definition = definition.handle;
    state.order.remember(definition);
    state.definitionIsOther = true;
    if (old) destroyInstance(*old);
    propertyState(instance).crosstab->remake(instance);
    viewOf(instance).resetView(instance);
    return true;
}
