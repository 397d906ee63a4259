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

struct OwnCode {
    std::string_view name;
    bool (*describe)(DescribeRequest&, Subject, const Entry&) = nullptr;
    Outcome (*modify)(ModifyRequest&, Subject, const Entry&) = nullptr;  // reads and stores the value
    void (*after)(ModifyRequest&, Subject, const Entry&) = nullptr;      // once it is stored
    bool withoutObject = false;  // also answers for a column that no object shows; the owner is then null
};

extern const std::span<const OwnCode> objectCode;  // of every kind
extern const std::span<const OwnCode> columnCode, computeCode, reportCode, graphCode, tableBlobCode, inkPictureCode;
extern const std::span<const OwnCode> tableColumnCode;
extern const std::span<const OwnCode> instanceCode, printCode, tableCode, crosstabCode, exportCode;  // of "orvex."

bool describeAttributes(DescribeRequest& request, Subject subject, const Entry& entry);  // of any schema

void switchPreview(ModifyRequest& change, bool isOn);  // of the report and those nested in it

const OwnCode* ownCodeOf(const Schema& schema, const Entry& entry);  // or null
std::vector<std::string> ownCodeFaults();  // code without an attribute, and the other way round
