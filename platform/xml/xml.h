// XML documents: read, walked, made and written.
//
// Names are as they stand in the text, with their prefix; declarations of namespaces are attributes like others.
// Reading never opens another file: entities from outside and document types by their address stay what they are.
//
//     CvxXML fruits;
//     XmlNode root = fruits.makeRoot(u"fruits");
//     root.addElement(u"fruit").addText(u"Apple");
//     fruits.SaveFile("fruits.xml", u"UTF-8");
#pragma once

#include "platform/text/text.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The namespace of "xsi:nil" and of what documents say about their schemas
inline constexpr std::u16string_view schemaInstanceNamespace = u"http://www.w3.org/2001/XMLSchema-instance";

class FinishedText;
struct _xmlNode;
struct _xmlDoc;
struct XmlSource;

struct XmlAttribute {
    Text name, value;
};

// Browsers take a page for HTML: there "<br />" is closed, but "<div/>" is not.
enum class XmlForm : std::uint8_t { document, page };

// A place in a document, as long as that lives. An empty one is none, and has nothing.
class XmlNode {
public:
    enum class Kind : std::uint8_t {
        none = 0,
        element = 1,
        text = 3,
        cdata = 4,
        instruction = 7,
        comment = 8,
    };

    XmlNode() : node_(nullptr) {}
    explicit operator bool() const { return node_ != nullptr; }
    friend bool operator==(const XmlNode&, const XmlNode&) = default;

    // Read
    Kind kind() const;  // none for what is not named above
    Text name() const;  // of an element; the target of an instruction
    Text value() const;
    XmlNode parent() const;
    XmlNode firstChild() const;
    XmlNode lastChild() const;
    XmlNode next() const;
    XmlNode previous() const;
    std::vector<XmlAttribute> attributes() const;
    Text attribute(std::u16string_view name) const;  // not given when there is none
    Text text() const;                               // the first text in an element; not given when there is none
    std::vector<XmlNode> elements(std::u16string_view name) const;  // below, in the order of the document

    // Change. What is added stands behind the other children; texts never become one, and may be empty.
    XmlNode addElement(std::u16string_view name) const;
    XmlNode insertElement(std::u16string_view name) const;  // before them
    void addText(std::u16string_view text) const;
    void addCData(std::u16string_view text) const;
    void addComment(std::u16string_view text) const;
    void addInstruction(std::u16string_view target, std::u16string_view data) const;
    void setAttribute(std::u16string_view name, std::u16string_view value) const;  // one that exists keeps its place
    void removeAttribute(std::u16string_view name) const;
    void remove() const;  // from the document; nobody may use it then

    // To a place in any document: before a child, or behind all. They answer the node there.
    XmlNode copyTo(XmlNode parent, bool withChildren, XmlNode before = {}) const;
    XmlNode moveTo(XmlNode parent, XmlNode before = {}) const;

    // Nothing changes any more in the children behind this one, or in all when there is none: they are kept as the text
    // that they will be, for the most part outside of memory. Nobody may use them then, nor copy them from a document.
    void finishChildren(XmlNode behind, XmlForm form = XmlForm::document) const;

private:
    friend class CvxXML;
    friend class XmlReader;
    explicit XmlNode(_xmlNode* node) : node_(node) {}
    void add(_xmlNode* child, XmlNode before = {}) const;

    _xmlNode* node_;
};

class CvxXML {
public:
    explicit CvxXML(XmlForm form = XmlForm::document);
    ~CvxXML();
    CvxXML(const CvxXML&) = delete;
    CvxXML& operator=(const CvxXML&) = delete;

    // False: GetErrorText() tells why.
    bool LoadText(std::u16string_view text);
    bool LoadFile(const std::string& path);              // in whatever encoding it is
    const Text& GetErrorText() const { return error_; }  // a line for each mistake

    // What stands before the root. Parts that are empty are left out; without a version there is no declaration.
    Text version, encoding, standalone;
    struct DocumentType {
        Text name, publicId, systemId, internalSubset;
    } documentType;  // none without a name

    XmlNode root() const;
    XmlNode makeRoot(std::u16string_view name);
    XmlNode beforeRoot() const;  // comments and instructions there are its children, and the root
    void addCommentBeforeRoot(std::u16string_view text);
    void addInstructionBeforeRoot(std::u16string_view target, std::u16string_view data);

    // Indented when it is to have white space. A character that the encoding lacks is written by its number.
    std::u16string SaveText(bool withWhitespace = false) const;
    bool SaveFile(const std::string& path, std::u16string_view encodingName, bool withWhitespace = false) const;
    std::u16string savePage() const;  // the root alone

    // What belongs to a document and is none itself, like its DTD, in the encodings that documents have
    static bool WriteTextFile(std::u16string_view text, const std::string& path, std::u16string_view encodingName);

private:
    bool load(XmlSource source);
    void use(_xmlDoc* document);

    _xmlDoc* document_ = nullptr;
    std::unique_ptr<FinishedText> finished_;  // none in a page
    Text error_;
};

bool isXmlName(std::u16string_view name);

// Pages call characters by names that no other document knows: "&nbsp;". The parser reads their numbers.
std::u16string withNumberedCharacters(std::u16string_view page);
