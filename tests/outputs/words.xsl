<?xml version="1.0"?>
<!-- Extracts the words that a web page or an XSL-FO document shows, including those in its fields. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:output method="text" encoding="UTF-8"/>
  <xsl:template match="text()"><xsl:value-of select="translate(., '&#160;', ' ')"/><xsl:text> </xsl:text></xsl:template>
  <xsl:template match="*[local-name()='script' or local-name()='style' or local-name()='title']"/>
  <xsl:template match="*[local-name()='option'][not(@selected)]"/>
  <xsl:template match="*[local-name()='input'][not(@type) or @type='text']">
    <xsl:value-of select="@value"/><xsl:text> </xsl:text>
  </xsl:template>
  <!-- In XSL-FO, the footer precedes the content of the pages. Here it is written after the content. -->
  <xsl:template match="*[local-name()='page-sequence']">
    <xsl:apply-templates select="*[@flow-name='xsl-region-before']"/>
    <xsl:apply-templates select="*[local-name()='flow']"/>
    <xsl:apply-templates select="*[@flow-name='xsl-region-after']"/>
  </xsl:template>
  <xsl:template match="*[local-name()='page-number']">1 </xsl:template>
</xsl:stylesheet>
