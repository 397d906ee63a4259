/*
 * Builds or parses small XML documents, saves them as text, as a file or as a web page, and
 * compares the result character by character with a literal or with a second document. CvxXML is
 * tested as a tree that is changed through XmlNode handles, while XmlReader walks through a text
 * or file step by step. Two helpers, textOf and walkedThrough, turn a tree or a reader into one
 * string, so that a single comparison covers the whole document. The tests share no objects. Those
 * that need files write them to the temporary folder of gtest first, each under its own file name.
 */
#include "platform/xml/xml.h"

#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "platform/xml/reader.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

namespace {

std::string textOf(const CvxXML& document, bool withWhitespace = false) {
    return toUtf8(document.SaveText(withWhitespace));
}

TEST(Xml, documentsAreWrittenAsTheyWereRead) {
    // The comparison below is exact, so this text must have the form in which a document is
    // written: a line break after each part before the root, none inside the root, "&gt;" for ">"
    // in the attribute, and a short tag for the empty element.
    const char16_t* const text =
        u"<?xml version=\"1.0\" encoding=\"UTF-16LE\"?>\n"
        u"<?style a?>\n<!--first-->\n"
        uR"(<a:fruits xmlns:a="urn:a" a:kind="&lt;sweet&gt;"><a:fruit>&amp; äpfel</a:fruit><![CDATA[x<y]]><empty/>)"
        u"</a:fruits>";
    CvxXML document;
    ASSERT_TRUE(document.LoadText(text)) << toUtf8(document.GetErrorText());
    EXPECT_EQ(textOf(document), toUtf8(text));
    EXPECT_EQ(document.encoding, u"UTF-16LE");
    const XmlNode root = document.root();
    EXPECT_EQ(root.name(), u"a:fruits");
    // Namespace declarations count as attributes and keep their place, so a:kind has index 1.
    EXPECT_EQ(root.attributes()[0].name, u"xmlns:a");
    EXPECT_EQ(root.attributes()[1].name, u"a:kind");
    EXPECT_EQ(root.attributes()[1].value, u"<sweet>");
    EXPECT_EQ(root.firstChild().text(), u"& äpfel");
    // The root has elements and a CDATA section as children, but no plain text of its own. text()
    // doesn't gather text from deeper elements and doesn't count the CDATA section.
    EXPECT_FALSE(root.text().given());
    EXPECT_EQ(root.firstChild().next().kind(), XmlNode::Kind::cdata);
}

TEST(Xml, mistakesAreReported) {
    CvxXML document;
    // The second line, "<b></a>", has 7 characters. The wrong end tag is noticed behind its last
    // character, which is column 8.
    EXPECT_FALSE(document.LoadText(u"<a>\n<b></a>"));
    EXPECT_TRUE(document.GetErrorText().view().starts_with(u"Line 2, column 8: ")) << toUtf8(document.GetErrorText());
    // One wrong tag leads to more than one mistake. Each has its own line, and the lines are
    // separated by "\r\n".
    EXPECT_NE(document.GetErrorText().view().find(u"\r\nLine "), std::u16string_view::npos);
    EXPECT_FALSE(document.LoadText(u""));
    EXPECT_TRUE(isXmlName(u"order_1"));
    EXPECT_FALSE(isXmlName(u"order 1"));
    EXPECT_FALSE(isXmlName(u""));
}

// A document from an unknown source must not make the program read other files.
TEST(Xml, readsNoOtherFile) {
    const std::string path = testing::TempDir() + "secret";
    std::ofstream(path) << "secret";
    CvxXML document;
    // The result of LoadText is not checked, because both are fine: refusing the document or
    // leaving the entity unresolved.
    document.LoadText(fromUtf8("<!DOCTYPE a [<!ENTITY e SYSTEM \"file://" + path + "\">]><a>&e;</a>"));
    // The path ends in "secret" too and may be saved as part of the document type. Searching for
    // the word together with the end tag finds the content of the file but not its path.
    EXPECT_EQ(textOf(document).find("secret</a>"), std::string::npos);
    EXPECT_FALSE(document.root().text().given());
}

// Whatever characters a value contains, the document stays valid.
TEST(Xml, valuesAreEscaped) {
    CvxXML document;
    const XmlNode root = document.makeRoot(u"a");
    // The line break has to become "&#10;", because a parser turns a plain line break in an
    // attribute into a space.
    root.setAttribute(u"b", u"\"<&\n");
    root.setAttribute(u"x:b", u"1");
    // Setting an attribute again replaces its value. Two attributes of the same name would make
    // the document invalid.
    root.setAttribute(u"x:b", u"2");
    // U+0001 is forbidden in XML 1.0 even as a number, so U+FFFD takes its place. "\r" is allowed
    // but written as "&#13;", because a parser would turn a plain one into "\n".
    root.addText(u"</a>\u0001\r");
    // "]]>" would end the section, so it is divided: the first section holds "]]" and the second
    // one ">". Read again, they give the same text.
    root.addCData(u"]]>");
    // A comment must not contain "--" or end with "-". Spaces are put in, so "--><b/>-" becomes "-
    // -><b/>- ". Likewise, "?>" in the instruction below becomes "? >".
    root.addComment(u"--><b/>-");
    root.addInstruction(u"do", u"?><b/>");
    root.insertElement(u"first").addText(u"1");
    document.addCommentBeforeRoot(u"top");
    EXPECT_EQ(textOf(document),
              "<!--top-->\n<a b=\"&quot;&lt;&amp;&#10;\" x:b=\"2\"><first>1</first>&lt;/a&gt;\uFFFD&#13;"
              "<![CDATA[]]]]><![CDATA[>]]><!--- -><b/>- --><?do ? ><b/>?></a>");
    CvxXML again;
    // Reading the result again shows that it is well-formed. The prefix x is not declared
    // anywhere, so this also requires that undeclared prefixes are accepted.
    EXPECT_TRUE(again.LoadText(document.SaveText())) << toUtf8(again.GetErrorText());
}

// finishChildren() converts children to text while the document is still growing. This must not change the saved
// document.
TEST(Xml, finishedChildrenAreWrittenUnchanged) {
    CvxXML document;
    const XmlNode root = document.makeRoot(u"a");
    root.addElement(u"b").addText(u"1 < 2 ä");
    // This is the element b. In the first round it stays a node, while the c behind it is
    // converted.
    const XmlNode kept = root.lastChild();
    for (int i = 0; i < 3; ++i) {
        root.addElement(u"c").setAttribute(u"d", u"<");
        // finishChildren() converts all children after the given one to text. From the second time on, the given one is
        // the last child, so nothing is converted.
        root.finishChildren(i == 0 ? kept : root.lastChild());
        root.addText(u"&");
    }
    // Without a node to start after, all children are converted, including b. The element e added
    // next must still come last, and what was escaped before must not be escaped again: "&lt;"
    // must not become "&amp;lt;".
    root.finishChildren({});
    root.addElement(u"e");
    EXPECT_EQ(textOf(document),
              R"(<a><b>1 &lt; 2 ä</b><c d="&lt;"/>&amp;<c d="&lt;"/>&amp;<c d="&lt;"/>&amp;<e/></a>)");
}

// finishChildren() stores elements of a large document in a temporary file. This must not change the saved document.
TEST(Xml, largeDocumentsAreSavedTheSameWithAndWithoutFinishChildren) {
    std::u16string row;
    // The characters take 2, 3, 4 and 1 bytes in UTF-8, and the third one is a surrogate pair in
    // UTF-16. A row has 500 UTF-16 units, and 12 groups of 300 rows make 1.8 million, so errors
    // where blocks of text meet have many chances to show.
    for (int i = 0; i < 100; ++i) row += u"ä€𝄞<";
    CvxXML document, plain;
    const XmlNode root = document.makeRoot(u"a"), plainRoot = plain.makeRoot(u"a");
    for (int group = 0; group < 12; ++group) {
        const XmlNode made = root.addElement(u"group"), plainMade = plainRoot.addElement(u"group");
        XmlNode before;
        for (int i = 0; i < 300; ++i) {
            made.addElement(u"row").addText(row);
            plainMade.addElement(u"row").addText(row);
            // This happens six times per group, at i = 49, 99 and so on up to 299. `before` is set
            // after the call, so the next call starts behind the rows that are already finished.
            // In the first call it is empty, which means from the beginning.
            if (i % 50 == 49) made.finishChildren(before), before = made.lastChild();
        }
        if (group % 4 == 3) root.finishChildren({});  // this includes children that were finished before
    }
    // EXPECT_EQ would print both texts if they differ, and they have millions of characters.
    EXPECT_TRUE(document.SaveText() == plain.SaveText());
    // ISO-8859-1 lacks two of the characters, so finished text, too, must get numbers for them
    // when it is saved in this encoding.
    for (const std::u16string_view encoding : {u"UTF-8", u"UTF-16LE", u"ISO-8859-1"}) {
        const auto saved = [&](const CvxXML& from) {
            const std::string path = testing::TempDir() + "finished.xml";
            EXPECT_TRUE(from.SaveFile(path, encoding));
            std::ifstream file(path, std::ios::binary);
            return std::string(std::istreambuf_iterator<char>(file), {});
        };
        EXPECT_TRUE(saved(document) == saved(plain));
    }
}

TEST(Xml, savedFilesHaveTheChosenEncoding) {
    CvxXML document;
    document.makeRoot(u"a").addElement(u"b").addText(u"ä€");
    document.version = u"1.0";
    document.encoding = u"ISO-8859-1";
    document.documentType = {u"a", {}, u"a.dtd", uR"(<!ENTITY c "d">)"};
    const std::string path = testing::TempDir() + "saved.xml";
    const auto saved = [&](std::u16string_view encoding) {
        EXPECT_TRUE(document.SaveFile(path, encoding, true));
        std::ifstream stream(path, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    };
    // ä exists in ISO-8859-1 as the byte E4. € doesn't, so it is written as its number, 0x20AC =
    // 8364. The indentation leaves b on one line, because spaces inside it would change its text.
    EXPECT_EQ(saved(u"ISO-8859-1"),
              "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n<!DOCTYPE a SYSTEM \"a.dtd\" "
              "[<!ENTITY c \"d\">]>\n<a>\n  <b>\xE4&#8364;</b>\n</a>\n");
    // The file begins with the byte order mark FF FE, and each ASCII character is followed by a
    // zero byte. The length 6 must be given, because the string would otherwise end at the first
    // zero. The encoding passed here decides, not the one stored in the document.
    EXPECT_TRUE(saved(u"UTF-16LE").starts_with(std::string("\xFF\xFE<\0?\0", 6)));
    EXPECT_FALSE(document.SaveFile(path, u"no such encoding"));
}

// If the encoding lacks a character, it is written as a number. This is only possible in texts and values. If the
// character is in a name, the document can't be saved.
TEST(Xml, charactersMissingInTheEncodingAreNotLost) {
    const std::string path = testing::TempDir() + "lacking.xml";
    for (const char16_t* const encoding : {u"ISO-8859-1", u"Shift_JIS", u"KOI8-R", u"UTF-16"}) {
        CvxXML document;
        document.version = u"1.0";
        document.encoding = encoding;
        // The value contains the beginning of a CDATA section. It must not be taken for a real
        // one, or the texts that follow would be written as if they were inside it.
        document.makeRoot(u"a").setAttribute(u"b", u"€>'<![CDATA[");
        document.root().addComment(u"\"€");
        document.root().addText(u"~\\€я①〜～¥");
        // Numbers have no meaning inside a CDATA section, so a character that the encoding lacks
        // has to be written outside of it. The text may therefore come back in several pieces,
        // which the loop below joins before comparing.
        document.root().addCData(u"я€]]>ü~\\");
        ASSERT_TRUE(document.SaveFile(path, encoding)) << toUtf8(encoding);
        XmlReader reader = XmlReader::ofFile(path);
        std::u16string texts;
        for (auto step = reader.next(); step != XmlReader::Step::over; step = reader.next()) {
            ASSERT_NE(step, XmlReader::Step::failed) << toUtf8(encoding);
            if (step == XmlReader::Step::textComes) texts += reader.node().value().view();
        }
        EXPECT_EQ(toUtf8(texts), toUtf8(u"~\\€я①〜～¥я€]]>ü~\\")) << toUtf8(encoding);
    }
    // First the root has the name with the special letters, then only the document type. KOI8-R
    // lacks ö and ß but ISO-8859-1 has them, so the second save shows that nothing else in the
    // document prevents saving.
    for (const bool isInType : {false, true}) {
        CvxXML document;
        document.makeRoot(isInType ? u"a" : u"Größe");
        if (isInType) document.documentType.name = u"Größe";
        EXPECT_FALSE(document.SaveFile(path, u"KOI8-R"));
        EXPECT_TRUE(document.SaveFile(path, u"ISO-8859-1"));
    }
}

TEST(Xml, nodesCanBeChanged) {
    CvxXML document, other;
    const XmlNode root = document.makeRoot(u"a");
    root.setAttribute(u"x", u"1");
    root.setAttribute(u"y", u"2");
    // The new value takes the place of the old one, so x still comes before y in the result.
    root.setAttribute(u"x", u"3 <");
    root.setAttribute(u"z", u"4");
    root.removeAttribute(u"z");
    // An empty text becomes a node of its own, although nothing of it is visible in the saved
    // document.
    root.addText(u"");
    root.addText(u"t");
    root.addText(u"u");
    EXPECT_EQ(root.firstChild().value(), u"");
    EXPECT_EQ(root.lastChild().previous().value(), u"t") << "neighbours stay apart";
    EXPECT_EQ(root.attribute(u"x"), u"3 <");
    EXPECT_FALSE(root.attribute(u"z").given());

    ASSERT_TRUE(other.LoadText(uR"(<p:b xmlns:p="urn:p" p:k="&amp;">1<c>2<b/></c><b n="2"/></p:b>)"));
    // elements() searches at all depths in the order of the document: index 0 is the b inside c,
    // index 1 the one with n="2". The root p:b itself is not counted.
    EXPECT_EQ(other.root().elements(u"b").size(), 2u);
    EXPECT_EQ(other.root().elements(u"b")[1].attribute(u"n"), u"2");
    // The first copy has its children and goes before "u". The second has only its attributes and
    // goes to the end. c is moved after that, so the first copy still contains it, while `other`
    // loses it.
    other.root().copyTo(root, true, root.lastChild());
    other.root().copyTo(root, false);
    other.root().elements(u"c")[0].moveTo(root, root.firstChild());
    EXPECT_EQ(textOf(document),
              R"(<a x="3 &lt;" y="2"><c>2<b/></c>t<p:b xmlns:p="urn:p" p:k="&amp;">1<c>2<b/></c><b n="2"/></p:b>)"
              R"(u<p:b xmlns:p="urn:p" p:k="&amp;"/></a>)");
    EXPECT_EQ(textOf(other), R"(<p:b xmlns:p="urn:p" p:k="&amp;">1<b n="2"/></p:b>)");
}

// Browsers show an error instead of a page that contains control characters.
TEST(Xml, pagesContainOnlyValidCharacters) {
    CvxXML page(XmlForm::page);
    const XmlNode root = page.makeRoot(u"a");
    root.setAttribute(u"b", u"\u0001\U0001F34E");
    // The zero is added as a single character, because a literal passed as a pointer would end
    // there.
    root.addText(std::u16string(u"\u000B<") + u'\0' + u"\U0001F34E");
    EXPECT_EQ(toUtf8(page.savePage()), "<a b=\"\uFFFD\U0001F34E\">\uFFFD&lt;\uFFFD\U0001F34E</a>");
}

// Browsers don't read pages as XML. For example, they need an end tag even if an element such as <b> is empty.
TEST(Xml, pagesAreWrittenSoThatBrowsersCanReadThem) {
    CvxXML page;
    // XML itself knows only five named entities, so a document with "&nbsp;" or "&eacute;" can't
    // be parsed before such names are replaced by numbers.
    ASSERT_TRUE(page.LoadText(withNumberedCharacters(
        uR"(<div a="&quot;&lt;&#10;">x&nbsp;&amp;&eacute;<br/><b/><p>1 &lt; 2</p><script><![CDATA[a<b]]></script>)"
        u"<textarea>\n1</textarea></div>")))
        << toUtf8(page.GetErrorText());
    // Browsers drop a line break directly after the tag of a textarea. The text "\n1" is therefore
    // written with a second line break, so that one remains.
    const std::string text =
        "<div a=\"&quot;&lt;&#10;\">x\u00A0&amp;é<br /><b></b><p>1 &lt; 2</p><script><![CDATA[a<b]]></script>"
        "<textarea>\n\n1</textarea></div>";
    EXPECT_EQ(toUtf8(page.savePage()), text);
    // The form must be given here, because the children become text now and `page` was made
    // without a form.
    page.root().finishChildren(page.root().firstChild(), XmlForm::page);
    EXPECT_EQ(toUtf8(page.savePage()), text) << "finished children are those of a page, too";
}

// Returns the steps of the reader with their depth. "0<r 1ä 0>" is an element r that contains the text ä.
std::string walkedThrough(XmlReader document) {
    std::string steps;
    for (;;) {
        const XmlReader::Step step = document.next();
        if (step == XmlReader::Step::over) return steps;
        if (step == XmlReader::Step::failed) return steps + "failed";
        steps += std::to_string(document.depth());
        if (step == XmlReader::Step::elementBegins) steps += '<' + toUtf8(document.node().name());
        if (step == XmlReader::Step::textComes) steps += toUtf8(document.node().value());
        if (step == XmlReader::Step::elementEnds) steps += '>';
        steps += ' ';
    }
}

TEST(Xml, documentsCanBeReadStepByStep) {
    // A text in memory is UTF-16, whatever encoding it declares.
    const char16_t* const text =
        uR"(<?xml version="1.0" encoding="UTF-16LE"?><!--x--><r><a/>ä<!--y--><b k="1"><![CDATA[<]]></b></r>)";
    XmlReader reader = XmlReader::ofText(text);
    EXPECT_TRUE(reader.isWhole());
    while (reader.toElement())
        if (reader.node().attribute(u"k") == u"1") break;
    EXPECT_EQ(reader.node().parent().name(), u"r");
    // isWhole() didn't move the reader, and the loop stopped at b. What remains is the text "<" at
    // depth 2, not an element, and then the ends of b and r.
    EXPECT_EQ(walkedThrough(std::move(reader)), "2< 1> 0> ");
    const std::string path = testing::TempDir() + "walked.xml";
    std::ofstream(path, std::ios::binary) << encodeText(text, Encoding::utf16LittleEndian).bytes;
    const std::string whole = "0<r 1<a 1> 1ä 1<b 2< 1> 0> ";
    EXPECT_EQ(walkedThrough(XmlReader::ofText(text)), whole);
    EXPECT_EQ(walkedThrough(XmlReader::ofFile(path)), whole);
    // "&#38;" becomes "&" when the entity is declared, so a stands for "A &amp; B", which is read
    // as "A & B" where it is used. Each reference gives a text step of its own. The one for the
    // external entity is empty, hence "1 ".
    const char16_t* const entities =
        uR"_(<!DOCTYPE r [<!ENTITY a "A &#38;amp; B"><!ENTITY b "(&a;)"><!ENTITY c SYSTEM "file:///etc/passwd">]>)_"
        u"<r>&a;&b;&c;</r>";
    EXPECT_EQ(walkedThrough(XmlReader::ofText(entities)), "0<r 1A & B 1(A & B) 1 0> ");
}

// In a small document, entities can expand to a text that takes all memory. Such a document is refused, but a long
// document may contain long entities.
TEST(Xml, entitiesCannotMakeHugeDocuments) {
    const auto document = [](int length, int times) {
        std::u16string text = u"<!DOCTYPE r [<!ENTITY a \"" + std::u16string(length, u'x') + u"\">]><r>";
        for (int i = 0; i < times; ++i) text += u"&a;";
        return text + u"</r>";
    };
    // The small document grows to 1000 * 100 = 100,000 characters. The harmful one has about
    // 200,000 characters but would grow to 20,000 * 60,000 = 1.2 billion.
    const std::u16string small = document(1000, 100), harmful = document(20'000, 60'000);
    EXPECT_TRUE(XmlReader::ofText(small).isWhole());
    XmlReader refused = XmlReader::ofText(harmful);
    EXPECT_FALSE(refused.isWhole());
    EXPECT_NE(refused.mistakes().view().find(u"Entities make the document too long"), std::u16string::npos);
    CvxXML tree;
    EXPECT_TRUE(tree.LoadText(small));
    EXPECT_FALSE(tree.LoadText(harmful));
}

TEST(Xml, incompleteDocumentsAreRecognized) {
    XmlReader half = XmlReader::ofText(u"<r><a>1</a>\n<b></r>");
    EXPECT_FALSE(half.isWhole());
    EXPECT_TRUE(half.mistakes().view().starts_with(u"Line 2, column 8: ")) << toUtf8(half.mistakes());
    // A reader of a broken document can still be walked through. It reports the failure as its
    // last step.
    EXPECT_TRUE(walkedThrough(std::move(half)).ends_with("failed"));
    EXPECT_FALSE(XmlReader::ofFile(testing::TempDir() + "none.xml").isWhole());
    EXPECT_FALSE(XmlReader::ofText(u"").isWhole());
}

}  // namespace
