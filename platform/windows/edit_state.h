// The text of an edit, and how it is seen. Only the edit's own files look here.
#pragma once

#include "platform/windows/control_base.h"

#include <string>
#include <vector>

struct Edit {
    static constexpr std::u16string_view propertyName = u"edit";

    std::u16string text;
    int anchor = 0, caret = 0;
    int limit = 0;
    FontHandle font = prepareFont({});
    int scrolledAcross = 0, firstLine = 0;
    bool isSelecting = false;  // by the mouse
    char16_t half = 0;         // of a character that takes two units and is still being typed

    // One step back. What is typed, or deleted, without a pause is one step.
    enum class Change : std::uint8_t { none, typed, deleted, other } lastChange = Change::none;
    std::u16string undoText;
    int undoAnchor = 0, undoCaret = 0;
    bool canUndo = false;

    mutable std::vector<TextRange> lines;  // as they are shown; none: to be found again
    mutable int linesWidth = 0;

    int length() const { return static_cast<int>(text.size()); }
    TextRange selection() const { return {std::min(anchor, caret), std::max(anchor, caret)}; }
    std::u16string_view part(TextRange range) const {
        return std::u16string_view(text).substr(static_cast<std::size_t>(range.start),
                                                static_cast<std::size_t>(range.end - range.start));
    }
};

bool hasStyle(WindowHandle window, std::uint32_t style);

// Lines as they are shown, without their ends, and the one of a character.
const std::vector<TextRange>& shownLines(WindowHandle window, const Edit& edit);
int lineOfCharacter(const std::vector<TextRange>& lines, int character);
int linesThatFit(WindowHandle window, const Edit& edit);

// Places in the client area
Point placeOfCharacter(WindowHandle window, const Edit& edit, int character);
int characterAtPlace(WindowHandle window, const Edit& edit, Point at);

void showCaret(WindowHandle window, Edit& edit);  // scrolls to it and paints again
void showFirstLine(WindowHandle window, Edit& edit, int line);
void scrollEdit(WindowHandle window, Edit& edit, unsigned message, int code);
void paintEdit(WindowHandle window, const Edit& edit);
