// The style sheet of a page, which stands in a file of its own.
//
//     .webVX_fruit_0,.webVX_fruit_1{color:#000000;font:10pt "Arial";…}      a look, which elements share
//     .webVX_fruit_0{position:absolute;left:0.100in;…}                       the place of each
//
// Rules stay in order, since the later of two counts. Reports within the page write into the same sheet.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

struct StyleProperty {
    std::u16string name, value;
};
using StyleProperties = std::vector<StyleProperty>;

// The properties of a rule. What a template says of one holds instead, and an empty value there means none.
class Declarations {
public:
    explicit Declarations(StyleProperties overrides = {}) : overrides_(std::move(overrides)) {}
    void add(std::u16string_view property, std::u16string_view value);
    std::u16string take();  // with what only the template has

private:
    StyleProperties overrides_;
    std::u16string text_;
};

// As they stand in a text. What is none ends them.
StyleProperties readDeclarations(std::u16string_view text);

class StyleRules {
public:
    // Elements may come again with every group, or row of a parent. False when one looks different then: it has to say
    // so itself.
    bool addElement(std::u16string_view selector, const std::u16string& look, const std::u16string& place,
                    bool mayComeAgain);
    void addPlace(std::u16string_view selector, std::u16string_view declarations);

    // The lines between the columns of a grid, all as high as the page
    void addGridLine(std::u16string_view selector);
    void setGridHeight(std::u16string_view selectors, std::u16string_view height);  // empty: of the outermost report

    std::string cssText() const;        // nothing but ASCII, as browsers take it for the text of the page around it
    std::u16string asDocument() const;  // of XML, for programs

private:
    struct Rule {
        std::u16string selectors, declarations;
        std::u16string places;  // all rules until the next look, as they are written
    };
    template <class Visit>
    void forEachRule(Visit visit) const;  // selectors and declarations

    std::vector<Rule> rules_ = std::vector<Rule>(1);
    std::unordered_map<std::u16string, std::size_t> looks_;
    std::unordered_map<std::u16string, std::u16string> known_;  // declarations of elements that may come again
    std::u16string gridLines_, gridHeight_;
};

std::u16string classSelector(std::u16string_view name);
std::u16string idSelector(std::u16string_view name);
