// The client library: sections of the script template with functions that many pages need. A page can load them from
// files instead of containing them.
#pragma once

#include "engine/web/script/template.h"

#include <optional>

// Returns the group of the client library to which a section of the script template belongs. Returns std::nullopt if
// the section is not in a group. Most of these sections are written into the page's own script.
std::optional<ScriptGroup> groupOfSection(std::u16string_view section);

using ScriptGroups = std::array<bool, scriptGroupCount>;
inline constexpr ScriptGroups allScriptGroups = {true, true, true, true};

std::u16string clientLibraryText(const CvxWebGenArgs& page, const ScriptGroups& groups);
