// The entries from which the user chooses the value of a column: its codes, the rows of another report, or what the
// program adds
#include "engine/edit/list_window.h"
#include "engine/items/drop_down.h"
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/edit/form.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

// The choices of a column are listed in its definition, or they are the rows of another report.
TEST(Choices, areTheSameFromTheDefinitionAndFromAnotherReport) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_choices";
    std::filesystem::create_directories(folder);
    // The temporary stream is destroyed at the end of this statement, so the file is closed and
    // complete before the report looks for it.
    std::ofstream(folder / "colours.orvex")
        << R"(release 10; orvex(units=1) detail(height=9) table(column=(type=char(1) name=code dbname="code"))"
           R"( column=(type=char(9) name=name dbname="name")) data("R", "Red", "G", "Green", null, "None"))";
    const auto column = [](const char* name, int id, const std::string& edit) {
        return " column(name=" + std::string(name) + " band=detail id=" + std::to_string(id) +
               R"( x="1" y="1" width="9" height="4" )" + edit + ")";
    };
    // A tab parts the shown text from its code, and a slash ends the entry. "Green" stands here
    // twice, with the codes G and g, but the expected entries contain it once, with the first
    // code. `null!` gives "None" a null code.
    const auto described = [](const char* name) {
        return " column=(type=char(9) name=" + std::string(name) +
               " dbname=\"x\" values=\"Red\tR/Green\tG/Green\tg/None\tnull!/\")";
    };
    // The five columns differ in their edit style: a drop-down list, an edit field with a code
    // table, another report as the list, a plain edit field and radio buttons. The checks below
    // refer to them by their position in the table, counted from 1.
    const std::string definition = "release 10; orvex(units=1) detail(height=30) table(" + described("list") +
                                   described("field") + described("rows") + described("typed") + described("box") +
                                   R"() data("R", "R", "R", "R", "R"))" + column("list", 1, "ddlb.limit=0") +
                                   column("field", 2, "edit.codetable=yes") +
                                   column("rows", 3, "ddvx.name=colours ddvx.displaycolumn=name ddvx.datacolumn=code") +
                                   column("typed", 4, "edit.limit=9") + column("box", 5, "radiobuttons.columns=1");
    const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
    ASSERT_NE(report, 0);
    EXPECT_EQ(vxDefinitionFaults(report), nullptr);  // it is not a fault that `colours` cannot be found yet
    const Text library = fromUtf8(folder.string());
    const char16_t* const names[] = {library.c_str()};
    vxSetLibrary(report, names, 1);
    vxInstanceInit(report);

    VX_INSTANCE& instance = *findInstance(report);
    // The result is empty for a column without choices, so it must be tested before it is
    // dereferenced. The lambda refers to `instance`, so it must not be called after
    // vxFree(report).
    const auto choicesIn = [&](int number) {
        return choicesOf(instance, *as<VX_GOB_COLUMN>(instance.table->column(number).shownBy), 0);
    };
    for (const int number : {1, 2, 3}) {
        const auto choices = choicesIn(number);
        ASSERT_TRUE(choices) << number;
        // Joined into one string, the entries are checked by one comparison for their number,
        // order, texts and codes.
        std::string entries;
        for (int i = 0; i < choices->count(); ++i) {
            const auto [shown, stored] = choices->entry(i);
            entries += toUtf8(shown) + "=" + (stored.given() ? toUtf8(stored) : "null") + " ";
        }
        EXPECT_EQ(entries, "Red=R Green=G None=null ") << number;
        // shownFor leads from the code to the text, and storedFor leads back. "blue" is not among
        // the entries and comes back unchanged in both directions, so a value outside the list is
        // not lost.
        EXPECT_EQ(choices->shownFor(u"G"), u"Green") << number;
        EXPECT_EQ(choices->storedFor(u"Green"), u"G") << number;
        EXPECT_FALSE(choices->storedFor(u"None").given()) << number;
        EXPECT_EQ(choices->shownFor(u"blue"), u"blue") << number;
        EXPECT_EQ(choices->storedFor(u"blue"), u"blue") << number;
    }
    // Both columns have the same `values` as the others and still offer no choices: the edit style
    // decides, not the attribute alone.
    EXPECT_FALSE(choicesIn(4));
    EXPECT_FALSE(choicesIn(5));

    // The list window gets the address of a name as an integer in the last argument. It answers 1
    // to "Colours" although the file is called colours, so case does not count. It answers 0 to
    // "rows", which names the column and not the report.
    constexpr unsigned isListCalled = 1356;
    for (const auto& [name, answer] : {std::pair(u"Colours", 1), std::pair(u"rows", 0), std::pair(u"", 0)})
        EXPECT_EQ(vxWinProc(vxOpGetChildWindow(report, u"rows"), isListCalled, 0, reinterpret_cast<intptr_t>(name)),
                  answer)
            << toUtf8(name);
    vxFree(report);
}

// The program fills the list of a column. The list must keep its rows when the program changes attributes of this
// column.
TEST(Choices, filledByTheProgramStayWhenTheirColumnChanges) {
    withoutDisplay([] {
        const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_kept_choices";
        std::filesystem::create_directories(folder);
        // Both reports have the same columns and no rows. If a change caused the list to be built
        // afresh from its file, the list would be empty and the Down key would find no "G".
        for (const char* name : {"colours.orvex", "paints.orvex"})
            std::ofstream(folder / name) << "release 10; orvex(units=1) detail(height=20) table("
                                            R"(column=(type=char(1) name=code dbname="code"))"
                                            R"( column=(type=char(9) name=name dbname="name")))";
        const VX_HANDLE compiled = vxCompile(
            uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                table(column=(type=char(9) name=c dbname="c")) data("R") column(name=c band=detail id=1 x="0" y="0" width="90"
                height="20" tabsequence=10 ddvx.name=colours ddvx.displaycolumn=name ddvx.datacolumn=code))",
            nullptr, nullptr, nullptr);
        const std::u16string library = folder.u16string();
        const char16_t* const names[] = {library.c_str()};
        vxSetLibrary(compiled, names, 1);
        const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, vxDefaultProcedure);
        const VX_HANDLE report =
            vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 300, 200, frame, 1, nullptr, compiled);
        vxShowWindow(frame, 1);
        vxSetFocus(report);
        orvexWait(0);
        const VX_HANDLE list = vxOpGetChildWindow(report, u"c");
        // R must stand before G, because the Down key has to lead from one to the other.
        for (const auto& [code, name] : {std::pair(u"R", u"Red"), std::pair(u"G", u"Green")}) {
            const int row = vxOpInsertRow(list, 0, 0);
            vxSetItemString(list, row, 1, code);
            vxSetItemString(list, row, 2, name);
        }
        // No change is undone, so they add up: the last one meets a column that already has three
        // lines, a scroll bar and the list `paints`.
        for (const char16_t* change :
             {u"c.ddvx.lines=3", u"c.ddvx.vscrollbar=yes", u"c.righttoleft=1", u"c.ddvx.displaycolumn=code",
              u"c.ddvx.displaycolumn=name", u"c.ddvx.name=paints", u"c.ddvx.allowedit=yes"}) {
            // Each round starts at R again. Otherwise the second round would begin with the G of
            // the first, and the check could pass without any choice being made.
            vxSetItemString(report, 1, 1, u"R");
            orvexPressKey("Alt+Down");
            vxStgFree(report, vxModify(report, change));
            orvexWait(0);
            orvexPressKey("Alt+Down");
            orvexPressKey("Down");
            std::array<char16_t, 9> code = {};
            vxGetItemString(report, 1, 1, code.data(), int(code.size()), 0, 0);
            EXPECT_EQ(toUtf8(code.data()), "G") << toUtf8(change);
        }
        vxDestroyWindow(frame);
    });
}

// While the list of a column is retrieved, the program gets events of this list. In the last one, the program destroys
// the list.
TEST(Choices, canBeDestroyedInTheLastEventOfTheirRetrieve) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_gone_choices";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "colours.orvex") << "release 10; orvex(units=1) detail(height=20) table("
                                               R"(column=(type=char(1) name=code dbname="code"))"
                                               R"( retrieve="select 'R' as code"))";
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1) detail(height=20)
            table(column=(type=char(9) name=c dbname="c") retrieve="select 'R' as c")
            column(name=c band=detail id=1 x="0" y="0" width="90" height="20" ddvx.name=colours ddvx.displaycolumn=code
            ddvx.datacolumn=code ddvx.autoretrieve=yes))",
        nullptr, nullptr, nullptr);
    const std::u16string library = folder.u16string();
    const char16_t* const names[] = {library.c_str()};
    vxSetLibrary(report, names, 1);
    vxInstanceInit(report);
    const VX_HANDLE transaction =
        vxTransConnect(u"SQLite", u"", u"", u"", (folder / "colours.db").u16string().c_str(), u"", u"", u"");
    vxSetTrans(report, transaction);
    const VX_HANDLE list = vxOpGetChildWindow(report, u"c");
    // The function is registered for the list, so `read` is the list and not the report. The bits
    // of `event` above the lower 16 hold the kind of event. vxFree runs while vxRetrieve is still
    // at work further up the stack, so nothing there may use the list after this event.
    DS_SetNotifyFunc(list, [](VX_HANDLE read, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
        if (event >> 16 == VX_EVENT_RETRIEVE_END) vxFree(read);
    });
    // The report must finish its own retrieve although its list is gone. The next check proves
    // that the event came; without it, the test would also pass if the function had not been
    // called.
    EXPECT_EQ(vxRetrieve(report, nullptr, 0), 1);
    EXPECT_EQ(findInstance(list), nullptr);
    vxFree(report);
    vxTransDisconnect(transaction);
}

TEST(Choices, canBeFoundAndSelectedWithWindowMessages) {
    withoutDisplay([] {
        // The numbers count up from 1025, so `select` is 1031, and after the jump to 1033
        // `selectPrefix` is 1034. A name inserted or moved would change the messages behind it.
        enum { add = 1025, find, count, selection, selectedText, reset, select, findCharacter = 1033, selectPrefix };
        constexpr int findPrefixBehind = 1036;
        const WindowHandle list = makeListWindow(0, 0);
        const auto ask = [&](int message, int word, const char16_t* text = nullptr) {
            return static_cast<int>(sendMessage(list, message, word, reinterpret_cast<std::intptr_t>(text)));
        };
        for (const char16_t* text : {u"Blue", u"Black", u"Red", u"Blue"}) ask(add, 0, text);
        // `answer` is what the message returns, and `selected` is the entry selected afterwards,
        // or -1 for none. The cases share one list, so their order counts: each begins with the
        // selection that the one before it left.
        const struct {
            int message, word;
            const char16_t* text;
            int answer, selected;
        } cases[] = {
            {count, 0, nullptr, 4, -1},          {find, -1, u"Blue", 0, -1},
            {find, 1, u"Blue", 3, -1},           {find, 0, u"", -1, -1},
            {select, 4, nullptr, -1, -1},        {select, 1, nullptr, 0, 1},
            {findCharacter, 'b', nullptr, 3, 1}, {findPrefixBehind, 0, u"bla", -1, 1},
            {findPrefixBehind, 0, u"b", 3, 1},   {findPrefixBehind, 0, u"r", 2, 1},
            {selectPrefix, -1, u"bl", 0, -1},    {selectPrefix, 1, u"Blue", 3, 3},
            {selectPrefix, 3, u"Red", -1, -1},   {select, 2, nullptr, 0, 2},
        };
        // The entries are 0 Blue, 1 Black, 2 Red and 3 Blue. `find` starts behind the entry in
        // `word`: -1 leads to Blue at 0, and 1 leads to Blue at 3. While Black is selected,
        // findPrefixBehind looks behind it and does not start over: "b" gives 3, "r" gives 2, but
        // "bla" gives -1. When selectPrefix finds no "Red" behind entry 3, it also removes the
        // selection. `select` answers 0 on success, not the number of the entry.
        for (const auto& [message, word, text, answer, selected] : cases) {
            EXPECT_EQ(ask(message, word, text), answer) << message << " " << word;
            EXPECT_EQ(ask(selection, 0), selected) << message << " " << word;
        }
        char16_t text[9];
        EXPECT_EQ(ask(selectedText, 0, text), 3);
        EXPECT_EQ(Text(text), u"Red");
        // Without entries there is no selected text: the answer is -1, and the buffer is made
        // empty instead of keeping "Red".
        ask(reset, 0);
        EXPECT_EQ(ask(selectedText, 0, text), -1);
        EXPECT_EQ(text[0], 0);
        destroyWindow(list);
    });
}

// What the user types, and which entry is chosen then: one example for each of the three lists. "·" is a pause of 1.5
// seconds, and "<" is Backspace.
TEST(Choices, areFoundByTypingDespitePausesAndMistakes) {
    withoutDisplay([] {
        // Each row has one example for each of `lists`, in the same order. Typing "aaaa" steps
        // through Apple, Abacus, Apple, Abacus. No entry begins with "db", so "b" starts a new
        // word and finds Bag. In "ac·<b", Backspace still removes the "c" after the pause, which
        // leaves "ab" for Abacus.
        const struct {
            const char *letters, *chosen;
        } cases[][3] = {
            {{"ab", "Abacus"}, {"dornier", "Dornier"}, {"27", "27"}},      // the beginning, or the whole entry
            {{"aaaa", "Abacus"}, {"db", "Bag"}, {"41", "1"}},              // repetition, or a new word without a pause
            {{"a·b", "Banana"}, {"d·b", "Bag"}, {"4·1", "1"}},             // a new word after a pause
            {{"b·anana", "Banana"}, {"d·o·r", "Dornier"}, {"2·8", "28"}},  // pauses within a word
            {{"apples", "Apple"}, {"bags", "Bag"}, {"deu", "DE"}},         // more characters than the entry has
            {{"ab<p", "Apple"}, {"dav<<<bag", "Bag"}, {"4<3", "3"}},       // wrong entry, Backspace, right entry
            {{"bx<an", "Banana"}, {"dix<<ornier", "Dornier"}, {"28<7", "27"}},  // wrong characters, Backspace, rest
            {{"chnerry", "Cherry"}, {"dawvis", "Davis"}, {"277", "27"}},        // one character too many
            {{"quince", "null"}, {"garcia", "null"}, {"5", "null"}},            // an entry that does not exist
            {{"a·banana", "Banana"}, {"da·sack", "Sack"}, {"4·28", "28"}},      // a long new word after a pause
            {{"ac·<b", "Abacus"}, {"dor·<<avis", "Davis"}, {"28·<7", "27"}},    // a pause, then Backspace
        };
        const char* const lists[] = {"Apple/Abacus/Banana/Cherry/", "Adams/Bag/Davis/Dornier/Ibsen/Sack/",
                                     "1/2/3/4/12/27/28/DE/EE/UA/"};
        for (const auto& each : cases)
            for (std::size_t i = 0; i < std::size(lists); ++i) {
                // A new form for each example keeps typed letters from running into the next one.
                // The value starts as null, so "null" is expected where no entry is found.
                const OpenForm form({"char(9)", "ddlb.allowedit=no", std::string("values=\"") + lists[i] + '"'},
                                    "null");
                // "·" takes two bytes in UTF-8, so the letters are decoded before they are
                // compared one by one.
                const Text letters = fromUtf8(each[i].letters);
                for (const char16_t key : letters.view()) {
                    if (key == u'·')
                        orvexWait(1500);
                    else
                        key == u'<' ? void(orvexPressKey("Backspace")) : orvexType(std::u16string(1, key).c_str());
                }
                EXPECT_EQ(form.entered(), each[i].chosen) << each[i].letters;
            }
    });
}
