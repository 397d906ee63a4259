/*
 * Turns texts and attributes into plain pointers and counted lists for the info records, and keeps
 * the memory behind them.
 */
#include "engine/info/info_arena.h"

const char16_t* InfoArena::text(const Text& text) {
    if (!text.given()) return nullptr;
    // Keeps a copy so that the characters outlive the caller's Text. Asking for the same pointer
    // again adds nothing.
    texts_.try_emplace(text.c_str(), text);
    return text.c_str();
}

const char16_t* InfoArena::source(const Attr& value) { return value ? text(value->source) : nullptr; }

VX_INFO_TEXTS InfoArena::texts(std::span<const Attr> values) {
    const auto sources = list<const char16_t*>(values.size());
    for (std::size_t i = 0; i < values.size(); ++i) sources[i] = source(values[i]);
    return {static_cast<std::int32_t>(values.size()), sources};
}

VX_INFO_TEXTS InfoArena::texts(std::span<const Text> texts) {
    const auto pointers = list<const char16_t*>(texts.size());
    for (std::size_t i = 0; i < texts.size(); ++i) pointers[i] = text(texts[i]);
    return {static_cast<std::int32_t>(texts.size()), pointers};
}
