// The context menu of the editor, the lists of its tool bar, and its dialogs for fonts and paragraphs.
#include "platform/draw/faces.h"
#include "platform/richtext/character_toggles.h"
#include "platform/richtext/editor_state.h"
#include "platform/values/number_text.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <cmath>

namespace {

// Lets the user restyle the selection through pick lists, two dialogs and a menu. Lists report a
// choice as a number, which serves as an index into the table or vector that filled them, so both
// must keep the same order. Each dialog edits a copy of the current style and hands it back only
// after OK. The methods of the state then compare that copy with the style from before the dialog
// and carry over just the members that differ. The menu leads to these same dialogs and shares the
// list object `choices` with the tool bar.
constexpr int sizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72};

struct NamedColor {
    std::u16string_view name;
    Color color;
};
// The position links a name, its swatch and its color. Number 9 is Red in the texts, in the
// picture and when the choice is applied, so all of them follow if rows are moved.
constexpr NamedColor colors[] = {
    {u"Black", rgb(0, 0, 0)},      {u"Maroon", rgb(128, 0, 0)},    {u"Green", rgb(0, 128, 0)},
    {u"Olive", rgb(128, 128, 0)},  {u"Navy", rgb(0, 0, 128)},      {u"Purple", rgb(128, 0, 128)},
    {u"Teal", rgb(0, 128, 128)},   {u"Gray", rgb(128, 128, 128)},  {u"Silver", rgb(192, 192, 192)},
    {u"Red", rgb(255, 0, 0)},      {u"Lime", rgb(0, 255, 0)},      {u"Yellow", rgb(255, 255, 0)},
    {u"Blue", rgb(0, 0, 255)},     {u"Fuchsia", rgb(255, 0, 255)}, {u"Aqua", rgb(0, 255, 255)},
    {u"White", rgb(255, 255, 255)}};

ListPicture swatches() {
    return {14, [](DeviceContext& device, const Rect& place, int number) {
                // Fills the whole place first and then all but its edge, which leaves a gray
                // frame. Without it, White would not stand out from a white list.
                device.fill(place, systemColor(colorGrayText));
                device.fill(place.grownBy(-1), colors[number].color);
            }};
}

// Rounds to two decimals, so 1.256 becomes 1.26. The paragraph dialog also compares these texts to
// find out whether a field was changed, so more or fewer decimals here would alter that test too.
Text asText(double number) { return Text(regionalNumber(plainText(std::round(number * 100) / 100))); }

std::vector<Text> textsOf(const auto& table, auto name) {
    std::vector<Text> texts;
    for (const auto& row : table) texts.emplace_back(name(row));
    return texts;
}
std::vector<Text> sizeTexts() { return textsOf(sizes, asText); }
std::vector<Text> colorTexts() {
    return textsOf(colors, [](const NamedColor& color) { return color.name; });
}

// Dialogs

// Runs a dialog, and returns whether it was closed with OK. `begin` fills in the controls. `take` reads them when OK is
// pressed, and ends the dialog if they are valid.
bool isFilledIn(const DialogTemplate& form, WindowHandle owner, const std::function<void(Dialog&)>& begin,
                const std::function<void(Dialog&)>& take) {
    // Returns true for OK even if `take` refused the input, because the message has been dealt
    // with either way. Cancel is not handled here and is left to Dialog::run.
    const auto answer = [&](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
        if (message == messageInitDialog) begin(dialog);
        const bool isOk = message == messageCommand && lowWord(word) == answerOk;
        if (isOk) take(dialog);
        return isOk;
    };
    return Dialog::run(form, owner, answer) == answerOk;
}

// `firstToggle` must stay the last and highest id. The check boxes count up from it: 103, 104 and
// so on.
enum LetterControl { face = 100, points, color, firstToggle };

// clang-format off
constexpr DialogItem letterItems[] = {
    {u"static", u"&Font:", -1, 7, 9, 40, 9},
    {u"combobox", u"", face, 50, 7, 100, 14, styleTabStop},
    {u"static", u"&Size:", -1, 7, 27, 40, 9},
    {u"edit", u"", points, 50, 25, 40, 13, styleTabStop | styleBorder},
    {u"static", u"&Color:", -1, 7, 45, 40, 9},
    {u"combobox", u"", color, 50, 43, 100, 14, styleTabStop},
    {u"button", u"OK", answerOk, 177, 7, 46, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 177, 25, 46, 14, styleTabStop}};
// clang-format on

// Adds check boxes for bold and the like, two in each row.
std::vector<DialogItem> itemsForLetters() {
    std::vector<DialogItem> items(std::begin(letterItems), std::end(letterItems));
    int number = 0;
    for (const CharacterToggle& toggle : characterToggles) {
        // Inserting before the last two items keeps OK and Cancel at the end, and so last in the
        // tab order, while the toggles keep their own order. Toggle number 3 gets the id 106 and
        // goes to x = 50 + 60 = 110, y = 62 + 14 = 76. A third row would end at 101, below the
        // form's height of 94, so a fifth toggle needs a taller form.
        items.insert(items.end() - 2, {u"button", toggle.name, firstToggle + number, 50 + number % 2 * 60,
                                       62 + number / 2 * 14, 60, 11, styleTabStop | buttonCheckBox});
        ++number;
    }
    return items;
}

std::optional<CharacterStyle> askForLetterStyle(CharacterStyle style, WindowHandle owner) {
    // Read once and used for both filling the list and looking up the choice, so that the chosen
    // number refers to the same face in both.
    const std::vector<Text> faces = faceNames();
    const auto begin = [&](const Dialog& dialog) {
        setListTexts(listOfDropDown(dialog.item(face)), faces);
        setListTexts(listOfDropDown(dialog.item(color)), colorTexts());
        setListPicture(listOfDropDown(dialog.item(color)), swatches());
        chooseInList(listOfDropDown(dialog.item(face)), findInList(listOfDropDown(dialog.item(face)), style.face));
        // A color outside the table chooses no entry. `take` then finds a negative number and
        // keeps the color as it was.
        const auto known = std::ranges::find(colors, style.color, &NamedColor::color);
        if (known != std::end(colors))
            chooseInList(listOfDropDown(dialog.item(color)), static_cast<int>(known - std::begin(colors)));
        dialog.setText(points, asText(style.points));
        // The ids must count through characterToggles in the same order as in itemsForLetters.
        // `take` repeats this loop to read the boxes.
        for (int id = firstToggle; const CharacterToggle& toggle : characterToggles)
            setChecked(dialog.item(id++), style.*toggle.style);
    };
    const auto take = [&](Dialog& dialog) {
        const int chosenFace = chosenInList(listOfDropDown(dialog.item(face))),
                  chosenColor = chosenInList(listOfDropDown(dialog.item(color)));
        const auto size = parseNumber(dialog.text(points), NumberForm::typed);
        // Returns before any member is written and without ending the dialog, so the user can
        // correct the size and press OK again.
        if (!size || *size < 1 || *size > 1638) return dialog.goTo(points);
        // Rounds to half points: 10.3 becomes 21 / 2 = 10.5, and 10.2 becomes 20 / 2 = 10.
        style.points = std::round(*size * 2) / 2;
        if (chosenFace >= 0) style.face = faces[chosenFace];
        if (chosenColor >= 0) style.color = colors[chosenColor].color;
        for (int id = firstToggle; const CharacterToggle& toggle : characterToggles)
            style.*toggle.style = isChecked(dialog.item(id++));
        dialog.end(answerOk);
    };
    const std::vector<DialogItem> items = itemsForLetters();
    return isFilledIn({u"Font", 230, 94, items}, owner, begin, take) ? std::optional(style) : std::nullopt;
}

// These ids may repeat those of the font dialog, because each dialog looks up only its own
// controls.
enum ParagraphControl { alignment = 100, left, right, firstLine, before, after, spacing, unit };

// clang-format off
constexpr DialogItem paragraphItems[] = {
    {u"static", u"&Alignment:", -1, 7, 9, 60, 9},
    {u"combobox", u"", alignment, 70, 7, 80, 14, styleTabStop},
    {u"static", u"Indent &left:", -1, 7, 27, 60, 9},
    {u"edit", u"", left, 70, 25, 40, 13, styleTabStop | styleBorder},
    {u"static", u"", unit, 115, 27, 40, 9},
    {u"static", u"Indent &right:", -1, 7, 43, 60, 9},
    {u"edit", u"", right, 70, 41, 40, 13, styleTabStop | styleBorder},
    {u"static", u"&First line:", -1, 7, 59, 60, 9},
    {u"edit", u"", firstLine, 70, 57, 40, 13, styleTabStop | styleBorder},
    {u"static", u"Space &before:", -1, 7, 75, 60, 9},
    {u"edit", u"", before, 70, 73, 40, 13, styleTabStop | styleBorder},
    {u"static", u"pt", -1, 115, 75, 40, 9},
    {u"static", u"Space a&fter:", -1, 7, 91, 60, 9},
    {u"edit", u"", after, 70, 89, 40, 13, styleTabStop | styleBorder},
    {u"static", u"Line &spacing:", -1, 7, 107, 60, 9},
    {u"edit", u"", spacing, 70, 105, 40, 13, styleTabStop | styleBorder},
    {u"button", u"OK", answerOk, 167, 7, 46, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 167, 25, 46, 14, styleTabStop}};
// clang-format on

std::optional<ParagraphStyle> askForParagraphStyle(ParagraphStyle style, bool isMetric, WindowHandle owner) {
    // Twips in one shown unit. An indent of 720 twips appears as 0.5 inch or 1.27 cm.
    const double perUnit = isMetric ? twipsPerInch / 2.54 : twipsPerInch;
    // Drives both filling and reading the number fields. Indents use the unit of the user, while
    // the spaces before and after are in points. A new length needs a row here, an item in the
    // form and a place in the list of showParagraphDialog.
    const struct {
        int id;
        int ParagraphStyle::*length;
        double twips;
    } lengths[] = {{left, &ParagraphStyle::left, perUnit},
                   {right, &ParagraphStyle::right, perUnit},
                   {firstLine, &ParagraphStyle::firstLine, perUnit},
                   {before, &ParagraphStyle::before, twipsPerPoint},
                   {after, &ParagraphStyle::after, twipsPerPoint}};
    const auto begin = [&](const Dialog& dialog) {
        const WindowHandle list = listOfDropDown(dialog.item(alignment));
        // The order must match the values of Alignment, since the number in the list is cast from
        // and to that type.
        setListTexts(list, {u"Left", u"Right", u"Center", u"Justified"});
        chooseInList(list, static_cast<int>(style.alignment));
        dialog.setText(unit, isMetric ? u"cm" : u"inch");
        for (const auto& [id, length, twips] : lengths) dialog.setText(id, asText(style.*length / twips));
        dialog.setText(spacing, asText(style.lineSpacing));
    };
    const auto take = [&](Dialog& dialog) {
        // A limit in twips, compared after conversion, so it is the same length in each unit: 22
        // inches, 55.88 cm or 1584 points.
        constexpr int most = 31680;
        // Collects the values apart from `style`. If a later field is refused, `style` still holds
        // what the dialog first showed, and the comparisons below need that when OK is pressed
        // again.
        ParagraphStyle taken = style;
        for (const auto& [id, length, twips] : lengths) {
            const auto number = parseNumber(dialog.text(id), NumberForm::typed);
            const bool mayBeNegative = id == left || id == right || id == firstLine;
            if (!number || std::abs(*number * twips) > most || (*number < 0 && !mayBeNegative)) return dialog.goTo(id);
            // The text is rounded, so converting it back would shift untouched values. 100 twips
            // appear as 0.18 cm, which would return as 102.
            if (asText(*number) == asText(style.*length / twips)) continue;  // the user has not changed it
            taken.*length = static_cast<int>(std::lround(*number * twips));
        }
        const auto lines = parseNumber(dialog.text(spacing), NumberForm::typed);
        if (!lines || *lines < 0.1 || *lines > 100) return dialog.goTo(spacing);
        // New line spacing clears `lineHeight`. If the shown spacing is unchanged, both members
        // stay.
        if (asText(*lines) != asText(style.lineSpacing)) taken.lineSpacing = *lines, taken.lineHeight = 0;
        // Without a choice, the first entry applies.
        taken.alignment = static_cast<Alignment>(std::max(0, chosenInList(listOfDropDown(dialog.item(alignment)))));
        style = taken;
        dialog.end(answerOk);
    };
    return isFilledIn({u"Paragraph", 220, 126, paragraphItems}, owner, begin, take) ? std::optional(style)
                                                                                    : std::nullopt;
}

}  // namespace

// The dialogs for formats only apply what the user has changed in them. All other differences within the selection
// stay.

void DocumentEditor::State::showCharacterDialog() {
    const CharacterStyle now = letters();
    const auto wanted = askForLetterStyle(now, window);
    // Tested after the dialog, since other messages are handled while it is open and `owner` may
    // be null by then.
    if (!wanted || !owner) return;
    changeCharacterStyle([&](CharacterStyle& style) {
        if (wanted->face != now.face) style.face = wanted->face;
        // The tolerance is smaller than the half-point steps of the dialog. A size of 10.04 comes
        // back as 10 and is left alone, while 10.5 instead of 10 is applied.
        if (std::abs(wanted->points - now.points) > 0.1) style.points = wanted->points;
        if (wanted->color != now.color) style.color = wanted->color;
        // The binding must name as many members as CharacterToggle has. `*wanted.*member` means
        // `(*wanted).*member`.
        for (const auto& [member, name, key, sign] : characterToggles)
            if (*wanted.*member != now.*member) style.*member = *wanted.*member;
    });
}

void DocumentEditor::State::showParagraphDialog() {
    const ParagraphStyle now = paragraph();
    const auto wanted = askForParagraphStyle(now, options.metric, window);
    if (!wanted || !owner || *wanted == now) return;
    changeParagraphs([&](ParagraphStyle& style) {
        if (wanted->alignment != now.alignment) style.alignment = wanted->alignment;
        for (int ParagraphStyle::*const length :
             {&ParagraphStyle::left, &ParagraphStyle::right, &ParagraphStyle::firstLine, &ParagraphStyle::before,
              &ParagraphStyle::after})
            if (*wanted.*length != now.*length) style.*length = *wanted.*length;
        // Spacing and height are copied as a pair, because a new spacing comes with a height of 0
        // that must replace the old one in every changed paragraph. This return skips everything
        // after it, so put other members above.
        if (wanted->lineSpacing == now.lineSpacing && wanted->lineHeight == now.lineHeight) return;
        style.lineSpacing = wanted->lineSpacing;
        style.lineHeight = wanted->lineHeight;
    });
}

void DocumentEditor::State::openChoice(EditorBars::Choice choice, Point client) {
    const Point at = toScreen(window, client);
    if (choice == EditorBars::Choice::face) {
        const std::vector<Text> faces = faceNames();
        // The callback keeps its own copy of the faces, because the local vector is gone once this
        // method returns. Sizes and colors need no copy, as their tables are constants.
        choices.open(window, at, faces, [this, faces](int n) {
            changeCharacterStyle([&](CharacterStyle& style) { style.face = faces[n]; });
        });
    }
    if (choice == EditorBars::Choice::size)
        choices.open(window, at, sizeTexts(),
                     [this](int n) { changeCharacterStyle([&](CharacterStyle& style) { style.points = sizes[n]; }); });
    if (choice == EditorBars::Choice::color)
        choices.open(
            window, at, colorTexts(),
            [this](int n) { changeCharacterStyle([&](CharacterStyle& style) { style.color = colors[n].color; }); },
            swatches());
}

void DocumentEditor::State::openMenu(Point client) {
    const Point at = toScreen(window, client);
    // While `typed` is set, undo, cut and paste can still be offered, but inserting a field
    // cannot.
    const bool canChange = canChangeText() && !typed, canEdit = canChange || typed, isAny = anchor != caret;
    const std::vector<Text> fields = canChange && owner ? owner->fieldsToInsert() : std::vector<Text>();
    // Undo looks at the steps of `typed` if it is set, and otherwise at those of the document. The
    // entry for fields opens its list from the callback of the menu, on the same `choices`, so
    // that object must allow being reopened there.
    const struct {
        const char16_t* text;
        bool isOffered;
        std::function<void()> use;
    } items[] = {
        {u"Undo", canEdit && !(typed ? typed->undo.empty() : undoSteps.empty()), [this] { undo(true); }},
        {u"Cut", canEdit && isAny, [this] { cut(); }},
        {u"Copy", isAny, [this] { copy(); }},
        {u"Paste", canEdit && !clipboardText().empty(), [this] { paste(); }},
        {u"Font…", canChangeText(), [this] { showCharacterDialog(); }},
        {u"Paragraph…", canChangeText(), [this] { showParagraphDialog(); }},
        {u"Insert field…", canChange && !fields.empty(),
         [this, at, fields] { choices.open(window, at, fields, [this, fields](int n) { insertField(fields[n]); }); }},
    };
    std::vector<Text> texts;
    // Grows in step with `texts`, so numbers count only the offered entries. With nothing to undo
    // and nothing selected, Paste is number 0.
    std::vector<std::function<void()>> uses;
    for (const auto& [text, isOffered, use] : items) {
        if (!isOffered) continue;
        texts.emplace_back(text);
        uses.push_back(use);
    }
    if (!texts.empty()) choices.open(window, at, std::move(texts), [uses](int number) { uses[number](); });
}
