#include "engine/props/attribute_handlers.h"

#include <initializer_list>
#include <unordered_map>

namespace {

// The handlers for a schema, by the index of the attribute.
struct CodesOfSchema {
    CodesOfSchema(const Schema& of, std::initializer_list<std::span<const AttributeHandler>> tables)
        : codes(of.entries().size()) {
        for (const auto& table : tables)
            for (const AttributeHandler& code : table) {
                const AttributeEntry* entry = of.find(code.name);
                if (!entry)
                    faults.push_back(std::string(of.table().statement) + ": nothing is called " +
                                     std::string(code.name));
                else if (!codes[entry->index])
                    codes[entry->index] = &code;
            }
    }
    std::vector<const AttributeHandler*> codes;
    std::vector<std::string> faults;
};

std::span<const AttributeHandler> codeOf(ObjectKind kind) {
    switch (kind) {
        case ObjectKind::column:
            return columnCode;
        case ObjectKind::compute:
            return computeCode;
        case ObjectKind::report:
            return reportCode;
        case ObjectKind::graph:
            return graphCode;
        case ObjectKind::tableBlob:
            return tableBlobCode;
        case ObjectKind::inkPicture:
            return inkPictureCode;
        default:
            return {};
    }
}

using AllCodes = std::unordered_map<const Schema*, CodesOfSchema>;

const AllCodes& allCodes() {
    static const AllCodes* const all = [] {
        auto* codes = new AllCodes;
        const auto add = [&](const Schema& schema, std::initializer_list<std::span<const AttributeHandler>> tables) {
            codes->try_emplace(&schema, schema, tables);
        };
        for (const ObjectKind each : allKinds<ObjectKind>)
            if (each != ObjectKind::crosstab) add(schemaOf(each), {codeOf(each), objectCode});
        add(schemaOf(tableColumnTable), {tableColumnCode});
        add(schemaOf(orvexTable), {instanceCode, printCode, tableCode, crosstabCode, exportCode});
        return codes;
    }();
    return *all;
}

}  // namespace

const AttributeHandler* handlerOf(const Schema& schema, const AttributeEntry& entry) {
    const auto found = allCodes().find(&schema);
    return found == allCodes().end() ? nullptr : found->second.codes[entry.index];
}

std::vector<std::string> handlerFaults() {
    std::vector<std::string> faults;
    for (const auto& [schema, codes] : allCodes()) {
        faults.insert(faults.end(), codes.faults.begin(), codes.faults.end());
        for (const AttributeEntry& entry : schema->entries()) {
            const bool isOfTable =
                schema == &schemaOf(ObjectKind::column) && schemaOf(tableColumnTable).find(entry.name);
            const bool isAnswered = entry.attribute->form != Form::own || has(entry.refuse, By::describe) ||
                                    isOfTable || (codes.codes[entry.index] && codes.codes[entry.index]->describe);
            if (!isAnswered)
                faults.push_back(std::string(schema->table().statement) + ": nothing answers " + entry.name);
        }
    }
    return faults;
}
