// Handles the messages to the window of a report.
#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/documents/documents.h"
#include "engine/documents/opening.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/nested.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "engine/paint/paint.h"
#include "engine/window/awaited_documents.h"
#include "engine/window/delegates.h"
#include "engine/window/state.h"
#include "platform/memory/temporary_change.h"

#include <algorithm>
#include <exception>

namespace {

constexpr int repaintTimer = 1, documentTimer = 3, layoutTimer = 4, firstFrameTimer = 100;
constexpr unsigned firstEngineMessage = 1302, lastEngineMessage = 1366, namesChanged = messageUser + 1;
// The value of this message points to five pairs of std::int32_t. The last two pairs are the smallest and the largest
// size that the window may have.
constexpr unsigned sizeLimits = 36;

EngineMessage engineMessages = nullptr;

void repaint(VX_INSTANCE& instance, const Repaint& parts) {
    if (parts.everything)
        invalidateReport(instance);
    else
        invalidate(windowOf(instance), parts.area);
}

// Lays out more rows when there is time, if RowGeometry::shouldLayOutRest() allows that. The scroll bar changes only
// once, after the last row.
void layOutMore(WindowHandle window) {
    VX_INSTANCE* const instance = reportIn(window);
    if (!instance) return;
    try {
        const Operation operation(*instance);
        RowGeometry& rows = geometryOf(*instance);
        if (!rows.isComplete() && !rows.shouldLayOutRest()) return;
        if (rows.isLayingOut()) {  // an expression runs a message loop during the layout, for example in a dialog
            constexpr int interval = 100;
            return setTimer(window, layoutTimer, interval);
        }
        rows.layOutMore();
        checkPinned();
        if (!rows.isComplete()) return callWhenIdle(window, layOutMore);
        vxUpdateScrollBars(*instance);
        if (rows.haveBeenGuessed()) invalidateReport(*instance);
        if (std::exchange(windowState(*instance).isLikelyPlace, false))
            vxNotifyHost(*instance, VX_EVENT_SCROLLED_DOWN, {vxPixelsToUnitsY(*instance, rows.target.scroll.y)});
    } catch (const InstanceGone&) {
    } catch (const std::exception& reason) { logFailure("laying out rows", reason); }
}

// While the report is painted, the program can be called, for example to draw a document. If the program changes the
// report, the change can be painted at once, but the outer painting then covers it with the old content. So the outer
// painting is repeated. This happens only once, because the program may do the same each time.
class Painting {
public:
    explicit Painting(WindowState& state) : state_(state) { state_.wasPaintedWithin = state_.paintings++ > 0; }
    ~Painting() {
        if (--state_.paintings > 0) return;
        constexpr int maxRepeats = 1;
        const bool isOld = std::exchange(state_.wasPaintedWithin, false) | std::exchange(state_.isPaintDeferred, false);
        const bool isRepeated = isOld && state_.repeats < maxRepeats;
        state_.repeats = isRepeated ? state_.repeats + 1 : 0;
        if (isRepeated) callWhenIdle(state_.window, [](WindowHandle window) { invalidate(window); });
    }
    Painting(const Painting&) = delete;
    Painting& operator=(const Painting&) = delete;

private:
    WindowState& state_;
};

void paint(VX_INSTANCE& instance) {
    const WindowHandle window = windowOf(instance);
    bringRowsUpToDate(instance);  // groups are not kept sorted while the window is hidden
    checkPinned();
    readChildrenInView(instance);
    if (geometryOf(instance).haveMoved()) viewChanged(instance);
    bringViewUpToDate(instance);
    if (!instance.richTextView) fillView(instance);
    bringViewUpToDate(instance);  // more rows change the scroll bars
    windowState(instance).edit->beforePaint(instance);
    checkPinned();
    if (std::exchange(windowState(instance).isPaintDeferred, false)) invalidate(window);
    const Painting scope(windowState(instance));
    WindowPaint painting(window);
    RowGeometry& rows = geometryOf(instance);
    // After the last row is laid out, layOutMore() updates the scroll bar. If all rows are laid out already, for
    // example because an expression needed them, the scroll bar may still show an estimated length. So call
    // layOutMore() in this case, too.
    if (!rows.isComplete() || windowState(instance).limits.isLikely) callWhenIdle(window, layOutMore);
    const GuessedRows guessed(rows);
    // Paint into a bitmap first, so that the window does not flicker.
    const Rect area = painting.device.clip().bounds();
    const auto picture = painting.device.surface().compatible(clientRect(window).size());
    if (picture && !area.empty()) {
        DeviceContext onto(*picture);
        onto.setClip(painting.device.clip());
        vxPaint(instance, onto);
        painting.device.draw(picture->bitmap(), area, area);
    } else {
        vxPaint(instance, painting.device);
    }
    for (const NextFrame& frame : framesToAwait(instance))
        setTimer(window, firstFrameTimer + frame.number, frame.delay);
}

void paintOnce(VX_INSTANCE& instance) {
    WindowState& state = windowState(instance);
    // During a print job, the report is laid out for the printer, so it can't be painted in the window.
    if (mediumOf(instance) == Medium::printer) return validate(state.window);
    // The program was called in the middle of a painting, for example by an expression, and now the window has to be
    // painted again. Wait until this call is finished. Otherwise the new painting would call the program again.
    if (state.isPainted && instance.rows.set && instance.rows.set->isWalked()) {
        state.isPaintDeferred = true;
        return validate(state.window);
    }
    const TemporaryChange painted(state.isPainted, true);
    paint(instance);
}

void sized(VX_INSTANCE& instance, const Message& message) {
    const Size client = {lowWord(static_cast<std::uintptr_t>(message.value)),
                         highWord(static_cast<std::uintptr_t>(message.value))};
    if (windowState(instance).updatesBars) return;
    const bool hasBars = !windowState(instance).isStoreOnly() && !instance.richTextView;
    if (!hasBars) vxLayoutBandsForClient(instance, client.width, client.height);
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
    vxRetrieveMore(instance, MoreRows::thatWindowShows);
    checkPinned();
    vxNotifyHost(instance, VX_EVENT_RESIZED, {message.word, client.width, client.height});
}

void lookAfterDocuments(VX_INSTANCE& instance) {
    // Wait during database work and print jobs, which can show messages of their own.
    if (isDatabaseWorking(instance) || mediumOf(instance) == Medium::printer) return;
    if (!areDocumentsOpening(instance)) return killTimer(windowOf(instance), documentTimer);
    tellUnopenedDocuments(instance);
}

void timePassed(VX_INSTANCE& instance, int timer) {
    if (timer >= firstFrameTimer) {
        killTimer(windowOf(instance), timer);
        if (const auto moved = showNextFrame(instance, timer - firstFrameTimer)) {
            Repaint parts;
            vxRepaintObject(instance, *moved->object, moved->row, parts);
            repaint(instance, parts);
        }
    } else if (timer == documentTimer) {
        lookAfterDocuments(instance);
    } else if (timer == layoutTimer) {
        killTimer(windowOf(instance), layoutTimer);
        callWhenIdle(windowOf(instance), layOutMore);
    } else if (timer == repaintTimer && instance.richTextView) {
        viewChanged(instance);
    } else if (timer == repaintTimer) {
        repaint(instance, vxRepaintDependents(instance, Change::time));
    }
}

// Sends an event. If the program returns a number other than 0, this is the result of the window message.
std::optional<std::intptr_t> asked(VX_INSTANCE& instance, VX_EVENT event) {
    const int answer = vxNotifyHost(instance, event);
    return answer != 0 ? std::optional<std::intptr_t>(answer) : std::nullopt;
}

void turnWheelAcross(VX_INSTANCE& instance, int turned) {
    constexpr int step = 120;
    const Point mouse = toClient(windowOf(instance), cursorPosition());
    const bool isRight = paneAt(targetOf(instance), mouse.x) == Pane::right;
    for (int lines = std::abs(turned) / step; lines > 0; --lines)
        scrollAcross(instance, turned > 0 ? ScrollTo::lineForth : ScrollTo::lineBack, isRight);
}

std::optional<std::intptr_t> handle(VX_INSTANCE& instance, const Message& message) {
    WindowState& state = windowState(instance);
    if (message.number >= firstEngineMessage && message.number <= lastEngineMessage)
        return engineMessages ? engineMessages(instance, message) : std::nullopt;
    if (const auto answer = state.edit->handle(instance, message)) return answer;
    checkPinned();
    switch (message.number) {
        case messageMove:
            return vxNotifyHost(instance, VX_EVENT_MOVED);
        case messageSize:
            sized(instance, message);
            return 0;
        case messageEnable:
            for (const WindowHandle child : childrenOf(state.window)) enableWindow(child, message.word != 0);
            return 0;
        case messageShow:
            // A window that appears has to be painted, even if the program has switched redrawing off.
            if (message.word != 0 && instance.redrawOff) setRedraw(state.window, true);
            return {};
        case messageSetRedraw:
            instance.redrawOff = message.word == 0;
            if (message.word != 0) {
                bringPlacesUpToDate(instance);
                viewChanged(instance);
            }
            return {};
        case messagePaint:
            paintOnce(instance);
            return 0;
        case messageClose:
            return mediumOf(instance) == Medium::printer;
        case messageEraseBackground:
            return 1;
        case messageSettingsChanged:
            forgetDrawings(instance);
            state.edit->settingsChanged(instance);
            viewChanged(instance);
            return {};
        case messageSetCursor:
            vxOnSetCursor(instance);
            return 1;
        case messageHitTest:
            return asked(instance, VX_EVENT_HIT_TEST);
        case messageFrameLeftDown:
            return asked(instance, VX_EVENT_FRAME_LEFT_BUTTON_DOWN);
        case messageFrameLeftDouble:
            return asked(instance, VX_EVENT_FRAME_DOUBLE_CLICKED);
        case messageFrameRightDown:
            return asked(instance, VX_EVENT_FRAME_RIGHT_BUTTON_DOWN);
        case messageMayEnd:
            return mediumOf(instance) != Medium::printer;
        case messageDialogKeys:
            return wantsArrows | wantsTab | wantsAllKeys;
        case messageTimer:
            timePassed(instance, static_cast<int>(message.word));
            return 0;
        case messageHorizontalScroll:
            vxOnHScroll(instance, static_cast<WindowHandle>(message.value), lowWord(message.word),
                        highWord(message.word));
            return 0;
        case messageVerticalScroll:
            vxOnVScroll(instance, lowWord(message.word), highWord(message.word));
            return 0;
        case messageMouseWheel:
            vxOnMouseWheel(instance, highHalf(static_cast<std::intptr_t>(message.word)), isKeyDown(keyControl));
            return 0;
        case messageWheelAcross:
            turnWheelAcross(instance, highHalf(static_cast<std::intptr_t>(message.word)));
            return 0;
        case namesChanged:
            vxLayoutRows(instance);
            viewChanged(instance);
            return 0;
        default:
            return {};
    }
}

std::intptr_t create(WindowHandle window, std::intptr_t handle) {
    VX_INSTANCE* instance = findInstance(static_cast<InstanceHandle>(handle));
    if (!instance) return -1;
    setWindowData(window, reinterpret_cast<void*>(handle));
    windowState(*instance).window = window;
    connectWindowDelegates(*instance);  // now, because the first size message lays out rows
    return 0;
}

void destroy(VX_INSTANCE& instance) {
    recover(0, [&] { return leaveDocuments(instance); });
    windowState(instance).isClosing = true;
    destroyInstance(instance);
}

std::intptr_t answerTo(VX_INSTANCE& instance, WindowHandle window, const Message& message) {
    try {
        const auto answer = handle(instance, message);
        return answer ? *answer : defaultProcedure(window, message.number, message.word, message.value);
    } catch (const InstanceGone&) { return -1; } catch (const std::exception& reason) {
        logFailure("a window message", reason);
        return 0;
    }
}

}  // namespace

void startRepaintTimer(VX_INSTANCE& instance) {
    constexpr int longest = 60000;
    const WindowHandle window = windowOf(instance);
    if (window)
        setTimer(window, repaintTimer,
                 instance.timerInterval > 0 ? std::min(instance.timerInterval, longest) : longest);
}

void awaitDocuments(VX_INSTANCE& instance) {
    constexpr int interval = 200;
    if (areDocumentsOpening(instance)) setTimer(windowOf(instance), documentTimer, interval);
}

void answerEngineMessages(EngineMessage answer) { engineMessages = answer; }

std::intptr_t windowProcedure(WindowHandle window, unsigned number, std::uintptr_t word, std::intptr_t value) {
    if (number == messageCreate) return create(window, value);
    if (number == sizeLimits) {
        constexpr std::int32_t any[] = {0, 0, 32767, 32767};
        if (value) std::ranges::copy(any, reinterpret_cast<std::int32_t*>(value) + 6);
        return 0;
    }
    VX_INSTANCE* instance = reportIn(window);
    if (!instance) return defaultProcedure(window, number, word, value);
    const Operation operation(*instance);
    if (number == messageDestroy) {
        destroy(*instance);
        return 0;
    }
    const bool isForWindow = number < messageUser && number != messageSize;
    if (windowState(*instance).has(styleWithoutWindow) && isForWindow)
        return defaultProcedure(window, number, word, value);
    return answerTo(*instance, window, {number, word, value});
}

std::intptr_t askWithoutWindow(VX_INSTANCE& instance, const Message& message) {
    const bool isOurs = message.number >= firstEngineMessage && message.number <= lastEngineMessage;
    const Operation operation(instance);
    return isOurs ? answerTo(instance, 0, message) : 0;
}
