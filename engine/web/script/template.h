// The script template: the JavaScript of web pages, in named sections. A page contains the sections that it needs, or
// loads them from files.
//
//     #s Name ... #es         a section; others with the same name continue it. Text between sections is a comment
//     #if NAME ... #eif       a passage that is only written if the condition is true
//     #ifdef NAME ... #endif  the same for whole lines, which may contain other conditions
//     $X                      the argument with this letter or digit; $$ and $# are the characters themselves
//
// The sections are in the JavaScript files of resources/client_script.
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

// The arguments of a section of the script template. Call Reset() before each section, and then set the arguments that
// it needs. The texts `a` to `s` are written as they are. So texts from users or from the database have to be escaped
// first: with scriptText() or scriptName() (script_text.h), and for an event handler also as the value of an attribute.
class CvxHTMLTemplateArgs : public SH_TEMPLATE_ARGS {
public:
    struct Place {  // in the report
        int row = -1, column = -1;
        std::u16string_view object = u"no_name";
        std::u16string_view rowText = {};  // a text for the row, instead of its number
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

// A text that consists of named sections. They can be expanded in any order.
class ScriptTemplate {
public:
    explicit ScriptTemplate(std::u16string text);
    ScriptTemplate(const ScriptTemplate&) = delete;
    ScriptTemplate& operator=(const ScriptTemplate&) = delete;

    // Appends a section, with its conditions and arguments applied. Appends nothing if there is no such section.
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
