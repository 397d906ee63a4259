// XML documents, in the shape that the definition of a report names, or simply a row for each element of the root and
// of the groups there.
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

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace {

class CVX_ImportDataXML final : public CVX_ImportData {
public:
    CVX_ImportDataXML(const ImportPlace& place, VX_INSTANCE* instance) : place_(place), instance_(instance) {}

    Status Open() override {
        tell(MessageName::importBegins, place_.source == ImportSource::file ? place_.name.view() : u"");
        const Status result = read();
        writeTrace();
        return result;
    }

    Status NextRow(ImportedRow& row) override {
        if (next_ == rows_.size()) return Status::noMoreRows;
        row = std::move(rows_[next_++]);
        return Status::ok;
    }

    bool namesColumns() const override { return !usedTemplate().empty(); }

    // Files keep numbers in one form; people may say that theirs have their own.
    NumberForm numbers() const override {
        const auto isRegional = environmentVariable("KR_XML_IMPORT_REGIONAL");
        return isRegional && std::atoi(isRegional->c_str()) == 1 ? NumberForm::regional : NumberForm::neutral;
    }

private:
    Text usedTemplate() const {
        const auto* settings = instance_ && instance_->exports ? instance_->exports->xmlImport.get() : nullptr;
        return settings ? vxEvalStringAttr(*instance_, settings->useTemplate) : Text();
    }

    Status read() {
        const Text name = usedTemplate();
        if (!name.empty()) return readWithTemplate(name);
        tell(MessageName::fillsInOrder);
        CvxXML document;
        // Rows are taken as they come, unless there are two elements around them. Those of groups belong together.
        const bool mayHaveGroups = instance_ && !instance_->groups.empty();
        bool isWhole = mayHaveGroups;
        const Status loaded = load(document, [&](const XmlNode& element) {
            isWhole = isWhole || (rows_.empty() && isSchema(element));
            if (!isWhole) addRowsOf(element);
            return !isWhole;
        });
        if (loaded != Status::ok) {
            rows_.clear();
            return loaded;
        }
        if (mayHaveGroups && readGroups(rootOf(document))) return Status::ok;
        for (XmlNode row = nextElement(rootOf(document).firstChild()); row; row = nextElement(row.next()))
            addRowsOf(row);
        return Status::ok;
    }

    void addRowsOf(const XmlNode& element) {
        std::vector<ImportedRow> rows(1);
        addValues(element, rows);
        std::ranges::move(rows, std::back_inserter(rows_));
    }

    // What a report with groups saved has their keys above the rows. The template that it was written by tells whose
    // they are, so the values of each row come as if they had been saved without groups. False for other documents.
    bool readGroups(const XmlNode& root) {
        const std::u16string name(withoutPrefix(root.name()));
        const auto has = [](const XmlNode& element, const std::u16string& child) {
            for (XmlNode node = element.firstChild(); node; node = node.next())
                if (withoutPrefix(node.name()) == child) return true;
            return false;
        };
        const XmlNode first = nextElement(root.firstChild());
        if (withoutPrefix(first.name()) != name + u"_row" || !has(first, name + u"_group1")) return false;
        CvxXML shape;
        if (!shape.LoadText(buildDefaultTemplate(*instance_, Text(name)))) return false;
        const VX_TABLE& table = *instance_->table;
        for (const ImportedRow& read : XmlShape(table, shape.root(), 1, trace_).rowsOf(root)) {
            ImportedRow& row = rows_.emplace_back();
            for (int column = 1; column <= table.columnCount(); ++column) {
                if (!canBeImported(table.column(column))) continue;
                const auto value = std::ranges::find(read, column, &ImportedValue::column);
                row.push_back({value == read.end() ? Text(u"") : value->text});
            }
        }
        return true;
    }

    static XmlNode nextElement(XmlNode node) {  // from this one on
        while (node && node.kind() != XmlNode::Kind::element) node = node.next();
        return node;
    }

    // A document that brings its schema has another element around both.
    static XmlNode rootOf(const CvxXML& document) {
        const XmlNode first = nextElement(document.root().firstChild());
        const XmlNode behind = isSchema(first) ? nextElement(first.next()) : XmlNode();
        return behind ? behind : document.root();
    }
    static bool isSchema(const XmlNode& element) { return element.name().view().ends_with(u":schema"); }

    // To each of the rows. Where elements with several values come again they are rows of a group, and what stands
    // around them holds for all.
    static void addValues(const XmlNode& element, std::vector<ImportedRow>& rows) {
        XmlNode child = nextElement(element.firstChild());
        for (ImportedRow& row : rows)
            if (!child) row.push_back({contentOf(element)});
        while (child) {
            const Text name = child.name();
            const XmlNode second = nextElement(child.next());
            const bool isGroup = rows.size() == 1 && second && second.name() == name && nextElement(child.firstChild());
            if (!isGroup) {
                addValues(child, rows);
                child = second;
                continue;
            }
            const ImportedRow above = std::exchange(rows, {}).front();
            for (; child && child.name() == name; child = nextElement(child.next())) {
                std::vector<ImportedRow> ofChild = {above};
                addValues(child, ofChild);
                std::ranges::move(ofChild, std::back_inserter(rows));
            }
        }
    }

    Status readWithTemplate(const Text& name) {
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
        const XmlShape mapping(*instance_->table, shape.root(), place_.firstTarget, trace_);
        if (mapping.mappedCount() == 0)
            return fail(Status::badTemplate, vxFormatMessage(MessageName::templateNamesNoColumn, {name}));
        CvxXML document;
        if (const Status loaded = load(document); loaded != Status::ok) return loaded;
        rows_ = mapping.rowsOf(rootOf(document));
        return Status::ok;
    }

    Status load(CvxXML& document, const CvxXML::ElementEnds& elementEnds = {}) {
        bool isLoaded = false;
        if (place_.source == ImportSource::file)
            isLoaded = document.LoadFile(toUtf8(place_.name), elementEnds);
        else
            isLoaded = document.LoadText(place_.source == ImportSource::clipboard ? clipboardText() : place_.name,
                                         elementEnds);
        if (isLoaded) return Status::ok;
        return fail(Status::noXml,
                    withReason(vxFormatMessage(MessageName::unreadableDocument), document.GetErrorText()));
    }

    static Text withReason(const Text& message, const Text& reason) {
        return reason.empty() ? message : Text(std::u16string(message) + u"\r\n" + std::u16string(reason));
    }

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
        if (!file || !file->write(trace_) || !file->finish())
            logFailure("XML import", std::runtime_error("the trace cannot be written"));
    }

    const ImportPlace place_;
    VX_INSTANCE* const instance_;
    std::u16string trace_;
    std::vector<ImportedRow> rows_;
    std::size_t next_ = 0;
};

}  // namespace

std::unique_ptr<CVX_ImportData> newXmlImporter(const ImportPlace& place, VX_INSTANCE* instance) {
    return std::make_unique<CVX_ImportDataXML>(place, instance);
}
