// The list of the current drop-down column. It is either a window with texts or the window of another report.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "platform/windows/window.h"

#include <memory>

// The list of the current item. Its entries count from 0; -1 means none.
class ListControl {
public:
    virtual ~ListControl() = default;

    virtual int count() const = 0;
    virtual Text shown(int entry) const = 0;
    virtual Text stored(int entry) const = 0;  // usually null if the entry stands for null
    // Finds the entry with this text. If the list is a report, several rows can have the same text. Then the row with
    // this stored value is preferred.
    virtual int find(std::u16string_view text, const Text& stored) const = 0;
    // The next entry after `behind` that begins with this text. Upper and lower case are the same, and after the last
    // entry the search continues with the first.
    virtual int findPrefix(std::u16string_view typed, int behind) const = 0;

    virtual int chosen() const = 0;
    virtual void choose(int entry) = 0;
    virtual void show(int entry) = 0;  // scrolls it into view
    virtual int linesShown() const = 0;

    virtual void fill() {}  // fills a list of texts with the current choices
    // Retrieves more rows. Returns false if no more are expected, or if that failed.
    virtual bool bringMore(MoreRows) { return false; }

    struct Extent {
        int height = 0, percentWidth = 0;  // percentWidth is relative to the column; 0 for the same width
    };
    virtual Extent extent() const = 0;
};

// Returns null if the current item has no list, or if the list has no window yet.
std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance);
std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance, WindowHandle window);  // the list in this window
