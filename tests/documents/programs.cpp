// Documents that the program draws, opens and fills itself
#include "orvex/automation.h"
#include "orvex/changes.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/paint.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "tests/person.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>

using testing::HasSubstr;

namespace {

// The data fills only kind and sold, so three rows begin with an empty letter in column 3. A
// detail is 60 high: the rows start at 0, 60 and 120, and all three fit into the 200 units that
// the tests paint. The tests rely on these positions, on the column numbers and on the order Pear,
// Apple, Pear.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) detail(height=60)"
    uR"( table(column=(type=char(9) name=kind dbname="kind") column=(type=number name=sold dbname="sold"))"
    uR"( column=(type=blob name=letter dbname="letter")))"
    uR"( data("Pear", 2, "Apple", 1, "Pear", 3))"
    uR"( column(band=detail id=1 x="120" y="0" width="50" height="50"))"
    u" tableblob(band=detail id=3 x=\"0\" y=\"0\" width=\"50\" height=\"50\" table=\"t\" keyclause=\"1 = 1\""
    uR"( oleclass="Letter" clientname="kind"))"
    uR"( ole(name=chart band=detail x="60" y="0" width="50" height="50" clientname="Sales" binaryindex=1)"
    uR"_( target="kind, sum(sold for object)" groupby="kind"))_";

// The callbacks are plain functions without a context of their own, so they leave what they got in
// this global for the test to compare. It outlives a test: one that appends to it or counts from
// zero has to assign {} first.
struct Heard {
    std::string opened, tabText, richText;
    int drawn = 0;
} heard;

// Takes the length from size and not from a terminating zero, so the result holds exactly the
// bytes of the document, and an empty document gives an empty string.
std::string bytesOf(const VX_DOCUMENT& document) {
    return {static_cast<const char*>(document.bytes), static_cast<std::size_t>(document.size)};
}

// Accepts only the bytes that fill() returns. A document that still contains "empty", "Dear" or
// nothing gives 0 and is not counted, so the counter also proves that filling comes before
// drawing.
int draw(VX_HANDLE, const VX_DOCUMENT* document, uint32_t* pixels, int width, int height) {
    if (bytesOf(*document) != "filled") return 0;
    ++heard.drawn;
    // One opaque colour for the whole area, so that the test can recognize the drawing by a single
    // pixel.
    std::fill_n(pixels, width * height, 0xFF0000FF);
    return 1;
}
// Stands in for an application that changes the document while it opens it. The new bytes go to
// the row named in the document, so the test can see from the row that received them whether the
// right one was passed.
int open(VX_HANDLE report, const VX_DOCUMENT* document) {
    heard.opened = toUtf8(document->name) + ", " + toUtf8(document->oleClass) + ", " + toUtf8(document->type);
    vxSetItemBytes(report, document->row, 3, "Dear", 4);
    return 1;
}
// The returned pointer is used after this function has ended, so it must not point to a local
// buffer. A string literal lives long enough, and the size leaves out its terminating zero.
const void* fill(VX_HANDLE, const VX_DOCUMENT*, const VX_DOCUMENT_DATA* data, int32_t* size) {
    heard.tabText = toUtf8(data->tabText);
    heard.richText = data->richText;
    *size = 6;
    return "filled";
}

TEST(Documents, areDrawnOpenedAndFilledByTheProgram) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    ASSERT_TRUE(report);
    vxInstanceInit(report);
    // With wantsHeadings the values for fill() begin with a line of column titles. fillWithRows()
    // further below is used without it and gets the values alone.
    const VX_DOCUMENT_FUNCTIONS functions = {.draw = draw, .open = open, .fill = fill, .wantsHeadings = 1};
    ASSERT_EQ(vxSetDocumentFunctions(report, &functions), 0);

    // There are only three rows, so row 4 gives another error than a wrong column does.
    EXPECT_EQ(vxOleActivateItem(report, 4, 3, 0), -1);
    EXPECT_EQ(vxOleActivateItem(report, 2, 1, 0), -2);  // this column contains texts
    EXPECT_EQ(vxOleActivateItem(report, 2, 2, 0), -5);  // no object shows this column
    // Column 4 does not exist, and gives the same result as a column of texts.
    EXPECT_EQ(vxOleActivateItem(report, 2, 4, 0), -2);
    EXPECT_EQ(vxOleActivateItem(report, 2, 3, 0), 0);
    // The name comes from clientname="kind", which is evaluated as a column for the activated row
    // and gives "Apple" in row 2. The class is the constant from the definition, and the type of
    // the still empty letter is empty.
    EXPECT_EQ(heard.opened, "Apple, Letter, ");
    // At most 8 bytes are fetched into 9 zeroed ones, so a zero always follows them and the
    // comparison as a string is possible.
    char letter[9] = "";
    EXPECT_EQ(vxGetItemBytes(report, 2, 3, letter, 8, 0), 4);
    EXPECT_STREQ(letter, "Dear");
    // Bytes set by open() count as a change of the item, just as if the user had edited it.
    EXPECT_EQ(vxGetItemStatus(report, 2, 3, 0), 1);

    // The chart gets some bytes that draw() refuses. Only when fill() has replaced them can the
    // chart be drawn.
    ASSERT_EQ(vxSetObjectBytes(report, u"chart", "empty", 5), 0);
    const VX_HANDLE device = vxCreateDC(200, 200);
    vxPaintDC(report, device, 0, 0, 200, 200);
    // The target is grouped by kind: the two rows with Pear give 2 + 3 = 5, and Apple gives 1.
    // Apple comes first although the data begins with Pear.
    EXPECT_EQ(heard.tabText, "\"kind\"\t\"sum(sold for object)\"\r\n\"Apple\"\t1\r\n\"Pear\"\t5\r\n");
    // Only the row for Apple is compared, so the rest of the rich text may change without breaking
    // this test.
    EXPECT_THAT(heard.richText,
                HasSubstr(" \\cellx1157 \\cellx2657 \\pard\\plain \\intbl \\f4\\fs20 Apple\\cell 1\\cell "
                          "\\pard \\intbl \\row \\trowd "));
    // The chart is in the detail band and is drawn once for each of the three rows. The letters
    // also reach draw(), but it returns 0 for them before it counts.
    EXPECT_EQ(heard.drawn, 3);
    // The pixel at x = 85, y = 25 is the middle of the chart in the first row, which covers 60 to
    // 110 across and 0 to 50 down. A line of the device has 200 pixels.
    EXPECT_EQ(vxGetDCPixels(device)[25 * 200 + 85], 0xFF0000FF);
    vxDeleteDC(device);
    vxFree(report);
}

// Writes a log of the names in the order of drawing. It returns 1 without touching the pixels,
// since the test looks only at the names.
int drawNested(VX_HANDLE, const VX_DOCUMENT* document, uint32_t*, int, int) {
    heard.opened += toUtf8(document->name) + ' ';
    return 1;
}
TEST(Documents, ofNestedReportsAreDrawnByTheFunctionsOfTheOuterReport) {
    const std::string folder = testing::TempDir();
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before the report looks for it.
    std::ofstream(folder + "letters.orvex") << toUtf8(definition);
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1) detail(height=200) table(column=(type=long name=n dbname="n")) data(1))"
        uR"( report(band=detail dataobject="letters" x="0" y="0" width="200" height="200"))",
        nullptr, nullptr, nullptr);
    // The list below holds only a pointer into this string, so the string has to be a variable
    // that lives through the call.
    const std::u16string library = fromUtf8(folder).c_str();
    const char16_t* const libraries[] = {library.c_str()};
    vxSetLibrary(report, libraries, 1);
    const VX_DOCUMENT_FUNCTIONS functions = {.draw = drawNested};
    // Only the outer report gets the functions. The nested one is never given any, so each name in
    // the log shows that it uses those of the outer report.
    vxSetDocumentFunctions(report, &functions);
    // drawNested() appends to the text, which may still hold what an earlier test left there.
    heard = {};
    const VX_HANDLE device = vxCreateDC(200, 200);
    vxPaintDC(report, device, 0, 0, 200, 200);
    // Each row draws its letter, named after its kind, and then its chart, named "Sales". The
    // letters are empty here and are still passed to the program.
    EXPECT_THAT(heard.opened, HasSubstr("Pear Sales Apple Sales Pear Sales"));
    vxDeleteDC(device);
    vxFree(report);
    std::filesystem::remove(folder + "letters.orvex");
}

// The desktop opens PDF files with an application that changes them at once. The row must get the changed document.
TEST(Documents, returnWithTheChangesOfOtherApplications) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_desktop";
    std::filesystem::create_directories(folder / "applications");
    // The script stands for the other application: it overwrites the file it is given and ends.
    // The shell's printf turns %% into one percent sign, so the file then contains "%PDF-1.4 b".
    std::ofstream(folder / "editor") << "#!/bin/sh\nprintf '%%PDF-1.4 b' >\"$1\"\n";
    // A new file is not executable, and the desktop could not start the script without this.
    std::filesystem::permissions(folder / "editor", std::filesystem::perms::owner_all);
    // When the application is started, %f is replaced by the path of the document, which the
    // script receives as $1.
    std::ofstream(folder / "applications/editor.desktop")
        << "[Desktop Entry]\nType=Application\nName=Editor\nMimeType=application/pdf;\nExec="
        << (folder / "editor").string() << " %f\n";
    std::ofstream(folder / "applications/mimeapps.list") << "[Default Applications]\napplication/pdf=editor.desktop\n";
    // Desktop entries are searched in the folder "applications" below XDG_DATA_HOME, but
    // mimeapps.list directly in XDG_CONFIG_HOME. That is why the two variables name different
    // folders. They must be set before the document is opened.
    setenv("XDG_DATA_HOME", folder.c_str(), 1);
    setenv("XDG_CONFIG_HOME", (folder / "applications").c_str(), 1);
    onDisplay("300x200", [](RealDisplay&) {
        const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
        const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr, report);
        ASSERT_TRUE(window);
        vxShowWindow(frame, 1);
        void* changes = nullptr;
        // The other application changes the document in a file. The report reads this file when the program asks for
        // the changes of the report, or when the report gets the focus again.
        const std::function<void()> ways[] = {[&] { vxGetChanges(report, &changes, nullptr); },
                                              [&] { vxSetFocus(frame), vxSetFocus(window); }};
        for (int row = 1; row <= 2; ++row) {
            // No document functions are set in this test, so the report has to leave the opening
            // to the desktop. The content begins like a PDF file, matching the type for which the
            // editor is registered.
            vxSetItemBytes(report, row, 3, "%PDF-1.4 a", 10);
            // Setting the bytes has marked the item as changed. The status is reset so that the 1
            // expected below can come only from the document that returns.
            vxSetItemStatus(report, row, 0, 0, 0);
            ASSERT_EQ(vxOleActivateItem(report, row, 3, 0), 0);
            char letter[11] = "";
            // The editor runs in a process of its own, so the time of its change is unknown. The
            // loop looks every tenth of a second and gives up after 300 rounds, about 30 seconds.
            for (int tenth = 0; tenth < 300 && std::string(letter) != "%PDF-1.4 b"; ++tenth) {
                usleep(100000);
                // Row 1 tries vxGetChanges(), row 2 the return of the focus. The call is repeated
                // in each round, since the file may not have been changed yet in the first ones.
                ways[row - 1]();
                vxGetItemBytes(report, row, 3, letter, 10, 0);
            }
            EXPECT_STREQ(letter, "%PDF-1.4 b");
            EXPECT_EQ(vxGetItemStatus(report, row, 3, 0), 1);
        }
        vxDestroyWindow(frame);
    });
    std::filesystem::remove_all(folder);
}

// While the program draws a document, it changes a text of the report. This text is painted again, but the program must
// not be asked to draw the document again and again.
int drawAndTell(VX_HANDLE report, const VX_DOCUMENT*, uint32_t*, int, int) {
    ++heard.drawn;
    vxStgFree(report, vxModify(report, u"when.text=\"as of 12:30\""));
    return 1;
}

void drawWhileTelling() {
    // Objects may follow the end of the definition, so the text that drawAndTell() changes is
    // simply appended. At x = 180 it lies beside the chart and the letter and does not overlap
    // them.
    const std::u16string text =
        std::u16string(definition) + uR"( text(name=when band=detail text="" x="180" y="0" width="90" height="20"))";
    const VX_HANDLE frame = vxMakeWindow(u"Sales", 300, 200, vxDefaultProcedure);
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr,
                                            vxCompile(text.c_str(), nullptr, nullptr, nullptr));
    const VX_DOCUMENT_FUNCTIONS functions = {.draw = drawAndTell};
    // From here on the window stands for the report it shows: functions for reports take its
    // handle.
    vxSetObjectBytes(window, u"chart", "empty", 5);
    vxSetDocumentFunctions(window, &functions);
    heard = {};
    vxShowWindow(frame, 1);
    // The change made while drawing asks for another painting, which is waiting as a message.
    // Without running the messages, a drawing that causes itself again would stay unnoticed.
    vxRunMessages();
    EXPECT_GT(heard.drawn, 0);
    // The limit is generous on purpose. Some repeated drawings are allowed, but a cycle of
    // painting and changing would soon exceed it.
    EXPECT_LT(heard.drawn, 50);
    vxDestroyWindow(frame);
}
TEST(Documents, canBeDrawnByAProgramThatChangesTheReportMeanwhile) { withoutDisplay(drawWhileTelling); }

TEST(Documents, ofOleObjectsStayWithTheirObjectWhenTheReportIsStored) {
    // Only c has a binaryindex, while a and b have none. If storing went by these numbers alone,
    // the documents could end up with the wrong object.
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1) detail(height=60) table(column=(type=long name=n dbname="n")))"
        uR"( ole(name=a band=header x="0" y="0" width="9" height="9" clientname="A"))"
        uR"( ole(name=b band=header x="0" y="0" width="9" height="9" clientname="B"))"
        u" ole(name=c band=header x=\"0\" y=\"0\" width=\"9\" height=\"9\" clientname=\"C\""
        u" binaryindex=1)",
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    // The content of each object is its own name, so a mix-up shows at once: b must contain "b"
    // and nothing else.
    for (const char16_t* name : {u"a", u"b", u"c"}) vxSetObjectBytes(report, name, toUtf8(name).c_str(), 1);
    void* blob = nullptr;
    int count = 0;
    const int length = vxGetFullState(report, &blob, &count);
    VX_HANDLE loaded = 0;
    VX_STORAGE* storage = nullptr;
    ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &loaded), 3);
    storage->table->Release(storage);
    // The report that was stored is compared too, because storing must not disturb its own
    // documents.
    for (const VX_HANDLE each : {report, loaded}) {
        for (const char16_t* name : {u"a", u"b", u"c"}) {
            char content[2] = "";
            EXPECT_EQ(vxGetObjectBytes(each, name, content, 1), 1);
            EXPECT_EQ(content, toUtf8(name));
        }
    }
    // The blob is freed through the report that made it, so this comes before the report is freed.
    vxFreeBlob(report, blob);
    vxFree(report);
    vxFree(loaded);
}

// An OLE object gets the values of all rows, of its group, or of its own row. The program fills the document with these
// values, and draws it.
std::string drawnDocuments;
// The space after each document separates the drawings: "1,2, 7, " is two documents, the first
// with two values.
int drawContent(VX_HANDLE, const VX_DOCUMENT* document, uint32_t*, int, int) {
    drawnDocuments += bytesOf(*document) + ' ';
    return 1;
}
const void* fillWithRows(VX_HANDLE, const VX_DOCUMENT*, const VX_DOCUMENT_DATA* data, int32_t* size) {
    // The returned pointer has to stay valid after the call, so the content is static. The next
    // call overwrites it.
    static std::string content;
    content = toUtf8(data->tabText);
    // Lines end with a carriage return and a line feed. Dropping the first and replacing the
    // second turns "1\r\n2\r\n" into "1,2,".
    std::erase(content, '\r');
    std::ranges::replace(content, '\n', ',');
    *size = static_cast<int32_t>(content.size());
    return content.data();
}
// An OLE object gets the values of all rows (range 0), of its group (2), or of its own row (-2).
TEST(Documents, areFilledWithTheRowsOfTheirRange) {
    // The rows are Apple 1, Apple 2 and Pear 7, each drawing its chart once. With range 2 the
    // first two rows therefore both get "1,2," and the third gets "7,".
    constexpr std::pair<const char16_t*, const char*> cases[] = {
        {u"0", "1,2,7, 1,2,7, 1,2,7, "}, {u"2", "1,2, 1,2, 7, "}, {u"-2", "1, 2, 7, "}};
    for (const auto& [range, expected] : cases) {
        const std::u16string text =
            u"release 10; orvex(units=1) detail(height=20)"
            uR"( table(column=(type=char(9) name=kind dbname="kind") column=(type=number name=sold dbname="sold")))"
            uR"( data("Apple", 1, "Apple", 2, "Pear", 7) group(level=1 by=("kind") header.height=0 trailer.height=0))"
            uR"( ole(name=chart band=detail x="0" y="0" width="20" height="20")"
            uR"( clientname="Sales" binaryindex=1 target="sold" range=)" +
            std::u16string(range) + u")";
        const VX_HANDLE report = vxCompile(text.c_str(), nullptr, nullptr, nullptr);
        ASSERT_TRUE(report);
        vxInstanceInit(report);
        const VX_DOCUMENT_FUNCTIONS functions = {.draw = drawContent, .fill = fillWithRows};
        vxSetDocumentFunctions(report, &functions);
        vxSetObjectBytes(report, u"chart", "empty", 5);
        // The log is global and is appended to, so it has to be emptied for each range.
        drawnDocuments.clear();
        const VX_HANDLE device = vxCreateDC(100, 100);
        vxPaintDC(report, device, 0, 0, 100, 100);
        EXPECT_EQ(drawnDocuments, expected) << toUtf8(range);
        vxDeleteDC(device);
        vxFree(report);
    }
}

// Scripts read properties of a document and call its methods. For this, the report calls the following two functions of
// the program.
int readProperty(VX_HANDLE, const VX_DOCUMENT* document, const char16_t* name, VX_PATH_VALUE* result) {
    // The result holds only a pointer to the text, so the text must outlive this call. It is valid
    // until the next property is read.
    static std::u16string answer;
    // 0 means that the document has no such property. The script then gets the error 20539.
    if (std::u16string_view(name) == u"gone") return 0;
    answer = std::u16string(name) + u" of " + fromUtf8(bytesOf(*document)).c_str();
    result->value = {.kind = VX_CALL_TEXT, .text = answer.c_str()};
    return 1;
}
int callMethod(VX_HANDLE, const VX_DOCUMENT*, const char16_t* name, const VX_PATH_VALUE* arguments, int32_t count,
               VX_PATH_VALUE* result) {
    // The name arrives as the whole path from the document, although the script calls Add on the
    // object Sheet. The count is checked before the arguments are read, so a call with one
    // argument never reaches arguments[1].
    if (std::u16string_view(name) != u"Sheet.Add" || count != 2) return 0;
    result->value = {.kind = VX_CALL_NUMBER, .number = arguments[0].value.number + arguments[1].value.number};
    return 1;
}

TEST(Documents, canBeUsedByScripts) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    vxSetObjectBytes(report, u"chart", "data", 4);
    VX_OBJECT_STORAGE* const root = vxCreateObjectStorage(report, nullptr, nullptr);
    VX_PATH_VALUE chart, document, sheet, value;
    ASSERT_EQ(vxGetProperty(root, u"chart", 0, &chart), 1);
    // Without functions of the program nobody knows the property, which gives the same error as a
    // refusal by the program.
    EXPECT_EQ(vxGetProperty(chart.object, u"Total", 1, &value), 20539);
    const VX_DOCUMENT_FUNCTIONS functions = {.call = callMethod, .read = readProperty};
    vxSetDocumentFunctions(report, &functions);
    ASSERT_EQ(vxGetProperty(chart.object, u"Total", 1, &value), 1);
    EXPECT_EQ(toUtf8(value.value.text), "Total of data");
    // The report answers for its own properties first. readProperty() would have returned "width
    // of data" instead of 50.
    ASSERT_EQ(vxGetProperty(chart.object, u"width", 1, &value), 1);
    EXPECT_EQ(toUtf8(value.value.text), "50");
    // The property "object" leads from the OLE object to its document. Names after it belong to
    // the program alone, and the path for the callbacks starts there.
    ASSERT_EQ(vxGetProperty(chart.object, u"object", 0, &document), 1);
    ASSERT_EQ(vxGetProperty(document.object, u"Sheet", 0, &sheet), 1);
    const uint32_t cell[] = {2, 3};
    // The indexes become part of the name, so the program gets one text, "Sheet.Cells[2,3]", for
    // the whole access.
    ASSERT_EQ(vxGetPropertyItem(sheet.object, u"Cells", cell, 2, 1, &value), 1);
    EXPECT_EQ(toUtf8(value.value.text), "Sheet.Cells[2,3] of data");
    EXPECT_EQ(vxGetProperty(document.object, u"gone", 1, &value), 20539);
    const VX_PATH_VALUE numbers[] = {{.value = {.kind = VX_CALL_NUMBER, .number = 2}},
                                     {.value = {.kind = VX_CALL_NUMBER, .number = 3}}};
    ASSERT_EQ(vxInvokeMethod(sheet.object, u"Add", numbers, 2, &value), 1);
    EXPECT_EQ(value.value.number, 5);
    EXPECT_EQ(vxInvokeMethod(sheet.object, u"Add", numbers, 1, &value), 20539);
    // The objects are released from the innermost to the root, and before the report to which they
    // belong.
    for (VX_OBJECT_STORAGE* object : {sheet.object, document.object, chart.object, root})
        vxDestroyObjectStorage(object);
    vxFree(report);
}

// The program opens a window over the object in the activated row.
VX_HANDLE placeWindow(VX_HANDLE, const VX_DOCUMENT* document, VX_HANDLE parent, int32_t x, int32_t y, int32_t width,
                      int32_t height) {
    // Name and place are kept as one text, so that a single comparison checks the row as well as
    // the rectangle.
    heard.opened = toUtf8(document->name) + " " + std::to_string(x) + " " + std::to_string(y) + " " +
                   std::to_string(width) + " " + std::to_string(height);
    return vxCreateWindow(
        nullptr, nullptr, 0x50000000, x, y, width, height, parent, 2, nullptr,
        vxCompile(uR"(release 10; table(column=(type=long name=n dbname="n")))", nullptr, nullptr, nullptr));
}
// The document that the window of the program returns. Null means that the program does not give
// it back yet.
const char* taken = nullptr;
const void* takeFrom(VX_HANDLE, const VX_DOCUMENT*, VX_HANDLE, int32_t* size) {
    *size = taken ? static_cast<int32_t>(std::strlen(taken)) : 0;
    return taken;
}

void editInWindowOfProgram() {
    const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
    const VX_HANDLE report = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr,
                                            vxCompile(definition, nullptr, nullptr, nullptr));
    vxShowWindow(frame, 1);
    const VX_DOCUMENT_FUNCTIONS functions = {.place = placeWindow, .take = takeFrom};
    vxSetDocumentFunctions(report, &functions);
    EXPECT_EQ(vxOleGetControlInfo(report), nullptr);
    ASSERT_EQ(vxOleActivateItem(report, 2, 3, 0), 0);
    // x, width and height are those of the tableblob in the definition. y lies below the first
    // row, which is 60 high.
    EXPECT_EQ(heard.opened, "Apple 0 61 50 50");
    const VX_HANDLE placed = vxOleGetControlInfo(report)->window;
    EXPECT_NE(placed, 0u);
    // takeFrom() returns null here, so the window must stay open and the document must stay
    // active.
    EXPECT_EQ(vxOleDeactivate(report, 0, 0), 0);  // the program refuses
    EXPECT_EQ(vxOleGetControlInfo(report)->window, placed);
    taken = "Dear";
    // Accepting fetches the bytes into the row but leaves the window open, so the document can be
    // returned once more below.
    EXPECT_EQ(vxOpAcceptText(report), 1);
    char letter[9] = "";
    EXPECT_EQ(vxGetItemBytes(report, 2, 3, letter, 8, 0), 4);
    // The edited row moves from 2 to 1 while its window is open. The report has to follow the row
    // and not its former number.
    vxOpDeleteRow(report, 1);
    vxOleIPResize(report);
    taken = "Dear Sir";
    EXPECT_EQ(vxOleDeactivate(report, 0, 0), 1);
    EXPECT_EQ(vxOleGetControlInfo(report)->window, 0u);
    // The 8 bytes of "Dear Sir" arrive in row 1. Row 2 is now the last Pear, and its status 0
    // shows that nothing was written to the former place.
    EXPECT_EQ(vxGetItemBytes(report, 1, 3, letter, 8, 0), 8);
    EXPECT_EQ(vxGetItemStatus(report, 2, 3, 0), 0);
    vxDestroyWindow(frame);
}
TEST(Documents, areEditedInWindowsOfTheProgram) { withoutDisplay(editInWindowOfProgram); }

std::string comings;
void hearComings(VX_HANDLE, unsigned, uintptr_t event, VX_HANDLE, void*) {
    // The code of the event is in the bits above the lower 16 of the parameter.
    const unsigned code = event >> 16;
    if (code == VX_EVENT_ACTIVATED) comings += "comes ";
    if (code == VX_EVENT_DEACTIVATED) comings += "goes ";
}
void goToOtherWindow() {
    const VX_HANDLE other = vxMakeWindow(u"Other", 300, 200, vxDefaultProcedure);
    vxShowWindow(other, 1);
    const VX_HANDLE report = vxCreateWindow(nullptr, nullptr, 0x10000000, 0, 0, 300, 200, 0, 1, nullptr,
                                            vxCompile(definition, nullptr, nullptr, nullptr));
    DS_SetNotifyFunc(report, hearComings);
    const VX_DOCUMENT_FUNCTIONS functions = {.place = placeWindow, .take = takeFrom};
    vxSetDocumentFunctions(report, &functions);
    // The focus leaves the report and returns before a document is open. This must send no events,
    // as the expected text contains only one pair.
    vxSetFocus(report);
    vxSetFocus(other);
    vxSetFocus(report);
    ASSERT_EQ(vxOleActivateItem(report, 2, 3, 0), 0);
    vxSetFocus(other);
    // The focus returns to the window of the program and not to the report itself. This too counts
    // as coming back to the document.
    vxSetFocus(vxOleGetControlInfo(report)->window);
    EXPECT_EQ(comings, "goes comes ");
    vxDestroyWindow(report);
    vxDestroyWindow(other);
}
TEST(Documents, sendEventsWhenTheUserLeavesTheirWindowAndReturns) { withoutDisplay(goToOtherWindow); }

// The program sets another text for an OLE object while the user is writing in it. The user goes on in the new text.
void writeInObject() {
    const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
    const VX_HANDLE report = vxCreateWindow(
        nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr,
        vxCompile(
            uR"(release 10; orvex(units=1) detail(height=60) table(column=(type=long name=n dbname="n")) data(1, 2))"
            uR"( ole(name=a band=detail x="0" y="0" width="90" height="50" clientname="A" activation=1))",
            nullptr, nullptr, nullptr));
    vxShowWindow(frame, 1);
    // What the user types stays in the editor until it is accepted, so the text is accepted before
    // the object is read.
    const auto text = [&] {
        vxOpAcceptText(report);
        char content[20] = "";
        vxGetObjectBytes(report, u"a", content, 19);
        return std::string(content);
    };
    vxSetObjectBytes(report, u"a", "new", 3);
    orvexMouse(report, 20, 80, "click", 0);
    // y = 80 lies in the second row, which starts at 60. The double click opens the object for
    // writing, with the cursor before "new".
    orvexMouse(report, 20, 80, "double", 0);
    orvexType(u"a ");
    EXPECT_EQ(text(), "a new");
    // The editor must drop "a new" and show the new text. The next character lands behind it,
    // which gives "other!".
    vxSetObjectBytes(report, u"a", "other", 5);
    orvexType(u"!");
    EXPECT_EQ(text(), "other!");
    vxDestroyWindow(frame);
}
TEST(Documents, ofOleObjectsCanBeReplacedWhileTheUserWritesInThem) { withoutDisplay(writeInObject); }

// What the program does when the engine calls it for a document. This happens only once.
struct Meanwhile {
    std::string asked;
    void (*happens)(VX_HANDLE report) = nullptr;

    void ask(const char* about, VX_HANDLE report) {
        // The function is replaced by an empty one before it runs. An event that activates another
        // row makes the engine call the program again, and would otherwise start itself without
        // end.
        if (asked == about) std::exchange(happens, [](VX_HANDLE) {})(report);
    }
} meanwhile;
// Reports that the document was not opened, so that the engine does not regard it as done and the
// window of the program still has its turn.
int openMeanwhile(VX_HANDLE report, const VX_DOCUMENT*) {
    meanwhile.ask("open", report);
    return 0;
}
VX_HANDLE placeMeanwhile(VX_HANDLE report, const VX_DOCUMENT* document, VX_HANDLE parent, int32_t x, int32_t y,
                         int32_t width, int32_t height) {
    // The event comes first, so the window is created for a row or a report that may be gone by
    // then.
    meanwhile.ask("place", report);
    return placeWindow(report, document, parent, x, y, width, height);
}
const void* takeMeanwhile(VX_HANDLE report, const VX_DOCUMENT*, VX_HANDLE, int32_t* size) {
    meanwhile.ask("take", report);
    *size = 4;
    return "Dear";
}

void askWhileRowsGo() {
    // These events remove the row in use, remove all rows, move on to another row, end the
    // editing, or free the whole report, each in the middle of a call from the engine.
    void (*const events[])(VX_HANDLE report) = {
        [](VX_HANDLE report) { vxOpDeleteRow(report, 3); },
        [](VX_HANDLE report) { vxOpReset(report); },
        [](VX_HANDLE report) { vxOleActivateItem(report, 1, 3, 0); },
        [](VX_HANDLE report) { vxOleDeactivate(report, 0, 0); },
        [](VX_HANDLE report) { vxFree(report); },
    };
    for (const char* about : {"open", "place", "take"}) {
        for (const auto happens : events) {
            const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
            const VX_HANDLE report = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr,
                                                    vxCompile(definition, nullptr, nullptr, nullptr));
            vxShowWindow(frame, 1);
            const VX_DOCUMENT_FUNCTIONS functions = {
                .open = openMeanwhile, .place = placeMeanwhile, .take = takeMeanwhile};
            vxSetDocumentFunctions(report, &functions);
            // Must be set anew for each run, since ask() has left an empty function behind.
            meanwhile = {about, happens};
            vxOleActivateItem(report, 3, 3, 0);
            vxOleDeactivate(report, 0, 0);
            const VX_OLE_CONTROL_INFO* const info = vxOleGetControlInfo(report);
            // After the report has been freed there may be no information at all. In the other
            // cases no window may be left over.
            EXPECT_TRUE(!info || info->window == 0) << about;
            char text[5] = "";
            // The row may be gone or may never have received its document. Only if it has bytes
            // must they be the complete ones.
            if (vxGetItemBytes(report, 3, 3, text, 4, 0) > 0) { EXPECT_STREQ(text, "Dear") << about; }
            vxDestroyWindow(frame);
        }
    }
}
TEST(Documents, canLoseTheirRowWhileTheProgramOpensOrReturnsThem) { withoutDisplay(askWhileRowsGo); }

// The user writes in the same document in two reports by turns. The reports share their rows.
void writeInTwoReports() {
    const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
    VX_HANDLE reports[2];
    for (int i = 0; i < 2; ++i)
        reports[i] = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, i * 100, 300, 100, frame, i + 1, nullptr,
                                    vxCompile(definition, nullptr, nullptr, nullptr));
    // From now on both reports show the same rows, so a letter written in one is the letter of the
    // other.
    vxShareData(reports[0], reports[1]);
    vxShowWindow(frame, 1);
    // Row 3 is below the visible rows, so vxOleActivateItem() has to scroll to it.
    vxSetItemBytes(reports[0], 3, 3, ".", 1);
    for (const char16_t* const word : {u"one ", u"two ", u"three "}) {
        // "one " goes to the first report, the words with t to the second. The cursor starts at
        // the beginning each time, so the letter grows from "." to "one .", "two one ." and "three
        // two one .".
        ASSERT_EQ(vxOleActivateItem(reports[word[0] == u't'], 3, 3, 0), 0);
        orvexType(word);
    }
    EXPECT_EQ(vxOpAcceptText(reports[1]), 1);
    char text[30] = "";
    vxGetItemBytes(reports[0], 3, 3, text, 29, 0);
    EXPECT_STREQ(text, "three two one .");
    vxShareDataOff(reports[1]);  // this report shows no rows now
    // The document that is being written in has lost its row. Typing and accepting must still work
    // without one.
    orvexType(u"four");
    EXPECT_EQ(vxOpAcceptText(reports[1]), 1);
    vxDestroyWindow(frame);
}
TEST(Documents, keepWhatTheUserTypesInTwoReportsByTurns) { withoutDisplay(writeInTwoReports); }

}  // namespace
