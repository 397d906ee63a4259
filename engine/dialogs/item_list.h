// Lists of texts that the user arranges by dragging them: within a list, into another one, or out of the lists to
// remove them.
//
// Each list is a small report with a row for each text. The keyboard works, too: the arrow keys choose an item, Ctrl
// with an arrow key moves it, Delete removes it, and F2 edits it. Each dialog has its own keys for moving an item into
// another list.
#pragma once

#include "engine/dialogs/dialog.h"
#include "engine/expr/compile.h"
#include "engine/model/instance.h"

#include <map>

class ItemList {
public:
    // With `textsAndOrder`, each text has a check box, which is checked for ascending order.
    enum class Shows { texts, textsAndOrder };

    // Replaces the control `place` of the dialog. Screen readers use the text of that control as the name of the list.
    ItemList(WindowHandle dialog, WindowHandle place, Shows shows);

    WindowHandle window() const;
    int count() const;
    Text text(int row) const;
    bool isAscending(int row) const;
    int current() const;  // -1 if the list is empty

    int add(const Text& text, bool ascending = true);  // adds a text at the end, and returns its row
    int insert(int before, const Text& text, bool ascending = true);
    void setText(int row, const Text& text);
    void remove(int row);
    void move(int row, int before);
    void makeCurrent(int row);

    // Returns the row before which an item would be inserted if it were dropped at this point, and marks the position.
    // Returns -1 if the point is outside this list.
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
    // Adds an item from another list, and announces it to screen readers.
    void addTo(int id, int before, const Text& text);
    ItemList& list(int id) { return lists_.at(id); }
    bool isList(int id) const { return lists_.contains(id); }

    struct Carried {
        int list = 0, row = -1;
    };
    virtual bool takes(int /*list*/) { return true; }  // whether the user can change this list
    // Handles an item that was dropped, or moved or deleted with a key. `toList` is 0 if the item was deleted, or
    // dropped outside the lists that the user can change.
    virtual void drop(Carried item, int toList, int before) = 0;
    virtual bool key(Carried /*current*/, int /*key*/) { return false; }  // returns true if the dialog has used the key
    virtual void itemsChanged() {}
    virtual VX_INSTANCE& meaning() { return instance_; }  // the report whose names the expressions use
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
