#include "engine/web/script/library.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr struct {
    std::u16string_view name;
    ScriptGroup group;
} sections[] = {
    {u"CommonClass", ScriptGroup::common},
    {u"XMLTransform", ScriptGroup::common},
    {u"VX_ShowCodeTableDisplayValue", ScriptGroup::common},
    {u"VX_Between", ScriptGroup::common},
    {u"VX_BetweenByFunc", ScriptGroup::common},
    {u"VX_In", ScriptGroup::common},
    {u"VX_InByFunc", ScriptGroup::common},

    {u"DatetimeManagement", ScriptGroup::dates},
    {u"VX_FormatDate", ScriptGroup::dates},
    {u"VX_DaysAfter", ScriptGroup::dates},
    {u"VX_SecondsAfter", ScriptGroup::dates},
    {u"VX_DatetimeToDate", ScriptGroup::dates},
    {u"VX_DatetimeToTime", ScriptGroup::dates},
    {u"VX_RelativeDate", ScriptGroup::dates},
    {u"VX_RelativeTime", ScriptGroup::dates},
    {u"VX_DatetimeCompare", ScriptGroup::dates},
    {u"VX_DateCompare", ScriptGroup::dates},
    {u"VX_TimeCompare", ScriptGroup::dates},
    {u"VX_DayNumber", ScriptGroup::dates},
    {u"VX_DayName", ScriptGroup::dates},

    {u"NumberManagement", ScriptGroup::numbers},
    {u"VX_FormatNumber", ScriptGroup::numbers},
    {u"VX_Fact", ScriptGroup::numbers},
    {u"VX_Sign", ScriptGroup::numbers},
    {u"VX_Power", ScriptGroup::numbers},

    {u"StringManagement", ScriptGroup::texts},
    {u"VX_FormatString", ScriptGroup::texts},
    {u"VX_LeftTrim", ScriptGroup::texts},
    {u"VX_RightTrim", ScriptGroup::texts},
    {u"VX_ConvertLike", ScriptGroup::texts},
    {u"VX_Fill", ScriptGroup::texts},
    {u"VX_Mid", ScriptGroup::texts},
    {u"VX_Pos", ScriptGroup::texts},
    {u"VX_LastPos", ScriptGroup::texts},
    {u"VX_Replace", ScriptGroup::texts},
    {u"VX_Right", ScriptGroup::texts},
    {u"VX_Space", ScriptGroup::texts},
    {u"VX_WordCap", ScriptGroup::texts},
};

}  // namespace

std::optional<ScriptGroup> groupOfSection(std::u16string_view section) {
    const auto* found = std::ranges::find(sections, section, [](const auto& each) { return each.name; });
    return found == std::end(sections) ? std::nullopt : std::optional(found->group);
}

std::u16string clientLibraryText(const CvxWebGenArgs& page, const ScriptGroups& groups) {
    const CvxHTMLTemplateArgs arguments(page);
    std::u16string text;
    clientTemplate().ExpandSectionWithArgs(u"CommonClassHeader", text, arguments);
    for (const auto& [name, group] : sections)
        if (groups[static_cast<std::size_t>(group)]) clientTemplate().ExpandSectionWithArgs(name, text, arguments);
    return text;
}
