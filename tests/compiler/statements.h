// A sample of each statement that has attributes, and sample values for each attribute.
#pragma once

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/walk.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"

#include <algorithm>
#include <ostream>
#include <string>
#include <vector>

// A statement in which attributes are set. `before` is the text that must precede it. The attribute is written between
// `begin` and `end`. `owner` returns the struct that has the values afterwards. `keeps` says which attributes are
// stored, if the statement ignores some.
struct Statement {
    // A reference, so a `Statement` can be copied but not assigned, and the table must outlive it.
    const AttributeTable& table;
    std::string before, begin, end;
    // Returns an untyped pointer, since each table describes a different struct. The result may
    // only be read through `table`. It can be null, for example if the definition created no such
    // object or settings.
    void* (*owner)(VX_INSTANCE&);
    // Stays the last member, so that an entry can leave it out and then keeps all attributes.
    bool (*keeps)(const AttributeEntry&) = [](const AttributeEntry&) { return true; };
};

// True for `protect` and for an attribute whose path leads through a group of edit style
// attributes, at whatever depth.
inline bool isAboutEditing(const AttributeEntry& entry) {
    // Tables are compared by address: the group must refer to the one `editStyleTable`, not to a
    // table with equal content.
    const auto isStyle = [](const AttributeGroup* group) { return &group->table == &editStyleTable; };
    return entry.name == "protect" || std::ranges::any_of(entry.path, isStyle);
}

// GoogleTest finds this function by its name and argument type, and calls it to show a parameter.
// Otherwise it would print the bytes of the struct.
inline void PrintTo(const Statement& statement, std::ostream* out) { *out << statement.begin; }

// This and the next two texts end in a space, because they are joined with others without a
// separator.
inline const std::string head = "release 10; ";
// The order matters: the statements below refer to columns by number as well as by name. `id=2` is
// `price` and `id=3` is `photo`.
inline const std::string columns =
    R"(table(column=(type=char(10) name=fruit dbname="fruit") column=(type=number name=price dbname="price") )"
    R"(column=(type=blob name=photo dbname="photo") column=(type=blob name=plan dbname="plan")) )";
inline const std::string place = R"(x="1" y="2" width="30" height="4" )";

// The walk visits the objects one by one. The first is kept and later ones don't replace it.
// Returns null if there are no objects.
inline void* firstObject(VX_INSTANCE& instance) {
    VX_GOB* first = nullptr;
    forEachObject(instance, [&](VX_GOB& object) { first = first ? first : &object; });
    return first;
}
// The member is a template argument, not a parameter, so each instantiation is a plain function
// that fits `Statement::owner`.
template <auto settings>
void* webSettings(VX_INSTANCE& instance) {
    // Two cases give null: the instance has no web settings, or it has some but not the requested
    // ones.
    return instance.web ? ((*instance.web).*settings).get() : nullptr;
}

// Builds a new list with each call. The two lambdas cover the regular statements, and the others
// are written out.
inline std::vector<Statement> statements() {
    const std::string object = head + "orvex(rows_per_detail=3) " + columns,
                      blob = R"(id=3 table="t" keyclause="k" template="x" )";
    // For a table whose statement is `text`, `begin` becomes `text(band=detail x="1" y="2"
    // width="30" height="4" `. The tested attribute follows directly, then the closing bracket.
    // `object` has no other drawn object, so `firstObject` finds this one.
    const auto drawn = [&](const AttributeTable& table, const std::string& more) {
        return Statement{table, object, std::string(table.statement) + "(band=detail " + more, ")", firstObject};
    };
    const auto web = [&](const AttributeTable& table, void* (*owner)(VX_INSTANCE&)) {
        return Statement{table, object, std::string(table.statement) + "(", ")", owner};
    };
    // The order of the parts differs where the syntax needs it. `orvex` comes before the table, so
    // its entry has the columns in `end`. A table column is nested, so its `end` closes two
    // brackets. The owners that read `richText` don't check it for null; their definitions have
    // `processing=7`.
    return {
        {orvexTable, head, "orvex(", ") " + columns, [](VX_INSTANCE& instance) -> void* { return &instance; }},
        {bandTable, object, "summary(", ")", [](VX_INSTANCE& instance) -> void* { return &instance.summary; }},
        {detailTable, object, "detail(", ")", [](VX_INSTANCE& instance) -> void* { return &instance.detail; }},
        {groupTable, object, R"(group(level=1 by=("fruit") )", ")",
         [](VX_INSTANCE& instance) -> void* { return instance.groups[0].get(); }},
        {documentPartTable, head + "orvex(processing=7) " + columns, "header(", ")",
         [](VX_INSTANCE& instance) -> void* { return &instance.richText->headerText; }},
        {tableTable, head, R"(table(column=(type=number name=price dbname="price") )", ")",
         [](VX_INSTANCE& instance) -> void* { return instance.table.get(); }},
        {tableColumnTable, head, R"(table(column=(type=number name=price dbname="price" )", "))",
         [](VX_INSTANCE& instance) -> void* {
             // A column with an expression becomes a computed field, and is no longer in the table.
             return instance.table->columns.empty() ? nullptr : &instance.table->columns[0];
         }},
        {columnFieldTable, head + "orvex(processing=7) " + columns, "column(id=2 ", ")",
         [](VX_INSTANCE& instance) -> void* { return instance.richText->columns[0].get(); }, isAboutEditing},
        drawn(textTable, place),
        drawn(groupBoxTable, place),
        drawn(rectangleTable, place),
        drawn(ellipseTable, place),
        drawn(roundRectangleTable, place),
        drawn(lineTable, R"(x1="1" y1="2" x2="3" y2="4" )"),
        drawn(bitmapTable, place),
        drawn(buttonTable, place),
        drawn(columnTable, place + "id=2 "),
        drawn(computeTable, place + R"(expression="price" )"),
        drawn(reportTable, place),
        drawn(graphTable, place),
        {crosstabTable, head + "orvex(processing=4) " + columns, "crosstab(band=foreground ", ")", firstObject},
        drawn(oleTable, place),
        drawn(tableBlobTable, place + blob + R"(clientname="'a'" )"),
        drawn(inkPictureTable, place + blob + R"(backimage="b" )"),
        web(htmlTableTable, webSettings<&WebState::htmlTable>),
        web(htmlGenTable, webSettings<&WebState::htmlGen>),
        web(xhtmlGenTable, webSettings<&WebState::xhtmlGen>),
        web(cssGenTable, webSettings<&WebState::cssGen>),
        web(xmlGenTable, webSettings<&WebState::xmlGen>),
        web(xsltGenTable, webSettings<&WebState::xsltGen>),
        web(jsGenTable, webSettings<&WebState::jsGen>),
    };
}

// Some attributes have no effect alone. Returns the attributes that must be set together with the attribute `name`.
inline std::string companionsOf(const AttributeTable& table, const std::string& name) {
    // Built once, at the first call. The rows are searched from the top and the first match wins.
    static const struct {
        const AttributeTable* table;
        std::string prefix, text;
    } rows[] = {
        {&columnTable, "checkbox.", R"(checkbox.text="t" checkbox.on="1" checkbox.off="0" )"},
        {&columnTable, "ddvx.", "ddvx.name=n ddvx.datacolumn=d ddvx.displaycolumn=s "},
        {&columnTable, "editmask.", "editmask.spin=yes "},
        {&tableTable, "updatewhere", R"(update="t" )"},
        {&tableTable, "updatekeyinplace", R"(update="t" )"},
        {&orvexTable, "label.", "processing=2 "},
        {&orvexTable, "richtext.", "processing=7 "},
        {&orvexTable, "grid.", "processing=1 "},
        {&orvexTable, "print.columns.width", "print.columns=2 "},
    };
    // Column fields share the rows of `columnTable`. The prefix may also be a whole name:
    // `print.columns.width` gives `print.columns=2 `, while `checkbox.on` is found through
    // `checkbox.`.
    for (const auto& row : rows)
        if (row.table == (&table == &columnFieldTable ? &columnTable : &table) && name.starts_with(row.prefix))
            return row.text;
    return "";
}

// Returns values as they stand after the equals sign, including the quotes. In quoted values, `~"`
// is a quote, `~~` is a tilde and `~t` is a tab.
inline std::vector<std::string> samplesOf(const AttributeEntry& entry) {
    using enum Form;
    std::vector<std::string> words;
    // There is no `default`. Each form returns its samples from here, except `own`, which is
    // decided by name after the switch.
    switch (entry.attribute->form) {
        case whole:
        case across:
        case down:
            // The second sample has a constant and an expression, with a tab between them: 7, then
            // `price + 1`.
            return {"\"7\"", "\"7~tprice + 1\""};
        case real:
            return {"\"7.5\"", "\"price\""};
        case boolean:
            return {"\"1\"", "\"0~tprice > 1\""};
        case wholeOrBoolean:
            return {"\"7\"", "\"7~tprice + 1\"", "\"0~tprice > 1\""};
        case text:
            // One sample each for escaped characters, for a constant with an expression, and for
            // the empty text.
            return {"\"a ~\"b~\" ~~ c\"", "\"a~tfruit\"", "\"\""};
        case format:
            return {"\"0.00\""};
        case moment:
            return {"\"2020-01-02\""};
        case pointer:
            return {"\"hand!\""};
        case expression:
            // The second sample is escaped twice. Reading the attribute turns `~~'` into `~'`,
            // which is then an escaped quote within the text constant of the expression.
            return {"\"price * 2\"", "\"'a ~~'b~~' c'\""};
        case list:
            return {"\"price, upper(fruit)\""};
        case yesNo:
        case yesNoAsDigit:
        case yesNoAsNumber:
            return {"yes", "no"};
        case zeroOne:
            return {"0", "1"};
        case number:
            return {"1", "2", "4", "-7", "30"};
        case quoted:
        case escaped:
        case quotedOrWord:
            return {"\"a ~\"b~\" ~~ c\"", "\"\""};
        case character:
            return {"\"k\""};
        case word:
        case wordAsWritten:
            return {"abc"};
        case choice:
            // Tests each word that the attribute accepts, so a new word in the table is covered
            // without a change here.
            for (const Word& choice : entry.attribute->more.words) words.emplace_back(choice.word);
            return words;
        case links:
            return {"\"a='1'|b='price + 1'\""};
        case own:
            if (!entry.attribute->more.write) return {};  // its value can't be written, so it can't be compared
    }
    // A new attribute of the form `own` that can be written needs a line here. Otherwise it gets
    // no samples and nothing is compared for it.
    if (entry.name == "band") return {"header", "background"};
    if (entry.name == "type") return {"char(20)", "decimal(3)", "date", "ulong"};
    if (entry.name == "nest_arguments") return {R"((("price") ("'a'")))", "()"};
    return {};
}
