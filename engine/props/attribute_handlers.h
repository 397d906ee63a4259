// Handlers: functions for attributes that need code of their own, such as commands, computed results, and values with
// special consequences.
//
// Each table of handlers is for objects, for the whole report, or for columns of the result set. If a handler has no
// function to describe or to modify its attribute, Describe or Modify does what the table of attributes says about this
// attribute.
#pragma once

#include "engine/compiler/attributes/tables.h"
#include "engine/props/describe_request.h"
#include "engine/props/modify_request.h"

#include <span>
#include <string>
#include <vector>

struct AttributeHandler {
    std::string_view name;
    bool (*describe)(DescribeRequest&, Subject, const AttributeEntry&) = nullptr;
    Outcome (*modify)(ModifyRequest&, Subject, const AttributeEntry&) = nullptr;  // reads and stores the value
    void (*after)(ModifyRequest&, Subject, const AttributeEntry&) = nullptr;      // called after the value was stored
    // Whether `describe` can be called for a column that no object shows. `Subject::owner` is null then. `modify` is
    // called for such a column in any case, and has to check `Subject::owner` itself.
    bool withoutObject = false;
};

extern const std::span<const AttributeHandler> objectCode;  // for all kinds of objects except crosstabs
extern const std::span<const AttributeHandler> columnCode, computeCode, reportCode, graphCode, tableBlobCode,
    inkPictureCode;
extern const std::span<const AttributeHandler> tableColumnCode;
// For names that begin with "orvex."
extern const std::span<const AttributeHandler> instanceCode, printCode, tableCode, crosstabCode, exportCode;

// The handler for "attributes", which lists the attributes of an object, column or report.
bool describeAttributes(DescribeRequest& request, Subject subject, const AttributeEntry& entry);

void switchPreview(ModifyRequest& change, bool isOn);  // also for nested reports

const AttributeHandler* handlerOf(const Schema& schema, const AttributeEntry& entry);  // null if there is none
// Returns the mistakes in the tables: handlers without an attribute, and attributes that Describe cannot read because
// no handler describes them.
std::vector<std::string> handlerFaults();
