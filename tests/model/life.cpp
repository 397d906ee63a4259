#include "engine/model/life.h"

#include <gtest/gtest.h>

namespace {

VX_INSTANCE& newInstance() { return registerInstance(std::make_unique<VX_INSTANCE>()); }

// An operation on one instance that needs others, and in the middle of which the host runs.
template <class Host>
int operate(VX_INSTANCE& addressed, std::initializer_list<VX_INSTANCE*> needed, Host host) {
    return recover(-1, [&] {
        Operation operation(addressed, Operation::StartedBy::host);
        for (VX_INSTANCE* instance : needed) operation.pin(*instance);
        Operation step(addressed);  // what it calls may pin more, and still ends when the owner of it all is gone
        host();
        checkPinned();
        addressed.zoom = 7;  // the sanitizer tells when this memory was given back
        return 1;
    });
}

}  // namespace

TEST(Life, operationEndsWhenTheHostDestroysWhatItWorksWith) {
    VX_INSTANCE& owner = newInstance();
    VX_INSTANCE& view = newInstance();
    const InstanceHandle ownerHandle = owner.handle;

    // Two calls deep: the inner operation works with other instances and goes on.
    VX_INSTANCE& other = newInstance();
    int inner = 0;
    const int outer = operate(view, {&owner}, [&] {
        inner = operate(other, {}, [&] { destroyInstance(*findInstance(ownerHandle)); });
        EXPECT_EQ(findInstance(ownerHandle), nullptr);
    });
    EXPECT_EQ(inner, 1);
    EXPECT_EQ(outer, -1);

    // What the operation does not need may go.
    const InstanceHandle otherHandle = other.handle;
    EXPECT_EQ(operate(view, {}, [&] { destroyInstance(other); }), 1);
    EXPECT_EQ(findInstance(otherHandle), nullptr);

    const InstanceHandle viewHandle = view.handle;
    EXPECT_EQ(operate(view, {}, [&] { destroyInstance(view); }), -1);
    EXPECT_NE(newInstance().handle, viewHandle);
}
