// Attributes whose names begin with "orvex.table.": where rows come from, how they are arranged, and how they are
// saved.
#include "engine/compiler/write.h"
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/grid/grid.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "engine/props/texts.h"
#include "platform/values/number_text.h"

namespace {

using DataSource = VX_TABLE::DataSource;

// Returns the table by reference, so changes made through it are changes to the report. The
// instance must have a table.
VX_TABLE& tableOf(Subject subject) { return *subject.instance.table; }

// Adds the text to the result, or "!" if there is none, for example because the rows do not come from a select.
// Describe then goes on with the next item, although "!" otherwise means that an item has failed.
bool answerIf(DescribeRequest& request, bool exists, const std::u16string& text) {
    // A text that exists but is empty is treated like a missing one. Text that is found goes out
    // escaped, but the "!" does not.
    return exists && !text.empty() ? request.answerEscaped(Text(text)) : request.answer(u"!");
}

// Source

bool describeSelect(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    // Serves both "table.select" and "table.sqlselect". The select is converted to SQL first, and
    // if the conversion gives no text, the answer is "!".
    const Text select = vxSelectNotationToSQL(subject.instance);
    return answerIf(request, select.given(), std::u16string(select));
}
bool describeSelectAsWritten(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const VX_TABLE& table = tableOf(subject);
    // Keeps two cases apart: "?" for a table that is bound to no source, and "!" for one that has
    // a source but no select text. The text itself is returned without escaping.
    if (table.dataSource == DataSource::unbound) return request.answer(u"?");
    const Text select = vxGetSelectText(subject.instance);
    return request.answer(select.given() ? select.view() : u"!");
}
bool describeProcedure(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const VX_TABLE& table = tableOf(subject);
    // The field `sql` is also filled for a select, so the kind of source decides whether its text
    // may be shown as a procedure.
    return answerIf(request, table.dataSource == DataSource::procedure, selectText(table.sql));
}

// One function sets a select or a procedure, depending on the template parameter. Setting either
// one replaces the other, since both share the field `sql`.
template <DataSource source>
Outcome changeSource(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(change.scanner());
    if (!text) return Outcome::failed;
    VX_TABLE& table = tableOf(subject);
    SqlText sql = vxSqlExtractHostVars(*text);
    // Works on a local copy, with the arguments that the table already has. If a variable in the
    // text can't be matched, the statement fails, and the old SQL and source remain.
    if (!vxResolveHostVarArgs(sql, table.arguments)) return Outcome::failed;
    table.sql = std::move(sql);
    // Set together with the SQL, because the text can only be understood correctly with its kind
    // of source.
    table.dataSource = source;
    change.retrieveAsDefined();
    return Outcome::done;
}

bool describeArguments(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const VX_TABLE& table = tableOf(subject);
    // A table without arguments answers "?", not an empty text.
    return table.arguments.empty() ? request.answer(u"?") : request.answer(argumentLines(table));
}
bool describeColumns(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(columnNames(subject.instance));
}

// The sort order and the filter of the rows. A crosstab and its definition are two reports, and both get the sort order
// and the filter. But the crosstab can have more columns than its definition, so it is enough if the expressions are
// valid for one of the two.

template <class Set>
Outcome setInBoth(ModifyRequest& change, Subject subject, Set set) {
    // The first call is not part of a condition, so the definition is tried in every case, and the
    // crosstab whenever there is one. Writing the calls directly into the "or" below would skip
    // the crosstab as soon as the definition had accepted the expression. If only one of them
    // accepts it, that one keeps it.
    const bool isSet = set(subject.instance), isShown = change.crosstab() && set(*change.crosstab());
    return isSet || isShown ? Outcome::done : Outcome::failed;
}

// Returns the table of the crosstab if there is one. Sort and filter are therefore described as
// they hold for the rows that the user sees.
const VX_TABLE& arranged(const DescribeRequest& request) {
    return request.crosstab ? *request.crosstab->table : *request.target->table;
}

bool describeSort(DescribeRequest& request, Subject, const AttributeEntry&) {
    const std::u16string text = sortText(arranged(request).sort);
    return text.empty() ? request.answer(u"?") : request.answer(text);
}
Outcome changeSort(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(change.scanner());
    if (!text) return Outcome::failed;
    // The text is read once, before this call, because reading moves the scanner. The same text is
    // then applied to both reports.
    return setInBoth(change, subject, [&](VX_INSTANCE& each) { return sortBy(each, *text); });
}
bool describeFilter(DescribeRequest& request, Subject, const AttributeEntry&) {
    const Attr& filter = arranged(request).filter;
    // The filter can be absent, so it is tested before its source text is used.
    return filter ? request.answerEscaped(filter->source) : request.answer(u"?");
}
Outcome changeFilter(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(change.scanner());
    if (!text) return Outcome::failed;
    return setInBoth(change, subject, [&](VX_INSTANCE& each) { return vxSetFilterExpr(each, *text); });
}

Outcome changeStorage(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    // The permitted words come from the entry of the attribute, not from a list in this file. A
    // number other than 0 means storage on disk.
    const FormValue place = readChange(change.compile, Form::choice, entry.attribute->more.words);
    if (!isRead(place)) return Outcome::failed;
    const bool onDisk = std::get<std::int32_t>(place) != 0;
    vxSetStorageMode(subject.instance, onDisk);
    // The crosstab holds rows of its own, so it is switched together with its definition.
    if (change.crosstab()) vxSetStorageMode(*change.crosstab(), onDisk);
    change.carried = true;
    return Outcome::done;
}

// How new, changed and deleted rows are saved: for each of these, with generated SQL or by a stored procedure.

using Method = std::unique_ptr<UpdateMethod> VX_TABLE::*;

// The template parameter selects the record for inserting, updating or deleting, so that each
// function below exists once for all three.
template <Method method>
bool describeMethodType(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const auto& record = tableOf(subject).*method;
    // A missing record and a record of another type both give "SQL", because generated SQL is what
    // applies without a stored procedure.
    return request.answer(record && record->type == UpdateMethod::Type::storedProcedure ? u"SP" : u"SQL");
}
template <Method method>
Outcome changeMethodType(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    // The numbers are cast straight to UpdateMethod::Type, so they must agree with the values of
    // that enum.
    static constexpr Word types[] = {{"sql", 0}, {"sp", 1}};
    const FormValue type = readChange(change.compile, Form::choice, types);
    if (!isRead(type)) return Outcome::failed;
    auto& record = tableOf(subject).*method;
    // This is the only place here that creates the record. changeMethod and changeMethodArguments
    // fail without one, so a script has to set the type before the procedure name and the
    // arguments.
    if (!record) record = std::make_unique<UpdateMethod>();
    record->type = static_cast<UpdateMethod::Type>(std::get<std::int32_t>(type));
    return Outcome::done;
}

// Returns the name of the procedure with which an update inserts, changes or deletes rows, depending on `method`.
// Describe adds it to its result without a line break before it.
template <Method method>
bool describeMethod(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const auto& record = tableOf(subject).*method;
    // Looks only at the text and not at the type. A name that was set stays visible after the type
    // has been changed back to "sql".
    return record && record->text.given() ? request.append(quotedText(record->text)) : request.answer(u"!");
}
template <Method method>
Outcome changeMethod(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto& record = tableOf(subject).*method;
    // Read before the record is checked, so the text is consumed even if the statement then fails.
    // changeMethodArguments does it the other way round.
    const auto text = readQuoted(change.scanner());
    if (!record || !text) return Outcome::failed;
    record->text = *text;
    return Outcome::done;
}

template <Method method>
bool describeMethodArguments(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const auto& record = tableOf(subject).*method;
    // A missing record and an empty list give the same answer.
    if (!record || record->arguments.empty()) return request.answer(u"!");
    std::u16string list;
    appendMethodArguments(list, record->arguments);
    return request.answer(list);
}
template <Method method>
Outcome changeMethodArguments(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto& record = tableOf(subject).*method;
    // Without a record, the arguments stay unread.
    auto arguments = record ? readMethodArguments(change.compile) : std::nullopt;
    if (!arguments) return Outcome::failed;
    // The columns are resolved in the new list before it replaces the old one, so the record does
    // not hold unresolved arguments in between. If reading fails, the old list is still there.
    vxResolveMethodArgColumns(tableOf(subject), *arguments);
    record->arguments = std::move(*arguments);
    return Outcome::done;
}

// A crosstab keeps a list of texts with its table. "table.crosstabdata(3)" is the text with index 3, counted from 0.

constexpr int maxCrosstabTexts = 65534;

bool describeCrosstabData(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const std::vector<Text>& texts = tableOf(subject).crosstabData;
    // Without any texts the answer is "?". If there are texts but not at this index, the answer is
    // empty. With three texts, index 2 gives the last one, and index 3 gives an empty answer.
    if (texts.empty()) return request.answer(u"?");
    // The negative case is excluded first, because the cast would turn -1 into a very large
    // number.
    const bool exists = request.index >= 0 && static_cast<std::size_t>(request.index) < texts.size();
    return request.answer(exists ? texts[request.index].view() : u"");
}
Outcome changeCrosstabData(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    // Only a report without a separate crosstab accepts a text. The limit keeps the list at 65535
    // texts at most, since the index counts from 0. If the check fails, the value is not read.
    const bool isGood = change.index >= 0 && change.index <= maxCrosstabTexts && !change.crosstab();
    const auto text = isGood ? readQuoted(change.scanner()) : std::nullopt;
    if (!text) return Outcome::failed;
    std::vector<Text>& texts = tableOf(subject).crosstabData;
    const auto place = static_cast<std::size_t>(change.index);
    // The list grows just as far as needed. With two texts, setting index 5 makes it six long, and
    // indexes 2 to 4 hold default texts. A smaller index leaves the length as it is.
    if (texts.size() <= place) texts.resize(place + 1);
    texts[place] = *text;
    change.follow(entry.then);
    return Outcome::done;
}

// Short names for the template arguments in the table below. They must be constexpr to be used
// there.
constexpr Method insert = &VX_TABLE::insertMethod, update = &VX_TABLE::updateMethod, remove = &VX_TABLE::deleteMethod;

// Returns the numbers of the columns in their present order. Describe adds them to its result without a line break
// before them.
bool describeGridColumns(DescribeRequest& request, Subject, const AttributeEntry&) {
    // A report without grid information answers "?".
    const VX_GRID_INFO* grid = gridOf(request.crosstab ? *request.crosstab : *request.target);
    if (!grid) return request.answer(u"?");
    std::u16string numbers;
    for (const VX_GRID_COLUMN& each : grid->columns) {
        const auto* column = as<VX_GOB_COLUMN>(each.object);
        const auto* field = as<VX_GOB_COMPUTE>(each.object);
        if (!numbers.empty()) numbers += u'\t';
        // A table column gives its column number, a compute its own number, and another object 0.
        // Three such objects in this order, with the numbers 4 and 2, give "4", "2" and "0" with
        // tabs between them. The 0 keeps the place of the object, so positions in the list still
        // match the grid.
        numbers += plainText(double(column ? column->column : field ? field->number : 0)).view();
    }
    return request.append(numbers);
}

// The names are given without "orvex." but with "table.". The insert, update and delete entries
// are the same four functions, each with a different record, so a change to one of the templates
// affects all three kinds of saving.
constexpr AttributeHandler table[] = {
    {.name = "table.gridcolumns", .describe = describeGridColumns},
    {.name = "table.select", .describe = describeSelect, .modify = changeSource<DataSource::select>},
    {.name = "table.sqlselect", .describe = describeSelect},
    {.name = "table.select.attribute", .describe = describeSelectAsWritten},
    {.name = "table.procedure", .describe = describeProcedure, .modify = changeSource<DataSource::procedure>},
    {.name = "table.arguments", .describe = describeArguments},
    {.name = "table.columns", .describe = describeColumns},
    {.name = "table.sort", .describe = describeSort, .modify = changeSort},
    {.name = "table.filter", .describe = describeFilter, .modify = changeFilter},
    {.name = "table.data.storage", .modify = changeStorage},
    {.name = "table.insert.type", .describe = describeMethodType<insert>, .modify = changeMethodType<insert>},
    {.name = "table.update.type", .describe = describeMethodType<update>, .modify = changeMethodType<update>},
    {.name = "table.delete.type", .describe = describeMethodType<remove>, .modify = changeMethodType<remove>},
    {.name = "table.insert.method", .describe = describeMethod<insert>, .modify = changeMethod<insert>},
    {.name = "table.update.method", .describe = describeMethod<update>, .modify = changeMethod<update>},
    {.name = "table.delete.method", .describe = describeMethod<remove>, .modify = changeMethod<remove>},
    {.name = "table.insert.arguments",
     .describe = describeMethodArguments<insert>,
     .modify = changeMethodArguments<insert>},
    {.name = "table.update.arguments",
     .describe = describeMethodArguments<update>,
     .modify = changeMethodArguments<update>},
    {.name = "table.delete.arguments",
     .describe = describeMethodArguments<remove>,
     .modify = changeMethodArguments<remove>},
    {.name = "table.crosstabdata", .describe = describeCrosstabData, .modify = changeCrosstabData},
};

}  // namespace

// Makes the entries available outside this source file, where the array itself can't be named. The
// span holds no copy.
const std::span<const AttributeHandler> tableCode = table;
