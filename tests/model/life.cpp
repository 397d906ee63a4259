#include "engine/model/life.h"

#include <gtest/gtest.h>

namespace {

VX_INSTANCE& newInstance() { return registerInstance(std::make_unique<VX_INSTANCE>()); }

// Runs an operation that is called for the report `addressed` and also needs the reports `needed`. During the
// operation, calls `host`, which plays the part of the program. Returns -1 if the operation was ended because one of
// its reports was destroyed.
template <class Host>
int operate(VX_INSTANCE& addressed, std::initializer_list<VX_INSTANCE*> needed, Host host) {
    return recover(-1, [&] {
        Operation operation(addressed, Operation::StartedBy::host);
        for (VX_INSTANCE* instance : needed) operation.pin(*instance);
        // This second operation needs only one report. But checkPinned() also throws an exception if a report of the
        // first operation was destroyed.
        Operation step(addressed);
        host();
        checkPinned();
        addressed.zoom = 7;  // the sanitizer stops here if the memory was freed
        return 1;
    });
}

}  // namespace

TEST(Life, operationEndsIfAReportThatItNeedsIsDestroyed) {
    VX_INSTANCE& owner = newInstance();
    VX_INSTANCE& view = newInstance();
    const InstanceHandle ownerHandle = owner.handle;

    // During an operation, the program starts a second one, which works with another report. In the second operation,
    // it destroys a report that the first one needs. The second operation goes on, and the first one ends.
    VX_INSTANCE& other = newInstance();
    int inner = 0;
    const int outer = operate(view, {&owner}, [&] {
        inner = operate(other, {}, [&] { destroyInstance(*findInstance(ownerHandle)); });
        EXPECT_EQ(findInstance(ownerHandle), nullptr);
    });
    EXPECT_EQ(inner, 1);
    EXPECT_EQ(outer, -1);

    // A report that the operation does not need can be destroyed.
    const InstanceHandle otherHandle = other.handle;
    EXPECT_EQ(operate(view, {}, [&] { destroyInstance(other); }), 1);
    EXPECT_EQ(findInstance(otherHandle), nullptr);

    const InstanceHandle viewHandle = view.handle;
    EXPECT_EQ(operate(view, {}, [&] { destroyInstance(view); }), -1);
    EXPECT_NE(newInstance().handle, viewHandle);
}
