/*
 * Holds a fixed table of paper sizes and works out which paper a code means, how large the sheet
 * of a job is, and which paper is usual in the region of the desktop. Sizes stay in tenths of a
 * millimetre; only the comparison with the sizes from ICU rounds to whole millimetres. That
 * comparison takes the first row that fits, so the order of the rows matters. Letter, code 1, is
 * the fallback of both sheetOf() and paperOfDesktop(), so its row has to stay in the table.
 */
#include "platform/print/print.h"
#include "platform/text/desktop_language.h"

#include <unicode/ulocdata.h>

#include <algorithm>

namespace {

// clang-format off
constexpr Paper papers[] = {
    {1,   "Letter",                            2159,  2794},
    {2,   "Letter Small",                      2159,  2794},
    {3,   "Tabloid",                           2794,  4318},
    {4,   "Ledger",                            4318,  2794},
    {5,   "Legal",                             2159,  3556},
    {6,   "Statement",                         1397,  2159},
    {7,   "Executive",                         1842,  2667},
    {8,   "A3",                                2970,  4200},
    {9,   "A4",                                2100,  2970},
    {10,  "A4 Small",                          2100,  2970},
    {11,  "A5",                                1480,  2100},
    {12,  "B4 (JIS)",                          2570,  3640},
    {13,  "B5 (JIS)",                          1820,  2570},
    {14,  "Folio",                             2159,  3302},
    {15,  "Quarto",                            2150,  2750},
    {16,  "10 x 14 inches",                    2540,  3556},
    {17,  "11 x 17 inches",                    2794,  4318},
    {18,  "Note",                              2159,  2794},
    {19,  "Envelope No. 9",                     984,  2254},
    {20,  "Envelope No. 10",                   1048,  2413},
    {21,  "Envelope No. 11",                   1143,  2635},
    {22,  "Envelope No. 12",                   1207,  2794},
    {23,  "Envelope No. 14",                   1270,  2921},
    {24,  "C Sheet",                           4318,  5588},
    {25,  "D Sheet",                           5588,  8636},
    {26,  "E Sheet",                           8636, 11176},
    {27,  "Envelope DL",                       1100,  2200},
    {28,  "Envelope C5",                       1620,  2290},
    {29,  "Envelope C3",                       3240,  4580},
    {30,  "Envelope C4",                       2290,  3240},
    {31,  "Envelope C6",                       1140,  1620},
    {32,  "Envelope C65",                      1140,  2290},
    {33,  "Envelope B4",                       2500,  3530},
    {34,  "Envelope B5",                       1760,  2500},
    {35,  "Envelope B6",                       1760,  1250},
    {36,  "Envelope Italy",                    1100,  2300},
    {37,  "Envelope Monarch",                   984,  1905},
    {38,  "Envelope Personal",                  921,  1651},
    {39,  "Fanfold US",                        3778,  2794},
    {40,  "Fanfold German",                    2159,  3048},
    {41,  "Fanfold German Legal",              2159,  3302},
    {42,  "B4 (ISO)",                          2500,  3530},
    {43,  "Postcard Japanese",                 1000,  1480},
    {44,  "9 x 11 inches",                     2286,  2794},
    {45,  "10 x 11 inches",                    2540,  2794},
    {46,  "15 x 11 inches",                    3810,  2794},
    {47,  "Envelope Invitation",               2200,  2200},
    {50,  "Letter Extra",                      2413,  3048},
    {51,  "Legal Extra",                       2413,  3810},
    {52,  "Tabloid Extra",                     2969,  4572},
    {53,  "A4 Extra",                          2355,  3223},
    {54,  "Letter Transverse",                 2159,  2794},
    {55,  "A4 Transverse",                     2100,  2970},
    {56,  "Letter Extra Transverse",           2413,  3048},
    {57,  "Super A",                           2270,  3560},
    {58,  "Super B",                           3050,  4870},
    {59,  "Letter Plus",                       2159,  3223},
    {60,  "A4 Plus",                           2100,  3300},
    {61,  "A5 Transverse",                     1480,  2100},
    {62,  "B5 (JIS) Transverse",               1820,  2570},
    {63,  "A3 Extra",                          3220,  4450},
    {64,  "A5 Extra",                          1740,  2350},
    {65,  "B5 (ISO) Extra",                    2010,  2760},
    {66,  "A2",                                4200,  5940},
    {67,  "A3 Transverse",                     2970,  4200},
    {68,  "A3 Extra Transverse",               3220,  4450},
    {69,  "Postcard Japanese Double",          2000,  1480},
    {70,  "A6",                                1050,  1480},
    {71,  "Envelope Kaku 2",                   2400,  3320},
    {72,  "Envelope Kaku 3",                   2160,  2770},
    {73,  "Envelope Chou 3",                   1200,  2350},
    {74,  "Envelope Chou 4",                    900,  2050},
    {75,  "Letter Rotated",                    2794,  2159},
    {76,  "A3 Rotated",                        4200,  2970},
    {77,  "A4 Rotated",                        2970,  2100},
    {78,  "A5 Rotated",                        2100,  1480},
    {79,  "B4 (JIS) Rotated",                  3640,  2570},
    {80,  "B5 (JIS) Rotated",                  2570,  1820},
    {81,  "Postcard Japanese Rotated",         1480,  1000},
    {82,  "Postcard Japanese Double Rotated",  1480,  2000},
    {83,  "A6 Rotated",                        1480,  1050},
    {84,  "Envelope Kaku 2 Rotated",           3320,  2400},
    {85,  "Envelope Kaku 3 Rotated",           2770,  2160},
    {86,  "Envelope Chou 3 Rotated",           2350,  1200},
    {87,  "Envelope Chou 4 Rotated",           2050,   900},
    {88,  "B6 (JIS)",                          1280,  1820},
    {89,  "B6 (JIS) Rotated",                  1820,  1280},
    {90,  "12 x 11 inches",                    3048,  2794},
    {91,  "Envelope You 4",                    1050,  2350},
    {92,  "Envelope You 4 Rotated",            2350,  1050},
    {93,  "16K",                               1460,  2150},
    {94,  "32K",                                970,  1510},
    {95,  "32K Large",                          970,  1510},
    {96,  "Envelope PRC 1",                    1020,  1650},
    {97,  "Envelope PRC 2",                    1020,  1760},
    {98,  "Envelope PRC 3",                    1250,  1760},
    {99,  "Envelope PRC 4",                    1100,  2080},
    {100, "Envelope PRC 5",                    1100,  2200},
    {101, "Envelope PRC 6",                    1200,  2300},
    {102, "Envelope PRC 7",                    1600,  2300},
    {103, "Envelope PRC 8",                    1200,  3090},
    {104, "Envelope PRC 9",                    2290,  3240},
    {105, "Envelope PRC 10",                   3240,  4580},
    {106, "16K Rotated",                       2150,  1460},
    {107, "32K Rotated",                       1510,   970},
    {108, "32K Large Rotated",                 1510,   970},
    {109, "Envelope PRC 1 Rotated",            1650,  1020},
    {110, "Envelope PRC 2 Rotated",            1760,  1020},
    {111, "Envelope PRC 3 Rotated",            1760,  1250},
    {112, "Envelope PRC 4 Rotated",            2080,  1100},
    {113, "Envelope PRC 5 Rotated",            2200,  1100},
    {114, "Envelope PRC 6 Rotated",            2300,  1200},
    {115, "Envelope PRC 7 Rotated",            2300,  1600},
    {116, "Envelope PRC 8 Rotated",            3090,  1200},
    {117, "Envelope PRC 9 Rotated",            3240,  2290},
    {118, "Envelope PRC 10 Rotated",           4580,  3240},
};
// clang-format on

}  // namespace

// The span refers to the static table itself, so it stays valid and the caller owns nothing. Codes
// 48 and 49 are absent, so a position in the span can't be turned into a code by adding 1.
std::span<const Paper> allPapers() { return papers; }

// An explicit width or length wins over the table, each on its own: paper 9 with a paperWidth of
// 3000 gives 3000 by 2970, where the length still comes from A4. A caller that prints in landscape
// has to swap the sides itself, as traitsFor() does.
Size sheetOf(const PrinterSettings& settings) {
    // The limits are 10 mm and 200 inches, which is 50800 tenths of a millimetre. The upper one
    // also keeps the multiplication by 300 in dotsOf() well within an int.
    constexpr int letter = 1, smallestSide = 100, largestSide = 200 * 254;
    const Paper* known = findPaper(settings.paper.value_or(letter));
    // Code 256 and other codes without a row end up here, so a side that the settings leave out is
    // then that of Letter. The second lookup is dereferenced without a check, which relies on the
    // row with code 1.
    const Paper& paper = known ? *known : *findPaper(letter);
    // Every row of the table lies within the limits, so clamping changes explicit sizes only: a
    // width of 0 or less becomes 100.
    return {std::clamp(settings.paperWidth.value_or(paper.width), smallestSide, largestSide),
            std::clamp(settings.paperLength.value_or(paper.length), smallestSide, largestSide)};
}

// Asks ICU for the paper size of the desktop's locale and searches the table for it. Without a
// locale, after an error, or for a size that no row has, the result is Letter.
int paperOfDesktop() {
    constexpr int letter = 1, tenths = 10;
    const std::string language = desktopLanguage("LC_PAPER");
    std::int32_t length = 0, width = 0;  // in millimetres
    UErrorCode failure = U_ZERO_ERROR;
    // ICU takes the height before the width. If the language is empty, both stay 0, which matches
    // no row, because even the smallest side in the table rounds to 90 mm.
    if (!language.empty()) ulocdata_getPaperSize(language.c_str(), &length, &width, &failure);
    const auto isSame = [&](const Paper& paper) {
        // ICU gives whole millimetres, so the table is rounded to the nearest one before
        // comparing. Letter, 2159 by 2794, becomes 216 by 279; without the added 5 it would be cut
        // to 215 and not be found.
        return (paper.width + tenths / 2) / tenths == width && (paper.length + tenths / 2) / tenths == length;
    };
    // Several rows share a size, and the first one wins: 210 by 297 mm gives A4 with code 9, not
    // A4 Small with 10 or A4 Transverse with 55. A new row with the size of an existing one
    // belongs after it.
    const auto found = std::ranges::find_if(papers, isSame);
    // U_FAILURE is false for the warnings of ICU, such as the one for falling back to a more
    // general locale, so such results are still used. The end of the table is checked before
    // `found` is dereferenced.
    return U_FAILURE(failure) || found == std::end(papers) ? letter : found->code;
}

// The pointer leads into the static table, so it stays valid and must not be deleted.
const Paper* findPaper(int code) {
    const auto found = std::ranges::find(papers, code, &Paper::code);
    return found == std::end(papers) ? nullptr : &*found;
}
