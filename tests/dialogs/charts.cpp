// The dialog for charts: what the user does there, and how the chart changes
#include "engine/graph/codes.h"
#include "engine/messages/messages.h"
#include "orvex/graph.h"
#include "orvex/graph_dialogs.h"
#include "orvex/help.h"
#include "orvex/testing.h"
#include "platform/text/unicode.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/lists.h"
#include "platform/windows/queue.h"
#include "tests/dialogs/typing.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <sstream>
#include <string>
#include <vector>

namespace {

using testing::ElementsAre, testing::HasSubstr;

WindowHandle childWith(WindowHandle parent, const std::function<bool(WindowHandle)>& isMeant) {
    const auto children = childrenOf(parent);
    const auto found = std::ranges::find_if(children, isMeant);
    return found == children.end() ? 0 : *found;
}
WindowHandle pageOf(WindowHandle sheet) {
    return childWith(sheet, [](WindowHandle each) { return classOf(each) == u"dialog" && isVisible(each); });
}
WindowHandle itemOf(WindowHandle parent, int id) {
    return childWith(parent, [=](WindowHandle each) { return idOf(each) == id; });
}

class Charts : public testing::Test {
protected:
    Charts() {
        orvexStandAlone();
        program = vxMakeWindow(u"Program", 700, 500, nullptr);
        vxShowWindow(program, 1);
        chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
        BGR_CreateTestData(chart);
        request.graph = chart;
    }
    ~Charts() override {
        BGR_DestroyGraph(chart);
        vxDestroyWindow(program);
        forgetBoxAnswers();
        takeShownBoxes();
    }

    // Lets the user work on the visible page of the next dialog, and then press this button.
    static void person(const std::function<void(WindowHandle page)>& work, int button = answerOk) {
        prepareBoxAnswer(button, [=](WindowHandle sheet) { work(pageOf(sheet)); });
    }
    static std::vector<std::string> messages() {
        std::vector<std::string> texts;
        for (const ShownBox& box : takeShownBoxes())
            if (box.caption == u"Graph" && box.text.view().starts_with(u"E")) texts.push_back(toUtf8(box.text));
        return texts;
    }

    VX_HANDLE program = 0, chart = 0;
    VX_GRAPH_DIALOG request{};
};

// What the user changes on a page takes effect in the chart only after OK.
TEST_F(Charts, changeOnlyWhenTheUserPressesOk) {
    constexpr int gallery = 1557, gap = 1528, depth = 1619, depthSpin = 1622, perspective = 1616, overlap = 1527;
    person([](WindowHandle) { type("End"); }, answerCancel);
    EXPECT_EQ(BGR_GraphDefDlg(program, &request), 0);
    EXPECT_EQ(BGR_GetGraphType(chart), VX_GRAPH_COLUMN);

    // The gallery has the focus. Only 3D charts have a depth and a perspective. The perspective is 100 at the top of
    // its scroll bar, and decreases downwards.
    person([=](WindowHandle page) {
        EXPECT_EQ(focusWindow(), itemOf(page, gallery));
        EXPECT_FALSE(isEnabled(itemOf(page, depth)));
        const AccessibleObject types = {itemOf(page, gallery)};
        AccessibleTree& spoken = accessibleWindows();
        EXPECT_EQ(spoken.tell(types)->role, static_cast<int>(AccessibleRole::list));
        const AccessibleObject pie = spoken.child(types, 4);
        EXPECT_EQ(spoken.tell(pie)->name, u"Pie");
        spoken.act(pie);
        EXPECT_EQ(spoken.focusIn({}), pie);
        type("Home Down Down Right Right");  // chooses 3D Column
        EXPECT_TRUE(isEnabled(itemOf(page, depth)));
        const auto scroll = [=](int id, int code, int position) {
            sendMessage(page, messageVerticalScroll, static_cast<std::uintptr_t>(packWords(code, position)),
                        static_cast<std::intptr_t>(itemOf(page, id)));
        };
        scroll(perspective, scrollThumb, 30);
        for (int i = 0; i < 3; ++i) scroll(depthSpin, scrollLineUp, 0);
        EXPECT_EQ(windowText(itemOf(page, depth)), u"115");
        type("Alt+T 'Sales' Alt+S Down Alt+L Home");
    });
    EXPECT_EQ(BGR_GraphDefDlg(program, &request), 1);
    int order = 0;
    BGR_GetSeriesSort(chart, &order);
    EXPECT_EQ(BGR_GetGraphType(chart), VX_GRAPH_COLUMN_3D);
    EXPECT_EQ(BGR_GetPerspective(chart), 70);
    EXPECT_EQ(BGR_GetDepth(chart), 115);
    EXPECT_EQ(order, 2);
    EXPECT_EQ(BGR_GetLegend(chart), 0);
    EXPECT_EQ(fromUtf8("Sales"), BGR_GetTitle(chart));
    takeShownBoxes();

    // The user enters a wrong value, and gets one message. The dialog stays open, with the focus in this field.
    BGR_SetGraphType(chart, VX_GRAPH_BAR);
    person([](WindowHandle) { type("Alt+G '12.5'"); });
    prepareBoxAnswer(answerOk);  // closes the message
    person([=](WindowHandle page) {
        EXPECT_EQ(focusWindow(), itemOf(page, gap));
        type("'50' Alt+O '150' Tab");
        EXPECT_EQ(windowText(itemOf(page, overlap)), u"150");
    });
    EXPECT_EQ(BGR_GraphDefDlg(program, &request), 1);
    EXPECT_THAT(messages(), ElementsAre("Entry '12.5' not valid!\n\nGap must be a whole percentage."));
    EXPECT_EQ(BGR_GetGap(chart), 50);
    EXPECT_EQ(BGR_GetOverlap(chart), 100);
}

TEST_F(Charts, offerOnlyTheSettingsThatTheirTypeHas) {
    constexpr int legend = 1517, label = 1710, drops = 1723, least = 1716, types = 1796;
    const auto look = [&](int axis, const std::function<void(WindowHandle)>& test) {
        request.axis = axis;
        person(test, answerCancel);
        BGR_GraphAXDlg(program, &request);
    };
    look(0, [](WindowHandle page) { EXPECT_FALSE(isEnabled(itemOf(page, label))) << "flat"; });
    look(1, [](WindowHandle page) {
        EXPECT_TRUE(isEnabled(itemOf(page, label)));
        EXPECT_FALSE(isEnabled(itemOf(page, drops)));
        EXPECT_FALSE(isEnabled(itemOf(page, least)));
    });
    look(2, [](WindowHandle page) {
        EXPECT_EQ(findInList(listOfDropDown(itemOf(page, types)), u"String"), -1) << "values are no texts";
    });
    BGR_SetGraphType(chart, VX_GRAPH_PIE);
    look(2, [](WindowHandle page) { EXPECT_FALSE(isEnabled(itemOf(page, label))) << "a pie"; });
    person(
        [](WindowHandle page) {
            EXPECT_TRUE(isEnabled(itemOf(page, legend)));
            type("Ctrl+Tab");
            EXPECT_EQ(idOf(focusWindow()), 1921) << "only the texts are left";
        },
        answerCancel);
    BGR_GraphDefDlg(program, &request);

    request.axis = 3;
    EXPECT_EQ(BGR_GraphAXDlg(program, &request), -1);
    request.text = 10;
    EXPECT_EQ(BGR_GraphTextDlg(program, &request), -1);
}

TEST_F(Charts, canHaveAxesWithAutomaticOrFixedEnds) {
    constexpr int least = 1716, most = 1715;
    BGR_SetAxisAutoScale(chart, 2, 0);
    const double first = 10, last = 50;
    BGR_SetAxisMinMaxVal(chart, 2, &first, &last);
    request.axis = 2;
    const auto ends = [](WindowHandle page) {
        return toUtf8(windowText(itemOf(page, least))) + " to " + toUtf8(windowText(itemOf(page, most)));
    };
    // While the scale is automatic, the fields for its ends are empty. Afterwards they show the old ends again. The
    // last field is still being edited when the user presses OK.
    person([=](WindowHandle page) {
        EXPECT_EQ(ends(page), "10 to 50");
        type("Alt+U");
        EXPECT_EQ(ends(page), " to ");
        EXPECT_FALSE(isEnabled(itemOf(page, least)));
        type("Alt+U");
        EXPECT_EQ(ends(page), "10 to 50");
        type("Alt+L 'Euro' Alt+X '80' Alt+G End Alt+M '4'");
    });
    EXPECT_EQ(BGR_GraphAXDlg(program, &request), 1);
    EXPECT_EQ(fromUtf8("Euro"), BGR_GetAxisLabel(chart, 2));
    EXPECT_EQ(BGR_GetAxisMaxVal(chart, 2), 80);
    EXPECT_EQ(BGR_GetAxisMajorGridLine(chart, 2), 4);
    EXPECT_EQ(BGR_GetAxisMajorDivs(chart, 2), 4);
    takeShownBoxes();

    // After Tab, a message refuses 90, and the user types 20 instead.
    person([](WindowHandle) { type("Alt+N '90' Tab '20'"); });
    prepareBoxAnswer(answerOk);
    EXPECT_EQ(BGR_GraphAXDlg(program, &request), 1);
    EXPECT_THAT(messages(), ElementsAre(HasSubstr("Minimum Value must be a valid value less than Maximum Value.")));
    EXPECT_EQ(BGR_GetAxisMinVal(chart, 2), 20);
}

TEST_F(Charts, letTheUserChangeFontsFormatsAndExpressionsOfTexts) {
    constexpr int texts = 1921, face = 1923, alignment = 1912, format = 1915, expression = 1919;
    const auto look = [&](int text) {
        VX_TEXT_LOOK of;
        BGR_GetDisplayAttributes(chart, text, &of);
        return of;
    };
    // The title gets another font, and the values of an axis get a format for numbers.
    request.text = 1;
    person([=](WindowHandle page) {
        EXPECT_GE(findInList(listOfDropDown(itemOf(page, face)), u"Liberation Serif"), 0) << "as on this machine";
        type("Alt+N 'Arial' Alt+Y 'Italic' Alt+S Alt+H '20' Alt+L End Alt+E 'Total' Alt+T End");
        EXPECT_FALSE(isEnabled(itemOf(page, alignment)));
        EXPECT_EQ(windowText(itemOf(page, expression)), u"value");
        type("Alt+D Down");
        EXPECT_EQ(windowText(itemOf(page, format)), u"0");
    });
    EXPECT_EQ(BGR_GraphTextDlg(program, &request), 1);
    EXPECT_EQ(fromUtf8("Arial"), look(1).face);
    EXPECT_EQ(look(1).weight, 400);
    EXPECT_EQ(look(1).italic, 1);
    EXPECT_EQ(look(1).height, -27);
    EXPECT_EQ(look(1).alignment, 2);
    EXPECT_EQ(fromUtf8("\"Total\""), look(1).text) << "a word that is no column stands for itself";
    EXPECT_EQ(fromUtf8("0"), look(7).format);
    takeShownBoxes();

    // The user enters a text for the legend that is not a valid expression, and corrects it after the messages.
    request.text = 8;
    person([=](WindowHandle page) {
        EXPECT_EQ(toUtf8(listTexts(itemOf(page, texts))[static_cast<std::size_t>(chosenInList(itemOf(page, texts)))]),
                  "Legend");
        type("Alt+E 'series + \"'");
    });
    prepareBoxAnswer(answerOk);
    prepareBoxAnswer(answerOk);
    person([](WindowHandle) { type("'upper(series)'"); });
    EXPECT_EQ(BGR_GraphTextDlg(program, &request), 1);
    EXPECT_THAT(messages(), ElementsAre("Expression is not valid:\n\nseries + \"", "Entry 'series + \"' not valid!"));
    EXPECT_EQ(fromUtf8("upper(series)"), look(8).text);
}

std::string lookOf(const VX_TEXT_LOOK& look) {
    std::ostringstream out;
    out << std::hex << look.textColor << ' ' << look.backColor << std::dec << ' ' << look.autosize << look.alignment
        << ' ' << look.height << ' ' << look.escapement << ' ' << look.weight << ' ' << look.italic << look.underline
        << ' ' << toUtf8(Text(look.face)) << ' ' << toUtf8(Text(look.format)) << ' ' << toUtf8(Text(look.text)) << '\n';
    return out.str();
}

std::string everythingOf(VX_HANDLE chart) {
    std::ostringstream out;
    int series = 0, categories = 0;
    BGR_GetSeriesSort(chart, &series);
    BGR_GetCategorySort(chart, &categories);
    out << BGR_GetGraphType(chart) << ' ' << BGR_GetLegend(chart) << ' ' << BGR_GetGap(chart) << ' '
        << BGR_GetOverlap(chart) << ' ' << BGR_GetDepth(chart) << ' ' << BGR_GetElevation(chart) << ' '
        << BGR_GetRotation(chart) << ' ' << BGR_GetPerspective(chart) << ' ' << series << categories << ' '
        << BGR_GetItemCount(chart, 1) << ' ' << toUtf8(Text(BGR_GetTitle(chart))) << '\n';
    for (int axis = 0; axis < 3; ++axis) {
        VX_AXIS_VALUES of;
        BGR_GetAxisValues(chart, axis, &of);
        out << toUtf8(Text(of.label)) << ' ' << of.autoScale << ' ' << of.minimum << ' ' << of.maximum << ' '
            << of.roundTo << ' ' << of.majorDivisions << of.minorDivisions << of.labelEveryN << ' ' << of.scaleType
            << of.frame << of.primaryLine << of.secondaryLine << of.majorGridLine << of.minorGridLine << of.dropLines
            << of.originLine << of.majorTic << of.minorTic << of.shadeBackEdge << ' ' << of.dataType << ' '
            << of.minimumDate.year << ' ' << of.maximumDate.year << '\n';
    }
    for (int text = 1; text <= 9; ++text) {
        VX_TEXT_LOOK look;
        BGR_GetDisplayAttributes(chart, text, &look);
        out << lookOf(look);
    }
    return out.str();
}

// The user opens the settings of a chart, looks at all pages of the dialog and presses OK. Nothing changes, whatever
// type the chart has.
TEST_F(Charts, stayUnchangedIfTheUserChangesNothing) {
    for (int shape = VX_GRAPH_AREA; shape <= VX_GRAPH_LINE_3D; ++shape) {
        BGR_SetGraphType(chart, shape);
        BGR_SetAxisAutoScale(chart, 2, 0);
        const double first = 1000, last = 2500.5;
        BGR_SetAxisMinMaxVal(chart, 2, &first, &last);
        VX_TEXT_LOOK look;
        BGR_GetDisplayAttributes(chart, 7, &look);
        look.format = u"$#,##0.00";
        look.textColor = 0x123456;
        look.escapement = 300;
        look.autosize = 0;
        look.height = 15;
        BGR_SetDisplayAttributes(chart, 7, &look);
        const std::string before = everythingOf(chart);
        person([](WindowHandle) { type("Ctrl+Tab Ctrl+Tab Ctrl+Tab Ctrl+Tab Ctrl+Tab"); });
        EXPECT_EQ(BGR_GraphDefDlg(program, &request), 1);
        EXPECT_THAT(messages(), ElementsAre());
        EXPECT_EQ(everythingOf(chart), before);
    }
}

// The program opens a window of its own, and shows the pages of the dialog for charts in it.
TEST_F(Charts, canBeEditedInAWindowOfTheProgram) {
    BGR_Reset(chart, 0);
    int calls = 0;
    VX_GRAPH_SHEET sheet{};
    sheet.graph = chart;
    sheet.help = 5;
    sheet.kind = 3;
    sheet.detail = 10;
    EXPECT_EQ(BGR_GetPropertyPages(&sheet), -1);
    EXPECT_EQ(BGR_FreePropertyPages(&sheet), 0);
    sheet.kind = 2;
    sheet.detail = 1;
    sheet.callback = [](void* counted) { ++*static_cast<int*>(counted); };
    sheet.callbackArgument = &calls;
    ASSERT_EQ(BGR_GetPropertyPages(&sheet), 0);
    EXPECT_EQ(sheet.startPage, 2);
    EXPECT_EQ(BGR_GetSeriesCount(sheet.workingGraph), 3) << "there is something to look at";

    const VX_GRAPH_PAGE page = sheet.pages[2];
    const VX_HANDLE window = BGR_OpenPropertyPage(&page, program, 0, 0);
    vxShowWindow(window, 1);
    EXPECT_EQ(vxSend(window, VX_PAGE_NOTICE, 0, VX_PAGE_SHOWN), 0);
    vxSetFocus(itemOf(window, 1710));
    type("Ctrl+A 'Cities' Tab");
    EXPECT_EQ(idOf(focusWindow()), 1796) << "Tab goes through the page";
    EXPECT_EQ(page.procedure(window, VX_PAGE_NOTICE, 0, VX_PAGE_APPLIED), 0);
    EXPECT_EQ(fromUtf8("Cities"), BGR_GetAxisLabel(chart, 1));
    EXPECT_EQ(BGR_GetSeriesCount(chart), 0) << "the data stays its own";
    EXPECT_EQ(sheet.applied, 1);
    EXPECT_EQ(calls, 1);

    // The button for help calls the function that the program has set, with the number of the topic.
    static std::string asked;
    vxSetHelpFunc([](VX_HANDLE about, const char16_t*, int command, const char16_t* topic) {
        asked = std::to_string(about) + " " + std::to_string(command) + " " + toUtf8(Text(topic));
        return 1;
    });
    vxSend(window, VX_PAGE_NOTICE, 0, VX_PAGE_HELP);
    vxSetHelpFunc(nullptr);
    EXPECT_EQ(asked, "5 1 174");

    // The program closes the pages while it is notified that the changes were applied.
    const VX_HANDLE copy = sheet.workingGraph;
    sheet.callback = [](void* ended) { BGR_FreePropertyPages(static_cast<VX_GRAPH_SHEET*>(ended)); };
    sheet.callbackArgument = &sheet;
    vxSend(window, VX_PAGE_NOTICE, 0, VX_PAGE_APPLIED);
    EXPECT_FALSE(isWindow(window));
    EXPECT_EQ(BGR_GetSeriesCount(copy), -1);
    EXPECT_EQ(BGR_OpenPropertyPage(&page, program, 0, 0), 0u);
}

// While a page of the dialog is still handling an event, it notifies the window of the program, and this window closes
// all pages.
TEST_F(Charts, stayUnchangedIfTheProgramClosesThePages) {
    constexpr int gallery = 1557, title = 1529;
    static VX_GRAPH_SHEET sheet;
    static unsigned last = 0;  // the message in which the window closes the pages
    const VX_HANDLE window =
        vxMakeWindow(u"Sheet", 700, 500, [](VX_HANDLE own, unsigned message, uintptr_t word, intptr_t value) {
            if (message == last && sheet.block) BGR_FreePropertyPages(&sheet);
            return vxDefaultProcedure(own, message, word, value);
        });
    vxShowWindow(window, 1);
    const std::string before = everythingOf(chart);
    const auto openPage = [&](int number) {
        const VX_HANDLE page = BGR_OpenPropertyPage(&sheet.pages[number], window, 0, 0);
        vxShowWindow(page, 1);
        return page;
    };
    for (const unsigned message : {unsigned{VX_SHEET_CHART}, unsigned{VX_SHEET_CHANGED}})
        for (const bool isApplied : {false, true}) {
            last = 0;
            sheet = {};
            sheet.graph = chart;
            sheet.kind = 1;
            ASSERT_EQ(BGR_GetPropertyPages(&sheet), 0);
            vxDestroyWindow(openPage(0));
            const VX_HANDLE page = openPage(0);
            ASSERT_TRUE(isWindow(page)) << "a page can be opened again";
            vxSend(page, VX_PAGE_NOTICE, 0, VX_PAGE_SHOWN);
            vxSetFocus(itemOf(page, isApplied ? title : gallery));
            if (isApplied) type("'Sales'");
            last = message;
            if (isApplied)
                vxSend(page, VX_PAGE_NOTICE, 0, message == VX_SHEET_CHART ? VX_PAGE_SHOWN : VX_PAGE_APPLIED);
            else
                type("Home");
            EXPECT_FALSE(isWindow(page));
            EXPECT_EQ(everythingOf(chart), before);
        }
    // On a page of the dialog, the user types a new title, and then clicks the gallery of chart types. The click takes
    // the focus from the title, so the page notifies the program's window of the new title. This window closes the
    // page, although the page is still handling the click.
    last = 0;
    ASSERT_EQ(BGR_GetPropertyPages(&sheet), 0);
    const VX_HANDLE page = openPage(0);
    vxSetFocus(itemOf(page, title));
    type("'Sales'");
    last = VX_SHEET_CHANGED;
    sendMessage(itemOf(page, gallery), messageLeftDown, 0, packWords(5, 5));
    EXPECT_FALSE(isWindow(page));
    vxDestroyWindow(window);
}

TEST(ChartDialogs, nameEachTypeInTheGallery) {
    for (std::size_t place = 0; place < kindCount<GraphType>; ++place)
        EXPECT_EQ(
            toUtf8(vxFormatMessage(MessageName::galleryNames + static_cast<int>(place), {})).find("not in resource"),
            std::string::npos)
            << place;
}

}  // namespace
