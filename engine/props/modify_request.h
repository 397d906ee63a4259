// A text of Modify that is being carried out: what it is about, and what has to be done after all statements.
//
// Statements only change the definition, and note the consequences. These are dealt with once. So a text with ten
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
    finished,  // the rest of the text is not read, which is no failure
};

class ModifyRequest {
public:
    ModifyRequest(VX_INSTANCE& ofOwner, VX_INSTANCE& ofTarget, std::u16string_view text);
    ~ModifyRequest();
    ModifyRequest(const ModifyRequest&) = delete;
    ModifyRequest& operator=(const ModifyRequest&) = delete;

    VX_INSTANCE& owner;   // the report that Modify was called for
    VX_INSTANCE& target;  // the report that is changed; for a crosstab, its definition
    VX_INSTANCE* crosstab() { return &owner == &target ? nullptr : &owner; }

    CompileContext compile;  // reads the text, and compiles values with the names of the target
    Scanner& scanner() { return compile.scanner; }

    // The object of the statement. A column can exist without one.
    VX_GOB* object = nullptr;
    int column = 0;
    int index = 0;  // the number after the name of an attribute that has several values

    // Consequences
    void follow(Then then, bool editorSwitched = false);  // notes what a change of `object` requires
    void widenFor(const VX_GOB& object);
    void noteEditor(VX_GOB_COLUMN& column);
    void noteAccess(VX_GOB_COLUMN& column);
    void noteCreated(VX_GOB& object) { created_.push_back(&object); }
    void noteNewColumn() { hasNewColumn_ = true; }
    void noteRemovedColumn(int number) { changedNames_.columns.insert(number); }
    // The field was removed or has another type.
    void noteChangedField(const Text& name) { changedNames_.fields.insert(name); }
    void deferDependents();             // call it before another column can get the number of a removed one
    void forget(const VX_GOB& object);  // call it before the object is destroyed
    void retrieveAsDefined();           // call it after the select or its arguments have changed

    bool relayoutRows = false, setupLabels = false, recalcAggregates = false, updateScrollBars = false;
    bool orderGrid = false, layoutGrid = false, rebuildGrid = false;
    bool remeasureWidth = false;  // the widest object may be gone
    bool remakeCrosstab = false;
    // New lists for the crosstab. The rest of the text is about the definition that is made from them.
    std::optional<CrosstabLists> otherLists;
    // The statement has also changed the crosstab, which need not be made again.
    bool carried = false;
    // Statements that format the objects of the crosstab like those they were made from.
    std::u16string forCopies;

    void act();        // deals with all consequences, and updates the window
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

// Does the same after the "=", as the row of the schema says. For handlers that only decide whether to do it.
Outcome changeByRow(ModifyRequest& change, Subject subject, const AttributeEntry& entry);

// Stores a value that has been read, with all consequences.
void changeTo(ModifyRequest& change, Subject subject, const AttributeEntry& entry, FormValue value);
