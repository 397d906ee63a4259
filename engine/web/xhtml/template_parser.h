// A page that people have restyled: what its elements say goes over to those that the report makes.
//
// The template is the page of one row, as vxBuildXHTMLTemplate gives it. An element is found there by the name that the
// report gives it. It adds attributes and looks, and may be another kind of input: radio buttons for a check box, a
// field for a list.
#pragma once

#include "engine/web/xhtml/style_rules.h"
#include "platform/xml/xml.h"

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

// What a check box or radio buttons need to become the other
struct ChoiceInRow {
    Text value;                   // of the row; not given: the made elements tell it
    std::u16string buttonEvents;  // as attributes
    std::function<std::u16string(const Text& on, const Text& off)> boxEvents;
};

class CVX_XHTMLTemplateParser {
public:
    bool Parse(std::u16string_view page);  // false: no page that a report made, and errorText() may tell more
    const Text& errorText() const { return document_.GetErrorText(); }
    const std::u16string& GetObjectName() const { return objectName_; }  // of the report that made it

    // Before an element is made: an object by its own name, others as the template counts them.
    void SetContext(std::u16string_view name);
    StyleProperties ParseStyle() const;
    bool IsStyledInTemplate() const;  // by a style sheet that knows the element

    void ApplyTemplate(XmlNode made, const ChoiceInRow& choice = {}) const;  // and to what is in it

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
