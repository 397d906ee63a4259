// What steers the making of a page: the settings of the report, read once, and what the browser can do.
#pragma once

#include "engine/model/web_settings.h"
#include "engine/web/html/tag_writer.h"

#include <memory>
#include <optional>
#include <unordered_set>

// What kinds of pages have in common
struct CvxWebGenArgs {
    explicit CvxWebGenArgs(VX_INSTANCE& instance);

    // The address of a script or picture file below the resource base; nothing without a name.
    std::optional<std::u16string> JoinUrl(std::u16string_view file) const;

    VX_INSTANCE& instance;
    WebPage& page;  // kept by the report for the next one
    std::uint32_t generationId;

    Text resourceBase, commonJSFile, dateJSFile, numberJSFile, stringJSFile, userJSFile;
    Text objectName;  // of the page's own objects
    const VX_HTML_LINK* selfLink = nullptr;
    bool encodeSelfLinkArgs = true;

    HtmlGenSwitches switches;
    bool gridLayout, inputForm;
    bool generateJavaScript, clientEvents, clientValidation, clientScriptable, clientFormatting, clientComputedFields,
        firstOnPage;
    int tabIndexBase = 0, pageSize, pageFirstRow;
    bool javaScript40 = false;  // the browser runs newer scripts
};

struct CvxHTMLGenArgs : CvxWebGenArgs {
    explicit CvxHTMLGenArgs(VX_INSTANCE& instance);

    // What a caller may change before the page begins
    bool webOrvex;                // a page with scripts that talks to its server, not a plain form
    Text actionUrl;               // of a plain form
    int firstRow = -1, end = -1;  // the rows of a plain form; -1: all, to the last one

    bool isIE() const { return browser_.isIE; }
    bool isNetscape() const { return browser_.isNetscape; }
    bool isOldNetscape() const { return browser_.isOldNetscape(); }
    bool isModern() const;  // shows fields that take no input as such
    int browserVersion() const { return browser_.browserVersion; }

    bool html40 = false, generateCss = false, netscapeLayers = false;
    bool positionedLayout = true;  // objects keep their places; false: they stand in the cells of a table
    bool htmlTableNoWrap = false;
    int htmlTableBorder = VX_GOB_STYLE::notGiven, htmlTableCellSpacing = VX_GOB_STYLE::notGiven,
        htmlTableCellPadding = VX_GOB_STYLE::notGiven, htmlTableWidth = 0;

    // Write the element that loads a script file, once in a page. False: the report names no such file.
    bool WriteCommonScriptFile(bool insideScript) { return writeScriptFile(commonJSFile, insideScript); }
    bool WriteDateScriptFile(bool insideScript) { return writeScriptFile(dateJSFile, insideScript); }
    bool WriteNumberScriptFile(bool insideScript) { return writeScriptFile(numberJSFile, insideScript); }
    bool WriteStringScriptFile(bool insideScript) { return writeScriptFile(stringJSFile, insideScript); }
    bool WriteUserScriptFile(bool insideScript) { return writeScriptFile(userJSFile, insideScript); }

    std::unique_ptr<CvxHTML32> tagWriter;

private:
    void readTableSettings();
    void adaptToBrowser();
    bool writeScriptFile(const Text& file, bool insideScript);

    HtmlTarget browser_;
    std::unordered_set<std::u16string> includedFiles_;
};

// What the report keeps for its pages, with the number of rows that one shows.
WebPage& pageOf(VX_INSTANCE& instance);

// The browser behind the text by which it introduces itself.
struct Browser {
    enum Family { unknown, internetExplorer, netscape, opera };
    Family family = unknown;
    int version = 0;
    bool operator==(const Browser&) const = default;
};
Browser browserOf(std::u16string_view userAgent);
