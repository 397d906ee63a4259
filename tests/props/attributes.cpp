// Tests whether the engine accepts each attribute where attributes.txt, the list of all attributes, says so.
#include "engine/compiler/attributes/tables.h"
#include "engine/model/life.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/describe.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

namespace {

// One attribute of attributes.txt. The letters in `who` tell what must work: "c" compiling it, "m"
// modifying it, "d" describing it, and "w" finding a modified value in the written definition.
// With "*", a modified value is accepted but not checked further.
struct Listed {
    std::string kind, name, who;
    // A name in parentheses is tested like the others, but ATTRIBUTES must not tell it. isListed
    // is false for it.
    bool isListed = true, isOfRichText = false;
    bool takes(char letter) const { return who.find(letter) != std::string::npos; }
};

// A line without indentation names the kind for the rows below it. A row has four spaces, the
// letters and then the names. If the fifth character is a space as well, the row has names only
// and keeps the letters of the row before.
std::vector<Listed> readList() {
    std::vector<Listed> all;
    // The path is relative, so the tests must run in the main folder of the sources. Without the
    // file the list is empty, and the attributes known to the engine are reported as not listed.
    std::ifstream file("tests/props/attributes.txt");
    std::string line, kind, who;
    const std::string richText = " of a rich text";
    bool isOfRichText = false;
    while (std::getline(file, line)) {
        if (line.empty() || line[0] == '#') continue;
        std::istringstream words(line);
        std::string word;
        if (line[0] != ' ') {
            isOfRichText = line.ends_with(richText);
            kind = isOfRichText ? line.substr(0, line.size() - richText.size()) : line;
            continue;
        }
        if (line[4] != ' ') words >> who;
        while (words >> word) {
            const bool isListed = word[0] != '(';
            // "(a)" is stored as "a": the name starts at index 1 and is two characters shorter
            // than the word.
            all.push_back({kind, isListed ? word : word.substr(1, word.size() - 2), who, isListed, isOfRichText});
        }
    }
    return all;
}

// A report with an object of each kind. The name of an object is its kind. The attribute that is tested replaces the
// "@".
constexpr struct {
    const char *kind, *statement;
} statements[] = {
    {"orvex", "orvex(units=1 processing=0 @)"},
    {"text", R"(text(name=text band=detail x="1" y="1" width="9" height="9" text="a" @))"},
    {"bitmap", R"(bitmap(name=bitmap band=detail x="1" y="1" width="9" height="9" filename="a.png" @))"},
    {"button", R"(button(name=button band=detail x="1" y="1" width="9" height="9" text="a" @))"},
    {"column", R"(column(name=column band=detail id=2 x="1" y="1" width="9" height="9" @))"},
    {"compute", R"(compute(name=compute band=detail x="1" y="1" width="9" height="9" expression="stock + 5" @))"},
    {"line", R"(line(name=line band=detail x1="1" y1="1" x2="9" y2="9" @))"},
    {"rectangle", R"(rectangle(name=rectangle band=detail x="1" y="1" width="9" height="9" @))"},
    {"roundrectangle", R"(roundrectangle(name=roundrectangle band=detail x="1" y="1" width="9" height="9" @))"},
    {"ellipse", R"(ellipse(name=ellipse band=detail x="1" y="1" width="9" height="9" @))"},
    {"groupbox", R"(groupbox(name=groupbox band=detail x="1" y="1" width="9" height="9" text="a" @))"},
    {"report", R"(report(name=report band=detail x="1" y="1" width="9" height="9" dataobject="inner" @))"},
    {"ole", R"(ole(name=ole band=detail x="1" y="1" width="9" height="9" @))"},
    {"tableblob", R"(tableblob(name=tableblob band=detail id=3 x="1" y="1" width="9" height="9" table="t" )"
                  R"(keyclause="k" clientname="'c'" oleclass="o" @))"},
    {"inkpic", R"(inkpic(name=inkpic band=detail id=4 x="1" y="1" width="9" height="9" table="t" keyclause="k" )"
               R"(backimage="b" @))"},
    {"graph", R"(graph(name=graph band=detail x="1" y="1" width="9" height="9" category="fruit" values="stock" @))"},
    {"crosstab", R"(crosstab(band=foreground columns="fruit" rows="stock" values="stock" @))"},
};

// Attributes whose names begin with `beginning` are only accepted together with `given`.
constexpr struct {
    const char *beginning, *given;
} companions[] = {
    {"checkbox.", R"(checkbox.text="t" checkbox.on="1" checkbox.off="0" )"},
    {"ddvx.", "ddvx.name=a ddvx.datacolumn=b ddvx.displaycolumn=c "},
    {"radiobuttons.", "radiobuttons.columns=1 "},
    {"grid.", "processing=1 "},
    {"label.", "processing=2 "},
};

// Without a name, this is the plain definition of the kind. With a name but no value, it contains
// the companions of the attribute but not the attribute itself, which is what a test needs before
// it modifies the attribute.
std::u16string definition(const std::string& kind, const std::string& name = "", const std::string& value = "") {
    std::string text =
        "release 10; header(height=20) detail(height=30) summary(height=3) footer(height=3)"
        R"(table(column=(type=char(10) name=fruit dbname="fruit") column=(type=long name=stock dbname="stock"))"
        R"( column=(type=blob name=picture dbname="picture") column=(type=blob name=ink dbname="ink"))"
        " insert.method=\"i\" update.method=\"u\" delete.method=\"d\""
        R"( retrieve="SELECT fruit, stock FROM fruits" update="fruits"))";
    for (const auto& row : statements) {
        // Leave out the objects that are not tested, because compiling them takes time. The statement `orvex` is always
        // there.
        if (kind != row.kind && row.kind != std::string("orvex")) continue;
        std::string statement = row.statement;
        std::string attributes;
        for (const auto& companion : companions)
            if (kind == row.kind && name.starts_with(companion.beginning)) attributes = companion.given;
        if (kind == row.kind && !value.empty()) attributes += name + "=" + value;
        // The "@" must go even if there is nothing to insert, as in the statement `orvex` when
        // another kind is tested.
        statement.replace(statement.find('@'), 1, attributes);
        text += statement;
    }
    if (kind == "orvex")
        text += R"(htmltable(border="1") htmlgen(browser="b") xhtmlgen(browser="b"))"
                R"( export.xhtml(usetemplate="none" template=(name="stock" xhtml="<a/>")))";
    return std::u16string(fromUtf8(text));
}

// A rich text report needs a definition of its own with processing=7. It has just three kinds of
// objects that can take the attribute: orvex, column and compute.
std::u16string definition(const Listed& row, const std::string& value = "") {
    if (!row.isOfRichText) return definition(row.kind, row.name, value);
    // Gives the end of a statement. For the tested kind this is " name=value)", for the others
    // only ")", so the attribute ends up in exactly one statement.
    const auto given = [&](const char* kind) {
        return row.kind == kind && !value.empty() ? " " + row.name + "=" + value + ")" : std::string(")");
    };
    return std::u16string(fromUtf8("release 10; orvex(processing=7" + given("orvex") +
                                   R"( table(column=(type=char(10) name=fruit dbname="fruit")))"
                                   R"( detail(text="a") header(text="b") footer(text="c"))"
                                   " column(name=column id=1" +
                                   given("column") + " compute(name=compute expression=\"fruit\"" + given("compute")));
}

// Owns a compiled report and frees it at the end. It can't be copied, because two owners would
// free the same handle.
class Report {
public:
    explicit Report(const std::u16string& text) : handle_(vxCompile(text.c_str(), nullptr, nullptr, nullptr)) {
        const char16_t* const folders[] = {u"examples"};  // the definitions of nested reports are there
        vxSetLibrary(handle_, folders, 1);
    }
    ~Report() { vxFree(handle_); }
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    explicit operator bool() const { return handle_ != 0; }
    // This needs a report that was compiled, since the instance is used without a check. Where
    // compiling may fail, test the report as a bool first.
    Described describe(const std::string& request) const {
        return vxDescribeForAutomation(*findInstance(handle_), fromUtf8(request));
    }
    // No message means success. The message must be given back, and after that only whether there
    // was one is used.
    bool modify(const std::string& text) const {
        const char16_t* error = vxModify(handle_, fromUtf8(text).c_str());
        vxStgFree(handle_, error);
        return !error;
    }
    std::u16string written() const { return std::u16string(describe("orvex.syntax").answer); }

private:
    VX_HANDLE handle_;
};

// Sample values. An attribute that can be changed accepts at least two of them.
const std::string values[] = {
    "yes",
    "no",
    "1",
    "0",
    "2",
    "7",
    "\"7\"",
    "\"8\"",
    "\"yes\"",
    "\"no\"",
    "\"stock\"",
    "\"stock > 1\"",
    "\"fruit\"",
    "\"2003-01-31 10:20:30\"",
    "\"2004-01-31 10:20:30\"",
    "\"Hourglass!\"",
    "\"a='1'\"",
    "\"b='2'\"",
    "upper",
    "lower",
    "allabove",
    "oval",
    "rectangle",
    "medium",
    "disk",
    "header",
    "3",
    "sp",
    "fruit",
    "stock",
    R"((("1")))",
    R"((("2")))",
    R"((("p", COLUMN=("stock", NEW, IN))))",
    "\"SELECT stock FROM others\"",
    "\"stock A\"",
    "\"order_lines\"",
};

std::set<std::string> without(std::set<std::string> names, const std::set<std::string>& others) {
    std::erase_if(names, [&](const std::string& name) { return others.contains(name); });
    return names;
}

class Attributes : public testing::TestWithParam<const char*> {};

// Each value is tried on a fresh report, so values tried before have no influence. The first
// accepted value that makes a visible difference decides. Then, if the row has "w", the written
// definition is compiled again and must give the same answer.
void expectModified(const Listed& row, const std::string& path) {
    const std::u16string text = definition(row);
    for (const std::string& value : values) {
        const Report report(text);
        const Text before = report.describe(path).answer;
        const std::u16string writtenBefore = report.written();
        if (!report.modify(path + "=" + value)) continue;
        EXPECT_TRUE(row.takes('m')) << path << "=" << value << " is taken";
        if (row.takes('*') || !row.takes('m')) return;
        const Text after = report.describe(path).answer;
        const std::u16string written = report.written();
        // With "d", the answer must have changed, otherwise the next value is tried. If the answer
        // was 1, for example, the value 1 proves nothing but 0 may. Without "d" but with "w", the
        // written definition must have changed instead.
        if (row.takes('d') ? after == before : row.takes('w') && written == writtenBefore) continue;
        if (!row.takes('w')) return;
        const Report again(written);
        // A written definition that can't be compiled gets a text that differs from a real answer,
        // so it is reported below like a lost value.
        const Text kept = again ? again.describe(path).answer : Text(u"nothing: it is no definition");
        if (kept != after)
            ADD_FAILURE() << path << "=" << value << " answers " << toUtf8(after) << ", written and read again "
                          << toUtf8(kept);
        return;
    }
    // This is reached if each value was refused or made no visible difference.
    EXPECT_FALSE(row.takes('m')) << path << " cannot be changed";
}

// One value that compiles is enough. An attribute without "c" must be refused with all the values.
void expectCompiled(const Listed& row) {
    for (const std::string& value : values)
        if (const Report report(definition(row, value)); report) {
            EXPECT_TRUE(row.takes('c')) << row.kind << "(" << row.name << "=" << value << ")";
            return;
        }
    EXPECT_FALSE(row.takes('c')) << row.kind << "(" << row.name << "=...)";
}

TEST_P(Attributes, areAcceptedWhereAttributesTxtSaysSo) {
    // `names` has all names of this kind in the file, `listed` only those without parentheses. The
    // first is compared with the tables of the engine, the second with the answer to ATTRIBUTES.
    std::set<std::string> names, listed;
    for (const Listed& row : readList()) {
        if (row.kind != GetParam()) continue;
        names.insert(row.name);
        if (row.isListed) listed.insert(row.name);
        expectCompiled(row);
        if (row.kind == "crosstab") continue;  // a crosstab has no name, so no path leads to it
        const std::string path = row.kind + "." + row.name;
        const Described described = Report(definition(row)).describe(path);
        EXPECT_EQ(!described.failed, row.takes('d')) << path << ": " << toUtf8(described.answer);
        expectModified(row, path);
    }

    const std::string kind = GetParam();
    std::set<std::string> known;
    const AttributeTable* const tables[] = {
        &orvexTable, &textTable,      &bitmapTable,         &buttonTable,  &columnTable,   &computeTable,
        &lineTable,  &rectangleTable, &roundRectangleTable, &ellipseTable, &groupBoxTable, &reportTable,
        &oleTable,   &tableBlobTable, &inkPictureTable,     &graphTable,   &crosstabTable};
    for (const AttributeTable* table : tables)
        if (table->statement == kind)
            for (const AttributeEntry& entry : schemaOf(*table).entries()) known.insert(entry.name);
    // Both directions are checked separately, so a failure shows which side lacks the name.
    EXPECT_THAT(without(known, names), testing::IsEmpty()) << "not in tests/props/attributes.txt";
    EXPECT_THAT(without(names, known), testing::IsEmpty()) << "unknown to the engine";
    if (kind == "crosstab") return;

    std::istringstream answer(toUtf8(Report(definition(kind)).describe(kind + ".attributes").answer));
    std::set<std::string> told;
    // The names in the answer are separated by tabs.
    for (std::string name; std::getline(answer, name, '\t');) told.insert(name);
    EXPECT_THAT(without(told, listed), testing::IsEmpty()) << "told by ATTRIBUTES";
    EXPECT_THAT(without(listed, told), testing::IsEmpty()) << "not told by ATTRIBUTES";
}

// A new kind must be added here, to `statements` and to `tables`. The kinds also serve as names of
// the tests, where gtest permits only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Kinds, Attributes,
                         testing::Values("orvex", "text", "bitmap", "button", "column", "compute", "line", "rectangle",
                                         "roundrectangle", "ellipse", "groupbox", "report", "ole", "tableblob",
                                         "inkpic", "graph", "crosstab"),
                         [](const auto& kind) { return std::string(kind.param); });

TEST(Properties, haveHandlersOnlyForExistingAttributes) { EXPECT_THAT(handlerFaults(), testing::IsEmpty()); }

}  // namespace
