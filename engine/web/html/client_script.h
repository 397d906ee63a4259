// What a page asks of the scripts that run in the browser.
//
// Until somebody provides them, a page has none: it shows the rows, and its forms are sent as they stand. All texts are
// markup for the page, in which what comes from data or people is escaped already.
//
//     start     WritePageScript()
//     rows      WriteRowCreation() before the objects of each, and the events of every element
//     end       WriteControlCompletion()
#pragma once

#include "engine/model/instance.h"

#include <memory>
#include <string>
#include <string_view>

struct CvxHTMLGenArgs;

// The page that is being written. It outlives its script.
struct ScriptPage {
    VX_INSTANCE& instance;
    CvxHTMLGenArgs& settings;
    int firstRow = -1, endRow = -1;  // the rows that it shows, from 0
};

// An element for an object, and how people work with it.
struct ElementEvents {
    std::string_view section;  // of the script template: "InputEvents", "TextEvents" …
    const VX_GOB& object;
    int row = -1;  // of the line, from 0; -1 outside the rows
    // What follows concerns fields that take input.
    bool selectsAll = false, isRequired = false, emptyIsNull = false, hasFocusRectangle = false, hasCalendar = false;
    int letterCase = -1;  // 1 upper, 2 lower
    Text on, off;         // of a check box
    Text action;          // of a button: what it asks the server for
};

class ClientScript {
public:
    virtual ~ClientScript() = default;

    // Scripts with their elements
    virtual std::u16string WritePageScript() { return {}; }
    virtual std::u16string WriteRowCreation(int /*row*/) { return {}; }
    virtual std::u16string WriteLayerFormControl(int /*number*/) { return {}; }  // after each form of a single control
    virtual std::u16string WriteControlCompletion() { return {}; }

    // Attributes for the start tag of an element, each with a blank before it
    virtual std::u16string eventsOf(const ElementEvents&) { return {}; }
    virtual std::u16string eventsOf(const VX_BAND&, int /*row*/) { return {}; }

    virtual bool computes(const VX_GOB&) const { return false; }  // a field that the browser keeps up to date
    virtual bool knowsDates() const { return false; }             // which the calendar needs

    // Rows as they are now and what was changed, which the page sends back with every action. Not escaped.
    virtual std::u16string WriteContext() { return {}; }
};

// Who makes the scripts of all pages from now on; null: nobody.
using MakeClientScript = std::unique_ptr<ClientScript>(const ScriptPage& page);
void useClientScript(MakeClientScript* make);
std::unique_ptr<ClientScript> clientScriptFor(const ScriptPage& page);  // never null
