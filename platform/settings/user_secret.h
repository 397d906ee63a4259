// A secret that all programs of a user share. The first program that needs it makes it, and stores it beside the
// settings, where only the user can read it.
#pragma once

#include <optional>
#include <string>

std::optional<std::u16string> userSecret();  // std::nullopt if it can't be stored, or if other users have access to it
