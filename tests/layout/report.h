// A small report for tests of the layout. Its lengths are pixels. A test adds the rows and objects.
#pragma once

#include "engine/layout/bands.h"
#include "engine/layout/layout.h"
#include "engine/model/shapes.h"
#include "tests/data/report.h"

// Puts a report together in memory, piece by piece, so that a test can set each length itself and
// compute the expected positions by hand. The static helpers wrap plain values in attributes, and
// the methods that add objects and groups return references, through which a test changes further
// fields. All of this only fills the model: `show` lays out the bands for a window of a given
// size, and `geometry` gives the positions of the rows.
class LaidOutReport : public SmallReport {
public:
    explicit LaidOutReport(int rowHeight = 20, int rowCount = 0) {
        VX_INSTANCE& report = instance();
        report.units = DisplayUnits::pixels;
        report.detail.height = rowHeight;
        for (int i = 0; i < rowCount; ++i) rows().append();
    }

    static Attr number(int value, Units units = Units::none) {
        Attr attribute = Attr::make();
        attribute->root = Root::whole;
        attribute->units = units;
        attribute->literal = double(value);
        return attribute;
    }
    static Attr text(const char* value) {
        Attr attribute = Attr::make();
        attribute->literal = textOf(value);
        return attribute;
    }
    // Makes an attribute from a text such as "10\tif(x > 1, 0, 10)".
    Attr whole(const char* value, Units units = Units::none) const {
        // The part before the tab is the plain value and the part after it the expression. Names
        // in it are looked up in the symbols of this report.
        Attr attribute = vxCompileExpr(symbolsOf(instance()), textOf(value), Root::whole, Written::value).value;
        attribute->units = units;
        return attribute;
    }

    using SmallReport::add;
    template <class Type>
    Type& add(VX_BAND& band, Rect box = {}) {
        auto made = std::make_unique<Type>();
        Type& object = *made;
        object.band = &band;
        object.x = number(box.left, Units::across);
        object.y = number(box.top, Units::down);
        object.width = number(box.width(), Units::across);
        object.height = number(box.height(), Units::down);
        // The band owns the object from here on. The returned reference stays valid when more
        // objects are added, since only the pointer was moved.
        band.objects.push_back(std::move(made));
        return object;
    }
    VX_GOB_TEXT& addText(VX_BAND& band, Rect box, const char* shown = "") {
        VX_GOB_TEXT& object = add<VX_GOB_TEXT>(band, box);
        object.text = text(shown);
        return object;
    }
    VX_GOB_COLUMN& addColumnObject(Rect box, int column = 1) {
        VX_GOB_COLUMN& object = add<VX_GOB_COLUMN>(instance().detail, box);
        object.column = column;
        // The object is already in the band when the objects are counted, so the first one gets 10
        // and the second 20.
        object.tabSequence = 10 * static_cast<int>(instance().detail.objects.size());
        return object;
    }
    VX_GROUP& addGroup(const char* key, int header, int trailer) {
        // The new group is the last and therefore the innermost one. Call this for the outer
        // groups first.
        groupBy({key});
        vxRecalcAllAggregates(instance());
        VX_GROUP& group = *instance().groups.back();
        group.header.height = header;
        group.trailer.height = trailer;
        return group;
    }

    RowGeometry& geometry() const { return geometryOf(instance()); }
    void show(int width, int height) const { vxLayoutBandsForClient(instance(), width, height); }
};

inline std::string shown(const Rect& box) {
    std::ostringstream text;
    text << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom;
    return text.str();
}
