// The interface through which the elements of a web page are written. The renderer decides what an object shows and
// what the user can do with it. The writer makes HTML tags (tag_writer.h) or elements of an XHTML document
// (../xhtml/element_writer.h).
//
// `events` and `appended` are finished attributes: event handlers, and what the definition of the report adds to a tag.
// `name` is the name of the object on the page. Everything else, except for markup and scripts, is plain text, which
// the writer escapes.
#pragma once

#include "engine/model/scale.h"
#include "engine/web/html/style.h"
#include "engine/web/script/script_text.h"

#include <string_view>

class PageWriter {
public:
    PageWriter() = default;
    virtual ~PageWriter() = default;
    PageWriter(const PageWriter&) = delete;
    PageWriter& operator=(const PageWriter&) = delete;

    // Texts
    virtual void WriteText(std::u16string_view text, bool keepsBlanks = false) = 0;
    virtual void writeMarkup(std::u16string_view markup) = 0;  // a value that is markup itself
    virtual void WriteBreak() = 0;

    // A block is an element that encloses others. A rule is a line that is drawn on the page.
    struct Block {
        std::u16string_view name, events, appended, id;
    };
    virtual void writeBlockStart(const Block& block, HtmlStyle* style) = 0;
    virtual void writeBlockEnd() = 0;
    virtual void WriteRule(HtmlStyle& style) = 0;

    // Links and pictures
    struct Link {
        std::u16string_view address, name, target, events, appended;
    };
    virtual void WriteAnchorStart(const Link& link) = 0;
    virtual void WriteAnchorEnd() = 0;
    struct Image {
        std::u16string_view name, source, alternative;
        int width = VX_GOB_STYLE::notGiven, height = VX_GOB_STYLE::notGiven;
        std::u16string_view events, appended;
    };
    virtual void WriteImage(const Image& image, HtmlStyle* style) = 0;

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
    virtual void WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                                std::u16string_view events = {}) = 0;
    virtual void WriteFormEnd() = 0;
    virtual void WriteHidden(std::u16string_view name, std::u16string_view value) = 0;
    virtual void WriteTextInput(const Field& field, HtmlStyle& style) = 0;  // also for passwords
    virtual void writeTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style) = 0;
    virtual void WriteCheckBox(const Choice& choice) = 0;
    virtual void WriteRadio(const Choice& choice) = 0;
    virtual void WriteSelectStart(const Field& field, HtmlStyle& style) = 0;
    struct Option {
        std::u16string_view value, shown;
        bool isSelected = false;
        bool isListed = true;  // false if the list contains the option only because it is selected in this row
    };
    virtual void WriteOption(const Option& option) = 0;
    virtual void WriteSelectEnd() = 0;
    virtual void WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style) = 0;
    virtual void WriteButton(const Field& button, HtmlStyle& style) = 0;
    virtual void WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style) = 0;
    virtual void WriteCalendarFrame(std::u16string_view /*objectName*/) {}

    virtual void writeScript(const ClientScript& script) = 0;

    // Returns the scale for lengths on the page. By default they are the same pixels as in the window.
    virtual LayoutScale scaleOf(const VX_INSTANCE& instance) const { return instance; }
};
