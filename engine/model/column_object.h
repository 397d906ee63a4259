// Objects that show the values of rows: columns with their edit styles, and computed fields.
#pragma once

#include "engine/model/object.h"

#include <concepts>
#include <optional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <variant>

// Edit styles: how the user edits a column. Each style belongs to a family of styles that have settings in common, and
// most code only needs to know the family. If every style needs code of its own, pass byStyle() a function for each. If
// a style is added later, the compiler then reports the places where a function for it is missing.

// Settings that are kept when one style replaces another.
struct EditStyle {
    int limit = 0;  // the greatest number of characters; for radio buttons, how many are side by side
    int imeMode = 0;
};

// Families

// Radio buttons and check boxes. The user sets them by a click or a key.
struct MarkEdit : EditStyle {
    bool leftText = false, threeD = false, scale = false;
};

// The user chooses the value from a list that opens. The entries come from a DropDownSource.
struct DropDownEdit : EditStyle {
    bool allowEdit = false, showList = false, autoHScroll = false, vScrollBar = false;
    bool useAsBorder = false, nilIsNull = false, required = false;
    LetterCase letterCase = LetterCase::any;
};

// Fields into which the user types the value. EditMask does not use all of these settings.
struct TypedEdit : EditStyle {
    bool displayOnly = false, nilIsNull = false, required = false, focusRectangle = false;
    bool autoHScroll = false, autoSelect = false, autoVScroll = false, hScrollBar = false, vScrollBar = false;
    LetterCase letterCase = LetterCase::any;
};

// Styles. `word` is the name of the style in definitions. assumed() returns the settings that apply unless the
// definition sets others.
//
// If Modify gives a column another style, assumed() is not used. The column keeps its settings in EditStyle, and the
// other members of the new style have their initial values. For radio buttons, a `limit` of 0 becomes 1.

struct RadioButtons : MarkEdit {
    static constexpr std::string_view word = "radiobuttons";
    static RadioButtons assumed() { return {{{.limit = 1}, false, false, true}}; }
};

struct DropDownList : DropDownEdit {
    static constexpr std::string_view word = "ddlb";
    bool sorted = false;
    static DropDownList assumed() { return {}; }
};

struct CheckBox : MarkEdit {
    static constexpr std::string_view word = "checkbox";
    Text text, on, off, other;
    static CheckBox assumed() { return {{.scale = true}}; }
};

struct DropDownOrvex : DropDownEdit {
    static constexpr std::string_view word = "ddvx";
    Text name, displayColumn, dataColumn;
    int percentWidth = 0, lines = 0;
    bool autoRetrieve = false, hScrollBar = false, hSplitScroll = false;
    static DropDownOrvex assumed() {
        DropDownOrvex style{{.useAsBorder = true}};
        style.autoRetrieve = true;
        return style;
    }
};

struct EditMask : TypedEdit {
    static constexpr std::string_view word = "editmask";
    Attr mask;
    Text spinRange;
    int spinIncrement = 0;
    bool autoSkip = false, codeTable = false, calendar = false, spin = false, useFormat = false;
    static EditMask assumed() { return {{.focusRectangle = true}}; }
};

struct InkEdit : TypedEdit {
    static constexpr std::string_view word = "inkedit";
    Text factoid;
    bool editBar = false, useMouse = false, insertAsText = false;
    int zoomFactor = 1, status = 0, recognitionTimer = 0, inkMode = 0;
    static InkEdit assumed() { return {{.focusRectangle = true, .autoSelect = true}}; }
};

struct EditField : TypedEdit {
    static constexpr std::string_view word = "edit";
    Attr format;
    bool password = false, validateCode = false, codeTable = false;
    static EditField assumed() { return {{.focusRectangle = true, .autoSelect = true}}; }
};

// The edit style of a column, with its settings. If a definition has settings for several styles, the column gets the
// style that comes first in this list.
using AnyEditStyle = std::variant<RadioButtons, DropDownList, CheckBox, DropDownOrvex, EditMask, InkEdit, EditField>;

// Returns the settings if `Style` is the column's edit style or a base class of it, such as TypedEdit. Otherwise
// returns null.
template <class Style>
const Style* as(const AnyEditStyle& edit) {
    return std::visit(
        [](const auto& style) -> const Style* {
            if constexpr (std::derived_from<std::remove_cvref_t<decltype(style)>, Style>)
                return &style;
            else
                return nullptr;
        },
        edit);
}
template <class Style>
Style* as(AnyEditStyle& edit) {
    return const_cast<Style*>(as<Style>(std::as_const(edit)));
}
inline const EditStyle& commonOf(const AnyEditStyle& edit) { return *as<EditStyle>(edit); }
inline EditStyle& commonOf(AnyEditStyle& edit) { return *as<EditStyle>(edit); }

template <class Style, class... Functions>
constexpr bool isServed() {
    static_assert((std::invocable<Functions&, const Style&> || ...),
                  "no function for this edit style, nor for its family");
    return true;
}
template <class... Functions, class... Styles>
constexpr bool areServed(std::type_identity<std::variant<Styles...>>) {
    return (isServed<Styles, Functions...>() && ...);
}

// Calls the function for the style, otherwise the one for its family. There is no default function on purpose, so that
// no style can be forgotten.
template <class... Functions>
decltype(auto) byStyle(const AnyEditStyle& edit, Functions... functions) {
    static_assert(areServed<Functions...>(std::type_identity<AnyEditStyle>()));
    struct All : Functions... {
        using Functions::operator()...;
    };
    return std::visit(All{std::move(functions)...}, edit);
}

template <class AnyStyle>
struct EachOnce;
template <class... Styles>
struct EachOnce<std::variant<Styles...>> {
    using Type = std::tuple<std::optional<Styles>...>;
};

// The settings for each edit style that a statement mentions, while the statement is being read.
struct EditDrafts {
    EachOnce<AnyEditStyle>::Type styles;

    template <class Style>
    Style& draft() {
        auto& style = std::get<std::optional<Style>>(styles);
        return style ? *style : style.emplace(Style::assumed());
    }
    AnyEditStyle first() const;
};

struct InkSettings {
    bool antialiased = false, ignorePressure = false;
    bool fitToCurve = false;
    int color = 0, height = 0, width = 0, penTip = 0, transparency = 0, rasterOperation = 0;
    static InkSettings assumed() { return {.antialiased = true}; }
};

struct VX_GOB_COLUMN : GobOfKind<VX_GOB_COLUMN, ObjectKind::column> {
    static constexpr int noTabStop = 32766;

    int column = 0;  // the number of the column in the table, from 1
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, alignment, format, protect;
    int rowInDetail = 0;
    int tabSequence = noTabStop;
    // Whether the text of the definition sets the position in the tab order. False after a report was loaded from a
    // stored image. Position 0 in the text means that the user cannot edit the column, and is stored as noTabStop.
    bool hasTabSequence = false;
    bool criteriaRequired = false, criteriaOverridesEdit = false, showAsPicture = false, crosstabRepeat = false,
         lineRemove = false, multiLine = false, internalLeading = false;
    AnyEditStyle edit = EditField::assumed();
    Block<EditDrafts> drafts;
    Text editName, accelerator;
    Block<VX_HTML_LINK> link;
    Attr valueIsHtml, appendedHtml;
    Block<InkSettings> ink;
};

struct VX_GOB_COMPUTE : GobOfKind<VX_GOB_COMPUTE, ObjectKind::compute> {
    Attr expression, format;
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, alignment;
    int number = 0;  // identifies the field for programs; 0 if all numbers are used up
    bool crosstabRepeat = false, lineRemove = false, multiLine = false;
    Block<VX_HTML_LINK> link;
    Attr valueIsHtml, appendedHtml;
};
