// The settings for a web page of any kind: the settings of its report, and what the browser can do.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/web_settings.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

// Parts of the client library, the JavaScript that web pages have in common. A page can load each part from a file.
enum class ScriptGroup : std::uint8_t { common, dates, numbers, texts };
inline constexpr int scriptGroupCount = 4;

// A browser, recognised by its user-agent text.
struct Browser {
    enum Family { unknown, internetExplorer, netscape, opera };
    Family family = unknown;
    int version = 0;
    bool operator==(const Browser&) const = default;

    bool isIE() const { return family == internetExplorer; }
    bool isNetscape() const { return family == netscape; }
    bool isOldNetscape() const { return isNetscape() && version < 6; }
};
Browser browserOf(std::u16string_view userAgent);

struct CvxWebGenArgs {
    Browser browser;
    bool webOrvex = false;  // a web report, which exchanges data with its server; otherwise a plain page or form

    // The scripts
    Text objectName = u"htmlvx";  // name of the JavaScript object for the report; many other names begin with it
    bool hasObjectName = false;   // the settings of the report contain the name
    bool generateJavaScript = true;
    bool javaScript40 = false;  // the browser supports regular expressions and character codes
    bool inputForm = false;
    bool clientEvents = true, clientValidation = true, clientFormatting = true, clientComputedFields = true;
    bool clientScriptable = false;  // scripts by the author of the page can work with the report

    // The page
    bool html40 = false;           // the browser can position elements
    bool isXhtml = false;          // an XHTML page, which can contain nested reports
    bool isNested = false;         // the page of a nested report, within that of its parent
    bool xmlWeb = false;           // the browser makes the page from data and an XSLT style sheet; also for templates
    bool isTemplate = false;       // a page for designers: names and expressions instead of values
    std::u16string namePrefix;     // for the names of objects on XHTML pages
    bool positionedLayout = true;  // objects are positioned as in the report; otherwise in table cells
    bool gridLayout = false;       // the report is a grid or a crosstab
    int tabIndexBase = 0;
    // How a web report is divided into pages. `pageSize` is the wanted number of rows on a page, or 0 for all rows.
    // Rows that are side by side count as one. `pageFirstRow` is the first row of the page, counted from 0.
    int pageSize = 0, pageFirstRow = 0;
    std::uint32_t generationId = 0;    // identifies the page when the browser sends something back
    int session = 0, sessionPage = 0;  // their sum is in the names of the page's files
    HtmlGenSwitches switches;

    // Addresses
    std::u16string resourceBase;
    std::array<Text, scriptGroupCount> libraryFiles;
    Text userFile;
    const VX_HTML_LINK* selfLink = nullptr;  // the address to which the page sends actions and changes
    bool encodeSelfLinkArgs = true;

    // Returns the address of a script or picture file. It is below the resource base, unless the file has an absolute
    // address. Returns std::nullopt if `file` is empty.
    std::optional<std::u16string> JoinUrl(std::u16string_view file) const;

    bool isIE() const { return browser.isIE(); }
    bool isNetscape() const { return browser.isNetscape(); }
    bool isOldNetscape() const { return browser.isOldNetscape(); }
    // Whether the browser supports read-only fields.
    bool isModern() const { return isNetscape() ? browser.version >= 5 : javaScript40; }
};

CvxWebGenArgs webGenArgsOf(VX_INSTANCE& instance);

// Whether the report accepts changes from its web pages at all.
bool takesChanges(VX_INSTANCE& instance);
// Whether the user enters passwords in this column. Pages must not contain them in readable form.
bool isPassword(VX_INSTANCE& instance, int column);

// Returns the settings for web pages in the definition of the report, or default settings if it has none.
const HtmlGenSettings& htmlGenOf(const VX_INSTANCE& instance);

// Returns what the report remembers from one page to the next. Reads the page size first if it is not known yet, and
// corrects the first row if it no longer exists.
WebPage& pageOf(VX_INSTANCE& instance);
// Begins a page, and returns its number. The browser sends the number back with the changes of the user.
std::uint32_t startPage(VX_INSTANCE& instance);
