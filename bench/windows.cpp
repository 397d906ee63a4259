// Sending a message to a window is compared with calling virtual functions. Showing a changed window is compared with
// only copying its pixels. The measurements of showing and copying need a display.
#include "platform/windows/display.h"
#include "platform/windows/queue.h"
#include "platform/windows/window_record.h"

#include <benchmark/benchmark.h>

namespace {

// Sets the cost of ten virtual calls against that of one message sent to a window, and the
// transfer of a finished bitmap against a whole repaint. The benchmarks with windows get them from
// makeWindow(), whose class answers a paint message by filling the area with white and leaves
// other messages to defaultProcedure(). They make the window before their loop and destroy it
// after, so neither is part of the measured time.
std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message != messagePaint) return defaultProcedure(window, message, word, value);
    WindowPaint paint(window);
    paint.device.fill(paint.area, white);
    return 0;
}

WindowHandle makeWindow() {
    // Several benchmarks call this in one process, so the class may already be registered.
    if (!isWindowClass(u"bench")) registerWindowClass({.name = u"bench", .procedure = procedure});
    return createWindow({.className = u"bench", .area = {0, 0, 1000, 700}});
}

struct Listener {
    virtual ~Listener() = default;
    virtual std::intptr_t hear(unsigned message) = 0;
};
struct Answers : Listener {
    [[gnu::noinline]] std::intptr_t hear(unsigned message) override { return message == 1; }
};

void callTenVirtualFunctions(benchmark::State& state) {
    Answers answers;
    Listener* listener = &answers;
    // One iteration makes ten calls, so a single call costs a tenth of the reported time.
    for (auto _ : state)
        for (unsigned i = 0; i < 10; ++i) {
            benchmark::DoNotOptimize(listener);  // hides from the compiler which object this is
            benchmark::DoNotOptimize(listener->hear(i));
        }
}
BENCHMARK(callTenVirtualFunctions);

void sendOneMessage(benchmark::State& state) {
    const WindowHandle window = makeWindow();
    for (auto _ : state) benchmark::DoNotOptimize(sendMessage(window, 5000));
    destroyWindow(window);
}
BENCHMARK(sendOneMessage);

void copyPixels(benchmark::State& state) {
    // This comes before makeWindow(), so the early return leaves no window behind.
    if (!display()) return state.SkipWithError("no display");
    const WindowHandle window = makeWindow();
    showWindow(window);
    const Bitmap pixels(1000, 700, pixelOf(white));
    for (auto _ : state) display()->present(window, pixels, pixels.area());
    destroyWindow(window);
}
BENCHMARK(copyPixels)->Unit(benchmark::kMicrosecond);

void showChangedWindow(benchmark::State& state) {
    if (!display()) return state.SkipWithError("no display");
    const WindowHandle window = makeWindow();
    showWindow(window);
    for (auto _ : state) {
        // Painting uses up the invalid area, so each iteration has to invalidate the window again.
        invalidate(window);
        updateWindow(window);
        paintWindows();
    }
    destroyWindow(window);
}
BENCHMARK(showChangedWindow)->Unit(benchmark::kMicrosecond);

}  // namespace
