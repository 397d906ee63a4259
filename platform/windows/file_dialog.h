// Asks the user for a file to write or to read.
#pragma once

#include "platform/windows/dialogs.h"

#include <functional>
#include <optional>
#include <vector>

struct FileType {
    Text name;      // such as "Text"
    Text patterns;  // such as "*.txt;*.text"
};
// Reads a list such as "Text|*.txt|CSV|*.csv|".
std::vector<FileType> fileTypes(std::u16string_view list, char16_t separator);

struct FileRequest {
    Text title;
    WindowHandle owner = 0;
    bool writes = true;  // whether the file is to be written; if it exists, the user is asked first
    Text fileName;       // the name that the dialog suggests
    std::vector<FileType> types;
    int type = 0;
    // Returns the type for a known extension such as ".pdf". If the name of a file to be written has this extension,
    // the file gets this type, unless the user has already chosen another one.
    std::function<std::optional<int>(std::u16string_view ending)> typeOf = nullptr;
    std::function<void()> help = nullptr;
    // A window property, by which the caller can recognise the dialog. Empty for none.
    std::u16string_view property;

    // An additional choice, such as the encoding. `hasChoice` returns whether the user can make it for a file type.
    Text choiceName;
    std::vector<Text> choices;
    int choice = 0;
    std::function<bool(int type)> hasChoice = nullptr;
    // Returns the default choice for a file type. It is selected when the user changes to this file type, unless the
    // user has already selected another choice.
    std::function<int(int type)> usualChoice = nullptr;

    // An additional check box, beside the choice.
    Text tickName;
    bool isTicked = false;
};
struct ChosenFile {
    Text path;
    int type = 0, choice = -1;  // `choice` is -1 if this type has no additional choice
    bool isTicked = false;
};
std::optional<ChosenFile> askFile(const FileRequest& request);
