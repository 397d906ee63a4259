// What a page asks of the scripts that run in the browser.
//
// A plain form has none: it shows the rows and is sent as it stands. All texts are markup for the page, in which what
// comes from data or people is escaped already.
//
//     start     WritePageScript()
//     rows      WriteRowCreation() before the objects of each, and the events of every element
//     end       WriteControlCompletion()
#pragma once

#include "engine/model/instance.h"
#include "engine/web/script/client_model.h"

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

class ClientScript {
public:
    virtual ~ClientScript() = default;

    // Scripts with their elements
    virtual std::u16string WritePageScript() { return {}; }
    virtual std::u16string WriteRowCreation(int /*row*/) { return {}; }
    virtual std::u16string WriteLayerFormControl(int /*number*/) { return {}; }  // after each form of a single control
    virtual std::u16string WriteControlCompletion() { return {}; }

    // Attributes for the start tag of an element, each with a blank before it
    virtual std::u16string eventsOf(const ClientElement&) { return {}; }

    virtual bool computes(const VX_GOB&) const { return false; }  // a field that the browser keeps up to date
    virtual bool knowsDates() const { return false; }             // which the calendar needs

    // Rows as they are now and what was changed, which the page sends back with every action. Not escaped.
    virtual std::u16string WriteContext() { return {}; }
};

std::unique_ptr<ClientScript> clientScriptFor(const ScriptPage& page);  // never null
