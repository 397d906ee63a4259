// Rich text reports: their settings, the parts of their document, and its fields.
#include "engine/model/rich_text.h"
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"

using enum Form;
using enum Then;

namespace {

constexpr By live = By::describe | By::modify;

constexpr AttributeOptions textStyle{.styles = Styles::richText, .ignoredElsewhere = true};
constexpr Attribute richTextRows[] = {
    {"backcolor", at<&RichTextSettings::backColor>, number, relayoutNow, textStyle},
    {"inputfieldbackcolor", at<&RichTextSettings::inputFieldBackColor>, number, relayoutNow, textStyle},
    {"initialfile", at<&RichTextSettings::initialFile>, quoted, nothing, {.refuse = live}},
    {"headerfooter",
     at<&RichTextSettings::headerFooter>,
     yesNo,
     nothing,
     {.refuse = By::modify, .styles = Styles::richText}},
    {"popmenu", at<&RichTextSettings::popMenu>, yesNo, relayoutNow, textStyle},
    {"readonly", at<&RichTextSettings::readOnly>, yesNo, relayoutNow, textStyle},
    {"displayonly", at<&RichTextSettings::readOnly>, yesNo, relayoutNow, textStyle},
    {"tabbar", at<&RichTextSettings::tabBar>, yesNo, relayoutNow, textStyle},
    {"toolbar", at<&RichTextSettings::toolBar>, yesNo, relayoutNow, textStyle},
    {"rulerbar", at<&RichTextSettings::rulerBar>, yesNo, relayoutNow, textStyle},
    {"tabsvisible", at<&RichTextSettings::tabsVisible>, yesNo, relayoutNow, textStyle},
    {"returnsvisible", at<&RichTextSettings::returnsVisible>, yesNo, relayoutNow, textStyle},
    {"spacesvisible", at<&RichTextSettings::spacesVisible>, yesNo, relayoutNow, textStyle},
    {"inputfieldnamesvisible", at<&RichTextSettings::inputFieldNamesVisible>, yesNo, relayoutNow, textStyle},
    {"inputfieldsvisible", at<&RichTextSettings::inputFieldsVisible>, yesNo, relayoutNow, textStyle},
    {"wordwrap", at<&RichTextSettings::wordWrap>, yesNo, relayoutNow, textStyle},
    {"pictureframe", at<&RichTextSettings::pictureFrame>, yesNo, relayoutNow, textStyle},
};
constexpr WrittenItem richTextOrder[] = {
    {" inputfieldbackcolor=@", When::always},
    {" backcolor=@ ", When::always},
    {" headerfooter=@", When::no},
    {" popmenu=@", When::no},
    {" wordwrap=@", When::no},
    " inputfieldnamesvisible=@",
    " inputfieldsvisible=@",
    " pictureframe=@",
    " tabsvisible=@",
    " returnsvisible=@",
    " spacesvisible=@",
    " tabbar=@",
    " rulerbar=@",
    " toolbar=@",
    " displayonly=@",
    " initialfile=@ ",
};

// A rich text report has no bands. In its definition, the statements for header, detail and footer have only one
// attribute, the text of this part of the document.
constexpr AttributePlace textItself{[](void* owner, Purpose) { return owner; }, Holds::text};
constexpr Attribute partRows[] = {{"text", textItself, quoted}};
constexpr WrittenItem partOrder[] = {{"text=@", When::always}};

// The fields of a rich text report are read like columns and computed fields, but have no position and no font of their
// own, because the text determines both. The text refers to a field by its name. That is the name of the column, unless
// the definition gives the field another name.
void writeFieldName(std::u16string& out, Subject subject, const AttributeEntry&) {
    const auto& column = *as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    if (column.name != subject.instance.table->column(column.column).name)
        out += u"name=" + wordOrQuoted(column.name) + u" ";
}
constexpr AttributeGroup fieldStyleGroups[] = {{"", itself, editStyleTable}};
constexpr WrittenItem fieldStyleOrder[] = {"style."};
const AttributeTable fieldStyleTable{"field", {}, fieldStyleGroups, fieldStyleOrder};

// The edit style of a field is only written if it is not the one that the column itself would have.
void writeFieldStyle(std::u16string& out, Subject subject, const AttributeEntry&) {
    auto& field = *as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    VX_GOB_COLUMN assumed;
    settleEditStyle(assumed, subject.instance.table->column(field.column));
    const auto styleOf = [&](VX_GOB& column) {
        std::u16string text;
        writeAttributes(text, subjectOf(subject.instance, &column, fieldStyleTable));
        return text;
    };
    if (const std::u16string style = styleOf(field); style != styleOf(assumed)) out += style;
}
constexpr Attribute columnFieldRows[] = {
    {"name", at<&VX_GOB::name>, word, nothing, {.write = writeFieldName}},
    {"style", itself, own, nothing, {.refuse = By::compile | live, .write = writeFieldStyle}},
};
constexpr AttributeGroup columnFieldGroups[] = {{"", itself, columnTable}};
constexpr WrittenItem columnFieldOrder[] = {
    "id",
    "name",
    "width",
    "alignment",
    "format",
    "visible",
    "tabsequence",
    {"lineremove", When::always},
    {"multiline", When::always},
    {"width.autosize", When::always},
    "protect",
    "accelerator",
    "style",
};
constexpr AttributeGroup computeFieldGroups[] = {{"", itself, computeTable}};
constexpr WrittenItem computeFieldOrder[] = {
    "name=@",
    {" lineremove=@ ", When::always},
    {"multiline", When::always},
    {"width.autosize", When::always},
    "width",
    "alignment",
    "format",
    "expression",
    "visible",
};

}  // namespace

const AttributeTable richTextTable{"richtext.", richTextRows, {}, richTextOrder};
const AttributeTable documentPartTable{"part", partRows, {}, partOrder};
const AttributeTable columnFieldTable{"column", columnFieldRows, columnFieldGroups, columnFieldOrder};
const AttributeTable computeFieldTable{"compute", {}, computeFieldGroups, computeFieldOrder};
