// Templates for texts, fields, lists, check boxes, radio buttons and nested reports.
#include "engine/web/xhtml/xslt_builder.h"
#include "platform/text/unicode.h"

namespace {

using Kind = XmlNode::Kind;
constexpr std::u16string_view tabIndex = u"tabindex";

XmlNode inputIn(XmlNode wrapper) {
    XmlNode child = wrapper.firstChild();
    while (child && child.name() != u"input") child = child.next();
    return child;
}

// Returns the name of the tab index attribute if the tab index can differ from row to row, otherwise an empty text.
// Such an attribute is not copied into the template. Instead, addRowCondition() writes a condition for each row.
std::u16string_view ofRows(const RowName& name) { return name.isNumbered() ? tabIndex : u""; }

// Adds a line break if the text begins with one. Most browsers read the result of the style sheet as HTML, and drop the
// first line break in a text area.
void addLineBreak(XmlNode field) {
    const XmlNode condition = addXsl(
        field, u"if",
        {{u"test", u"starts-with(text(), '\n') and not(contains(system-property('xsl:vendor'), 'Transformiix'))"}});
    addXsl(condition, u"text").addText(u"\n");
}

}  // namespace

void CvxXSLTBuilder::convertControl(XmlNode control) {
    buildTemplate(control);
    const Text order = control.attribute(u"sortedby");
    if (const XmlNode data = row_.lastChild(); order.given() && data.text() != order)
        data.setAttribute(u"sortedby", order);
}

void CvxXSLTBuilder::buildTemplate(XmlNode control) {
    const Text tag = control.name();
    if (tag == u"input") return BuildEditTemplate(control);
    if (tag == u"select") return BuildDropDownListTemplate(control);
    const Text type = control.attribute(u"valueishtml").given() ? Text() : inputIn(control).attribute(u"type");
    if (type == u"checkbox") return BuildCheckBoxTemplate(control);
    if (type == u"radio") return BuildRadioButtonsTemplate(control);
    BuildTextTemplate(control);
}

CvxXSLTBuilder::Control CvxXSLTBuilder::begin(const RowName& name, std::string look) {
    const std::u16string element = elementName(name.base);
    const XmlNode data = row_.addElement(element);
    Variant& variant = variantOf(element, std::move(look), data);
    if (variant.number > 0) return {name, data, {}, variant};
    variant.number = static_cast<int>(templates_[element].size());
    const XmlNode made = addTemplate(element, variant);
    if (name.isNumbered()) addXsl(made, u"param", {{u"name", u"pagerow"}});
    return {name, data, made, variant};
}

std::u16string CvxXSLTBuilder::Control::part(std::u16string_view kind) const {
    std::u16string called = elementName(name.base) + std::u16string(kind);
    if (variant.number > 1) appendNumber(called, variant.number);
    return called;
}

// Tab indexes

// Adds the tab index of a row, with a condition that tests the number of the row. For every row, the browser tests all
// these conditions. So after the first hundred rows, each further hundred conditions are enclosed in an outer one. If
// the outer condition is false, the browser skips the hundred conditions in it.
void CvxXSLTBuilder::addRowCondition(const Control& control, std::u16string_view parameter, const Text& index) {
    constexpr int hundred = 100;
    const auto conditionFor = [&](XmlNode holder, std::u16string test, int number) {
        appendNumber(test, number);
        const XmlNode last = holder.lastChild();
        return last.attribute(u"test") == test ? last : addXsl(holder, u"if", {{u"test", test}});
    };
    const std::u16string row = u'$' + std::u16string(parameter);
    XmlNode holder = control.variant.tabIndexes;
    if (line_ >= hundred) holder = conditionFor(holder, u"floor(" + row + u" div 100)=", line_ / hundred);
    conditionFor(holder, row + u'=', line_).addText(index);
}

void CvxXSLTBuilder::addTabIndex(const Control& control, XmlNode copy, const Text& index) {
    if (!control.name.isNumbered() || !index.given()) return;
    if (control.made) control.variant.tabIndexes = addAttribute(copy, tabIndex);
    addRowCondition(control, u"pagerow", index);
}

// Texts, which may be links

void CvxXSLTBuilder::BuildTextTemplate(XmlNode text) {
    const RowName name = nameOf(text);
    const XmlNode link = text.firstChild().name() == u"a" ? text.firstChild() : XmlNode();
    const XmlNode holder = link ? link : text, first = holder.firstChild();
    const bool isMarkup = holder.attribute(u"valueishtml").given() || first.kind() == Kind::element;
    std::string look = isMarkup ? "markup" : "text";
    appendTag(look, text, name, {ofRows(name)});
    if (link) appendTag(look, link, name, {u"href"});
    for (XmlNode child = isMarkup ? XmlNode() : first.next(); child; child = child.next())
        appendLook(look, child, name);

    const Control control = begin(name, std::move(look));
    if (link) control.data.setAttribute(u"href", link.attribute(u"href"));
    for (XmlNode child = first; child; child = isMarkup ? child.next() : XmlNode()) child.copyTo(control.data, true);
    const XmlNode block = control.made ? copyElement(text, control.made, name, {ofRows(name)}) : XmlNode();
    addTabIndex(control, block, text.attribute(tabIndex));
    if (!control.made) return;
    const XmlNode copy = link ? copyElement(link, block, name, {u"href"}) : block;
    if (link) addAttributeFrom(copy, u"href", u"@href");
    if (text.name() == u"textarea" && !page_.legacyXsl) addLineBreak(copy);
    isMarkup ? addXsl(copy, u"copy-of", {{u"select", u"node()"}}) : addXsl(copy, u"value-of", {{u"select", u"text()"}});
    for (XmlNode child = isMarkup ? XmlNode() : first.next(); child; child = child.next()) copyWhole(child, copy, name);
}

// Fields

void CvxXSLTBuilder::BuildEditTemplate(XmlNode input) {
    const RowName name = nameOf(input);
    const Text value = input.attribute(u"value");
    std::string look = value.given() ? "value" : "";
    appendTag(look, input, name, {u"value", ofRows(name)});
    const Control control = begin(name, std::move(look));
    control.data.addText(value);
    const XmlNode copy = control.made ? copyElement(input, control.made, name, {u"value", ofRows(name)}) : XmlNode();
    if (copy && value.given()) addAttributeFrom(copy, u"value", u"text()");
    addTabIndex(control, copy, input.attribute(tabIndex));
}

// Drop-down lists. The template contains the options that all rows have. If the value of a row is not among them, the
// list in this row has an additional option for the value, which is made from the data of the row.

void CvxXSLTBuilder::BuildDropDownListTemplate(XmlNode select) {
    const RowName name = nameOf(select);
    std::string look;
    appendTag(look, select, name, {ofRows(name)});
    XmlNode selected;
    for (XmlNode option = select.firstChild(); option; option = option.next()) {
        if (!selected && option.attribute(u"selected").given()) selected = option;
        if (option.attribute(u"unlisted").given()) continue;
        appendTag(look, option, name, {u"selected"});
        look += toUtf8(option.firstChild().value());
    }
    const Control control = begin(name, std::move(look));
    if (selected) control.data.addText(selected.attribute(u"value"));
    if (selected.attribute(u"unlisted").given()) control.data.setAttribute(u"unlisted", selected.firstChild().value());
    const XmlNode copy = control.made ? copyElement(select, control.made, name, {ofRows(name)}) : XmlNode();
    addTabIndex(control, copy, select.attribute(tabIndex));
    if (!control.made) return;

    const std::u16string options = control.part(u"_option");
    const XmlNode call = addXsl(copy, u"call-template", {{u"name", options}});
    addXsl(call, u"with-param", {{u"name", u"elect"}, {u"select", u"text()"}});
    const XmlNode list = addXsl(styleSheet_.root(), u"template", {{u"name", options}});
    addXsl(list, u"param", {{u"name", u"elect"}});
    for (XmlNode option = select.firstChild(); option; option = option.next()) {
        if (option.attribute(u"unlisted").given()) continue;
        const XmlNode made = copyElement(option, list, name, {u"selected"});
        addMarkWhen(made, u"not(@unlisted) and $elect=" + xpathText(option.attribute(u"value")), u"selected");
        for (XmlNode child = option.firstChild(); child; child = child.next()) copyWhole(child, made, name);
    }
    const XmlNode own = addXsl(list, u"if", {{u"test", u"@unlisted"}}).addElement(u"option");
    addAttributeFrom(own, u"value", u"$elect");
    addAttribute(own, u"selected").addText(u"selected");
    addXsl(own, u"value-of", {{u"select", u"@unlisted"}});
}

// Check boxes and radio buttons. The data contains the value of the box or button that is checked. It is empty if none
// is checked.

void CvxXSLTBuilder::BuildCheckBoxTemplate(XmlNode wrapper) {
    const RowName name = nameOf(wrapper);
    const XmlNode box = inputIn(wrapper);
    std::string look;
    appendTag(look, wrapper, name);
    for (XmlNode child = wrapper.firstChild(); child; child = child.next())
        child == box ? appendTag(look, box, name, {u"checked", ofRows(name)}) : appendLook(look, child, name);
    const Control control = begin(name, std::move(look));
    if (box.attribute(u"checked").given()) control.data.addText(box.attribute(u"value"));
    const XmlNode copy = control.made ? copyElement(wrapper, control.made, name) : XmlNode();
    for (XmlNode child = wrapper.firstChild(); child; child = child.next()) {
        if (child != box) {
            if (copy) copyWhole(child, copy, name);
            continue;
        }
        const XmlNode made = copy ? copyElement(box, copy, name, {u"checked", ofRows(name)}) : XmlNode();
        addTabIndex(control, made, box.attribute(tabIndex));
        if (made) addMarkWhen(made, u"text()=" + xpathText(box.attribute(u"value")), u"checked");
    }
}

// All radio buttons of a field have the same tab index. It differs from row to row, so the style sheet has a condition
// for each row, which adds the tab index of this row. These conditions are in a template of their own, which each
// button calls.
void CvxXSLTBuilder::BuildRadioButtonsTemplate(XmlNode wrapper) {
    const RowName name = nameOf(wrapper);
    const Text index = inputIn(wrapper).attribute(tabIndex);
    std::string look;
    appendTag(look, wrapper, name);
    Text chosen;
    for (XmlNode child = wrapper.firstChild(); child; child = child.next()) {
        if (child.name() != u"input") {
            appendLook(look, child, name);
            continue;
        }
        appendTag(look, child, name, {u"checked", ofRows(name)});
        if (!chosen.given() && child.attribute(u"checked").given()) chosen = child.attribute(u"value");
    }
    const Control control = begin(name, std::move(look));
    if (chosen.given()) control.data.addText(chosen);
    const std::u16string indexes = control.part(u"_tabindex");
    const bool hasIndexes = name.isNumbered() && index.given();
    if (control.made && hasIndexes) {
        control.variant.tabIndexes = addXsl(styleSheet_.root(), u"template", {{u"name", indexes}});
        addXsl(control.variant.tabIndexes, u"param", {{u"name", u"tabrow"}});
    }
    if (hasIndexes) addRowCondition(control, u"tabrow", index);
    if (!control.made) return;
    const XmlNode copy = copyElement(wrapper, control.made, name);
    for (XmlNode child = wrapper.firstChild(); child; child = child.next()) {
        if (child.name() != u"input") {
            copyWhole(child, copy, name);
            continue;
        }
        const XmlNode button = copyElement(child, copy, name, {u"checked", ofRows(name)});
        if (hasIndexes) {
            const XmlNode call = addXsl(addAttribute(button, tabIndex), u"call-template", {{u"name", indexes}});
            addXsl(call, u"with-param", {{u"name", u"tabrow"}, {u"select", u"$pagerow"}});
        }
        addMarkWhen(button, u"text()=" + xpathText(child.attribute(u"value")), u"checked");
    }
}
