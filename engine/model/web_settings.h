// Settings for web pages. Each group of settings is null until it is needed. startWebSettings() creates all groups.
#pragma once

#include "engine/model/object.h"
#include "engine/model/room_state.h"

#include <functional>

struct Bitmap;

struct HtmlTableSettings {
    Attr border, cellPadding, cellSpacing, generateCss, noWrap, width;
    Text styleSheet;
};

struct KeylessRows;    // engine/web
struct RefusedValues;  // engine/web

// Switches for generated pages. Programs set them while the report is running.
struct HtmlGenSwitches {
    bool fourGlWeb = false, disableDataContext = false, controlDisable = false, displayOnly = false;
    bool renderBackground = false, renderForeground = false, renderGraph = false, standardCompliant = false;
};

// State that one web page hands on to the next.
struct WebPage {
    static constexpr int notKnown = -1;
    int firstRow = notKnown, size = notKnown;  // the rows of the page; firstRow counts from 0
    // If the most recently generated page is an XHTML page of a label report, this is the number of labels on a sheet,
    // otherwise 0. Such a page shows one sheet if `size` is above 0.
    int rowsShown = 0;
    std::vector<std::uint32_t> generations;  // the numbers of all pages that were generated
    RoomState<KeylessRows> keylessRows;
    Text sort;
    Text order;  // sort keys that the user has chosen on a page
    RoomState<RefusedValues> refused;
    // These identify a page that the browser has sent back. `session` stands for a series of pages in one browser, and
    // `sessionPage` is the number of the page in this series, from 0. The next page gets the next number, and the names
    // of its files are made from it.
    int session = 0, sessionPage = 0;
    std::uint32_t postedGeneration = 0;
    std::u16string visitor;  // identifies the browser that the pages are for
};

struct HtmlGenSettings {
    Attr browser, clientComputedFields, clientEvents, clientFormatting, clientScriptable, clientValidation;
    Attr commonJsFile, dateJsFile, encodeSelfLinkArgs, firstOnPage, generateJavaScript, htmlVersion, netscapeLayers;
    Attr numberJsFile, objectName, pageSize, resourceBase, stringJsFile, tabIndexBase, userJsFile;
    Block<VX_HTML_LINK> selfLink;
    HtmlGenSwitches switches;
};

// Where files with XML, XSLT, CSS or scripts are stored for browsers.
struct PublishSettings {
    Attr publishPath, resourceBase;
    Attr isInline;         // XML only
    Attr sessionSpecific;  // CSS only
};

struct XhtmlGenSettings {
    Attr browser;
};

struct WebState {
    Block<HtmlTableSettings> htmlTable;
    Block<HtmlGenSettings> htmlGen;
    Block<XhtmlGenSettings> xhtmlGen;
    Block<PublishSettings> cssGen, xmlGen, xsltGen, jsGen;

    WebPage page;
    // Stores the picture of a chart where browsers can load it, and returns its address.
    std::function<Text(VX_INSTANCE& instance, const Bitmap& picture, const Text& object, int row)> publishPicture;
};

// Creates all groups of settings in WebState.
void startWebSettings(VX_INSTANCE& instance);
