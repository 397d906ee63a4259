// Compiles the text of a definition to a live report.
#pragma once

#include "engine/model/instance.h"

#include <memory>
#include <string_view>

struct CompiledReport {
    std::unique_ptr<VX_INSTANCE> instance;  // null if the definition is not valid
    Text error;
    // If the definition is not valid: whether the part that was read asks that no messages are shown.
    bool isSilent = false;
};

// Compiles a definition. An expression that cannot be compiled, for example because it uses an unknown name, is not an
// error. Its attribute keeps the text, so that the expression can be compiled later.
CompiledReport compileText(std::u16string_view syntax, void* hostContext = nullptr);

void measureScreen(VX_INSTANCE& instance);  // measures the characters of the default font
