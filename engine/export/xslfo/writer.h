// Writes a document of formatting objects (XSL-FO 1.0) for programs that lay out pages.
//
// A page is written as it comes, and what stands above and below it when it is full. Pages on which both are the same
// follow each other in one sequence; another one begins a new one. The head of the document is added at the end, when
// the size of the pages is known.
#pragma once

#include "engine/export/xslfo/style.h"
#include "platform/files/long_text.h"

#include <functional>
#include <string>
#include <string_view>

class CvxXSLFO {
public:
    explicit CvxXSLFO(const VX_INSTANCE& instance) : instance_(instance) {}

    // Where the next elements go
    void BeginRegionBefore();  // above the page, in place of what was there
    void BeginRegionAfter();   // below it
    void endRegion();          // back to the page
    void dropRegionAfter() { below_.clear(); }

    enum class Room : std::uint8_t { open, cut, cutLine };  // what happens to a text that is longer than its place
    void BeginBlockContainer(VX_GOB_STYLE& style, Room room = Room::open);
    void EndBlockContainer();
    void Block(std::u16string_view text, const VX_GOB_STYLE& style, Room room = Room::open);
    void Picture(std::u16string_view fileName, const VX_GOB_STYLE& style);
    void PictureButton(std::u16string_view fileName, const VX_GOB_STYLE& style);
    void TextButton(std::u16string_view text, VX_GOB_STYLE style);
    struct Box {
        bool isOn = false, threeD = false, scales = false;
    };
    int ButtonSize(const VX_GOB_STYLE& style, Box box) const;
    void CheckBox(const VX_GOB_STYLE& style, Box box);
    void RadioButton(const VX_GOB_STYLE& style, Box box);
    void Line(const VX_GOB_STYLE& style, bool rises);  // to the right
    // What has no room on the page is taken back.
    std::size_t endOfBody() const { return body_.size(); }
    void cutBody(std::size_t end) { body_.resize(end); }
    void endPage();
    void indent() { *target_ += u"     "; }
    void NewLine() { *target_ += u"\r\n"; }

    struct Pages {
        int width = 0, height = 0;  // of what is on them
        int below = 0;              // height of what stands below; 0 for nothing
        int count = 0;
    };
    bool EndDocument(const Pages& pages, const std::function<bool(std::u16string_view part)>& take);

private:
    void length(std::string_view name, int value);  // an attribute, unless it is not given
    void AppendLength(int value);
    std::string inInches(int value) const;
    void AppendColor(Color color);
    void background(const VX_GOB_STYLE& style);
    void border(int code);
    void WriteContainerAttributes(VX_GOB_STYLE& style);
    void WriteFontAttributes(const VX_GOB_STYLE& style);
    void write(std::string_view ascii);
    void WriteText(std::u16string_view text);
    std::string sizeOf(const VX_GOB_STYLE& style, Box box, const char* fixed) const;
    void beginImage();
    void beginDrawing(std::string_view size, std::string_view look);
    void endDrawing();

    const VX_INSTANCE& instance_;
    std::u16string body_, above_, below_;
    std::u16string* target_ = &body_;
    std::u16string gathered_, aroundLast_;  // what stands above and below the last page
    LongText pages_;                        // those that are full
    int breaks_ = 0;                        // since the sequence began
};
