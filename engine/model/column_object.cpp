/*
 * Reduces a column's drafts to one edit style.
 */
#include "engine/model/column_object.h"

AnyEditStyle EditDrafts::first() const {
    AnyEditStyle chosen = EditField::assumed();
    const auto take = [&](const auto& draft) {
        if (draft) chosen = *draft;
        return draft.has_value();
    };
    // The || stops at the first draft present, so later ones cannot overwrite it.
    std::apply([&](const auto&... drafts) { (take(drafts) || ...); }, styles);
    return chosen;
}
