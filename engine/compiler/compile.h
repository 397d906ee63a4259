// From the text of a definition to a live report.
#pragma once

#include "engine/model/instance.h"

#include <memory>
#include <string_view>

struct CompiledReport {
    std::unique_ptr<VX_INSTANCE> instance;  // none when the text was wrong
    Text error;
    bool isSilent = false;  // the text itself asks for no messages to people
};

// An expression that names something unknown is no error: its attribute keeps the text and falls back on nothing.
CompiledReport compileText(std::u16string_view syntax, void* hostContext = nullptr);

void measureScreen(VX_INSTANCE& instance);  // the characters of its usual font
