// The text of an edit, and how it is seen. Only the edit's own files look here.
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
    bool isBehindLine = false;  // the caret stands at the end of a broken line, and not before the next one
    int limit = 0;
    int scrolledAcross = 0, firstLine = 0;
    bool isSelecting = false;  // by the mouse
    TextRange word;            // of the double click with which that began: it stays marked
    Point doubleAt;
    char16_t half = 0;  // of a character that takes two units and is still being typed

    // One step back. What is typed, or deleted, without a pause is one step.
    enum class Change : std::uint8_t { none, typed, deleted, other } lastChange = Change::none;
    std::u16string undoText;
    int undoAnchor = 0, undoCaret = 0;
    bool canUndo = false;

    PopupChoices menu;
    bool isKeyUsed = false;  // by the menu: what it types means nothing then
    bool isUndone = false;   // the last step, which can be done again

    mutable std::vector<TextRange> lines;  // as they are shown; none: to be found again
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

// Lines as they are shown, without their ends, and the one of a character.
const std::vector<TextRange>& shownLines(const Edit& edit);
int lineOfCharacter(const std::vector<TextRange>& lines, int character);
int linesThatFit(const Edit& edit);

// A place in the text, and whether it is the end of a line rather than the start of the next one
struct EditPlace {
    int character = 0;
    bool isBehindLine = false;
};

int lineOfCaret(const Edit& edit);
bool caretRunsLeft(const Edit& edit);  // the letters around it go from right to left
// Places in the client area
Point placeOfCaret(const Edit& edit);
EditPlace characterAtPlace(const Edit& edit, Point at);

void showCaret(Edit& edit);  // scrolls to it and paints again
void showFirstLine(Edit& edit, int line);
