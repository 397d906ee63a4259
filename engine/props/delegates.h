// What Describe and Modify ask and tell the window that shows a report, and whoever prints it.
//
// The room that has the window derives from PropsWindowDelegate and puts an object of its own into the report's
// PropertyState. Until then the report is laid out but shown nowhere; what the functions here do for that has to be
// done too.
//
// Lengths are pixels. Nobody has to compute at once what changed: a text may hold thousands of statements. Code of the
// host may run only where it is said, and may then destroy anything.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class ModifyRequest;

struct PropsWindowDelegate {
    virtual ~PropsWindowDelegate() = default;

    // What a person sees
    virtual bool hasWindow(VX_INSTANCE&) { return false; }
    enum class Bar : std::uint8_t { left, right, down };  // the horizontal ones belong to the two panes
    virtual int scrollRange(VX_INSTANCE&, Bar) { return 0; }
    virtual int scrollPosition(VX_INSTANCE&, Bar) { return 0; }
    virtual void scrollTo(VX_INSTANCE&, Bar, int /*position*/) {}
    virtual int splitPosition(VX_INSTANCE&) { return 0; }
    virtual void splitAt(VX_INSTANCE&, int /*position*/) {}
    virtual void setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height);
    virtual bool select(VX_INSTANCE& instance, std::u16string_view cells);
    virtual std::optional<Text> printerName(VX_INSTANCE& instance);                 // nothing without a printer
    virtual bool reportExists(VX_INSTANCE&, const Text& /*name*/) { return true; }  // that a nested report can show

    // What changes, told within the statement
    virtual void columnWillChange(VX_INSTANCE&, VX_GOB_COLUMN&) {}      // before its edit style and choices do
    virtual void objectChanged(VX_INSTANCE& instance, VX_GOB& object);  // its band is painted again
    virtual void objectWillBeRemoved(VX_INSTANCE& instance, VX_GOB& object);
    virtual void pictureChanged(VX_INSTANCE&, VX_GOB&) {}  // the one that was loaded is old
    virtual void looksChanged(VX_INSTANCE& instance);      // everything that is kept for drawing: fonts, pens, pictures
    virtual void pageChanged(VX_INSTANCE& instance);       // the paper, its margins, the size of the preview
    virtual void pointerChanged(VX_INSTANCE&) {}
    virtual void timerChanged(VX_INSTANCE&) {}
    virtual void invalidate(VX_INSTANCE&) {}

    // The same; the host may hear of these
    virtual void finishEditing(VX_INSTANCE&) {}     // nothing can be stored behind this
    virtual void resetView(VX_INSTANCE& instance);  // everything is laid out again and shown from the first row on
    // whoever works in it stays in her item
    virtual void relayoutInPlace(VX_INSTANCE& instance) { resetView(instance); }
    // The same, wherever she is meanwhile
    virtual void previewSwitched(VX_INSTANCE& instance) { resetView(instance); }
    virtual void tabOrderChanged(VX_INSTANCE&, VX_GOB_COLUMN&) {}  // the column entered, left, or has another place

    // What follows from all statements of a text, once, in this order; the host may hear of it
    enum class Grid : std::uint8_t { order, widths, columns };
    virtual void remakeEditor(VX_INSTANCE&, VX_GOB_COLUMN&) {}   // what was typed stays
    virtual void accessChanged(VX_INSTANCE&, VX_GOB_COLUMN&) {}  // the column was protected, hidden, or the contrary
    virtual void remakeLabels(VX_INSTANCE& instance);
    virtual void gridChanged(VX_INSTANCE& instance, Grid what);
    virtual void relayoutRows(VX_INSTANCE& instance);  // the rows shown stay in view
    virtual void updateScrollBars(VX_INSTANCE&) {}
    virtual void updateWindow(VX_INSTANCE&) {}
};

// A crosstab is made from a definition of its own. Names of objects mean those of that definition; when they changed,
// the crosstab is made again, once for a whole text.
struct CrosstabLists {  // of expressions over the rows that it is made from
    Text columns, rows, values;
};
struct PropsCrosstabDelegate {
    virtual ~PropsCrosstabDelegate() = default;
    virtual VX_INSTANCE* definitionOf(VX_INSTANCE&) { return nullptr; }  // none: the crosstab itself is addressed
    virtual void remake(VX_INSTANCE& /*crosstab*/) {}
    // The names of the objects that were made from one of the definition
    virtual std::vector<Text> copiesOf(VX_INSTANCE& /*crosstab*/, const VX_GOB& /*model*/) { return {}; }
    virtual void sourceChanged(VX_INSTANCE& /*crosstab*/) {}  // its rows will come from elsewhere
    // Makes another definition, and the crosstab from it. False when the lists cannot be used: all stays as it was.
    virtual bool change(VX_INSTANCE& /*crosstab*/, const CrosstabLists&) { return false; }
    // Whether names mean the objects of the crosstab itself for now; null when there is no definition.
    virtual bool* staticMode(VX_INSTANCE& /*crosstab*/) { return nullptr; }
};

// A report as a page or document, which is empty when it cannot be made.
struct PropsExportDelegate {
    virtual ~PropsExportDelegate() = default;
    struct Html {
        std::u16string title, body;
    };
    virtual Html html(VX_INSTANCE&, bool /*noInputForm*/) { return {}; }
    enum class Document : std::uint8_t { xhtml, xmlWeb, xml, xmlSchema, xmlDtd, xslFo };
    virtual std::u16string text(VX_INSTANCE&, Document) { return {}; }
};
PropsExportDelegate& documentsOfReports();
void useDocumentsOfReports(PropsExportDelegate& documents);  // for all reports

struct PropertyState {
    PropsWindowDelegate* view;  // never null
    PropsCrosstabDelegate* crosstab;
    std::vector<ModifyRequest*> running;  // of Modify: the host may call it again from within
    bool mayWait = true;                  // expressions, for names that do not exist yet
    int storagePageSize = 0;  // "default", "medium" or "large": of no effect here, but programs ask for what they set

    PropertyState();
};
PropertyState& propertyState(VX_INSTANCE& instance);
inline PropsWindowDelegate& viewOf(VX_INSTANCE& instance) { return *propertyState(instance).view; }
VX_INSTANCE& designOf(VX_INSTANCE& instance);  // what names mean: the definition of a crosstab, else the report itself

void vxGroupCalcAndRedraw(VX_INSTANCE& instance);  // makes the groups anew, and shows them
