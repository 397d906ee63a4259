// Writes a PDF file. It consists of numbered objects, each of which is written when it is complete. Only their
// positions are kept in memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct libdeflate_compressor;

class PdfFile {
public:
    // Receives the next bytes of the file. Returns false if they could not be written.
    using Writer = std::function<bool(std::span<const std::byte>)>;

    explicit PdfFile(Writer writer);
    ~PdfFile();
    PdfFile(const PdfFile&) = delete;
    PdfFile& operator=(const PdfFile&) = delete;

    // Returns a number for a new object, so that other objects can refer to it before it is written.
    int reserve();
    void write(int object, std::string_view value);
    void writeStream(int object, std::string_view entries, std::string_view content);  // compresses the content

    void addPage(std::string_view entries);
    bool finish(std::u16string_view title);  // returns whether the whole file was written

private:
    // A node in the tree of pages. With this tree, viewers quickly find one page among thousands.
    struct Branch {
        int object = 0;
        int pages = 0;
        std::vector<int> children;
    };
    int parentOf(int child, int pages, std::size_t height);
    void writeBranch(const Branch& branch, int parent);
    int writePageTree();

    void begin(int object);
    void put(std::string_view bytes);

    Writer writer_;
    bool works_ = true;
    std::uint64_t written_ = 0;
    std::vector<std::uint64_t> places_;  // positions of the objects in the file; 0 if not written yet
    // The page tree of the PDF file. On each level, one node is still unfinished, and this vector contains these nodes.
    // The node of level 0 contains pages, the others contain nodes of the level below.
    std::vector<Branch> branches_;
    libdeflate_compressor* packer_;
    std::string packed_;  // buffer for compressed content
};

// Values as PDF files contain them: a reference to an object, a text in any script, and a character in hexadecimal
// digits.
std::string pdfReference(int object);
std::string pdfText(std::u16string_view text);
std::string pdfHex(char16_t unit);
