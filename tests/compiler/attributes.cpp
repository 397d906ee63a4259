// Sets the attributes of definitions one by one. Each value must stay the same when the definition is written and
// compiled again, unless the engine's table of attributes says that the attribute is never written. It must also stay
// the same in the image, the binary form of a report.
#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "engine/storage/image/image.h"
#include "platform/text/unicode.h"
#include "tests/compiler/statements.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

namespace {

// Gives the value as a definition would spell it. Attributes with a form of their own may bring a
// function that writes them, and the others share appendValue. Comparing these texts lets one test
// handle attributes of every type.
std::string valueIn(Subject subject, const AttributeEntry& entry) {
    std::u16string text;
    if (entry.attribute->form == Form::own && entry.attribute->more.write)
        entry.attribute->more.write(text, subject, entry);
    else
        appendValue(text, subject, entry);
    return toUtf8(text);
}

// Writes the report as an image and reads it back. The message is filled in even on success, but
// valueAfter looks at it only if there is no instance.
CompiledReport imageOf(const VX_INSTANCE& instance) {
    return {vxLoaderReadImage(vxSerialWriteInstance(instance)), u"the image could not be read"};
}

// Returns a text in every case. A report that did not compile, or an owner that is missing, gives
// a text that differs from a normal value, so a failed comparison also shows the reason.
std::string valueAfter(const CompiledReport& report, const Statement& statement, const AttributeEntry& entry) {
    if (!report.instance) return "no report: " + toUtf8(report.error);
    void* owner = statement.owner(*report.instance);
    return owner ? valueIn({owner, &schemaOf(statement.table), *report.instance}, entry) : "nothing there";
}

class Attributes : public testing::TestWithParam<Statement> {};

// Compares four stages for each sample: the value after compiling, after writing and compiling
// again, and after a trip through the image, all against the value without the attribute where
// that matters.
TEST_P(Attributes, stayTheSameWhenWrittenAndRead) {
    const Statement& statement = GetParam();
    for (const AttributeEntry& entry : schemaOf(statement.table).entries()) {
        if (has(entry.refuse, By::compile) || entry.attribute->more.sameAs || !statement.keeps(entry)) continue;
        // The companions stand in the definition with and without the sample, so a difference
        // between the two values comes from the attribute itself.
        const std::string before = statement.before + statement.begin + companionsOf(statement.table, entry.name);
        const std::string given = valueAfter(compileText(fromUtf8(before + statement.end)), statement, entry);
        // An attribute without samples can't be set here, so isOwn excuses it from the check at
        // the end.
        bool wasSet = false, isOwn = samplesOf(entry).empty();
        for (const std::string& sample : samplesOf(entry)) {
            const std::string text = before + " " + entry.name + "=" + sample + statement.end;
            const CompiledReport first = compileText(fromUtf8(text));
            if (!first.instance) continue;  // this attribute does not allow the sample
            const std::string value = valueAfter(first, statement, entry);
            // One sample that changes the value is enough. A sample may well equal the default.
            wasSet |= value != given;
            const std::u16string written = vxWriteSyntax(*first.instance);
            const CompiledReport second = compileText(written);
            // An attribute that is never written is lost on the way, so the second report must
            // have the value it has when nothing is given.
            EXPECT_EQ(valueAfter(second, statement, entry), entry.attribute->more.written ? value : given)
                << text << "\n"
                << (toUtf8(written).find(entry.name) == std::string::npos
                        ? entry.name + " is not in the written order\n"
                        : "")
                << toUtf8(written);
            // The second writing must give the same text as the first, or each save would change
            // the definition.
            if (second.instance) { EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written)); }
            const bool isOfBand = entry.name == "height" || &statement.table == &groupTable;
            // Skips just the image for this sample. The written text has been checked above.
            if (isOfBand && value == "-7") continue;  // an image can't store negative heights
            const CompiledReport stored = imageOf(*first.instance);
            EXPECT_EQ(valueAfter(stored, statement, entry), value)
                << text << "\n"
                << entry.name << " may have no place in the image: engine/storage/image/layout.cpp";
            if (stored.instance) { EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written)); }
        }
        // Without this check, an attribute whose samples are all refused or ignored would pass,
        // since the comparisons above would be skipped or would compare defaults.
        EXPECT_TRUE(wasSet || isOwn) << statement.table.statement << ": " << entry.name << " is always " << given;
    }
}

// googletest needs a different name for each test of a suite, and the prefixes mark the two column
// tables in addition to their statement.
INSTANTIATE_TEST_SUITE_P(All, Attributes, testing::ValuesIn(statements()), [](const auto& info) {
    const AttributeTable* const table = &info.param.table;
    return (table == &tableColumnTable   ? "table"
            : table == &columnFieldTable ? "field"
                                         : "") +
           std::string(table->statement);
});

// Returns the attributes of a report, and of its bands, columns and objects, in the form that a definition has.
std::string allValuesOf(VX_INSTANCE& instance) {
    std::string text;
    const auto add = [&](Subject subject) {
        forEachEntry(*subject.schema, [&](const AttributeEntry& entry) {
            // Attributes that are not written can't survive a round trip, so they would make equal
            // reports look different.
            if (has(entry.refuse, By::compile) || !entry.attribute->more.written) return;
            if (const std::string value = valueIn(subject, entry); !value.empty())
                text += entry.name + "=" + value + "\n";
        });
        // The empty line closes the values of one owner, so a value that moves to the next owner
        // changes the text.
        text += "\n";
    };
    // The order is fixed: report, table columns, bands, objects. Two reports can be compared as
    // text because both are walked the same way.
    add(subjectOf(instance, &instance, orvexTable));
    for (VX_COLUMN_DESC& column : instance.table->columns) add(subjectOf(instance, &column, tableColumnTable));
    forEachBand(instance, [&](VX_BAND& band) { add(subjectOf(instance, &band, detailTable)); });
    forEachObject(instance, [&](VX_GOB& object) { add(subjectOf(instance, object)); });
    return text;
}

// Returns the expressions for the columns, rows and values of crosstabs. They use columns of the crosstab's source,
// which the report itself does not have.
std::set<const VX_ATTR_EXPR*> listsOfCrosstabs(VX_INSTANCE& instance) {
    // Holds plain addresses, so the set can be used only while the instance lives.
    std::set<const VX_ATTR_EXPR*> lists;
    forEachObject(instance, [&](VX_GOB& object) {
        if (const auto* crosstab = as<VX_GOB_CROSSTAB>(&object))
            for (const Attr& list : {crosstab->columns, crosstab->rows, crosstab->values}) lists.insert(list.get());
    });
    return lists;
}

// Each definition is compiled and written. If the written text is compiled and written again, it must not change.
TEST(Definitions, stayTheSameWhenWrittenAgain) {
    const std::string fields = R"(compute(name=a expression="1") compute(name=b expression="2"))";
    const std::string box =
        "column(band=detail id=1 " + place + R"(checkbox.text="/" checkbox.on="" checkbox.off="0") )";
    // The definitions hold unusual parts, such as a column named "-10", a second header[2] for the
    // same level, and table columns that stand after the objects or beside a crosstab.
    const std::string texts[] = {
        head + columns + R"(column(band=detail id=2 name="-10" )" + place + ")",
        head + columns + "header[2](height=1) header[2](height=2)",
        head + "orvex(processing=7) " + columns + fields,
        head + columns + R"(group(level=1 by=("fruit") sort="unknown A"))",
        head + columns + R"(group(level=1 by=("fruit") sort="Fruit less than nothing"))",
        head + columns + box + columns,
        head + R"(table(column=(type=number dbname="a")) column(band=detail id=1 )" + place + ")" + columns,
        head + "orvex(print.columns=2) " + columns,
        head + R"(orvex(processing=4) table(column=(type=number name=a dbname="a") column=(compute="a" name=b)) )"
               R"(crosstab(band=foreground sourcenames="c"))",
    };
    for (const std::string& text : texts) {
        const CompiledReport first = compileText(fromUtf8(text));
        // Has to be an ASSERT, because the next line dereferences the instance.
        ASSERT_TRUE(first.instance) << text << toUtf8(first.error);
        const std::u16string written = vxWriteSyntax(*first.instance);
        const CompiledReport second = compileText(written);
        ASSERT_TRUE(second.instance) << text << toUtf8(second.error);
        // Compares the two written texts and not the text given above, because writing may use
        // another order and spelling.
        EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written));
        const CompiledReport stored = imageOf(*first.instance);
        ASSERT_TRUE(stored.instance) << text;
        EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written));
    }
}

TEST(Examples, stayTheSameWhenWrittenAgain) {
    int count = 0;
    // The path is relative, so the tests must run in the directory that holds the examples.
    for (const auto& file : std::filesystem::directory_iterator("examples")) {
        if (file.path().extension() != ".orvex") continue;
        SCOPED_TRACE(file.path().string());
        ++count;
        std::stringstream text;
        text << std::ifstream(file.path()).rdbuf();
        const CompiledReport first = compileText(fromUtf8(text.str()));
        ASSERT_TRUE(first.instance) << toUtf8(first.error);
        // An expression is pending while its names are not resolved. In a finished report that is
        // expected only for the lists of crosstabs.
        const auto lists = listsOfCrosstabs(*first.instance);
        forEachValue(*first.instance, [&](Attr& value) {
            EXPECT_TRUE(!value->pending || lists.contains(value.get())) << toUtf8(value->source);
        });
        const std::u16string written = vxWriteSyntax(*first.instance);
        const CompiledReport second = compileText(written);
        ASSERT_TRUE(second.instance) << toUtf8(second.error) << "\n" << toUtf8(written);
        // If the first writing dropped a value, both written texts would lack it and still be
        // equal. Comparing the values with those of the first report finds such a loss.
        EXPECT_EQ(allValuesOf(*second.instance), allValuesOf(*first.instance));
        EXPECT_EQ(toUtf8(vxWriteSyntax(*second.instance)), toUtf8(written));
        const CompiledReport stored = imageOf(*first.instance);
        ASSERT_TRUE(stored.instance);
        EXPECT_EQ(allValuesOf(*stored.instance), allValuesOf(*first.instance));
        EXPECT_EQ(toUtf8(vxWriteSyntax(*stored.instance)), toUtf8(written));
    }
    // Fails if the folder holds no definition, since the loop would then have checked nothing.
    EXPECT_GT(count, 0);
}

}  // namespace
