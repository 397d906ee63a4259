// Typed texts become the value that was meant, or they are refused. They never become another value.
#include "tests/edit/typed_values.h"

#include "engine/data/arguments.h"
#include "engine/data/query/criterion.h"
#include "engine/model/life.h"
#include "orvex/current_item.h"
#include "orvex/import.h"
#include "platform/windows/queue.h"
#include "tests/edit/form.h"

#include <gtest/gtest.h>

namespace {

// Puts one text into a report with one column and one row, and returns what the report then
// stores, written out by `told`, or `refused`. Typing changes the first row and pasting adds a
// second one, so the tests make a new Field for every attempt, and no attempt sees the value of
// another.
class Field {
public:
    // `column` and `before` are copied into the report definition as they are. So a text in
    // `before` needs its own quotes there, while a date or null has none. `field` ends the
    // definition of the column's control and may be empty.
    Field(const std::string& column, const std::string& field, const std::string& before) {
        const std::string definition =
            "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
            "table(column=(type=" +
            column + " name=a dbname=\"a\")) data(" + before +
            ") column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\" tabsequence=10 " + field + ")";
        report_ = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report_);
        // `type` does not name a row or column. It changes the current item, so this must be the
        // only cell before anything is typed.
        vxSetCurrentRowCol(report_, 1, 1);
    }
    ~Field() { vxFree(report_); }

    std::string type(const char* text) {
        vxSetCurrentText(report_, fromUtf8(text).c_str());
        return vxOpAcceptText(report_) == 1 ? valueIn(0) : refused;
    }
    // The import adds its row after the one that `before` has filled, so the result is in the row
    // with index 1. The first row exists even if `before` is "null".
    std::string paste(const char* text) {
        setClipboardText(fromUtf8(text));
        const VX_IMPORT_REQUEST pasted = {.source = nullptr, .format = VX_IMPORT_FROM_CLIPBOARD};
        return vxOpImportFile(report_, &pasted) == 1 ? valueIn(1) : refused;
    }

private:
    // `row` counts from 0, but the column number counts from 1, as in the calls to the report.
    std::string valueIn(int row) const {
        const RowSet& rows = *findInstance(report_)->rows.set;
        return told(rows.value(rows.rows()[row], 1), rows.type(1));
    }

    VX_HANDLE report_;
};

// Only a criterion with exactly one value counts. If the text is read as several values, that is a
// refusal here, because the user meant one.
std::string asCondition(const char* text, ColumnType type) {
    const auto criterion = readCriterion(fromUtf8(text), type, false);
    return criterion && criterion->values.size() == 1 ? told(criterion->values[0].value, type) : refused;
}

// Reads a text in the same way as the dialog that asks the user for retrieval arguments.
std::string asArgument(const char* text, ColumnType type) {
    const RetrievalArgument declared = {.name = {}, .type = type};
    const Text typed = fromUtf8(text);
    // The check comes before the conversion, which is only asked for texts that passed. As the
    // argument is not declared as a list, the first value is the whole result.
    if (!isArgumentText(declared, typed, NumberForm::typed)) return refused;
    return told(vxRetrievalArgFromText(declared, typed, NumberForm::typed).values.at(0), type);
}

}  // namespace

TEST(TypedValues, becomeTheIntendedValueOrAreRefused) {
    const VX_DATETIME today = *makeDate(2026, 6, 15);
    setClock(&today);
    for (const auto& [region, type, typed, value] : typedValues) {
        // The region applies to one case and must be set before the text is read: "12,50" is
        // refused in en_US, but "1.234,50" is 1234.5 in de_DE.
        const DesktopIn here(region);
        // A std::string must not be made from nullptr, so a refusal is turned into its own text
        // first.
        const std::string meant = value ? value : refused;
        const std::string where = std::string(region) + ": " + typed;
        EXPECT_EQ(Field(type, "", "null").type(typed), meant) << where;
        EXPECT_EQ(Field(type, "ddlb.allowedit=yes", "null").type(typed), meant) << where;
        EXPECT_EQ(Field(type, "", "null").paste(typed), meant) << where;
        // The first letter is enough because the table has only "date" and "number". A row with
        // another type, such as "time", would be read as a number here.
        const ColumnType condition = *type == 'd' ? ColumnType::date : ColumnType::number;
        EXPECT_EQ(asCondition(typed, condition), meant) << where;
        // The dialog for retrieval arguments does not complete or guess anything, so it may refuse a text that fields
        // accept.
        const std::string given = asArgument(typed, condition);
        EXPECT_TRUE(given == meant || given == refused) << where << " as an argument is " << given;
    }
    setClock(nullptr);
}

// Commas separate texts and dates in every region. They separate numbers only where a comma is not the decimal sign.
TEST(TypedValues, canBeEnteredAsAList) {
    const struct {
        const char* region;
        ColumnType type;
        const char* typed;
        // A blank separates as well as a comma, so "1,5 2,5" gives two German numbers. Quotes keep
        // "New York, NY" together, but the single apostrophe in 's-Hertogenbosch belongs to the
        // name. A text with nothing but separators is accepted and gives an empty list.
        std::vector<std::string> values;
    } cases[] = {
        {"de_DE", ColumnType::text, "Aarhus, Bregenz 'New York, NY',Rom", {"Aarhus", "Bregenz", "New York, NY", "Rom"}},
        {"en_GB", ColumnType::text, "'s-Hertogenbosch,Breda ", {"'s-Hertogenbosch", "Breda"}},
        {"de_DE", ColumnType::date, "1.2.2026, 2026-02-03", {"2026-02-01", "2026-02-03"}},
        {"de_DE", ColumnType::number, "1,5 2,5", {"1.5", "2.5"}},
        {"en_US", ColumnType::number, "1.5,2.5", {"1.5", "2.5"}},
        {"de_DE", ColumnType::text, " , ", {}},
    };
    for (const auto& [region, type, typed, values] : cases) {
        const DesktopIn here(region);
        const RetrievalArgument declared = {.name = {}, .type = type, .isList = true};
        EXPECT_TRUE(isArgumentText(declared, fromUtf8(typed), NumberForm::typed)) << typed;
        std::vector<std::string> read;
        for (const Value& value : vxRetrievalArgFromText(declared, fromUtf8(typed), NumberForm::typed).values)
            read.push_back(told(value, type));
        EXPECT_EQ(read, values) << region << ": " << typed;
    }
}

TEST(TypedValues, areReadInRichTextReportsAsInOtherReports) {
    withoutDisplay([] {
        const VX_DATETIME today = *makeDate(2026, 6, 15);
        setClock(&today);
        for (const auto& [region, type, typed, value] : typedValues) {
            const DesktopIn here(region);
            const OpenForm letter({type}, "null", true);
            orvexType(fromUtf8(typed).c_str());
            EXPECT_EQ(letter.entered(), !value            ? refused
                                        : value[0] == '~' ? value + 1
                                                          : value)
                << region << ": " << typed;
        }
    });
}

TEST(TypedValues, areReadInTheFormatOfTheirField) {
    const VX_DATETIME today = *makeDate(2026, 6, 15);
    setClock(&today);
    for (const auto& [region, column, field, before, typed, value] : typedInFormats) {
        const DesktopIn here(region);
        EXPECT_EQ(Field(column, field, before).type(typed), value ? value : refused) << field << ": " << typed;
        // An editable list uses the format of the column for values that are not among its entries.
        const std::string listed = "ddlb.allowedit=yes " + std::string(field).substr(5);
        // `listed` has lost the first five characters of `field`, the prefix "edit.", so the
        // format belongs to the column and not to an edit control. An entry in `typedInFormats`
        // must therefore begin with this prefix.
        EXPECT_EQ(Field(column, listed, before).type(typed), value ? value : refused) << listed << ": " << typed;
    }
    setClock(nullptr);
}
