// Reads a page that a designer has changed, and applies the changes to the elements of new pages.
//
// The designer begins with the page that vxBuildXHTMLTemplate() makes, which shows one row. The changed page is the
// template. Its elements are found by the names that the report gives them. They can have other attributes and styles,
// and even be another kind of control: radio buttons instead of a check box, or a text field instead of a list.
#pragma once

#include "engine/web/xhtml/style_rules.h"
#include "platform/xml/xml.h"

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

// What ApplyTemplate() needs to replace a check box with radio buttons, or radio buttons with a check box.
struct ChoiceInRow {
    Text value;                   // the value in this row, for radio buttons; if null, it is taken from the check box
    std::u16string buttonEvents;  // event handlers, as attributes
    std::function<std::u16string(const Text& on, const Text& off)> boxEvents;
};

class CVX_XHTMLTemplateParser {
public:
    // Reads the template. Returns false if the text is not a page that a report made. errorText() may then contain the
    // reason.
    bool Parse(std::u16string_view page);
    const Text& errorText() const { return document_.GetErrorText(); }
    // Returns the name of the report's client object.
    const std::u16string& GetObjectName() const { return objectName_; }

    // Chooses the part of the template for the next element. Lines and bands are found by a number, as in "band_0", and
    // other objects by their own names.
    void SetContext(std::u16string_view name);
    StyleProperties ParseStyle() const;
    // Whether the chosen element has an id in the template, or a class that differs from its name. A web designer adds
    // these so that a style sheet can set the style of the element.
    bool IsStyledInTemplate() const;

    // Applies the template to an element and to everything in it.
    void ApplyTemplate(XmlNode made, const ChoiceInRow& choice = {}) const;

private:
    enum Match : std::uint8_t { byName, bySource, byId, byAny };
    using Elements = std::unordered_map<std::u16string, XmlNode>;

    void note(XmlNode element);
    XmlNode find(Match match, const std::u16string& name) const;
    bool apply(XmlNode element, std::u16string& name, const ChoiceInRow& choice) const;

    CvxXML document_;
    std::array<Elements, byAny + 1> elements_;
    std::u16string objectName_, current_;
};
