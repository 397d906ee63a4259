#include "platform/values/edit_mask.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <gtest/gtest.h>

namespace {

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

// The text with a bar where the caret stands, or one at each end of the selection.
std::string shown(const MaskEditor& editor) {
    std::u16string text = editor.text();
    const int start = editor.selectionStart(), end = editor.selectionEnd();
    if (end != start) text.insert(end, 1, u'|');
    return toUtf8(text.insert(start, 1, u'|'));
}

}  // namespace

// The reference of edit masks: what is shown and what the value is after some keys. "§" selects everything, as entering
// the field does, and "!" behind the text says that the last key was refused.
TEST(EditMasks, takeKeys) {
    using enum FormatKind;
    const struct {
        FormatKind kind;
        const char16_t *mask, *before, *keys;
        const char *text, *value;
    } cases[] = {
        // texts
        {text, u"(###) ###-####", u"", u"", "(|___) ___-____", ""},
        {text, u"(###) ###-####", u"", u"555", "(555) |___-____", "555"},
        {text, u"(###) ###-####", u"", u"(555) 12", "(555) 12|_-____", "55512"},
        {text, u"(###) ###-####", u"", u"5x", "(5|__) ___-____!", "5"},
        {text, u"(###) ###-####", u"5551234567", u"⇥8", "(555) 123-4567|!", "5551234567"},
        {text, u"(###) ###-####", u"5551234567", u"§9", "(9|__) ___-____", "9"},
        {text, u"(###) ###-####", u"5551234567", u"→→→⌫", "(55|_) 123-4567", "55 1234567"},
        {text, u"(###) ###-####", u"(555) 123-4567", u"⌦", "(|_55) 123-4567", " 551234567"},
        {text, u"(###) ###-####", u"", u"⌫", "(|___) ___-____!", ""},
        {text, u"AA-aa\\#*", u"", u"aBCd!", "AB-cd#!|", "ABcd!"},
        {text, u"AA", u"", u"É1", "É|_!", "É"},
        {text, u"", u"any", u"⇥ text", "any text|", "any text"},
        {text, u" ", u"any", u"⌦", "|ny", "ny"},
        // numbers
        {number, u"#,##0.00", u"", u"", "|", ""},
        {number, u"#,##0.00", u"", u"5", "5|.00", "5"},
        {number, u"#,##0.00", u"", u"1234567", "1,234,567|.00", "1234567"},
        {number, u"#,##0.00", u"", u"12.345", "12.34|!", "12.34"},
        {number, u"#,##0.00", u"", u".5", "0.5|0", "0.5"},
        {number, u"#,##0.00", u"", u"0", "0|.00", "0"},
        {number, u"#,##0.00", u"", u"05", "5|.00", "5"},
        {number, u"#,##0.00", u"", u"5-", "-5|.00", "-5"},
        {number, u"#,##0.00", u"", u"-5", "-5|.00", "-5"},
        {number, u"#,##0.00", u"", u"-", "-|", ""},
        {number, u"#,##0.00", u"", u"-5-", "5|.00", "5"},
        {number, u"#,##0.00", u"1234.5", u"", "|1,234.50", "1234.5"},
        {number, u"#,##0.00", u"1234.5", u"⇥⌫⌫⌫", "123|.00", "123"},
        {number, u"#,##0.00", u"1234.5", u"⌦", "|234.50", "234.5"},
        {number, u"#,##0.00", u"1005", u"⌦", "|5.00", "5"},
        {number, u"#,##0.00", u"1234.56", u".9", "1,234.9|6", "1234.96"},
        {number, u"#,##0.00", u"1234.56", u"§7", "7|.00", "7"},
        {number, u"#,##0.00", u"5", u"§⌫", "|", ""},
        {number, u"#,##0.00", u"0", u"7", "7|.00", "7"},
        {number, u"#,##0.00", u"", u"5x", "5|.00!", "5"},
        {number, u"###", u"", u"1234", "123|!", "123"},
        {number, u"###", u"", u"12.", "12|!", "12"},
        {number, u"0000", u"", u"42", "0042|", "42"},
        {number, u"0.##", u"", u"5.", "5.|", "5."},
        {number, u"0.##", u"", u"5.00", "5.00|", "5.00"},
        {number, u"0.##", u"1234", u"→→.", "12.|34", "12.34"},
        {number, u"0.0%", u"0.125", u"⇥", "12.5|%", "0.125"},
        {number, u"0.0%", u"", u"50", "50|.0%", "0.50"},
        {number, u"$0.00;($0.00)", u"-5", u"→1", "($51|.00)", "-51"},
        {number, u"[general]", u"", u"1.25", "1.25|", "1.25"},
        {number, u"0.0e+0", u"1500", u"", "|1500", "1500"},
        {number, u"", u"7", u"⇥5", "75|", "75"},
        // dates
        {date, u"mm/dd/yyyy", u"", u"", "|__/__/____", ""},
        {date, u"mm/dd/yyyy", u"", u"01312007", "01/31/2007|", "2007-01-31"},
        {date, u"mm/dd/yyyy", u"", u"1/5/7/", "01/05/2007|", "2007-01-05"},
        {date, u"mm/dd/yyyy", u"", u"5", "05/|__/____", "05/__/____"},
        {date, u"mm/dd/yyyy", u"", u"13", "1|_/__/____!", "1_/__/____"},
        {date, u"mm/dd/yyyy", u"", u"0230", "02/30/|____", "02/30/____"},
        {date, u"mm/dd/yyyy", u"", u"02302023", "02/30/2023|", "02/30/2023"},
        {date, u"mm/dd/yyyy", u"2007-12-31", u"0", "0|2/31/2007", "02/31/2007"},
        {date, u"mm/dd/yyyy", u"2007-09-30", u"1", "1|_/30/2007", "2007-01-30"},
        {date, u"mm/dd/yyyy", u"2007-01-31", u"§⌫", "|__/__/____", ""},
        {date, u"mm/dd/yyyy", u"no date", u"", "|__/__/____", ""},
        {date, u"d.m.yy", u"1907-01-31", u"1", "1|1.01.07", "1907-01-11"},
        {date, u"d.m.yy", u"", u"310149", "31.01.49|", "2049-01-31"},
        {date, u"dddd, mmmm d, yyyy", u"2007-01-31", u"", "|01 31, 2007", "2007-01-31"},
        {date, u"mm/yyyy", u"2007-01-31", u"5", "05/|2007", "2007-05-31"},
        {date, u"[general]", u"2007-01-31", u"", "|01/31/07", "2007-01-31"},
        {time, u"hh:mm", u"", u"930", "09:30|", "09:30:00:000000"},
        {time, u"hh:mm", u"", u"9", "09:|__", "09:00:00:000000"},
        {time, u"hh:mm", u"10:20:30.5", u"23", "23:|20", "23:20:30:500000"},
        {time, u"hh:mm am/pm", u"21:05", u"", "|21:05", "21:05:00:000000"},
        {time, u"ss.fff", u"0:00:09.12", u"⇥⌫5", "09.125|", "00:00:09:125000"},
        {datetime, u"[SHORTDATE] [TIME]", u"", u"01310721", "01/31/07 21:|__:__", "2007-01-31 21:00:00:000000"},
    };
    useSettings(u"");
    for (const auto& [kind, mask, before, keys, text, value] : cases) {
        MaskEditor editor;
        ASSERT_TRUE(editor.setMask(mask, kind)) << toUtf8(mask);
        editor.setText(before);
        MaskAnswer answer = MaskAnswer::done;
        for (const char16_t key : std::u16string_view(keys)) answer = press(editor, key);
        const std::string name = toUtf8(mask) + " after " + toUtf8(keys);
        EXPECT_EQ(shown(editor) + (answer == MaskAnswer::refused ? "!" : ""), text) << name;
        EXPECT_EQ(toUtf8(editor.value()), value) << name;
    }
}

TEST(EditMasks, keepTheOldOneWhenANewOneIsBad) {
    MaskEditor editor;
    ASSERT_TRUE(editor.setMask(u"###", FormatKind::text));
    editor.setText(u"123");
    EXPECT_FALSE(editor.setMask(u"fixed", FormatKind::text));
    EXPECT_FALSE(editor.setMask(u"##\\", FormatKind::text));
    EXPECT_FALSE(editor.setMask(u"0.0.0", FormatKind::number));
    EXPECT_FALSE(editor.setMask(u"\"no date\"", FormatKind::date));
    EXPECT_EQ(editor.text(), u"123");
    ASSERT_TRUE(editor.setMask(u"#-##", FormatKind::text));
    EXPECT_EQ(editor.text(), u"1-23");
}

TEST(EditMasks, exchangeTypedValues) {
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    MaskEditor editor;
    editor.setMask(u"#,##0.00", FormatKind::number);
    editor.setNumber(-1234.5);
    EXPECT_EQ(editor.text(), u"-1.234,50");
    EXPECT_EQ(editor.value(), u"-1234,5");
    EXPECT_EQ(editor.number(), -1234.5);
    EXPECT_EQ(plainText(*editor.decimal(2)), u"-1234.50");
    editor.setDecimal(*parseDecimal("123456789012345678901234567.89", 2));
    EXPECT_EQ(plainText(*editor.decimal(2)), u"123456789012345678901234567.89");
    editor.setNumber(1e300);
    EXPECT_EQ(editor.number(), 1e300);
    editor.setNull();
    EXPECT_TRUE(editor.isNull() && editor.isComplete() && !editor.number() && !editor.value().given());
    EXPECT_EQ(editor.paste(u"1.234,56"), MaskAnswer::done);
    EXPECT_EQ(editor.number(), 1234.56);
    useSettings(u"");

    editor.setMask(u"mm/dd/yyyy", FormatKind::date);
    editor.setDateTime(*makeDate(2007, 1, 31));
    EXPECT_EQ(compareDates(*editor.dateTime(), *makeDate(2007, 1, 31)), 0);
    editor.type(u'2');
    EXPECT_FALSE(editor.isComplete() || editor.dateTime());
}

TEST(EditMasks, stepInTheirRange) {
    useSettings(u"");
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
    editor.setOptions({.choices = {{u"Red", u"R"}, {u"Green", u"G"}, {u"Grey", u"Y"}}});
    editor.setText(u"G");
    EXPECT_EQ(editor.text(), u"Green");
    press(editor, u'↑');
    EXPECT_EQ(editor.value(), u"Y");
    EXPECT_EQ(press(editor, u'↑'), MaskAnswer::refused);
    press(editor, u'g');
    EXPECT_EQ(editor.value(), u"G");
    editor.setText(u"other");
    EXPECT_EQ(editor.text(), u"other");
    EXPECT_EQ(press(editor, u'x'), MaskAnswer::refused);
}

TEST(EditMasks, tellWhenTheFocusShouldMove) {
    MaskEditor editor;
    editor.setMask(u"##", FormatKind::text);
    editor.type(u'1');
    EXPECT_EQ(editor.type(u'2'), MaskAnswer::done);
    editor.setOptions({.skipWhenFull = true});
    editor.setText(u"");
    EXPECT_EQ(editor.type(u'1'), MaskAnswer::done);
    EXPECT_EQ(editor.type(u'2'), MaskAnswer::full);
    editor.select(0, 0);
    EXPECT_EQ(editor.backspace(), MaskAnswer::back);
    editor.setMask(u"0.00", FormatKind::number);
    editor.setNull();
    EXPECT_EQ(editor.paste(u"1.5"), MaskAnswer::done);
    EXPECT_EQ(editor.type(u'7'), MaskAnswer::full);
}

TEST(EditMasks, knowChangesAndUndoThem) {
    MaskEditor editor;
    editor.setMask(u"#-##", FormatKind::text);
    editor.setText(u"123");
    EXPECT_FALSE(editor.canUndo());
    editor.enter();
    editor.type(u'9');
    editor.type(u'8');
    EXPECT_TRUE(editor.canUndo());
    const MaskEditor kept = editor;
    editor.undo();
    EXPECT_EQ(editor.value(), u"123");
    editor = kept;
    EXPECT_EQ(editor.text(), u"9-8_");
    editor.forgetUndo();
    EXPECT_FALSE(editor.canUndo());

    editor.setOptions({.readOnly = true});
    for (const char16_t key : {u'1', u'⌫', u'⌦', u'↑'}) EXPECT_EQ(press(editor, key), MaskAnswer::refused);
    EXPECT_EQ(editor.paste(u"777"), MaskAnswer::refused);
}

TEST(EditMasks, selectWithoutFixedText) {
    MaskEditor editor;
    editor.setMask(u"(###) ###", FormatKind::text);
    editor.setText(u"123456");
    editor.select(0, 5);
    EXPECT_EQ(shown(editor), "(|123|) 456");
    editor.select(4, 4);
    EXPECT_EQ(shown(editor), "(123) |456");
    editor.select(0, -1);
    EXPECT_EQ(shown(editor), "(|123) 456|");
    editor.move(MaskMove::left, true);
    EXPECT_EQ(shown(editor), "(|123) 45|6");
    editor.move(MaskMove::left);
    EXPECT_EQ(shown(editor), "(|123) 456");
    EXPECT_EQ(editor.paste(std::u16string(10'000'000, u'7')), MaskAnswer::done);
    EXPECT_EQ(editor.text(), u"(777) 777");
}

TEST(EditMasks, showValuesWithoutAnEditor) {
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
