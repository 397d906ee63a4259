// Attributes that need code of their own: commands, computed results, and values with special consequences.
//
// Each table belongs to a kind of object, to the report, or to a column of the result set. It names attributes of that
// schema. Whatever a handler does not replace is done as the row of the schema says.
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
    // Whether it can be called for a column that no object shows. Then the owner is null.
    bool withoutObject = false;
};

extern const std::span<const AttributeHandler> objectCode;  // for every kind of object
extern const std::span<const AttributeHandler> columnCode, computeCode, reportCode, graphCode, tableBlobCode,
    inkPictureCode;
extern const std::span<const AttributeHandler> tableColumnCode;
// For names that begin with "orvex."
extern const std::span<const AttributeHandler> instanceCode, printCode, tableCode, crosstabCode, exportCode;

// Lists the attributes of any schema.
bool describeAttributes(DescribeRequest& request, Subject subject, const AttributeEntry& entry);

void switchPreview(ModifyRequest& change, bool isOn);  // also for nested reports

const AttributeHandler* handlerOf(const Schema& schema, const AttributeEntry& entry);  // null if there is none
std::vector<std::string> handlerFaults();  // handlers without an attribute, and attributes that lack one
