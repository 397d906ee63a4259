// Writes an XML schema or a DTD for the documents of a template.
//
// Both say which elements contain which others, and how often. The schema also has the types of the texts. These types
// come from the database, from the columns of the report, and from the results of expressions.
#pragma once

#include "engine/export/xml/context.h"

inline constexpr std::u16string_view schemaNamespace = u"http://www.w3.org/2001/XMLSchema";

void setSchemaLocation(const VX_XML_RENDER_CONTEXT& context, XmlNode root);

// Declares the elements of the documents in the existing element `schema`.
void writeSchema(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape, XmlNode schema);
void startSchema(const VX_XML_RENDER_CONTEXT& context, XmlNode schema, bool isInDocument);

std::u16string dtdOf(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape);

// Returns whether an element can be marked as null (xsi:nil). `text` is the text that the template has in this element,
// such as the name of a column. Always false if the document has no schema.
bool isNullable(const VX_XML_RENDER_CONTEXT& context, const Text& text);
// Gets the descriptions of the columns from the database.
void vxDescribeDataSource(VX_XML_RENDER_CONTEXT& context);
