// The state that painting keeps for each report. Only this folder includes this header.
#pragma once

#include "engine/layout/bands.h"
#include "engine/model/column_object.h"
#include "engine/paint/paint.h"
#include "engine/paint/picture_store.h"

#include <unordered_map>

struct PaintEditDelegate;  // delegates.h

struct PaintState {
    PaintEditDelegate* edit;  // never null
    RowIndicator indicator;
    PictureStore pictures;

    FetchFromWeb fetch;
    std::unordered_map<Text, Text> fetched;

    PaintState();
};
PaintState& paintState(VX_INSTANCE& instance);
