/*
 * Checks the editor behind input fields with a mask, from single keys up to values, pasting,
 * spinning and undo. press() translates one symbol into a call of the editor, and shown() makes
 * caret and selection visible, so a whole session fits into two strings. An editor gets its mask
 * first, then its options and its value, and then the keys. Separators and date order come from
 * the settings of the process, so tests that depend on them choose the region before they set the
 * mask. A MaskEditor can be copied with its whole state, which some tests use to start again from
 * the same point.
 */
#include "platform/values/edit_mask.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include "tests/platform/values/mask_cases.h"

#include <gtest/gtest.h>

#include <bit>

namespace {

// The arrows ↑ and ↓ spin the value, ⇤ and ⇥ go to the ends, ⌫ is Backspace, ⌦ is Delete, and §
// stands for entering the field. Moving and entering cannot be refused here, so they count as
// done.
MaskAnswer press(MaskEditor& editor, char16_t key) {
    switch (key) {
        case u'←':
            return editor.move(MaskMove::left), MaskAnswer::done;
        case u'→':
            return editor.move(MaskMove::right), MaskAnswer::done;
        case u'⇤':
            return editor.move(MaskMove::home), MaskAnswer::done;
        case u'⇥':
            return editor.move(MaskMove::end), MaskAnswer::done;
        case u'⌫':
            return editor.backspace();
        case u'⌦':
            return editor.erase();
        case u'↑':
            return editor.spin(1);
        case u'↓':
            return editor.spin(-1);
        case u'§':
            return editor.enter(), MaskAnswer::done;
        default:
            return editor.type(key);
    }
}

// Returns the text with "|" at the caret, or at both ends of the selection.
std::string shown(const MaskEditor& editor) {
    std::u16string text = editor.text();
    const int start = editor.selectionStart(), end = editor.selectionEnd();
    // The end is marked first. If the start came first, its mark would shift the end by one place.
    if (end != start) text.insert(end, 1, u'|');
    return toUtf8(text.insert(start, 1, u'|'));
}

}  // namespace

TEST(EditMasks, turnKeysIntoTextsAndValues) {
    useSettings(u"");
    for (const auto& [kind, mask, before, keys, text, value] : maskCases) {
        MaskEditor editor;
        ASSERT_TRUE(editor.setMask(mask, kind)) << toUtf8(mask);
        editor.setText(before);
        MaskAnswer answer = MaskAnswer::done;
        // Only the answer to the last key is kept. So "!" in an expected text means that this key
        // was refused, and says nothing about earlier ones.
        for (const char16_t key : std::u16string_view(keys)) answer = press(editor, key);
        const std::string name = toUtf8(mask) + " after " + toUtf8(keys);
        EXPECT_EQ(shown(editor) + (answer == MaskAnswer::refused ? "!" : ""), text) << name;
        EXPECT_EQ(toUtf8(editor.value()), value) << name;
    }
}

TEST(EditMasks, keepTheOldMaskIfANewOneIsWrong) {
    MaskEditor editor;
    ASSERT_TRUE(editor.setMask(u"###", FormatKind::text));
    editor.setText(u"123");
    // The wrong masks are a named format, an escape character with nothing behind it, a second
    // decimal point and a date mask without any date part. None of them may touch the mask or the
    // text. The valid mask after them takes over the typed characters and arranges them anew, so
    // 123 becomes 1-23.
    EXPECT_FALSE(editor.setMask(u"fixed", FormatKind::text));
    EXPECT_FALSE(editor.setMask(u"##\\", FormatKind::text));
    EXPECT_FALSE(editor.setMask(u"0.0.0", FormatKind::number));
    EXPECT_FALSE(editor.setMask(u"\"no date\"", FormatKind::date));
    EXPECT_EQ(editor.text(), u"123");
    ASSERT_TRUE(editor.setMask(u"#-##", FormatKind::text));
    EXPECT_EQ(editor.text(), u"1-23");
}

TEST(EditMasks, convertBetweenTextsAndValues) {
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    MaskEditor editor;
    editor.setMask(u"#,##0.00", FormatKind::number);
    editor.setNumber(-1234.5);
    EXPECT_EQ(editor.text(), u"-1.234,50");
    // The value has the decimal comma of the region but no thousands separators, unlike the text.
    EXPECT_EQ(editor.value(), u"-1234,5");
    EXPECT_EQ(editor.number(), -1234.5);
    EXPECT_EQ(plainText(*editor.decimal(2)), u"-1234.50");
    // With 29 digits this amount does not fit into a double, so it must pass through the editor as
    // a decimal.
    editor.setDecimal(*parseDecimal("123456789012345678901234567.89", 2));
    EXPECT_EQ(plainText(*editor.decimal(2)), u"123456789012345678901234567.89");
    editor.setNumber(1e300);
    EXPECT_EQ(editor.number(), 1e300);
    editor.setNull();
    // Null is a finished input, so the editor is complete although there is no number. value()
    // also tells null apart from an empty text.
    EXPECT_TRUE(editor.isNull() && editor.isComplete() && !editor.number() && !editor.value().given());
    EXPECT_EQ(editor.paste(u"1.234,56"), MaskAnswer::done);
    EXPECT_EQ(editor.number(), 1234.56);
    useSettings(u"");

    editor.setMask(u"mm/dd/yyyy", FormatKind::date);
    editor.setDateTime(*makeDate(2007, 1, 31));
    EXPECT_EQ(compareDates(*editor.dateTime(), *makeDate(2007, 1, 31)), 0);
    editor.type(u'2');
    // After one digit the date is unfinished. The editor must not go on reporting the old date.
    EXPECT_FALSE(editor.isComplete() || editor.dateTime());
}

// A full stop can separate thousands or begin the decimals. Its position decides, even in regions with a decimal comma.
// `typed` is the number after typing the text, and `pasted` the number after pasting it. If the text is refused, the
// number is 0.
TEST(EditMasks, recognizeThousandsSeparatorsByTheirPosition) {
    // Typing and pasting can differ. The editor sees typed digits one by one and drops decimals
    // that do not fit, but it knows a pasted text as a whole and rounds it. So 0.125 gives 0.12
    // when typed and 0.13 when pasted.
    const struct {
        const char16_t *settings, *mask, *keys;
        const char *typed, *pasted;
    } cases[] = {
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"1.500", "1500", "1500"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"1.500,25", "1500.25", "1500.25"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"-1.234.567,8", "-1234567.8", "-1234567.8"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"12.50", "12.5", "12.5"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"0.125", "0.12", "0.13"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"1234.567", "1234.56", "1234.57"},
        {u"sDecimal=,\nsThousand=.", u"#,##0", u"1.500", "1500", "1500"},
        {u"sDecimal=,\nsThousand=.", u"#,##0", u"12,50", "12", "12"},
        {u"sDecimal=,\nsThousand=.", u"00000", u"1.234", "1234", "1234"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.0000", u"1.0850", "1.085", "1.085"},
        {u"sDecimal=,\nsThousand=.", u"#,##0.00", u"1.0850", "0", "1.09"},  // this could also mean 10850
        {u"sDecimal=,\nsThousand=.", u"0.00", u"12.50", "12.5", "12.5"},
        // This number is too long for the mask. It must not become 1000.
        {u"sDecimal=,\nsThousand=.", u"###,##0.000", u"1.000.000", "0", "0"},
        {u"sDecimal=.\nsThousand=\u2019", u"#,##0.00", u"1'500.25", "1500.25", "1500.25"},
        {u"sDecimal=,\nsThousand=\u202F", u"#,##0.00", u"1 500,25", "1500.25", "1500.25"},
        {u"", u"#,##0.00", u"1,500.25", "1500.25", "1500.25"},
        {u"", u"#,##0", u"12.50", "12", "12"},
    };
    for (const auto& [settings, mask, keys, typed, pasted] : cases) {
        useSettings(u"[intl]\n" + std::u16string(settings));
        MaskEditor editor;
        editor.setMask(mask, FormatKind::number);
        // Answers are ignored, so the keys after a refused one are still typed.
        for (const char16_t key : std::u16string_view(keys)) editor.type(key);
        EXPECT_EQ(toUtf8(plainText(editor.number().value_or(0))), typed) << toUtf8(keys);
        // Without this, a refused paste would leave the typed number and the test would compare
        // that.
        editor.setNull();
        editor.paste(keys);
        EXPECT_EQ(toUtf8(plainText(editor.number().value_or(0))), pasted) << toUtf8(keys);
    }

    // After the 1 of 1.234 is deleted, the full stop still separates thousands. So the rest is not a decimal fraction.
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    MaskEditor editor;
    editor.setMask(u"0000", FormatKind::number);
    // The mask shows no separators of its own, yet the typed full stop stays in the text. The rest
    // ".234" is incomplete until a digit stands before it again, and 5 then makes it 5234.
    for (const char16_t key : std::u16string_view(u"1.234⇤⌦")) press(editor, key);
    EXPECT_EQ(shown(editor), "|.234");
    EXPECT_FALSE(editor.isComplete());
    editor.type(u'5');
    EXPECT_EQ(editor.number(), 5234);
    useSettings(u"");
}

// The user replaces, inserts or deletes one digit of an amount. No other digit may change. A digit may only be refused
// if the mask has no space for it.
TEST(EditMasks, changeOnlyTheDigitThatIsEdited) {
    enum Change { replaced, inserted, deleted };
    // Each way is a selection relative to the digit and the keys pressed there. A digit can be
    // replaced by typing over it, or by deleting it from either side and typing the new one.
    const struct {
        int start, end;  // the ends of the selection, counted from the digit
        const char16_t* keys;
        Change change;
    } ways[] = {{0, 1, u"2", replaced}, {0, 0, u"⌦2", replaced}, {1, 1, u"⌫2", replaced},
                {0, 0, u"2", inserted}, {0, 0, u"⌦", deleted},   {1, 1, u"⌫", deleted}};
    // `most` is the greatest number of digits before the decimals. `percents` are the two places
    // by which a percent sign shifts the value: 12.3% is stored as 0.123, so it needs 1 + 2
    // places.
    const struct {
        const char16_t* mask;
        int most, decimals, percents;
    } masks[] = {{u"#,##0.00", 31, 2, 0}, {u"###,##0.00", 6, 2, 0}, {u"###,##0", 6, 0, 0}, {u"#,##0.0%", 31, 1, 2}};
    // Without its point, the amount is a whole number of its smallest units, so 12.35 with two
    // decimals gives 1235. Such numbers can be compared with strings of digits. Null counts as 0.
    const auto units = [](const MaskEditor& editor, int decimals) {
        std::string digits = editor.isNull() ? "0" : toUtf8(plainText(editor.decimal(decimals).value()));
        std::erase(digits, '.');
        return std::stoll(digits);
    };
    for (const char16_t* const region : {u"sDecimal=.\nsThousand=,", u"sDecimal=,\nsThousand=.",
                                         u"sDecimal=,\nsThousand=\u202F", u"sDecimal=.\nsThousand=\u2019"}) {
        useSettings(u"[intl]\n" + std::u16string(region));
        for (const auto& [mask, most, decimals, percents] : masks) {
            for (int pattern = 1; pattern < 1 << 7; ++pattern) {  // 1, 10, 13, 100, 103, 120, 123 …
                std::string digits;
                // The bits are read from the highest one, so there is no leading zero. A set bit
                // gives the digit of its own position, and a cleared one gives 0: binary 101
                // becomes 103. As the digits other than 0 differ, a digit that moved or got lost
                // is noticed.
                for (int bit = std::bit_width(static_cast<unsigned>(pattern)); bit-- > 0;)
                    digits += pattern >> bit & 1 ? static_cast<char>('1' + digits.size()) : '0';
                const std::size_t whole = digits.size();
                // One pattern in three gets decimals of 5, the others get zeros.
                digits.append(decimals, pattern % 3 == 0 ? '5' : '0');
                MaskEditor before;
                before.setMask(mask, FormatKind::number);
                // The exponent puts the decimals in place. With two decimals, 10300 becomes
                // 10300e-2, which is 103.00. With one decimal and a percent sign, 1035e-3 is shown
                // as 103.5%.
                before.setDecimal(*parseDecimal(digits + "e-" + std::to_string(decimals + percents), keepScale));
                int place = -1;
                for (std::size_t at = 0; at < digits.size(); ++at) {
                    // Goes on to the next digit in the shown text and skips separators. `place`
                    // continues from digit to digit, so it stays in step with `at`.
                    do ++place;
                    while (!isDigit(before.text()[place]));
                    for (const auto& [start, end, keys, change] : ways) {
                        // The digits that should result. At the third digit of 10300, replacing
                        // gives 10200, inserting 102300 and deleting 1000. The number of decimals
                        // is fixed, so inserting there overwrites the digit, and deleting leaves a
                        // 0.
                        std::string meant = digits;
                        if (change == replaced || at >= whole)
                            meant[at] = change == deleted ? '0' : '2';
                        else
                            change == inserted ? meant.insert(at, 1, '2') : meant.erase(at, 1);
                        // Every way starts from a fresh copy, so no edit can influence the next
                        // one.
                        MaskEditor editor = before;
                        editor.select(place + start, place + end);
                        for (const char16_t key : std::u16string_view(keys)) press(editor, key);
                        const bool hasRoom = std::ssize(meant) - decimals <= most;
                        // A digit too many may leave the input incomplete. But if the editor calls
                        // it complete, the number must still be right.
                        if (!hasRoom && !editor.isComplete()) continue;
                        ASSERT_TRUE(editor.isComplete()) << shown(before) << ' ' << at << ' ' << toUtf8(keys);
                        // The leading 0 is for a single digit that was deleted. `meant` is empty
                        // then, and std::stoll would throw.
                        ASSERT_EQ(units(editor, decimals + percents), std::stoll('0' + meant))
                            << shown(before) << " became " << shown(editor) << " by " << toUtf8(keys) << " at " << at;
                    }
                }
            }
        }
    }
    useSettings(u"");
}

TEST(EditMasks, arrowKeysKeepTheValueInItsRange) {
    useSettings(u"");
    // A range is written as lowest~highest, and either end can be missing. A step beyond the end
    // is refused and the value stays.
    const struct {
        FormatKind kind;
        const char16_t *mask, *range, *before, *keys;
        const char* text;
    } cases[] = {
        {FormatKind::number, u"0.0", u"", u"0.1", u"↑↑", "2.1"},
        {FormatKind::number, u"0", u"1~3", u"", u"↑↑↑↑", "3!"},
        {FormatKind::number, u"0", u"1~", u"2", u"↓↓", "1!"},
        {FormatKind::date, u"mm/dd/yyyy", u"", u"2007-01-31", u"↑", "02/28/2007"},
        {FormatKind::date, u"mm/dd/yyyy", u"", u"2007-12-31", u"→→↑", "01/01/2008"},
        {FormatKind::date, u"mm/dd/yyyy", u"~2007-02-10", u"2007-01-31", u"↑", "02/10/2007"},
        {FormatKind::time, u"hh:mm", u"", u"23:59", u"→→↑", "23:59!"},
        {FormatKind::datetime, u"dd hh", u"", u"2007-01-01 00:00", u"→→↓", "31 23"},
        {FormatKind::text, u"##", u"", u"12", u"↑", "12!"},
    };
    // A month with fewer days pulls the day back, so 31 January becomes 28 February, or 10
    // February if the range ends there. Days and hours carry over into the next larger part, as
    // from 31 December to 1 January 2008. A time alone has no next day, so 23:59 stays.
    for (const auto& [kind, mask, range, before, keys, text] : cases) {
        MaskEditor editor;
        editor.setMask(mask, kind);
        editor.setOptions({.spinRange = range});
        editor.setText(before);
        MaskAnswer answer = MaskAnswer::done;
        for (const char16_t key : std::u16string_view(keys)) answer = press(editor, key);
        EXPECT_EQ(toUtf8(editor.text()) + (answer == MaskAnswer::refused ? "!" : ""), text) << toUtf8(mask);
    }

    MaskEditor editor;
    // Each choice is a shown text and the value that is stored for it. setText() expects the
    // value, so G shows Green.
    editor.setOptions({.choices = {{u"Red", u"R"}, {u"Green", u"G"}, {u"Grey", u"Y"}}});
    editor.setText(u"G");
    EXPECT_EQ(editor.text(), u"Green");
    editor.enter();
    EXPECT_EQ(editor.selectionEnd(), 5);
    press(editor, u'↑');
    EXPECT_EQ(editor.value(), u"Y");
    // Grey is the last choice, and ↑ does not begin again at the first one.
    EXPECT_EQ(press(editor, u'↑'), MaskAnswer::refused);
    press(editor, u'g');
    EXPECT_EQ(editor.value(), u"G");
    // The program may set a text that is not among the choices. The user cannot type one.
    editor.setText(u"other");
    EXPECT_EQ(editor.text(), u"other");
    EXPECT_EQ(press(editor, u'x'), MaskAnswer::refused);
}

TEST(EditMasks, reportWhenTheFocusShouldMove) {
    MaskEditor editor;
    editor.setMask(u"##", FormatKind::text);
    editor.type(u'1');
    // Without the option, the last character of a full mask is answered like any other.
    EXPECT_EQ(editor.type(u'2'), MaskAnswer::done);
    editor.setOptions({.skipWhenFull = true});
    editor.setText(u"");
    EXPECT_EQ(editor.type(u'1'), MaskAnswer::done);
    EXPECT_EQ(editor.type(u'2'), MaskAnswer::full);
    editor.select(0, 0);
    // Nothing stands before the caret, so Backspace asks for the previous field.
    EXPECT_EQ(editor.backspace(), MaskAnswer::back);
    editor.setMask(u"0.00", FormatKind::number);
    editor.setNull();
    // Pasting leaves one decimal free and is not answered with `full`. The 7 that completes 1.57
    // is. The option set above is still in force after the change of mask.
    EXPECT_EQ(editor.paste(u"1.5"), MaskAnswer::done);
    EXPECT_EQ(editor.type(u'7'), MaskAnswer::full);

    // `length` is the number of digits after which the next field gets the focus, or 0 if it never does.
    const struct {
        const char16_t* mask;
        int length;
    } cases[] = {{u"###,##0", 6}, {u"#,##0", 0}, {u"0000", 4}, {u"0", 1}};
    for (const auto& [mask, length] : cases) {
        editor.setMask(mask, FormatKind::number);
        editor.setNull();
        // Counts the keys up to the one that fills the mask. A mask that begins with "#," grows
        // with the number, so the count stops after 9 keys, and this is taken as never.
        int typed = 1;
        while (typed <= 9 && editor.type(u'7') != MaskAnswer::full) ++typed;
        EXPECT_EQ(typed > 9 ? 0 : typed, length) << toUtf8(mask);
    }
}

// Other applications write dates as it is usual in the region, often with a time.
TEST(EditMasks, readPastedDatesInTheOrderThatTheirMarksShow) {
    const struct {
        const char16_t *region, *mask, *pasted;
        const char* value;
    } cases[] = {
        {u"m/d/yy", u"dd.mm.yyyy hh:mm", u"5/4/2024", "2024-05-04 00:00:00:000000"},
        {u"m/d/yy", u"dd.mm.yyyy hh:mm", u"5/4/2024 10:20", "2024-05-04 10:20:00:000000"},
        {u"m/d/yy", u"dd.mm.yyyy hh:mm", u"5/4/2024, 10:20 PM", "2024-05-04 22:20:00:000000"},
        {u"m/d/yy", u"dd.mm.yyyy hh:mm", u"5.4.2024 10:20", "2024-04-05 10:20:00:000000"},
        {u"dd.mm.yy", u"mm/dd/yyyy hh:mm", u"5.4.2024 10:20", "2024-04-05 10:20:00:000000"},
    };
    // The text is read in the order of the region or of the mask, whichever uses the same marks.
    // With the region m/d/yy and a mask with full stops, 5/4/2024 is 4 May, but 5.4.2024 is 5
    // April.
    for (const auto& [region, mask, pasted, value] : cases) {
        useSettings(u"[intl]\nsShortDate=" + std::u16string(region));
        MaskEditor editor;
        editor.setMask(mask, FormatKind::datetime);
        editor.paste(pasted);
        EXPECT_EQ(toUtf8(editor.value()), value) << toUtf8(pasted) << " in " << toUtf8(mask);
    }
    useSettings(u"");
}

// After Delete has replaced a decimal by 0, the next Delete continues after it. But if the program sets another value,
// it begins at the caret again.
TEST(EditMasks, deleteAtTheCaretAfterTheProgramHasSetAValue) {
    MaskEditor editor;
    editor.setMask(u"0.00", FormatKind::number);
    editor.setNumber(1.25);
    // The caret goes behind the point, and Delete turns the 2 into 0 without moving it. Another
    // Delete would now clear the 5.
    for (const char16_t key : std::u16string_view(u"⇤→→⌦")) press(editor, key);
    EXPECT_EQ(shown(editor), "1.|05");
    const MaskEditor before = editor;
    editor.setNumber(9.87);
    // The selection is taken from the copy, which still remembers the Delete. If this memory came
    // along, the next Delete would clear the 7 and give 9.80 instead of 9.07.
    editor.selectAs(before);
    press(editor, u'⌦');
    EXPECT_EQ(shown(editor), "9.|07");
}

TEST(EditMasks, recognizeChangesAndUndoThem) {
    MaskEditor editor;
    editor.setMask(u"#-##", FormatKind::text);
    editor.setText(u"123");
    EXPECT_FALSE(editor.canUndo());
    // Entering the field marks the state to which undo() returns. The text set by the program
    // before it is no change by the user.
    editor.enter();
    editor.type(u'9');
    editor.type(u'8');
    EXPECT_TRUE(editor.canUndo());
    // The copy has its own memory for undo, so it can still be undone after `editor` has gone
    // back.
    const MaskEditor kept = editor;
    editor.undo();
    EXPECT_EQ(editor.value(), u"123");
    editor.enter();
    editor.type(u'7');
    editor.undo();
    EXPECT_EQ(editor.value(), u"123");  // not 98, which was undone before
    editor = kept;
    EXPECT_EQ(editor.text(), u"9-8_");
    // Keeps the text and makes it the new starting point.
    editor.forgetUndo();
    EXPECT_FALSE(editor.canUndo());

    editor.setOptions({.readOnly = true});
    for (const char16_t key : {u'1', u'⌫', u'⌦', u'↑'}) EXPECT_EQ(press(editor, key), MaskAnswer::refused);
    EXPECT_EQ(editor.paste(u"777"), MaskAnswer::refused);
}

TEST(EditMasks, selectionBeginsAndEndsAtTypedCharacters) {
    MaskEditor editor;
    editor.setMask(u"(###) ###", FormatKind::text);
    editor.setText(u"123456");
    // The brackets and the space belong to the mask, so a selection shrinks to the typed
    // characters inside it. A caret before the closing bracket moves on to the next place for
    // typing.
    editor.select(0, 5);
    EXPECT_EQ(shown(editor), "(|123|) 456");
    editor.select(4, 4);
    EXPECT_EQ(shown(editor), "(123) |456");
    // An end of -1 means the end of the text.
    editor.select(0, -1);
    EXPECT_EQ(shown(editor), "(|123) 456|");
    // With `true` the selection is changed at its end. Without it, the next call drops the
    // selection and puts the caret at its left end.
    editor.move(MaskMove::left, true);
    EXPECT_EQ(shown(editor), "(|123) 45|6");
    editor.move(MaskMove::left);
    EXPECT_EQ(shown(editor), "(|123) 456");
    EXPECT_EQ(editor.paste(std::u16string(10'000'000, u'7')), MaskAnswer::done);
    // The pasted characters are inserted before the six that are there, so the value is longer
    // than the pasted text. What does not fit the mask is kept, and the editor reports it as
    // incomplete.
    EXPECT_TRUE(editor.value().size() > 10'000'000 && !editor.isComplete());
}

TEST(EditMasks, showValuesWithoutAnEditor) {
    // A value that does not fit the mask is shown as it is, so neither "unlisted" nor a third
    // digit gets lost. A short value ends with the marks directly behind its last character, and
    // an empty one shows no marks at all. "A" and "a" also change the case of the letters.
    const struct {
        const char16_t *mask, *value, *text;
    } cases[] = {
        {u"(###) ###-####", u"5551234567", u"(555) 123-4567"},
        {u"(###) ###-####", u"555", u"(555)"},
        {u"(###) ###-####", u"unlisted", u"unlisted"},
        {u"##", u"123", u"123"},
        {u"AA-aa", u"abCD", u"AB-cd"},
        {u"AA", u"", u""},
        {u" ", u"any", u"any"},
    };
    std::u16string text;
    for (const auto& [mask, value, expected] : cases) {
        DisplayFormat::prepareMask(mask, FormatKind::text)->formatText(value, text);
        EXPECT_EQ(text, expected) << toUtf8(mask);
    }
    DisplayFormat::prepareMask(u"0.00", FormatKind::number)->formatNumber(1.5, text);
    EXPECT_EQ(text, u"1.50");
}
