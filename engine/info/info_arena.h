// Owns the texts and lists that a program gets while it examines a report. They exist until the program calls
// vxInfoEnd().
#pragma once

#include "engine/model/attr.h"
#include "orvex/info.h"

#include <cstddef>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

class InfoArena {
public:
    const char16_t* text(const Text& text);     // null if not given
    const char16_t* source(const Attr& value);  // the text of an attribute, as in the definition

    VX_INFO_TEXTS texts(std::span<const Attr> values);
    VX_INFO_TEXTS texts(std::span<const Text> texts);

    template <class Record>
    Record* list(std::size_t count) {  // returns empty records; null if the count is 0
        if (count == 0) return nullptr;
        const auto records = std::make_shared<std::vector<Record>>(count);
        lists_.push_back(records);
        return records->data();
    }
    template <class Record>
    const Record* one(const Record& record) {
        return &(*list<Record>(1) = record);
    }

    template <class Object>
    Object* object(std::shared_ptr<Object> object) {
        return static_cast<Object*>(lists_.emplace_back(std::move(object)).get());
    }

private:
    std::unordered_map<const char16_t*, Text> texts_;
    std::vector<std::shared_ptr<void>> lists_;
};
