// A PDF file as numbered objects, each written when it is complete. Only their places stay in memory.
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
    // Takes the next bytes of the file; false when they could not be written.
    using Writer = std::function<bool(std::span<const std::byte>)>;

    explicit PdfFile(Writer writer);
    ~PdfFile();
    PdfFile(const PdfFile&) = delete;
    PdfFile& operator=(const PdfFile&) = delete;

    int reserve();  // the number of an object that others name before it is written
    void write(int object, std::string_view value);
    void writeStream(int object, std::string_view entries, std::string_view content);  // packed

    void addPage(std::string_view entries);
    bool finish(std::u16string_view title);  // whether all of it was written

private:
    // Pages hang on a tree, so that viewers find one among thousands at once.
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
    std::vector<std::uint64_t> places_;  // of the objects; 0 while one is not written
    std::vector<Branch> branches_;       // that still grow, from those of the pages up
    libdeflate_compressor* packer_;
    std::string packed_;  // room for what it makes
};

// Values as files have them: how others name an object, a text in any script, and the number of one character.
std::string pdfReference(int object);
std::string pdfText(std::u16string_view text);
std::string pdfHex(char16_t unit);
