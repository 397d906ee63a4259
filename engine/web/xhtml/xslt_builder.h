// Divides a page into two documents: the data of its rows, and an XSLT style sheet with which the browser makes the
// page again.
//
//     <webVX>                                       <xsl:template match="webVX"> the page around the bands
//         <band_header row="0">…</band_header>      <xsl:template match="band_header">
//         <detail row="0">                          <xsl:template match="detail"> every row, in the order of @row
//             <webVX_fruit>Apple</webVX_fruit>      <xsl:template match="webVX_fruit"> the field that shows it
//
// If the user can sort the rows, the root contains the number of the first row (first="0"). If there are bands between
// the groups, rows are sorted within their group. Then each row of the second group contains group="1", each row of the
// third one group="2", and so on. Rows of the first group have no such attribute.
//
// Rows share their templates. If an element differs from those of other rows in more than its data, it is a variant:
// <webVX_fruit variant="2"> has a template of its own, which all similar rows share.
//
// Some facts can't be seen from the elements of the page. The page adds them as attributes, the marks, which are not
// copied into the style sheet:
//
//     row="3"              the row of a band. Events refer to it as {@row+0}, those of its objects as {../@row+0}
//     __krband="detail"    a detail band
//     valueishtml="1"      the content is markup
//     unlisted="1"         an option that not all rows have
//     sortedby="1234.5"    the value by which a text such as 1,234.50 is sorted
//
//     xslt_builder.cpp     the page, its bands, and their lines, pictures and buttons
//     xslt_controls.cpp    texts, fields, lists, check boxes, radio buttons and nested reports
//     xslt_blocks.cpp      building blocks for templates
#pragma once

#include "engine/web/xhtml/xslt_blocks.h"
#include "platform/xml/xml.h"

#include <string>
#include <string_view>
#include <unordered_map>

struct XsltPage {
    std::u16string_view objectName;  // the name of the root element of the data
    int rowsPerDetail = 1;           // rows that are side by side
    bool isLabels = false;           // each label has templates of its own
    // The rows may be sorted in the browser. The style of a text or field then moves with its row.
    bool isSortable = false;
    bool bandsKeepLooks = false;  // The styles of bands depend on values, so they move with their rows, too.
    int firstRow = 0;
    bool legacyXsl = false;  // for browsers that are older than the XSLT standard
};

class CvxXSLTBuilder {
public:
    explicit CvxXSLTBuilder(const XsltPage& page);

    // Converts a band and removes it from its page. If this is done for each band as soon as it is written, a large
    // page never has to be in memory as a whole.
    void convertBand(XmlNode band);
    // Converts the page around the bands, and all bands that convertBand() has not removed from the page.
    void ConvertNode(XmlNode page);

    // Adds the address where browsers find the style sheet.
    void linkStyleSheet(std::u16string_view url);

    bool SaveStyleSheet(const std::string& path) const { return styleSheet_.SaveFile(path, u"UTF-8"); }
    bool SaveData(const std::string& path) const { return data_.SaveFile(path, u"UTF-8"); }
    std::u16string DataAsText() const { return data_.SaveText(); }
    std::u16string styleSheetAsText() const { return styleSheet_.SaveText(); }

private:
    // A template for an element. Rows share it if their elements differ only in their data.
    struct Variant {
        int number = 0;
        // The element of the style sheet that writes the tab index. It has a condition for each row.
        XmlNode tabIndexes;
    };
    using Variants = std::unordered_map<std::string, Variant>;  // by a text that describes the element without its data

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
        XmlNode data;  // the element for this control in the data
        XmlNode made;  // a new template, or null if there is one already
        Variant& variant;

        // Returns the name of a helper template, which is called by the template of this control and by no other.
        std::u16string part(std::u16string_view kind) const;
    };
    Control begin(const RowName& name, std::string look);
    void addTabIndex(const Control& control, XmlNode copy, const Text& tabIndex);
    void addRowCondition(const Control& control, std::u16string_view parameter, const Text& tabIndex);

    Variant& variantOf(const std::u16string& element, std::string look, XmlNode data);
    XmlNode addTemplate(std::u16string_view match, const Variant& variant);
    RowName nameOf(XmlNode element) const;
    RowName nameInBand(XmlNode element) const;  // for elements that the template of a band writes

    const XsltPage page_;
    CvxXML styleSheet_, data_;
    std::unordered_map<std::u16string, Variants> templates_;  // by the names of elements in the data
    XmlNode frame_, bandsIn_;  // the template of the page, and the element around its bands
    // How many groups of rows have ended. A group ends where a detail band is followed by a band of another kind.
    int groups_ = 0;

    // The band that is being converted
    XmlNode row_;  // the element for this band in the data
    bool isDetail_ = false;
    int line_ = 0;
};
