// Reports of rich text at work: letters, contracts and certificates, one for each row.
//
//     texts.h    the document, from the definition and back
//     fields.h   what its fields show for a row
//     paper.h    the paper it is laid out for, and the documents of all rows on it
//     report.h   the document in a window: people type into its fields and change its text
//
// The document itself is a thing of its own (platform/richtext). It is as wide in the window as on paper, so its lines
// break at the same places. The current item of such a report is the field in which a person types.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/accessibility.h"

#include <optional>

// To be called for every new report of this kind, behind connectEditDelegates().
void startRichText(VX_INSTANCE& instance);

// The letter in the window as people hear it; nothing while its fields are being evaluated.
std::optional<AccessibleText> accessibleRichText(VX_INSTANCE& instance);
void selectInLetter(VX_INSTANCE& instance, int start, int end);
