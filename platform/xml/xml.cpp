/*
 * Builds, changes and writes XML trees of libxml2. A CvxXML owns the tree, while an XmlNode is
 * only a pointer into it, so removing a node or successfully loading another document leaves old
 * handles dangling. Saving writes the prolog from the fields of CvxXML and then sends the other
 * top-level nodes through a chain: Writer makes UTF-8, FinishedText::Reader handles the finished
 * parts, Encoder converts the result, and a Take function stores it. Parts that are complete can
 * be turned into text early with finishChildren().
 */
#include "platform/xml/xml.h"

#include "platform/files/output_file.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "platform/xml/finished_text.h"
#include "platform/xml/markup.h"
#include "platform/xml/page_text.h"
#include "platform/xml/parser.h"

#include <libxml/parserInternals.h>
#include <libxml/tree.h>
#include <libxml/valid.h>
#include <libxml/xmlsave.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <span>

namespace {

// The pointer lasts only as long as the string. A temporary lives until the end of the full
// expression, so the result can be passed to a call but not stored.
const xmlChar* bytesOf(const std::string& utf8) { return reinterpret_cast<const xmlChar*>(utf8.c_str()); }
Text textOf(const xmlChar* utf8) { return utf8 ? fromUtf8(reinterpret_cast<const char*>(utf8)) : Text(); }

// Whether a character is not allowed in XML documents, not even as a number such as "&#1;".
bool isForbidden(char16_t character) {
    return (character < u' ' && character != u'\t' && character != u'\n' && character != u'\r') ||
           character == 0xFFFE || character == 0xFFFF;
}

std::string allowed(std::u16string_view text) {
    // Each forbidden unit becomes one U+FFFD. This also covers the null character, which would
    // otherwise end the text early in bytesOf().
    if (std::ranges::none_of(text, isForbidden)) return toUtf8(text);
    std::u16string replaced(text);
    std::ranges::replace_if(replaced, isForbidden, u'\uFFFD');
    return toUtf8(replaced);
}

// Returns where the finished parts of a document are stored (finished_text.h). Null for an HTML page (XmlForm::page),
// and for a document that an XmlReader reads.
FinishedText* finishedIn(const xmlDoc& document) { return static_cast<FinishedText*>(document._private); }
bool isPage(const xmlDoc& document) { return !finishedIn(document); }

// Inserts a space into each `mark` in a text. Otherwise the comment or instruction around the text could end there.
std::string without(std::u16string_view text, std::string_view mark) {
    std::string plain = allowed(text);
    // The search goes on right behind the first character of the mark, so overlapping marks are
    // found too: "a---b" becomes "a- --b" and then "a- - -b".
    for (std::size_t at = 0; (at = plain.find(mark, at)) != std::string::npos; ++at) plain.insert(at + 1, 1, ' ');
    // A hyphen at the end would run into the closing mark of the comment.
    if (mark == "--" && plain.ends_with('-')) plain += ' ';
    return plain;
}

bool hasName(const xmlAttr& attribute, std::string_view wanted) {
    const std::string_view name = reinterpret_cast<const char*>(attribute.name);
    // setAttribute() stores a new name whole, such as "xsi:nil", with no namespace. The parser
    // splits it into the prefix "xsi" and the name "nil", for which the lengths must add up: 3 + 1
    // + 3 = 7.
    if (!attribute.ns || !attribute.ns->prefix) return name == wanted;
    const std::string_view prefix = reinterpret_cast<const char*>(attribute.ns->prefix);
    return wanted.size() == prefix.size() + 1 + name.size() && wanted.starts_with(prefix) && wanted.ends_with(name);
}

// Finds an attribute by its name with the prefix, such as "xsi:nil". The functions of libxml2 would look for a
// namespace instead of the prefix.
xmlAttr* attributeOf(const xmlNode& element, std::string_view name) {
    xmlAttr* attribute = element.properties;
    while (attribute && !hasName(*attribute, name)) attribute = attribute->next;
    return attribute;
}

Text valueOf(const xmlAttr& attribute) {
    const xmlNode* const first = attribute.children;
    // A single text node can be read directly. Other values, for example with entity references in
    // them, consist of several nodes, which xmlNodeListGetString() joins into a string that must
    // be freed here.
    if (first && !first->next && first->type == XML_TEXT_NODE) return textOf(first->content);
    xmlChar* const value = xmlNodeListGetString(attribute.doc, attribute.children, 1);
    const Text text = value ? textOf(value) : Text(u"");
    xmlFree(value);
    return text;
}

std::string nameOf(const xmlChar* name, const xmlNs* space) {
    std::string whole;
    if (space && space->prefix) whole = std::string(reinterpret_cast<const char*>(space->prefix)) + ':';
    return whole + reinterpret_cast<const char*>(name);
}

// Reads the declaration into `document`, and returns the text after it.
std::u16string_view takeDeclaration(std::u16string_view text, CvxXML& document) {
    text = withoutLeading(text, u'\uFEFF');
    const std::size_t end = text.find(u"?>");
    // The space matters: without it, an instruction such as "xml-stylesheet" would be taken for
    // the declaration.
    if (!text.starts_with(u"<?xml ") || end == text.npos) return text;
    const std::u16string_view declaration = text.substr(0, end);
    const auto valueOf = [&](std::u16string_view name) {
        const std::size_t at = declaration.find(name);
        const std::size_t open = at == declaration.npos ? at : declaration.find_first_of(u"\"'", at);
        const std::size_t close = open == declaration.npos ? open : declaration.find(declaration[open], open + 1);
        return close == declaration.npos ? Text() : Text(declaration.substr(open + 1, close - open - 1));
    };
    document.version = valueOf(u"version");
    document.encoding = valueOf(u"encoding");
    document.standalone = valueOf(u"standalone");
    return text.substr(end + 2);
}

using Take = FinishedText::Take;

// Passes on what libxml2 writes, piece by piece, until take() returns false. If there is not enough memory, libxml2
// leaves out a part and goes on. Only its last error shows that.
class Pieces {
protected:
    // The last error outlives the call that caused it. Clear it here, so that hadRoom() does not
    // see an error from earlier work.
    explicit Pieces(Take take) : take_(std::move(take)) { xmlResetLastError(); }
    Pieces(const Pieces&) = delete;
    Pieces& operator=(const Pieces&) = delete;

    static int takePiece(void* pieces, const char* bytes, int size) {
        Pieces& self = *static_cast<Pieces*>(pieces);
        // After the first false, take_ is not called again, and -1 reports the failure to libxml2.
        self.works_ = self.works_ && self.take_({bytes, static_cast<std::size_t>(size)});
        return self.works_ ? size : -1;
    }
    static bool hadRoom() {
        const xmlError* const last = xmlGetLastError();
        return !last || last->code != XML_ERR_NO_MEMORY;
    }

    const Take take_;
    bool works_ = true;
};

class Writer : Pieces {
public:
    // The pointer is cast to Pieces first, because takePiece() casts the void pointer back to
    // exactly that type. The declaration is left out, as prologOf() writes it.
    Writer(Take take, const char* encoding, bool indents)
        : Pieces(std::move(take)),
          context_(xmlSaveToIO(takePiece, nullptr, static_cast<Pieces*>(this), encoding,
                               XML_SAVE_NO_DECL | (indents ? XML_SAVE_FORMAT : 0))) {
        works_ = context_ != nullptr;
    }
    ~Writer() { finish(); }

    void add(const xmlNode* node) {
        if (context_) xmlSaveTree(context_, const_cast<xmlNode*>(node));
    }
    bool finish() {
        // xmlSaveClose() still passes on buffered bytes, so works_ is read only after it. The
        // exchange lets the destructor call finish() again without closing twice.
        if (xmlSaveCtxt* context = std::exchange(context_, nullptr))
            works_ = xmlSaveClose(context) >= 0 && works_ && hadRoom();
        return works_;
    }

private:
    xmlSaveCtxt* context_;
};

// Converts a document from UTF-8 to another encoding. Characters that this encoding lacks are replaced by their
// numbers, if possible.
class Encoder : Pieces {
public:
    Encoder(Take take, const std::string& encoding)
        : Pieces(std::move(take)),
          markup_(encoding),
          output_(encoding == "UTF-8" ? nullptr
                                      : xmlOutputBufferCreateIO(takePiece, nullptr, static_cast<Pieces*>(this),
                                                                xmlFindCharEncodingHandler(encoding.c_str()))) {
        // Having no output is normal for UTF-8, whose pieces go straight to take_. For another
        // encoding it is a failure.
        works_ = output_ || encoding == "UTF-8";
    }
    ~Encoder() { finish(); }

    bool add(std::string_view utf8) {
        if (!output_) return works_ && take_(utf8);
        const std::optional<std::string> text = markup_.prepared(utf8);
        works_ = works_ && text;
        return works_ && xmlOutputBufferWrite(output_, static_cast<int>(text->size()), text->data()) >= 0;
    }
    bool finish() {
        if (xmlOutputBuffer* output = std::exchange(output_, nullptr))
            works_ = xmlOutputBufferClose(output) >= 0 && works_ && hadRoom();
        return works_;
    }

private:
    XmlMarkup markup_;
    xmlOutputBuffer* output_;
};

std::string quoted(const Text& text) {
    // A text with a double quote gets single quotes, because neither the declaration nor a
    // document type can escape a quote.
    const char quote = text.view().find(u'"') == std::u16string_view::npos ? '"' : '\'';
    return quote + toUtf8(text) + quote;
}

}  // namespace

// Nodes

XmlNode::Kind XmlNode::kind() const {
    switch (node_ ? node_->type : XML_DOCUMENT_NODE) {
        case XML_ELEMENT_NODE:
            return Kind::element;
        case XML_TEXT_NODE:
            return Kind::text;
        case XML_CDATA_SECTION_NODE:
            return Kind::cdata;
        case XML_PI_NODE:
            return Kind::instruction;
        case XML_COMMENT_NODE:
            return Kind::comment;
        default:
            return Kind::none;
    }
}

Text XmlNode::name() const {
    return node_ && node_->name ? fromUtf8(nameOf(node_->name, kind() == Kind::element ? node_->ns : nullptr)) : Text();
}
Text XmlNode::value() const {
    if (!node_ || kind() == Kind::element) return {};
    if (node_->type != XML_ENTITY_REF_NODE) return textOf(node_->content);
    xmlChar* const meant = xmlNodeGetContent(node_);  // empty if the entity is the content of another file
    const Text text = textOf(meant);
    xmlFree(meant);
    return text;
}
XmlNode XmlNode::parent() const { return XmlNode(node_ ? node_->parent : nullptr); }
XmlNode XmlNode::firstChild() const { return XmlNode(node_ ? node_->children : nullptr); }
XmlNode XmlNode::lastChild() const { return XmlNode(node_ ? node_->last : nullptr); }
XmlNode XmlNode::next() const { return XmlNode(node_ ? node_->next : nullptr); }
XmlNode XmlNode::previous() const { return XmlNode(node_ ? node_->prev : nullptr); }

std::vector<XmlAttribute> XmlNode::attributes() const {
    std::vector<XmlAttribute> attributes;
    if (kind() != Kind::element) return attributes;
    // The parser keeps namespace declarations apart from the attributes. They are listed too, so
    // that copyTo() carries them over.
    for (const xmlNs* space = node_->nsDef; space; space = space->next) {
        const std::string prefix = space->prefix ? ":" + std::string(reinterpret_cast<const char*>(space->prefix)) : "";
        attributes.push_back({fromUtf8("xmlns" + prefix), textOf(space->href)});
    }
    for (const xmlAttr* attribute = node_->properties; attribute; attribute = attribute->next)
        attributes.push_back({fromUtf8(nameOf(attribute->name, attribute->ns)), valueOf(*attribute)});
    return attributes;
}

Text XmlNode::attribute(std::u16string_view name) const {
    const xmlAttr* const found = kind() == Kind::element ? attributeOf(*node_, toUtf8(name)) : nullptr;
    return found ? valueOf(*found) : Text();
}

Text XmlNode::text() const {
    for (XmlNode child = firstChild(); child; child = child.next())
        if (child.kind() == Kind::text) return child.value();
    return {};
}

std::vector<XmlNode> XmlNode::elements(std::u16string_view name) const {
    std::vector<XmlNode> found;
    // Walks the tree in document order without recursion, so deep nesting costs no stack. Elements
    // inside a match are searched too.
    for (XmlNode at = firstChild(); at;) {
        if (at.kind() == Kind::element && at.name() == name) found.push_back(at);
        if (const XmlNode below = at.firstChild()) {
            at = below;
            continue;
        }
        while (!at.next() && at.parent() != *this) at = at.parent();
        // At this point `at` either has a next sibling or is the last direct child, whose missing
        // sibling ends the loop.
        at = at.next();
    }
    return found;
}

// Adds a child. xmlAddChild() can't be used, because it joins adjacent texts, and so copies them again and again.
void XmlNode::add(_xmlNode* child, XmlNode before) const {
    if (!child) return;
    // add() owns the child from here on, so without a parent it must be freed.
    if (!node_) return xmlFreeNode(child);
    if (child->doc != node_->doc) xmlSetTreeDoc(child, node_->doc);
    child->parent = node_;
    // Between a and c, with `before` at c, a new b gets a as its previous and c as its next node.
    // Without `before` it goes to the end. The child must already be unlinked, since its old
    // neighbours are not touched.
    child->next = before.node_;
    child->prev = before ? before.node_->prev : node_->last;
    (child->prev ? child->prev->next : node_->children) = child;
    (child->next ? child->next->prev : node_->last) = child;
}

XmlNode XmlNode::addElement(std::u16string_view name) const {
    if (!node_) return {};
    // The name goes in whole, with any prefix, and without a namespace. libxml2 then writes it as
    // it stands.
    xmlNode* const element = xmlNewDocNode(node_->doc, nullptr, bytesOf(toUtf8(name)), nullptr);
    add(element);
    return XmlNode(element);
}
XmlNode XmlNode::insertElement(std::u16string_view name) const {
    if (!node_) return {};
    xmlNode* const element = xmlNewDocNode(node_->doc, nullptr, bytesOf(toUtf8(name)), nullptr);
    add(element, firstChild());
    return XmlNode(element);
}
void XmlNode::addText(std::u16string_view text) const {
    if (node_) add(xmlNewDocText(node_->doc, bytesOf(allowed(text))));
}
void XmlNode::addCData(std::u16string_view text) const {
    if (!node_) return;
    const std::string content = allowed(text);
    // The content may contain "]]>", because libxml2 splits it there into two sections when it
    // writes.
    add(xmlNewCDataBlock(node_->doc, bytesOf(content), static_cast<int>(content.size())));
}
void XmlNode::addComment(std::u16string_view text) const {
    if (node_) add(xmlNewDocComment(node_->doc, bytesOf(without(text, "--"))));
}
void XmlNode::addInstruction(std::u16string_view target, std::u16string_view data) const {
    if (node_) add(xmlNewDocPI(node_->doc, bytesOf(toUtf8(target)), bytesOf(without(data, "?>"))));
}

void XmlNode::setAttribute(std::u16string_view name, std::u16string_view value) const {
    if (kind() != Kind::element) return;
    const std::string wanted = toUtf8(name);
    xmlAttr* const there = attributeOf(*node_, wanted);
    if (!there) {
        xmlNewProp(node_, bytesOf(wanted), bytesOf(allowed(value)));
        return;
    }
    // Only the value is exchanged, so the attribute keeps its place and its namespace.
    xmlFreeNodeList(there->children);
    there->children = there->last = xmlNewDocText(node_->doc, bytesOf(allowed(value)));
    there->children->parent = reinterpret_cast<xmlNode*>(there);
}

void XmlNode::removeAttribute(std::u16string_view name) const {
    if (kind() != Kind::element) return;
    if (xmlAttr* const there = attributeOf(*node_, toUtf8(name))) xmlRemoveProp(there);
}

void XmlNode::remove() const {
    if (!node_) return;
    xmlUnlinkNode(node_);
    xmlFreeNode(node_);
}

// Copies the node. Its name keeps the prefix, which then refers to the namespace that the target document declares for
// it.
XmlNode XmlNode::copyTo(XmlNode parent, bool withChildren, XmlNode before) const {
    if (!node_ || !parent) return {};
    if (kind() != Kind::element) {
        // The name xmlStringTextNoenc marks text that is already markup. xmlDocCopyNode() keeps
        // this name; a new text would lose it and be escaped again.
        const bool isPlain = kind() == Kind::text && node_->name != xmlStringTextNoenc;
        xmlNode* const copy = isPlain && isPage(*node_->doc)
                                  ? xmlNewDocText(parent.node_->doc, bytesOf(allowed(value())))
                                  : xmlDocCopyNode(node_, parent.node_->doc, 1);
        parent.add(copy, before);
        return XmlNode(copy);
    }
    // The copy holds its whole name, as in addElement(), so it does not point to a namespace of
    // the old document.
    xmlNode* const copy = xmlNewDocNode(parent.node_->doc, nullptr, bytesOf(toUtf8(name())), nullptr);
    parent.add(copy, before);
    for (const XmlAttribute& attribute : attributes())
        xmlNewProp(copy, bytesOf(toUtf8(attribute.name)), bytesOf(allowed(attribute.value)));
    for (XmlNode child = withChildren ? firstChild() : XmlNode(); child; child = child.next())
        child.copyTo(XmlNode(copy), true);
    return XmlNode(copy);
}

XmlNode XmlNode::moveTo(XmlNode parent, XmlNode before) const {
    if (!node_ || !parent) return {};
    // A document that was read owns the names of its nodes. So a node can't be moved into or out of such a document. It
    // is copied instead, and then removed from its old place.
    if (node_->doc->dict != parent.node_->doc->dict) {
        // The old node is freed after this, so callers must go on with the returned handle.
        const XmlNode copy = copyTo(parent, true, before);
        remove();
        return copy;
    }
    xmlUnlinkNode(node_);
    parent.add(node_, before);
    return *this;
}

// Replaces the children after `behind`, or all children if it is null, by one text that holds
// their markup, and frees their nodes. Handles to them are dangling afterwards. `behind` must be a
// child of this node.
void XmlNode::finishChildren(XmlNode behind, XmlForm form) const {
    xmlNode* const first = behind ? behind.node_->next : node_ ? node_->children : nullptr;
    if (!first) return;
    std::string text;
    Writer writer([&](std::string_view piece) { return text += piece, true; }, "UTF-8", false);
    for (xmlNode* node = first; node;) {
        form == XmlForm::page ? appendPageNode(text, *node) : writer.add(node);
        xmlNode* const done = std::exchange(node, node->next);
        xmlUnlinkNode(done);
        xmlFreeNode(done);
    }
    // The writer buffers its output, so `text` is complete only after this.
    writer.finish();
    // keep() takes the markup and returns the text that stands in the tree for it. writeDocument()
    // later gives the same FinishedText to its Reader.
    if (FinishedText* const finished = finishedIn(*node_->doc); finished && form == XmlForm::document)
        text = finished->keep(std::move(text));
    if (behind && behind.node_->name == xmlStringTextNoenc) {
        // If `behind` was finished in the same way, try to extend it instead of adding another
        // node. An empty result means that the two stay apart.
        const std::string both = FinishedText::joined(reinterpret_cast<const char*>(behind.node_->content), text);
        if (!both.empty()) return xmlNodeSetContent(behind.node_, bytesOf(both));
    }
    xmlNode* const kept = xmlNewDocText(node_->doc, bytesOf(text));
    kept->name = xmlStringTextNoenc;  // written without escaping its characters again
    add(kept);
}

// Documents

CvxXML::CvxXML(XmlForm form) : finished_(form == XmlForm::page ? nullptr : std::make_unique<FinishedText>()) {
    // finished_ is already set here, as members are initialized before the body, and use() hands
    // it to the document. A page has none, which is how isPage() tells it.
    use(xmlNewDoc(nullptr));
}
CvxXML::~CvxXML() { xmlFreeDoc(document_); }

void CvxXML::use(_xmlDoc* document) {
    xmlFreeDoc(std::exchange(document_, document));
    document->_private = finished_.get();
}

bool CvxXML::load(XmlSource source) {
    XmlTree tree = parseXml(source);
    error_ = fromUtf8(source.mistakes);
    if (!tree) return false;
    // writeDocument() skips the DTD node, so prologOf() needs these values to write the document
    // type.
    if (const xmlDtd* type = tree->intSubset)
        documentType = {textOf(type->name), textOf(type->ExternalID), textOf(type->SystemID), {}};
    use(tree.release());
    return true;
}

bool CvxXML::LoadText(std::u16string_view text) { return load(XmlSource::ofText(takeDeclaration(text, *this))); }
bool CvxXML::LoadFile(const std::string& path) { return load(XmlSource::ofFile(path)); }

XmlNode CvxXML::root() const { return XmlNode(xmlDocGetRootElement(document_)); }
// xmlDoc begins with the same fields as xmlNode, including the links to children and siblings, so
// add() can treat the document as a parent.
XmlNode CvxXML::beforeRoot() const { return XmlNode(reinterpret_cast<xmlNode*>(document_)); }

XmlNode CvxXML::makeRoot(std::u16string_view name) {
    xmlNode* const made = xmlNewDocNode(document_, nullptr, bytesOf(toUtf8(name)), nullptr);
    // xmlDocSetRootElement() returns the old root, which no longer belongs to the document and
    // must be freed.
    xmlFreeNode(xmlDocSetRootElement(document_, made));
    return XmlNode(made);
}

void CvxXML::addCommentBeforeRoot(std::u16string_view text) {
    xmlNode* const comment = xmlNewDocComment(document_, bytesOf(without(text, "--")));
    // Placing each comment directly before the root keeps the order of the calls. If there is no
    // root yet, it goes to the end, and makeRoot() puts the root behind it.
    if (const XmlNode root = this->root())
        xmlAddPrevSibling(root.node_, comment);
    else
        beforeRoot().add(comment);
}
void CvxXML::addInstructionBeforeRoot(std::u16string_view target, std::u16string_view data) {
    xmlNode* const instruction = xmlNewDocPI(document_, bytesOf(toUtf8(target)), bytesOf(without(data, "?>")));
    if (const XmlNode root = this->root())
        xmlAddPrevSibling(root.node_, instruction);
    else
        beforeRoot().add(instruction);
}

namespace {

std::string prologOf(const CvxXML& document) {
    std::string text;
    const auto add = [&](const char* name, const Text& value) {
        if (!value.empty()) text += std::string(" ") + name + "=" + quoted(value);
    };
    // Without a version there is no declaration, even if an encoding is set. The encoding named
    // here comes from the document, while SaveFile() chooses the bytes by its own argument, so the
    // two must match.
    if (!document.version.empty()) {
        text = "<?xml";
        add("version", document.version);
        add("encoding", document.encoding);
        add("standalone", document.standalone);
        text += "?>\n";
    }
    const CvxXML::DocumentType& documentType = document.documentType;
    if (!documentType.name.empty()) {
        text += "<!DOCTYPE " + toUtf8(documentType.name);
        // After PUBLIC the grammar demands a system identifier too, so it is written even if it is
        // empty.
        if (!documentType.publicId.empty())
            text += " PUBLIC " + quoted(documentType.publicId) + ' ' + quoted(documentType.systemId);
        else if (!documentType.systemId.empty())
            text += " SYSTEM " + quoted(documentType.systemId);
        if (!documentType.internalSubset.empty()) text += " [" + toUtf8(documentType.internalSubset) + ']';
        text += ">\n";
    }
    return text;
}

}  // namespace

namespace {

// Returns an encoding by its name. If the name does not say the byte order, converters write a byte order mark before
// each piece of the document. So choose little-endian here.
std::string encodingCalled(std::u16string_view name) {
    // For example, "utf-16" becomes "UTF-16LE", and an empty name becomes "UTF-8".
    const std::string encoding = name.empty() ? "UTF-8" : toUtf8(upperCase(Text(name)));
    return encoding == "UTF-16" || encoding == "UTF-32" ? encoding + "LE" : encoding;
}
// Encodes the beginning of a file. Returns std::nullopt if the encoding is unknown, or if a name in this text, such as
// the name of an element, has a character that the encoding lacks.
std::optional<std::string> encodedBegin(std::u16string_view text, const std::string& encoding) {
    if (!XmlMarkup(encoding).prepared(toUtf8(text))) return {};
    // With the byte order in its name, the converter writes no mark, so it is added once here.
    const std::u16string_view mark = encoding.starts_with("UTF-16") ? u"\uFEFF" : u"";
    return encodeXmlText(std::u16string(mark).append(text), encoding);
}

bool writeDocument(const CvxXML& document, const xmlDoc& nodes, const std::string& encoding, bool withWhitespace,
                   const Take& take) {
    const FinishedText none;
    const FinishedText& finished = isPage(nodes) ? none : *finishedIn(nodes);
    const std::string prolog = prologOf(document);
    const auto lineEnd = encodeXmlText(u"\n", encoding);
    // An unknown encoding ends the work before anything is written, so lineEnd can be used below
    // without a check.
    const auto begin = encodedBegin(fromUtf8(prolog), encoding);
    if (!begin || !take(*begin)) return false;
    for (const xmlNode* node = nodes.children; node; node = node->next) {
        if (node->type == XML_DTD_NODE) continue;
        // Data flows from the writer through the reader to the encoder, and each is declared after
        // the one it feeds. So on an early return the writer is destroyed first, and its last
        // bytes still find the others alive.
        Encoder encoder(take, encoding);
        const Take encode = [&](std::string_view piece) { return encoder.add(piece); };
        FinishedText::Reader reader(finished, encode);
        Writer writer([&](std::string_view piece) { return reader.add(piece); }, "UTF-8", withWhitespace);
        writer.add(node);
        // The writer must finish first, because its last bytes still go into the encoder.
        if (!writer.finish() || !encoder.finish()) return false;
        // With a comment and a root, one line break is written between them, and withWhitespace
        // adds one after the root.
        if ((node->next || withWhitespace) && !take(*lineEnd)) return false;
    }
    return true;
}

}  // namespace

std::u16string CvxXML::SaveText(bool withWhitespace) const {
    std::string utf8;
    writeDocument(*this, *document_, "UTF-8", withWhitespace,
                  [&](std::string_view piece) { return utf8 += piece, true; });
    std::u16string text;
    appendFromUtf8(text, utf8);
    return text;
}

bool CvxXML::SaveFile(const std::string& path, std::u16string_view encodingName, bool withWhitespace) const {
    const std::string encoding = encodingCalled(encodingName);
    // This check comes before OutputFile::replace(), so an unknown encoding name does not touch
    // the path.
    if (!encodeXmlText(u"", encoding)) return false;
    const std::unique_ptr<OutputFile> file = OutputFile::replace(path);
    const auto take = [&](std::string_view piece) { return file->write(std::as_bytes(std::span(piece))); };
    return file && writeDocument(*this, *document_, encoding, withWhitespace, take) && file->finish();
}

bool CvxXML::WriteTextFile(std::u16string_view text, const std::string& path, std::u16string_view encodingName) {
    const std::string encoding = encodingCalled(encodingName);
    // The text is encoded in full before the file is opened. If that fails, no file is begun.
    const auto bytes = encodedBegin(text, encoding);
    const std::unique_ptr<OutputFile> file = bytes ? OutputFile::replace(path) : nullptr;
    return file && file->write(std::as_bytes(std::span(*bytes))) && file->finish();
}

std::u16string CvxXML::savePage() const {
    std::string utf8;
    if (const XmlNode root = this->root()) appendPageNode(utf8, *root.node_);
    std::u16string text;
    appendFromUtf8(text, utf8);
    return text;
}

// The 0 forbids spaces around the name. A colon is allowed, so "xsi:nil" passes, but an empty name
// does not.
bool isXmlName(std::u16string_view name) { return xmlValidateName(bytesOf(toUtf8(name)), 0) == 0; }
