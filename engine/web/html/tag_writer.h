// Writes the elements of a page as HTML tags. There are three dialects: plain HTML; the same with a style sheet, in
// which elements of the same style share a class; and one that also positions elements. When the page is complete, the
// renderer gets all tags from TakeText(), unless gatherIn() has sent them elsewhere.
#pragma once

#include "engine/markup/table_layout.h"
#include "engine/web/css_values.h"
#include "engine/web/escape.h"
#include "engine/web/gen_args.h"
#include "engine/web/html/page_writer.h"
#include "platform/files/long_text.h"

#include <string>
#include <string_view>
#include <unordered_map>

// The plain dialect and the base of the others. It collects the tags in `text_`, and derived
// classes change the output mainly by overriding WriteStyle(), WriteId() and lengthText().
class CvxHTML32 : public PageWriter {
public:
    explicit CvxHTML32(const CvxWebGenArgs& page) : browser_(page.browser), gridLayout_(page.gridLayout) {}

    // For text from the report: characters with a meaning in HTML are escaped.
    void WriteText(std::u16string_view text, bool keepsBlanks = false) override {
        appendEscaped(text_, text, false, keepsBlanks);
    }
    // Takes finished HTML, which goes into the page unchanged.
    void writeMarkup(std::u16string_view markup) override { text_ += markup; }
    // Breaks the line only in the source of the page, whereas WriteBreak() breaks it for the
    // reader.
    void WriteLineEnd() { text_ += u"\r\n"; }
    void WriteBreak() override { text_ += u"<BR>\r\n"; }

    void writeBlockStart(const Block& block, HtmlStyle* style) override;
    void writeBlockEnd() override { text_ += u"</SPAN>"; }
    void WriteRule(HtmlStyle& style) override;
    void WriteLayerStart(std::u16string_view backgroundColor);

    void WriteAnchorStart(const Link& link) override;
    void WriteAnchorEnd() override { text_ += u"</A>"; }
    void WriteImage(const Image& image, HtmlStyle* style) override;

    void WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                        std::u16string_view events = {}) override;
    void WriteFormEnd() override { text_ += u"</FORM>\r\n"; }
    void WriteHidden(std::u16string_view name, std::u16string_view value) override;
    void WriteTextInput(const Field& field, HtmlStyle& style) override;
    void writeTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style) override;
    void WriteCheckBox(const Choice& choice) override { writeChoice(u"checkbox", choice); }
    void WriteRadio(const Choice& choice) override { writeChoice(u"radio", choice); }
    void WriteSelectStart(const Field& field, HtmlStyle& style) override;
    void WriteOption(const Option& option) override;
    void WriteSelectEnd() override { text_ += u"</SELECT>"; }
    void WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style) override;
    void WriteButton(const Field& button, HtmlStyle& style) override;
    void WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style) override;

    void writeScript(const ClientScript& script) override;

    // Tables
    struct TableStart {
        // Used only if `border` isn't given.
        bool hasBorder = false;
        int border = VX_GOB_STYLE::notGiven, spacing = VX_GOB_STYLE::notGiven, padding = VX_GOB_STYLE::notGiven;
        // Written without a unit, which browsers read as pixels.
        int width = VX_GOB_STYLE::notGiven;
        bool hasAllRules = false;
        std::u16string_view id;
    };
    // The spans count columns and rows, and by default a cell covers one of each. `events` only
    // refers to the caller's text, which must exist until the start tag is written.
    struct Cell {
        std::u16string_view events;
        int columns = 1, rows = 1;
        bool keepsLine = false;
    };
    void WriteTableStart(const TableStart& table, HtmlStyle* style);
    // Call it once per column, between the start of the table and the first row.
    void WriteColumn(int widthPercent);
    void WriteTableEnd() { text_ += u"</TABLE>\r\n"; }
    void WriteRowStart(HtmlStyle* style = nullptr, std::u16string_view id = {});
    void WriteRowEnd() { text_ += u"</TR>"; }
    void WriteCellStart(const Cell& cell, HtmlStyle* style);
    void WriteCellEnd() { text_ += u"</TD>"; }
    void WriteHeaderCellStart(const Cell& cell, HtmlStyle* style);
    void WriteHeaderCellEnd() { text_ += u"</TH>"; }

    // Plain lengths are pixels. CvxHTML40 overrides this to convert from the unit of the report.
    virtual std::u16string lengthText(int positions) const { return cssPixels(positions); }
    std::u16string colorText(std::uint32_t color) const { return cssColor(color, browser_.isIE()); }

    // The derived class puts its style sheet into `page` before it calls this. Nothing is reset
    // afterwards, so call it once, when the page is complete.
    virtual void TakeText(std::u16string& page) {
        if (longText_) longText_->addLast(text_);
        page += text_;
    }
    // From now on, moves the tags to `text` instead of keeping them in memory. Use this for pages with many rows.
    // TakeText() then returns only the style sheet that belongs above the tags, if there is one.
    void gatherIn(LongText* text) { longText_ = text; }
    // Hands over the tags written so far, and does nothing unless gatherIn() has set a
    // destination.
    void passOn() {
        if (longText_) longText_->add(text_);
    }

protected:
    // `takesFocus` tells whether the element may get attributes for the keyboard and for input,
    // such as TABINDEX and READONLY. The style isn't constant, because CvxHTML40 records in it
    // that a width is written.
    virtual void WriteStyle(HtmlStyle& style, bool takesFocus);
    // Ids are dropped here, although callers always pass them. CvxHTML40 writes them.
    virtual void WriteId(std::u16string_view /*id*/) {}

    void attribute(std::u16string_view name, std::u16string_view value);  // name="value"
    void number(std::u16string_view name, int value);                     // name=value

    // Fixed for the whole page, because rules that are already in the style sheet depend on it.
    const Browser browser_;
    const bool gridLayout_;
    std::u16string text_;

private:
    // Not owned: it must live until TakeText() has run. Null means that the tags stay in `text_`.
    LongText* longText_ = nullptr;
    void writeChoice(std::u16string_view type, const Choice& choice);
    void writeAppended(std::u16string_view appended);
    // Takes the style by value, as it adapts the background for the browser.
    void writeFieldStyle(HtmlStyle style);
    void writeSpans(const Cell& cell);
    void writeVerticalAlignment(const HtmlStyle& style);
};

// Replaces repeated style attributes by classes. An element's class is written at once, while its
// rule waits in `styleBlock_` until TakeText() puts all rules above the tags.
class CvxHTML32WithStyleSheet : public CvxHTML32 {
public:
    explicit CvxHTML32WithStyleSheet(const CvxWebGenArgs& page);
    void TakeText(std::u16string& page) override;

protected:
    void WriteStyle(HtmlStyle& style, bool takesFocus) override;
    // Open to CvxHTML40, which adds the positions of layers for old Netscape.
    std::u16string styleBlock_;

private:
    std::u16string propertiesOf(const HtmlStyle& style) const;
    void appendBackground(std::u16string& to, const HtmlStyle& style) const;
    void appendFont(std::u16string& to, const HtmlStyle& style) const;

    std::u16string classPrefix_;
    // Grows with the number of different looks, not with the number of elements, so a thousand
    // equal cells need one entry.
    std::unordered_map<std::u16string, std::u16string> classes_;  // class names by their properties
};

// Adds sizes and positions to the classes of the base class. They go into the STYLE attribute of
// the element, or into a rule for its ID in old Netscape.
class CvxHTML40 final : public CvxHTML32WithStyleSheet {
public:
    CvxHTML40(VX_INSTANCE& instance, const CvxWebGenArgs& page);

    void WriteCalendarFrame(std::u16string_view objectName) override;
    LayoutScale scaleOf(const VX_INSTANCE& instance) const override;
    // The number is in the report's unit, so the same value can give different lengths in two
    // reports.
    std::u16string lengthText(int positions) const override { return cssLength(positions, instance_.units); }

protected:
    void WriteStyle(HtmlStyle& style, bool takesFocus) override;
    void WriteId(std::u16string_view id) override;

private:
    std::u16string placeOf(const HtmlStyle& style) const;

    // Read during writing for its unit and colour, so the report must outlive the writer.
    VX_INSTANCE& instance_;
};
