// Sizes of the parts of windows, in pixels. Reports count on them where they divide a window or frame an object.
#pragma once

inline constexpr int frameWidth = 4, frameHeight = 4;           // of a window that can be resized
inline constexpr int scrollBarWidth = 17, scrollBarHeight = 17;  // of a vertical and of a horizontal one
inline constexpr int sizeBoxWidth = 18, sizeBoxHeight = 18;      // the corners by which things are resized
