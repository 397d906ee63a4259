// The objects of a report on a web page, of whatever kind.
//
// Here is decided what an object shows, how it looks, where it is and what people can do with it; a PageWriter makes
// the elements. Those derived from it begin and end a page and put the objects where they belong. A page is either a
// plain form, which sends its fields to an address, or that of a web report, which talks to its server through scripts
// (script/client_model.h).
//
//     renderer.cpp   what things on the page are called
//     content.cpp    what an object shows for a row, how it looks and where it is
//     markup.cpp     texts, links, pictures and buttons
//     fields.cpp     columns with their edit styles
//     page.h         the pages of HTML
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

    // For the regions of a layout
    VX_INSTANCE& instance() const { return *instance_; }
    PageWriter& writer() { return writer_; }
    ScaledReport onPage() const { return {*instance_, writer_.scaleOf(*instance_)}; }
    Size clientSize();  // of the window, positions of the page
    std::u16string GetControlName() const;
    std::u16string GetBandName(const VX_BAND& band, int row) const;    // only web reports name their bands
    std::u16string RegionEvents(const VX_BAND& band) const;            // markup
    HtmlStyle styleOfBand(const VX_BAND& band, std::uint32_t& color);  // for the evaluation row

    // Fills the style of an object and answers its text. `bandColor` lies behind objects that are transparent.
    Text RenderObject(const VX_GOB& object, HtmlStyle& style, int row, std::uint32_t bandColor);
    bool IsObjectShown(const VX_GOB& object, const HtmlStyle& style, const HtmlStyle* container = nullptr);
    void RenderObjectByKind(const VX_GOB& object, HtmlStyle& style, const Text& text);
    // Attributes for whatever encloses an object that is shown as text; nothing for others, which have their own.
    std::optional<std::u16string> WriteCellEvents(const VX_GOB& object, const HtmlStyle& style);

    int extraRowHeight = 0;  // that the objects of a row need besides that of their band

    // Around the bands and objects of a page that keeps their places
    virtual void BeginBand(const VX_BAND& band, int row, HtmlStyle& style);
    virtual void EndBand() { writer().writeBlockEnd(); }
    virtual void beginObject(const VX_GOB& /*object*/) {}
    virtual void endObject(const HtmlStyle* /*shown*/) {}  // null: it is not
    virtual void RenderReport(const VX_GOB& /*report*/, HtmlStyle& /*style*/) {}
    // Places a nested report and answers how much higher than designed it is.
    virtual int growthOfReport(const VX_GOB& /*report*/, HtmlStyle& /*style*/, int /*row*/) { return 0; }

protected:
    // Both outlive it.
    CvxHTMLRenderer(CvxWebGenArgs& page, PageWriter& writer) : args_(&page), writer_(writer) {}

    virtual std::u16string GetObjectName(const VX_GOB& object) const;
    virtual std::u16string getGroupName(const VX_GOB& object) const;  // of radio buttons
    virtual std::u16string textEvents(const VX_GOB& object, HtmlStyle& /*style*/) {
        return events("TextEvents", object);
    }
    std::u16string events(std::string_view section, const VX_GOB& object) const;
    // Around a control, and around the buttons that are one control together
    virtual void beginControl(HtmlStyle& style, bool isGroup);
    virtual void endControl(bool isGroup);
    void writeSubmitForm();  // through which the client object sends an action and its state
    // Browsers would fill the fields of a page that they show again with what stood there before, whatever its rows
    // are.
    static constexpr std::u16string_view eventsOfDataForm = u" autocomplete=\"off\" onSubmit=\"{return false;}\"";
    std::u16string dataFormName() const { return std::u16string(args_->objectName) + u"_dataForm"; }

    // Rows may stand side by side in their band.
    int rowOf(const VX_GOB& object) const {
        return object.band == &instance_->detail && currentRow_ >= 0 ? shownRow_ : currentRow_;
    }
    int rowCount() const { return instance_->rows.set ? instance_->rows.set->count() : 0; }
    bool hasScript() const { return args_->webOrvex && args_->generateJavaScript; }
    bool isComputedInBrowser(const VX_GOB& object) const;

    VX_INSTANCE* instance_ = nullptr;
    CvxWebGenArgs* const args_;
    std::unique_ptr<ClientModel> script_;  // of a web report
    int currentRow_ = -1;                  // from 0; -1 when there is none
    int shownRow_ = 0;                     // whose values the object shows that is being written
    bool calendarUsed_ = false;

private:
    // A control and what encloses it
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
    void fillLines(const VX_GOB& object, HtmlStyle& style, const Text& text, bool hasBar) const;  // of a field
    void FillLine(const VX_GOB& object, HtmlStyle& style);
    void slide(const VX_GOB& object, HtmlStyle& style, int row);  // into the room that others leave
    bool growsWithText(const VX_GOB& object) const;
    int CountTextLines(const VX_GOB& object, const Text& text) const;  // that the row has room for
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
        std::u16string address;  // empty: each row has its own
        Text target;
    };
    std::optional<PageLink> linkOf(const VX_HTML_LINK* link);
    std::u16string addressOf(const VX_HTML_LINK* link);  // empty: it leads nowhere
    void WriteLinkArgs(std::u16string& address, const VX_HTML_LINK& link, bool first);
    std::u16string WriteTextEvents(const VX_GOB& object) const;
    void RenderDisplayText(const VX_GOB& object, HtmlStyle& style, const Text& text);
    void clipText(const VX_GOB& object, HtmlStyle& style);
    void RenderImage(const VX_GOB& object, HtmlStyle& style, const Text& source);
    Text publishGraph(const VX_GOB& object);  // its address; empty when the program has no place for it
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
    struct Chosen {  // in a list: one of its entries, or what only the row has
        const PageChoices::Entry *entry = nullptr, *own = nullptr;
        bool hasEmptyLine = false;  // which is chosen when nothing else is
    };
    bool isListShared(const VX_GOB_COLUMN& column, const PageChoices& choices);
    void writeSelect(const VX_GOB_COLUMN& column, HtmlStyle& style, const PageChoices& choices, const Chosen& chosen);
    void RenderRadioButtons(const VX_GOB_COLUMN& column, const RadioButtons& buttons, HtmlStyle& style,
                            const Text& text);
    void RenderCheckBox(const VX_GOB_COLUMN& column, const CheckBox& box, HtmlStyle& style, const Text& text);
    PageWriter::Choice choiceOf(const HtmlStyle& style);
    ClientElement fieldEvents(const VX_GOB_COLUMN& column, std::string_view section) const;

    PageWriter& writer_;
    std::optional<PagePlaces> places_;  // of the objects in the band that is being written
    std::optional<int> spaceBelow_;     // the objects of the detail band
    int onePixel_ = 1;                  // of the screen, in positions of the page
    std::unordered_map<const VX_GOB_COLUMN*, PageChoices> choices_;
    std::unordered_map<const VX_GOB_COLUMN*, bool> standsOnce_;  // the long lists
    std::size_t listedEntries_ = 0;                              // of long lists that stand in each field
};

// A setting for the behaviour of pages, by its name in the product's settings
bool behaves(std::u16string_view setting);
