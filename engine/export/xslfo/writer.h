// Writes a document of formatting objects (XSL-FO 1.0) for programs that lay out pages.
//
// The final header and the footer of a page are written after its rows. Successive pages with the same header and
// footer form one page sequence, unless it would become too long. The beginning of the document is made last, when the
// size of the pages is known.
#pragma once

#include "engine/export/xslfo/style.h"
#include "platform/files/long_text.h"

#include <functional>
#include <string>
#include <string_view>

class CvxXSLFO {
public:
    explicit CvxXSLFO(const VX_INSTANCE& instance) : instance_(instance) {}

    // Choose where the next elements are written
    void BeginRegionBefore();  // the header, in place of the previous one
    void BeginRegionAfter();   // the footer
    void endRegion();          // back to the rows
    void dropRegionAfter() { below_.clear(); }

    enum class Room : std::uint8_t { open, cut, cutLine };  // what happens to a text that is too long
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
    void Line(const VX_GOB_STYLE& style, bool rises);  // `rises`: whether it goes up from left to right
    // If a band does not fit on the page, cutBody() removes it. Call endOfBody() before you write the band.
    std::size_t endOfBody() const { return body_.size(); }
    void cutBody(std::size_t end) { body_.resize(end); }
    void endPage();
    void indent() { *target_ += u"     "; }
    void NewLine() { *target_ += u"\r\n"; }

    struct Pages {
        int width = 0, height = 0;  // of the content
        int below = 0;              // height of the footer; 0 for none
        int count = 0;
    };
    bool EndDocument(const Pages& pages, const std::function<bool(std::u16string_view part)>& take);

private:
    void length(std::string_view name, int value);  // writes an attribute, unless the value is notGiven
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
    // The pages that are being collected, and the header and footer of the last one.
    std::u16string gathered_, aroundLast_;
    LongText pages_;  // complete pages
    int breaks_ = 0;  // page breaks since the page sequence began
};
