// What describes the documents of a template: an XML schema or a DTD.
//
// Both tell the same: which elements hold which others, how often, and what the texts are. The types of texts come from
// the database, the columns of the report and the results of expressions.
#pragma once

#include "engine/export/xml/context.h"

inline constexpr std::u16string_view schemaNamespace = u"http://www.w3.org/2001/XMLSchema";

// Where the schema of a document is, said in its root.
void setSchemaLocation(const VX_XML_RENDER_CONTEXT& context, XmlNode root);

// The declarations, in an element xs:schema that is there.
void writeSchema(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape, XmlNode schema);
void startSchema(const VX_XML_RENDER_CONTEXT& context, XmlNode schema, bool isInDocument);

std::u16string dtdOf(VX_XML_RENDER_CONTEXT& context, const CvxXML& shape);

// Whether the database says that there may be no value for what a text of the template names.
bool isNullable(const VX_XML_RENDER_CONTEXT& context, const Text& text);
void vxDescribeDataSource(VX_XML_RENDER_CONTEXT& context);  // asks it
