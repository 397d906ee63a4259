// The list below the current column, while it has one: a window with texts, or the one of another report.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "platform/windows/window.h"

#include <memory>

// Entries count from 0, and -1 is none.
class ListControl {
public:
    virtual ~ListControl() = default;

    virtual int count() const = 0;
    virtual Text shown(int entry) const = 0;
    virtual Text stored(int entry) const = 0;  // not given for null
    // The entry of this text. Of several that read alike it is the one that stands for this value.
    virtual int find(std::u16string_view text, const Text& stored) const = 0;
    virtual int findPrefix(std::u16string_view typed, int behind) const = 0;  // in any case, around the end

    virtual int chosen() const = 0;
    virtual void choose(int entry) = 0;
    virtual void show(int entry) = 0;  // comes into view
    virtual int linesShown() const = 0;

    virtual void fill() {}                              // with what can be chosen now
    virtual bool bringMore(MoreRows) { return false; }  // of rows that are read as they are needed

    struct Extent {
        int height = 0, percentWidth = 0;  // of the column's width; 0 for the same
    };
    virtual Extent extent() const = 0;
};

// Null: the current item has no list, or no window for it yet.
std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance);
std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance, WindowHandle window);  // in this window
