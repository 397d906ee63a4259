// XML documents: reading, changing and writing them.
//
// Names are used as they are in the text, with their prefix. attributes() also returns the declarations of namespaces.
// Reading a document never opens another file, such as an external entity or document type.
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

// The namespace of "xsi:nil" and of the attributes that refer to schemas
inline constexpr std::u16string_view schemaInstanceNamespace = u"http://www.w3.org/2001/XMLSchema-instance";

class FinishedText;
struct _xmlNode;
struct _xmlDoc;
struct XmlSource;

struct XmlAttribute {
    Text name, value;
};

// A page is for browsers, which read it as HTML. There, "<br />" is a whole element, but "<div/>" only begins one.
enum class XmlForm : std::uint8_t { document, page };

// A node of a document. Don't use it any more after the node was removed, or after the document was destroyed or read
// again. An XmlNode can also stand for no node at all. It is then false in a condition, and all its values are empty.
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

    Kind kind() const;  // `none` for nodes of other kinds, such as a document type
    Text name() const;  // name of an element, or target of an instruction; meaningless for other nodes
    Text value() const;
    XmlNode parent() const;
    XmlNode firstChild() const;
    XmlNode lastChild() const;
    XmlNode next() const;
    XmlNode previous() const;
    std::vector<XmlAttribute> attributes() const;
    Text attribute(std::u16string_view name) const;  // null if there is none
    Text text() const;                               // value of the first child of kind `text`; null if there is none
    // All elements of this name at any depth below this one, in the order of the document.
    std::vector<XmlNode> elements(std::u16string_view name) const;

    // These functions change the node. New nodes are added after the other children. Adjacent texts stay separate, and
    // can be empty.
    XmlNode addElement(std::u16string_view name) const;
    XmlNode insertElement(std::u16string_view name) const;  // before the other children
    void addText(std::u16string_view text) const;
    void addCData(std::u16string_view text) const;
    void addComment(std::u16string_view text) const;
    void addInstruction(std::u16string_view target, std::u16string_view data) const;
    void setAttribute(std::u16string_view name, std::u16string_view value) const;  // an existing one keeps its position
    void removeAttribute(std::u16string_view name) const;
    void remove() const;  // removes the node from the document; it must not be used any more

    // These functions copy or move the node into any element, which can be in another document. They put the node
    // before the child `before`, or after all children if `before` is empty. They return the node in its new position.
    XmlNode copyTo(XmlNode parent, bool withChildren, XmlNode before = {}) const;
    XmlNode moveTo(XmlNode parent, XmlNode before = {}) const;

    // Converts the children after `behind` to text, or all children if `behind` is empty. Most of the text of a large
    // document is stored in a temporary file. Call this when the children will not change any more, and don't use them
    // afterwards. Don't copy them into another document, either, because the copy would lack the text in the file. Only
    // an HTML page (XmlForm::page) has no such file, so its text can be copied.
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

    // These functions read a document. They return false if the file can't be opened, or if there are errors, which
    // GetErrorText() describes.
    bool LoadText(std::u16string_view text);
    bool LoadFile(const std::string& path);              // in any encoding
    const Text& GetErrorText() const { return error_; }  // each error begins on a new line

    // What is written before the root. Empty parts are left out, except an empty `systemId` after a `publicId`. Without
    // a version, there is no declaration.
    Text version, encoding, standalone;
    struct DocumentType {
        Text name, publicId, systemId, internalSubset;
    } documentType;  // left out if `name` is empty

    XmlNode root() const;
    XmlNode makeRoot(std::u16string_view name);
    XmlNode beforeRoot() const;  // the parent of the root, and of comments and instructions before it
    void addCommentBeforeRoot(std::u16string_view text);
    void addInstructionBeforeRoot(std::u16string_view target, std::u16string_view data);

    // These functions write the document. `withWhitespace` indents the elements. Characters that the encoding lacks are
    // replaced by their numbers, such as "&#8364;". That is not possible in names, so SaveFile() then returns false.
    std::u16string SaveText(bool withWhitespace = false) const;
    bool SaveFile(const std::string& path, std::u16string_view encodingName, bool withWhitespace = false) const;
    std::u16string savePage() const;  // only the root

    // Writes a text that belongs to a document, such as its DTD, in any encoding that documents can have.
    static bool WriteTextFile(std::u16string_view text, const std::string& path, std::u16string_view encodingName);

private:
    bool load(XmlSource source);
    void use(_xmlDoc* document);

    _xmlDoc* document_ = nullptr;
    std::unique_ptr<FinishedText> finished_;  // null for pages
    Text error_;
};

bool isXmlName(std::u16string_view name);

// Replaces names of characters by their numbers, if HTML 4 defines these names and the XML parser does not know them.
// An HTML page can contain such names, for example "&nbsp;" for a no-break space.
std::u16string withNumberedCharacters(std::u16string_view page);
