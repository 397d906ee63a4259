// What the paint room keeps with an instance.
#pragma once

#include "engine/layout/bands.h"
#include "engine/model/column_object.h"
#include "engine/paint/picture_store.h"

#include <functional>
#include <unordered_map>

struct PaintAsksEdit;  // questions.h

// What marks the current row at its left edge.
struct RowIndicator {
    enum class Kind : std::uint8_t { none, focusRectangle, picture };
    Kind kind = Kind::none;
    Bitmap picture;
    Point offset;
};

struct PaintState {
    PaintAsksEdit* edit;  // never null
    RowIndicator indicator;
    PictureStore pictures;

    // Pictures from the web: the program fetches each once and names the file that holds it.
    std::function<Text(VX_INSTANCE& instance, const Text& address)> fetch;
    std::unordered_map<Text, Text> fetched;

    PaintState();
};
PaintState& paintState(VX_INSTANCE& instance);
