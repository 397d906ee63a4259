// How web pages and documents are made from a report. A part that no statement gave does not exist.
#pragma once

#include "engine/model/object.h"

struct HtmlTableSettings {
    Attr border, cellPadding, cellSpacing, generateCss, noWrap, width;
    Text styleSheet;
};

struct HtmlGenSettings {
    Attr browser, clientComputedFields, clientEvents, clientFormatting, clientScriptable, clientValidation;
    Attr commonJsFile, dateJsFile, encodeSelfLinkArgs, firstOnPage, generateJavaScript, htmlVersion, netscapeLayers;
    Attr numberJsFile, objectName, pageSize, resourceBase, stringJsFile, tabIndexBase, userJsFile;
    Block<VX_HTML_LINK> selfLink;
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
};

// Sections "export.xml(" and their like, as written: what exports documents reads them.
struct ExportState {
    struct Section {
        Text name, body;
    };
    std::vector<Section> sections;
};

struct RichTextOptions {
    int backColor = 0x40000000, inputFieldBackColor = 0x40000000;
    bool headerFooter = true, popMenu = true, wordWrap = true;
    bool readOnly = false, tabBar = false, toolBar = false, rulerBar = false, tabsVisible = false;
    bool returnsVisible = false, spacesVisible = false, inputFieldNamesVisible = false, inputFieldsVisible = false;
    bool pictureFrame = false;
};
struct RichTextSettings : RichTextOptions {
    Text detailText, headerText, footerText, initialFile;
    std::vector<std::unique_ptr<VX_GOB>> columns, computes;  // fields within the text
};
