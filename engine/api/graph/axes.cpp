// Exported functions for the axes of charts.
#include "engine/api/graph/entry.h"

namespace {

// Copies a text into a buffer of the program. A text that is too long is cut off, so that there is always a zero at the
// end.
char16_t* giveEnd(const Text& text, char16_t* buffer, int size) {
    // Without room for even the zero there is nothing to write, and size - 1 below would be a
    // negative index. The buffer is not looked at in this case, so it may be null.
    if (size < 1) return nullptr;
    // giveText() would silently skip a null buffer. given() throws instead, which guarded() turns
    // into the failure result of the exported function.
    giveText(text, &given(buffer), size);
    // This must follow giveText(), which leaves no zero when the text fills the buffer. With 10
    // characters and a size of 8, it copies 8, and the last of them is replaced here, so 7 remain.
    // A shorter text already has its own zero, and this one does no harm.
    buffer[size - 1] = 0;
    // The buffer has been written by now even if the result is null. The null tells the program
    // that there was no text, as opposed to an empty one.
    return text.given() ? buffer : nullptr;
}

}  // namespace

// Makes the getter and setter of one whole-number setting: for a name X, BGR_GetAxisX and
// BGR_SetAxisX. The parameter `member` is not used here, but it has to stay because the list
// passes two arguments.
#define GRAPH_AXIS_PAIR(name, member)                                 \
    GRAPH_FUNCTION(BGR_GetAxis##name, (int axis), (axisCalled(axis))) \
    GRAPH_FUNCTION(BGR_SetAxis##name, (int axis, int value), (axisCalled(axis), value))
// The list of settings takes the macro as its argument, so the exported pairs follow the list and
// are not written out one by one.
GRAPH_AXIS_SETTINGS(GRAPH_AXIS_PAIR)

GRAPH_ANSWER(const char16_t*, BGR_GetAxisLabel, (int axis), lend(graph, graph.axis(axisCalled(axis)).label))
GRAPH_FUNCTION(BGR_SetAxisLabel, (int axis, const char16_t* text), (axisCalled(axis), text ? text : u""))
GRAPH_ANSWER(int, BGR_GetAxisLabelEveryN, (int axis, int* n), answerAt(n, graph.axis(axisCalled(axis)).labelEveryN))
GRAPH_FUNCTION(BGR_SetAxisLabelEveryN, (int axis, int n), (axisCalled(axis), n))
GRAPH_ANSWER(double, BGR_GetAxisRoundTo, (int axis), graph.axis(axisCalled(axis)).roundTo)
GRAPH_FUNCTION(BGR_SetAxisRoundTo, (int axis, double step), (axisCalled(axis), step))
GRAPH_ANSWER(int, BGR_GetAxisRoundToUnit, (int axis, int* unit),
             answerAt(unit, graph.axis(axisCalled(axis)).roundToUnit))
GRAPH_FUNCTION(BGR_SetAxisRoundToUnit, (int axis, int unit), (axisCalled(axis), unit))

// Minimum and maximum
GRAPH_ANSWER(double, BGR_GetAxisMinVal, (int axis), graph.axis(axisCalled(axis)).minimum)
GRAPH_ANSWER(double, BGR_GetAxisMaxVal, (int axis), graph.axis(axisCalled(axis)).maximum)
GRAPH_FUNCTION(BGR_SetAxisMinVal, (int axis, const double* minimum), (axisCalled(axis), given(minimum)))
GRAPH_FUNCTION(BGR_SetAxisMaxVal, (int axis, const double* maximum), (axisCalled(axis), given(maximum)))
GRAPH_FUNCTION(BGR_SetAxisMinMaxVal, (int axis, const double* minimum, const double* maximum),
               (axisCalled(axis), given(minimum), given(maximum)))
GRAPH_FUNCTION(BGR_GetAxisMinValDateTime, (int axis, VX_DATETIME* minimum), (axisCalled(axis), given(minimum)))
GRAPH_FUNCTION(BGR_GetAxisMaxValDateTime, (int axis, VX_DATETIME* maximum), (axisCalled(axis), given(maximum)))
GRAPH_FUNCTION(BGR_SetAxisMinValDateTime, (int axis, const VX_DATETIME* minimum), (axisCalled(axis), given(minimum)))
GRAPH_FUNCTION(BGR_SetAxisMaxValDateTime, (int axis, const VX_DATETIME* maximum), (axisCalled(axis), given(maximum)))
GRAPH_FUNCTION(BGR_SetAxisMinMaxValDateTime, (int axis, const VX_DATETIME* minimum, const VX_DATETIME* maximum),
               (axisCalled(axis), given(minimum), given(maximum)))
GRAPH_ANSWER(char16_t*, BGR_GetAxisMinValString, (int axis, char16_t* text, int size),
             giveEnd(BGR_GetAxisMinValString(graph, axisCalled(axis)), text, size))
GRAPH_ANSWER(char16_t*, BGR_GetAxisMaxValString, (int axis, char16_t* text, int size),
             giveEnd(BGR_GetAxisMaxValString(graph, axisCalled(axis)), text, size))
GRAPH_FUNCTION(BGR_SetAxisMinMaxValString, (int axis, const char16_t* minimum, const char16_t* maximum),
               (axisCalled(axis), Text(minimum), Text(maximum)))

// All settings of an axis at once
GRAPH_FUNCTION(BGR_GetAxisValues, (int axis, VX_AXIS_VALUES* values), (axisCalled(axis), given(values)))
GRAPH_FUNCTION(BGR_SetAxisValues, (int axis, const VX_AXIS_VALUES* values), (axisCalled(axis), given(values)))
