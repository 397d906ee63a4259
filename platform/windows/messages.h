// The messages that windows get. Programs contain these numbers, so never change them.
#pragma once

#include <cstdint>

enum WindowMessage : unsigned {
    messageCreate = 1,
    messageDestroy = 2,
    messageMove = 3,
    messageSize = 5,  // value: width in the low half, height in the high one
    messageActivate = 6,
    messageSetFocus = 7,   // word: the window that had the focus
    messageKillFocus = 8,  // word: the window that gets the focus
    messageEnable = 10,
    messageSetRedraw = 11,
    messageSetText = 12,
    messageGetText = 13,
    messageGetTextLength = 14,
    messagePaint = 15,
    messageClose = 16,
    messageMayEnd = 17,  // asks whether the program may end: 0 for no
    messageQuit = 18,
    messageEraseBackground = 20,
    messageShow = 24,
    messageSettingsChanged = 26,
    messageCancelMode = 31,
    messageSetCursor = 32,
    messageMouseActivate = 33,
    messageSetFont = 48,
    messageHitTest = 132,
    messageDialogKeys = 135,
    messageFrameLeftDown = 161,  // on the scroll bars of a window; a result other than 0 prevents scrolling
    messageFrameLeftDouble = 163,
    messageFrameRightDown = 164,
    messageKeyDown = 256,
    messageKeyUp = 257,
    messageCharacter = 258,
    messageSystemKeyDown = 260,
    messageSystemKeyUp = 261,
    messageSystemCharacter = 262,
    messageInitDialog = 272,
    messageCommand = 273,  // word: id in the low half, notice in the high one; value: the control, or 0
    messageSystemCommand = 274,
    messageTimer = 275,  // word: the timer
    // Word: ScrollCode in the low half, position in the high one. Value: the scroll bar control, or 0 for a bar of the
    // window itself.
    messageHorizontalScroll = 276,
    messageVerticalScroll = 277,
    messageEditColors = 307,  // word: a DeviceContext* to set the colours on
    messageListColors = 308,
    messageStaticColors = 312,
    messageMouseMove = 512,  // value: x in the low half, y in the high one, both signed
    messageLeftDown = 513,
    messageLeftUp = 514,
    messageLeftDouble = 515,
    messageRightDown = 516,
    messageRightUp = 517,
    messageRightDouble = 518,
    messageMouseWheel = 522,   // word: 120 for each step, in the high half
    messageWheelAcross = 526,  // the same for horizontal scrolling; positive to the right
    messageCaptureLost = 533,
    messageMouseLeave = 675,
    messageCut = 768,
    messageCopy = 769,
    messagePaste = 770,
    messageClear = 771,
    messageUndo = 772,
    messageClickWaits = 896,  // value: a WaitingClick*
    // Sent to a dialog before it handles a key. If the result is true, the key is ignored. Word: the key. Value: the
    // step at which the user began to type the text to which the key belongs, or 0 (see typingStep()). It shows whether
    // the user was typing before the dialog appeared.
    messageTyped = 897,
    messageUser = 1024,
};

// Messages contain positions, sizes and notices as two halves of 16 bits.
constexpr std::intptr_t packWords(int low, int high) {
    return static_cast<std::int32_t>((static_cast<std::uint32_t>(high) & 0xFFFF) << 16 |
                                     (static_cast<std::uint32_t>(low) & 0xFFFF));
}
constexpr int lowHalf(std::intptr_t value) { return static_cast<std::int16_t>(value & 0xFFFF); }
constexpr int highHalf(std::intptr_t value) { return static_cast<std::int16_t>(value >> 16 & 0xFFFF); }
constexpr int lowWord(std::uintptr_t value) { return static_cast<int>(value & 0xFFFF); }
constexpr int highWord(std::uintptr_t value) { return static_cast<int>(value >> 16 & 0xFFFF); }

enum ScrollCode {
    scrollLineUp,
    scrollLineDown,
    scrollPageUp,
    scrollPageDown,
    scrollThumb,
    scrollTrack,
    scrollTop,
    scrollBottom,
    scrollEnd
};

enum VirtualKey {
    keyBackspace = 8,
    keyTab = 9,
    keyEnter = 13,
    keyShift = 16,
    keyControl = 17,
    keyAlt = 18,
    keyEscape = 27,
    keySpace = 32,
    keyPageUp = 33,
    keyPageDown = 34,
    keyEnd = 35,
    keyHome = 36,
    keyLeft = 37,
    keyUp = 38,
    keyRight = 39,
    keyDown = 40,
    keyInsert = 45,
    keyDelete = 46,
    keyKeypadDecimal = 110,
    keyF1 = 112,
    keyF4 = 115,
};

// The result of messageDialogKeys: which keys a control handles itself, although its dialog could handle them, and
// whether the control is the default button.
enum DialogKeys { wantsArrows = 1, wantsTab = 2, wantsAllKeys = 4, isDefaultButton = 0x10, wantsEnter = 0x10000 };
