// Asks a person for a file: one to write, or one to read.
#pragma once

#include "platform/windows/dialogs.h"

#include <functional>
#include <optional>
#include <vector>

struct FileType {
    Text name;      // "Text"
    Text patterns;  // "*.txt;*.text"
};
std::vector<FileType> fileTypes(std::u16string_view list, char16_t separator);  // "Text|*.txt|CSV|*.csv|"

struct FileRequest {
    Text title;
    WindowHandle owner = 0;
    bool writes = true;  // a file that is there is replaced only when the person agrees
    Text fileName;       // to begin with
    std::vector<FileType> types;
    int type = 0;
    // While nobody has chosen a type: the one that an ending like ".pdf" belongs to, which then chooses it.
    std::function<std::optional<int>(std::u16string_view ending)> typeOf = nullptr;
    std::function<void()> help = nullptr;
    std::u16string_view property;  // by which programs know the window; none: they do not

    // One more choice, for the types that have it.
    Text choiceName;
    std::vector<Text> choices;
    int choice = 0;
    std::function<bool(int type)> hasChoice = nullptr;
    std::function<int(int type)> usualChoice = nullptr;  // when a person comes to the type, unless she has chosen

    // And something to tick, beside the choice.
    Text tickName;
    bool isTicked = false;
};
struct ChosenFile {
    Text path;
    int type = 0, choice = -1;  // -1: none, or the type has no such choice
    bool isTicked = false;
};
std::optional<ChosenFile> askFile(const FileRequest& request);
