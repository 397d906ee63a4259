// Every attribute that a definition may give is set in turn. It must be there after writing and reading it again,
// unless its row says that it is never written, and in any case in the image of the report.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/walk.h"
#include "engine/compiler/write.h"
#include "engine/model/embedded.h"
#include "engine/model/web_settings.h"
#include "engine/storage/image/image.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

namespace {

// A kind of statement: its text up to where the attribute is set, and what holds the values afterwards.
struct Statement {
    const Table& table;
    std::string begin, end;
    void* (*owner)(VX_INSTANCE&);
};

void PrintTo(const Statement& statement, std::ostream* out) { *out << statement.begin; }

const std::string head = "release 10; ";
const std::string columns =
    "table(column=(type=char(10) name=fruit dbname=\"fruit\") column=(type=number name=price dbname=\"price\") "
    "column=(type=blob name=photo dbname=\"photo\") column=(type=blob name=plan dbname=\"plan\")) ";
const std::string place = "x=\"1\" y=\"2\" width=\"30\" height=\"4\" ";

void* firstObject(VX_INSTANCE& instance) {
    VX_GOB* first = nullptr;
    forEachObject(instance, [&](VX_GOB& object) { first = first ? first : &object; });
    return first;
}
template <auto settings>
void* webSettings(VX_INSTANCE& instance) {
    return instance.web ? ((*instance.web).*settings).get() : nullptr;
}

std::vector<Statement> statements() {
    const std::string object = head + "orvex(rows_per_detail=3) " + columns,
                      blob = "id=3 table=\"t\" keyclause=\"k\" template=\"x\" ";
    const auto drawn = [&](const Table& table, const std::string& more) {
        return Statement{table, object + std::string(table.statement) + "(band=detail " + more, ")", firstObject};
    };
    const auto web = [&](const Table& table, void* (*owner)(VX_INSTANCE&)) {
        return Statement{table, object + std::string(table.statement) + "(", ")", owner};
    };
    return {
        {orvexTable, head + "orvex(", ") " + columns, [](VX_INSTANCE& instance) -> void* { return &instance; }},
        {bandTable, object + "summary(", ")", [](VX_INSTANCE& instance) -> void* { return &instance.summary; }},
        {detailTable, object + "detail(", ")", [](VX_INSTANCE& instance) -> void* { return &instance.detail; }},
        {tableColumnTable, head + "table(column=(type=number name=price dbname=\"price\" ", "))",
         [](VX_INSTANCE& instance) -> void* {
             return instance.table->columns.empty() ? nullptr : &instance.table->columns[0];  // computed ones leave
         }},
        drawn(textTable, place),
        drawn(groupBoxTable, place),
        drawn(rectangleTable, place),
        drawn(ellipseTable, place),
        drawn(roundRectangleTable, place),
        drawn(lineTable, "x1=\"1\" y1=\"2\" x2=\"3\" y2=\"4\" "),
        drawn(bitmapTable, place),
        drawn(buttonTable, place),
        drawn(columnTable, place + "id=2 "),
        drawn(computeTable, place + "expression=\"price\" "),
        drawn(reportTable, place),
        drawn(graphTable, place),
        {crosstabTable, head + "orvex(processing=4) " + columns + "crosstab(band=foreground ", ")", firstObject},
        drawn(oleTable, place),
        drawn(tableBlobTable, place + blob + "clientname=\"'a'\" "),
        drawn(inkPictureTable, place + blob + "backimage=\"b\" "),
        web(htmlTableTable, webSettings<&WebState::htmlTable>),
        web(htmlGenTable, webSettings<&WebState::htmlGen>),
        web(xhtmlGenTable, webSettings<&WebState::xhtmlGen>),
        web(cssGenTable, webSettings<&WebState::cssGen>),
        web(xmlGenTable, webSettings<&WebState::xmlGen>),
        web(xsltGenTable, webSettings<&WebState::xsltGen>),
        web(jsGenTable, webSettings<&WebState::jsGen>),
    };
}

// Attributes that count only beside others
std::string companionsOf(const Table& table, const std::string& name) {
    static const struct {
        const Table* table;
        std::string prefix, text;
    } rows[] = {
        {&columnTable, "checkbox.", "checkbox.text=\"t\" checkbox.on=\"1\" checkbox.off=\"0\" "},
        {&columnTable, "ddvx.", "ddvx.name=n ddvx.datacolumn=d ddvx.displaycolumn=s "},
        {&columnTable, "editmask.", "editmask.spin=yes "},
        {&orvexTable, "label.", "processing=2 "},
        {&orvexTable, "richtext.", "processing=7 "},
        {&orvexTable, "grid.", "processing=1 "},
        {&orvexTable, "print.columns.width", "print.columns=2 "},
    };
    for (const auto& row : rows)
        if (row.table == &table && name.starts_with(row.prefix)) return row.text;
    return "";
}

std::vector<std::string> samplesOf(const Entry& entry) {
    using enum Form;
    std::vector<std::string> words;
    switch (entry.attribute->form) {
        case whole:
        case across:
        case down:
            return {"\"7\"", "\"7~tprice + 1\""};
        case real:
            return {"\"7.5\"", "\"price\""};
        case boolean:
            return {"\"1\"", "\"0~tprice > 1\""};
        case text:
            return {"\"a ~\"b~\" ~~ c\"", "\"a~tfruit\"", "\"\""};
        case format:
            return {"\"0.00\""};
        case moment:
            return {"\"2020-01-02\""};
        case pointer:
            return {"\"hand!\""};
        case expression:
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
            for (const Word& choice : entry.attribute->more.words) words.emplace_back(choice.word);
            return words;
        case links:
            return {"\"a='1'|b='price + 1'\""};
        case own:
            if (!entry.attribute->more.write) return {};  // nothing that could be read
    }
    if (entry.name == "band") return {"header", "background"};
    if (entry.name == "type") return {"char(20)", "decimal(3)", "date", "ulong"};
    if (entry.name == "nest_arguments") return {"((\"price\") (\"'a'\"))", "()"};
    return {};
}

std::string valueIn(Subject subject, const Entry& entry) {
    std::u16string text;
    if (entry.attribute->form == Form::own && entry.attribute->more.write)
        entry.attribute->more.write(text, subject, entry);
    else
        appendValue(text, subject, entry);
    return toUtf8(text);
}

CompiledReport imageOf(const VX_INSTANCE& instance) {
    return {vxLoaderReadImage(vxSerialWriteInstance(instance)), u"the image could not be read"};
}

std::string valueAfter(const CompiledReport& report, const Statement& statement, const Entry& entry) {
    if (!report.instance) return "no report: " + toUtf8(report.error);
    void* owner = statement.owner(*report.instance);
    return owner ? valueIn({owner, &schemaOf(statement.table), *report.instance}, entry) : "nothing there";
}

class Attributes : public testing::TestWithParam<Statement> {};

TEST_P(Attributes, areFoundAgain) {
    const Statement& statement = GetParam();
    for (const Entry& entry : schemaOf(statement.table).entries()) {
        if (has(entry.refuse, By::compile) || entry.attribute->more.sameAs) continue;
        const std::string before = statement.begin + companionsOf(statement.table, entry.name);
        const std::string given = valueAfter(vxCompileText(fromUtf8(before + statement.end)), statement, entry);
        bool wasSet = false, isOwn = samplesOf(entry).empty();
        for (const std::string& sample : samplesOf(entry)) {
            const std::string text = before + " " + entry.name + "=" + sample + statement.end;
            const CompiledReport first = vxCompileText(fromUtf8(text));
            if (!first.instance) continue;  // out of its range
            const std::string value = valueAfter(first, statement, entry);
            wasSet |= value != given;
            const std::u16string written = vxWriteSyntax(*first.instance);
            const CompiledReport second = vxCompileText(written);
            EXPECT_EQ(valueAfter(second, statement, entry), entry.attribute->more.written ? value : given)
                << text << "\n"
                << toUtf8(written);
            if (second.instance) { EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written)); }
            if (entry.name == "height" && value == "-7") continue;  // there no band is less than nothing high
            const CompiledReport stored = imageOf(*first.instance);
            EXPECT_EQ(valueAfter(stored, statement, entry), value) << text;
            if (stored.instance) { EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written)); }
        }
        EXPECT_TRUE(wasSet || isOwn) << statement.table.statement << ": " << entry.name << " is always " << given;
    }
}

INSTANTIATE_TEST_SUITE_P(All, Attributes, testing::ValuesIn(statements()), [](const auto& info) {
    const bool isInTable = &info.param.table == &tableColumnTable;
    return (isInTable ? "table" : "") + std::string(info.param.table.statement);
});

// Every attribute of a report, its bands, columns and objects
std::string allValuesOf(VX_INSTANCE& instance) {
    std::string text;
    const auto add = [&](Subject subject) {
        forEachEntry(*subject.schema, [&](const Entry& entry) {
            if (has(entry.refuse, By::compile) || !entry.attribute->more.written) return;
            if (const std::string value = valueIn(subject, entry); !value.empty())
                text += entry.name + "=" + value + "\n";
        });
        text += "\n";
    };
    add(subjectOf(instance, &instance, orvexTable));
    for (VX_COLUMN_DESC& column : instance.table->columns) add(subjectOf(instance, &column, tableColumnTable));
    forEachBand(instance, [&](VX_BAND& band) { add(subjectOf(instance, &band, detailTable)); });
    forEachObject(instance, [&](VX_GOB& object) { add(subjectOf(instance, object)); });
    return text;
}

std::set<const VX_ATTR_EXPR*> listsOfCrosstabs(VX_INSTANCE& instance) {  // name columns of other rows
    std::set<const VX_ATTR_EXPR*> lists;
    forEachObject(instance, [&](VX_GOB& object) {
        if (const auto* crosstab = as<VX_GOB_CROSSTAB>(&object))
            for (const Attr& list : {crosstab->columns, crosstab->rows, crosstab->values}) lists.insert(list.get());
    });
    return lists;
}

// Texts that once changed when they were written again
TEST(Definitions, surviveWriting) {
    const std::string fields = "compute(name=a expression=\"1\") compute(name=b expression=\"2\")";
    const std::string box =
        "column(band=detail id=1 " + place + "checkbox.text=\"/\" checkbox.on=\"\" checkbox.off=\"0\") ";
    const std::string texts[] = {
        head + columns + "column(band=detail id=2 name=\"-10\" " + place + ")",
        head + columns + "header[2](height=1) header[2](height=2)",
        head + "orvex(processing=7) " + columns + fields,
        head + columns + "group(level=1 by=(\"fruit\") sort=\"unknown A\")",
        head + columns + "group(level=1 by=(\"fruit\") sort=\"Fruit less than nothing\")",
        head + columns + box + columns,
        head + "orvex(print.columns=2) " + columns,
        head +
            "orvex(processing=4) table(column=(type=number name=a dbname=\"a\") column=(compute=\"a\" name=b)) "
            "crosstab(band=foreground sourcenames=\"c\")",
    };
    for (const std::string& text : texts) {
        const CompiledReport first = vxCompileText(fromUtf8(text));
        ASSERT_TRUE(first.instance) << text << toUtf8(first.error);
        const std::u16string written = vxWriteSyntax(*first.instance);
        const CompiledReport second = vxCompileText(written);
        ASSERT_TRUE(second.instance) << text << toUtf8(second.error);
        EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written));
        const CompiledReport stored = imageOf(*first.instance);
        ASSERT_TRUE(stored.instance) << text;
        EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written));
    }
}

TEST(Examples, surviveWriting) {
    int count = 0;
    for (const auto& file : std::filesystem::directory_iterator("examples")) {
        if (file.path().extension() != ".orvex") continue;
        SCOPED_TRACE(file.path().string());
        ++count;
        std::stringstream text;
        text << std::ifstream(file.path()).rdbuf();
        const CompiledReport first = vxCompileText(fromUtf8(text.str()));
        ASSERT_TRUE(first.instance) << toUtf8(first.error);
        const auto lists = listsOfCrosstabs(*first.instance);
        forEachValue(*first.instance, [&](Attr& value) {
            EXPECT_TRUE(!value->pending || lists.contains(value.get())) << toUtf8(value->source);
        });
        const std::u16string written = vxWriteSyntax(*first.instance);
        const CompiledReport second = vxCompileText(written);
        ASSERT_TRUE(second.instance) << toUtf8(second.error) << "\n" << toUtf8(written);
        EXPECT_EQ(allValuesOf(*second.instance), allValuesOf(*first.instance));
        EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written));
        const CompiledReport stored = imageOf(*first.instance);
        ASSERT_TRUE(stored.instance);
        EXPECT_EQ(allValuesOf(*stored.instance), allValuesOf(*first.instance));
        EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written));
    }
    EXPECT_GT(count, 0);
}

}  // namespace
