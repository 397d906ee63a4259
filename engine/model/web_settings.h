// How web pages and documents are made from a report. A part that no statement gave does not exist.
#pragma once

#include "engine/model/object.h"
#include "engine/model/room_state.h"

#include <functional>

struct Bitmap;

struct HtmlTableSettings {
    Attr border, cellPadding, cellSpacing, generateCss, noWrap, width;
    Text styleSheet;
};

struct KeylessRows;  // engine/web, as the next one
struct RefusedValues;

struct HtmlGenSwitches {  // that programs set while the report lives
    bool fourGlWeb = false, disableDataContext = false, controlDisable = false, displayOnly = false;
    bool renderBackground = false, renderForeground = false, renderGraph = false, standardCompliant = false;
};

// What a page leaves for the next one, and what people did in it.
struct WebPage {
    static constexpr int notKnown = -1;
    int firstRow = notKnown, size = notKnown;  // rows, from 0
    int rowsShown = 0;                         // by the last page, when they are not those of its size
    std::vector<std::uint32_t> generations;    // the numbers of the pages made
    RoomState<KeylessRows> keylessRows;
    Text sort;
    Text order;  // of the rows, since somebody sorted them on a page
    RoomState<RefusedValues> refused;
    // The page that came back last, which the files of the next one follow
    int session = 0, sessionPage = 0;
    std::uint32_t postedGeneration = 0;
    std::u16string visitor;  // who has its pages
};

struct HtmlGenSettings {
    Attr browser, clientComputedFields, clientEvents, clientFormatting, clientScriptable, clientValidation;
    Attr commonJsFile, dateJsFile, encodeSelfLinkArgs, firstOnPage, generateJavaScript, htmlVersion, netscapeLayers;
    Attr numberJsFile, objectName, pageSize, resourceBase, stringJsFile, tabIndexBase, userJsFile;
    Block<VX_HTML_LINK> selfLink;
    HtmlGenSwitches switches;
};

struct PublishSettings {  // of XML, XSLT, CSS and scripts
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
    // Puts the picture of a chart where browsers find it, and answers its address.
    std::function<Text(VX_INSTANCE& instance, const Bitmap& picture, const Text& object, int row)> publishPicture;
};

// Whoever generates pages of a report that was started finds all settings there, given or not.
void startWebSettings(VX_INSTANCE& instance);
