// The client library: which sections of the template are functions that many pages share, so that a page can load them
// from files of its own instead of carrying them.
#pragma once

#include "engine/web/script/template.h"

#include <optional>

std::optional<ScriptGroup> groupOfSection(std::u16string_view section);  // none: always in the page itself

using ScriptGroups = std::array<bool, scriptGroupCount>;
inline constexpr ScriptGroups allScriptGroups = {true, true, true, true};

// The text of a library file that holds these groups.
std::u16string clientLibraryText(const CvxWebGenArgs& page, const ScriptGroups& groups);
