// The client library: sections of the script template with functions that many pages need. A page can load them from
// files instead of containing them.
#pragma once

#include "engine/web/script/template.h"

#include <optional>

// Returns the group that a section belongs to, or std::nullopt if the section is always in the page itself.
std::optional<ScriptGroup> groupOfSection(std::u16string_view section);

using ScriptGroups = std::array<bool, scriptGroupCount>;
inline constexpr ScriptGroups allScriptGroups = {true, true, true, true};

// Returns the text of a library file with these groups.
std::u16string clientLibraryText(const CvxWebGenArgs& page, const ScriptGroups& groups);
