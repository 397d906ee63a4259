/*
 * Gives each table of attributes one schema, which is made at the first request and then kept
 * until the process ends. Requests by table go through a map under a lock. Requests by kind of
 * object first look into an array of atomic pointers and need the map only until the pointer for
 * that kind is stored.
 */
#include "engine/compiler/attributes/tables.h"

#include <atomic>
#include <map>
#include <mutex>

const Schema& schemaOf(const AttributeTable& table) {
    static std::mutex lock;
    // The map is never deleted, and its nodes don't move when others are added, so references to
    // schemas stay valid.
    static std::map<const AttributeTable*, Schema>* const made = new std::map<const AttributeTable*, Schema>;
    const std::lock_guard guard(lock);
    // The schema is constructed only if the table has none yet. The key is the address of the
    // table, not its content.
    return made->try_emplace(&table, table).first->second;
}

const AttributeTable& tableOf(ObjectKind kind) {
    static constexpr struct {
        ObjectKind kind;
        const AttributeTable& table;
    } tables[] = {
        {ObjectKind::bitmap, bitmapTable},
        {ObjectKind::column, columnTable},
        {ObjectKind::compute, computeTable},
        {ObjectKind::ellipse, ellipseTable},
        {ObjectKind::line, lineTable},
        {ObjectKind::rectangle, rectangleTable},
        {ObjectKind::roundRectangle, roundRectangleTable},
        {ObjectKind::text, textTable},
        {ObjectKind::tableBlob, tableBlobTable},
        {ObjectKind::graph, graphTable},
        {ObjectKind::crosstab, crosstabTable},
        {ObjectKind::report, reportTable},
        {ObjectKind::ole, oleTable},
        {ObjectKind::button, buttonTable},
        {ObjectKind::groupBox, groupBoxTable},
        {ObjectKind::inkPicture, inkPictureTable},
    };
    return rowOf<tables>(kind).table;
}

const Schema& schemaOf(ObjectKind kind) {
    // Schemas that were already used. They are found here without the lock.
    static std::atomic<const Schema*> schemas[kindCount<ObjectKind>];
    std::atomic<const Schema*>& known = schemas[static_cast<std::size_t>(kind)];
    if (const Schema* const schema = known.load(std::memory_order_acquire)) return *schema;
    const Schema& schema = schemaOf(tableOf(kind));
    // Release, together with the acquire above, lets other threads see the finished schema behind
    // the pointer. If two threads get here at once, both store the same address.
    known.store(&schema, std::memory_order_release);
    return schema;
}

Subject subjectOf(VX_INSTANCE& instance, VX_GOB& object) { return {&object, &schemaOf(object.kind), instance}; }
Subject subjectOf(VX_INSTANCE& instance, void* owner, const AttributeTable& table) {
    return {owner, &schemaOf(table), instance};
}
