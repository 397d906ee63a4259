// Reads rows from XML documents. The definition of a report can name a template for their structure. Without one, each
// element of the root makes a row, or several if it contains repeated groups of values (see rowsInOrder()). But if the
// report has groups, documents that were saved with its default template are read with this template.
#include "engine/data/database/state.h"
#include "engine/data/import/xml_shape.h"
#include "engine/data/xml_template.h"
#include "engine/expr/attr_value.h"
#include "engine/messages/messages.h"
#include "engine/model/export_settings.h"
#include "platform/files/encoded_file.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"
#include "platform/xml/reader.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace {

// Files normally have numbers in the same format everywhere. Users can set this variable if theirs have the format of
// the region.
NumberForm usualNumbers() {
    // Only a value that std::atoi() reads as 1 selects the format of the region. If the variable
    // is unset, or is for example "0" or "yes", the numbers are neutral.
    const auto isRegional = environmentVariable("KR_XML_IMPORT_REGIONAL");
    return isRegional && std::atoi(isRegional->c_str()) == 1 ? NumberForm::regional : NumberForm::neutral;
}

// Open() chooses how rows are made and stops at the root element. NextRow() then reads on only
// until one row is complete, so Open() must have succeeded before: until then, rows_ and document_
// are empty.
class CVX_ImportDataXML final : public CVX_ImportData {
public:
    CVX_ImportDataXML(const ImportPlace& place, VX_INSTANCE* instance) : place_(place), instance_(instance) {}

    Status Open() override {
        tell(MessageName::importBegins, place_.source == ImportSource::file ? place_.name.view() : u"");
        // The trace is written even if read() fails, because it then contains the reason.
        const Status result = read();
        writeTrace();
        return result;
    }

    Status NextRow(ImportedRow& row) override {
        // Completed rows are taken before isOver_ is checked, because the end of the root can
        // complete several rows at once.
        while (!rows_->take(row)) {
            if (isOver_) return Status::noMoreRows;
            // A document can turn out to be unreadable in the middle, so this can fail after
            // earlier calls have returned rows.
            if (!readOn()) return failToRead();
        }
        if (!order_.empty()) row = inOrder(row);
        return Status::ok;
    }

    // This stays false for documents with groups, although a template is used for them, too:
    // inOrder() drops the column numbers, and their values count by position.
    bool namesColumns() const override { return !usedTemplate().empty(); }

    NumberForm numbers() const override { return numbers_; }

private:
    Text usedTemplate() const {
        const auto* settings = instance_ && instance_->exports ? instance_->exports->xmlImport.get() : nullptr;
        return settings ? vxEvalStringAttr(*instance_, settings->useTemplate) : Text();
    }

    Status read() {
        const Text name = usedTemplate();
        // A name that is not empty implies that instance_ and its exports exist, so useShape() can
        // use them unchecked.
        if (!name.empty()) {
            if (const Status found = useShape(name); found != Status::ok) return found;
        } else {
            tell(MessageName::fillsInOrder);
        }
        if (const Status opened = openDocument(); opened != Status::ok) return opened;
        // This moves the reader while it looks for groups, so toRoot() has to come after it.
        if (name.empty() && instance_ && !instance_->groups.empty()) useShapeOfGroups();
        rows_ = shape_ ? shape_->rows() : rowsInOrder();
        toRoot();
        // The reader is already at the root, and next() will only report what follows. Without
        // this call, the rows would take the first element within the root for the root itself.
        rows_->elementBegins(document_->node());
        return Status::ok;
    }

    bool readOn() {
        switch (document_->next()) {
            case XmlReader::Step::elementBegins:
                rows_->elementBegins(document_->node());
                return true;
            case XmlReader::Step::textComes:
                rows_->textComes(document_->node());
                return true;
            case XmlReader::Step::elementEnds:
                // The element that ends at the depth of the root is the root. Anything after it is
                // not read, such as the end of an element that surrounds a schema.
                isOver_ = document_->depth() == rootDepth_;
                rows_->elementEnds();
                return true;
            default:
                return false;
        }
    }

    // Moves to the element that contains all rows. If the document contains its schema, another element surrounds the
    // schema and this element.
    void toRoot() {
        document_->restart();
        document_->toElement();
        // The second call moves to the first element within the outermost one. If that is a
        // schema, such as "xs:schema", the elements inside it are deeper than 1, so the next one
        // at depth 1 is the root of the rows.
        if (document_->toElement() && document_->node().name().view().ends_with(u":schema"))
            while (document_->toElement())
                if (document_->depth() == 1) {
                    rootDepth_ = 1;
                    return;
                }
        // The search has moved past the outermost element, so the reader has to start again to
        // return to it.
        document_->restart();
        document_->toElement();
    }

    // If the document was saved with the default template of a report with groups, the group keys are above the rows.
    // The template says to which columns they belong, so that the rows get them, too.
    void useShapeOfGroups() {
        toRoot();
        const std::u16string root = nameHere();
        CvxXML shape;
        // If the document does not fit, shape_ stays empty and read() falls back to rowsInOrder().
        if (!holdsGroupsOf(root) || !shape.LoadText(buildDefaultTemplate(*instance_, Text(root)))) return;
        const VX_TABLE& table = *instance_->table;
        // All columns from 1 on are mapped, whatever place_.firstTarget is, because these rows are
        // passed on by position.
        shape_.emplace(table, shape.root(), 1, trace_);
        for (int column = 1; column <= table.columnCount(); ++column)
            if (canBeImported(table.column(column))) order_.push_back(column);
    }
    // Checks only the first element within the root. For a root "orders", it must be "orders_row"
    // and directly contain an "orders_group1". Moves the reader.
    bool holdsGroupsOf(const std::u16string& root) {
        const int rowDepth = rootDepth_ + 1;
        if (!document_->toElement() || document_->depth() != rowDepth || nameHere() != root + u"_row") return false;
        while (document_->toElement() && document_->depth() > rowDepth)
            if (document_->depth() == rowDepth + 1 && nameHere() == root + u"_group1") return true;
        return false;
    }
    std::u16string nameHere() const { return std::u16string(withoutPrefix(document_->node().name())); }

    // With order_ {1, 3, 4} and values for columns 3 and 1, the row gets the text of 1, that of 3
    // and an empty one. A column without a value keeps its place, so that later values do not
    // shift.
    ImportedRow inOrder(const ImportedRow& read) const {
        ImportedRow row;
        for (const int column : order_) {
            const auto value = std::ranges::find(read, column, &ImportedValue::column);
            row.push_back({value == read.end() ? Text(u"") : value->text});
        }
        return row;
    }

    Status useShape(const Text& name) {
        const auto* exported = instance_->exports->xml.get();
        const std::vector<CVX_ExportDataXMLTemplate> none;
        const auto& templates = exported ? exported->templates : none;
        const auto chosen = std::ranges::find(templates, name, &CVX_ExportDataXMLTemplate::name);
        if (chosen == templates.end())
            return fail(Status::badTemplate, vxFormatMessage(MessageName::noTemplate, {name}));
        tell(MessageName::usesTemplate, name);
        CvxXML shape;
        if (!shape.LoadText(chosen->xml))
            return fail(Status::badTemplate,
                        withReason(vxFormatMessage(MessageName::unreadableTemplate, {name}), shape.GetErrorText()));
        // Columns before firstTarget are not mapped. If it is 3, a template that names columns 2
        // and 3 fills only 3.
        shape_.emplace(*instance_->table, shape.root(), place_.firstTarget, trace_);
        if (shape_->mappedCount() > 0) return Status::ok;
        return fail(Status::badTemplate, vxFormatMessage(MessageName::templateNamesNoColumn, {name}));
    }

    Status openDocument() {
        if (place_.source == ImportSource::file)
            document_.emplace(XmlReader::ofFile(toUtf8(place_.name)));
        else
            document_.emplace(
                XmlReader::ofText(place_.source == ImportSource::clipboard ? clipboardText() : place_.name));
        return document_->isWhole() ? Status::ok : failToRead();
    }

    Status failToRead() {
        return fail(Status::noXml, withReason(vxFormatMessage(MessageName::unreadableDocument), document_->mistakes()));
    }

    static Text withReason(const Text& message, const Text& reason) {
        return reason.empty() ? message : Text(std::u16string(message) + u"\r\n" + std::u16string(reason));
    }

    // Returns the given status, so that callers can report and return in one statement. Without an
    // instance, the message goes only to the trace.
    Status fail(Status result, const Text& message) {
        trace_ += std::u16string(message) + u"\r\n";
        if (instance_) {
            instance_->messageText = message;
            showMessage(*instance_, message);
            checkPinned();
        }
        return result;
    }

    void tell(MessageName message, std::u16string_view value = {}) {
        trace_ += std::u16string(vxFormatMessage(message, {value})) + u"\r\n";
    }

    void writeTrace() {
        const auto* settings = instance_ && instance_->exports ? instance_->exports->xmlImport.get() : nullptr;
        if (!settings || !settings->trace || settings->traceFile.empty()) return;
        const auto file = EncodedFile::replace(toUtf8(settings->traceFile), Encoding::utf8);
        // A trace that cannot be written is only logged, and does not change the result of the
        // import.
        if (!file || !file->write(trace_) || !file->finish())
            logFailure("XML import", std::runtime_error("the trace cannot be written"));
    }

    const ImportPlace place_;
    VX_INSTANCE* const instance_;
    const NumberForm numbers_ = usualNumbers();
    // XmlShape adds a line to this text for each column name that it looks up.
    std::u16string trace_;
    std::optional<XmlReader> document_;
    int rootDepth_ = 0;
    bool isOver_ = false;
    std::optional<XmlShape> shape_;
    std::vector<int> order_;  // for documents with groups: the columns that can be imported
    // With a template, this refers to *shape_, so shape_ must not be replaced while rows are read,
    // and is declared first to be destroyed last.
    std::unique_ptr<XmlRows> rows_;
};

}  // namespace

std::unique_ptr<CVX_ImportData> newXmlImporter(const ImportPlace& place, VX_INSTANCE* instance) {
    return std::make_unique<CVX_ImportDataXML>(place, instance);
}
