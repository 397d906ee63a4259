// Interfaces by which Describe and Modify call higher subsystems: the window, the crosstab and the exports.
//
// PropertyState::view points to the object that implements PropsWindowDelegate. For hidden reports, such as the
// definition of a crosstab, this is an object of the base class PropsWindowDelegate itself. Some functions of the base
// class update the layout, because a report without a window can have a layout, too. A function that overrides one of
// these has to call it, or to update the layout in another way.
//
// Lengths are pixels. A function that is notified of a change should only note what has changed, and compute the
// consequences later, because one call of Modify can contain thousands of statements. The functions may run code of the
// program only where the comments below allow it. That code can destroy any report or object.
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

    // Properties of the window. These functions may run code of the program, for example because scrolling sends an
    // event.
    virtual bool hasWindow(VX_INSTANCE&) { return false; }
    // `left` and `right` are the horizontal scroll bars of the two panes in a split window, `down` is the vertical one.
    enum class Bar : std::uint8_t { left, right, down };
    virtual int scrollRange(VX_INSTANCE&, Bar) { return 0; }
    virtual int scrollPosition(VX_INSTANCE&, Bar) { return 0; }
    virtual void scrollTo(VX_INSTANCE&, Bar, int /*position*/) {}
    virtual int splitPosition(VX_INSTANCE&) { return 0; }
    virtual void splitAt(VX_INSTANCE&, int /*position*/) {}
    virtual void setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height);
    virtual bool select(VX_INSTANCE& instance, std::u16string_view cells);
    // Returns the printer that the report names, or the default printer if it names none. If the named printer does not
    // exist, returns the default printer, but only if the report allows that. Returns std::nullopt if no printer is
    // found.
    virtual std::optional<Text> printerName(VX_INSTANCE& instance);
    // Whether there is a report of this name that a nested report can show.
    virtual bool reportExists(VX_INSTANCE&, const Text& /*name*/) { return true; }

    // Notifications of changes. Modify calls these functions while it runs a statement, so they can be called thousands
    // of times.

    // Called before the edit style, the list of choices or another attribute of the column changes.
    virtual void columnWillChange(VX_INSTANCE&, VX_GOB_COLUMN&) {}
    // Repaints what may have changed with the object.
    virtual void objectChanged(VX_INSTANCE& instance, VX_GOB& object);
    virtual void objectWillBeRemoved(VX_INSTANCE& instance, VX_GOB& object);
    virtual void pictureChanged(VX_INSTANCE&, VX_GOB&) {}  // the loaded picture is outdated
    // Lays the rows out again. With a window, also discards the pictures that are kept for drawing.
    virtual void looksChanged(VX_INSTANCE& instance);
    virtual void pageChanged(VX_INSTANCE& instance);  // the paper, its margins or the size of the preview
    virtual void pointerChanged(VX_INSTANCE&) {}
    virtual void timerChanged(VX_INSTANCE&) {}
    virtual void invalidate(VX_INSTANCE&) {}

    // Further functions that Modify calls while it runs a statement. These may run code of the program.

    // Stores the text that is being typed. Called before the report may become read-only, because nothing can be stored
    // then.
    virtual void finishEditing(VX_INSTANCE&) {}
    // Lays everything out again. Unless the user is typing, this also goes back to the first row. But a rich text
    // report stays at its row.
    virtual void resetView(VX_INSTANCE& instance);
    // Does the same as resetView(). But if the user is working in the report, and not in its preview, the current item
    // stays current and is in view afterwards.
    virtual void relayoutInPlace(VX_INSTANCE& instance) { resetView(instance); }
    // Called after the preview was switched on or off. Without a window, this does the same as resetView(). With a
    // window, the current item stays current.
    virtual void previewSwitched(VX_INSTANCE& instance) { resetView(instance); }
    // Called if an existing column may have entered or left the tab order, or may have another position in it.
    virtual void tabOrderChanged(VX_INSTANCE&, VX_GOB_COLUMN&) {}

    // Modify calls these functions after the statements, in the order in which they are declared here. They may run
    // code of the program.
    enum class Grid : std::uint8_t { order, widths, columns };
    virtual void remakeEditor(VX_INSTANCE&, VX_GOB_COLUMN&) {}   // keeps the text that is being typed
    virtual void accessChanged(VX_INSTANCE&, VX_GOB_COLUMN&) {}  // the column is protected or hidden now, or no longer
    virtual void remakeLabels(VX_INSTANCE& instance);
    virtual void gridChanged(VX_INSTANCE& instance, Grid what);
    virtual void relayoutRows(VX_INSTANCE& instance);  // lays the rows out again, without scrolling
    virtual void updateScrollBars(VX_INSTANCE&) {}
    virtual void updateWindow(VX_INSTANCE&) {}
};

// A dynamic crosstab is generated from a definition, which is another report. Describe and Modify use the objects of
// that definition, and after a change the crosstab is generated again, if necessary.

// Lists of expressions. They are evaluated for the rows that the crosstab is computed from.
struct CrosstabLists {
    Text columns, rows, values;
};
struct PropsCrosstabDelegate {
    virtual ~PropsCrosstabDelegate() = default;
    // Returns the report whose objects Describe and Modify use, or null if it is the report itself.
    virtual VX_INSTANCE* definitionOf(VX_INSTANCE&) { return nullptr; }
    virtual void remake(VX_INSTANCE& /*crosstab*/) {}
    // The names of the objects that were generated from an object of the definition.
    virtual std::vector<Text> copiesOf(VX_INSTANCE& /*crosstab*/, const VX_GOB& /*model*/) { return {}; }
    virtual void sourceChanged(VX_INSTANCE& /*crosstab*/) {}  // its rows will come from another source
    // Makes another definition from the lists of expressions, and generates the crosstab from this definition. Returns
    // false, and changes nothing, if that is not possible, for example because a list is not valid.
    virtual bool change(VX_INSTANCE& /*crosstab*/, const CrosstabLists&) { return false; }
    // Returns the switch for static mode. In static mode, Describe and Modify use the objects of the generated crosstab
    // instead of those of its definition. Returns null if the crosstab has no such definition.
    virtual bool* staticMode(VX_INSTANCE& /*crosstab*/) { return nullptr; }
};

// Writes a report as a web page or a document. The result is empty if that fails.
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
void useDocumentsOfReports(PropsExportDelegate& documents);

struct PropertyState {
    PropsWindowDelegate* view;  // never null
    PropsCrosstabDelegate* crosstab;
    // The changes that have not ended yet, such as calls of Modify. There can be several, because the program can call
    // Modify in an event.
    std::vector<ModifyRequest*> running;
    // Whether the report may contain expressions that Modify still has to compile, for example because a name that they
    // use does not exist yet.
    bool mayWait = true;
    // Index of "default", "medium" or "large". It has no effect, but programs can read the value that they have set.
    int storagePageSize = 0;

    PropertyState();
};
PropertyState& propertyState(VX_INSTANCE& instance);
inline PropsWindowDelegate& viewOf(VX_INSTANCE& instance) { return *propertyState(instance).view; }
// Returns the report whose objects Describe and Modify use. Normally this is the report itself. A dynamic crosstab is
// generated from a definition, which is another report, and that one is returned. But if the program has switched on
// static mode for the crosstab, the crosstab itself is returned.
VX_INSTANCE& designOf(VX_INSTANCE& instance);

// If the report has groups, computes them again and calls relayoutInPlace().
void vxGroupCalcAndRedraw(VX_INSTANCE& instance);
