#include "engine/web/script/template.h"

#include "engine/web/script/script_text.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

constexpr char clientScript[] =
#include "client_script.inc"
    ;

bool isNameUnit(char16_t c) { return isDigit(c) || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c == u'_'; }
bool isConditionUnit(char16_t c) { return isDigit(c) || (c >= u'A' && c <= u'Z'); }

std::u16string_view takeWhile(std::u16string_view& text, bool (*belongs)(char16_t)) {
    const auto end = std::find_if_not(text.begin(), text.end(), belongs);
    const std::u16string_view taken = text.substr(0, end - text.begin());
    text.remove_prefix(taken.size());
    return taken;
}

bool accept(std::u16string_view& text, std::u16string_view word) {
    if (!text.starts_with(word)) return false;
    text.remove_prefix(word.size());
    return true;
}

void dropLineEnd(std::u16string_view& text) { accept(text, u"\r\n") || accept(text, u"\n"); }

// Copies the body of a section, and applies its conditions and arguments.
class Expansion {
public:
    Expansion(std::u16string_view body, std::u16string& out, const SH_TEMPLATE_ARGS& args)
        : rest_(body), out_(out), args_(args) {}

    void run() {
        while (!rest_.empty()) {
            const std::size_t plain = std::min(rest_.find_first_of(u"#$"), rest_.size());
            write(rest_.substr(0, plain));
            rest_.remove_prefix(plain);
            if (rest_.empty()) return;
            if (rest_[0] == u'$')
                argument();
            else if (!condition())
                write(std::exchange(rest_, rest_.substr(1)).substr(0, 1));
        }
    }

private:
    void write(std::u16string_view text) {
        if (dropped_ == 0) out_ += text;
    }

    void argument() {
        const std::u16string_view mark = rest_.substr(0, 2);
        rest_.remove_prefix(mark.size());
        if (mark.size() < 2 || mark[1] == u'$' || mark[1] == u'#')
            write(mark.substr(mark.size() - 1));
        else if (dropped_ == 0)
            out_ += args_.GetArgument(mark[1]);
    }

    bool condition() {
        if (accept(rest_, u"#ifdef ")) {
            begin(takeWhile(rest_, isConditionUnit));
            dropLineEnd(rest_);
        } else if (accept(rest_, u"#if")) {
            accept(rest_, u" ");
            begin(takeWhile(rest_, isConditionUnit));
        } else if (accept(rest_, u"#endif")) {
            end();
            dropLineEnd(rest_);
        } else if (accept(rest_, u"#eif")) {
            end();
        } else {
            return false;
        }
        return true;
    }

    // Begins a passage. If it is dropped, so are all passages within it.
    void begin(std::u16string_view name) { dropped_ += dropped_ > 0 || !args_.IsFlagSet(name); }
    void end() { dropped_ -= dropped_ > 0; }

    std::u16string_view rest_;
    std::u16string& out_;
    const SH_TEMPLATE_ARGS& args_;
    // 0 while text is written. If a passage is left out, this is 1 for the passage itself, plus 1 for each passage
    // within it that is open.
    int dropped_ = 0;
};

std::u16string withCarriageReturns(std::string_view text) {
    const Text plain = fromUtf8(text);
    std::u16string lines;
    for (const char16_t c : plain.view()) {
        if (c == u'\n') lines += u'\r';
        lines += c;
    }
    return lines;
}

}  // namespace

void CvxHTMLTemplateArgs::Reset(const Place& place) {
    row_ = place.rowText.empty() ? decimalText(place.row) : std::u16string(place.rowText);
    column_ = place.column;
    object_ = scriptName(place.object);
    for (std::u16string* text : {&a, &b, &d, &e, &s}) text->clear();
    numbers.fill(-1);
    flags.fill(false);
    autoSelect = false;
}

bool CvxHTMLTemplateArgs::IsFlagSet(std::u16string_view condition) const {
    const CvxWebGenArgs& page = *page_;
    const struct {
        std::string_view name;
        bool holds;
    } conditions[] = {
        {"inputform", page.inputForm},
        {"clientvalidation", page.clientValidation},
        {"clientevents", page.clientEvents},
        {"clientscriptable", page.clientScriptable},
        {"clientformatting", page.clientFormatting},
        {"clientcomputedfields", page.clientComputedFields},
        {"autoselect", autoSelect},
        {"javascript40", page.javaScript40},
        {"notjavascript40", !page.javaScript40},
        {"4glweb", page.switches.fourGlWeb},
        {"not4glweb", !page.switches.fourGlWeb},
        {"xmlweb", page.xmlWeb},
        {"notxmlweb", !page.xmlWeb},
        {"xmlevents", page.xmlWeb && page.clientEvents},
        {"notxmlevents", !page.xmlWeb && page.clientEvents},
    };
    // Compare only the beginning. Text after the name does not matter.
    for (const auto& [name, holds] : conditions)
        if (isWord(condition.substr(0, name.size()), name)) return holds;
    return false;
}

std::u16string CvxHTMLTemplateArgs::GetArgument(char16_t letter) const {
    if (letter >= u'0' && letter <= u'4') return decimalText(numbers[letter - u'0']);
    if (letter >= u'5' && letter <= u'9') return flags[letter - u'5'] ? u"true" : u"false";
    switch (letter) {
        case u'R':
            return row_;
        case u'C':
            return decimalText(column_);
        case u'G':
            return object_;
        case u'N':
            return std::u16string(page_->objectName.view());
        case u'A':
            return a;
        case u'B':
            return b;
        case u'D':
            return d;
        case u'E':
            return e;
        case u'S':
            return s;
        default:
            return {};
    }
}

ScriptTemplate::ScriptTemplate(std::u16string text) : text_(std::move(text)) {
    std::u16string_view rest = text_;
    const auto isSpace = [](char16_t c) { return c == u' ' || c == u'\t'; };
    for (std::size_t at = 0; (at = rest.find(u"#s", at)) != rest.npos;) {
        at += 2;
        const bool beginsLine = at == 2 || rest[at - 3] == u'\n';
        if (!beginsLine || at == rest.size() || !isSpace(rest[at])) continue;
        std::u16string_view body = rest.substr(at + 1);
        const std::u16string_view name = takeWhile(body, isNameUnit);
        if (!body.empty() && isSpace(body[0]))
            body.remove_prefix(1);
        else
            dropLineEnd(body);
        const std::size_t end = std::min(body.find(u"#es"), body.size());
        sections_.push_back({name, body.substr(0, end)});
        at = static_cast<std::size_t>(body.data() - rest.data()) + end;
    }
    std::ranges::stable_sort(sections_, {}, &Section::name);
}

void ScriptTemplate::ExpandSectionWithArgs(std::u16string_view section, std::u16string& out,
                                           const SH_TEMPLATE_ARGS& args) const {
    for (const Section& part : std::ranges::equal_range(sections_, section, {}, &Section::name))
        Expansion(part.body, out, args).run();
}

void ScriptTemplate::ExpandSection(std::u16string_view section, std::u16string& out) const {
    ExpandSectionWithArgs(section, out, SH_TEMPLATE_ARGS());
}

const ScriptTemplate& clientTemplate() {
    static const ScriptTemplate own(withCarriageReturns(clientScript));
    return own;
}
