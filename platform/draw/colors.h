// Colours, including those of windows and controls.
#pragma once

#include <cstdint>

// 0x00BBGGRR: the lowest byte is red.
using Color = std::uint32_t;

constexpr Color rgb(unsigned red, unsigned green, unsigned blue) { return red | green << 8 | blue << 16; }
constexpr unsigned redOf(Color color) { return color & 0xFF; }
constexpr unsigned greenOf(Color color) { return color >> 8 & 0xFF; }
constexpr unsigned blueOf(Color color) { return color >> 16 & 0xFF; }

constexpr Color grayOf(Color color) {
    const unsigned gray = (redOf(color) * 299 + greenOf(color) * 587 + blueOf(color) * 114 + 500) / 1000;
    return rgb(gray, gray, gray);
}

constexpr Color black = rgb(0, 0, 0);
constexpr Color white = rgb(255, 255, 255);

// Definitions of reports contain these numbers, so never change them.
enum SystemColor {
    colorScrollBar = 0,
    colorActiveCaption = 2,
    colorWindow = 5,
    colorWindowFrame = 6,
    colorMenuText = 7,
    colorWindowText = 8,
    colorCaptionText = 9,
    colorInactiveBorder = 11,
    colorWorkspace = 12,
    colorHighlight = 13,
    colorHighlightText = 14,
    colorButtonFace = 15,
    colorButtonShadow = 16,
    colorGrayText = 17,
    colorButtonText = 18,
    colorInactiveCaptionText = 19,
    colorButtonHighlight = 20,
    color3DDarkShadow = 21,
    color3DLight = 22,
    colorTipText = 23,
    colorTip = 24,
    colorLink = 26,
};

// Returns the colour with this number, or that of the button face if the number is unknown.
Color systemColor(int index);
