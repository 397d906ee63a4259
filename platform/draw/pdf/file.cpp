#include "platform/draw/pdf/file.h"

#include <libdeflate.h>

#include <array>
#include <ctime>
#include <new>
#include <utility>

namespace {

constexpr std::size_t childrenOfBranch = 64;
constexpr int usualEffort = 6;  // compression level, from 0 (none) to 12

std::string timeNow() {
    const std::time_t now = std::time(nullptr);
    std::tm parts = {};
    gmtime_r(&now, &parts);
    std::array<char, 32> text = {};
    return {text.data(), std::strftime(text.data(), text.size(), "(D:%Y%m%d%H%M%SZ)", &parts)};
}

}  // namespace

std::string pdfReference(int object) { return std::to_string(object) + " 0 R"; }

std::string pdfHex(char16_t unit) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    return {digits[unit >> 12], digits[unit >> 8 & 0xF], digits[unit >> 4 & 0xF], digits[unit & 0xF]};
}

std::string pdfText(std::u16string_view text) {
    std::string value = "<FEFF";
    for (const char16_t unit : text) value += pdfHex(unit);
    return value + '>';
}

PdfFile::PdfFile(Writer writer) : writer_(std::move(writer)), packer_(libdeflate_alloc_compressor(usualEffort)) {
    if (!packer_) throw std::bad_alloc();
    // These bytes show that the file is not a text. Otherwise some programs that send files would change its line ends.
    put("%PDF-1.5\n%\xE2\xE3\xCF\xD3\n");
}

PdfFile::~PdfFile() { libdeflate_free_compressor(packer_); }

int PdfFile::reserve() {
    places_.push_back(0);
    return static_cast<int>(places_.size());
}

void PdfFile::put(std::string_view bytes) {
    works_ = works_ && writer_(std::as_bytes(std::span(bytes)));
    written_ += bytes.size();
}

void PdfFile::begin(int object) {
    places_[object - 1] = written_;
    put(std::to_string(object) + " 0 obj\n");
}

void PdfFile::write(int object, std::string_view value) {
    begin(object);
    put(value);
    put("\nendobj\n");
}

void PdfFile::writeStream(int object, std::string_view entries, std::string_view content) {
    packed_.resize(std::max(packed_.size(), libdeflate_zlib_compress_bound(packer_, content.size())));
    const std::size_t size =
        libdeflate_zlib_compress(packer_, content.data(), content.size(), packed_.data(), packed_.size());
    begin(object);
    put("<<");
    put(entries);
    put("/Filter/FlateDecode/Length " + std::to_string(size) + ">>\nstream\n");
    put(std::string_view(packed_).substr(0, size));
    put("\nendstream\nendobj\n");
}

// Pages

// Adds a child to the current node of a level. If this node is full, writes it, and begins a new one for the child.
// Returns the object number of the node that has got the child. A full node is not written earlier, because it could
// still become the root, which has no parent.
int PdfFile::parentOf(int child, int pages, std::size_t height) {
    if (height == branches_.size()) branches_.emplace_back();
    if (branches_[height].children.size() == childrenOfBranch) {
        const Branch full = std::exchange(branches_[height], {});
        writeBranch(full, parentOf(full.object, full.pages, height + 1));
    }
    Branch& branch = branches_[height];
    if (!branch.object) branch.object = reserve();
    branch.children.push_back(child);
    branch.pages += pages;
    return branch.object;
}

void PdfFile::writeBranch(const Branch& branch, int parent) {
    std::string value = "<</Type/Pages/Count " + std::to_string(branch.pages);
    if (parent) value += "/Parent " + pdfReference(parent);
    value += "/Kids[";
    for (const int child : branch.children) value += pdfReference(child) + ' ';
    write(branch.object, value + "]>>");
}

int PdfFile::writePageTree() {
    if (branches_.empty()) branches_.push_back({reserve(), 0, {}});
    for (std::size_t height = 0; height + 1 < branches_.size(); ++height) {
        const Branch last = branches_[height];
        writeBranch(last, parentOf(last.object, last.pages, height + 1));
    }
    writeBranch(branches_.back(), 0);
    return branches_.back().object;
}

void PdfFile::addPage(std::string_view entries) {
    const int page = reserve();
    const int parent = parentOf(page, 1, 0);
    write(page, "<</Type/Page/Parent " + pdfReference(parent) + std::string(entries) + ">>");
}

bool PdfFile::finish(std::u16string_view title) {
    const int pages = writePageTree(), catalog = reserve(), facts = reserve(), table = reserve();
    write(catalog, "<</Type/Catalog/Pages " + pdfReference(pages) + ">>");
    write(facts,
          "<</Producer(Orvex)/CreationDate" + timeNow() + (title.empty() ? "" : "/Title" + pdfText(title)) + ">>");

    // The cross-reference table has a row for each object, with three numbers: 1 if the object was written, its
    // position in the file, and 0 as its generation.
    const std::uint64_t start = written_;
    places_[table - 1] = start;
    int width = 1;
    while (start >> 8 * width) ++width;
    std::string rows(static_cast<std::size_t>(width) + 2, '\0');
    for (const std::uint64_t place : places_) {
        rows += place ? '\1' : '\0';
        for (int byte = width - 1; byte >= 0; --byte) rows += static_cast<char>(place >> 8 * byte);
        rows += '\0';
    }
    writeStream(table,
                "/Type/XRef/W[1 " + std::to_string(width) + " 1]/Size " + std::to_string(places_.size() + 1) +
                    "/Root " + pdfReference(catalog) + "/Info " + pdfReference(facts),
                rows);
    put("startxref\n" + std::to_string(start) + "\n%%EOF\n");
    return works_;
}
