/*
 * Turns the data of a report into an XML document and, if the settings ask for it, describes the
 * document with a schema or DTD. Each entry point makes its own VX_XML_RENDER_CONTEXT, which
 * carries the settings through all steps. For a document, the kind and location of the metadata
 * are settled first, then render() fills the document and embeds the description unless it belongs
 * in a file of its own. Schemas and DTDs are built from the template, not from the rows.
 */
#include "engine/export/save_xml.h"

#include "engine/data/data.h"
#include "engine/export/xml/metadata.h"
#include "engine/export/xml/parser.h"
#include "engine/model/evaluation_row.h"
#include "platform/text/unicode.h"

#include <filesystem>
#include <span>

namespace {

// Leaves out the DTD if the template names its own document type.
void dropNeedlessDtd(VX_XML_RENDER_CONTEXT& context) {
    // An XML document can have only one document type declaration. This changes the context, so it
    // must run before anything else looks at `metadata`.
    const CVX_ExportDataXMLTemplate* const used = context.used;
    const bool saysItself = used && (used->publicId.given() || used->systemId.given() || used->internalSubset.given());
    if (context.metadata == MetadataType::dtd && saysItself) context.metadata = MetadataType::none;
}

// Adds the schema or DTD to the document itself, unless it is saved in another file.
void addMetadata(VX_XML_RENDER_CONTEXT& context, CvxXML& document) {
    if (context.metadata == MetadataType::none || context.savesMetadata) return;
    const std::unique_ptr<CvxXML> shape = context.loadTemplate();
    // Without a template the document simply stays without a description; render() still succeeds.
    if (!shape) return;
    if (context.metadata == MetadataType::schema) {
        const XmlNode schema = document.root().insertElement(u"xs:schema");
        startSchema(context, schema, true);
        writeSchema(context, *shape, schema);
    } else if (document.documentType.internalSubset.empty()) {
        // Reached only if rendering left the internal subset empty, so one that is already there
        // is kept.
        document.documentType.internalSubset = Text(dtdOf(context, *shape));
    }
}

// The rows are brought up to date before row 0 becomes current and the walk begins. The metadata
// comes last, because a schema is inserted below the root that renderXml() makes.
bool render(VX_XML_RENDER_CONTEXT& context, CvxXML& document) {
    VX_INSTANCE& instance = context.instance;
    bringRowsUpToDate(instance);
    const EvaluationRow scope(instance, 0);
    const RowWalk walk(instance);
    if (context.metadata == MetadataType::schema) vxDescribeDataSource(context);
    if (!renderXml(context, &document)) return false;
    addMetadata(context, document);
    return true;
}

// Sets the kind of metadata itself, so a caller gets a schema even if the report is set to a DTD
// or to none. Returns null if there is no template.
std::unique_ptr<CvxXML> schemaDocument(VX_XML_RENDER_CONTEXT& context) {
    context.metadata = MetadataType::schema;
    const std::unique_ptr<CvxXML> shape = context.loadTemplate();
    if (!shape) return nullptr;
    auto schema = std::make_unique<CvxXML>();
    schema->version = u"1.0";
    if (context.used) schema->encoding = context.used->encoding;
    startSchema(context, schema->makeRoot(u"xs:schema"), false);
    writeSchema(context, *shape, schema->root());
    return schema;
}

// The declaration names the default encoding if none is given, so whoever writes the text to a
// file must use the same fallback.
std::u16string dtdFile(VX_XML_RENDER_CONTEXT& context, std::u16string_view encoding) {
    const std::unique_ptr<CvxXML> shape = context.loadTemplate();
    if (!shape) return {};
    return u"<?xml version=\"1.0\" encoding=\"" + std::u16string(encoding.empty() ? defaultXmlEncoding : encoding) +
           u"\"?>" + dtdOf(context, *shape);
}

// Makes the name of the document from that of the file: "my orders.2024.xml" becomes my_orders. Returns an empty text
// if elements can't have this name.
Text nameOfDocument(const std::filesystem::path& path) {
    std::string name = path.filename().string();
    // Cuts at the first dot; without one, find() returns the largest number and min() keeps the
    // whole name. "2024 orders.xml" becomes 2024_orders, which is refused because XML names can't
    // begin with a digit.
    name.resize(std::min(name.size(), name.find('.')));
    std::ranges::replace(name, ' ', '_');
    const Text text = fromUtf8(name);
    return isXmlName(text) ? text : Text();
}

}  // namespace

Expected<int> vxSaveAsXML(VX_INSTANCE& instance, const SaveTask& task) {
    const std::filesystem::path path = task.path;
    VX_XML_RENDER_CONTEXT context(instance);
    if (context.name.empty()) context.name = nameOfDocument(path);
    dropNeedlessDtd(context);
    const bool isBeside = context.metadata != MetadataType::none && context.savesMetadata;
    std::filesystem::path beside = path;
    // Only the last extension changes: "my orders.2024.xml" gets "my orders.2024.xsd" beside it.
    beside.replace_extension(context.metadata == MetadataType::schema ? ".xsd" : ".dtd");
    // Set before rendering, and without the folder, so the reference still holds if both files are
    // moved together.
    if (isBeside) context.metadataLocation = fromUtf8(beside.filename().string());

    CvxXML document;
    if (!render(context, document)) return Status::failed;
    if (!document.SaveFile(task.path, document.encoding, context.withWhitespace)) return Status::failed;
    // From here on the document is already on disk, even if writing its schema or DTD fails.
    if (!isBeside) return 1;
    if (context.metadata == MetadataType::dtd)
        return CvxXML::WriteTextFile(dtdFile(context, document.encoding), beside.string(),
                                     document.encoding.empty() ? defaultXmlEncoding : document.encoding.view())
                   ? Expected(1)
                   : Status::failed;
    const std::unique_ptr<CvxXML> schema = schemaDocument(context);
    // The document and its schema are written in the same encoding. If the document does not name its encoding, the
    // schema must not name one either, because it could name a different encoding.
    if (schema && document.encoding.empty()) schema->encoding = Text();
    return schema && schema->SaveFile(beside.string(), document.encoding, context.withWhitespace) ? Expected(1)
                                                                                                  : Status::failed;
}

std::u16string vxDescribeDataXML(VX_INSTANCE& instance) {
    VX_XML_RENDER_CONTEXT context(instance);
    dropNeedlessDtd(context);
    // There is no file here, so the location comes from the name in the context: both "orders" and
    // "orders.v2" give "orders.xsd" for a schema. The description itself is not part of the
    // returned text.
    if (context.metadata != MetadataType::none && context.savesMetadata) {
        const std::u16string_view ending = context.metadata == MetadataType::schema ? u".xsd" : u".dtd";
        const std::u16string_view name = context.name.view();
        context.metadataLocation = Text(std::u16string(name.substr(0, name.rfind(u'.'))) + std::u16string(ending));
    }
    CvxXML document;
    return render(context, document) ? document.SaveText(context.withWhitespace) : std::u16string();
}

std::u16string vxDescribeDataXMLSchema(VX_INSTANCE& instance) {
    VX_XML_RENDER_CONTEXT context(instance);
    const std::unique_ptr<CvxXML> schema = schemaDocument(context);
    return schema ? schema->SaveText(context.withWhitespace) : std::u16string();
}

std::u16string vxDescribeDataXMLDTD(VX_INSTANCE& instance) {
    VX_XML_RENDER_CONTEXT context(instance);
    return dtdFile(context, {});
}
