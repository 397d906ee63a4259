/*
 * Builds the declarations of an XML schema by walking the template, and finds out the type and
 * nullability of each text on the way. writeSchema() first makes sure that the columns are
 * described in `context.source`, then walks down from the root. Elements with children are
 * declared during the walk. Texts are gathered in `leaves_` and declared after it. A nested report
 * runs through writeSchema() again with its own context but the same `schema` node, so a name may
 * already be declared there. Types come from the database's description first, then from the
 * report's columns and expressions.
 */
#include "engine/data/database/connection.h"
#include "engine/data/database/result.h"
#include "engine/data/database/select.h"
#include "engine/data/nest.h"
#include "engine/export/xml/leaves.h"
#include "engine/export/xml/metadata.h"
#include "engine/expr/compile.h"
#include "engine/expr/tree.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Return the name of a type in a schema, or an empty text.

std::u16string_view typeOf(DatabaseType type) {
    switch (type) {
        case DatabaseType::text:
        case DatabaseType::longText:
            return u"xs:string";
        case DatabaseType::number:
            return u"xs:double";
        case DatabaseType::decimal:
            return u"xs:decimal";
        case DatabaseType::date:
            return u"xs:date";
        case DatabaseType::time:
            return u"xs:time";
        case DatabaseType::datetime:
            return u"xs:dateTime";
        case DatabaseType::unsignedNumber:
            return u"xs:unsignedInt";
        case DatabaseType::real:
            return u"xs:float";
        case DatabaseType::wholeNumber:
            return u"xs:int";
        default:
            // An empty name is no error: it makes declareLeaf() go on to the type that the report
            // itself gives.
            return {};
    }
}

// Large objects are singled out before fetchedAs() is asked, so that they are declared as
// hexadecimal data whatever type they are fetched as.
std::u16string_view typeOf(ColumnType type) { return isLargeObject(type) ? u"xs:hexBinary" : typeOf(fetchedAs(type)); }

std::u16string_view typeOf(Root root) {
    switch (root) {
        case Root::boolean:
        case Root::text:
        case Root::picture:
            return u"xs:string";
        case Root::number:
        case Root::whole:
            return u"xs:double";
        case Root::date:
            return u"xs:date";
        case Root::time:
            return u"xs:time";
        case Root::datetime:
            return u"xs:dateTime";
        default:
            return {};
    }
}

// `value` must not be null. A result that is a datetime for the compiler may in fact give only
// days, which becomes xs:date. If it can give both days and moments, neither xs:date nor
// xs:dateTime would accept all values, hence xs:anySimpleType.
std::u16string_view typeOf(const VX_INSTANCE& instance, const Attr& value) {
    if (value->root != Root::datetime) return typeOf(value->root);
    const unsigned given = datesGivenBy(instance, value->tree.get());
    return given == givesDays                    ? u"xs:date"
           : given == (givesDays | givesMoments) ? u"xs:anySimpleType"
                                                 : typeOf(value->root);
}

// Returns the column that an object shows, or 0.
int columnOf(const VX_GOB* control) {
    if (const auto* column = as<VX_GOB_COLUMN>(control)) return column->column;
    const BlobSource* source = blobSourceOf(control);
    return source ? source->column : 0;
}

// Looks up the column that the object shows, and if that has no description, the first one whose
// name matches the text. The result points into `context.source`, so it must not be kept beyond
// changes to that map.
const ResultColumn* described(const VX_XML_RENDER_CONTEXT& context, const VX_GOB* control, const Text& text) {
    auto found = context.source.find(columnOf(control));
    if (found == context.source.end())
        found = std::ranges::find_if(context.source,
                                     [&](const auto& each) { return sameName(each.second.name, trimmed(text)); });
    return found == context.source.end() ? nullptr : &found->second;
}

// Goes from the most specific source to the least: the column of the object, the expression of a
// computed field, a column named by the text, and last the text compiled as an expression. A text
// that is none of these gives an empty name.
std::u16string_view typeOf(const VX_XML_RENDER_CONTEXT& context, const VX_GOB* control, const Text& text) {
    const VX_TABLE& table = *context.instance.table;
    // columnOf() gives 0 for an object without a column, so the number has to be checked before
    // the table is asked for its type.
    if (const int column = columnOf(control); table.hasColumn(column)) return typeOf(table.column(column).type);
    if (const auto* field = as<VX_GOB_COMPUTE>(control); field && field->expression)
        return typeOf(context.instance, field->expression);
    if (const int column = findXmlColumn(table, text)) return typeOf(table.column(column).type);
    const Attr value = vxCompileExpr(symbolsOf(context.instance), text, Root::any, Written::expression).value;
    return value ? typeOf(context.instance, value) : std::u16string_view();
}

// Whether a value may be null. If the database does not describe the value, it is regarded as nullable, unless its type
// in the schema is xs:string or unknown. Texts need not be nullable, because `nullXmlText` can stand for null.
bool isNullable(const VX_XML_RENDER_CONTEXT& context, const VX_GOB* control, const Text& text) {
    // A description decides alone, even for texts: a string column that the database calls
    // nullable is nullable here. The rule about xs:string applies only without a description.
    if (const ResultColumn* const source = described(context, control, text)) return source->isNullable;
    const std::u16string_view type = typeOf(context, control, text);
    return !type.empty() && type != u"xs:string";
}

class CvxXMLSchema2001 {
public:
    // `root` must be the same node that Generate() gets later, because `contents_` looks for the
    // bands below it and treats its children specially when rows are grouped.
    CvxXMLSchema2001(VX_XML_RENDER_CONTEXT& context, const XmlNode& root)
        : context_(context), instance_(context.instance), contents_(context, root) {}

    // In a nested report, the root is declared under the name of the parent's element that holds
    // the report, because the parent's declarations refer to that name. The leaves can only be
    // declared after the walk has collected them.
    void Generate(const XmlNode& root, XmlNode schema) {
        ProcessElement(root, context_.nestedRoot.empty() ? root.name() : context_.nestedRoot, schema);
        for (const CvxXMLSchemaInfo& leaf : leaves_.all) declareLeaf(leaf, schema);
    }

private:
    enum class Occurs : std::uint8_t { once, anyNumber };

    static void setOccurs(XmlNode node) {
        // Zero is allowed because a report without rows may write none of the repeated elements.
        node.setAttribute(u"minOccurs", u"0");
        node.setAttribute(u"maxOccurs", u"unbounded");
    }

    void ProcessElement(const XmlNode& element, const Text& name, XmlNode schema) {
        const Content content = contents_.of(element);
        if (content.elements.empty()) {
            // An empty element with attributes needs no declaration at the top level, since
            // AddChildDeclaration() writes its whole type where it is used.
            const bool isDeclaredInPlace = content.isEmpty && !attributeNames(element).empty();
            if (content.report)
                declareNested(*content.report, name, schema);
            else if (!isDeclaredInPlace)
                leaves_.collect(instance_, element);
            return;
        }
        // The first declaration of a name stands. A later element with the same name is skipped
        // together with everything below it.
        if (declaredAs(schema, name)) return;
        const XmlNode declared = schema.addElement(u"xs:element");
        declared.setAttribute(u"name", name);
        const XmlNode type = declared.addElement(u"xs:complexType");
        if (content.hasText) type.setAttribute(u"mixed", u"true");
        XmlNode sequence = type.addElement(u"xs:sequence");
        for (std::size_t i = 1; i <= content.elements.size(); ++i) {
            const XmlNode child = content.elements[i - 1];
            Occurs occurs = Occurs::once;
            // A part of one element repeats the element itself, a longer part gets its own inner
            // sequence. With parts {1,3} and {3,3}, an inner sequence is opened at 1 and takes all
            // three elements, the third is marked as repeated, and then the sequence is closed.
            // Because outer parts come first, parts that begin at the same element are nested
            // correctly, and each one that ends goes back up one level.
            for (const Content::Part& part : content.repeated) {
                if (part.from == i && part.to == i) occurs = Occurs::anyNumber;
                if (part.from == i && part.to > i) setOccurs(sequence = sequence.addElement(u"xs:sequence"));
            }
            AddChildDeclaration(child, sequence, occurs);
            for (const Content::Part& part : content.repeated)
                if (part.to == i && part.from < i) sequence = sequence.parent();
            ProcessElement(child, child.name(), schema);
        }
        // Attributes have to follow the sequence, as XML Schema demands this order within a
        // complex type.
        AddAttributes(attributeNames(element), type);
    }

    void declareNested(const VX_GOB& report, const Text& name, XmlNode schema) {
        vxNestCreateChild(instance_, *as<VX_GOB_REPORT>(&report), 0);
        checkPinned();
        // `child` must stay alive until the nested schema is written, because the nested context
        // works on its instance.
        const EnteredChild child(instance_, report, 0);
        if (!child) return schema.addElement(u"xs:element").setAttribute(u"name", name);  // any content is allowed
        VX_XML_RENDER_CONTEXT nested(*child);
        // Without this, isNullable() would return false for every text of the nested report, and
        // its leaves with attributes would lose their nillable mark.
        nested.metadata = MetadataType::schema;
        nested.nestedRoot = name;
        if (const std::unique_ptr<CvxXML> shape = nested.loadTemplate()) writeSchema(nested, *shape, schema);
    }

    void AddChildDeclaration(const XmlNode& child, XmlNode parent, Occurs occurs) {
        const Content content = contents_.of(child);
        const std::vector<Text> attributes = attributeNames(child);
        const XmlNode declared = parent.addElement(u"xs:element");
        // Elements with children, and leaves without attributes, are declared at the top level and
        // only referred to here. A leaf with attributes is declared in place: "price" with a text
        // gets the type "price_type", which declareLeaf() writes later.
        if (!content.elements.empty() || attributes.empty()) {
            declared.setAttribute(u"ref", child.name());
        } else {
            declared.setAttribute(u"name", child.name());
            if (content.isEmpty)
                AddAttributes(attributes, declared.addElement(u"xs:complexType"));
            else
                declared.setAttribute(u"type", typeNameOf(child.name()));
            // A reference may not carry this mark, so for the elements above it is set on the
            // top-level declaration instead.
            if (isNullable(context_, child.text())) declared.setAttribute(u"nillable", u"true");
        }
        if (occurs == Occurs::anyNumber) setOccurs(declared);
    }

    static void AddAttributes(const std::vector<Text>& names, XmlNode type) {
        for (const Text& name : names) {
            // Without a "use", an attribute is optional in XML Schema.
            const XmlNode attribute = type.addElement(u"xs:attribute");
            attribute.setAttribute(u"name", name);
            attribute.setAttribute(u"type", u"xs:string");
        }
    }

    // AddChildDeclaration() refers to this name and declareLeaf() declares it, so both must get it
    // from here.
    static Text typeNameOf(const Text& element) { return Text(std::u16string(element) + u"_type"); }

    // Returns the declaration of a name at the top level of the schema, or null. A name can be declared only once
    // there, but nested reports may have elements with the same name.
    static XmlNode declaredAs(const XmlNode& schema, const Text& name) {
        XmlNode node = schema.firstChild();
        while (node && node.attribute(u"name") != name) node = node.next();
        return node;
    }

    void declareLeaf(const CvxXMLSchemaInfo& leaf, XmlNode schema) {
        const ResultColumn* const source = described(context_, leaf.control, leaf.text);
        std::u16string_view type = source ? typeOf(source->type) : std::u16string_view();
        // Whole numbers in the database may have more digits than its description of the column says. So use the type
        // that the column has in the report.
        if (type.empty() || type == typeOf(DatabaseType::wholeNumber)) type = typeOf(context_, leaf.control, leaf.text);
        // Literals and texts that do not compile have no type of their own, so they are declared
        // as plain strings.
        if (type.empty()) type = u"xs:string";
        if (leaf.attributes.empty()) {
            XmlNode declared = declaredAs(schema, leaf.name);
            // If a nested report has declared "total" as xs:double and it is xs:string here, the
            // type becomes xs:anySimpleType, which accepts both. This is determined before a new
            // element is added, since one without a type would count as different.
            const bool isOther = declared && declared.attribute(u"type") != type;
            if (!declared) (declared = schema.addElement(u"xs:element")).setAttribute(u"name", leaf.name);
            declared.setAttribute(u"type", isOther ? u"xs:anySimpleType" : type);
            // The mark is only ever added, so an element stays nillable if one of several leaves
            // with its name is nullable.
            if (isNullable(context_, leaf.control, leaf.text)) declared.setAttribute(u"nillable", u"true");
            return;
        }
        if (declaredAs(schema, typeNameOf(leaf.name))) return;
        const XmlNode named = schema.addElement(u"xs:complexType");
        named.setAttribute(u"name", typeNameOf(leaf.name));
        // A simple type cannot have attributes, so a complex type extends the type of the text
        // with them.
        const XmlNode extension = named.addElement(u"xs:simpleContent").addElement(u"xs:extension");
        extension.setAttribute(u"base", type);
        AddAttributes(leaf.attributes, extension);
    }

    VX_XML_RENDER_CONTEXT& context_;
    VX_INSTANCE& instance_;
    const Contents contents_;
    Leaves leaves_;
};

}  // namespace

void setSchemaLocation(const VX_XML_RENDER_CONTEXT& context, XmlNode root) {
    root.setAttribute(u"xmlns:xsi", schemaInstanceNamespace);
    if (context.namespaceUri.empty()) {
        root.setAttribute(u"xsi:noNamespaceSchemaLocation", context.metadataLocation);
        return;
    }
    root.setAttribute(vxXMLQualifiedName(u"xmlns", context.namespacePrefix), context.namespaceUri);
    // The value is a pair separated by a space: the namespace, then the place of its schema.
    root.setAttribute(u"xsi:schemaLocation",
                      std::u16string(context.namespaceUri) + u' ' + std::u16string(context.metadataLocation));
}

void startSchema(const VX_XML_RENDER_CONTEXT& context, XmlNode schema, bool isInDocument) {
    schema.setAttribute(u"xmlns:xs", schemaNamespace);
    if (!context.namespaceUri.empty()) {
        schema.setAttribute(u"targetNamespace", context.namespaceUri);
        if (isInDocument)
            schema.setAttribute(vxXMLQualifiedName(u"xmlns", context.namespacePrefix), context.namespaceUri);
        schema.setAttribute(u"xmlns", context.namespaceUri);  // references within the schema have no prefix
    }
    // Leaves with attributes are declared locally, and this puts them into the target namespace
    // like the top-level elements. Attributes stay outside it, as the documents write them without
    // a prefix.
    schema.setAttribute(u"elementFormDefault", u"qualified");
    schema.setAttribute(u"attributeFormDefault", u"unqualified");
}

void writeSchema(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape, XmlNode schema) {
    // If nothing could be described, `source` stays empty and the types of the report are used.
    if (context.source.empty()) vxDescribeDataSource(context);
    CvxXMLSchema2001(context, shape.root()).Generate(shape.root(), schema);
}

// The parser decides with this function whether to write xsi:nil, and the schema whether to write
// nillable. Both must follow the same rule, or documents would not be valid against their schema.
bool isNullable(const VX_XML_RENDER_CONTEXT& context, const Text& text) {
    return context.metadata == MetadataType::schema &&
           isNullable(context, vxXMLFindControl(context.instance, text), text);
}

void vxDescribeDataSource(VX_XML_RENDER_CONTEXT& context) {
    VX_INSTANCE& instance = context.instance;
    const std::shared_ptr<Database> database = connectionOf(instance).transaction;
    if (!database || instance.table->dataSource != VX_TABLE::DataSource::select) return;
    // The select of a crosstab does not return the columns of the report.
    if (instance.processing == Processing::crosstab) return;
    try {
        const std::optional<SqlStatement> select = vxBuildRetrieveSQL(instance, *database);
        if (!select) return;
        DatabaseRequest request(*database);
        request.prepare(select->text);
        const std::vector<ResultColumn> described = request.describe();
        const std::optional<MatchedColumns> matched = matchColumns(*instance.table, described);
        if (!matched) return;
        // `columns` has entries only for bindings with a known type, while `bindings` and
        // `described` run in parallel. If the second of three bindings is unknown and `columns` is
        // {1, 3}, column 1 gets described[0] and column 3 gets described[2]. Advancing for unknown
        // bindings too would shift the later descriptions.
        auto column = matched->columns.begin();
        for (std::size_t i = 0; i < matched->bindings.size(); ++i)
            if (matched->bindings[i].type != DatabaseType::unknown) context.source[*column++] = described[i];
    } catch (const DatabaseError& error) {
        logFailure("describing the data source", error);  // the types of the report's columns are used instead
    }
}
