// The style sheet of a page, which is published as a file.
//
//     .webVX_fruit_0,.webVX_fruit_1{color:#000000;font:10pt "Arial";…}      a style that elements share
//     .webVX_fruit_0{position:absolute;left:0.100in;…}                       the position of each element
//
// Rules keep their order, because a later one overrides those before it. Nested reports write into the same style
// sheet.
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

// The properties of a rule. `overrides` are the properties that the template of the page sets. They replace the values
// of add(). If an override has an empty value, the rule does not get this property.
class Declarations {
public:
    explicit Declarations(StyleProperties overrides = {}) : overrides_(std::move(overrides)) {}
    void add(std::u16string_view property, std::u16string_view value);
    // Returns the properties as text. The last ones are those of `overrides` that were never added with add().
    std::u16string take();

private:
    StyleProperties overrides_;
    std::u16string text_;
};

// Reads declarations such as "color:red; width:1in". Stops at the first one without a colon.
StyleProperties readDeclarations(std::u16string_view text);

class StyleRules {
public:
    // Adds the style and position of an element. With `mayComeAgain`, the element can occur several times, for example
    // in each group or in each row of a parent report. Returns false if its style or position was different before.
    // Then both have to be written into the element itself.
    bool addElement(std::u16string_view selector, const std::u16string& look, const std::u16string& place,
                    bool mayComeAgain);
    void addPlace(std::u16string_view selector, std::u16string_view declarations);

    // Adds a line between two columns of a grid. All lines are as high as the page.
    void addGridLine(std::u16string_view selector);
    // Sets the height of the lines between columns. For a nested report, `selectors` selects its lines. For the
    // outermost report, `selectors` is empty.
    void setGridHeight(std::u16string_view selectors, std::u16string_view height);

    // Returns the style sheet as text. It contains only ASCII characters, because browsers assume that it has the same
    // encoding as the page.
    std::string cssText() const;
    // Returns the rules as XML, for programs.
    std::u16string asDocument() const;

private:
    struct Rule {
        std::u16string selectors, declarations;
        std::u16string places;  // rules with the positions of elements, as text; written after this rule
    };
    template <class Visit>
    void forEachRule(Visit visit) const;  // calls visit(selectors, declarations)

    std::vector<Rule> rules_ = std::vector<Rule>(1);
    std::unordered_map<std::u16string, std::size_t> looks_;
    // The declarations of elements that can occur several times, by selector. They show whether an element looks the
    // same when it comes again.
    std::unordered_map<std::u16string, std::u16string> known_;
    std::u16string gridLines_, gridHeight_;
};

std::u16string classSelector(std::u16string_view name);
std::u16string idSelector(std::u16string_view name);
