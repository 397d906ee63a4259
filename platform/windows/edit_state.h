// The text of an edit, and how it is shown. Only edit.cpp and edit_view.cpp use this.
#pragma once

#include "platform/windows/control_base.h"
#include "platform/windows/edit_menu.h"

#include <string>
#include <vector>

struct Edit final : WindowControl {
    explicit Edit(WindowHandle ofWindow);

    AccessibleRole role() const override { return AccessibleRole::text; }

    std::u16string text;
    int anchor = 0, caret = 0;
    // Where a line is broken, its end and the start of the next line have the same index. If the caret has this index,
    // true means that it is at the end of the line, and false that it is at the start of the next one.
    bool isBehindLine = false;
    int limit = 0;
    int scrolledAcross = 0, firstLine = 0;
    bool isSelecting = false;  // the mouse button is down to select a text
    // The double-clicked word, which stays selected while the user drags the mouse. Empty after a single click.
    TextRange word;
    Point doubleAt;
    char16_t half = 0;  // first surrogate of a character whose second one has not been typed yet

    // What undo() restores: the state before the last step, or after it if the step was undone. Characters typed one
    // after the other are one step, and so are characters deleted one after the other.
    enum class Change : std::uint8_t { none, typed, deleted, other } lastChange = Change::none;
    std::u16string undoText;
    int undoAnchor = 0, undoCaret = 0;
    bool canUndo = false;

    PopupChoices menu;
    bool isKeyUsed = false;  // the open menu got the last key, so the character of this key is ignored
    bool isUndone = false;   // the last step was undone, and can be done again

    // The lines as they are shown if there are `linesWidth` pixels of room. Empty if they are not known.
    mutable std::vector<TextRange> lines;
    mutable int linesWidth = 0;

    int length() const { return static_cast<int>(text.size()); }
    TextRange selection() const { return {std::min(anchor, caret), std::max(anchor, caret)}; }
    std::u16string_view part(TextRange range) const {
        return std::u16string_view(text).substr(range.start, range.end - range.start);
    }

    void paint() override;
    void fontChanged() override;
    void sizeChanged() override;
    std::optional<Text> ownText() const override { return Text(text); }
    bool takeText(const Text& given) override;

    void focusLost() override;
    int dialogKeys() const override;
    void keyPressed(int key) override;
    void typed(char16_t character) override;
    void copy() override { copySelected(); }
    void cut() override;
    void paste() override;
    void clear() override;
    void undo() override;

    void leftDown(Point at) override;
    void leftUp(Point at) override;
    void leftDouble(Point at) override;
    void mouseMoved(Point at) override;
    void rightUp(Point at) override { openEditMenu(menu, window, at); }
    void childNotified(WindowHandle part, int) override { menu.chosenIn(part); }
    void windowWillClose() override { menu.close(); }
    void captureLost() override { isSelecting = false; }
    void scrolled(ScrollDirection direction, int code, int position) override;
    bool wheelTurned(int way) override;

private:
    bool copySelected() const;
};

// The lines as they are shown, without line ends, and the index of the line that contains a character.
const std::vector<TextRange>& shownLines(const Edit& edit);
int lineOfCharacter(const std::vector<TextRange>& lines, int character);
int linesThatFit(const Edit& edit);

// A position in the text. `isBehindLine` distinguishes the end of a broken line from the start of the next one, which
// have the same index.
struct EditPlace {
    int character = 0;
    bool isBehindLine = false;
};

int lineOfCaret(const Edit& edit);
bool caretRunsLeft(const Edit& edit);  // whether the line with the caret runs from right to left
// Positions in the client area
Point placeOfCaret(const Edit& edit);
EditPlace characterAtPlace(const Edit& edit, Point at);

void showCaret(Edit& edit);  // scrolls to the caret, and invalidates the edit
void showFirstLine(Edit& edit, int line);
