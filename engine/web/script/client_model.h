// Writes the scripts that create the client object of a page. This JavaScript object contains the rows and columns of
// the report, the objects that show them, the functions for its expressions, and the state that the page sends back.
// What it does with them is in resources/client_script/model.js and typing.js. Pages that take no input leave out the
// rows and columns.
//
//     WritePageScript()         before the form of the page: the object itself, its columns, and what shows them
//     WriteRowCreation()        for each row, directly before it or, on XHTML pages, after all rows
//     eventsOf()                within the tags of elements
//     WriteControlCompletion()  after the form
//
// Each section of the client library is written once, or loaded from a file if the settings name one. eventsOf()
// returns event handlers as HTML attributes, such as onFocus="…", which can be put into a tag as they are.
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

struct PageRows {  // the rows that the page shows, counted from 0, without `end`
    int first = 0, end = 0;
};

// An element of the page that needs event handlers
struct ClientElement {
    std::string_view section;  // of the script template, such as "InputEvents"
    const VX_GOB* object = nullptr;
    const VX_BAND* band = nullptr;  // if the element does not belong to an object
    int row = -1;                   // the row whose values the element shows, counted from 0
    bool selectsAll = false;
    int letterCase = -1;  // 1 upper, 2 lower
    Text on, off;         // the values of a check box
    // For buttons, the request to the server. For headings, the name of the data by which a click sorts the rows.
    Text action;
    Text dataType;  // for headings, the type of that data: "number" or "text"
};

class ClientModel {
public:
    // The page must exist as long as the model is used.
    ClientModel(VX_INSTANCE& instance, const CvxWebGenArgs& page, PageRows rows);

    ClientScript WritePageScript();
    ClientScript writeTransform();  // makes the page from its data; for pages without any other script
    ClientScript WriteRowCreation(int row);
    std::u16string writeNestedControl(const Text& name);  // for a nested report
    // Returns the script that has to follow a form if each control of the page has a form of its own. `number` counts
    // these forms from 0.
    ClientScript WriteLayerFormControl(int number);
    ClientScript WriteControlCompletion(std::u16string_view dataForm);

    // Sets the row of the band that is being written. If the browser makes the page from data, event handlers contain
    // the difference between the number of their own row and this one.
    void beginBand(int row) { bandRow_ = row; }
    // Returns the event handlers that connect an element with the client object, as attributes with a space before
    // each.
    std::u16string eventsOf(const ClientElement& element);

    // Writes all choices of a column into the script, once for the whole page. Of these choices, each field of the
    // column then contains only the selected one, and the script adds the others when the user enters the field.
    void addList(const VX_GOB_COLUMN& column, const PageChoices& choices);

    bool isDefined(const VX_GOB& object) const { return defined_.contains(&object); }
    bool hasSection(std::u16string_view name) const { return included_.contains(name); }

    // Returns the state that the page sends back with each action. It contains the rows that have changed on the
    // server, unless the settings leave them out.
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

    // How the browser formats values of a type. `function` is the function of the client library that formats them.
    // `assumed` is the format for columns and fields that have none of their own, or one that the browser can't
    // compute.
    struct Formatting {
        std::u16string_view function, assumed;
        bool knowsGeneral = false;  // "[general]" means the same as no format
    };
    static Formatting formattingOf(ColumnType type);
    Text16 formatOf(Text16& out, const Text& owner, std::u16string_view suffix, const Attr& format,
                    const Formatting& how);

    bool isSecret(int column) const;  // whether the column contains passwords, which nobody must read in a page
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
    std::vector<int> secrets_;   // columns with passwords
    std::vector<int> compared_;  // see columnsCompared()
    std::set<Text16, std::less<>> included_;
    std::unordered_set<const VX_GOB*> defined_;
    std::unordered_map<const VX_GOB*, bool> computed_;  // whether the browser can compute a field
    std::vector<Text16> files_;                         // script files that the page has to load, too
    std::unordered_set<const VX_GOB*> listed_;          // columns whose list of choices is in lists_
    Text16 lists_;
};

// Returns the number by which scripts know the kind of a band: 0 detail, 1 header, background and foreground, 2 footer,
// 3 summary, 4 groups.
int bandRegion(const VX_INSTANCE& instance, const VX_BAND& band);
