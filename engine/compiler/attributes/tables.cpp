#include "engine/compiler/attributes/tables.h"

#include <map>
#include <mutex>

const Schema& schemaOf(const Table& table) {
    static std::mutex lock;
    static std::map<const Table*, Schema>* const made = new std::map<const Table*, Schema>;
    const std::lock_guard guard(lock);
    return made->try_emplace(&table, table).first->second;
}

const Schema& schemaOf(ObjectKind kind) {
    static const Table* const tables[] = {
        &bitmapTable,    &columnTable,    &computeTable,        &ellipseTable,
        &lineTable,      &rectangleTable, &roundRectangleTable, &textTable,
        &tableBlobTable, &graphTable,     &crosstabTable,       &reportTable,
        &oleTable,       &buttonTable,    &groupBoxTable,       &inkPictureTable,
    };
    static const Schema* schemas[std::size(tables)] = {};
    const auto number = static_cast<std::size_t>(kind);
    if (!schemas[number]) schemas[number] = &schemaOf(*tables[number]);
    return *schemas[number];
}

Subject subjectOf(VX_INSTANCE& instance, VX_GOB& object) { return {&object, &schemaOf(object.kind), instance}; }
Subject subjectOf(VX_INSTANCE& instance, void* owner, const Table& table) {
    return {owner, &schemaOf(table), instance};
}
