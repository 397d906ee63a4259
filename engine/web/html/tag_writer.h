// The elements of a page. Every tag, attribute and text goes through here, so each is escaped in one place.
//
// There are three dialects: plain HTML, the same with a style sheet in which equal looks share a class, and one that
// puts elements at their places. All write into one text, which the renderer takes at the end.
//
// `events` and `appended` are attributes that are markup already: those of scripts, and what a definition adds to a
// tag.
#pragma once

#include "engine/export/table_layout.h"
#include "engine/web/escape.h"
#include "engine/web/html/style.h"

#include <string>
#include <string_view>
#include <unordered_map>

struct HtmlTarget {
    bool isIE = false, isNetscape = false;
    int browserVersion = 0;
    bool gridLayout = false;  // cells of a table hold all positions

    bool isOldNetscape() const { return isNetscape && browserVersion < 6; }
    bool isNewIE() const { return isIE && browserVersion >= 4; }
};

class CvxHTML32 {
public:
    explicit CvxHTML32(const HtmlTarget& target) : target_(target) {}
    virtual ~CvxHTML32() = default;
    CvxHTML32(const CvxHTML32&) = delete;
    CvxHTML32& operator=(const CvxHTML32&) = delete;

    // Texts
    void WriteText(std::u16string_view text, bool keepsLineBreaks = false, bool keepsBlanks = false) {
        appendEscaped(text_, text, keepsLineBreaks, keepsBlanks);
    }
    void WriteRaw(std::u16string_view markup) { text_ += markup; }
    void WriteLineEnd() { text_ += u"\r\n"; }
    void WriteBreak() { text_ += u"<BR>"; }

    // Blocks
    void WriteSpanStart(std::u16string_view events, HtmlStyle* style, std::u16string_view appended = {},
                        std::u16string_view id = {});
    void WriteSpanEnd() { text_ += u"</SPAN>"; }
    void WriteRule(HtmlStyle& style);
    void WriteLayerStart(std::u16string_view backgroundColor);
    virtual void WriteCalendarFrame(std::u16string_view /*objectName*/) {}

    // Links and pictures
    struct Link {
        std::u16string_view address, name, target, events, appended;
    };
    void WriteAnchorStart(const Link& link);
    void WriteAnchorEnd() { text_ += u"</A>"; }
    struct Image {
        std::u16string_view source, alternative;
        int width = VX_GOB_STYLE::notGiven, height = VX_GOB_STYLE::notGiven;
        std::u16string_view events, appended;
    };
    void WriteImage(const Image& image, HtmlStyle* style);

    // Forms and their controls
    struct Field {
        std::u16string_view name, value, events, appended;
        int size = 0, limit = 0;
        bool isPassword = false;
    };
    struct Choice {
        std::u16string_view name, value, events, appended;
        int tabIndex = VX_GOB_STYLE::notGiven;
        bool isChecked = false, isReadOnly = false;
    };
    void WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                        std::u16string_view events = {});
    void WriteFormEnd() { text_ += u"</FORM>\r\n"; }
    void WriteTextInput(const Field& field, HtmlStyle& style);  // also of a password
    void WriteTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style);
    void WriteHidden(std::u16string_view name, std::u16string_view value);
    void WriteCheckBox(const Choice& choice) { writeChoice(u"checkbox", choice); }
    void WriteRadio(const Choice& choice) { writeChoice(u"radio", choice); }
    void WriteSelectStart(const Field& field, HtmlStyle& style);
    void WriteOption(std::u16string_view value, std::u16string_view shown, bool isSelected);
    void WriteSelectEnd() { text_ += u"</SELECT>"; }
    void WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style);
    void WriteButton(const Field& button, HtmlStyle& style);
    void WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style);

    // Tables
    struct TableStart {
        bool hasBorder = false;
        int border = VX_GOB_STYLE::notGiven, spacing = VX_GOB_STYLE::notGiven, padding = VX_GOB_STYLE::notGiven;
        int width = VX_GOB_STYLE::notGiven;
        bool hasAllRules = false;
        std::u16string_view id;
    };
    struct Cell {
        std::u16string_view events;
        int columns = 1, rows = 1, widthPercent = 0;
        bool keepsLine = false;
    };
    void WriteTableStart(const TableStart& table, HtmlStyle* style);
    void WriteTableEnd() { text_ += u"</TABLE>\r\n"; }
    void WriteRowStart(HtmlStyle* style = nullptr, std::u16string_view id = {});
    void WriteRowEnd() { text_ += u"</TR>"; }
    void WriteCellStart(const Cell& cell, HtmlStyle* style);
    void WriteCellEnd() { text_ += u"</TD>"; }
    void WriteHeaderCellStart(const Cell& cell, HtmlStyle* style);
    void WriteHeaderCellEnd() { text_ += u"</TH>"; }

    // Scripts
    void WriteScriptStart(std::u16string_view source = {});
    void WriteScriptEnd() { text_ += u"</SCRIPT>\r\n"; }

    // For lengths on the page: pixels, or positions of its own.
    virtual LayoutScale scaleOf(const VX_INSTANCE& instance) const { return instance; }
    virtual std::u16string lengthText(int positions) const;
    std::u16string colorText(std::uint32_t color) const;

    virtual void TakeText(std::u16string& page) { page += text_; }

protected:
    virtual void WriteStyle(HtmlStyle&, bool /*takesFocus*/) {}
    virtual void WriteId(std::u16string_view /*id*/) {}

    void attribute(std::u16string_view name, std::u16string_view value);  // name="value"
    void number(std::u16string_view name, int value);                     // name=value
    const HtmlTarget target_;
    std::u16string text_;

private:
    void writeChoice(std::u16string_view type, const Choice& choice);
    void writeAppended(std::u16string_view appended);
    void writeFieldStyle(HtmlStyle style);
    void writeSpans(const Cell& cell);
    void writeVerticalAlignment(const HtmlStyle& style);
};

class CvxHTML32WithStyleSheet : public CvxHTML32 {
public:
    CvxHTML32WithStyleSheet(const HtmlTarget& target, std::u16string_view classPrefix);
    void TakeText(std::u16string& page) override;

protected:
    void WriteStyle(HtmlStyle& style, bool takesFocus) override;
    std::u16string styleBlock_;

private:
    std::u16string propertiesOf(const HtmlStyle& style) const;
    void appendBackground(std::u16string& to, const HtmlStyle& style) const;
    void appendFont(std::u16string& to, const HtmlStyle& style) const;

    std::u16string classPrefix_;
    std::unordered_map<std::u16string, std::u16string> classes_;  // names by their properties
};

class CvxHTML40 final : public CvxHTML32WithStyleSheet {
public:
    CvxHTML40(VX_INSTANCE& instance, const HtmlTarget& target, std::u16string_view classPrefix);

    void WriteCalendarFrame(std::u16string_view objectName) override;
    LayoutScale scaleOf(const VX_INSTANCE& instance) const override;
    std::u16string lengthText(int positions) const override;

protected:
    void WriteStyle(HtmlStyle& style, bool takesFocus) override;
    void WriteId(std::u16string_view id) override;

private:
    std::u16string placeOf(const HtmlStyle& style) const;

    VX_INSTANCE& instance_;
};
