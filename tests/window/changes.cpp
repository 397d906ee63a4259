// Changes reports in a window, and compares the window with one that is laid out and painted completely anew.
#include "engine/data/nest.h"
#include "engine/layout/viewport.h"
#include "engine/model/embedded.h"
#include "engine/model/life.h"
#include "engine/model/names.h"
#include "engine/paint/paint.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/places.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "platform/pictures/pictures.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"
#include "tests/command.h"
#include "tests/compiler/statements.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <sstream>

namespace {

// Owns one compiled report and the window that shows it. The tests change the report by
// statements, calls, keys, the mouse or window messages, and then ask for difference(). This
// compares what the window shows with what it shows after a complete new layout and painting, so
// no stored pictures are needed, and whatever was not repainted after a change comes to light. The
// tests with random steps collect these in a text for the message, and take their seed from
// outside, so that a failure can be repeated.
class ShownReport {
public:
    // Throws the message of the compiler if the definition is wrong. The library must be set
    // before the window is created, because nested reports are looked up in the temporary folder.
    // Tests that use them therefore write their files before they construct this object. The first
    // painting is done when the constructor returns.
    explicit ShownReport(const std::string& definition, Size size = {420, 220}, std::uint32_t style = 0) {
        orvexStandAlone();
        char16_t error[256] = {};
        handle_ = vxCompile(fromUtf8(definition).c_str(), error, nullptr, nullptr);
        if (!handle_) throw std::runtime_error(toUtf8(error));
        const std::u16string folder = std::filesystem::path(testing::TempDir()).u16string();
        const char16_t* const folders[] = {folder.c_str()};
        vxSetLibrary(handle_, folders, 1);
        constexpr std::uint32_t popupWithBars = 0x90300000;
        vxCreateWindow(nullptr, nullptr, popupWithBars | style, 0, 0, size.width, size.height, 0, 1, nullptr, handle_);
        orvexWait(0);
    }
    ~ShownReport() { vxFree(handle_); }
    ShownReport(const ShownReport&) = delete;
    ShownReport& operator=(const ShownReport&) = delete;

    VX_HANDLE handle() const { return handle_; }
    VX_INSTANCE& instance() const { return *findInstance(handle_); }
    WindowHandle window() const { return windowOf(instance()); }

    // Returns whether the statement succeeded. vxModify() returns null on success, and otherwise a
    // message that has to be freed. A failure is no error here, because the tests with random
    // statements expect that some are refused.
    bool modify(const std::string& statement) const {
        const char16_t* const failure = vxModify(handle_, fromUtf8(statement).c_str());
        if (failure) vxStgFree(handle_, failure);
        return !failure;
    }

    // Compares the window with what it shows after everything was laid out and painted anew. Returns an empty text if
    // they are the same. Otherwise returns where they differ, and saves two pictures.
    std::string difference() const {
        settle();
        // The picture is a copy, so the painting that follows does not change it. It must be taken
        // after settle(), or painting that was merely postponed would count as a difference, and
        // before the next three calls, which discard the layout and the drawings that are to be
        // tested.
        const Bitmap seen = picture();
        vxLayoutRows(instance());
        forgetDrawings(instance());
        viewChanged(instance());
        settle();
        // Leave out the scroll bar while some nested reports have not been retrieved, because the length of the report
        // is only an estimate then.
        return differenceOf(seen, picture(),
                            geometryOf(instance()).isComplete() ? everything : targetOf(instance()).client);
    }

    // Compares the window with that of a second report, which is made from the definition and the rows of this one.
    std::string differenceToWritten() const {
        // The answer belongs to the engine, so it is copied before it is freed.
        const auto told = [&](const char16_t* request) {
            const char16_t* const answer = vxDescribe(handle_, request);
            const std::string text = toUtf8(answer);
            vxStgFree(handle_, answer);
            return text;
        };
        const ShownReport written(told(u"orvex.syntax") + told(u"orvex.syntax.data"));
        // Neither window may have the focus in the pictures, because a caret or a focus mark in
        // only one of them would count as a difference.
        setFocus(0);
        return differenceTo(written);
    }
    // settle() handles the messages of both windows, as it is not bound to one report. The two
    // windows should have the same size, because the pictures are compared pixel by pixel from
    // their upper left corners.
    std::string differenceTo(const ShownReport& other) const {
        settle();
        return differenceOf(picture(), other.picture());
    }

    static void settle() {  // also does the work that waits until the user pauses
        orvexWait(0);
        // The condition never becomes true, so the loop has to end because there is nothing left
        // to do, not because something was reached.
        const bool never = false;
        runMessagesUntil(never);
    }

private:
    // Returns by how much two colors differ in red, green or blue, whichever differs most. The caller ignores small
    // differences, because the edges of hatch lines are shaded differently, depending on where the lines begin.
    static int distance(std::uint32_t one, std::uint32_t other) {
        int most = 0;
        // The largest of the three differences counts, not their sum. For 0x102030 and 0x122430
        // they are 0, 4 and 2, so the result is 4. The highest byte is not compared.
        for (int shift = 0; shift < 24; shift += 8)
            most = std::max(most, std::abs(int(one >> shift & 255) - int(other >> shift & 255)));
        return most;
    }
    // Larger than the pictures here, so that std::min() below picks the size of the picture.
    static constexpr Size everything = {9999, 9999};
    // Compares only the area that lies in both `whole` and `part`, so `seen` must be at least as
    // large as that area. A distance of 8 is still ignored, and 9 counts. The result names the
    // smallest rectangle around all pixels that differ. A later difference overwrites the two
    // saved pictures.
    static std::string differenceOf(const Bitmap& seen, const Bitmap& whole, Size part = everything) {
        constexpr int faintest = 8;
        Region differs;
        for (int y = 0; y < std::min(whole.height, part.height); ++y)
            for (int x = 0; x < std::min(whole.width, part.width); ++x)
                if (distance(seen.row(y)[x], whole.row(y)[x]) > faintest) differs |= Rect{x, y, x + 1, y + 1};
        if (differs.empty()) return {};
        const std::string folder = testing::TempDir();
        savePicture(seen, folder + "seen.png");
        savePicture(whole, folder + "whole.png");
        std::ostringstream place;
        const Rect box = differs.bounds();
        place << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom << ", see " << folder
              << "seen.png";
        return place.str();
    }
    // The cast is to a reference, so it throws if the window is not drawn into a surface of
    // pixels.
    Bitmap picture() const { return dynamic_cast<PixelSurface&>(deviceOf(window()).surface()).bitmap(); }

    VX_HANDLE handle_ = 0;
};

// Returns the attributes with which an object of this kind is created, or an empty text for kinds that are not tested.
std::string objectOf(const AttributeTable& table) {
    // The objects reach from x=60 to 150 and from y=6 to 28. definitionWith() relies on this for
    // its neighbors: `slides` begins at x=170, and `under` begins right below, at y=28. The texts
    // have no closing bracket, because the caller adds more attributes.
    static const std::string place = R"(x="60" y="6" width="90" height="22" )", nothing;
    static const std::pair<const AttributeTable*, std::string> rows[] = {
        {&textTable, R"(text="some words" )" + place},
        {&groupBoxTable, R"(text="box" )" + place},
        {&rectangleTable, place},
        {&ellipseTable, place},
        {&roundRectangleTable, place},
        {&lineTable, R"(x1="60" y1="6" x2="150" y2="20" )"},
        {&bitmapTable, R"(filename="tests/paint/boxes.png" )" + place},
        {&buttonTable, R"(text="press" )" + place},
        {&columnTable, "id=2 " + place},
        {&computeTable, R"(expression="fruit + price" )" + place},
        {&reportTable, R"(dataobject="shown_child" )" + place},
        {&graphTable, R"(category="fruit" values="price" )" + place},
    };
    // Tables are compared by address, so the argument must be the table object itself and not a
    // copy.
    const auto* const found = std::ranges::find(rows, &table, [](const auto& row) { return row.first; });
    return found == std::end(rows) ? nothing : found->second;
}

// Writes a nested report of two rows, each 10 high, to the folder in which ShownReport looks for
// nested reports. The stream is closed at the end of the statement, so the file is complete when
// the function returns. Calling it again writes the same text.
void writeChild() {
    std::ofstream(std::filesystem::path(testing::TempDir()) / "shown_child.orvex")
        << "release 10; orvex(units=1) header(height=0) summary(height=0) footer(height=0) detail(height=10) "
           R"(table(column=(type=char(9) name=word dbname="word")) data("in", "here") )"
           R"(column(band=detail id=1 x="0" y="0" width="50" height="10"))";
}

// Keeps only this number of nested reports. The others are dropped, and retrieved again when they are needed, as in a
// window that has shown thousands of them.
class FewReportsKept {
public:
    // The limits are static, so they apply to all reports, not just to those of one test. An
    // object of this class should therefore be created before the report and live longer than it.
    // The old limits come back in the destructor.
    explicit FewReportsKept(int count) {
        ReadRows::most = 0;
        ReadRows::minSets = count;
    }
    ~FewReportsKept() {
        ReadRows::most = before_;
        ReadRows::minSets = setsBefore_;
    }
    FewReportsKept(const FewReportsKept&) = delete;
    FewReportsKept& operator=(const FewReportsKept&) = delete;

private:
    // These initializers run before the body of the constructor, so they still see the old limits.
    const std::int64_t before_ = ReadRows::most;
    const std::ptrdiff_t setsBefore_ = ReadRows::minSets;
};

struct Surroundings {
    // `report` goes into the brackets of orvex() and `detail` into those of detail(). A `detail`
    // that is not empty has a second effect: the tested objects then get height.autosize=yes too,
    // if their kind has this attribute.
    const char *name, *report, *band, *detail, *data;
};
// The values follow each other row by row, a price and then a fruit. Row 2 has a text that needs
// several lines and row 4 has an empty one, so rows that size themselves get different heights.
constexpr const char* fiveRows = R"(data(1, "plum", 2, "a fruit of several words", 3, "apple", 4, "", 5, "pear") )";
constexpr Surroundings surroundings[] = {
    {"inTheRows", "", "detail", "", fiveRows},
    {"inRowsThatSizeThemselves", "", "detail", "height.autosize=yes", fiveRows},
    {"inTheHeader", "", "header", "", fiveRows},
    {"withoutRows", "", "header", "", ""},
    {"inAGrid", "processing=1 ", "detail", "", fiveRows},
    {"inThePreview", "print.preview=yes ", "detail", "height.autosize=yes", fiveRows},
};

// Returns a report with this object. Two other objects slide to it, so that they move when its size changes.
std::string definitionWith(const Surroundings& around, const std::string& object) {
    // Even rows have another color than odd ones, and the header has a third, so a part of a row
    // that is left at a wrong place can be seen. `slides` follows the right edge of the object and
    // `under` follows its lower edge. If the object gets narrower or lower, the areas of these
    // neighbors must be painted again as well.
    const std::string band = std::string("(band=") + around.band + " ";
    return "release 10; orvex(units=1 color=16777215 " + std::string(around.report) + ")" +
           R"orvex(header(height=40 color="15790320") summary(height=20) footer(height=20)
table(column=(type=long name=price dbname="price") column=(type=char(40) name=fruit dbname="fruit"))
detail(height=36 color="16777215~tif(mod(getrow(), 2) = 0, 16381940, 16777215)" )orvex" +
           around.detail + ") " + around.data + "column" + band +
           R"orvex(id=1 name=first x="4" y="6" width="40" height="18" tabsequence=10))orvex" + object + " text" + band +
           R"orvex(name=slides text="slides" slideleft=yes x="170" y="6" width="60" height="18"))orvex" + " text" +
           band + R"orvex(name=under text="under" slideup=directlyabove x="60" y="28" width="60" height="8"))orvex";
}

// Sets an attribute to each of its sample values, and checks the window each time. The owner is the text before the
// name of the attribute, such as "orvex.". It can begin with a word that is only for the messages of the test, as in
// "text: it.".
void changeEach(const std::string& definition, const std::string& owner, const AttributeEntry& entry) {
    if (has(entry.refuse, By::modify)) return;
    // All samples are set in the same report, one after the other. Each change therefore starts
    // from the sample before it, not from the original definition, and the window must also get
    // rid of what the previous sample had drawn.
    const ShownReport report(definition);
    std::vector<std::string> samples = samplesOf(entry);
    // The object disappears, then comes back in all rows except the one with price 2, and is at
    // last visible everywhere. In the second sample, the value before ~t is the fixed one and the
    // text after it is the expression.
    if (entry.name == "visible") samples = {"0", "\"1~tif(price = 2, 0, 1)\"", "1"};
    if (entry.name == "font.height") samples.emplace_back("-22");
    for (const std::string& sample : samples) {
        const std::string change = entry.name + "=" + sample;
        // For "text: it." the space is at 5, so the statement begins with "it.". For "orvex."
        // there is no space: find() returns npos, adding 1 gives 0, and the whole owner is used.
        // Samples that are refused in these surroundings are skipped.
        if (!report.modify(owner.substr(owner.find(" ") + 1) + change)) continue;
        EXPECT_EQ(report.difference(), "") << owner << change;
    }
}

class EveryAttribute : public testing::TestWithParam<Surroundings> {};

TEST_P(EveryAttribute, ofAnObjectIsShownInTheWindowAsSoonAsItChanges) {
    writeChild();
    for (const Statement& statement : statements()) {
        const std::string begin = objectOf(statement.table);
        if (begin.empty()) continue;
        const std::string kind(statement.table.statement);
        for (const AttributeEntry& entry : schemaOf(statement.table).entries()) {
            // Objects only grow where the rows do. The attribute is looked up in the schema first,
            // because not every kind of object has to have it.
            const bool sizesItself =
                *GetParam().detail && schemaOf(statement.table).find(std::string_view("height.autosize"));
            const std::string object = kind + "(band=" + GetParam().band + " name=it " + begin +
                                       (sizesItself ? "height.autosize=yes " : "") +
                                       companionsOf(statement.table, entry.name) + ")";
            changeEach(definitionWith(GetParam(), object), kind + ": it.", entry);
        }
    }
}

TEST_P(EveryAttribute, ofReportAndBandsIsShownInTheWindowAsSoonAsItChanges) {
    static const std::pair<const AttributeTable*, std::string> owners[] = {{&orvexTable, "orvex."},
                                                                           {&detailTable, "orvex.detail."},
                                                                           {&bandTable, "orvex.header."},
                                                                           {&bandTable, "orvex.footer."},
                                                                           {&bandTable, "orvex.summary."}};
    // The text lies in the summary, below the rows. If the height of a band changes, it has to
    // move, and its old picture must disappear.
    const std::string object = R"(text(band=summary text="end" x="4" y="2" width="90" height="16"))";
    for (const auto& [table, owner] : owners)
        for (const AttributeEntry& entry : schemaOf(*table).entries())
            changeEach(definitionWith(GetParam(), object), owner, entry);
}

// The names become parts of the names of the tests, so they must be unique and may contain only
// letters and digits.
INSTANTIATE_TEST_SUITE_P(Changes, EveryAttribute, testing::ValuesIn(surroundings),
                         [](const auto& info) { return info.param.name; });

// The position or size of an object depends on a value, and this value changes. Nothing may be left at the old
// position.
TEST(Values, eraseTheOldPictureOfObjectsThatTheyMoveOrResize) {
    static const std::string box = "width=\"40\" height=\"18\"", pen = R"(pen.style="0" pen.color="255" )";
    // Each object is missing its band and its closing bracket, which are added below. The
    // expressions switch at n > 5. The second object, for example, lies at x=60 while n is 9, and
    // at x=160 while n is 1.
    static const std::string changing[] = {
        R"_(rectangle(pen.width="1~tif(n > 5, 9, 1)" x="60" y="6" )_" + pen + box,
        R"_(rectangle(pen.width="1" x="60~tif(n > 5, 60, 160)" y="6" )_" + pen + box,
        R"_(ellipse(pen.width="1" x="60" y="6~tif(n > 5, 16, 2)" )_" + pen + box,
        R"_(line(pen.width="1" x1="60" y1="6" x2="90~tif(n > 5, 190, 70)" y2="20" )_" + pen,
        "column(id=1 x=\"60\" y=\"6\" border=\"2\" width=\"40~tif(n > 5, 90, 20)\" height=\"18\"",
        "compute(expression=\"n\" x=\"60\" y=\"2\" border=\"2\" width=\"40\" height=\"18~tif(n > 5, 30, 10)\"",
        R"_(text(text="word" x="60" y="0" border="0~tif(n > 5, 3, 0)" )_" + box,
    };
    for (const std::string& object : changing)
        for (const char* const band : {"detail", "header", "footer"}) {
            const ShownReport report(
                "release 10; orvex(units=1 color=16777215) header(height=40) detail(height=40) summary(height=0) "
                R"(footer(height=40) table(column=(type=long name=n dbname="n")) data(1, 1) )" +
                object + " band=" + band + ")");
            // The rows start with 1, so the values lead to the other state, back, and there again.
            // Every object is thus checked while it moves or grows in one direction and in the
            // other. Both rows are changed before the window is compared.
            for (const double value : {9., 1., 9.}) {
                for (const int row : {1, 2}) vxSetItemDouble(report.handle(), row, 1, &value);
                EXPECT_EQ(report.difference(), "") << band << " " << object << " " << value;
            }
        }
}

// A column that grows with its text can be higher than its band, if the band does not grow. When its text becomes
// shorter, nothing may be left of the longer one.
TEST(Values, eraseTheLongerTextsThatTheyReplace) {
    for (const char* const preview : {"no", "yes"})
        for (const int height : {37, 40, 44, 50}) {
            // The column begins at y=2 and is at least 40 high, so it ends at 42 or lower. It is
            // higher than bands of 37 and 40 even with a short text, and fits into those of 44 and
            // 50 until the long text makes it grow. The band has no height.autosize, so the column
            // then reaches into the next row.
            const ShownReport report(
                "release 10; orvex(units=1 color=16777215 print.preview=" + std::string(preview) +
                ") header(height=0) summary(height=0) footer(height=0) detail(height=" + std::to_string(height) +
                R"() table(column=(type=char(200) name=t dbname="t")) data("a", "b", "c") )"
                R"(column(band=detail id=1 x="4" y="2" width="90" height="40" height.autosize=yes))");
            for (const char* const zoom : {"60", "100", "130"}) {
                // The preview has a zoom of its own, so the attribute depends on the mode. The
                // factors make heights fall between whole pixels, where an erased area can easily
                // be one pixel too small.
                report.modify(std::string(*preview == 'y' ? "orvex.print.preview.zoom=" : "orvex.zoom=") + zoom);
                for (const char16_t* const text :
                     {u"a text of words that need many lines, as many as nobody has seen", u"few"}) {
                    // Row 2 keeps its text. It lies between the changed rows, so it must be
                    // painted again where the long text of row 1 had covered it.
                    for (const int row : {1, 3}) vxSetItemString(report.handle(), row, 1, text);
                    ASSERT_EQ(report.difference(), "") << preview << height << ' ' << zoom;
                }
            }
        }
}

TEST(Values, eraseTheOldTextEvenIfTheTextIsHigherThanItsBand) {
    for (const char* const preview : {"no", "yes"})
        for (const int height : {8, 12, 16}) {
            // The text reaches from y=2 to 18, which is 10, 6 or 2 more than the height of the
            // header. Erasing only the header would leave the lower part.
            const ShownReport report(
                "release 10; orvex(units=1 color=16777215 print.preview=" + std::string(preview) +
                ") header(height=" + std::to_string(height) +
                R"() detail(height=20) table(column=(type=long name=n dbname="n")) data(1) text(band=header name=it text="a" x="4" y="2" width="90" height="16"))");
            // The first text has letters and brackets that reach below the line. The second one
            // has neither, so it does not paint over what remains of them.
            for (const char* const text : {"gypsy (jumping)", "ee"}) {
                report.modify("it.text=\"" + std::string(text) + "\"");
                EXPECT_EQ(report.difference(), "") << preview << height << text;
            }
        }
}

// The following test creates, changes and destroys objects and columns at random. It also changes the heights of bands.

// Replaces each placeholder in a statement, such as $b, with a random band, name, number or position.
std::string filled(std::string statement, std::minstd_rand& random, int& made) {
    static constexpr const char* bands[] = {"header",   "detail",    "summary",    "footer",
                                            "header.1", "trailer.1", "background", "foreground"};
    static constexpr const char* objects[] = {"price", "fruit", "price_t", "fruit_t", "sub", "total"};
    const auto below = [&](std::size_t limit) { return random() / 7 % limit; };
    // The search starts at the beginning each time, because $p is replaced by a text with four
    // more placeholders, which must be replaced too.
    for (std::size_t at; (at = statement.find('$')) != statement.npos;) {
        const char letter = statement[at + 1];
        // New objects come first in the range, then the six old ones. With made == 2, the numbers
        // 0 and 1 give new1 and new2, and 2 to 7 give price to total. The number is drawn for
        // every placeholder, even if it is not used, so moving this line changes the steps that
        // belong to a seed.
        const int known = static_cast<int>(below(static_cast<std::size_t>(made) + std::size(objects)));
        statement.replace(at, 2,
                          letter == 'b'   ? bands[below(std::size(bands))]
                          : letter == 'c' ? "new" + std::to_string(++made)
                          : letter == 'n' ? std::to_string(below(60))
                          : letter == 'p' ? "x=\"$n\" y=\"$n\" width=\"$n\" height=\"$n\""
                          : known >= made ? objects[known - made]
                                          : "new" + std::to_string(known + 1));
    }
    return statement;
}

TEST(Statements, haveTheSameEffectAfterTheDefinitionIsWrittenAndReadAgain) {
    static constexpr const char* kinds[] = {
        "", "units=0", "processing=2 label.width=160 label.height=40 label.rows=3 label.columns=2"};
    // $o may name an object that lacks the attribute or was destroyed before. Such statements fail
    // and are left out of the message. Several statements replace a column or total under its old
    // name, so that expressions which refer to it have to find the new one.
    static constexpr const char* statements[] = {
        R"(create text(band=$b name=$c text="new" $p))",
        "create column(band=$b name=$c id=1 $p tabsequence=30)",
        "create column(band=$b name=$c id=2 $p)",
        R"(create compute(band=$b name=$c expression="price * 2" $p))",
        R"_(create compute(band=$b name=$c expression="avg(price for group 1)" $p))_",
        R"(create line(band=$b name=$c x1="3" y1="$n" x2="$n" y2="$n"))",
        R"(create rectangle(band=$b name=$c $p brush.hatch="7" brush.color="255"))",
        "destroy $o",
        "destroy column fruit",
        "$o.visible=0",
        "$o.visible=\"1~tif(price > 1, 1, 0)\"",
        "$o.x=$n $o.width=$n",
        "$o.y=$n $o.height=$n",
        "$o.slideup=allabove",
        "$o.slideleft=yes",
        "$o.height.autosize=yes",
        "$o.font.height=-$n",
        "orvex.header.height=$n",
        "orvex.detail.height=$n",
        "orvex.summary.height=$n orvex.trailer.1.height=$n",
        "orvex.sparse=\"price\"",
        "orvex.label.width=$n",
        R"(create tablecolumn(type=long name=$c dbname="n"))",
        R"(create tablecolumn(type=char(9) name=fruit dbname="f"))",
        R"(create compute(band=$b name=$c expression="total + fruit" $p))",
        R"(destroy total create compute(band=$b name=total expression="price" $p))",
        "total.expression=\"'no. ' + price\"",
        "$o.text=\"~tstring(total)\"",
        R"(table(column=(type=long name=price dbname="price") column=(type=char(9) name=other dbname="o")))",
    };
    const unsigned first = givenNumber("ORVEX_SEED", 1);
    // Three kinds of reports and two kinds of rows are combined by seed % 3 and seed % 2, so six
    // seeds in a row cover all combinations. To repeat a failure, set ORVEX_SEED to the seed in
    // the message: it then is the first one.
    for (unsigned seed = first; seed < first + 300; ++seed) {
        // Neighboring seeds would give similar first numbers with this generator. The factor
        // spreads them, and the first five numbers are dropped.
        std::minstd_rand random(seed * 7919);
        random.discard(5);
        const ShownReport report("release 10; orvex(units=1 color=16777215 " + std::string(kinds[seed % 3]) +
                                 ") detail(height=24 height.autosize=" + (seed % 2 ? "yes) " : "no) ") +
                                 R"orvex(header(height=30) summary(height=30) footer(height=20)
table(column=(type=long name=price dbname="price") column=(type=char(40) name=fruit dbname="fruit"))
data(1, "plum", 1, "a fruit of several words", 2, "apple", 2, "", 3, "pear")
group(level=1 header.height=20 trailer.height=20 by=("price"))
column(band=detail id=1 name=price x="4" y="2" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=fruit x="50" y="2" width="90" height="18" tabsequence=20)
text(band=header name=price_t text="Price" x="4" y="2" width="40" height="18")
text(band=header name=fruit_t text="Fruit" x="50" y="2" width="90" height="18")
compute(band=trailer.1 name=sub expression="sum(price for group 1)" x="4" y="2" width="40" height="18")
compute(band=summary name=total expression="sum(price for all)" x="4" y="2" width="40" height="18"))orvex");
        std::string done;
        int made = 0;
        for (int step = 0; step < 5; ++step) {
            const std::string text = filled(statements[random() / 7 % std::size(statements)], random, made);
            // Only statements that succeeded are recorded, so the message lists just what led to
            // the state of the report.
            done += report.modify(text) ? text + "\n" : "";
        }
        // The window is compared only after all five statements. What counts here is whether the
        // written definition describes the changed report completely, not whether each change was
        // painted.
        ASSERT_EQ(report.differenceToWritten(), "") << seed << ":\n" << done;
    }
}

// The following test scrolls, splits and resizes windows at random, while items change.

struct Moved {
    const char *name, *definition;
};
// The test picks rows by place % 20, so there must be 20 of them. They are sorted by n, as the
// groups need. The cells reach to x=500, while the window is only 300 wide, so there is something
// to scroll sideways. The header shows a word and the page, so it can change when the rows are
// scrolled.
constexpr const char* rowsAndCells = R"orvex(
table(column=(type=long name=n dbname="n") column=(type=char(80) name=word dbname="word"))
data(1, "plum", 1, "a fruit of so many words that they need lines", 1, "apple", 2, "", 2, "pear", 3, "cherry",
 3, "one that is described in more words than any other of them, and then some", 3, "fig", 3, "kiwi", 4, "lime",
 4, "date", 5, "quince", 5, "sloe", 5, "melon", 5, "a berry that nobody knows", 5, "grape", 6, "lemon", 7, "peach",
 7, "olive", 7, "mango")
column(band=detail id=1 x="4" y="1" width="40" height="16" border="2" tabsequence=10)
column(band=detail name=word id=2 x="60" y="1" width="90" height="16" height.autosize=yes tabsequence=20)
rectangle(band=detail x="300" y="1" width="40" height="16" brush.hatch="1" brush.color="255")
compute(band=detail expression="getrow()" x="460" y="1" width="40" height="16")
compute(band=header expression="word + ' ' + page()" x="4" y="1" width="190" height="16")
)orvex";
constexpr Moved moved[] = {
    {"equalRows", "detail(height=20 "},
    {"rowsThatSizeThemselves", "detail(height=20 height.autosize=yes "},
    {"groups", R"orvex(group(level=1 header.height=14 trailer.height=6 by=("n"))
compute(band=header.1 expression="n" x="4" y="0" width="40" height="14") detail(height=20 )orvex"},
    {"nestedReports",
     R"orvex(report(band=detail dataobject="shown_child" x="160" y="0" width="90" height="40" border="5")
detail(height=40 )orvex"},
    {"groupsHigherThanTheWindow", R"orvex(group(level=1 header.height=14 trailer.height=6 by=("n"))
column(band=detail id=2 x="160" y="1" width="24" height="16" height.autosize=yes)
detail(height=20 height.autosize=yes )orvex"},
    {"inAGrid", R"orvex(orvex(units=1 processing=1) summary(height=18)
text(band=header name=word_t text="Word" x="60" y="1" width="90" height="16")
compute(band=summary name=words expression="count(word for all)" x="60" y="1" width="90" height="16")
detail(height=20 )orvex"},
    {"labels",
     "orvex(units=1 processing=2 label.width=160 label.height=30 label.rows=3 label.columns=2) detail(height=30 "},
};

class MovedView : public testing::TestWithParam<Moved> {};

TEST_P(MovedView, looksAsIfPaintedAnewAfterEachStep) {
    writeChild();
    std::minstd_rand random(givenNumber("ORVEX_SEED", 7));
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    const std::string definition =
        R"orvex(release 10; orvex(units=1 color=16777215) header(height=20 color="15790320") summary(height=0) footer(height=12))orvex" +
        std::string(rowsAndCells) + GetParam().definition +
        R"orvex(color="16777215~tif(mod(getrow(), 2) = 0, 12381940, 16777215)"))orvex";
    // One generator serves all rounds, so a later round can only be repeated together with those
    // before it. Every second round uses the other window style. Rounds 0 and 1 only scroll, and
    // the later ones also split, resize and change items.
    for (int round = 0; round < 6; ++round) {
        const ShownReport report(definition, {300, 150}, round % 2);
        const WindowHandle window = report.window();
        std::string steps;
        if (round >= 4) {
            // Rows 3 to 5 get the height 0, so the last two rounds scroll over rows that take no
            // space.
            vxSetDetailHeight(report.handle(), 3, 5, 0);
            steps += " hidden";
        }
        for (int step = 0; step < 40; ++step) {
            // The three numbers are drawn in this order and for every step, even if the step does
            // not use them. This keeps the steps of a seed the same, and the message can list all
            // of them in one form.
            const int what = below(round < 2 ? 6 : 13), code = below(4), place = below(500);
            steps += " " + std::to_string(what) + ":" + std::to_string(code) + ":" + std::to_string(place);
            // Three of the numbers lead here, so scrolling up and down happens most often.
            if (what < 3) sendMessage(window, messageVerticalScroll, static_cast<std::uintptr_t>(code));
            if (what == 3) orvexMouse(window, 5, 30, "wheel", code - 2);
            if (what == 4) sendMessage(window, messageHorizontalScroll, static_cast<std::uintptr_t>(code));
            if (what == 5) report.modify("orvex.verticalscrollposition=" + std::to_string(place));
            if (what == 6) report.modify("orvex.horizontalscrollsplit=" + std::to_string(place));
            if (what == 7) report.modify("orvex.horizontalscrollposition2=" + std::to_string(place));
            // The window becomes 200 to 449 wide and 80 to 204 high, so it can be both narrower
            // and wider than at the start, and always shows only some of the rows.
            if (what == 8) moveWindow(window, {0, 0, 200 + place / 2, 80 + place / 4});
            if (what == 9) vxSetItemString(report.handle(), 1 + place % 20, 2, u"changed");
            if (what == 10) report.modify("orvex.horizontalscrollsplit=0");
            if (what == 11) vxSetDetailHeight(report.handle(), 1 + place % 20, 2 + place % 20, code < 3 ? 0 : 20);
            // The program replaces the column in two calls, with other steps between them.
            if (what == 12 && !report.modify("destroy word"))
                report.modify(R"(create column(band=detail name=word id=2 x="60" y="1" width="90" height="16"))");
            ASSERT_EQ(report.difference(), "") << "moved: " << steps;
        }
    }
}

// The user works in a window in which rows depend on other ones: on totals of all rows, of groups and of the page, and
// on the previous row, because repeated values are hidden.

constexpr const char* rowsWithTotals = R"orvex(
table(column=(type=long name=kind dbname="kind") column=(type=long name=n dbname="n")
 column=(type=char(80) name=word dbname="word"))
data(1, 7, "plum", 1, 3, "plum", 1, 12, "plum", 2, 5, "pear", 2, 5, "pear", 2, 40, "apple", 2, 8, "apple", 3, 1, "apple",
 4, 9, "fig", 4, 2, "fig", 4, 2, "kiwi", 4, 6, "lime", 5, 30, "lime", 5, 4, "lime", 6, 11, "date", 6, 18, "sloe")
column(band=detail id=2 name=n x="4" y="1" width="40" height="16" border="2" tabsequence=10
 color="0~tif(n = max(n for all), 255, 0)" font.weight="400~tif(n = max(n for page), 700, 400)")
column(band=detail id=3 name=word x="50" y="1" width="60" height="16" tabsequence=20)
column(band=detail id=1 name=kind x="420" y="1" width="40" height="16" tabsequence=30)
compute(band=header name=total expression="sum(n for all)" x="4" y="1" width="60" height="16")
compute(band=detail name=share expression="string(n / total, '0%')" x="116" y="1" width="40" height="16")
compute(band=detail expression="sum(n for page)" x="160" y="1" width="40" height="16")
text(band=detail text="?~tstring(cumulativesum(n for all))" x="204~t204 + mod(total, 9)" y="1" width="40" height="16")
text(band=detail text="jewel" visible="1~tif(n = min(n for page), 1, 0)" x="260" y="1" width="40" height="16")
rectangle(band=detail x="310" y="1" width="30" height="15" brush.hatch="0"
 brush.color="255~tif(n > avg(n for all), 65280, 255)" pen.width="1~tif(word[-1] = word, 3, 1)")
compute(band=footer expression="'Page: ' + string(sum(n for page)) + ' ' + word" x="4" y="0" width="190" height="12")
)orvex";

constexpr Moved withTotals[] = {
    {"equalRows", "detail(height=20 "},
    {"sparse", R"(sparse(names="word") detail(height=20 )"},
    {"rowsThatSizeThemselves", "detail(height=20 height.autosize=yes "},
    {"groups", R"orvex(group(level=1 header.height=14 trailer.height=16 by=("kind"))
compute(band=header.1 expression="kind" x="4" y="0" width="40" height="14")
compute(band=trailer.1 expression="string(sum(n for group 1)) + ' of ' + string(total)" x="4" y="0" width="90" height="14")
compute(band=summary expression="'All: ' + string(total)" x="4" y="0" width="190" height="16")
compute(band=detail expression="percent(n for group 1)" x="350" y="1" width="60" height="16") detail(height=20 )orvex"},
};

class WorkedIn : public testing::TestWithParam<Moved> {};

TEST_P(WorkedIn, windowLooksAsIfPaintedAnewAfterEachStep) {
    // Most statements come in pairs, of which the second undoes the first, so that an effect is
    // also checked when it goes away. Only the expression for the color of the header has no such
    // partner and stays once it is set.
    static constexpr const char* statements[] = {
        "total.expression=\"sum(n for all) * 2\"",
        "total.expression=\"sum(n for all)\"",
        "orvex.sparse=\"word\"",
        "orvex.sparse=\"\"",
        "share.x=400",
        "share.x=116",
        "orvex.detail.color=\"16777215~tif(n = min(n for all), 12381940, 16777215)\"",
        "orvex.detail.color=16777215",
        "orvex.header.color=\"16777215~tif(n > 8, 12381940, 16777215)\"",
        "orvex.header.height=30",
        "orvex.header.height=20",
    };
    static constexpr const char* keys[] = {"Down", "Up", "Tab", "PageDown", "PageUp", "Ctrl+End", "Ctrl+Home"};
    const std::string definition =
        R"orvex(release 10; orvex(units=1 color=16777215) header(height=20) summary(height=18) footer(height=12))orvex" +
        std::string(rowsWithTotals) + GetParam().definition + R"(color="16777215"))";
    const unsigned first = givenNumber("ORVEX_SEED", 1);
    // The window style depends on seed % 2 and the focus indicator on seed % 4, so four seeds in a
    // row cover all combinations, and eight cover each of them twice.
    for (unsigned seed = first; seed < first + 8; ++seed) {
        std::minstd_rand random(seed * 7919);
        random.discard(5);
        const auto below = [&](int limit) { return static_cast<int>(random() / 7 % static_cast<unsigned>(limit)); };
        const ShownReport report(definition, {300, 150}, seed % 2);
        const WindowHandle window = report.window();
        if (seed % 4 < 2) vxSetRowFocusIndicator(report.handle(), 0, 1);
        setFocus(window);
        std::string steps;
        for (int step = 0; step < 30; ++step) {
            const int what = below(12), number = below(60), row = 1 + below(16);
            steps += " " + std::to_string(what) + ":" + std::to_string(number) + ":" + std::to_string(row);
            const double value = number;
            // The number is typed into the cell with the focus. The key then leaves the cell, Down
            // to another row or Tab to another cell, so the typed value is taken over and the
            // totals change.
            if (what < 2) {
                orvexType(fromUtf8(std::to_string(number)).c_str());
                orvexPressKey(what ? "Tab" : "Down");
            }
            if (what == 2) vxSetItemDouble(report.handle(), row, 2, &value);
            if (what == 3) vxSetItemString(report.handle(), row, 3, number % 2 ? u"pear" : u"apple");
            if (what == 4) orvexMouse(window, 5, 30, "wheel", number % 2 ? 1 : -1);
            if (what == 5) sendMessage(window, messageHorizontalScroll, static_cast<std::uintptr_t>(number % 4));
            if (what == 6) moveWindow(window, {0, 0, 200 + 5 * number, 80 + 10 * row});
            if (what == 7) {
                // The wheel zooms while Ctrl is held. The key must be released again, or the keys
                // and wheel steps that follow would mean something else.
                orvexHoldKey("Ctrl", 1);
                orvexMouse(window, 5, 30, "wheel", number % 2 ? 1 : -1);
                orvexHoldKey("Ctrl", 0);
            }
            if (what == 8) orvexPressKey(keys[number % std::size(keys)]);
            if (what == 9) report.modify(statements[number % std::size(statements)]);
            if (what == 10) report.modify("orvex.horizontalscrollsplit=" + std::to_string(5 * number));
            // The number of rows changes here, while `row` is still drawn from 1 to 16. In later
            // steps it can therefore lie behind the last row.
            if (what == 11) number % 2 ? vxOpDeleteRow(report.handle(), row) : vxOpInsertRow(report.handle(), row, 0);
            ASSERT_EQ(report.difference(), "") << "seed " << seed << ":" << steps;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Views, WorkedIn, testing::ValuesIn(withTotals),
                         [](const auto& info) { return info.param.name; });

// In square windows of 100 to 400 pixels, Ctrl+End shows the whole last row, and the program can scroll to the right
// edge.
TEST(Views, canBeScrolledToTheEnd) {
    // The column is exactly as wide as `width`, and the window is never wider than 400, so there
    // is always something to scroll sideways. Each value appears in three rows, so the 40 rows
    // form 14 groups, the last with a single row.
    constexpr int width = 500, rows = 40;
    std::string data;
    for (int row = 0; row < rows; ++row) data += (row ? ", " : "data(") + std::to_string(row / 3);
    const std::string definition =
        "release 10; orvex(units=1) header(height=9) detail(height=20) footer(height=0) "
        R"(summary(height=0) table(column=(type=long name=n dbname="n")) )" +
        data +
        R"() column(band=detail id=1 x="0" y="0" width="500" height="18" )"
        "tabsequence=10) ";
    for (const char* const groups : {"", R"(group(level=1 header.height=12 trailer.height=0 by=("n")))"})
        for (const std::uint32_t style : {0u, 1u}) {
            const ShownReport report(definition + groups, {400, 400}, style);
            // The reference stays valid while the window is resized, so it shows the current
            // position and size in each round.
            const LayoutTarget& target = targetOf(report.instance());
            setFocus(report.window());
            // Every size is tried, because an error of one pixel at the end of the rows may show
            // up only at a few of them.
            for (int size = 400; size >= 100; --size) {
                moveWindow(report.window(), {0, 0, size, size});
                orvexPressKey("Ctrl+Home");
                orvexPressKey("Ctrl+End");
                // The position is far beyond the right edge, so it must be limited. The left edge
                // and the width of the visible area then add up to exactly 500.
                report.modify("orvex.horizontalscrollposition=9999");
                ShownReport::settle();
                // vxRowRect() counts rows from 0, so the last one is rows - 1. It must lie below
                // the header, which is 9 high, and its lower edge must not be cut off by the
                // window.
                const auto last = vxRowRect(report.instance(), rows - 1);
                ASSERT_TRUE(last && last->top >= 10 && last->bottom <= target.client.height) << groups << size << style;
                ASSERT_EQ(target.scroll.left + target.client.width, width) << groups << size << style;
            }
        }
}

// The height of a nested report can follow its rows. If the report only has a chart, its height must not become zero,
// because the chart would be invisible.
TEST(NestedCharts, areVisibleEvenInNestedReportsThatGrowWithTheirRows) {
    std::ofstream(std::filesystem::path(testing::TempDir()) / "shown_chart.orvex")
        << R"(release 10; orvex(units=1 processing=3) table(column=(type=long name=n dbname="n")) data(1, 2, 3) )"
           R"(graph(band=background x="0" y="0" height="300" width="9" graphtype="7" sizetodisplay=1 )"
           R"(category="n" values="n"))";
    const auto with = [](const std::string& nested) {
        return "release 10; orvex(units=1) detail(height=200 height.autosize=yes) "
               R"(table(column=(type=long name=n dbname="n")) data(1, 2) )" +
               nested;
    };
    const std::string chart =
        "report(band=detail dataobject=\"shown_chart\" x=\"0\" y=\"0\" width=\"200\" height=\"190\"";
    const ShownReport growing(with(chart + " height.autosize=yes)")), none(with(""));
    // Here a difference is what the test wants: the second report is the same but has no nested
    // report, so equal windows would mean that the chart is invisible. The two pictures are
    // therefore saved even if the test passes.
    EXPECT_NE(growing.differenceTo(none), "");
}

TEST(Views, keepTheirPageWhenTheUserZooms) {
    const ShownReport report(
        "release 10; orvex(units=1 print.preview=yes) detail(height=300) "
        R"(table(column=(type=long name=n dbname="n")) data(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12))");
    // This is a reference, so both checks below read the current page and not a copy from the
    // start.
    const ScrollPosition& scroll = targetOf(report.instance()).scroll;
    setFocus(report.window());
    orvexPressKey("PageDown");
    orvexPressKey("PageDown");
    EXPECT_EQ(scroll.page, 2);
    orvexHoldKey("Ctrl", 1);
    orvexMouse(report.window(), 5, 30, "wheel", 1);
    orvexHoldKey("Ctrl", 0);
    EXPECT_EQ(scroll.page, 2);
    EXPECT_EQ(report.instance().previewZoom, 110);
}

// Rows below the window are only laid out when the user pauses. After the pause, everything that depends on all rows
// must be right, such as the number of pages.

class WaitingRows : public testing::TestWithParam<Moved> {
protected:
    static std::string definition() {  // the first rows have fewer lines than the others, so estimates are wrong
        writeChild();
        std::string text = R"orvex(release 10; summary(height=20) footer(height=14)
table(column=(type=long name=n dbname="n") column=(type=char(80) name=word dbname="word"))
column(band=detail id=2 x="60" y="1" width="90" height="16" height.autosize=yes)
compute(band=detail expression="getrow()" x="4" y="1" width="40" height="16")
compute(band=header expression="'Page ' + page() + ' of ' + pagecount()" x="4" y="1" width="190" height="16")
text(band=summary text="the end" x="4" y="1" width="90" height="16")
detail(height=18 height.autosize=yes) data()orvex";
        // Up to row 1199, every ninth row has the long text, which makes 134 rows. After that it
        // is every second one, 1400 of 2800. An estimate that goes by the first rows is therefore
        // too low. Each value of n appears in 50 rows, so the variant with groups has 80 of them.
        for (int row = 0; row < 4000; ++row)
            text += (row ? ", " : "") + std::to_string(row / 50) +
                    (row % (row < 1200 ? 9 : 2) ? ", \"word\"" : ", \"words that need some lines\"");
        return text + ") " + GetParam().definition;
    }
    // Unlike settle(), this does not do the work that waits for a pause, so rows below the window
    // can still be without a layout afterwards. The tests depend on that. The code and the place
    // share one number, and the cast to 32 unsigned bits keeps a sign from spreading into the
    // upper half of the message parameter.
    void scroll(int code, int place = 0) const {
        sendMessage(report.window(), messageVerticalScroll,
                    static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(code, place))));
        orvexWait(0);
    }
    static constexpr int pageDown = 3, thumb = 4, track = 5, top = 6, bottom = 7;

    // `few` must stay before `report`, so that the limit applies while the window is created, and
    // until the report has been freed.
    const FewReportsKept few{40};
    const ShownReport report{definition(), {300, 150}, styleScrollsAtOnce};
};

TEST_P(WaitingRows, lookLikeRowsThatDidNotWaitForTheirLayout) {
    std::minstd_rand random(givenNumber("ORVEX_SEED", 11));
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    std::string steps;
    scroll(thumb, 6754);  // here, painting has to lay out all remaining rows
    ASSERT_EQ(report.difference(), "");
    for (int step = 0; step < 30; ++step) {
        // `track` is listed twice, so that dragging the thumb happens more often than the other
        // ways to scroll. Places go from 0 to 10000, which is the end of the report.
        const int code = std::array{pageDown, thumb, track, track, top, bottom}[std::size_t(below(6))],
                  place = below(10001);
        steps += " " + std::to_string(code) + ":" + std::to_string(place);
        // In about a third of the steps the layout starts anew before scrolling. Otherwise all
        // rows would have their final heights after the first comparison, and no estimates would
        // be left to test.
        if (below(3) == 0) vxLayoutRows(report.instance());
        scroll(code, place);
        // difference() also finishes the waiting layout. Half of the steps go without it, so that
        // several scrolls can follow each other while rows are still waiting.
        if (below(2) == 0) continue;
        ASSERT_EQ(report.difference(), "") << steps;
    }
}

// The rows below the window are laid out later. If this happens while the user holds the thumb of the scroll bar, the
// visible rows must stay where they are.
TEST_P(WaitingRows, doNotScrollTheWindowWhileTheUserHoldsTheThumb) {
    const auto shown = [&] {
        const ScrollPosition& scroll = targetOf(report.instance()).scroll;
        return std::array{scroll.y, scroll.page, scroll.pageTop};
    };
    scroll(track, 2000);
    const auto before = shown();
    // In a window, y has moved, and in the preview, the page has. The sum covers both cases.
    EXPECT_GT(before[0] + before[1], 0);
    // If all rows were laid out already, the rest of the test would prove nothing. settle() then
    // stands for the pause of the user.
    EXPECT_FALSE(geometryOf(report.instance()).isComplete());
    ShownReport::settle();
    EXPECT_TRUE(geometryOf(report.instance()).isComplete());
    // The total height is now known and differs from the estimate, but the same place of the thumb
    // must still lead to the same rows, both while it is held and when it is released there.
    scroll(track, 2000);
    EXPECT_EQ(shown(), before);
    scroll(thumb, 2000);
    EXPECT_EQ(shown(), before);
    // After the thumb is released, the lowest place must be the real end of the report, the same
    // as the one that the command for the bottom reaches.
    scroll(thumb, 10000);
    const auto end = shown();
    scroll(bottom);
    EXPECT_EQ(shown(), end);
}

INSTANTIATE_TEST_SUITE_P(
    Views, WaitingRows,
    testing::Values(
        Moved{"inAWindow", "orvex(units=1) header(height=20)"},
        Moved{"inGroups",
              R"(orvex(units=1) header(height=20) group(level=1 header.height=14 trailer.height=6 by=("n")))"},
        Moved{"inThePreview", "orvex(units=1 print.preview=yes) header(height=20)"},
        Moved{"withNestedReports", R"orvex(orvex(units=1 print.preview=yes) header(height=20)
report(band=detail dataobject="shown_child" x="160" y="2" width="90" height="10" height.autosize=yes))orvex"}),
    [](const auto& info) { return info.param.name; });

// If the user jumps to a far row, the rows in between are not laid out first. One window lays out everything before
// each step, the other one only what it shows. Both must always show the same rows at the same positions.

struct Far {
    const char *name, *definition;
    int rows = 12'000;
    // A statement that is carried out after the window was created. The default is empty and
    // changes nothing.
    const char* change = "";
};

class FarRows : public testing::TestWithParam<Far> {
protected:
    const FewReportsKept few{40};

    static std::string definition() {
        writeChild();
        std::string text = R"orvex(release 10; header(height=20) footer(height=14) summary(height=20)
table(column=(type=long name=n dbname="n") column=(type=char(80) name=word dbname="word"))
compute(band=header expression="'Page ' + page() + ' of ' + pagecount()" x="4" y="1" width="190" height="16")
data()orvex";
        for (int row = 0; row < GetParam().rows; ++row)
            text += (row ? ", " : "") + std::to_string(row) +
                    (row % (row < 1200 ? 9 : 2) ? ", \"word\"" : ", \"words that need some lines\"");
        return text + ") " + GetParam().definition;
    }

    // Compares what the user sees: the first and last visible row, where the first one begins, and
    // the current row. It leaves out the scroll position, which can differ while the rows above
    // are only estimated. A top of -1 means that the first row has no rectangle.
    static std::array<int, 4> view(const ShownReport& report) {
        const RowsShown shown = vxComputeVisibleRows(report.instance());
        const auto top = vxRowRect(report.instance(), shown.first);
        return {shown.first, shown.last, top ? top->top : -1, vxOpGetRow(report.handle())};
    }

    // Does one of 16 things as the user or the program. The number decides the details.
    static void take(const ShownReport& report, int what, int number) {
        static constexpr const char* keys[] = {"Ctrl+End", "Ctrl+Home", "PageUp", "PageDown", "Up", "Down", "Tab"};
        const VX_HANDLE handle = report.handle();
        // The calls count rows from 1, but `first` counts from 0. If `first` is 100, the visible
        // rows begin with row 101, and `near` lies between 97 and 105, so up to four rows before
        // or after it. Changes just above the window are the hard ones, because the visible rows
        // must not jump.
        const int near = std::max(1, vxComputeVisibleRows(report.instance()).first - 3 + number % 9);
        setFocus(report.window());
        if (what < 7) orvexPressKey(keys[what]);
        if (what == 7) orvexMouse(report.window(), 5, 30, "wheel", number % 5 - 2);
        if (what == 8) vxOpScrollToRow(handle, 1 + number % GetParam().rows);
        if (what == 9) orvexType(number % 2 ? u"words that need so many lines that others have to go" : u"few");
        if (what == 10) vxSetItemString(handle, near, 2, number % 2 ? u"some words more" : u"few");
        if (what == 11) vxOpDeleteRow(handle, near);
        if (what == 12) vxOpInsertRow(handle, near, 0);
        if (what == 13) {
            const Rect area = windowRect(report.window());
            // The upper left corner stays where it is and the width stays below 400, so a window
            // at x=0 never reaches the other one at x=500.
            moveWindow(report.window(), rectAt({area.left, area.top}, {200 + number % 200, 90 + number % 170}));
        }
        if (what == 14) report.modify("orvex.horizontalscrollsplit=" + std::to_string(number % 200));
        if (what == 15) {
            orvexHoldKey("Ctrl", 1);
            orvexMouse(report.window(), 5, 30, "wheel", number % 2 ? 1 : -1);
            orvexHoldKey("Ctrl", 0);
        }
        // The window is painted at once, and then gives up the focus. The two windows take turns,
        // so no state of the keyboard may pass from one to the other.
        updateWindow(report.window());
        setFocus(0);
    }
};

TEST_P(FarRows, areAtTheirFinalPositionRightAfterAJump) {
    const unsigned first = givenNumber("ORVEX_SEED", 1);
    int waited = 0;
    for (unsigned seed = first; seed < first + 8; ++seed) {
        std::minstd_rand random(seed * 7919);
        random.discard(5);
        const auto below = [&](int limit) { return static_cast<int>(random() / 7 % static_cast<unsigned>(limit)); };
        const ShownReport report(definition(), {300, 150}), settled(definition(), {300, 150});
        for (const ShownReport* each : {&report, &settled}) each->modify(GetParam().change);
        // The windows must not overlap, because the wheel scrolls the window that is under the mouse.
        moveWindow(settled.window(), {500, 0, 800, 150});
        std::string steps;
        for (int step = 0; step < 40; ++step) {
            const bool isJump = step % 5 == 0;
            // Every fifth step is a jump: 0 is Ctrl+End, and 8 scrolls to a random row. The other
            // steps can be any of the 16 things, starting from where the jump led.
            const int what = isJump ? below(2) * 8 : below(16), number = below(100'000);
            steps += " " + std::to_string(what) + ":" + std::to_string(number);
            if (isJump)
                for (const ShownReport* each : {&report, &settled}) {
                    // Both windows go back to the top and start their layout anew, so that the
                    // jump leads across rows that have no layout yet.
                    take(*each, 1, 0);
                    vxLayoutRows(each->instance());
                }
            for (int times = isJump ? 1 : 1 + below(3); times > 0; --times) {
                // The result is not used. The call makes `settled` lay out all its rows. It is
                // repeated after the step, because the step may have changed rows.
                geometryOf(settled.instance()).totalHeight();
                take(settled, what, number);
                geometryOf(settled.instance()).totalHeight();
                take(report, what, number);
                ASSERT_EQ(view(report), view(settled)) << "seed " << seed << ":" << steps;
            }
            // Counts the steps after which the first window still has rows without a layout. If
            // there were hardly any among the 320 steps, both windows would work in the same way,
            // and their agreement would mean nothing. The check at the end makes sure of more than
            // 20.
            waited += !geometryOf(report.instance()).isComplete();
            // Only about one step in six goes on, because difference() lets both windows finish
            // their layout, and this would end the state that is to be tested.
            if (below(6) > 0) continue;
            for (const ShownReport* each : {&report, &settled})
                ASSERT_EQ(each->difference(), "") << "seed " << seed << ":" << steps;
            // Now all heights are known in both windows, so the scroll positions must be equal
            // too. Before this point, one of them could rest on estimates.
            EXPECT_EQ(targetOf(report.instance()).scroll.y, targetOf(settled.instance()).scroll.y) << steps;
            ASSERT_EQ(view(report), view(settled)) << "seed " << seed << ":" << steps;
        }
    }
    EXPECT_GT(waited, 20);
}

INSTANTIATE_TEST_SUITE_P(
    Views, FarRows,
    testing::Values(Far{"texts", R"orvex(orvex(units=1) detail(height=18 height.autosize=yes)
column(band=detail id=1 x="4" y="1" width="40" height="16" tabsequence=10)
column(band=detail id=2 x="60" y="1" width="90" height="16" height.autosize=yes tabsequence=20)
text(band=summary text="the end" x="4" y="1" width="90" height="16"))orvex"},
                    Far{"inAGrid", R"orvex(orvex(units=1 processing=1) detail(height=18 height.autosize=yes)
column(band=detail id=1 x="4" y="1" width="40" height="16" tabsequence=10)
column(band=detail id=2 x="60" y="1" width="90" height="16" height.autosize=yes tabsequence=20))orvex"},
                    Far{"sideBySide", R"orvex(orvex(units=1 rows_per_detail=2) detail(height=18 height.autosize=yes)
column(band=detail id=2 x="4" y="1" width="90" height="16" height.autosize=yes tabsequence=10 row_in_detail=1)
column(band=detail id=2 x="104" y="1" width="90" height="16" height.autosize=yes tabsequence=20 row_in_detail=2))orvex"},
                    Far{"withNestedReports", R"orvex(orvex(units=1) detail(height=18 height.autosize=yes)
column(band=detail id=2 x="4" y="1" width="90" height="16" height.autosize=yes tabsequence=10)
report(band=detail dataobject="shown_child" x="160" y="2" width="90" height="10" height.autosize=yes))orvex",
                        300, "orvex.print.preview=no"}),
    [](const auto& info) { return info.param.name; });

// Nested reports are only retrieved for rows that are near the visible ones.

class ReportsInRows : public testing::Test {
protected:
    static constexpr int count = 12'000;
    static std::string definition(const std::string& preview) {
        writeChild();
        std::string text = R"orvex(release 10; orvex(units=1) header(height=20) summary(height=0) footer(height=0)
detail(height=18 height.autosize=yes) table(column=(type=long name=n dbname="n"))
column(band=detail id=1 x="4" y="1" width="40" height="16" tabsequence=10)
report(band=detail dataobject="shown_child" x="60" y="2" width="90" height="10" height.autosize=yes) data(0)orvex";
        for (int row = 1; row < count; ++row) text += ", " + std::to_string(row);
        return text + ") orvex(print.preview=" + preview + ")";
    }
    // Counts the nested reports that are kept at the moment, after the work that waits for a pause
    // is done. No container at all counts as none.
    static std::size_t readBy(const ShownReport& report) {
        ShownReport::settle();
        const auto& children = report.instance().rows.view->children;
        return children ? children->entries.size() : 0;
    }
};

TEST_F(ReportsInRows, areOnlyRetrievedNearTheVisibleRows) {
    const ShownReport report(definition("no"), {300, 150}, styleScrollsAtOnce);
    report.modify("orvex.print.preview=no");
    std::minstd_rand random(givenNumber("ORVEX_SEED", 3));
    // Each check raises the limit by 40, because reports from earlier places may still be kept.
    // There are 49 checks, so the limit ends at 90 + 49 * 40 = 2050, far below the 12,000 rows.
    // Retrieving everything between two places would exceed it at once.
    std::size_t most = 90;
    const auto wasSeenOnly = [&](const std::string& what) {
        constexpr std::size_t aroundView = 40;
        EXPECT_LE(readBy(report), most += aroundView) << what;
    };
    wasSeenOnly("at first");
    setFocus(report.window());
    for (int i = 0; i < 12; ++i) {
        const int place = static_cast<int>(random() / 7 % 10'000);
        const std::string places = std::to_string(place);
        sendMessage(report.window(), messageVerticalScroll,
                    static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(4, place))));
        wasSeenOnly("thumb " + places);
        orvexPressKey(i % 2 ? "PageDown" : "PageUp");
        wasSeenOnly("page from " + places);
        vxOpScrollToRow(report.handle(), 1 + place);
        wasSeenOnly("row " + places);
        orvexPressKey(i % 2 ? "Ctrl+End" : "Ctrl+Home");
        wasSeenOnly("end");
    }
}

// While a row is out of view, its nested report is dropped. When it is retrieved again, the database has more rows for
// it, so the row must become higher.
TEST_F(ReportsInRows, getANewHeightWhenTheirRowsHaveChanged) {
    const FewReportsKept few(40);
    const std::filesystem::path folder = testing::TempDir();
    const std::string database = (folder / "read_again.db").string();
    std::filesystem::remove(database);
    const auto run = [&](const std::string& sql) { outputOf("sqlite3 " + database + " \"" + sql + "\""); };
    // The parent rows begin with n=0 and pass n + 1 to their nested reports, so the first row asks
    // for the lines with 1. At first there is one such line.
    run("create table lines (n integer); insert into lines values (1), (2)");
    std::ofstream(folder / "shown_lines.orvex")
        << "release 10; orvex(units=1) header(height=0) summary(height=0) footer(height=0) detail(height=10) "
           R"(table(column=(type=long name=n dbname="n") retrieve="select n from lines where n = :n" )"
           R"(arguments=(("n", number))) column(band=detail id=1 x="0" y="0" width="50" height="10"))";
    std::string definition = ReportsInRows::definition("no");
    // The 12 characters are the name shown_child and the quote after it. The new text brings its
    // own quote and adds a name, which the statement below needs, and the argument.
    definition.replace(definition.find("shown_child\""), 12, "shown_lines\" name=lines nest_arguments=((\"n + 1\"))");
    const ShownReport report(definition, {300, 150});
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    vxSetTrans(report.handle(), transaction);
    report.modify("orvex.print.preview=no");
    // There was no transaction before, so the nested report could not be retrieved. Now it is opened again.
    report.modify("lines.dataobject=\"shown_lines\"");
    setFocus(report.window());
    // The first row must be in view or at least have a rectangle, because the result is used
    // without a check.
    const auto height = [&] {
        ShownReport::settle();
        return vxRowRect(report.instance(), 0)->height();
    };
    const int before = height();
    // Visits both ends and nine pages from each, so that far more than 40 nested reports are
    // retrieved and the one of the first row is dropped. The character at 5 tells the keys apart:
    // after Ctrl+End the way leads up, after Ctrl+Home down. The last visit is to the end, so the
    // first row is out of view when the database changes.
    for (const char* const end : {"Ctrl+End", "Ctrl+Home", "Ctrl+End"}) {
        orvexPressKey(end);
        for (int page = 0; page < 9; ++page) orvexPressKey(*(end + 5) == 'E' ? "PageUp" : "PageDown");
    }
    run("insert into lines values (1), (1), (1), (1)");
    orvexPressKey("Ctrl+Home");
    // One line fits into the 18 of the band. Five lines need 2 + 5 * 10 = 52, so the row grows by
    // more than 20. A row that kept its old height or its old lines would fail.
    EXPECT_GT(height(), before + 20);
    EXPECT_EQ(report.difference(), "");
    vxTransDisconnect(transaction);
}

// The user and the program scroll, sort, filter, insert, delete, save and print. Then the nested report of a row must
// still have its own lines, with all changes that were made there, and no other row may show them.
TEST_F(ReportsInRows, keepTheirLinesWhateverHappensToTheirRow) {
    const FewReportsKept few(25);
    constexpr int rows = 400;
    const std::filesystem::path folder = testing::TempDir();
    const std::string database = (folder / "own_rows.db").string();
    std::ofstream(folder / "own_lines.orvex")
        << "release 10; orvex(units=1) header(height=0) summary(height=0) footer(height=0) detail(height=10) "
           R"(table(column=(type=long key=yes update=yes name=line dbname="lines.line") )"
           R"(column=(type=long update=yes name=n dbname="lines.n") )"
           R"(column=(type=char(20) update=yes name=word dbname="lines.word") arguments=(("n", number)) )"
           R"(retrieve="select line, n, word from lines where n = :n order by line" update="lines" updatewhere=1) )"
           R"(column(band=detail id=3 x="0" y="0" width="90" height="10"))";
    const std::string definition =
        R"orvex(release 10; orvex(units=1) header(height=20) summary(height=0) footer(height=0)
detail(height=18 height.autosize=yes)
table(column=(type=long key=yes update=yes name=n dbname="o.n") column=(type=long update=yes name=g dbname="o.g")
 retrieve="select n, g from o order by n" update="o" updatewhere=1)
column(band=detail id=1 x="4" y="1" width="40" height="16" tabsequence=10)
report(band=detail name=lines dataobject="own_lines" nest_arguments=(("n")) x="60" y="2" width="90" height="10" height.autosize=yes)
)orvex";
    const unsigned firstSeed = givenNumber("ORVEX_SEED", 1), seeds = givenNumber("ORVEX_STORIES", 4);
    for (unsigned seed = firstSeed; seed < firstSeed + seeds; ++seed) {
        std::filesystem::remove(database);
        // Row n gets n % 4 lines: row 4 has none, and row 7 has "word 7.1", "word 7.2" and "word
        // 7.3". The loop that fills `expected` repeats this rule, so both must be changed
        // together.
        outputOf(
            "sqlite3 " + database +
            " \"create table o (n integer primary key, g integer); create table lines (line integer primary key, n "
            "integer, word text); with recursive r(i) as (select 1 union all select i + 1 from r where i < 400) "
            "insert into o select i, i / 7 from r; insert into lines (n, word) select n, 'word ' || n || '.' || k from "
            "o, (select 1 k union select 2 union select 3) where k <= n % 4;\"");
        std::minstd_rand random(seed * 7919);
        random.discard(5);
        const auto below = [&](int limit) { return static_cast<int>(random() / 7 % static_cast<unsigned>(limit)); };
        const ShownReport report(
            definition + (seed % 2 ? R"(group(level=1 header.height=14 trailer.height=6 by=("g")))" : ""), {300, 150});
        const VX_HANDLE transaction =
            vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
        vxSetTrans(report.handle(), transaction);
        vxOpRetrieve(report.handle(), 0, nullptr);
        ShownReport::settle();
        VX_INSTANCE& instance = report.instance();
        const auto& object = *as<VX_GOB_REPORT>(objectNamed(instance, Text(u"lines")));

        // The lines are kept by the key n and not by the number of the row, because sorting,
        // filtering, inserting and deleting change the numbers. Keys of deleted rows remain here,
        // which does no harm, as they are not looked up again.
        std::map<int, std::vector<std::string>> expected;
        for (int n = 1; n <= rows; ++n)
            for (int k = 1; k <= n % 4; ++k)
                expected[n].push_back("word " + std::to_string(n) + "." + std::to_string(k));
        const auto key = [&](int row) { return int(instance.rows.set->number(instance.rows.set->rows()[row], 1)); };
        // Runs some work in the nested report of a row. The report may have been dropped, so it is
        // created first and entered then. The objects leave in the reverse order, the nested
        // report before the operation. The assertion only leaves this function, not the test,
        // which is why the loops below ask for HasFatalFailure().
        const auto within = [&](int row, auto work) {
            const Operation operation(instance);
            vxNestCreateChild(instance, object, row);
            const EnteredChild child(instance, object, row);
            ASSERT_TRUE(child);
            work(*child);
        };
        std::string steps;
        const auto check = [&](int row) {
            within(row, [&](VX_INSTANCE& child) {
                std::vector<std::string> found;
                for (const RowId line : child.rows.set->rows()) found.push_back(toUtf8(child.rows.set->text(line, 3)));
                // A key that is not in the map yet gets an empty list, which is right for inserted
                // rows, as they begin without lines.
                ASSERT_EQ(found, expected[key(row)]) << "row " << row << " seed " << seed << steps;
            });
        };
        // New rows get keys from 1001 on, so they never share a key with the 400 rows of the
        // database.
        int inserted = 1000;
        static constexpr const char* keys[] = {"Ctrl+End", "Ctrl+Home", "PageUp", "PageDown"};
        for (int step = 0; step < 60; ++step) {
            // The number of rows is read anew in each step. It cannot become 0: the filter leaves
            // about two thirds of 400 rows, and 60 steps delete at most 60. Half of the rows are
            // chosen near the visible ones, where nested reports are kept, and the others
            // anywhere, where they were probably dropped.
            const int what = below(16), count = instance.rows.set->count();
            const int row =
                below(2) ? below(count) : std::clamp(vxComputeVisibleRows(instance).first + below(5), 0, count - 1);
            steps += " " + std::to_string(what) + ":" + std::to_string(row);
            setFocus(report.window());
            if (what < 4) orvexPressKey(keys[what]);
            if (what == 4 || what == 5) vxOpScrollToRow(report.handle(), 1 + row);
            if (what == 6 || what == 7) {
                const std::string word = "changed " + std::to_string(step);
                within(row, [&](VX_INSTANCE& child) {
                    std::vector<std::string>& lines = expected[key(row)];
                    // Step 6 changes the first line and needs one to change, so it inserts a line
                    // if there is none. Step 7 always inserts one. Each change is made in the
                    // report and in `expected`, at the same position. The number of the step makes
                    // the text unique, so lines that end up in another row are noticed.
                    if (lines.empty() || what == 7) {
                        vxOpInsertRow(child.handle, 1, 0);
                        lines.insert(lines.begin(), "");
                    }
                    vxSetItemString(child.handle, 1, 3, fromUtf8(word).c_str());
                    lines.front() = word;
                });
            }
            if (what == 8)
                within(row, [&](VX_INSTANCE& child) {
                    std::vector<std::string>& lines = expected[key(row)];
                    if (lines.empty()) return;
                    vxOpDeleteRow(child.handle, 1);
                    lines.erase(lines.begin());
                });
            if (what == 9) vxOpDeleteRow(report.handle(), 1 + row);
            if (what == 10) {
                vxOpInsertRow(report.handle(), 1 + row, 0);
                // The new row has no key of its own until this is set. The checks find the
                // expected lines by the key, so it must be set before they run.
                const double id = ++inserted;
                vxSetItemDouble(report.handle(), 1 + row, 1, &id);
            }
            if (what == 11) {
                vxOpSetSort(report.handle(), below(2) ? u"n D" : u"n A");
                vxOpSort(report.handle());
            }
            if (what == 12) {
                // The second text is empty and removes the filter, so that the hidden rows come
                // back and must still have their lines.
                vxOpSetFilter(report.handle(), below(2) ? u"mod(n, 3) > 0" : u"");
                vxOpFilter(report.handle());
            }
            if (what == 13) {
                EXPECT_EQ(vxOpUpdate(report.handle(), 0, 0), 0);
                vxTransCommit(transaction);
            }
            if (what == 14) {
                const std::u16string file = (folder / "own_rows.pdf").u16string();
                report.modify("orvex.print.filename=\"" + toUtf8(file) + "\"");
                EXPECT_EQ(vxOpPrint(report.handle(), 0), 0) << steps;
            }
            if (what == 15) report.modify(below(2) ? "orvex.print.preview=yes" : "orvex.print.preview=no");
            updateWindow(report.window());
            setFocus(0);
            if (below(3) == 0) { ASSERT_EQ(report.difference(), "") << "seed " << seed << steps; }
            // These checks also retrieve the nested reports of three random rows, which pushes
            // others out, as only 25 are kept. Changed lines thus have to survive many times of
            // being dropped.
            for (int i = 0; i < 3; ++i) check(below(instance.rows.set->count()));
            if (HasFatalFailure()) return;
        }
        // Three rows per step leave many unseen, so at the end every row that the filter shows is
        // checked once.
        for (int row = 0; row < instance.rows.set->count(); ++row) {
            check(row);
            if (HasFatalFailure()) return;
        }
        vxTransDisconnect(transaction);
    }
}

// In the preview, a page depends on all rows above it, so all nested reports are retrieved. Only those near the visible
// rows are kept.
TEST_F(ReportsInRows, areDroppedWhenTheyAreOutOfView) {
    const FewReportsKept few(60);
    const ShownReport report(definition("yes"), {300, 150});
    EXPECT_LE(readBy(report), 120U);
    scrollDown(report.instance(), ScrollTo::last);
    EXPECT_TRUE(geometryOf(report.instance()).isComplete());
    // All 12,000 nested reports were needed for the layout, but only about as many as the limit of
    // 60 may be left. The allowance of 10 is for reports around the visible rows.
    EXPECT_LE(readBy(report), 70U);
    EXPECT_EQ(report.difference(), "");
}

INSTANTIATE_TEST_SUITE_P(Views, MovedView, testing::ValuesIn(moved), [](const auto& info) { return info.param.name; });

}  // namespace
