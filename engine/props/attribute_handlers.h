// Attributes that no row of the schema can serve alone: commands, computed answers, values that take more than storing.
//
// Each table belongs to a kind of object, to the report or to a column of its table, and names attributes of its
// schema. What a function here does not replace, the row of the schema does.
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
    void (*after)(ModifyRequest&, Subject, const AttributeEntry&) = nullptr;      // once it is stored
    bool withoutObject = false;  // also answers for a column that no object shows; the owner is then null
};

extern const std::span<const AttributeHandler> objectCode;  // of every kind
extern const std::span<const AttributeHandler> columnCode, computeCode, reportCode, graphCode, tableBlobCode,
    inkPictureCode;
extern const std::span<const AttributeHandler> tableColumnCode;
// of "orvex."
extern const std::span<const AttributeHandler> instanceCode, printCode, tableCode, crosstabCode, exportCode;

bool describeAttributes(DescribeRequest& request, Subject subject, const AttributeEntry& entry);  // of any schema

void switchPreview(ModifyRequest& change, bool isOn);  // of the report and those nested in it

const AttributeHandler* handlerOf(const Schema& schema, const AttributeEntry& entry);  // or null
std::vector<std::string> handlerFaults();  // code without an attribute, and the other way round
