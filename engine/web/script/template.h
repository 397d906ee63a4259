// The client script template: the JavaScript of web pages, in named sections. A page takes the sections that it needs.
//
//   #s Name ... #es         a section, over one line or many, or a further part of one; what stands between sections is
//                           for the reader
//   #if NAME ... #eif       a passage that a condition keeps
//   #ifdef NAME ... #endif  lines that a condition keeps; they may hold other conditions
//   $X                      what the arguments give for this letter; $$ and $# are the characters themselves
//
// The sections lie in resources/client_script, in files of JavaScript.
#pragma once

#include "engine/web/gen_args.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

struct SH_TEMPLATE_ARGS {
    virtual ~SH_TEMPLATE_ARGS() = default;
    virtual bool IsFlagSet(std::u16string_view /*condition*/) const { return false; }
    virtual std::u16string GetArgument(char16_t /*letter*/) const { return {}; }
};

// Reset it before each section, then set the letters that the section needs. Texts stand in scripts as they are: what
// comes from people or data goes through scriptText() first (script_text.h).
class CvxHTMLTemplateArgs : public SH_TEMPLATE_ARGS {
public:
    struct Place {  // in the report
        int row = -1, column = -1;
        std::u16string_view object = u"no_name";
        std::u16string_view rowText = {};  // in place of the number
    };
    explicit CvxHTMLTemplateArgs(const CvxWebGenArgs& page) : page_(&page) { Reset({}); }

    void Reset(const Place& place);

    bool IsFlagSet(std::u16string_view condition) const override;
    std::u16string GetArgument(char16_t letter) const override;

    std::u16string a, b, d, e, s;  // $A $B $D $E $S
    std::array<int, 5> numbers{};  // $0 to $4
    std::array<bool, 5> flags{};   // $5 to $9
    bool autoSelect = false;       // AUTOSELECT

private:
    const CvxWebGenArgs* page_;
    int column_ = -1;        // $C
    std::u16string row_;     // $R
    std::u16string object_;  // $G
};

// Any text of that form; the sections may be asked for in any order.
class ScriptTemplate {
public:
    explicit ScriptTemplate(std::u16string text);
    ScriptTemplate(const ScriptTemplate&) = delete;
    ScriptTemplate& operator=(const ScriptTemplate&) = delete;

    // Appends nothing for a section that there is not.
    void ExpandSectionWithArgs(std::u16string_view section, std::u16string& out, const SH_TEMPLATE_ARGS& args) const;
    void ExpandSection(std::u16string_view section, std::u16string& out) const;

private:
    struct Section {
        std::u16string_view name, body;
    };
    const std::u16string text_;
    std::vector<Section> sections_;
};

const ScriptTemplate& clientTemplate();  // the engine's own, whose lines end in CR LF
