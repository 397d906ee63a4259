// The objects that are drawn in bands. Every kind has the members of VX_GOB, and its own type adds others.
//
// An attribute can be empty if the definition does not set it. The positions and sizes of objects are in units of the
// report, and are converted to pixels when layout or painting code reads them. The initial values of the members are
// the defaults of the definition language.
#pragma once

#include "engine/model/attr.h"
#include "engine/model/rows_by_kind.h"

#include <cstdint>
#include <memory>
#include <vector>

struct VX_BAND;
struct VX_INSTANCE;

// Stored definitions contain these numbers.
enum class ObjectKind : std::uint8_t {
    bitmap,
    column,
    compute,
    ellipse,
    line,
    rectangle,
    roundRectangle,
    text,
    tableBlob,
    graph,
    crosstab,
    report,
    ole,
    button,
    groupBox,
    inkPicture,
    count
};

enum class SlideUp : std::uint8_t { no, allAbove, directlyAbove };
// The border around an object. Only web pages use `grooved`.
struct Border {
    enum { none, shadowBox, box, resizable, underlined, lowered, raised, raised3D, lowered3D, grooved };
};
enum class LetterCase : std::uint8_t { any, upper, lower };

// Groups of attributes that several kinds of objects share.

struct VX_FONT_ATTRS {
    Attr charset, face, family, height, italic, pitch, strikethrough, weight, width, underline, orientation, escapement;
};

struct VX_BACKGROUND_ATTRS {
    Attr mode, color;
};

struct VX_PEN_ATTRS {
    Attr style, width, color;
};

struct VX_BRUSH_ATTRS {
    Attr hatch, color;
};

struct AccessibleAttrs {
    Attr name, description;
    int role = 0;
};

struct LinkArgument {
    Text name;
    Attr value;
};

struct VX_HTML_LINK {
    Attr link, target;
    Text argumentText;
    std::vector<LinkArgument> arguments;
};

// A part that few objects have. It is created when it is first needed, and copied with its owner.
template <class T>
class Block {
public:
    Block() = default;
    Block(const Block& other) : value_(other.value_ ? std::make_unique<T>(*other.value_) : nullptr) {}
    Block(Block&&) noexcept = default;
    Block& operator=(Block other) noexcept {
        value_ = std::move(other.value_);
        return *this;
    }

    T& make() {
        if (!value_) value_ = std::make_unique<T>();
        return *value_;
    }
    void reset() { value_.reset(); }
    T* get() const { return value_.get(); }
    T* operator->() const { return value_.get(); }
    explicit operator bool() const { return value_ != nullptr; }

private:
    std::unique_ptr<T> value_;
};

struct VX_GOB {
    explicit VX_GOB(ObjectKind ofKind) : kind(ofKind) {}
    virtual ~VX_GOB() = default;
    virtual std::unique_ptr<VX_GOB> copy() const = 0;  // without its band; attributes are shared

    const ObjectKind kind;
    VX_BAND* band = nullptr;

    Text name;  // lower case
    Attr visible, tag, pointer, border;
    Attr x, y, width, height;  // a line has x1, y1, x2, y2 instead
    bool moveable = false, resizeable = false;
    bool slideLeft = false;
    bool heightAutosize = false, widthAutosize = false;
    bool sizeToDisplay = false;  // fills the window or page, so it does not count for the width of the report
    bool rightToLeft = false;
    SlideUp slideUp = SlideUp::no;
    bool hideSnaked = false;
    bool isHiddenWithColumn = false;  // because the column of a grid is hidden; overrides `visible`
    AccessibleAttrs accessible;

protected:
    VX_GOB(const VX_GOB&) = default;
};

// A kind of object: its number and how it is copied.
template <class Type, ObjectKind number>
struct GobOfKind : VX_GOB {
    static constexpr ObjectKind ownKind = number;
    GobOfKind() : VX_GOB(number) {}
    std::unique_ptr<VX_GOB> copy() const override {
        auto copied = std::make_unique<Type>(static_cast<const Type&>(*this));
        copied->band = nullptr;
        return copied;
    }
};

std::unique_ptr<VX_GOB> newObject(ObjectKind kind);

template <class Type>
Type* as(VX_GOB* object) {
    return object && object->kind == Type::ownKind ? static_cast<Type*>(object) : nullptr;
}
template <class Type>
const Type* as(const VX_GOB* object) {
    return object && object->kind == Type::ownKind ? static_cast<const Type*>(object) : nullptr;
}
