// The full state of a report: its definition, its rows and their unsaved changes. Another process can load it and go on
// with the report. A window can load it, too, and then shows the copy in place of its report.
#include "engine/data/changes/changes.h"
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/expr/value_text.h"
#include "engine/layout/viewport.h"
#include "engine/model/embedded.h"
#include "engine/storage/storage.h"
#include "engine/window/window.h"
#include "orvex/changes.h"
#include "orvex/control.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/methods.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "tests/storage/report.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

// A copy of the report in another process also has the changes that were not saved yet.
TEST(FullState, containsUnsavedChanges) {
    Report report(
        uR"(column=(type=char(3) key=yes update=yes name=ab dbname="ab") column=(type=long update=yes name=n)"
        u" dbname=\"n\") update=\"t\"",
        uR"(data("a", 1, "b", 2, "c", 3))");
    vxRowSetItemValue(*report, 0, 2, 5.0);
    vxDeleteRow(*report, 1);
    vxInsertRow(*report, atTheEnd);

    VX_METHODS* const methods = CreateSemanticFunctions();
    void* blob = nullptr;
    int rowCount = 0;
    std::intptr_t length = 0, result = 0;
    ASSERT_EQ(methods->table->GetFullState(methods, (*report).handle, &blob, &rowCount, &length), 1);
    EXPECT_EQ(rowCount, 3);
    ASSERT_GT(length, 100);

    const struct {
        VX_HANDLE old;
        int result;
    } cases[] = {{(*report).handle, 1}, {0, 3}};
    for (const auto& [old, expected] : cases) {
        void* storage = nullptr;
        VX_HANDLE copy = 0;
        ASSERT_EQ(methods->table->SetFullState(methods, old, blob, int(length), &storage, &copy, &result), 1);
        EXPECT_EQ(result, expected);
        ASSERT_TRUE(copy);
        auto* const rows = static_cast<VX_STORAGE*>(storage);
        EXPECT_EQ(vxInstanceInit(copy), 1);
        EXPECT_EQ(vxLoadDataStorage(rows, copy, 1), 0);
        rows->table->Release(rows);
        EXPECT_EQ(vxOpRowCount(copy), 3);
        EXPECT_EQ(vxOpDeletedCount(copy), 1);
        EXPECT_EQ(vxOpModifiedCount(copy), vxOpModifiedCount((*report).handle));
        vxFree(copy);
    }
    EXPECT_EQ(vxFreeBlob(0, blob), -5);
    EXPECT_EQ(vxFreeBlob((*report).handle, blob), 0);
    VX_HANDLE none = 0;
    EXPECT_EQ(methods->table->SetFullState(methods, 0, "no state", 8, &blob, &none, &result), 1);
    EXPECT_EQ(result, -1);
}

// Changes in the copy can be sent back. They are applied to the rows from which the copy was made.
TEST(FullState, copySendsItsChangesBack) {
    Report report(
        uR"(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(9) update=yes name=a)"
        u" dbname=\"a\") update=\"t\" filter=\"id < 9\"",
        uR"(data(1, "a", 9, "hidden", 2, "b", 3, "c"))");
    VX_STORAGE* storage = nullptr;
    VX_HANDLE copy = 0;
    void* blob = nullptr;
    int count = 0;
    const int length = vxGetFullState((*report).handle, &blob, &count);
    ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &copy), 3);
    vxFreeBlob((*report).handle, blob);
    vxInstanceInit(copy);
    ASSERT_EQ(vxLoadDataStorage(storage, copy, 1), 0);
    storage->table->Release(storage);
    EXPECT_EQ(vxGetChanges(copy, &blob, &count), -1);

    vxSetItemString(copy, 2, 2, u"B");
    vxOpDeleteRow(copy, 1);
    const int added = vxOpInsertRow(copy, 0, 0), id = 4;
    vxSetItemLong(copy, added, 1, &id);
    const int changed = vxGetChanges(copy, &blob, &count);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(vxSetChanges((*report).handle, blob, changed), 0);
    vxFreeBlob(copy, blob);
    std::string rows;
    for (int row = 0; row < report.rows().count(); ++row)
        rows += toUtf8(vxValueToPlainText(report.value(row, 1), ColumnType::wholeNumber)) +
                toUtf8(vxValueToPlainText(report.value(row, 2), ColumnType::text)) + " ";
    EXPECT_EQ(rows, "2B 3c 4 ");
    EXPECT_EQ(report.rows().count(RowBuffer::deleted), 1);
    EXPECT_EQ(report.rows().count(RowBuffer::filtered), 1);

    // After an update of the original report, the rows also count as saved in the copy.
    EXPECT_EQ(vxOpModifiedCount(copy), 2);
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::deleted})
        for (const RowId row : report.rows().rows(buffer))
            if (const RowMarks marks = report.rows().marks(row);
                marks.modified || marks.isNew || buffer == RowBuffer::deleted)
                report.rows().setMarks(row, {.updated = true});
    const int stored = vxGetChanges((*report).handle, &blob, &count);
    EXPECT_EQ(vxSetChanges(copy, blob, stored), 0);
    vxFreeBlob((*report).handle, blob);
    EXPECT_EQ(vxOpModifiedCount(copy), 0);
    EXPECT_EQ(vxOpDeletedCount(copy), 0);
    EXPECT_EQ(vxOpRowCount(copy), 3);
    vxFree(copy);
}

// The program sets a new filter, but does not apply it yet. Then a copy of the report is made from its full state. When
// the copy applies the filter, a row that the old filter had hidden is shown again.
TEST(FullState, remembersWhetherItsFilterWasApplied) {
    Report report(uR"(column=(type=long name=n dbname="n") filter="n < 3")", u"data(1, 2, 3, 4)");
    vxOpSetFilter((*report).handle, u"n < 4");
    VX_STORAGE* storage = nullptr;
    VX_HANDLE copy = 0;
    void* blob = nullptr;
    int count = 0;
    const int length = vxGetFullState((*report).handle, &blob, &count);
    ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &copy), 3);
    vxFreeBlob((*report).handle, blob);
    vxInstanceInit(copy);
    ASSERT_EQ(vxLoadDataStorage(storage, copy, 1), 0);
    storage->table->Release(storage);
    EXPECT_EQ(vxOpRowCount(copy), 2);
    vxOpFilter(copy);
    EXPECT_EQ(vxOpRowCount(copy), 3);
    vxFree(copy);
}

// A copy of a report is made from its full state. In this copy, each row still has its own nested orders, even if
// earlier rows were deleted or others were inserted.
TEST(FullState, keepsNestedRowsWithTheirParents) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "nested_state";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "orders.orvex") << R"(release 10; table(column=(type=long name=n dbname="n")))";
    const std::u16string library(fromUtf8(folder.string()).view());
    const char16_t* const folders[] = {library.c_str()};
    const Report report(
        uR"(column=(type=long name=id dbname="id"))",
        u"data(1, 2, 3) report(band=detail name=orders dataobject=\"orders\" x=\"0\" y=\"0\" width=\"9\""
        uR"( height="9"))");
    vxSetLibrary((*report).handle, folders, 1);
    const auto nested = [](VX_INSTANCE& parent) -> const VX_GOB_REPORT& {
        return *as<VX_GOB_REPORT>(parent.objectNames.at(Text(u"orders")));
    };
    for (int row = 0; row < 3; ++row) {
        ASSERT_TRUE(vxNestCreateChild(*report, nested(*report), row));
        const EnteredChild child(*report, nested(*report), row);
        child->rows.set->store(child->rows.set->append(), 1, (row + 1) * 10.0);
    }
    vxDeleteRow(*report, 0);
    vxInsertRow(*report, 0);

    Storage saved(StorageFormat::portable);
    const Expected<int> count = vxSaveFullState(*report, saved, RowState::full);
    const auto state = readStorage(storageBytes(saved));
    std::filesystem::remove_all(folder);
    VX_INSTANCE& copy = activateReport(vxLoadFileBlob(*state, nullptr));
    startWithoutWindow(copy);
    ASSERT_EQ(loadStoredRows(copy, *state, RowState::full), Status::ok);
    std::string rows;
    for (int row = 0; row < *count; ++row) {
        vxNestCreateChild(copy, nested(copy), row);
        const EnteredChild child(copy, nested(copy), row);
        ASSERT_TRUE(child);
        const RowSet& orders = *child->rows.set;
        rows += std::to_string(orders.count() ? int(orders.number(orders.rows()[0], 1)) : 0) + " ";
    }
    EXPECT_EQ(rows, "0 20 30 ");
    destroyInstance(copy);
}

// A nested report sends its changes to another report, and then the program is closed. When the program runs again, the
// other report confirms that the changes are saved. The nested rows must then count as unchanged.
TEST(FullState, nestedChangesAreConfirmedAfterARestart) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "nested_answer";
    std::filesystem::create_directories(folder);
    const std::u16string columns =
        uR"(column=(type=long key=yes update=yes name=n dbname="n") column=(type=long update=yes name=price )"
        uR"(dbname="price") update="lines")";
    std::ofstream(folder / "lines.orvex") << "release 10; table(" + toUtf8(Text(columns)) + ")";
    const std::u16string library(fromUtf8(folder.string()).view());
    const char16_t* const folders[] = {library.c_str()};
    const Report report(
        uR"(column=(type=long name=id dbname="id"))",
        uR"(data(1, 2) report(band=detail name=lines dataobject="lines" x="0" y="0" width="9" height="9"))");
    vxSetLibrary((*report).handle, folders, 1);
    const auto nested = [](VX_INSTANCE& parent) -> const VX_GOB_REPORT& {
        return *as<VX_GOB_REPORT>(parent.objectNames.at(Text(u"lines")));
    };
    Report office(columns);
    std::vector<std::byte> answer;
    vxNestCreateChild(*report, nested(*report), 1);
    {
        const EnteredChild child(*report, nested(*report), 1);
        RowSet& lines = *child->rows.set;
        for (const double number : {1, 2}) lines.store(lines.append(), 1, number);
        lines.edit(lines.rows()[0], 2, 5.0);
        lines.setMarks(lines.rows()[1], {.isNew = true, .modified = true});
        ASSERT_EQ(takeChanges(*office, changesToSend(*child).blob), Status::ok);
        for (const RowId line : office.rows().rows()) office.rows().setMarks(line, {.updated = true});
        answer = changesToSend(*office).blob;
    }
    Storage saved(StorageFormat::portable);
    ASSERT_TRUE(vxSaveFullState(*report, saved, RowState::full));
    const auto state = readStorage(storageBytes(saved));
    std::filesystem::remove_all(folder);
    VX_INSTANCE& copy = activateReport(vxLoadFileBlob(*state, nullptr));
    startWithoutWindow(copy);
    ASSERT_EQ(loadStoredRows(copy, *state, RowState::full), Status::ok);
    vxNestCreateChild(copy, nested(copy), 1);
    {
        const EnteredChild child(copy, nested(copy), 1);
        ASSERT_EQ(takeChanges(*child, answer), Status::ok);
        const RowSet& lines = *child->rows.set;
        ASSERT_EQ(lines.count(), 2);
        for (const RowId line : lines.rows()) EXPECT_FALSE(lines.marks(line).modified);
    }
    destroyInstance(copy);
}

// The result of a save arrives twice. The second time, it must not overwrite newer values, even if the program was
// closed in between.
TEST(FullState, ignoresAResultThatWasAppliedBefore) {
    const std::u16string columns =
        uR"(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(9) update=yes name=a )"
        uR"(dbname="a") update="t")";
    Report report(columns, uR"(data(1, "a"))"), office(columns);
    RowSet &rows = report.rows(), &there = office.rows();
    const RowId row = rows.rows()[0];
    rows.edit(row, 2, Text(u"b"));
    ASSERT_EQ(takeChanges(*office, changesToSend(*report).blob), Status::ok);
    there.store(there.rows()[0], 2, Text(u"B"));
    there.setMarks(there.rows()[0], {.updated = true});
    const std::vector<std::byte> answer = changesToSend(*office).blob;
    ASSERT_EQ(takeChanges(*report, answer), Status::ok);
    EXPECT_EQ(rows.text(row, 2), Text(u"B"));
    rows.store(row, 2, Text(u"c"));

    Storage saved(StorageFormat::portable);
    ASSERT_TRUE(vxSaveFullState(*report, saved, RowState::full));
    const auto state = readStorage(storageBytes(saved));
    VX_INSTANCE& copy = activateReport(vxLoadFileBlob(*state, nullptr));
    startWithoutWindow(copy);
    ASSERT_EQ(loadStoredRows(copy, *state, RowState::full), Status::ok);
    ASSERT_EQ(takeChanges(copy, answer), Status::ok);
    ASSERT_EQ(copy.rows.set->count(), 1);
    EXPECT_EQ(copy.rows.set->text(copy.rows.set->rows()[0], 2), Text(u"c"));
    destroyInstance(copy);
}

// Two users continue with the same stored report, and both change the same name. The second change must still contain
// the old name. Otherwise, saving it would overwrite the first change without an error.
TEST(FullState, twoUsersCanContinueWithOneState) {
    const std::u16string columns =
        uR"(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(9) update=yes name=a )"
        uR"(dbname="a") update="t")";
    const Report report(columns, uR"(data(1, "a"))"), office(columns);
    Storage saved(StorageFormat::portable);
    ASSERT_TRUE(vxSaveFullState(*report, saved, RowState::full));
    const auto state = readStorage(storageBytes(saved));
    const auto goOn = [&](const char16_t* name) {
        VX_INSTANCE& copy = activateReport(vxLoadFileBlob(*state, nullptr));
        startWithoutWindow(copy);
        EXPECT_EQ(loadStoredRows(copy, *state, RowState::full), Status::ok);
        copy.rows.set->edit(copy.rows.set->rows()[0], 2, Text(name));
        const std::vector<std::byte> changes = changesToSend(copy).blob;
        destroyInstance(copy);
        return changes;
    };
    const std::vector<std::byte> first = goOn(u"b"), second = goOn(u"c");
    ASSERT_EQ(takeChanges(*office, first), Status::ok);
    RowSet& rows = office.rows();
    const RowId row = rows.rows()[0];
    rows.dropOriginals(row);
    rows.setMarks(row, {.updated = true});
    changesToSend(*office);
    ASSERT_EQ(takeChanges(*office, second), Status::ok);
    EXPECT_EQ(rows.text(row, 2), Text(u"c"));
    EXPECT_EQ(vxValueToPlainText(rows.valueBefore(row, 2), ColumnType::text), Text(u"a"));
}

// Makes a copy of the report from its full state, as a program does to continue later.
VX_INSTANCE& copyOf(VX_INSTANCE& report) {
    Storage saved(StorageFormat::portable);
    EXPECT_TRUE(vxSaveFullState(report, saved, RowState::full));
    const auto state = readStorage(storageBytes(saved));
    VX_INSTANCE& copy = activateReport(vxLoadFileBlob(*state, nullptr));
    startWithoutWindow(copy);
    EXPECT_EQ(loadStoredRows(copy, *state, RowState::full), Status::ok);
    return copy;
}

constexpr const char16_t* people =
    uR"(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(9) update=yes name=name )"
    uR"(dbname="name") column=(type=char(9) update=yes name=phone dbname="phone") update="people")";

// A form is emptied after its new row was sent. If the office cannot save the row, the row comes back to the form, even
// if the form was once loaded from a full state.
TEST(FullState, refusedRowComesBackToAnEmptiedForm) {
    const Report start(people, uR"(data(1, "Ann", "1"))"), office(people);
    VX_INSTANCE& form = copyOf(*start);
    vxInsertRow(form, atTheEnd);
    vxRowSetItemValue(form, 1, 2, Text(u"Bob"));
    ASSERT_EQ(takeChanges(*office, changesToSend(form).blob), Status::ok);
    vxResetRows(form);
    ASSERT_EQ(takeChanges(form, changesToSend(*office).blob), Status::ok);
    ASSERT_EQ(form.rows.set->count(), 1);
    EXPECT_EQ(form.rows.set->text(form.rows.set->rows()[0], 2), Text(u"Bob"));
    destroyInstance(form);
}

// The office saves new names of two people. Before they arrive, the user changes the phone number of the first person
// and deletes the second one. The office has not received these changes, so its rows must not undo them.
TEST(FullState, rowsOfTheOfficeUndoNoNewerChanges) {
    constexpr struct {
        bool isSentInVain, isStateSaved, isStateLoaded;
    } cases[] = {{true, false, false}, {false, true, false}, {false, true, true}, {true, true, true}};
    for (const auto& [isSentInVain, isStateSaved, isStateLoaded] : cases) {
        SCOPED_TRACE(std::to_string(isSentInVain) + std::to_string(isStateSaved) + std::to_string(isStateLoaded));
        const Report office(people, uR"(data(1, "Ann", "1", 2, "Bob", "2"))");
        VX_INSTANCE* user = &copyOf(*office);
        for (const RowId row : office.rows().rows()) {
            office.rows().store(row, 2, Text(u"New"));
            office.rows().setMarks(row, {.updated = true});
        }
        const std::vector<std::byte> names = changesToSend(*office).blob;

        vxRowSetItemValue(*user, 0, 3, Text(u"111"));
        vxDeleteRow(*user, 1);
        if (isSentInVain) changesToSend(*user);
        if (isStateSaved) {
            VX_INSTANCE* other = &copyOf(*user);
            if (isStateLoaded) std::swap(user, other);
            destroyInstance(*other);
        }
        ASSERT_EQ(takeChanges(*user, names), Status::ok);

        const RowSet& rows = *user->rows.set;
        ASSERT_EQ(rows.count(), 1);
        const RowId row = rows.rows()[0];
        EXPECT_EQ(rows.text(row, 2), Text(u"New"));
        EXPECT_EQ(rows.text(row, 3), Text(u"111"));
        EXPECT_EQ(rows.count(RowBuffer::deleted), 1);
        EXPECT_EQ(changesToSend(*user).rows, 2);  // both changes still have to be saved
        destroyInstance(*user);
    }
}

// The office changes a name, and gives its full state to the user before the name is saved. It then sends the name, but
// the message is lost, and changes the name again. When the user's new phone number arrives, the first name must not
// come back with it.
TEST(FullState, changesInAFullStateUndoNoNewerOnes) {
    const Report office(people, uR"(data(1, "Ann", "1"))");
    vxRowSetItemValue(*office, 0, 2, Text(u"Anna"));
    VX_INSTANCE& user = copyOf(*office);
    changesToSend(*office);
    vxRowSetItemValue(*office, 0, 2, Text(u"Anne"));
    changesToSend(*office);
    vxRowSetItemValue(user, 0, 3, Text(u"111"));
    ASSERT_EQ(takeChanges(*office, changesToSend(user).blob), Status::ok);
    const RowId row = office.rows().rows()[0];
    EXPECT_EQ(office.rows().text(row, 2), Text(u"Anne"));
    EXPECT_EQ(office.rows().text(row, 3), Text(u"111"));
    destroyInstance(user);
}

// A copy of a report is made from its full state, and is shown in place of the report. Its window has the same
// position, the same neighbours in front and behind, and is scrolled as far.
TEST(FullState, replacesTheReportInAWindow) {
    orvexStandAlone();
    constexpr unsigned child = 0x40000000, visible = 0x10000000;
    const VX_HANDLE frame = vxMakeWindow(u"", 400, 300, vxDefaultProcedure);
    std::u16string definition =
        u"release 10; orvex(units=1) detail(height=20) table(column=(type=long name=n"
        uR"( dbname="n")) column(band=detail id=1 x="0" y="0" width="50" height="18") data(0)";
    for (int row = 1; row < 100; ++row) definition += u", " + std::u16string(fromUtf8(std::to_string(row)).view());
    definition += u")";
    const auto show = [&](int id) {
        const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        return vxCreateWindow(u"", u"", child | visible, 10 * id, 20, 100, 80, frame, id, nullptr, report);
    };
    const VX_HANDLE below = show(1), old = show(2), above = show(3);
    scrollDown(*reportIn(old), ScrollTo::position, 400);
    void *blob = nullptr, *storage = nullptr;
    int count = 0;
    const int length = vxGetFullState(old, &blob, &count);
    VX_METHODS* const methods = CreateSemanticFunctions();
    VX_HANDLE report = 0, window = 0;
    std::intptr_t result = 0;
    EXPECT_EQ(methods->table->CreateFromFullState(methods, vxGetProgram(old), 0, blob, length, 0, nullptr, nullptr,
                                                  nullptr, &storage, &report, &window, &result),
              1);
    EXPECT_EQ(result, 1);
    ASSERT_TRUE(window);
    EXPECT_EQ(vxGetProgram(window), report);
    EXPECT_EQ(vxOpRowCount(report), 100);
    EXPECT_EQ(windowRect(window), windowRect(old));
    EXPECT_EQ(idOf(window), 2);
    EXPECT_EQ(childrenOf(frame), (std::vector<WindowHandle>{below, old, window, above}));
    EXPECT_EQ(vxComputeVisibleRows(*reportIn(window)), vxComputeVisibleRows(*reportIn(old)));
    EXPECT_GT(vxComputeVisibleRows(*reportIn(window)).first, 10);
    static_cast<VX_STORAGE*>(storage)->table->Release(static_cast<VX_STORAGE*>(storage));
    vxFreeBlob(old, blob);
    vxDestroyWindow(frame);
}

}  // namespace
