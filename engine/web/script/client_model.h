// The client object of a page: statements that create it, with its rows, columns, objects and functions, and the state
// that it sends back. What the object does with them is in resources/client_script/model.js and typing.js.
//
//     WritePageScript()         before the form of the page: the object itself, its columns, all that shows them
//     WriteRowCreation()        before each row
//     eventsOf()                within the tags of elements
//     WriteControlCompletion()  behind the form
//
// A section of the library is written once, or loaded from a file that the page names. Attributes are markup.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/instance.h"
#include "engine/model/web_settings.h"
#include "engine/rows/rows.h"
#include "engine/web/choices.h"
#include "engine/web/posted/context.h"
#include "engine/web/posted/refused_values.h"
#include "engine/web/script/library.h"
#include "engine/web/script/script_text.h"
#include "engine/web/script/translator.h"

#include <set>
#include <unordered_map>
#include <unordered_set>

struct PageRows {  // that the page shows, from 0
    int first = 0, end = 0;
};

// An element of the page, and how people work with it.
struct ClientElement {
    std::string_view section;  // of the template: "InputEvents", "TextEvents" ...
    const VX_GOB* object = nullptr;
    const VX_BAND* band = nullptr;  // when it is not for an object
    int row = -1;                   // whose values it shows, from 0
    bool selectsAll = false;
    int letterCase = -1;  // 1 upper, 2 lower
    Text on, off;         // of a check box
    Text action;          // of a button: what it asks the server for; of a heading: the data that it sorts by
    Text dataType;        // of that data: "number" or "text"
};

class ClientModel {
public:
    ClientModel(VX_INSTANCE& instance, const CvxWebGenArgs& page, PageRows rows);  // the page outlives it

    ClientScript WritePageScript();
    ClientScript writeTransform();  // for a page without other scripts that the browser assembles
    ClientScript WriteRowCreation(int row);
    std::u16string writeNestedControl(const Text& name);  // of a report within this one
    ClientScript WriteLayerFormControl(int number);       // after each form that holds a single control
    ClientScript WriteControlCompletion(std::u16string_view dataForm);

    // Attributes that tie an element to the client object, with a blank before each. Where the browser assembles the
    // page, the rows of elements count from that of their band.
    void beginBand(int row) { bandRow_ = row; }
    std::u16string eventsOf(const ClientElement& element);

    // What people choose from in a column whose fields only hold what they show
    void addList(const VX_GOB_COLUMN& column, const PageChoices& choices);

    bool isDefined(const VX_GOB& object) const { return defined_.contains(&object); }
    bool hasSection(std::u16string_view name) const { return included_.contains(name); }

    // The rows that changed, as the page sends them back with every action
    std::u16string WriteContext() const;

private:
    using Text16 = std::u16string;

    void expand(std::u16string_view section, Text16& out) const;
    void expandFor(const VX_GOB& object, std::u16string_view section, Text16& out) const;
    void IncludeSection(Text16& out, std::u16string_view name);
    ClientScript scriptOf(Text16 code) { return {std::exchange(files_, {}), std::move(code)}; }
    Text16 WriteExprFunction(Text16& out, const Text& owner, std::u16string_view suffix, const Attr& expression,
                             ScriptResult result);

    void writeControl(Text16& out);
    void writeState(Text16& out);
    void writeFormats(Text16& out);
    void writeTypedAgain(Text16& out, const RefusedValues::Typed& typed) const;

    void WriteColumnCreation(Text16& out, int column);
    void writeDependents(Text16& out, int column);
    void WriteColumnDefinition(Text16& out, int column, const VX_GOB_COLUMN& object);
    void defineColumn(Text16& out, const VX_GOB_COLUMN& object);
    void writeColumnGob(Text16& out, const VX_GOB_COLUMN& object, std::u16string_view function,
                        std::u16string_view display, std::u16string_view edited);
    void writeEntryRules(Text16& out, const VX_GOB_COLUMN& object, const TypedEdit& style, const Text16& format);
    void defineCodeTable(Text16& out, const VX_GOB_COLUMN& object);
    void WriteComputeDefinition(Text16& out, int column, const VX_GOB_COMPUTE& object);
    bool hasFunction(Text16& out, const VX_GOB* field);
    bool defineCompute(Text16& out, const VX_GOB_COMPUTE& object);

    // How values are shown: a function of the library, and the display format as a script, or "null".
    struct Formatting {
        std::u16string_view function, assumed;
        bool knowsGeneral = false;  // [general] is what shows without a format
    };
    static Formatting formattingOf(ColumnType type);
    Text16 formatOf(Text16& out, const Text& owner, std::u16string_view suffix, const Attr& format,
                    const Formatting& how);

    bool isSecret(int column) const;  // a page never holds passwords
    void writeEdits(Text16& out, int row, RowId id) const;
    void WriteRowStates(Text16& out) const;
    void writeCriteria(Text16& out) const;
    void WriteRowValues(Text16& out, RowId row) const;
    void writeChangedRow(Text16& out, int position, RowId row) const;
    void writeItem(Text16& out, int column, const Value& value) const;
    SeenValue valueSeenIn(RowId row, int column) const;
    void writeValuesBefore(Text16& out, RowId row) const;
    void writeInsertedRow(Text16& out, int position, RowId row) const;

    VX_INSTANCE& instance_;
    const CvxWebGenArgs& page_;
    const PageRows rows_;
    int bandRow_ = 0;
    CvxHTMLTemplateArgs args_;
    std::vector<int> secrets_;   // columns
    std::vector<int> compared_;  // with what somebody else may have stored
    std::set<Text16, std::less<>> included_;
    std::unordered_set<const VX_GOB*> defined_;
    std::unordered_map<const VX_GOB*, bool> computed_;  // fields: whether the browser can
    std::vector<Text16> files_;                         // that the script being written needs
    std::unordered_set<const VX_GOB*> listed_;          // objects whose list is in the next member
    Text16 lists_;
};

// 0 detail, 1 header, background and foreground, 2 footer, 3 summary, 4 groups
int bandRegion(const VX_INSTANCE& instance, const VX_BAND& band);
