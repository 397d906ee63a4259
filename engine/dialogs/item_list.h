// Lists of texts that people arrange by dragging: within a list, from one to another, or out of all of them.
//
// Each list is a report with a row for each text. The keyboard does the same: the arrow keys choose an item, with Ctrl
// they move it, Delete removes it and F2 edits it; what puts it into another list is up to the dialog.
#pragma once

#include "engine/dialogs/dialog.h"
#include "engine/expr/compile.h"
#include "engine/model/instance.h"

#include <map>

class ItemList {
public:
    enum class Shows { texts, textsAndOrder };  // the order is a check box: ascending

    // Takes the place of a control of the dialog, whose text names it to those who do not see the heading above it.
    ItemList(WindowHandle dialog, WindowHandle place, Shows shows);

    WindowHandle window() const;
    int count() const;
    Text text(int row) const;
    bool isAscending(int row) const;
    int current() const;  // -1: none

    int add(const Text& text, bool ascending = true);  // at the end; answers its row
    int insert(int before, const Text& text, bool ascending = true);
    void setText(int row, const Text& text);
    void remove(int row);
    void move(int row, int before);
    void makeCurrent(int row);

    // Before which row an item goes that is let go here, and a mark that shows it. -1: not in this list.
    int placeAt(Point onScreen);
    void hideMark();

private:
    VX_INSTANCE& report() const { return *findInstance(report_); }
    InstanceHandle report_ = 0;
};

class ListDialog : public ReportDialog {
protected:
    using ReportDialog::ReportDialog;

    void makeList(int id, ItemList::Shows shows = ItemList::Shows::texts);
    void addTo(int id, int before, const Text& text);  // an item from another list, which is said aloud
    ItemList& list(int id) { return lists_.at(id); }
    bool isList(int id) const { return lists_.contains(id); }

    struct Carried {
        int list = 0, row = -1;
    };
    virtual bool takes(int /*list*/) { return true; }                     // what is dragged from others
    virtual void drop(Carried item, int toList, int before) = 0;          // list 0: it was let go outside
    virtual bool key(Carried /*current*/, int /*key*/) { return false; }  // true: it was for the dialog
    virtual void itemsChanged() {}
    virtual VX_INSTANCE& meaning() { return instance_; }  // whose names the expressions use
    virtual CompiledExpr read(const Text& item) {
        return vxCompileExpr(symbolsOf(meaning()), item, Root::any, Written::expression);
    }

    void command(int id, int notice) override;
    bool handle(unsigned message, std::uintptr_t word, std::intptr_t value) override;

private:
    bool pressed(Carried current, int key, bool withControl);
    void carry(Carried item);
    void edit(Carried item);
    Carried placeUnderMouse();
    void letGo();

    std::map<int, ItemList> lists_;
    std::optional<Carried> carried_;
};
