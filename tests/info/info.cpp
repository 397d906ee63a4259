// The functions with which design tools read the definitions of reports.
#include "orvex/info.h"
#include "engine/expr/functions.h"
#include "engine/info/context.h"
#include "engine/info/objects.h"
#include "engine/info/report.h"
#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "platform/text/unicode.h"
#include "platform/windows/lists.h"
#include "platform/windows/window.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string plain(const char16_t* text) { return text ? toUtf8(text) : "-"; }
std::vector<std::string> plain(const VX_INFO_TEXTS& texts) {
    std::vector<std::string> all;
    for (int i = 0; i < texts.count; ++i) all.push_back(plain(texts.texts[i]));
    return all;
}
std::vector<std::string> taken(const VX_INFO_TEXTS* texts) {
    if (!texts) return {"nothing"};
    const std::vector<std::string> all = plain(*texts);
    vxDefaultArgsFree(texts);
    return all;
}

// A design tool that has opened a report.
class Tool {
public:
    explicit Tool(const std::string& definition) {
        char16_t error[256];
        report = vxCompile(fromUtf8("release 10; " + definition).c_str(), error, nullptr, nullptr);
        EXPECT_NE(report, 0u) << toUtf8(error);
        vxInfoBegin(report, &context);
    }
    ~Tool() {
        vxInfoEnd(&context);
        vxFree(report);
    }
    Tool(const Tool&) = delete;

    std::vector<std::string> regions() {
        std::vector<std::string> all;
        VX_INFO_REGION region;
        for (int found = vxInfoRegionFirst(&context, &region); found; found = vxInfoRegionNext(&context, &region))
            all.push_back(std::to_string(region.kind) + "/" + std::to_string(region.number));
        return all;
    }
    const VX_GOB* object(const char* name) {
        VX_INFO_REGION region;
        for (int found = vxInfoRegionFirst(&context, &region); found; found = vxInfoRegionNext(&context, &region))
            for (VX_GOB* each = vxInfoGetFirstObject(&context); each; each = vxInfoGetNextObject(&context))
                if (each->name == fromUtf8(name)) return each;
        return nullptr;
    }
    template <class Record>
    Record read(const char* name, void (*function)(VX_INFO_CONTEXT*, const VX_GOB*, Record*)) {
        Record record;
        std::memset(&record, 0xEE, sizeof record);
        function(&context, object(name), &record);
        return record;
    }

    VX_HANDLE report;
    VX_INFO_CONTEXT context;
};

const std::string table =
    R"(table(column=(type=char(10) key=yes update=yes name=fruit dbname="f.fruit" initial="Plum"))"
    " column=(type=decimal(2) name=price dbname=\"price\" values=\"few\t1/\")"
    R"( column=(type=blob name=picture dbname="picture"))"
    R"( column=(type=long name=stock dbname="stock")))";
const std::string place = " x=\"1\" y=\"2\" width=\"30\" height=\"4\"";

// Design tools get the attributes of a report in C records, such as VX_INFO_ORVEX.
TEST(Info, everyMemberOfARecordGetsTheValueOfAnAttribute) {
    for (const ObjectKind kind : allKinds<ObjectKind>)
        EXPECT_THAT(infoOf(kind).record.faults(), IsEmpty()) << int(kind);
    EXPECT_THAT(infoOfReport().faults(), IsEmpty());
    EXPECT_THAT(infoOfTableColumn().faults(), IsEmpty());
}

TEST(Info, returnsTheBandsInTheirOrder) {
    Tool form(R"(header(height=20 color="255") header[2](height=5) detail(height=30 height.autosize=yes))" + table +
              R"(group(level=1 header.height=10 trailer.height=20 by=("fruit" "price") newpage=yes)"
              R"( sort="price D, fruit S, stock A"))"
              R"(group(level=2 header.height=0 trailer.height=0 by=("price")))"
              "text(name=a band=background text=\"a\"" +
              place + ")text(name=z band=foreground text=\"z\"" + place + ")");
    EXPECT_THAT(form.regions(),
                ElementsAre("7/0", "1/0", "1/1", "5/1", "5/2", "2/0", "6/1", "6/2", "3/0", "4/0", "8/0"));

    VX_INFO_REGION region;
    vxInfoRegionFirst(&form.context, &region);
    EXPECT_EQ(region.object, form.object("a"));
    vxInfoRegionFirst(&form.context, &region);
    vxInfoRegionNext(&form.context, &region);
    EXPECT_EQ(region.height, 20);
    EXPECT_EQ(plain(region.color), "255");
    EXPECT_EQ(vxInfoGetFirstObject(&form.context), nullptr);
    vxInfoRegionNext(&form.context, &region);
    vxInfoRegionNext(&form.context, &region);
    EXPECT_THAT(plain(region.by), ElementsAre("fruit", "price"));
    EXPECT_EQ(region.newpage, 1);
    ASSERT_EQ(region.sort->count, 3);
    EXPECT_EQ(plain(region.sort->keys[0].expression), "price");
    EXPECT_EQ(region.sort->keys[0].order, 'd');
    // 'a' means that a key sorts in ascending alphabetical order. All other keys have 'd', even this one, which sorts
    // by character codes in ascending order.
    EXPECT_EQ(region.sort->keys[1].order, 'd');
    EXPECT_EQ(region.sort->keys[2].order, 'a');
    vxInfoRegionNext(&form.context, &region);
    EXPECT_EQ(region.sort, nullptr);

    EXPECT_THAT(Tool(table).regions(), ElementsAre("1/0", "2/0", "3/0", "4/0"));
}

TEST(Info, returnsTheColumnsBeforeTheFirstLargeObject) {
    Tool form(table);
    VX_INFO_COLUMNDEF column;
    ASSERT_EQ(vxInfoGetFirstColumn(&form.context, &column), 1);
    EXPECT_EQ(plain(column.name) + plain(column.dbname) + plain(column.initial) + plain(column.compute),
              "fruitf.fruitPlum-");
    EXPECT_THAT((std::vector{column.id, column.type, column.length, column.key, column.update, column.identity,
                             column.updatewhereclause}),
                ElementsAre(1, 1, 10, 1, 1, 0, 1));
    ASSERT_EQ(vxInfoGetNextColumn(&form.context, &column), 1);
    EXPECT_THAT((std::vector{column.id, column.type, column.decimals, column.length, column.key}),
                ElementsAre(2, 10, 2, 16, 0));
    EXPECT_EQ(plain(column.values), "few\t1/");
    EXPECT_EQ(vxInfoGetNextColumn(&form.context, &column), 0);
    EXPECT_EQ(vxInfoGetNextColumn(&form.context, &column), 0);
}

TEST(Info, returnsTheAttributesOfObjects) {
    Tool form(table +
              "text(name=title band=header text=\"Fruits\" color=\"0\tif(1 > 2, 3, 4)\" font.face=\"Arial\""
              " font.escapement=\"900\" slideup=directlyabove html.link=\"a.html\" html.linkargs=\"a='1'\""
              " accessiblerole=42" +
              place +
              ")"
              "compute(name=worth band=detail expression=\"today()\" format=\"yyyy\"" +
              place +
              ")"
              "compute(name=good band=detail expression=\"price > 2\"" +
              place +
              ")"
              "tableblob(name=photo band=detail id=3 table=\"fruits\" keyclause=\"a = :a\" clientname=\"'x'\""
              " template=\"t.doc\"" +
              place +
              ")"
              R"(report(name=list band=detail dataobject="inner" nest_arguments=(("fruit"), ("price * 2")))" +
              place +
              ")"
              R"_(graph(name=chart band=header category="fruit" values="sum(price for graph)" )_"
              "title.dispattr.font.face=\"Arial\""
              " series.labeldispattr.format=\"#\" values.maximumvalue=\"9\"" +
              place +
              ")"
              R"(line(name=under band=header x1="1" y1="2" x2="3" y2="4" pen.width="5"))");

    const auto title = form.read("title", vxInfoText);
    EXPECT_EQ(plain(title.text) + plain(title.color) + plain(title.tag), "Fruits0\tif(1 > 2, 3, 4)-");
    EXPECT_EQ(plain(title.font.face) + plain(title.font.escapement) + plain(title.height), "Arial9004");
    EXPECT_EQ(plain(title.html_link) + plain(title.html_linkargs), "a.htmla='1'");
    EXPECT_THAT(
        (std::vector{title.slideup_allabove, title.slideup_directlyabove, title.moveable, title.accessiblerole}),
        ElementsAre(0, 1, 0, 42));
    EXPECT_EQ(form.read("worth", vxInfoCompute).type, 3);
    EXPECT_EQ(form.read("good", vxInfoCompute).type, 1);
    EXPECT_EQ(plain(form.read("good", vxInfoCompute).expression), "price > 2");
    const auto photo = form.read("photo", vxInfoBlob);
    EXPECT_EQ(plain(photo.column) + plain(photo.keyclause) + plain(photo.file_template), "picturea = :at.doc");
    EXPECT_THAT(plain(*form.read("list", vxInfoReport).nest_arguments), ElementsAre("fruit", "price * 2"));
    const auto chart = form.read("chart", vxInfoGraph);
    EXPECT_EQ(plain(chart.title_dispattr.font.face) + plain(chart.series_axis.labeldispattr.format), "Arial#");
    EXPECT_EQ(plain(chart.category) + plain(chart.values_axis.maximumvalue) + plain(chart.series), "fruit9-");
    EXPECT_THAT((std::vector{chart.category_type, chart.values_type, chart.series_type}), ElementsAre(1, 2, 0));
    EXPECT_EQ(plain(form.read("under", vxInfoLine).pen_width) + plain(form.read("under", vxInfoLine).y2), "54");

    // An object of another kind, and one that does not exist
    EXPECT_EQ(form.read("title", vxInfoButton).text, nullptr);
    EXPECT_EQ(form.read("nobody", vxInfoText).text, nullptr);
    EXPECT_EQ(vxInfoGetObjectType(&form.context, form.object("chart")), VX_KIND_GRAPH);
    EXPECT_EQ(vxInfoGetObjectType(&form.context, reinterpret_cast<const VX_GOB*>(&form)), -1);
}

TEST(Info, returnsTheEditStylesOfColumns) {
    Tool form(table +
              "column(name=plain band=detail id=1 tabsequence=30 edit.limit=7 edit.case=upper edit.format=\"@@\""
              " accelerator=\"f\"" +
              place +
              ")"
              "column(name=list band=detail id=1 ddvx.name=d_fruits ddvx.displaycolumn=name ddvx.datacolumn=id"
              " ddvx.lines=5 ddvx.allowedit=yes" +
              place +
              ")"
              "column(name=mask band=detail id=2 editmask.mask=\"##\" editmask.spin=yes editmask.spinrange=\"1~~9\"" +
              place +
              ")"
              "column(name=box band=detail id=4 checkbox.text=\"t\" checkbox.on=\"1\" checkbox.off=\"0\""
              R"( checkbox.other="2" tabsequence=0)" +
              place + ")");
    const auto edit = form.read("plain", vxInfoColumn), list = form.read("list", vxInfoColumn);
    const auto mask = form.read("mask", vxInfoColumn), box = form.read("box", vxInfoColumn);
    EXPECT_EQ(edit.edit_style & 0xC000007F, 0x80000001);
    EXPECT_EQ(list.edit_style & 0xC000007F, 0x80000010);
    EXPECT_EQ(mask.edit_style, 0x20000020u);
    EXPECT_EQ(box.edit_style & 0xC000007F, 0x40000004u);
    EXPECT_THAT((std::vector{edit.limit, edit.taborder, edit.id, int{edit.accelerator}, edit.focusrectangle}),
                ElementsAre(7, 30, 1, 'f', 1));
    EXPECT_EQ(plain(edit.edit_format) + plain(edit.ddvx_name) + plain(edit.editmask_mask), "@@--");
    EXPECT_EQ(plain(list.ddvx_name) + plain(list.ddvx_displaycolumn) + plain(list.edit_format), "d_fruitsname-");
    EXPECT_EQ(list.ddvx_lines, 5);
    EXPECT_EQ(plain(mask.editmask_mask) + plain(mask.editmask_spinrange), "##1~9");
    EXPECT_EQ(box.taborder, 40) << "no tab stop: the place it would get";
    EXPECT_EQ(list.taborder, 32766) << "it was not given";
}

TEST(Info, returnsTheAttributesOfTheReport) {
    const std::string name(40, 'n');
    Tool grid("orvex(units=2 processing=1 color=255 rows_per_detail=2 timer_interval=9 print.documentname=\"" + name +
              "\" print.margin.left=7 print.columns=2 print.columns.width=100 label.rows=4)" + table +
              R"(sparse(names="fruit") htmlgen(clientEvents="1" selfLinkArgs="a='1'"))");
    VX_INFO_ORVEX record;
    vxInfoOrvex(&grid.context, &record);
    EXPECT_THAT(
        (std::vector{record.units, record.processing, record.color, record.rows_per_detail, record.timer_interval,
                     record.print_margin_left, record.grid_columnmove, record.label_rows, record.label_shape}),
        ElementsAre(2, 1, 255, 2, 9, 7, 1, 0, 0));
    EXPECT_EQ(plain(record.print_documentname), std::string(31, 'n'));
    EXPECT_EQ(plain(record.htmlgen_clientevents) + plain(record.htmlgen_selflinkargs) + plain(record.htmltable_width),
              "1a='1'-");
    EXPECT_EQ(plain(vxInfoSparse(&grid.context)), "fruit");
    EXPECT_EQ(vxInfoProcessType(grid.report), 1);
    EXPECT_EQ(vxInfoGetVXWidth(grid.report), 200 * 96 / 1000);

    Tool labels(R"(orvex(processing=2 rows_per_detail=3 label.name="Avery" label.rows=4 label.shape=ellipse))" + table);
    vxInfoOrvex(&labels.context, &record);
    EXPECT_THAT((std::vector{record.rows_per_detail, record.label_rows, record.label_shape}), ElementsAre(1, 4, 3));
    EXPECT_EQ(plain(record.label_name), "Avery");
}

TEST(Info, returnsTheFieldsOfARichTextReport) {
    Tool letter(R"(orvex(processing=7 units=2 richtext.toolbar=yes) detail(text="Dear {fruit}"))" + table +
                R"_(compute(name=first expression="1" width="5")compute(name=second expression="today()"))_"
                R"(compute(name=third expression="3")column(name=fruit id=1 alignment="1" multiline=yes))");
    VX_INFO_ORVEX record;
    vxInfoOrvex(&letter.context, &record);
    std::string names;
    for (const auto* field = record.computes; field; field = field->next) names += plain(field->name) + " ";
    EXPECT_EQ(names, "first third second ");
    EXPECT_EQ(plain(record.computes->expression), "1");
    EXPECT_EQ(record.computes->next->next->type, 3);
    ASSERT_NE(record.columns, nullptr);
    EXPECT_THAT((std::vector{record.columns->isright, record.columns->multiline, record.columns->lineremove}),
                ElementsAre(1, 1, 0));
    EXPECT_EQ(record.columns->next, nullptr);
    EXPECT_EQ(plain(record.detail_text), "Dear {fruit}");
    EXPECT_THAT((std::vector{record.richtext_toolbar, record.richtext_readonly, record.richtext_measure}),
                ElementsAre(1, 0, 1000));
}

TEST(Info, returnsTheTableStatement) {
    Tool form(
        R"(table(column=(type=char(9) update=yes name=a dbname="a") column=(type=long name=b dbname="b"))"
        R"( column=(type=date name=c dbname="c") column=(type=decimal(2) name=d dbname="d"))"
        R"_( retrieve="SELECT a, b FROM t WHERE a = :who AND b IN (:many)" arguments=(("who", string), ("many", )_"
        "numberlist))"
        " update=\"t\" updatewhere=2 sort=\"b D\" filter=\"b > 1\""
        R"( delete.method.type=SP delete.method="drop_it" delete.method.arguments=(("x", COLUMN=("a", ORIG, IN)))))"
        R"(data("a~"b", null, 2024-01-31, 1.50, "c", 12, null, null))");
    VX_INFO_TABLE record;
    vxInfoTable(&form.context, &record);
    EXPECT_EQ(plain(record.source), "SELECT a, b FROM t WHERE a = :who AND b IN (:many)");
    EXPECT_EQ(plain(record.data), R"(data("a~"b", null 2024-01-31, 1.50, "c", 12, null null ) )");
    EXPECT_THAT((std::vector{record.columns, record.sourcekind, record.updatewhere, record.canupdate, record.inmemory}),
                ElementsAre(4, 2, 2, 1, 1));
    EXPECT_EQ(plain(record.update) + plain(record.filter) + plain(record.language), "tb > 1-");
    ASSERT_EQ(record.arguments->count, 2);
    EXPECT_EQ(plain(record.arguments->arguments[1].name), "many");
    EXPECT_THAT((std::vector{record.arguments->arguments[0].type, record.arguments->arguments[1].type}),
                ElementsAre(3, 2));
    EXPECT_EQ(record.updatemethod, nullptr);
    ASSERT_NE(record.deletemethod, nullptr);
    EXPECT_EQ(plain(record.deletemethod->name), "drop_it");
    const VX_INFO_METHOD_ARGUMENT& argument = record.deletemethod->arguments[0];
    EXPECT_EQ(plain(argument.name) + plain(argument.source) + plain(argument.expression), "xa-");
    EXPECT_THAT((std::vector{argument.direction, argument.original}), ElementsAre(1, 1));

    Tool empty(R"(table(column=(type=long name=a dbname="a")))");
    vxInfoTable(&empty.context, &record);
    EXPECT_TRUE(!record.source && !record.data && !record.arguments && !record.sort && !record.canupdate);
}

// A text that was returned stays valid, even after its attribute has changed or the report was closed. Functions that
// are called after the report was closed return no values.
TEST(Info, returnedTextsStayValid) {
    Tool form(table + "text(name=title band=header text=\"Fruits\"" + place + ")text(name=next band=header text=\"n\"" +
              place + ")");
    const VX_GOB* const title = form.object("title");
    const char16_t* const text = form.read("title", vxInfoText).text;
    vxStgFree(form.report, vxModify(form.report, u"title.text='Plums' destroy title"));
    EXPECT_EQ(plain(text), "Fruits");
    EXPECT_EQ(vxInfoGetObjectType(&form.context, title), -1);
    EXPECT_NE(form.object("next"), nullptr);

    vxFree(form.report);
    VX_INFO_REGION region;
    VX_INFO_COLUMNDEF column;
    VX_INFO_ORVEX whole;
    EXPECT_EQ(vxInfoGetFirstObject(&form.context), nullptr);
    EXPECT_EQ(vxInfoRegionFirst(&form.context, &region), 0);
    EXPECT_EQ(vxInfoGetFirstColumn(&form.context, &column), 0);
    vxInfoOrvex(&form.context, &whole);
    EXPECT_EQ(whole.pointer, nullptr);
    EXPECT_EQ(plain(text), "Fruits");
    EXPECT_EQ(vxInfoProcessType(form.report), 0);
    EXPECT_EQ(vxInfoGetVXWidth(form.report), -5);

    VX_INFO_CONTEXT closed{};
    vxInfoBegin(form.report, &closed);
    EXPECT_EQ(vxInfoRegionFirst(&closed, &region), 0);
    vxInfoEnd(&closed);
    vxInfoEnd(&closed);
}

TEST(Info, describesACrosstabAsItWasDesigned) {
    Tool crosstab(
        "orvex(processing=4 crosstab.dynamic=yes) header[1](height=10) header[2](height=10) detail(height=10)"
        R"(table(column=(type=char(9) name=city dbname="city") column=(type=number name=val dbname="val")))"
        "crosstab(band=foreground columns=\"quarter\" rows=\"city\" values=\"sum(amount for crosstab)\""
        R"( sourcenames="city, quarter, amount" crosstabonly=yes))");
    VX_INFO_REGION region;
    for (int found = vxInfoRegionFirst(&crosstab.context, &region); found;
         found = vxInfoRegionNext(&crosstab.context, &region))
        continue;
    VX_INFO_CROSSTAB record{.context = &region};
    vxInfoCrosstab(&crosstab.context, region.object, &record);
    EXPECT_EQ(plain(record.columns) + plain(record.rows), "quartercity");
    EXPECT_THAT(plain(*record.sourcenames), ElementsAre("city", "quarter", "amount"));
    EXPECT_THAT((std::vector{record.crosstabonly, record.dynamic}), ElementsAre(1, 1));
    EXPECT_EQ(record.context, &region);
    EXPECT_NE(crosstab.context.report, crosstab.report);
}

TEST(Statements, areCheckedAgainstTheGivenColumns) {
    const VX_INFO_STATEMENT_COLUMN columns[] = {{u"a", 2, 0}, {u"Name", 1, 10}};
    VX_INFO_STATEMENT statement{.count = 2, .columns = columns};
    const struct {
        const char16_t* text;
        const char *asFilter, *asCompute;
    } cases[] = {
        {u"a > 1 and name = 'x'", "good", "good"},
        {u"a + 1", "Expression does not evaluate to true/false.", "good"},
        {u"sum(a for all) > 0", "Expression cannot contain an aggregate function.", "good"},
        {u"", "Expression is not valid.", "Expression is not valid."},
        {u"nothing > 1", "Expression is not valid.", "Expression is not valid."},
    };
    for (const auto& each : cases) {
        statement.text = each.text;
        EXPECT_EQ(vxInfoVerifyFilter(&statement) ? "good" : plain(statement.error), each.asFilter) << plain(each.text);
        EXPECT_EQ(vxInfoVerifyCompute(&statement) ? "good" : plain(statement.error), each.asCompute)
            << plain(each.text);
    }
    statement.text = u"a + 1, upper(name) ,2";
    EXPECT_THAT(taken(vxInfoVerifyStmt(&statement)), ElementsAre("a + 1", "upper(name)", "2"));
    statement.text = u"a + 1, upper(a)";
    EXPECT_THAT(taken(vxInfoVerifyStmt(&statement)), ElementsAre("nothing"));
    EXPECT_NE(plain(statement.error), "");
}

TEST(Statements, getDefaultValuesForTheirArguments) {
    const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");
    const VX_ARGUMENT arguments[] = {{u"x", 1}, {u"y", 3}, {u"day", 7}};
    const VX_INFO_ARGS all{3, arguments};
    const struct {
        const char16_t* select;
        const char* answer;
        int unused;
    } cases[] = {
        {u"select * from t where a = :X and b = ':y' /* :z */", "select * from t where a = 0 and b = ':y' /* :z */", 1},
        {u"select top :x * from t where :y = :day and :1", "select top 1 * from t where '0' = '1990-07-14' and :1",
         0xFFFF},
        {u"select * from t where a = -:x and b like:y", "select * from t where a = - 0 and b like '0'", 2},
        {u"select :z", "-", 0xFFFE},
    };
    for (const auto& each : cases) {
        int unused = 0;
        const char16_t* const answer = vxDefaultArgs(each.select, database, &all, &unused);
        EXPECT_EQ(plain(answer), each.answer);
        EXPECT_EQ(unused, each.unused) << each.answer;
        vxDefaultArgsFree(answer);
    }
    EXPECT_EQ(vxDefaultArgs(u"select :x", database, nullptr, nullptr), nullptr);
    // Dates and times need a connection, because each database writes them in its own way.
    const char16_t* const answer = vxDefaultArgs(u"select :x, :y", 0, &all, nullptr);
    EXPECT_EQ(plain(answer), "select 0, '0'");
    vxDefaultArgsFree(answer);
    EXPECT_EQ(vxDefaultArgs(u"select :day", 0, &all, nullptr), nullptr);
    vxTransDisconnect(database);
}

TEST(Statements, functionsAreListedWithAnExample) {
    const VX_INFO_TEXTS* texts = nullptr;
    int count = 0;
    vxInfoFunctions(0, 2, &count, nullptr);
    EXPECT_EQ(count, 0);
    vxInfoFunctions(0, 2, &count, &texts);
    EXPECT_EQ(count, std::ssize(functionExamples()));
    EXPECT_EQ(taken(texts)[6], "avg( #x for %s )");

    orvexStandAlone();
    for (const auto& [range, shown] : {std::pair(2, "avg( #x for group 2 )"), {0, "avg( #x for all )"}}) {
        const WindowHandle list = createWindow({.className = u"listbox", .area = {0, 0, 90, 90}});
        vxInfoFunctions(list, range, &count, nullptr);
        EXPECT_EQ(toUtf8(listTexts(list)[6]), shown);
        destroyWindow(list);
    }
}

TEST(Library, listsTheFilesThatAReportNeeds) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_info";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "basket.orvex")
        << "release 10; " + table + "bitmap(band=header filename=\"plum.png\tif(1 > 2, 'a', 'b')\"" + place + ")" +
               "report(band=detail dataobject=\"inner\"" + place + ")report(band=detail dataobject=\"inner\"" + place +
               ")" + "column(band=detail id=1 ddvx.name=d_fruits ddvx.displaycolumn=name ddvx.datacolumn=id" + place +
               ")";
    const Text library = fromUtf8(folder.string());
    EXPECT_THAT(taken(vxInfoResourceNames(library.c_str(), u"basket")),
                testing::UnorderedElementsAre("plum.png", "inner.vxo", "inner.vxo", "d_fruits.vxo"));
    EXPECT_THAT(taken(vxInfoResourceNames(library.c_str(), u"nothing")), IsEmpty());
    std::filesystem::remove_all(folder);
}

// A report finds its nested reports in its library. Usually, this is a folder, but it can also be a file in which the
// nested reports were stored.
TEST(Library, findsNestedReportsInAStoredFile) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_stored";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "inner.orvex") << "release 10; " + table;
    const std::string definition =
        table + "data(\"a\", 1, 2)report(name=list band=detail dataobject=\"inner\"" + place + ")";
    const Text library = fromUtf8(folder.string()), file = fromUtf8((folder / "all.vxr").string());
    const char16_t* const folders[] = {library.c_str()};
    Tool stored(definition), again(definition);
    vxInstanceInit(stored.report);
    vxSetLibrary(stored.report, folders, 1);
    EXPECT_EQ(vxSaveFile(file.c_str(), fromUtf8("release 10; " + definition).c_str(), stored.report), 1);
    EXPECT_EQ(vxSaveObjects(file.c_str(), stored.report), 0);

    vxInstanceInit(again.report);
    EXPECT_EQ(vxOpGetChildWindow(again.report, u"list"), 0u);
    vxInfoSetVXRFileName(again.report, u"nowhere.vxr");
    vxInfoSetVXRFileName(again.report, file.c_str());
    EXPECT_NE(vxOpGetChildWindow(again.report, u"list"), 0u);
    std::filesystem::remove_all(folder);
}

}  // namespace
