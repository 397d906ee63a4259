// A secret that all programs of a person have in common. The first one that needs it makes it and keeps it beside the
// settings, where only its owner can read it.
#pragma once

#include <optional>
#include <string>

std::optional<std::u16string> userSecret();  // nothing where no such file can be kept
