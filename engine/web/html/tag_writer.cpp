/*
 * Appends HTML tags to one growing text, in the order of the calls. Most elements follow the same
 * path: the tag and its name, then the style through the virtual WriteStyle(), then the events and
 * the extra attributes of the caller, and finally the closing bracket. The dialects with a style
 * sheet override WriteStyle(), so the code here decides only whether and when a style is written.
 * Start and end calls must be paired by the caller, because nothing here keeps track of open
 * elements.
 */
#include "engine/web/html/tag_writer.h"

#include "platform/text/unicode.h"

namespace {

constexpr int notGiven = VX_GOB_STYLE::notGiven;

}  // namespace

// The name brings its own blank or even the start of the tag, as in "<A HREF". The value is
// escaped, so a quote in it can't end the attribute.
void CvxHTML32::attribute(std::u16string_view name, std::u16string_view value) {
    text_ += name;
    text_ += u"=\"";
    appendAttributeValue(text_, value);
    text_ += u'"';
}

void CvxHTML32::number(std::u16string_view name, int value) {
    text_ += name;
    text_ += u'=';
    appendNumber(text_, value);
}

// The text goes into the tag unescaped, so it must already be valid attributes.
void CvxHTML32::writeAppended(std::u16string_view appended) {
    if (appended.empty()) return;
    text_ += u' ';
    text_ += appended;
}

// The reading direction is all that plain HTML can say about a style here. The other dialects call
// this first and then add their class and position.
void CvxHTML32::WriteStyle(HtmlStyle& style, bool /*takesFocus*/) {
    if (style.isRightToLeft) text_ += u" DIR=rtl";
}

// Blocks

void CvxHTML32::writeBlockStart(const Block& block, HtmlStyle* style) {
    text_ += u"<SPAN";
    WriteId(block.id);
    if (style) WriteStyle(*style, false);
    text_ += block.events;
    writeAppended(block.appended);
    text_ += u'>';
}

void CvxHTML32::WriteRule(HtmlStyle& style) {
    text_ += u"<hr";
    WriteStyle(style, true);
    text_ += u">\r\n";
}

void CvxHTML32::WriteLayerStart(std::u16string_view backgroundColor) {
    text_ += u"<ILAYER";
    if (!backgroundColor.empty()) attribute(u" BGCOLOR", backgroundColor);
    text_ += u">\r\n";
}

// Links and pictures

void CvxHTML32::WriteAnchorStart(const Link& link) {
    // HREF and NAME are written even if they are empty, but an empty target is left out.
    attribute(u"<A HREF", link.address);
    attribute(u" NAME", link.name);
    text_ += u' ';
    if (!link.target.empty()) {
        text_ += u"TARGET= \"";
        appendAttributeValue(text_, link.target);
        text_ += u'"';
    }
    text_ += link.events;
    writeAppended(link.appended);
    text_ += u'>';
}

void CvxHTML32::WriteImage(const Image& image, HtmlStyle* style) {
    attribute(u"<IMG SRC", image.source);
    // Without this, browsers draw a frame around a picture inside a link.
    if (style && style->border == Border::none) text_ += u" border=\"0\"";
    if (!image.alternative.empty()) attribute(u" ALT", image.alternative);
    if (image.height != notGiven) number(u" HEIGHT", image.height);
    if (image.width != notGiven) {
        number(u" WIDTH", image.width);
        // Has to be set before WriteStyle(), or a picture with a background colour would also get
        // the width 100% from its class.
        if (style) style->hasWrittenWidth = true;
    }
    if (style) WriteStyle(*style, true);
    text_ += image.events;
    writeAppended(image.appended);
    text_ += u'>';
}

// Forms and their controls

void CvxHTML32::WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                               std::u16string_view events) {
    attribute(u"<FORM  NAME", name);
    attribute(u" METHOD", method);
    attribute(u" ACTION", action);
    text_ += events;
    text_ += u">\r\n";
}

// Works on a copy, so the caller's style keeps its colour and border.
void CvxHTML32::writeFieldStyle(HtmlStyle style) {
    // Only in Internet Explorer is the width of the border left to the browser as well.
    style.leaveFieldToBrowser(browser_.isIE());
    WriteStyle(style, true);
}

void CvxHTML32::WriteTextInput(const Field& field, HtmlStyle& style) {
    attribute(field.isPassword ? u"<INPUT TYPE=\"password\" NAME" : u"<INPUT TYPE=\"text\" NAME", field.name);
    // A size or limit of 0 means that there is none.
    if (field.size > 0) number(u" SIZE", field.size);
    if (field.limit > 0) number(u" MAXLENGTH", field.limit);
    attribute(u" VALUE", field.value);
    // A password field keeps its background as given, while an ordinary field may leave it to the
    // browser. Old Netscape gets no style at all.
    if (!browser_.isOldNetscape()) field.isPassword ? WriteStyle(style, true) : writeFieldStyle(style);
    text_ += field.events;
    writeAppended(field.appended);
    text_ += u'>';
}

void CvxHTML32::writeTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style) {
    attribute(u"    <TEXTAREA NAME", field.name);
    if (rows > 0) number(u" ROWS", rows);
    text_ += wraps ? u" WRAP" : u" WRAP=\"off\"";
    writeFieldStyle(style);
    text_ += field.events;
    writeAppended(field.appended);
    text_ += u'>';
    // Browsers drop the first line break, so write another one before it.
    if (field.value.starts_with(u'\n') || field.value.starts_with(u'\r')) text_ += u"\r\n";
    // Escaped, so that a value containing "</TEXTAREA>" doesn't end the field early.
    appendAttributeValue(text_, field.value);
    text_ += u"</TEXTAREA>";
}

void CvxHTML32::WriteHidden(std::u16string_view name, std::u16string_view value) {
    attribute(u"<INPUT TYPE=\"hidden\" NAME", name);
    attribute(u" VALUE", value);
    text_ += u'>';
}

void CvxHTML32::writeChoice(std::u16string_view type, const Choice& choice) {
    text_ += u"<INPUT TYPE=\"";
    text_ += type;
    // The name begins with the quote that closes the type, so the result is TYPE="radio"
    // NAME="...".
    attribute(u"\" NAME", choice.name);
    if (choice.isChecked) text_ += u" CHECKED";
    attribute(u" VALUE", choice.value);
    if (choice.tabIndex != notGiven) number(u" TABINDEX", choice.tabIndex);
    // A handler that returns false undoes the click, which keeps the value. It takes the place of
    // the caller's events, so these don't run for a read-only choice.
    text_ += choice.isReadOnly ? u" onClick=\"{if (HTVX_OrvexClass.isNav4 == false) return false;}\"" : choice.events;
    writeAppended(choice.appended);
    text_ += u'>';
}

void CvxHTML32::WriteSelectStart(const Field& field, HtmlStyle& style) {
    attribute(u"<SELECT NAME", field.name);
    if (!browser_.isOldNetscape()) WriteStyle(style, true);
    text_ += field.events;
    writeAppended(field.appended);
    if (!style.isEnabled) text_ += u" DISABLED";
    text_ += u'>';
}

void CvxHTML32::WriteOption(const Option& option) {
    attribute(u"<OPTION VALUE", option.value);
    text_ += option.isSelected ? u" SELECTED>" : u">";
    // The text is escaped like any other. HTML doesn't require an end tag for an option.
    WriteText(option.shown);
    WriteLineEnd();
}

void CvxHTML32::WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style) {
    attribute(u"<INPUT TYPE=\"submit\" NAME", name);
    attribute(u" VALUE", value);
    // Comes before WriteStyle(), which would otherwise put the usual button colour into the class.
    // This changes the caller's style.
    style.leaveButtonToBrowser();
    if (!browser_.isOldNetscape()) WriteStyle(style, true);
    text_ += u'>';
}

void CvxHTML32::WriteButton(const Field& button, HtmlStyle& style) {
    attribute(u"<INPUT TYPE=\"button\" NAME", button.name);
    attribute(u" VALUE", button.value);
    // Whether the browser understands DISABLED: Internet Explorer from version 4 and Netscape from
    // version 6.
    const bool canDisable =
        (browser_.isIE() && browser_.version >= 4) || (browser_.isNetscape() && browser_.version >= 6);
    if (!browser_.isOldNetscape()) {
        style.leaveButtonToBrowser();
        WriteStyle(style, true);
        if (!style.isEnabled && canDisable) text_ += u" DISABLED";
    }
    // Where a button can't be disabled, leaving out its events has the same effect: it is shown,
    // but a click does nothing.
    if (style.isEnabled || canDisable) text_ += button.events;
    text_ += u'>';
}

void CvxHTML32::WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style) {
    // For Netscape, the button is imitated by a picture in a frame, with a link around it that
    // carries the events.
    if (browser_.isNetscape()) {
        text_ += u"<DIV STYLE=\"DISPLAY:block;VISIBILITY:visible;BORDER-WIDTH:3px;BORDER-STYLE:outset;\">";
        if (style.isEnabled) text_ += u"<A HREF=\"#\" " + std::u16string(button.events) + u'>';
        attribute(u"<IMG NAME", button.name);
        attribute(u" SRC", source);
        if (!button.value.empty()) attribute(u" ALT", button.value);
        number(u" WIDTH", style.width);
        number(u" HEIGHT", style.height);
        // Closes the link only if it was opened above.
        text_ += style.isEnabled ? u"> </A></DIV>" : u"> </DIV>";
        return;
    }
    attribute(u"<INPUT TYPE=\"image\" NAME", button.name);
    attribute(u" SRC", source);
    if (!button.value.empty()) attribute(u" ALT", button.value);
    // A button without a stated border looks raised. The caller's style keeps this value.
    if (style.border == notGiven) style.border = Border::raised3D;
    WriteStyle(style, true);
    const bool isNewIE = browser_.isIE() && browser_.version >= 4;
    if (!style.isEnabled && isNewIE) text_ += u" DISABLED style=\"filter:gray\"";
    if (style.isEnabled || isNewIE) text_ += button.events;
    text_ += u'>';
}

// Tables

void CvxHTML32::WriteTableStart(const TableStart& table, HtmlStyle* style) {
    text_ += u"<TABLE";
    WriteId(table.id);
    if (style) {
        // The width is written as an attribute further down, but the class is made first and has
        // to know about it.
        style->hasWrittenWidth |= table.width != notGiven;
        WriteStyle(*style, false);
    }
    if (table.spacing != notGiven) number(u" CELLSPACING", table.spacing);
    if (table.padding != notGiven) number(u" CELLPADDING", table.padding);
    // A given border takes precedence, so 0 removes the border even if `hasBorder` is set.
    if (table.border != notGiven)
        number(u" BORDER", table.border);
    else if (table.hasBorder)
        text_ += u" BORDER";
    if (table.hasAllRules) text_ += u" RULES=ALL";
    if (table.width != notGiven) number(u" WIDTH", table.width);
    text_ += u">\r\n";
}

// Sets the width of a column. An empty row could do this, too, but it would be included when the user copies the table.
void CvxHTML32::WriteColumn(int widthPercent) {
    // The width of 25 gives <COL WIDTH=25%>.
    number(u"<COL WIDTH", widthPercent);
    text_ += u"%>";
}

void CvxHTML32::WriteRowStart(HtmlStyle* style, std::u16string_view id) {
    text_ += u"<TR";
    WriteId(id);
    if (style) {
        HtmlStyle ofRow = *style;  // a row is as high as its cells
        // Changes only the copy, because the caller uses the same style for several rows.
        ofRow.height = notGiven;
        WriteStyle(ofRow, false);
    }
    text_ += u'>';
}

void CvxHTML32::writeVerticalAlignment(const HtmlStyle& style) {
    // In the order of `HtmlStyle::VerticalAlignment`, which is the index.
    constexpr std::u16string_view written[] = {u"", u" VALIGN=BASELINE", u" VALIGN=BOTTOM", u" VALIGN=TOP"};
    text_ += written[static_cast<std::size_t>(style.verticalAlignment)];
}

// Also closes the tag, so it must be the last step of a cell's start. Spans of 1 are the default
// and are left out.
void CvxHTML32::writeSpans(const Cell& cell) {
    if (cell.columns > 1) number(u" COLSPAN", cell.columns);
    if (cell.rows > 1) number(u" ROWSPAN", cell.rows);
    text_ += cell.events;
    text_ += u'>';
}

void CvxHTML32::WriteCellStart(const Cell& cell, HtmlStyle* style) {
    text_ += cell.keepsLine ? u"<TD NOWRAP" : u"<TD";
    // Without a style the cell gets no class or alignment. Left is the default in a TD and isn't
    // written.
    if (style) {
        WriteStyle(*style, false);
        if (style->alignment == TextAlignment::right) text_ += u" ALIGN=right";
        if (style->alignment == TextAlignment::center) text_ += u" ALIGN=center";
        writeVerticalAlignment(*style);
    }
    writeSpans(cell);
}

// Begins a header cell. The alignment is written unless it is centred, which is the default for header cells.
void CvxHTML32::WriteHeaderCellStart(const Cell& cell, HtmlStyle* style) {
    text_ += u"<TH";
    if (style) {
        WriteStyle(*style, false);
        if (style->alignment != TextAlignment::center)
            text_ += style->alignment == TextAlignment::right ? u" ALIGN=right" : u" ALIGN=left";
        writeVerticalAlignment(*style);
    }
    writeSpans(cell);
}

// Scripts

void CvxHTML32::writeScript(const ClientScript& script) {
    constexpr std::u16string_view start = u"<SCRIPT LANGUAGE=\"JavaScript\"", end = u"</SCRIPT>\r\n";
    // The files come first, so that the code below can use their functions. Each one needs its own
    // element, because browsers ignore code inside a SCRIPT tag with SRC.
    for (const std::u16string& file : script.files) {
        text_ += start;
        attribute(u" SRC", file);
        text_ += u'>';
        text_ += end;
    }
    if (script.code.empty()) return;
    text_ += start;
    text_ += u">\r\n";
    // Not escaped, since browsers don't decode entities inside scripts.
    text_ += script.code;
    text_ += end;
}
