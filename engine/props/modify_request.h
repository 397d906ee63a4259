// The state of Modify while it runs: the report and the object that a statement changes, and the work that is left
// until all statements have run.
//
// Most statements only change the definition, and note the consequences, which are dealt with once. So a text with ten
// thousand statements lays the rows out only once.
#pragma once

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/context.h"
#include "engine/model/column_object.h"
#include "engine/props/delegates.h"
#include "engine/props/names.h"

#include <optional>
#include <vector>

enum class Outcome : std::uint8_t {
    done,
    failed,
    // Not a failure, but Modify does not go on to the statements after this one. If `ModifyRequest::otherLists` is set,
    // they run after the crosstab was made again.
    finished,
};

class ModifyRequest {
public:
    ModifyRequest(VX_INSTANCE& ofOwner, VX_INSTANCE& ofTarget, std::u16string_view text);
    ~ModifyRequest();
    ModifyRequest(const ModifyRequest&) = delete;
    ModifyRequest& operator=(const ModifyRequest&) = delete;

    VX_INSTANCE& owner;   // the report that Modify was called for
    VX_INSTANCE& target;  // the report that is changed, see designOf()
    VX_INSTANCE* crosstab() { return &owner == &target ? nullptr : &owner; }

    // Reads the text that was passed to Modify, and compiles the values in it. Names in these values mean the columns
    // and objects of `target`.
    CompileContext compile;
    Scanner& scanner() { return compile.scanner; }

    // The object that the statement names or creates. If the statement names a column, this is the object that shows
    // the column. Null if there is none.
    VX_GOB* object = nullptr;
    int column = 0;
    int index = 0;  // the number in parentheses after the name of an attribute

    // Consequences
    void follow(Then then, bool editorSwitched = false);  // does what the change requires, or notes it for act()
    void widenFor(const VX_GOB& object);
    void noteEditor(VX_GOB_COLUMN& column);
    void noteAccess(VX_GOB_COLUMN& column);
    void noteCreated(VX_GOB& object) { created_.push_back(&object); }
    void noteNewColumn() { hasNewColumn_ = true; }
    void noteRemovedColumn(int number) { changedNames_.columns.insert(number); }
    // Call it after a field was removed, hidden by a column of the same name, or got another type.
    void noteChangedField(const Text& name) { changedNames_.fields.insert(name); }
    void deferDependents();             // call it before another column can get the number of a removed one
    void forget(const VX_GOB& object);  // call it before the object is destroyed
    void retrieveAsDefined();           // call it after the source of the rows or its arguments have changed

    bool relayoutRows = false, setupLabels = false, recalcAggregates = false, updateScrollBars = false;
    bool orderGrid = false, layoutGrid = false, rebuildGrid = false;
    bool remeasureWidth = false;  // the report may be narrower now
    bool remakeCrosstab = false;
    // New lists of expressions for the crosstab. If a statement sets them, Modify first makes the definition of the
    // crosstab again from these lists, and then runs the statements that follow.
    std::optional<CrosstabLists> otherLists;
    // True if the crosstab need not be made again after the current statement, for example because the statement has
    // changed both the crosstab and its definition.
    bool carried = false;
    // Statements that make the same changes in the crosstab, where each object is a copy of one in the definition.
    std::u16string forCopies;

    void act();        // does the work that was left until all statements have run, and updates the window
    void actUnseen();  // the same, but leaves the update of the window to the caller

private:
    void finishCreated();
    std::vector<Attr> takeWaiting();
    void actOnColumns(VX_INSTANCE& instance);
    void actOnLayout(VX_INSTANCE& instance);

    std::vector<VX_GOB*> created_;
    ChangedNames changedNames_;
    bool hasNewColumn_ = false;
    std::vector<VX_GOB_COLUMN*> editors_, accessChanged_;
};

// Carries out a statement for one attribute. Its name has already been read.
Outcome changeAttribute(ModifyRequest& change, Subject subject, const AttributeEntry* entry);

// Reads the value after the "=" and stores it. `entry.attribute` says how: it is the row for this attribute in the
// table of attributes. Handlers call this function for the usual part of their work.
Outcome changeByRow(ModifyRequest& change, Subject subject, const AttributeEntry& entry);

// Stores a value that was already read. If Modify is changing the definition of a crosstab, values of the whole report
// and of its bands are also stored in the crosstab itself. Afterwards, the caller has to call ModifyRequest::follow(),
// which does or notes what the change requires.
void changeTo(ModifyRequest& change, Subject subject, const AttributeEntry& entry, FormValue value);
