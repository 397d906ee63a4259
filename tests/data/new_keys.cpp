// Rows get new keys, sometimes those of other rows, while another user changes the same table. If saving succeeds,
// everything that the other user has written must still be there. Saving may only fail if the other user has changed
// something.
#include "engine/model/embedded.h"
#include "tests/data/stored_report.h"
#include "tests/given_steps.h"

#include <array>
#include <map>
#include <random>
#include <sstream>

namespace {

// Counted from 1 like the columns of the report, so element 0 of `Held` stays unused.
enum Column { number = 1, label, phone, note, photo };

// Expected contents are kept as texts and found by label, because the keys change. `mine` follows
// what is entered in the report, and `hers` what is written directly to the table.
class NewKeys : public StoredRows {
protected:
    using Held = std::array<std::string, photo + 1>;  // by column
    using AllHeld = std::map<std::string, Held>;      // by label, which never changes

    void fill(bool hasPhotos) {
        const std::u16string bytes = isPostgres() ? u"bytea" : u"blob";
        create(u"cards", u"id integer primary key, label varchar(9), phone varchar(9), note varchar(9)" +
                             (hasPhotos ? u", photo " + bytes : std::u16string()));
        for (const std::u16string row : {u"1, 'a'", u"2, 'b'", u"3, 'c'", u"4, 'd'", u"5, 'e'"})
            run(u"insert into cards (id, label, phone, note) values (" + row + u", 'p', 'n')");
        if (hasPhotos) run(u"update cards set photo = " + literalOf(10));
        database->commit();
    }
    // The decimal digits are used as hexadecimal ones: 47 becomes the byte 0x47, which held()
    // reads back as "47". Photos can thus be compared like the other values.
    std::u16string literalOf(int byte) const {  // `byte` has two digits
        const std::u16string digits = sqlText(std::to_string(byte));
        return isPostgres() ? u"'\\x" + digits + u"'" : u"x'" + digits + u"'";
    }
    // Items are separated by spaces, so no value may contain one. The label only serves as the
    // key, and its own element stays empty, as does that of the photo if there is none.
    AllHeld held(bool hasPhotos) {
        const std::u16string bytes = isPostgres() ? u"encode(photo, 'hex')" : u"hex(photo)";
        std::istringstream rows(
            stored(u"select label, id, phone, note" + (hasPhotos ? u", " + bytes : std::u16string()) + u" from cards"));
        AllHeld all;
        for (std::string row; std::getline(rows, row, '|');) {
            std::istringstream items(row);
            std::string name;
            items >> name;
            for (const int column : {number, phone, note, photo}) items >> all[name][static_cast<std::size_t>(column)];
        }
        return all;
    }

    void prepare(StoredReport& report, bool hasPhotos) {
        report.select({u"select id, label, phone, note from cards order by id"});
        report.table().updateTable = u"cards";
        report.table().columns.resize(1);
        for (const char16_t* name : {u"label", u"phone", u"note"}) report.addColumn(name, ColumnType::text);
        // A save therefore does not notice that the other user has changed a note. It may succeed,
        // but must leave her note alone.
        report.table().column(note).isInWhereClause = false;
        if (hasPhotos) {
            report.addColumn(u"photo", ColumnType::blob);
            // The rows are selected without their photos. Each photo is found by the key of its
            // row, so a new key also affects where it is read and written.
            auto shown = std::make_unique<VX_GOB_TABLEBLOB>();
            shown->source = {photo, u"cards", u"id = :id", {}};
            report.instance().detail.objects.push_back(std::move(shown));
        }
        startRows(report.instance());
    }

    // Returns 0 to `count` - 1, so `count` must be positive.
    int any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    std::string labelOf(const StoredReport& report, int row) {
        return toUtf8(report.rows().text(report.row(row), label));
    }

    // Gives some rows new keys: each of them gets the key of the next one, and the last one gets the key of the first,
    // or a new key.
    void renumber(StoredReport& report, AllHeld& mine) {
        // Row numbers also serve as keys here. This is only right while the report still shows
        // keys 1 to 5 in order, so renumber() must come directly after retrieving.
        std::vector<int> rows = {1, 2, 3, 4, 5};
        std::ranges::shuffle(rows, random);
        rows.resize(static_cast<std::size_t>(1 + any(5)));
        // Two times in three the keys go round in a circle, otherwise the last row gets 6, 7 or 8.
        // With rows 4, 2, 5, row 4 gets key 2, row 2 gets 5, and row 5 gets 4 or the new key. A
        // single row may get its own key again.
        const int first = rows.front(), last = any(3) ? first : 6 + any(3);
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const int key = i + 1 < rows.size() ? rows[i + 1] : last;
            report.set(rows[i], number, double(key));
            mine[labelOf(report, rows[i])][number] = std::to_string(key);
        }
    }
    void edit(StoredReport& report, AllHeld& mine, int column) {
        // Values run from 11 to 90, so they have two digits and differ from the 10 that fill()
        // stores. They repeat only after 80 changes, far more than one story makes.
        const int row = 1 + any(5), value = 11 + ++last % 80;
        if (column == photo) {
            // Puts one decimal digit into each half of the byte, as literalOf() does: 47 gives 4 *
            // 16 + 7 = 0x47.
            const std::byte byte{static_cast<unsigned char>(value / 10 * 16 + value % 10)};
            vxSetBlobItemData(report.instance(), report.row(row), photo, LargeBytes(std::span(&byte, 1)));
        } else {
            report.set(row, column, Text(sqlText(std::to_string(value))));
        }
        mine[labelOf(report, row)][static_cast<std::size_t>(column)] = std::to_string(value);
    }
    // The row is found by its label, and the change is committed at once, so it is in the table
    // before the report saves. `column` must be phone, note or photo, which select elements 0 to 2
    // below.
    void writeMeanwhile(AllHeld& hers, int column) {
        const std::string name(1, static_cast<char>('a' + any(5)));
        const int value = 11 + ++last % 80;
        const std::u16string text = sqlText(std::to_string(value));
        const std::u16string columns[] = {u"phone = '" + text + u"'", u"note = '" + text + u"'",
                                          u"photo = " + literalOf(value)};
        run(u"update cards set " + columns[column - phone] + u" where label = '" + sqlText(name) + u"'");
        database->commit();
        hers[name][static_cast<std::size_t>(column)] = std::to_string(value);
    }

    std::mt19937 random{givenNumber("ORVEX_SEED", 1)};
    // Goes on counting through all stories and is shared by both users, so the two do not write
    // equal values in one story.
    int last = 0;
};

}  // namespace

ON_ALL_DATABASES(NewKeys);

TEST_P(NewKeys, areSavedWithoutOverwritingChangesOfOtherUsers) {
    using enum VX_TABLE::WhereClause;
    for (unsigned story = 0, stories = givenSteps(40); story < stories && !HasFailure(); ++story) {
        SCOPED_TRACE("story " + std::to_string(story));
        const bool hasPhotos = any(2), areOthersThere = any(3) > 0;
        fill(hasPhotos);
        StoredReport report(database);
        prepare(report, hasPhotos);
        report.table().updateWhere = any(2) ? keysAndUpdatable : keysAndModified;
        ASSERT_EQ(vxRetrieveRows(report.instance()), 5);
        // Read before anyone changes anything, so it is also what the report has retrieved. Later
        // comparisons with it tell who changed which value.
        const AllHeld before = held(hasPhotos);
        AllHeld mine = before, hers = before;
        renumber(report, mine);
        if (any(2)) edit(report, mine, hasPhotos && any(2) ? photo : phone);
        for (int count = areOthersThere ? 1 + any(2) : 0; count > 0; --count)
            writeMeanwhile(hers, hasPhotos && any(2) ? photo : any(2) ? phone : note);

        const bool isSaved = vxUpdateData(report.instance()) == Status::ok;
        // Also commits after a failed save. If some rows had been left half saved, the last
        // comparison would find them.
        database->commit();
        EXPECT_TRUE(isSaved || areOthersThere) << report.events.at(report.events.size() - 2);
        // After a failed save, only her changes may be in the table. After a successful one, those
        // made in the report are added.
        AllHeld expected = hers;
        if (isSaved) {
            for (const auto& [name, items] : mine)
                for (std::size_t column = number; column <= photo; ++column)
                    if (items[column] != before.at(name)[column]) {
                        // If both changed the same value, the save should have failed, because it
                        // would overwrite hers. This check finds such a loss, which the next line
                        // would hide by expecting the report's value.
                        EXPECT_EQ(hers[name][column], before.at(name)[column]) << "she was first";
                        expected[name][column] = items[column];
                    }
        }
        EXPECT_EQ(held(hasPhotos), expected);
    }
}
