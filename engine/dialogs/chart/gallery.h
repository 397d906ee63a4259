// The types of charts as pictures to choose from. It tells its parent noticeChosen.
#pragma once

#include "engine/graph/codes.h"
#include "platform/windows/lists.h"

#include <optional>

constexpr std::u16string_view galleryClass = u"chartgallery";
void registerGallery();

std::optional<GraphType> typeInGallery(WindowHandle gallery);
void chooseInGallery(WindowHandle gallery, GraphType type);
