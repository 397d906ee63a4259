// Random keys, clicks, turns of the wheel and statements, in the examples and in some more reports. After each step,
// every item must hold its previous value, unless the user has typed into this item while it was visible. A text that
// is being typed must still be there. Rows are added and deleted only where a step does this on purpose. Often two
// windows show the same rows, and the user goes from one to the other.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_edit --gtest_filter=RandomWork*
#include "engine/data/data.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/value_text.h"
#include "engine/items/typed_text.h"
#include "engine/layout/looks.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/window/state.h"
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
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "platform/text/encoding.h"
#include "platform/windows/window_record.h"
#include "tests/compiler/statements.h"
#include "tests/given_number.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <algorithm>
#include <array>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <random>
#include <span>
#include <string>

namespace {

constexpr int width = 640, height = 360;

const std::string grid = R"(release 10; orvex(units=1 processing=1 selected.mouse=yes row.resize=1)
    header(height=20) detail(height=20) footer(height=20)
    table(column=(type=char(9) name=kind dbname="kind") column=(type=number name=id dbname="id")
     column=(type=char(9) name=note dbname="note" values="Red~tR/Green~tG/Grey~tY/") column=(type=date name=day dbname="day"))
    data("p", 1, "R", 2026-01-15, "q", 7, "G", null, "p", 2, "R", 2026-01-16, "r", 3, "Y", null, "q", 1, "Y", null)
    text(band=header text="Kind" x="0" y="0" width="90" height="18" name=kind_t)
    text(band=header text="Note" x="200" y="0" width="90" height="18" name=note_t)
    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
    column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20)
    column(band=detail id=3 x="200" y="0" width="90" height="18" tabsequence=30)
    column(band=detail id=4 x="300" y="0" width="90" height="18" tabsequence=40 editmask.mask="yyyy-mm-dd" editmask.spin=yes))";
// Groups that change their order when values are typed
const std::string sortedGroups = R"(release 10; orvex(units=1) header(height=20) detail(height=20)
    table(column=(type=char(9) name=kind dbname="kind") column=(type=number name=id dbname="id")
     column=(type=char(9) name=note dbname="note" values="Red~tR/Green~tG/Grey~tY/") sort="kind A")
    data("p", 1, "R", "q", 7, "G", "p", 2, "R", "r", 3, "Y", "q", 1, "Y", "s", 9, "R", "t", 4, "G", "p", 5, "x")
    group(level=1 by=("kind") sort="sum(id for group 1) D" header.height=20 trailer.height=0)
    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
    column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20)
    column(band=detail id=3 x="200" y="0" width="90" height="18" tabsequence=30))";
const std::string besideEachOther = R"(release 10; orvex(units=1 rows_per_detail=2) header(height=20) detail(height=20)
    table(column=(type=char(9) name=name dbname="name") column=(type=number name=id dbname="id"))
    data("a", 1, "b", 2, "c", 3, "d", 4, "e", 5, "f", 6, "g", 7, "h", 8, "i", 9)
    column(band=detail id=1 name=a1 x="0" y="0" width="60" height="18" tabsequence=10)
    column(band=detail id=2 name=a2 x="70" y="0" width="60" height="18" tabsequence=20)
    column(band=detail id=1 name=b1 row_in_detail=2 x="150" y="0" width="60" height="18" tabsequence=30)
    column(band=detail id=2 name=b2 row_in_detail=2 x="220" y="0" width="60" height="18" tabsequence=40))";
// Fields beside and below a nested report, which grows with its rows
const std::string aroundReports = R"(release 10; orvex(units=1) header(height=20) detail(height=90 height.autosize=yes)
    table(column=(type=char(60) name=kind dbname="kind") column=(type=number name=id dbname="id") column=(type=char(9) name=note dbname="note"))
    data("p", 1, "R", "q", 7, "G", "p", 2, "R", "r", 3, "Y", "q", 1, "Y")
    column(band=detail id=1 x="0" y="0" width="90" height="18" height.autosize=yes tabsequence=10)
    column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20)
    report(band=detail name=inner dataobject="employee_list" x="0" y="24" width="300" height="30" height.autosize=yes border="2" slideup=allabove)
    column(band=detail id=3 x="0" y="60" width="90" height="18" tabsequence=30 slideup=allabove))";
// A text of several lines, a spin field, a calendar, three lists, a check box and radio buttons
const std::string everyEdit = R"(release 10; orvex(units=1) header(height=20) detail(height=64)
    table(column=(type=char(60) name=note dbname="note") column=(type=number name=id dbname="id")
     column=(type=date name=day dbname="day") column=(type=char(9) name=color dbname="color" values="Red~tR/Green~tG/")
     column=(type=char(9) name=size dbname="size" values="Small~tS/Tall~tT/Wide~tW/")
     column=(type=number name=seller dbname="seller") column=(type=char(1) name=paid dbname="paid")
     column=(type=char(1) name=way dbname="way" values="&Air~tA/&Sea~tS/"))
    data("one", 1, 2026-01-15, "R", "S", 1, "Y", "A", "two", 2, 2026-02-28, "G", "T", 2, "N", "S",
     "three", 3, 2026-03-01, "B", "W", 3, "Y", "A", "four", 4, 2024-02-29, "R", "X", 4, "N", "S",
     "five", 5, 2026-12-31, "G", "S", 1, "Y", "A", "six", 6, 2025-12-31, "R", "T", 2, "N", "S")
    column(band=detail id=1 x="0" y="0" width="140" height="60" tabsequence=10 edit.autovscroll=yes edit.vscrollbar=yes)
    column(band=detail id=2 x="150" y="0" width="80" height="18" tabsequence=20 editmask.mask="###0" editmask.spin=yes
     editmask.spinincr=2 editmask.spinrange="0~~50")
    column(band=detail id=3 x="240" y="0" width="110" height="18" tabsequence=30 editmask.mask="yyyy-mm-dd"
     editmask.ddcalendar=yes editmask.spin=yes)
    column(band=detail id=4 x="360" y="0" width="90" height="18" tabsequence=40 ddlb.allowedit=yes ddlb.sorted=yes)
    column(band=detail id=5 x="460" y="0" width="90" height="18" tabsequence=50 ddlb.showlist=yes)
    column(band=detail id=6 x="150" y="30" width="130" height="18" tabsequence=60 ddvx.name=employee_list
     ddvx.displaycolumn=name ddvx.datacolumn=id ddvx.allowedit=yes ddvx.lines=3)
    column(band=detail id=7 x="290" y="30" width="60" height="18" tabsequence=70 checkbox.text="P&aid" checkbox.on="Y"
     checkbox.off="N")
    column(band=detail id=8 x="360" y="30" width="140" height="18" tabsequence=80 radiobuttons.columns=2))";

// Rows that are higher than the window. Their height may depend on their contents, and they may be below the header of
// a group.
std::string tallRows(const std::string& detail, const std::string& groups) {
    return "release 10; orvex(units=1) header(height=20) detail(" + detail + R"()
    table(column=(type=char(9) name=kind dbname="kind") column=(type=number name=id dbname="id")
     column=(type=char(200) name=note dbname="note"))
    data("p", 1, "one", "p", 2, "two and some more words", "q", 3, "three", "r", 4, "", "r", 5, "five"))" +
           groups + R"(
    column(band=detail id=1 x="0" y="4" width="90" height="18" tabsequence=10)
    column(band=detail id=2 x="100" y="200" width="90" height="18" tabsequence=20 editmask.mask="####0")
    column(band=detail id=3 x="0" y="390" width="90" height="18" height.autosize=yes tabsequence=30)
    column(band=detail id=1 x="200" y="440" width="90" height="18" tabsequence=40))";
}
const std::string group = R"(group(level=1 by=("kind") header.height=90 trailer.height=20))";
// A list, and below it a form with the same rows. The user chooses a row in either of them, and the buttons of the form
// go to other rows, insert rows and delete them.
const std::string rowsOfPair =
    R"(table(column=(type=char(20) name=name dbname="name") column=(type=number name=id dbname="id")
     column=(type=date name=day dbname="day") column=(type=char(1) name=paid dbname="paid")
     column=(type=char(1) name=way dbname="way" values="&Air~tA/&Sea~tS/") column=(type=number name=seller dbname="seller"))
    data("Ann", 1, 2026-01-15, "Y", "A", 1, "Bob", 2, 2026-02-28, "N", "S", 2, "Cid", 3, 2026-03-01, "Y", "A", 3,
     "Dan", 4, 2024-02-29, "N", "S", 4, "Eve", 5, 2026-12-31, "Y", "A", 1, "Flo", 6, 2025-12-31, "N", "S", 2))";
const std::string listOfPair = "release 10; orvex(units=1) header(height=20) detail(height=20) " + rowsOfPair + R"(
    column(band=detail id=1 x="0" y="0" width="140" height="18" tabsequence=10)
    column(band=detail id=2 x="150" y="0" width="60" height="18" tabsequence=20)
    column(band=detail id=4 x="220" y="0" width="90" height="18" tabsequence=30 checkbox.text="&Paid" checkbox.on="Y" checkbox.off="N")
    column(band=detail id=3 x="320" y="0" width="90" height="18" tabsequence=40)
    column(band=detail id=5 x="420" y="0" width="60" height="18" tabsequence=50)
    column(band=detail id=6 x="490" y="0" width="60" height="18" tabsequence=60))";
const std::string formOfPair = "release 10; orvex(units=1) header(height=30) detail(height=300) " + rowsOfPair + R"(
    button(band=header text="&New" x="0" y="0" width="60" height="26" action="11" enabled=yes)
    button(band=header text="&Delete" x="70" y="0" width="60" height="26" action="10" enabled=yes)
    button(band=header text="<" x="140" y="0" width="30" height="26" action="5" enabled=yes)
    button(band=header text="&>" x="180" y="0" width="30" height="26" action="4" enabled=yes)
    column(band=detail id=1 x="0" y="0" width="140" height="18" tabsequence=10)
    column(band=detail id=2 x="0" y="30" width="60" height="18" tabsequence=20)
    column(band=detail id=3 x="0" y="60" width="110" height="18" tabsequence=30 editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes)
    column(band=detail id=4 x="0" y="90" width="90" height="18" tabsequence=40 checkbox.text="&Paid" checkbox.on="Y" checkbox.off="N")
    column(band=detail id=5 x="0" y="120" width="140" height="18" tabsequence=50 radiobuttons.columns=2)
    column(band=detail id=6 x="0" y="150" width="130" height="18" tabsequence=60 ddvx.name=employee_list
     ddvx.displaycolumn=name ddvx.datacolumn=id ddvx.lines=3))";

class RandomWork {
public:
    RandomWork(const std::string& example, VX_HANDLE transaction, unsigned seed) : random_(seed) {
        const bool isFile = !example.starts_with("release");
        std::ifstream file("examples/" + example + ".orvex");
        std::string text = isFile ? std::string((std::istreambuf_iterator<char>(file)), {}) : example;
        if (const std::size_t select = text.find(" retrieve=\""); below(3) == 0 && select != text.npos)
            text.insert(select, " retrieve.asneeded=yes");
        // Sometimes another window shows the same rows.
        const bool isShared = below(3) == 0 || example == listOfPair;
        frame_ = vxMakeWindow(u"", width, isShared ? 2 * height : height, vxDefaultProcedure);
        static constexpr std::uint32_t styles[] = {styleSplits, 0, 0, styleList, 0};
        const std::uint32_t style = 0x50300000 | styles[seed % std::size(styles)];
        const auto show = [&](const std::string& definition, int top) {
            report_ = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
            const char16_t* const folder = u"examples";
            vxSetLibrary(report_, &folder, 1);
            vxSetTrans(report_, transaction);
            return vxCreateWindow(nullptr, nullptr, style, 0, top, width, height, frame_, 1, nullptr, report_);
        };
        other_ = isShared ? show(example == listOfPair ? formOfPair : text, height) : 0;
        otherReport_ = report_;
        window_ = show(text, 0);
        if (isShared) vxShareData(window_, other_);
        vxShowWindow(frame_, 1);
        vxSetFocus(window_);
        const double number = 17;
        const VX_ARG_VALUE argument = {2, -1, &number};
        const VX_ARG_VALUES arguments = {1, &argument};
        if (isFile) vxRetrieve(window_, text.find("arguments=") != text.npos ? &arguments : nullptr, 1);
        orvexWait(0);
    }
    ~RandomWork() { vxDestroyWindow(frame_); }
    RandomWork(const RandomWork&) = delete;
    RandomWork& operator=(const RandomWork&) = delete;

    // Does one random step. Returns false if something is wrong afterwards, and reports the last steps.
    bool step() {
        const auto before = values();
        const Typed typed = beingTyped();
        const Place place = current();
        loses_ = changesStyle_ = isTyping_ = mayWrite_ = isSaved_ = false;
        free_ = {};
        deleted_ = 0;
        done_.push_back(act());
        lookBetweenMessages();  // check before anything is painted, too
        orvexWait(0);
        lookBetweenMessages();
        if (done_.size() > 12) done_.pop_front();
        std::string mistake = std::exchange(misplaced_, {});
        if (mistake.empty() && done_.back().starts_with(lost)) mistake = "nothing of it arrived";
        if (mistake.empty()) mistake = mistakeAfter(before, typed, place);
        if (mistake.empty()) return true;
        std::string steps;
        for (const std::string& done : done_) steps += "\n    " + done;
        ADD_FAILURE() << mistake << steps;
        return false;
    }
    // The program destroys the column of the current item while the window is hidden. The report makes another item
    // current only when it is painted. Until then, there is no current item.
    void end() {
        const VX_GOB_COLUMN* column = currentColumn(instance());
        const std::string name = column ? toUtf8(column->name) : "";
        vxShowWindow(frame_, 0);
        if (!name.empty()) vxStgFree(window_, vxModify(window_, fromUtf8("destroy " + name).c_str()));
        lookBetweenMessages();
        vxShowWindow(frame_, 1);
        orvexWait(0);
        lookBetweenMessages();
        EXPECT_EQ(misplaced_, "") << "destroy " << name;
    }

private:
    struct Place {
        RowId row = 0;
        int column = 0;
        friend auto operator<=>(const Place&, const Place&) = default;
    };
    struct Typed {
        Place place;
        bool isModified = false;
        Text text;
    };

    VX_INSTANCE& instance() const { return *findInstance(report_); }
    // Whether both windows still show the same rows. A crosstab gets rows of its own when it is retrieved.
    bool showSame() const { return other_ && findInstance(otherReport_)->rows.set == instance().rows.set; }
    int below(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

    Place current() const {
        VX_INSTANCE& instance = this->instance();
        const int row = currentRow(instance);
        const VX_GOB_COLUMN* column = currentColumn(instance);
        if (!column || row < 0 || row >= instance.rows.set->count()) return {};
        return {instance.rows.set->rows()[static_cast<std::size_t>(row)], column->column};
    }
    Typed beingTyped() const {
        VX_INSTANCE& instance = this->instance();
        return {current(), editState(instance).isModified, vxGetEditText(instance)};
    }
    std::map<Place, Text> values() const {
        std::map<Place, Text> all;
        const RowSet& rows = *instance().rows.set;
        for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered})
            for (const RowId row : rows.rows(buffer))
                for (int column = 1; column <= rows.columnCount(); ++column) all[{row, column}] = text({row, column});
        return all;
    }
    Text text(Place place) const {
        const RowSet& rows = *instance().rows.set;
        return vxValueToPlainText(rows.value(place.row, place.column), rows.type(place.column));
    }
    bool holds(Place place, const Text& typed) const {
        VX_INSTANCE& instance = this->instance();
        const auto value =
            typed.given() && typed != u"" ? readTypedText(typed, instance.table->column(place.column)) : Value();
        return value && vxValueToPlainText(*value, instance.rows.set->type(place.column)) == text(place);
    }
    bool isAllowed(const Typed& typed) const {
        const VX_COLUMN_DESC& column = instance().table->column(typed.place.column);
        return !column.validation && readTypedText(typed.text, column);
    }
    // Whether the user chooses the values of this column, as in a list or with a check box, instead of typing them.
    bool isChosen(int number) const {
        const auto* column = as<VX_GOB_COLUMN>(instance().table->column(number).shownBy);
        return column && !as<TypedEdit>(column->edit);
    }

    // Checks the states of the current item that are described at the top of engine/edit/state.h.
    void lookBetweenMessages() {
        for (const VX_HANDLE report : {report_, otherReport_}) {
            if (report == 0) continue;
            VX_INSTANCE& instance = *findInstance(report);
            const EditState& state = editState(instance);
            const bool isToCome = state.itemToChoose != EditState::ItemToChoose::none;
            const bool runs = state.staysInItem || state.setsText || state.tellsItemChanged || state.tellsRowChanged ||
                              state.beingChecked.given() || state.worksForButton || state.reloads ||
                              state.lastClick.row != 0 || state.lastClick.column != 0 ||
                              state.key.systemCharacter != 0 || state.notice == EditState::Notice::running;
            if (state.isModified && !currentColumn(instance)) misplaced_ = "a text is typed in no field";
            if (isToCome && state.item.row >= 0) misplaced_ = "an item is current while one is still to come";
            if (runs) misplaced_ = "something runs between two messages";
        }
    }
    std::string mistakeAfter(const std::map<Place, Text>& before, const Typed& typed, Place place) const {
        VX_INSTANCE& instance = this->instance();
        const auto name = [](Place at) {
            return "row id " + std::to_string(at.row) + " column " + std::to_string(at.column);
        };
        const Place now = current();
        const auto after = values();
        for (const auto& [at, text] : before)
            if (!after.contains(at) && at.row != deleted_) return "nobody deleted " + name(at);
        for (const auto& [at, text] : after) {
            const auto old = before.find(at);
            if (old == before.end() || old->second == text || at == free_) continue;
            if (isChosen(at.column) && (at == place || at == now)) continue;
            // After a save that keeps the marks, new rows still count as new. So the next save inserts them again, and
            // the database gives them other numbers.
            if (isSaved_ && (old->second.empty() || instance.table->column(at.column).isIdentity)) continue;
            if (at == typed.place && (typed.isModified || isTyping_ || mayWrite_)) continue;
            return "nobody changed " + name(at) + " from " + toUtf8(old->second) + " to " + toUtf8(text);
        }
        const EditState& state = editState(instance);
        if (typed.isModified && !loses_ && after.contains(typed.place) && typed.place != free_ && !isTyping_) {
            const bool isShown = now == typed.place && typed.text == textOfItem(instance),
                       isStored = isShown || holds(typed.place, typed.text),
                       isInEdit = now == typed.place && (mayWrite_ || vxGetEditText(instance) == typed.text) &&
                                  (state.isModified || (mayWrite_ && isChosen(now.column))),
                       isInOther = other_ && editState(*findInstance(otherReport_)).isModified &&
                                   // If the other window has refused the text when the user left it, the text is still
                                   // in its field there.
                                   vxGetEditText(*findInstance(otherReport_)) == typed.text;
            // An invalid text is lost if the program hides its row. A text can be invalid in a mask even if its column
            // could store it.
            const auto* column = as<VX_GOB_COLUMN>(instance.table->column(typed.place.column).shownBy);
            const bool isHidden = instance.rows.set->positionOf(typed.place.row, RowBuffer::primary) < 0,
                       isRefusedByMask = isHidden && column && as<EditMask>(column->edit);
            // The new mask may be too short for the text, or the column may have become a check box.
            const bool isRefused =
                (changesStyle_ || mayWrite_ || isHidden || isChosen(typed.place.column)) && !isAllowed(typed);
            // The user has clicked a check box that shows the same item. This has replaced the typed text.
            const bool isTicked = now == typed.place && as<MarkEdit>(currentColumn(instance)->edit);
            if (!isStored && !isInEdit && !isInOther && !isRefused && !isRefusedByMask && !isTicked)
                return "what was typed is gone (" + name(now) + (state.isModified ? " typed " : " ") +
                       toUtf8(vxGetEditText(instance)) + "): " + toUtf8(typed.text) + " in " + name(typed.place) +
                       ", which holds " + toUtf8(text(typed.place));
        }
        const bool hasMask = state.editor && maskOf(state.editor->window);  // the mask may be too short for the text
        if (!state.isModified && now.row != 0 && !hasMask && !holds(now, vxGetEditText(instance)) &&
            vxGetEditText(instance) != textOfItem(instance))
            return "the edit shows " + toUtf8(vxGetEditText(instance)) + " and not what is in " + name(now);
        if (now.row != 0 && state.row != now.row) return "another row is current than the one that is seen";
        if (!hasLines(typed.text) && typesUnseenLine()) return "a line that nobody sees is typed";
        const std::string placed = placeOfEdit();
        return placed.empty() ? oldPicture() : placed;
    }
    // Scaled pictures, and charts that are painted in parts, get slightly different colors in a few places. This does
    // not count.
    static bool differs(std::span<const std::uint32_t> line, std::span<const std::uint32_t> other) {
        constexpr int little = 8, much = 48, few = 40;
        int count = 0;
        for (std::size_t x = 0; x < line.size(); ++x)
            for (int shift = 0; line[x] != other[x] && shift < 24; shift += 8) {
                const int by = std::abs(int(line[x] >> shift & 0xFF) - int(other[x] >> shift & 0xFF));
                if (by >= much || (by >= little && ++count > few)) return true;
            }
        return false;
    }
    // Compares the window with one that is painted completely anew. Returns what is wrong, or an empty text.
    std::string oldPicture() const {
        const PixelSurface& surface = *findWindow(topLevelOf(windowOf(instance())))->surface;
        Bitmap shown = surface.bitmap();
        invalidateReport(instance());
        orvexWait(0);
        const Bitmap& now = surface.bitmap();
        // Compare the pictures only in long runs, and not after a change of style. What is repainted after such a
        // change is checked by tests/window/changes.cpp.
        if (changesStyle_ || !std::getenv("ORVEX_STEPS")) return "";
        // Leave out the current item and its frame. If a column with a list is aligned to the right, the text of the
        // current item can be at the left until it is painted again.
        const auto item = instance().richTextView  // rich text reports draw no frames
                              ? std::nullopt
                              : vxItemEditRect(instance(), currentItem(instance()), paneOfEdit(), false);
        const Point report = toClient(frame_, toScreen(windowOf(instance()), {}));
        const Rect framed = item ? intersection(item->grownBy(2).movedBy(report), now.area()) : Rect();
        for (int y = framed.top; y < framed.bottom; ++y)
            std::copy(now.row(y) + framed.left, now.row(y) + framed.right, shown.row(y) + framed.left);
        std::vector<int> lines;
        for (int y = 0; y < now.height; ++y)
            if (differs({shown.row(y), std::size_t(now.width)}, {now.row(y), std::size_t(now.width)}))
                lines.push_back(y);
        constexpr std::size_t atEdgesOfRows = 6;  // adjacent rows may draw over each other's last pixels
        if (lines.size() > atEdgesOfRows)
            return "the window shows an old picture from line " + std::to_string(lines.front());
        return "";
    }
    static bool hasLines(const Text& text) { return text.view().find(u'\n') != std::u16string_view::npos; }
    // Whether the user has typed a line break into a field that shows one line.
    bool typesUnseenLine() const {
        VX_INSTANCE& instance = this->instance();
        const VX_GOB_COLUMN* column = currentColumn(instance);
        if (!editState(instance).isModified || !column || !as<TypedEdit>(column->edit)) return false;
        if (instance.richTextView) return !column->multiLine && hasLines(vxGetEditText(instance));
        const EvaluationRow scope(instance, currentRow(instance));
        const int line = fontOf(instance, column->font)->metrics().height;
        return !column->heightAutosize && numberOf(instance, column->height) < 2 * line &&
               hasLines(vxGetEditText(instance));
    }
    Pane paneOfEdit() const { return editState(instance()).isInRightPane ? Pane::right : Pane::left; }
    std::string placeOfEdit() const {
        VX_INSTANCE& instance = this->instance();
        const EditState& state = editState(instance);
        if (state.isHidden || !state.editor || !state.editor->window) return "";
        auto item = vxItemEditRect(instance, currentItem(instance), paneOfEdit(), true);
        // An empty item may have less height than its edit.
        if (item) item->bottom += state.editor->font->metrics().height;
        const Rect edit = windowRect(state.editor->window).movedBy(toClient(windowOf(instance), {}));
        const bool isSeen = meet(edit, clientRect(windowOf(instance)));
        return !isSeen || (item && meet(*item, edit)) ? "" : "the edit stands where its item is not";
    }

    std::string act() {
        switch (opened() && below(3) == 0 ? 7 : below(14)) {
            case 0:
            case 1:
            case 2:
            case 3:
                return type();
            case 4:
            case 5:
                return press();
            case 6:
                return below(3) ? press() : pressByLetter();
            case 7:
                return click();
            case 8: {
                const int steps = below(9) - 4;
                orvexMouse(window_, below(width), below(height), "wheel", steps);
                return "wheel " + std::to_string(steps);
            }
            case 9:
                return showSame() && below(2) ? goElsewhere() : modify();
            case 10:
                return drag();
            case 11:
                return below(3) ? press() : ask();
            default:
                return call();
        }
    }
    // Whether typed characters have to arrive in the current item: it is a text field with enough room, in a window
    // that shows rows.
    bool takesLetters() {
        VX_INSTANCE& instance = this->instance();
        const VX_GOB_COLUMN* column = currentColumn(instance);
        const auto* field = column ? as<EditField>(column->edit) : nullptr;
        // An open list or document gets the typed characters instead.
        const bool isWithin = opened() || editState(instance).placed;
        if (!field || field->displayOnly || field->limit > 0 || instance.readOnly || instance.print.preview ||
            instance.richTextView || isWithin || focusWindow() == 0)
            return false;
        const EditState& state = editState(instance);
        // No item gets typed characters after a click beside all items, or while stray typing is discarded.
        if (state.clickedBesideItems || state.strayTypingAt.at != 0) return false;
        RowGeometry& rows = geometryOf(instance);
        const RowLine line = rows.lineOf(currentItem(instance).row);
        const auto area = vxItemEditRect(instance, currentItem(instance), paneOfEdit(), false);
        // An item may be below the end of its row, where it is not visible.
        const int bottom = vxBandYToClient(instance, instance.detail, line.top) + line.height;
        constexpr int little = 40;
        return area && area->top < bottom && canBeEdited(instance, *column, currentRow(instance)) &&
               rows.seenHeight() > little;
    }
    std::string type() {
        static constexpr std::array texts = {"d", "x7", "Red", "s", "a b"},
                                    numbers = {"3", "12", "20260115", "0.5", "-3"};
        // Without a current field, letters would press buttons, so digits are typed.
        const VX_GOB_COLUMN* column = instance().print.preview ? nullptr : currentColumn(instance());
        const bool isText = column && instance().table->column(column->column).type == ColumnType::text;
        const bool suits = !column || below(8) != 0;
        const std::string typed = (isText == suits ? texts : numbers)[static_cast<std::size_t>(below(texts.size()))];
        isTyping_ = true;
        const bool arrives = takesLetters();
        const Place before = current();
        orvexType(fromUtf8(typed).c_str());
        const bool hasArrived = current() != before || editState(instance()).isModified;
        return std::string(arrives && !hasArrived ? lost : "type ") + typed;
    }
    // Puts a text on the clipboard, as another application would. The text may contain tabs and line ends.
    void copyElsewhere() {
        static constexpr std::array copied = {u"Ahlgren\n", u"\r\n12\r\n", u"a\tb\r\nc", u"plain"};
        setClipboardText(copied[static_cast<std::size_t>(below(copied.size()))]);
    }
    std::string press() {
        static constexpr std::array keys = {
            "Tab",  "Tab",       "Shift+Tab", "Enter",  "Up",     "Down",     "PageUp", "PageDown",      "Home",
            "End",  "Ctrl+Home", "Ctrl+End",  "Esc",    "F4",     "Alt+Down", "Left",   "Right",         "Space",
            "Down", "Delete",    "Backspace", "Tab",    "Ctrl+A", "Esc",      "Esc",    "Ctrl+PageDown", "F4",
            "F4",   "Up",        "Ctrl+C",    "Ctrl+X", "Ctrl+V", "Ctrl+Z"};
        const std::string key = keys[static_cast<std::size_t>(below(keys.size()))];
        loses_ = key == "Esc";
        isTyping_ = key == "Delete" || key == "Backspace" || key == "Space" || key == "Ctrl+X" || key == "Ctrl+V" ||
                    key == "Ctrl+Z";
        const bool steps = (key == "Left" || key == "Right") && current().column && isChosen(current().column);
        const bool isInList = isListOpen(instance()) && (key.starts_with("Page") || key == "Home" || key == "End");
        // These keys may type a line break or choose another entry.
        mayWrite_ = key == "Enter" || key == "Up" || key == "Down" || steps || isInList;
        // Users who are quick press the next key before anything is painted.
        const bool isQuick = below(4) == 0;
        const Place before = current();
        if (isQuick) orvexPressKey("Tab");
        if (current() != before) loses_ = isTyping_ = mayWrite_ = false;
        if (key == "Ctrl+V" && below(2)) copyElsewhere();
        orvexPressKey(key.c_str());
        return (isQuick ? "keys Tab " : "key ") + key;
    }
    std::string click() {
        const auto [x, y] = wherePeopleClick();
        const WindowHandle report = windowOf(instance()), hit = windowAt(toScreen(report, {x, y}));
        if (other_ && (hit == other_ || parentOf(hit) == other_)) return "no click in the other window";
        const auto* button = hit == report ? as<VX_GOB_BUTTON>(vxHitTest(instance(), {x, y}).object) : nullptr;
        if (button && !mayPress(*button)) return "no click on a button";
        const int kind = button ? 2 : below(6);
        const char* what = kind == 0 ? "double" : kind == 1 ? "right" : "click";
        // A click may change the current item if it hits an open list, or a field with a mask, which can have buttons
        // for the next and the previous value.
        mayWrite_ = kind != 1 && hit != 0 && (isOpened(hit) || maskOf(hit));
        // The first click of a double click closes an open list. The second one hits the item that the list has
        // covered, and may change it.
        isTyping_ = kind == 0 && isOpened(hit);
        orvexMouse(window_, x, y, what, 0);
        return std::string(what) + " " + std::to_string(x) + " " + std::to_string(y);
    }
    // Drags whatever is there: a column or its edge, cells, the edge of a row, the split bar, a text in the edit.
    std::string drag() {
        const int header = 20, top = below(2) ? below(header) : below(height);
        const Point from = {below(width), top}, to = {below(width), below(2) ? top : below(height)};
        const WindowHandle hit = windowAt(toScreen(window_, from));
        if (opened() || (hit != window_ && parentOf(hit) != window_)) return "no drag there";
        if (as<VX_GOB_BUTTON>(vxHitTest(instance(), from).object)) return "no drag of a button";
        mayWrite_ = maskOf(hit) != nullptr;
        orvexMouse(window_, from.x, from.y, "down", 0);
        if (const Place pressed = current(); pressed.column && isChosen(pressed.column)) free_ = pressed;
        orvexMouse(window_, to.x, to.y, "move", 0);
        orvexMouse(window_, to.x, to.y, "up", 0);
        return "drag " + std::to_string(from.x) + " " + std::to_string(from.y) + " " + std::to_string(to.x) + " " +
               std::to_string(to.y);
    }
    // Enters conditions in query mode, which replace the rows for a while. Afterwards all rows must be back.
    std::string ask() {
        const auto inQueryMode = [&](const char16_t* isSo) {
            vxStgFree(window_, vxModify(window_, (std::u16string(u"orvex.querymode=") + isSo).c_str()));
            // Entering query mode clears the current item, and leaving it restores the item. Check the item's states
            // right after both.
            lookBetweenMessages();
        };
        std::string done = "ask:";
        inQueryMode(u"yes");
        for (int left = 1 + below(6); left > 0 && instance().queryMode; --left) {
            done += " " + (below(2) ? type() : below(3) ? press() : click()) + ",";
            orvexWait(0);
        }
        inQueryMode(u"no");
        // Query mode cannot be left while the last condition is invalid.
        for (int left = 2; left > 0 && instance().queryMode; --left) {
            orvexPressKey("Esc");  // the first Esc may only close a menu
            inQueryMode(u"no");
        }
        loses_ = isTyping_ = mayWrite_ = false;
        return done;
    }
    // Returns whether this test may press a button. It only does so in reports that need no database.
    bool mayPress(const VX_GOB_BUTTON& button) {
        constexpr std::int32_t deletes = 10;
        const int action = numberOf(instance(), button.action), count = instance().rows.set->count();
        if (!other_ || instance().table->dataSource != VX_TABLE::DataSource::none || count < 4) return false;
        // Use currentRow() and not current(). After a click on a name that cannot be edited, a row is current, but no
        // item.
        if (const int row = currentRow(instance()); action == deletes && row >= 0)
            deleted_ = instance().rows.set->rows()[static_cast<std::size_t>(row)];
        return true;
    }
    std::string pressByLetter() {
        std::vector<const VX_GOB_BUTTON*> buttons;
        forEachObject(instance(), [&](VX_GOB& object) {
            const auto* button = as<VX_GOB_BUTTON>(&object);
            if (button && vxEvalStringAttr(instance(), button->text).view().starts_with(u'&'))
                buttons.push_back(button);
        });
        if (buttons.empty()) return press();
        const VX_GOB_BUTTON& button = *buttons[static_cast<std::size_t>(below(int(buttons.size())))];
        if (!mayPress(button)) return "no press of a button";
        const std::string key = "Alt+" + toUtf8(vxEvalStringAttr(instance(), button.text)).substr(1, 1);
        orvexPressKey(key.c_str());
        return "key " + key;
    }
    // Goes to the other window with a click somewhere in it.
    std::string goElsewhere() {
        const int x = below(width), y = below(height);
        std::swap(window_, other_);
        std::swap(report_, otherReport_);
        const bool isButton = as<VX_GOB_BUTTON>(vxHitTest(instance(), {x, y}).object);
        const WindowHandle hit = windowAt(toScreen(window_, {x, y}));
        if (isButton || (hit != window_ && parentOf(hit) != window_)) {
            vxSetFocus(window_);
            return "focus to the other window";
        }
        orvexMouse(window_, x, y, "click", 0);
        if (const WindowHandle focus = focusWindow(); focus != window_ && parentOf(focus) != window_) {
            std::swap(window_, other_);  // the typed text was refused, so its field has the focus again
            std::swap(report_, otherReport_);
            return "click into the other window in vain";
        }
        const EditState& state = editState(instance());
        // The click may have hit a button of a field with a mask, which changes the value.
        mayWrite_ = state.editor && maskOf(state.editor->window);
        return "click into the other window " + std::to_string(x) + " " + std::to_string(y);
    }
    // The open list, calendar or menu; 0 for none
    WindowHandle opened() const {
        for (const auto& [handle, window] : allWindows())
            if (isOpened(handle)) return handle;
        return 0;
    }
    bool isOpened(WindowHandle window) const {
        const WindowRef record = findWindow(window);
        return record && !record->parent && record->visible && window != frame_;
    }
    Point wherePeopleClick() {
        const EditState& state = editState(instance());
        const bool isShown = !state.isHidden && state.editor && state.editor->window;
        const WindowHandle above = opened() ? opened() : isShown ? state.editor->window : 0;
        if (!above || below(3) == 0) return {below(width), below(height)};
        const Rect area = windowRect(above).movedBy(toClient(windowOf(instance()), {}));
        constexpr int arrow = 20;  // the arrow button of a closed list
        return {area.left + below(area.width() + arrow), area.top + below(area.height())};
    }
    std::string anyColumn() {
        std::vector<std::string> names;
        forEachObject(instance(), [&](VX_GOB& object) {
            if (as<VX_GOB_COLUMN>(&object)) names.push_back(toUtf8(object.name));
        });
        return names.empty() ? "none" : names[static_cast<std::size_t>(below(int(names.size())))];
    }
    std::string modify() {
        static constexpr std::array ofColumn = {"visible=0",     "visible=1",      "visible=1",      "protect=0",
                                                "protect=0",     "protect=1",      "width=90",       "tabsequence=10",
                                                "tabsequence=0", "tabsequence=30", "alignment=\"1\""};
        static constexpr std::array ofReport = {"zoom=100",
                                                "zoom=80",
                                                "detail.height=40",
                                                "header.height=20",
                                                "print.preview=no",
                                                "print.preview=no",
                                                "print.preview=no",
                                                "print.preview=yes",
                                                "print.margin.left=20",
                                                "horizontalscrollsplit=250",
                                                "horizontalscrollsplit=0",
                                                "horizontalscrollposition=60",
                                                "horizontalscrollposition2=90"};
        // If rows are side by side, each column has several objects, which must stay alike. So change none of them.
        std::string statement = below(2) || instance().rowsPerDetail > 1
                                    ? "orvex." + std::string(ofReport[static_cast<std::size_t>(below(ofReport.size()))])
                                    : anyColumn() + "." + ofColumn[static_cast<std::size_t>(below(ofColumn.size()))];
        if (below(4) == 0 && instance().rowsPerDetail < 2) {  // any attribute of a column
            changesStyle_ = true;
            const auto entries = schemaOf(columnTable).entries();
            const AttributeEntry& entry = entries[static_cast<std::size_t>(below(int(entries.size())))];
            const std::vector<std::string> samples = samplesOf(entry);
            if (!samples.empty())
                statement = anyColumn() + "." + entry.name + "=" +
                            samples[static_cast<std::size_t>(below(int(samples.size())))];
        }
        vxStgFree(window_, vxModify(window_, fromUtf8(statement).c_str()));
        return "modify " + statement;
    }
    std::string call() {
        const VX_HANDLE report = other_ && below(2) ? other_ : window_;
        const int count = vxOpRowCount(window_), row = count > 0 ? 1 + below(count) : 0;
        const int column = 1 + below(instance().rows.set->columnCount());
        const std::string direction = below(2) ? " A" : " D";
        const std::string name = toUtf8(instance().table->column(column).name);
        // If rows are side by side, each column has several objects, which must stay alike. So don't resize or move a
        // single one of them.
        const bool isAlone = instance().rowsPerDetail < 2;
        const auto* shown = as<VX_GOB_COLUMN>(instance().table->column(column).shownBy);
        switch (below(isAlone ? 16 : 14)) {
            case 12: {
                const int format = 1 + below(VX_SAVE_ENHANCED_METAFILE);
                return "file " + std::to_string(format) + ": " +
                       std::to_string(vxOpSaveAs(report, u"saved_on_the_way", format, 0));
            }
            case 13:
                vxStgFree(report, vxDescribe(report, u"orvex.syntax"));
                vxStgFree(report, vxModify(report, u"orvex.print.filename=\"printed.pdf\""));
                return "print " + std::to_string(vxPrintObject(report, 0, 0));
            case 11:
                isSaved_ = true;
                return "save " + std::to_string(vxOpUpdate(report, below(2), below(2)));
            case 10: {
                const int high = 20 * below(4);
                vxSetDetailHeight(window_, row, row, high);
                return "height of row " + std::to_string(row) + " " + std::to_string(high);
            }
            case 14:
                if (!shown || !as<EditField>(shown->edit)) return "fit nothing";  // radio buttons would overlap
                vxFitColumn(window_, column, 5, 0, nullptr);
                return "fit column " + std::to_string(column);
            case 15: {
                const std::string object = anyColumn(), band = below(4) ? "detail" : "header";
                if (const Typed typed = beingTyped(); typed.isModified && !isAllowed(typed)) return "move nothing";
                vxPosition(window_, fromUtf8(object).c_str(), fromUtf8(band).c_str(), 1);
                return "move " + object + " to " + band;
            }
            case 0:
                vxOpSetSort(report, fromUtf8(name + direction).c_str());
                vxOpSort(report);
                return "sort " + name + direction;
            case 1: {
                const std::string filter = below(3) ? "" : "mod(id, 3) > 0";
                vxOpSetFilter(report, fromUtf8(filter).c_str());
                // If the filter was refused, remove it. Otherwise it would be applied when more rows are retrieved, and
                // would hide the row in which the user is typing.
                if (vxOpFilter(report) < 0) vxOpSetFilter(report, u"");
                return "filter " + filter;
            }
            case 2:
                vxOpInsertRow(report, row, 0);
                return "insert before " + std::to_string(row);
            case 3:
                if (count < 4) return "delete nothing";
                deleted_ = instance().rows.set->rows()[static_cast<std::size_t>(row - 1)];
                vxOpDeleteRow(report, row);
                return "delete " + std::to_string(row);
            case 4:
                if (row == 0 || instance().table->column(column).type != ColumnType::text ||
                    // Don't change a crosstab. Its rows are computed again from their source, so the change would be
                    // lost.
                    instance().processing == Processing::crosstab)
                    return "set nothing";
                free_ = {instance().rows.set->rows()[static_cast<std::size_t>(row - 1)], column};
                vxSetItemString(report, row, column, u"Y");
                return "set " + std::to_string(row) + " " + std::to_string(column);
            case 5:
                vxSetCurrentRowCol(window_, row, column);
                return "go to " + std::to_string(row) + " " + std::to_string(column);
            case 6:
                vxOpAcceptText(report);
                return "accept";
            case 7:
                vxOpScrollToRow(window_, row);
                return "scroll to " + std::to_string(row);
            case 8: {
                const int tall = 60 + below(height - 60);
                const int top = toClient(frame_, {0, windowRect(window_).top}).y;
                vxMoveWindow(window_, 0, top, width, tall);
                return "height " + std::to_string(tall);
            }
            default:
                vxGroupCalc(report);
                return "group";
        }
    }

    static constexpr std::string_view lost = "type in vain ";
    std::minstd_rand random_;
    // The report in which the user works is report_, its window is window_, and frame_ is the window around all
    // reports.
    VX_HANDLE frame_ = 0, report_ = 0, window_ = 0;
    VX_HANDLE otherReport_ = 0, other_ = 0;  // the other window with the same rows; 0 for none
    std::deque<std::string> done_;
    bool loses_ = false, changesStyle_ = false;
    bool isSaved_ = false;  // the step saves, and new rows may get their numbers from the database
    // The user types in this step, or may change the current item in another way.
    bool isTyping_ = false, mayWrite_ = false;
    Place free_;  // an item that the step may change
    RowId deleted_ = 0;
    std::string misplaced_;  // the mistake that lookBetweenMessages() has found, if any
};

TEST(RandomWork, changesNoItemByAccident) {
    withoutDisplay([] {
        // Use a folder of its own, because random steps print and save files.
        const std::filesystem::path place = testing::TempDir() + "orvex_random_work_" + std::to_string(getpid());
        std::filesystem::remove_all(place);
        std::filesystem::create_directories(place);
        std::filesystem::copy("examples", place / "examples", std::filesystem::copy_options::recursive);
        std::filesystem::current_path(place);
        ASSERT_EQ(std::system("sqlite3 sample.db < examples/sample.sql"), 0);
        const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", u"sample.db", u"", u"", u"");
        // Reports with many edit styles or buttons are in the list several times, so that they are chosen more often.
        std::vector<std::string> examples = {grid,
                                             grid,
                                             aroundReports,
                                             aroundReports,
                                             sortedGroups,
                                             besideEachOther,
                                             everyEdit,
                                             everyEdit,
                                             everyEdit,
                                             everyEdit,
                                             listOfPair,
                                             listOfPair,
                                             listOfPair,
                                             tallRows("height=500", ""),
                                             tallRows("height=500", group),
                                             tallRows("height=500 height.autosize=yes", ""),
                                             tallRows("height=500 height.autosize=yes", group)};
        for (const auto& file : std::filesystem::directory_iterator("examples"))
            if (file.path().extension() == ".orvex") examples.push_back(file.path().stem());
        std::ranges::sort(examples);
        const int stepsOfEach = std::getenv("ORVEX_STEPS") ? 100 : 30, count = int(examples.size());
        const int steps = int(givenNumber("ORVEX_STEPS", unsigned(count * stepsOfEach)));
        unsigned seed = givenNumber("ORVEX_SEED", 1);
        for (int done = 0; done < steps; ++seed) {
            const std::string& example = examples[seed % examples.size()];
            SCOPED_TRACE(example.substr(0, 40) + ", seed " + std::to_string(seed));
            RandomWork work(example, transaction, seed);
            for (int i = 0; i < stepsOfEach; ++i, ++done)
                if (!work.step()) break;
            work.end();
        }
        vxTransDisconnect(transaction);
        std::filesystem::current_path(place.parent_path());
        std::filesystem::remove_all(place);
    });
}

}  // namespace
