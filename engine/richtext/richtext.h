// Rich text reports: documents with fields, such as letters, contracts and certificates. The definition contains one
// document, or names a file with it. The document is shown for each row, with the values of the row in its fields.
//
//     texts.h    reads the document from the definition, and writes it back
//     fields.h   what its fields show for a row
//     paper.h    the paper, and the printed documents of all rows
//     report.h   the document in a window, where the user fills in the fields and changes the text
//
// Documents and their editor are in platform/richtext. A document is as wide in the window as on paper, so its lines
// usually break at the same places. The current item is the field in which the user types.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/accessibility.h"

#include <optional>

// Makes the document of a new rich text report. Call after connectEditDelegates().
void startRichText(VX_INSTANCE& instance);

// The document in the window, for screen readers. std::nullopt if there is no window, or while the fields are being
// evaluated.
std::optional<AccessibleText> accessibleRichText(VX_INSTANCE& instance);
void selectInLetter(VX_INSTANCE& instance, int start, int end);
