// What steers a page, of whatever kind: the settings of its report, read once, and what the browser can do.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/web_settings.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

// Parts of the client library that a page can load from files of its own.
enum class ScriptGroup : std::uint8_t { common, dates, numbers, texts };
inline constexpr int scriptGroupCount = 4;

// The browser behind the text by which it introduces itself.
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
    bool webOrvex = false;  // a page with scripts that talks to its server, not a plain form

    // The scripts
    Text objectName = u"htmlvx";  // of the page's client objects
    bool hasObjectName = false;   // the report says it
    bool generateJavaScript = true;
    bool javaScript40 = false;  // the browser knows regular expressions and character codes
    bool inputForm = false;
    bool clientEvents = true, clientValidation = true, clientFormatting = true, clientComputedFields = true;
    bool clientScriptable = false;  // scripts of the page's author may work with the report

    // The page
    bool html40 = false;           // elements have places
    bool isXhtml = false;          // it is a document, which can hold those of nested reports
    bool isNested = false;         // it lies in that of another report
    bool xmlWeb = false;           // the browser assembles it
    bool isTemplate = false;       // it shows what the definition says in place of the data
    std::u16string namePrefix;     // of its controls
    bool positionedLayout = true;  // objects keep their places; false: they stand in the cells of a table
    bool gridLayout = false;       // all bands share such a table
    int tabIndexBase = 0;
    int pageSize = 0, pageFirstRow = 0;  // rows; 0: all are on one page
    std::uint32_t generationId = 0;      // names this state of the report when the page sends something back
    int session = 0, sessionPage = 0;    // that name the files of the page
    HtmlGenSwitches switches;

    // Addresses
    std::u16string resourceBase;
    std::array<Text, scriptGroupCount> libraryFiles;
    Text userFile;
    const VX_HTML_LINK* selfLink = nullptr;  // where the page sends what people do
    bool encodeSelfLinkArgs = true;

    // The address of a script or picture file below the resource base; nothing without a name.
    std::optional<std::u16string> JoinUrl(std::u16string_view file) const;

    bool isIE() const { return browser.isIE(); }
    bool isNetscape() const { return browser.isNetscape(); }
    bool isOldNetscape() const { return browser.isOldNetscape(); }
    // It shows fields that take no input as such.
    bool isModern() const { return isNetscape() ? browser.version >= 5 : javaScript40; }
};

CvxWebGenArgs webGenArgsOf(VX_INSTANCE& instance);

bool takesChanges(VX_INSTANCE& instance);            // of people, on its pages
bool isPassword(VX_INSTANCE& instance, int column);  // its values never stand in a page

const HtmlGenSettings& htmlGenOf(const VX_INSTANCE& instance);  // also of a report whose definition has none

// What the report keeps for its pages, with the number of rows that one shows.
WebPage& pageOf(VX_INSTANCE& instance);
std::uint32_t startPage(VX_INSTANCE& instance);  // one that comes back with a context; its number
