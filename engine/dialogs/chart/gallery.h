// A control that shows the types of charts as pictures. When the user chooses another one, it sends noticeChosen to its
// parent.
#pragma once

#include "engine/graph/codes.h"
#include "platform/windows/lists.h"

#include <optional>

constexpr std::u16string_view galleryClass = u"chartgallery";
void registerGallery();

std::optional<GraphType> typeInGallery(WindowHandle gallery);
void chooseInGallery(WindowHandle gallery, GraphType type);
