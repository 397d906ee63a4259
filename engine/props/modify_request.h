// One text of Modify at work: what it addresses, and what has to follow when all statements are done.
//
// Statements only change the definition and leave wishes; these are acted on once. So a text of ten thousand statements
// lays the rows out one time.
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
    finished,  // the rest of the text is not read, and that is no failure
};

class ModifyRequest {
public:
    ModifyRequest(VX_INSTANCE& ofOwner, VX_INSTANCE& ofTarget, std::u16string_view text);
    ~ModifyRequest();
    ModifyRequest(const ModifyRequest&) = delete;
    ModifyRequest& operator=(const ModifyRequest&) = delete;

    VX_INSTANCE& owner;   // who was asked
    VX_INSTANCE& target;  // what is changed: of a crosstab, its definition
    VX_INSTANCE* crosstab() { return &owner == &target ? nullptr : &owner; }

    CompileContext compile;  // reads the text, and compiles values with the names of the target
    Scanner& scanner() { return compile.scanner; }

    // The object of the statement; a column may have none.
    VX_GOB* object = nullptr;
    int column = 0;
    int index = 0;  // behind the name of an attribute that has several values

    // Wishes
    void follow(Then then, bool editorSwitched = false);  // what the schema says of a change of this object
    void widenFor(const VX_GOB& object);
    void noteEditor(VX_GOB_COLUMN& column);
    void noteAccess(VX_GOB_COLUMN& column);
    void noteCreated(VX_GOB& object) { created_.push_back(&object); }
    void noteNewColumn() { hasNewColumn_ = true; }
    void noteRemovedColumn(int number) { changedNames_.columns.insert(number); }
    void noteChangedField(const Text& name) { changedNames_.fields.insert(name); }  // it goes, or has another type
    void deferDependents();             // before another column gets the number of one that is gone
    void forget(const VX_GOB& object);  // it is destroyed
    void retrieveAsDefined();           // the select or its arguments are others

    bool relayoutRows = false, setupLabels = false, recalcAggregates = false, updateScrollBars = false;
    bool orderGrid = false, layoutGrid = false, rebuildGrid = false;
    bool remeasureWidth = false;  // something wide may be gone
    bool remakeCrosstab = false;
    std::optional<CrosstabLists> otherLists;  // of the crosstab: what stands behind them is about another definition
    bool carried = false;                     // by this statement: the crosstab need not be made again
    std::u16string forCopies;  // statements that give the crosstab's objects the look of those they were made from

    void act();        // on all wishes, in order, which the window shows at once
    void actUnseen();  // in the middle of something, that others will show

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

// One attribute, from behind its name on.
Outcome changeAttribute(ModifyRequest& change, Subject subject, const AttributeEntry* entry);

// The same behind the "=", as the row of the schema says: for code that only decides whether.
Outcome changeByRow(ModifyRequest& change, Subject subject, const AttributeEntry& entry);

// Stores a value that was read, with all that follows from it.
void changeTo(ModifyRequest& change, Subject subject, const AttributeEntry& entry, FormValue value);
