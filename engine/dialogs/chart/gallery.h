// The types of charts as pictures to choose from. It tells its parent noticeChosen.
#pragma once

#include "platform/windows/lists.h"

constexpr std::u16string_view galleryClass = u"chartgallery";
void registerGallery();

int typeInGallery(WindowHandle gallery);
void chooseInGallery(WindowHandle gallery, int type);
