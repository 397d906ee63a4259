// A page as two documents: the data of its rows, and a style sheet that makes the page of them again.
//
//     <webVX>                                       <xsl:template match="webVX"> the page around the bands
//         <band_header row="0">…</band_header>      <xsl:template match="band_header">
//         <detail row="0">                          <xsl:template match="detail"> every row, in the order of @row
//             <webVX_fruit>Apple</webVX_fruit>      <xsl:template match="webVX_fruit"> the field that shows it
//
// Where people can sort, the root says which row comes first, and rows the group they stay in: first="0", group="1".
//
// Rows share their templates. Where an element of a row differs from others in more than its data, the data says so:
// <webVX_fruit variant="2"> has a template of its own, which all rows like it share.
//
// The page marks what its elements cannot tell by themselves, and the marks stay behind:
//
//     row="3"              the row of a band. Its events say {@row+0}, those of its objects {../@row+0}
//     __krband="detail"    the band of a row
//     valueishtml="1"      the content is markup
//     unlisted="1"         an option that only this row has
//     sortedby="1234.5"    what a text like 1,234.50 comes in order by
//
//     xslt_builder.cpp     the page, its bands, and what stands still in them
//     xslt_controls.cpp    what shows the data
//     xslt_blocks.cpp      what templates are made of
#pragma once

#include "engine/web/xhtml/xslt_blocks.h"
#include "platform/xml/xml.h"

#include <string>
#include <string_view>
#include <unordered_map>

struct XsltPage {
    std::u16string_view objectName;  // the root of the data
    int rowsPerDetail = 1;           // rows that stand side by side
    bool isLabels = false;           // each of them an element of its own
    bool isSortable = false;         // by people, in the browser. Rows keep their looks, and where
    bool bandsKeepLooks = false;     // their bands depend on values, these do, too
    int firstRow = 0;
    bool legacyXsl = false;  // for browsers from before the standard
};

class CvxXSLTBuilder {
public:
    explicit CvxXSLTBuilder(const XsltPage& page);

    // A large page need not wait for its end: its bands go as soon as they are written.
    void convertBand(XmlNode band);
    void ConvertNode(XmlNode page);  // with the bands that it still has

    void linkStyleSheet(std::u16string_view url);  // where browsers find it

    bool SaveStyleSheet(const std::string& path) const { return styleSheet_.SaveFile(path, u"UTF-8"); }
    bool SaveData(const std::string& path) const { return data_.SaveFile(path, u"UTF-8"); }
    std::u16string DataAsText() const { return data_.SaveText(); }
    std::u16string styleSheetAsText() const { return styleSheet_.SaveText(); }

private:
    // A template that rows with equal elements share.
    struct Variant {
        int number = 0;
        XmlNode tabIndexes;  // with a condition for each row
    };
    using Variants = std::unordered_map<std::string, Variant>;  // by how the element looks without its data

    void convertFrame(XmlNode element, XmlNode copy);
    void fillBand(XmlNode band, XmlNode copy);
    void addAddresses(XmlNode element, const RowName& name);

    void convertControl(XmlNode control);
    void buildTemplate(XmlNode control);
    void BuildTextTemplate(XmlNode text);
    void BuildEditTemplate(XmlNode input);
    void BuildDropDownListTemplate(XmlNode select);
    void BuildCheckBoxTemplate(XmlNode wrapper);
    void BuildRadioButtonsTemplate(XmlNode wrapper);

    struct Control {
        RowName name;
        XmlNode data;  // its element there
        XmlNode made;  // a new template; none: there is one already
        Variant& variant;

        std::u16string part(std::u16string_view kind) const;  // the name of a template that only this one calls
    };
    Control begin(const RowName& name, std::string look);
    void addTabIndex(const Control& control, XmlNode copy, const Text& tabIndex);
    void addRowCondition(const Control& control, std::u16string_view parameter, const Text& tabIndex);

    Variant& variantOf(const std::u16string& element, std::string look, XmlNode data);
    XmlNode addTemplate(std::u16string_view match, const Variant& variant);
    RowName nameOf(XmlNode element) const;
    RowName nameInBand(XmlNode element) const;  // of what stands still there

    const XsltPage page_;
    CvxXML styleSheet_, data_;
    std::unordered_map<std::u16string, Variants> templates_;  // by the elements of the data
    XmlNode frame_, bandsIn_;  // the template of the page, and the element around its bands
    int groups_ = 0;           // rows that follow each other, without another band between them

    // The band that is being converted
    XmlNode row_;  // of the data
    bool isDetail_ = false;
    int line_ = 0;
};
