// Writes the elements of a page as an XHTML document, and their styles into its style sheet. New elements are added at
// the end of the innermost one that is still open, but links to style sheets at the beginning of the page.
//
// With CvxWebGenArgs::xmlWeb, the server does not send this document. It sends data and an XSLT style sheet, from which
// the browser makes the document again. The page that the browser loads first has only an element for the document, the
// form that sends actions, the scripts, and the links to style sheets. The tags of this first page are written into a
// text, which tags() returns.
#pragma once

#include "engine/web/gen_args.h"
#include "engine/web/html/page_writer.h"
#include "engine/web/xhtml/style_rules.h"
#include "engine/web/xhtml/template_parser.h"
#include "platform/xml/xml.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

class CvxXHTML10 final : public PageWriter {
public:
    // All arguments must outlive the writer. `byTemplate` is null if the page has no template.
    CvxXHTML10(const VX_INSTANCE& instance, const CvxWebGenArgs& page, StyleRules& styles,
               CVX_XHTMLTemplateParser* byTemplate);

    // The page
    XmlNode CreatePageDocument(std::u16string_view element) { return at_ = document_->makeRoot(element); }
    CvxXML& document() { return *document_; }
    std::unique_ptr<CvxXML> takeDocument() { return std::move(document_); }  // call this last
    // With CvxWebGenArgs::xmlWeb, the tags of the page that the browser loads first (see above).
    std::u16string& tags() { return tags_; }
    void writeBeside(bool isBeside) { isBeside_ = isBeside && page_.xmlWeb; }
    XmlNode last() const { return at_.lastChild(); }  // the last child of the innermost open element
    // Converts the elements that were written after `node` to text, which needs less memory. Call this when they are
    // complete, because they can't be changed afterwards.
    void finishBehind(XmlNode node) { at_.finishChildren(node, XmlForm::page); }

    struct Band {
        std::u16string_view name, id, events;
        int row = 0;
        bool isDetail = false;
    };
    void BeginBand(const Band& band, HtmlStyle& style);
    // Begins an object. `row` counts from the first row on the page. It is -1 outside the detail band, and in a
    // template.
    void beginObject(const VX_GOB& object, int row);
    void VerticalRule(std::u16string_view name, HtmlStyle place);
    void ImportPositioned(CvxXML& page, const HtmlStyle& place);
    void StyleSheetLink(std::u16string_view address);
    void writeScriptFile(std::u16string_view address);

    // See PageWriter
    void WriteText(std::u16string_view text, bool keepsBlanks) override;
    void writeMarkup(std::u16string_view markup) override;
    void WriteBreak() override { at_.addElement(u"br"); }
    void writeBlockStart(const Block& block, HtmlStyle* style) override;
    void writeBlockEnd() override { end(); }
    void WriteRule(HtmlStyle& style) override;
    void WriteAnchorStart(const Link& link) override;
    void WriteAnchorEnd() override { end(); }
    void WriteImage(const Image& image, HtmlStyle* style) override;
    void WriteFormStart(std::u16string_view name, std::u16string_view method, std::u16string_view action,
                        std::u16string_view events) override;
    void WriteFormEnd() override;
    void WriteHidden(std::u16string_view name, std::u16string_view value) override;
    void WriteTextInput(const Field& field, HtmlStyle& style) override;
    void writeTextArea(const Field& field, int rows, bool wraps, HtmlStyle& style) override;
    void WriteCheckBox(const Choice& choice) override { writeChoice(u"checkbox", choice); }
    void WriteRadio(const Choice& choice) override { writeChoice(u"radio", choice); }
    void WriteSelectStart(const Field& field, HtmlStyle& style) override;
    void WriteOption(const Option& option) override;
    void WriteSelectEnd() override { end(); }
    void WriteSubmit(std::u16string_view name, std::u16string_view value, HtmlStyle& style) override;
    void WriteButton(const Field& button, HtmlStyle& style) override;
    void WriteImageButton(const Field& button, std::u16string_view source, HtmlStyle& style) override;
    void WriteCalendarFrame(std::u16string_view objectName) override;
    void writeScript(const ClientScript& script) override;
    LayoutScale scaleOf(const VX_INSTANCE& instance) const override {
        return LayoutScale::ofPage(instance, {1000, 1000});
    }

    std::u16string lengthText(int positions) const;
    std::u16string colorText(std::uint32_t color) const;

private:
    // Whether elements get the marks for CvxXSLTBuilder (xslt_builder.h).
    bool isMarked() const { return page_.xmlWeb && !page_.isTemplate; }
    XmlNode begin(std::u16string_view element) { return at_ = at_.addElement(element); }
    void end() { at_ = at_.parent(); }
    XmlNode addInput(std::u16string_view type, std::u16string_view name, std::u16string_view value);
    void writeChoice(std::u16string_view type, const Choice& choice);
    void writeFieldStyle(XmlNode element, HtmlStyle style, std::u16string_view name);

    void ApplyStyle(XmlNode element, HtmlStyle& style, std::u16string_view name, bool takesFocus);
    std::u16string lookOf(const HtmlStyle& style, std::u16string_view element);
    void addBackground(Declarations& look, const HtmlStyle& style) const;
    void addFont(Declarations& look, const HtmlStyle& style) const;
    void addBorder(Declarations& look, const HtmlStyle& style) const;
    std::u16string placeOf(const HtmlStyle& style) const;

    const VX_INSTANCE& instance_;
    const CvxWebGenArgs& page_;
    StyleRules& styles_;
    CVX_XHTMLTemplateParser* const template_;
    std::unique_ptr<CvxXML> document_;
    XmlNode at_;
    std::u16string tags_;
    bool isBeside_ = false, isDetail_ = false;
    std::unordered_map<const VX_GOB*, int> lines_;  // the number of each line object, for the name of its <hr> element
    std::unordered_set<const VX_GOB*> again_;       // objects with the name of an earlier object in the same row
    const VX_GOB* object_ = nullptr;
    int row_ = -1;  // the row of the object, counted from the first row on the page
};

// Adds attributes to an element. The text contains names and values, as scripts and definitions write them.
void vxParseAttributeString(XmlNode element, std::u16string_view text);
