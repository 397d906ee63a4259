#include "engine/notify/notify.h"

#include "orvex/calls.h"
#include "orvex/control.h"
#include "orvex/report.h"
#include "orvex/testing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

// A program that handles the events of its reports as a C program would.
struct Host {
    std::function<void(VX_HANDLE, int)> onEvent;
    static void notify(VX_HANDLE report, unsigned message, uintptr_t event, VX_HANDLE, void* context) {
        EXPECT_EQ(message, static_cast<unsigned>(VX_COMMAND));
        static_cast<Host*>(context)->onEvent(report, static_cast<int>(event >> 16));
    }
    VX_INSTANCE& newReport() {
        VX_INSTANCE& report = registerInstance(std::make_unique<VX_INSTANCE>());
        report.hostContext = this;
        DS_SetNotifyFunc(report.handle, &Host::notify);
        return report;
    }
};

}  // namespace

TEST(Notify, passesArgumentsAndReturnsTheAnswer) {
    Host host;
    VX_INSTANCE& report = host.newReport();
    host.onEvent = [](VX_HANDLE handle, int event) {
        EXPECT_EQ(event, VX_EVENT_ITEM_CHANGED);
        const intptr_t* arguments = vxGetNotifyArgs(handle);
        EXPECT_EQ(arguments[0], 3);
        EXPECT_EQ(std::u16string_view(reinterpret_cast<const char16_t*>(arguments[2])), u"Plum");
        vxSetRC(handle, 2);
    };
    const auto tell = [&] {
        return vxNotifyHost(report, VX_EVENT_ITEM_CHANGED, {3, Text(u"fruit"), Text(u"Plum"), 1});
    };
    EXPECT_EQ(tell(), 2);
    EXPECT_EQ(vxSetEventFlags(report.handle, ~0x200000u, ~0u), 0);
    EXPECT_EQ(tell(), 0);  // the program has switched this event off
    EXPECT_EQ(vxGetNotifyArgs(report.handle)[0], 0);
    const VX_HANDLE handle = report.handle;
    destroyInstance(report);
    EXPECT_EQ(vxSetEventFlags(handle, 0, 0), -5);
}

TEST(Notify, keepsTheAnswersOfNestedEventsApart) {
    Host host;
    VX_INSTANCE& report = host.newReport();
    host.onEvent = [&](VX_HANDLE handle, int event) {
        if (event == VX_EVENT_RETRIEVE_START) return void(vxSetRC(handle, 1));
        vxSetRC(handle, 2);
        EXPECT_EQ(vxNotifyHost(report, VX_EVENT_RETRIEVE_START), 1);
    };
    EXPECT_EQ(vxNotifyHost(report, VX_EVENT_ITEM_CHANGED, {1, Text(u"fruit"), Text(u""), 1}), 2);
    destroyInstance(report);
}

TEST(Notify, throwsIfTheProgramDestroysTheReport) {
    Host host;
    VX_INSTANCE& report = host.newReport();
    host.onEvent = [](VX_HANDLE handle, int) { destroyInstance(*findInstance(handle)); };
    EXPECT_THROW(vxNotifyHost(report, VX_EVENT_LIST_SELECTION), InstanceGone);
}

TEST(Notify, popupWindowsWithoutAnOwnerHaveTheId10) {
    orvexStandAlone();
    for (const auto& [style, id] : {std::pair{0x80000000u, 10u}, {0u, 0u}}) {
        const VX_HANDLE report = vxCompile(
            uR"(release 10; detail(height=20) table(column=(type=long name=n dbname="n")))", nullptr, nullptr, nullptr);
        ASSERT_TRUE(report);
        static uintptr_t heard;
        DS_SetNotifyFunc(report, [](VX_HANDLE, unsigned, uintptr_t event, VX_HANDLE, void*) { heard = event; });
        ASSERT_TRUE(vxCreateWindow(nullptr, nullptr, style, 0, 0, 200, 100, 0, 7, nullptr, report));
        vxNotifyHost(*findInstance(report), VX_EVENT_MOVED);
        EXPECT_EQ(heard, uintptr_t{VX_EVENT_MOVED} << 16 | id);
        vxFree(report);
    }
}

TEST(Calls, byNameRefuseWrongArguments) {
    Host host;
    const VX_HANDLE report = host.newReport().handle;
    std::vector<double> answers;
    const auto collect = [](void* to, const VX_CALL_VALUE* value) {
        static_cast<std::vector<double>*>(to)->push_back(value->number);
    };
    const VX_CALL_VALUE masks[] = {{.kind = VX_CALL_NUMBER, .number = 8}, {.kind = VX_CALL_NUMBER, .number = 4e9}};
    EXPECT_EQ(vxCallByName("vxSetEventFlags", report, masks, 2, collect, &answers), 1);
    EXPECT_EQ(vxCallByName("vxSetEventFlags", report, masks, 1, collect, &answers), -1);
    const VX_CALL_VALUE handles[] = {{.kind = VX_CALL_HANDLE, .handle = report}, masks[0]};
    EXPECT_EQ(vxCallByName("vxSetEventFlags", report, handles, 2, collect, &answers), -1);
    EXPECT_EQ(vxCallByName("vxStgFree", report, handles, 1, collect, &answers), -1) << "a handle is no address";
    EXPECT_EQ(vxCallByName("vxNoSuchFunction", report, masks, 2, collect, &answers), 0);
    // Cut to 32 bits, these numbers could mean an existing row.
    for (const double number : {4294967298.0, 1e300, std::nan("")}) {
        const VX_CALL_VALUE row{.kind = VX_CALL_NUMBER, .number = number};
        EXPECT_EQ(vxCallByName("vxOpDeleteRow", report, &row, 1, collect, &answers), -1) << number;
    }
    EXPECT_EQ(answers, std::vector<double>{0});
    EXPECT_EQ(notifyState(*findInstance(report)).masks[1], 4000000000u);
    destroyInstance(*findInstance(report));
}
