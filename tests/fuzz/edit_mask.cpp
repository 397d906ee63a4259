// Fuzz test: for any mask, value and keys, the caret stays within the text, undo restores the value, and a complete
// value does not change when it is set again.
//
// The input begins with a byte for the kind of mask and for whether it has choices. The mask, the value and the keys
// follow, separated by line feeds.
#include "platform/values/edit_mask.h"

#include "platform/settings/settings.h"
#include "platform/values/date_time.h"

#include "tests/fuzz/known_texts.h"
#include "tests/platform/values/mask_cases.h"

namespace {

// Some characters stand for editing keys, so that a plain text can describe a whole session. The
// characters listed here, such as the parentheses, can therefore not be typed by the test, only
// the others reach editor.type.
void press(MaskEditor& editor, char16_t key) {
    switch (key) {
        case u'←':
            return editor.move(MaskMove::left);
        case u'→':
            return editor.move(MaskMove::right, true);
        case u'⇤':
            return editor.move(MaskMove::home);
        case u'⇥':
            return editor.move(MaskMove::end);
        case u'§':
            return editor.enter();
        case u'⌫':
            editor.backspace();
            return;
        case u'⌦':
            editor.erase();
            return;
        case u'↑':
            editor.spin(1);
            return;
        case u'↓':
            editor.spin(-1000000);
            return;
        case u'(':
            return editor.select(2, 5);
        case u')':
            editor.paste(u"1.5-7/2007");
            return;
        default:
            editor.type(key);
    }
}

// The end may equal the length of the text, because the caret can stand behind the last character.
void checkPlaces(const MaskEditor& editor) {
    const int start = editor.selectionStart(), end = editor.selectionEnd();
    require(0 <= start && start <= end && end <= static_cast<int>(editor.text().size()));
}

// Runs after the value is set and after each key. The results of the first three conversions are
// not compared with anything, they only have to return for any state of the editor.
void checkValue(const MaskEditor& editor) {
    const Text value = editor.value();
    require(value.given() != editor.isNull());
    editor.number();
    editor.decimal(2);
    editor.dateTime();
    if (!editor.isComplete()) return;
    // The value is set in a copy, so that the check does not disturb the text, the caret or the
    // undo state of the editor under test.
    MaskEditor other = editor;
    other.setText(value);
    require(other.value() == value || (editor.number() && other.number() == editor.number()));  // 1.50 and 1.5
}

// Cuts the first line off the text. From "ab\ncd" it returns "ab" and leaves "cd". Without a line
// feed it returns everything and leaves an empty text, so missing parts of the input are simply
// empty.
std::u16string_view takeLine(std::u16string_view& text) {
    const std::size_t end = std::min(text.find(u'\n'), text.size());
    const std::u16string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return line;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Runs once, before the first input. The fixed clock and settings keep a result from depending
    // on the day or on the settings of the machine.
    static const bool isPrepared = [] {
        const VX_DATETIME today = *makeDate(2007, 6, 15);
        setClock(&today);
        useSettings(u"");
        return true;
    }();
    if (size == 0 || !isPrepared) return 0;
    const Text input = fromUtf8({reinterpret_cast<const char*>(data) + 1, size - 1});
    std::u16string_view rest = input;
    MaskEditor editor;
    editor.setMask(takeLine(rest), static_cast<FormatKind>(data[0] % 5 + 1));
    // This holds for the 64 highest values of the byte. They still choose a kind: 0xC0 is 192, so
    // it gives kind 3 with choices.
    if (data[0] >= 0xC0)
        editor.setOptions(
            {.spinRange = u"1~12", .choices = {{u"Red", u"r"}, {u"Rose", u"s"}, {u"12", u"1.5"}, {u"", u""}}});
    editor.setText(takeLine(rest));
    checkValue(editor);
    // The value is read back from the editor, not taken from the input line, because the mask may
    // have changed what was set.
    const Text before = editor.value();
    // Keys after the first 100 are ignored, which bounds the time for one input.
    for (const char16_t key : rest.substr(0, 100)) {
        press(editor, key);
        checkPlaces(editor);
        checkValue(editor);
    }
    // A single undo must take back all keys together. If there is nothing to undo, the keys must
    // have left the value as it was.
    if (editor.canUndo()) editor.undo();
    require(editor.value() == before);
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    return mutateWithKnownTexts(data, size, maxSize, seed, [](std::size_t random) {
        // The quotient chooses the case, the remainder what is taken from it: 0 gives a complete
        // input of three lines, the others one part. So 9 gives only the mask of case 2.
        const auto& known = maskCases[random / 4 % std::size(maskCases)];
        const std::u16string line = u"\n";
        return random % 4 == 0   ? known.mask + line + known.before + line + known.keys
               : random % 4 == 1 ? std::u16string(known.mask)
               : random % 4 == 2 ? std::u16string(known.before)
                                 : std::u16string(known.keys);
    });
}
