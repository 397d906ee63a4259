// Writes the objects of a report for web pages of any kind.
//
// This class decides what an object shows, its style and position, and what the user can do with it. A PageWriter makes
// the elements. Derived classes begin and end a page, and put the objects into place. There are plain pages, plain
// forms, which send their fields to an address, and the pages of web reports, which normally communicate with their
// server through scripts (script/client_model.h).
//
//     renderer.cpp   the names of elements
//     content.cpp    what an object shows for a row, its style and position
//     markup.cpp     texts, links, pictures and buttons
//     fields.cpp     columns with their edit styles
//     page.h         HTML pages, which are derived from this class
#pragma once

#include "engine/layout/text_renderer.h"
#include "engine/markup/page_places.h"
#include "engine/model/column_object.h"
#include "engine/model/scale.h"
#include "engine/rows/rows.h"
#include "engine/web/choices.h"
#include "engine/web/gen_args.h"
#include "engine/web/html/page_writer.h"
#include "engine/web/script/client_model.h"
#include "platform/draw/geometry.h"

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

class CvxHTMLRenderer : public CvxTextRenderer {
public:
    void Begin(VX_INSTANCE& instance) override;

    VX_INSTANCE& instance() const { return *instance_; }
    PageWriter& writer() { return writer_; }
    ScaledReport onPage() const { return {*instance_, writer_.scaleOf(*instance_)}; }
    Size clientSize();  // size of the window, in the page's unit of length
    std::u16string GetControlName() const;
    // Returns the name of a band. It is empty unless the page is that of a web report.
    std::u16string GetBandName(const VX_BAND& band, int row) const;
    // Returns the event handlers of a band as markup.
    std::u16string RegionEvents(const VX_BAND& band) const;
    // Returns the style of a band for the evaluation row (EvaluationRow), and its background in `color`.
    HtmlStyle styleOfBand(const VX_BAND& band, std::uint32_t& color);

    // Fills the style of an object and returns its text. `bandColor` is the background colour of the band.
    Text RenderObject(const VX_GOB& object, HtmlStyle& style, int row, std::uint32_t bandColor);
    bool IsObjectShown(const VX_GOB& object, const HtmlStyle& style, const HtmlStyle* container = nullptr);
    void RenderObjectByKind(const VX_GOB& object, HtmlStyle& style, const Text& text);
    // Returns the attributes of a text, for the cell or block that encloses it. On a page without input, each column
    // counts as a text, even if it shows a picture or a check box. Returns std::nullopt for all other objects, and for
    // hidden ones.
    std::optional<std::u16string> WriteCellEvents(const VX_GOB& object, const HtmlStyle& style);

    int extraRowHeight = 0;  // how much higher than designed a row must be because of its objects

    // Called before and after each band and each object of a page on which objects are positioned as in the report
    virtual void BeginBand(const VX_BAND& band, int row, HtmlStyle& style);
    virtual void EndBand() { writer().writeBlockEnd(); }
    virtual void beginObject(const VX_GOB& /*object*/) {}
    virtual void endObject(const HtmlStyle* /*shown*/) {}  // null if IsObjectShown() returns false
    // Writes the page that growthOfReport() has made for a nested report, if there is one.
    virtual void RenderReport(const VX_GOB& /*report*/, HtmlStyle& /*style*/) {}
    // Makes a nested report, and sets its style. Returns how far the objects below it move down, because it is higher
    // than designed.
    virtual int growthOfReport(const VX_GOB& /*report*/, HtmlStyle& /*style*/, int /*row*/) { return 0; }

protected:
    // Both arguments must exist as long as the renderer is used.
    CvxHTMLRenderer(CvxWebGenArgs& page, PageWriter& writer) : args_(&page), writer_(writer) {}

    virtual std::u16string GetObjectName(const VX_GOB& object) const;
    virtual std::u16string getGroupName(const VX_GOB& object) const;  // for radio buttons
    virtual std::u16string textEvents(const VX_GOB& object, HtmlStyle& /*style*/) {
        return events("TextEvents", object);
    }
    std::u16string events(std::string_view section, const VX_GOB& object) const;
    // Called before and after each control. `isGroup` is set if one element has to enclose the whole control and give
    // it its position, for example the radio buttons of a column, or a check box with its text.
    virtual void beginControl(HtmlStyle& style, bool isGroup);
    virtual void endControl(bool isGroup);
    // Writes the hidden form through which the script of the page sends an action and the changes.
    void writeSubmitForm();
    // Prevents browsers from filling the fields of a reloaded page with their previous texts. The page may show other
    // rows by then.
    static constexpr std::u16string_view eventsOfDataForm = u" autocomplete=\"off\" onSubmit=\"{return false;}\"";
    std::u16string dataFormName() const { return std::u16string(args_->objectName) + u"_dataForm"; }

    // Returns the row of the object that is being written. Several rows may be side by side in one band.
    int rowOf(const VX_GOB& object) const {
        return object.band == &instance_->detail && currentRow_ >= 0 ? shownRow_ : currentRow_;
    }
    int rowCount() const { return instance_->rows.set ? instance_->rows.set->count() : 0; }
    bool hasScript() const { return args_->webOrvex && args_->generateJavaScript; }
    bool isComputedInBrowser(const VX_GOB& object) const;

    VX_INSTANCE* instance_ = nullptr;
    CvxWebGenArgs* const args_;
    std::unique_ptr<ClientModel> script_;  // for web reports
    int currentRow_ = -1;                  // counted from 0; -1 for none
    int shownRow_ = 0;                     // the row of the object that is being written
    bool calendarUsed_ = false;

private:
    class Control {
    public:
        Control(CvxHTMLRenderer& page, HtmlStyle& style, bool isGroup = false) : page_(page), isGroup_(isGroup) {
            page.beginControl(style, isGroup);
        }
        ~Control() { page_.endControl(isGroup_); }
        Control(const Control&) = delete;
        Control& operator=(const Control&) = delete;

    private:
        CvxHTMLRenderer& page_;
        const bool isGroup_;
    };

    // Content
    Text designedText(const VX_GOB& object) const;
    void placeObject(const VX_GOB& object, HtmlStyle& style, bool hasHeight);
    void ApplyFont(const VX_GOB& object, HtmlStyle& style, std::uint32_t bandColor);
    void FillColumn(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text, int row);
    // Sets whether a text field has several lines, and how many.
    void fillLines(const VX_GOB& object, HtmlStyle& style, const Text& text, bool hasBar) const;
    void FillLine(const VX_GOB& object, HtmlStyle& style);
    // Moves an object into the space that other objects leave.
    void slide(const VX_GOB& object, HtmlStyle& style, int row);
    bool growsWithText(const VX_GOB& object) const;
    int CountTextLines(const VX_GOB& object, const Text& text) const;  // 1 unless the object grows with its text
    void growRow(const VX_GOB& object, const HtmlStyle& style, const Text& text);
    void ApplyThinBorder(HtmlStyle& style);
    void GrowForBorder(HtmlStyle& style, bool across, bool down);
    void OffsetForBorder(HtmlStyle& style, bool across, bool down);

    // Texts, links, pictures and buttons
    struct PageAttrs {
        const VX_HTML_LINK* link = nullptr;
        Attr valueIsHtml, appendedHtml;
    };
    static PageAttrs attrsOf(const VX_GOB& object);
    bool dependsOnRow(const Attr& value) const;
    Text appendedTo(const VX_GOB& object) const;
    struct PageLink {
        // Pages for designers show names and expressions instead of values (CvxWebGenArgs::isTemplate). There,
        // `address` is empty if the link has arguments, or if an expression computes its address, because both can
        // differ from row to row.
        std::u16string address;
        Text target;
    };
    std::optional<PageLink> linkOf(const VX_HTML_LINK* link);
    // Returns the address with its arguments. It is empty if there is no link. It is also empty if an expression
    // computes an address with another scheme than http, https or mailto, because such an address could run a script.
    std::u16string addressOf(const VX_HTML_LINK* link);
    void WriteLinkArgs(std::u16string& address, const VX_HTML_LINK& link, bool first);
    std::u16string WriteTextEvents(const VX_GOB& object) const;
    void RenderDisplayText(const VX_GOB& object, HtmlStyle& style, const Text& text);
    void clipText(const VX_GOB& object, HtmlStyle& style);
    void RenderImage(const VX_GOB& object, HtmlStyle& style, const Text& source);
    // Publishes a chart as a picture, and returns its address. The address is empty if the program does not publish
    // pictures, or if there is no chart to draw.
    Text publishGraph(const VX_GOB& object);
    void RenderButton(const VX_GOB& object, HtmlStyle& style, const Text& label);
    void writeActionButton(const VX_GOB& object, HtmlStyle& style, const Text& label, std::u16string_view action);
    void writeActionLink(const VX_GOB& object, HtmlStyle& style, const Text& label, std::u16string_view action);
    void RenderCompute(const VX_GOB& object, HtmlStyle& style, const Text& text);

    // Columns
    bool isField(const VX_GOB_COLUMN& column, const HtmlStyle& style);
    void RenderColumn(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text);
    void renderField(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text, bool isPassword = false);
    void RenderDropDownList(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text);
    void RenderDropDownOrvex(const VX_GOB_COLUMN& column, const DropDownOrvex& list, HtmlStyle& style,
                             const Text& text);
    struct Chosen {  // The selected entry of a list, or a value of the row that is not in the list.
        const PageChoices::Entry *entry = nullptr, *own = nullptr;
        // Whether to add an empty line to the list. This line is selected if `entry` and `own` are null.
        bool hasEmptyLine = false;
    };
    bool isListShared(const VX_GOB_COLUMN& column, const PageChoices& choices);
    void writeSelect(const VX_GOB_COLUMN& column, HtmlStyle& style, const PageChoices& choices, const Chosen& chosen);
    void RenderRadioButtons(const VX_GOB_COLUMN& column, const RadioButtons& buttons, HtmlStyle& style,
                            const Text& text);
    void RenderCheckBox(const VX_GOB_COLUMN& column, const CheckBox& box, HtmlStyle& style, const Text& text);
    PageWriter::Choice choiceOf(const HtmlStyle& style);
    ClientElement fieldEvents(const VX_GOB_COLUMN& column, std::string_view section) const;

    PageWriter& writer_;
    std::optional<PagePlaces> places_;  // the positions of the objects in the row that is being written
    std::optional<int> spaceBelow_;     // the free space below the objects of the detail band, as designed
    int onePixel_ = 1;                  // a pixel of the screen, in the page's unit of length
    std::unordered_map<const VX_GOB_COLUMN*, PageChoices> choices_;
    // Whether the page contains a long list only once, see isListShared().
    std::unordered_map<const VX_GOB_COLUMN*, bool> standsOnce_;
    // How many entries the page contains because long lists are repeated in each field.
    std::size_t listedEntries_ = 0;
};

// Whether a setting for the behaviour of web pages is on.
bool behaves(std::u16string_view setting);
