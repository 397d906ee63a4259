// Objects that show the values of rows: columns with their edit styles, and computed fields.
#pragma once

#include "engine/model/object.h"

#include <optional>
#include <tuple>
#include <variant>

// What every edit style keeps when one replaces another.
struct EditStyle {
    int limit = 0;  // characters; of radio buttons, how many stand side by side
    int imeMode = 0;
};

struct RadioButtons : EditStyle {
    bool leftText = false, threeD = false, scale = false;
    static RadioButtons assumed() { return {{.limit = 1}, false, false, true}; }
};

struct DropDownList : EditStyle {
    bool allowEdit = false, showList = false, autoHScroll = false, sorted = false, vScrollBar = false;
    bool useAsBorder = false, nilIsNull = false, required = false;
    LetterCase letterCase = LetterCase::any;
    static DropDownList assumed() { return {}; }
};

struct CheckBox : EditStyle {
    Text text, on, off, other;
    bool leftText = false, scale = false, threeD = false;
    static CheckBox assumed() { return {.scale = true}; }
};

struct DropDownOrvex : EditStyle {
    Text name, displayColumn, dataColumn;
    int percentWidth = 0, lines = 0;
    bool allowEdit = false, showList = false, autoHScroll = false, autoRetrieve = false, vScrollBar = false;
    bool hScrollBar = false, hSplitScroll = false, nilIsNull = false, required = false, useAsBorder = false;
    LetterCase letterCase = LetterCase::any;
    static DropDownOrvex assumed() { return {.autoRetrieve = true, .useAsBorder = true}; }
};

struct EditMask : EditStyle {
    Attr mask;
    Text spinRange;
    int spinIncrement = 0;
    bool required = false, autoSkip = false, readOnly = false, codeTable = false, calendar = false, spin = false;
    bool useFormat = false, focusRectangle = false;
    static EditMask assumed() { return {.focusRectangle = true}; }
};

struct InkEdit : EditStyle {
    Text factoid;
    bool editBar = false, useMouse = false, focusRectangle = false;
    bool autoHScroll = false, autoSelect = false, autoVScroll = false, displayOnly = false, nilIsNull = false;
    bool required = false, hScrollBar = false, vScrollBar = false;
    int zoomFactor = 1, status = 0, recognitionTimer = 0, inkMode = 0;
    bool insertAsText = false;
    LetterCase letterCase = LetterCase::any;
    static InkEdit assumed() { return {.focusRectangle = true, .autoSelect = true}; }
};

struct EditField : EditStyle {
    Attr format;
    bool autoHScroll = false, autoSelect = false, autoVScroll = false, displayOnly = false, password = false;
    bool nilIsNull = false, required = false, hScrollBar = false, vScrollBar = false, validateCode = false;
    bool codeTable = false, focusRectangle = false;
    LetterCase letterCase = LetterCase::any;
    static EditField assumed() { return {.autoSelect = true, .focusRectangle = true}; }
};

// Where the text of a definition gives options of several styles, the first of this order holds.
using AnyEditStyle = std::variant<RadioButtons, DropDownList, CheckBox, DropDownOrvex, EditMask, InkEdit, EditField>;

// What the text of a definition gives for several styles, until its statement is read to the end.
struct EditDrafts {
    std::tuple<std::optional<RadioButtons>, std::optional<DropDownList>, std::optional<CheckBox>,
               std::optional<DropDownOrvex>, std::optional<EditMask>, std::optional<InkEdit>, std::optional<EditField>>
        styles;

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

    int column = 0;  // the table's column, from 1
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, alignment, format, protect;
    int rowInDetail = 0;
    int tabSequence = noTabStop;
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
    int number = 0;  // the computed field's own number, 0 for those beyond the last
    bool crosstabRepeat = false, lineRemove = false, multiLine = false;
    Block<VX_HTML_LINK> link;
    Attr valueIsHtml, appendedHtml;
};
