/*
 * Asks the user for a file to open or to save, showing one folder at a time. The messages of the
 * dialog arrive in handle(), which copies a chosen entry into the name field, reacts to another
 * file type, and passes a confirmed name to accept(). This enters a folder, or checks the file and
 * stores the answer in chosen_ before it ends the dialog. The folder is listed again whenever it
 * or the file type changes. Separately, a list of file types in one text can be split into names
 * and patterns.
 */
#include "platform/windows/file_dialog.h"

#include "platform/text/unicode.h"
#include "platform/values/collation.h"
#include "platform/windows/lists.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

namespace fs = std::filesystem;

// Programs can press the button `help` by its number, so never change this number.
enum Control { folderName = 100, entries, name, type, choice, choiceLabel, tick, help = 1038 };
constexpr std::u16string_view folderSign = u"/", upwards = u"../";

Text textOf(const fs::path& path) { return fromUtf8(path.string()); }

std::vector<Text> patternsOf(const FileType& type) {
    std::vector<Text> patterns;
    std::u16string_view rest = type.patterns;
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find(u';'), rest.size());
        patterns.emplace_back(rest.substr(0, end));
        // The last pattern has no separator behind it, so the length is limited to what is left.
        // "*.txt;*.md" gives "*.txt" and "*.md", and an empty text gives no pattern, which suits()
        // takes as any file.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return patterns;
}

// Whether a file matches one of the patterns, or there are none. A pattern is a star and an ending.
bool suits(std::u16string_view file, const std::vector<Text>& patterns) {
    return patterns.empty() || std::ranges::any_of(patterns, [&](const Text& pattern) {
               // Drops the star, so "*.txt" is compared as ".txt". "*.*" becomes ".*", which
               // accepts every file, even one without a dot. The size is checked before the ending
               // of the file is cut out, because the subtraction would wrap around for a shorter
               // name.
               const std::u16string_view ending = pattern.view().substr(std::min<std::size_t>(1, pattern.size()));
               return ending == u".*" ||
                      (file.size() >= ending.size() && sameName(file.substr(file.size() - ending.size()), ending));
           });
}

class FileDialog {
public:
    explicit FileDialog(const FileRequest& request) : request_(request) {
        const fs::path given(toUtf8(request.fileName));
        std::error_code failed;
        // A name without a folder starts in the current folder. The path is made absolute so that
        // the user sees all of it, and so that "../" can lead up to the root.
        folder_ = fs::absolute(given.has_parent_path() ? given.parent_path() : fs::current_path(failed), failed);
        // If the given folder does not exist, the dialog still opens, in the current folder and
        // with the given name.
        if (!fs::is_directory(folder_, failed)) folder_ = fs::current_path(failed);
        start_ = textOf(given.filename());
    }

    std::optional<ChosenFile> ask() {
        const bool isChosen =
            Dialog::run({request_.title, 290, request_.choices.empty() ? 183 : 202, items()}, request_.owner,
                        [this](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                            // Set with each message, because handle() and the methods it calls
                            // need the dialog while run() has not returned yet.
                            dialog_ = &dialog;
                            return handle(message, word);
                        }) == answerOk;
        return isChosen ? std::optional(chosen_) : std::nullopt;
    }

private:
    std::span<const DialogItem> items() {
        constexpr std::uint32_t stop = styleTabStop;
        // The items are kept in a field because only a span of them is returned, which must stay
        // valid after this method ends.
        items_ = {{u"static", u"", folderName, 7, 7, 220, 10, staticPlain},
                  {u"listbox", u"", entries, 7, 20, 220, 118, stop | styleBorder},
                  {u"static", u"File &name:", -1, 7, 146, 60, 10},
                  {u"edit", u"", name, 70, 144, 157, 13, stop | styleBorder | editScrollAcross},
                  {u"static", u"Files of &type:", -1, 7, 165, 60, 10},
                  {u"combobox", u"", type, 70, 163, 157, 13, stop},
                  {u"static", request_.choiceName, choiceLabel, 7, 184, 60, 10},
                  {u"combobox", u"", choice, 70, 182, 157, 13, stop},
                  {u"button", request_.tickName, tick, 235, 183, 50, 11, stop | buttonCheckBox},
                  {u"button", request_.writes ? u"&Save" : u"&Open", answerOk, 235, 20, 48, 14, stop | buttonDefault},
                  {u"button", u"Cancel", answerCancel, 235, 38, 48, 14, stop},
                  {u"button", u"&Help", help, 235, 56, 48, 14, stop}};
        return items_;
    }

    void begin() {
        if (!request_.property.empty()) setWindowProperty(dialog_->window(), request_.property, 1);
        std::vector<Text> names;
        for (const FileType& each : request_.types) names.push_back(each.name);
        const WindowHandle types = listOfDropDown(dialog_->item(type)), choices = listOfDropDown(dialog_->item(choice));
        setListTexts(types, std::move(names));
        chooseInList(types, request_.type);
        setListTexts(choices, request_.choices);
        chooseInList(choices, request_.choice);
        for (const int id : {int{choice}, int{choiceLabel}}) showWindow(dialog_->item(id), !request_.choices.empty());
        showWindow(dialog_->item(help), request_.help != nullptr);
        showWindow(dialog_->item(tick), !request_.tickName.empty());
        setChecked(dialog_->item(tick), request_.isTicked);
        dialog_->setText(name, start_);
        // shownType_ already has the requested type. So if the list accepted that type, this call
        // keeps the requested choice, and only enables the controls and lists the folder.
        typeChanged();
        dialog_->startAt(name);
    }

    bool handle(unsigned message, std::uintptr_t word) {
        if (message == messageInitDialog) return begin(), false;
        if (message != messageCommand) return false;
        const int id = lowWord(word), notice = highWord(word);
        // A single and a double click both copy the entry into the name field. The double click
        // then also reaches accept() below, which reads the name from that field.
        if (id == entries && (notice == noticeChosen || notice == noticeTaken)) {
            // If nothing is chosen, a negative number becomes a huge one here, and the check of
            // the size catches it.
            const auto line = static_cast<std::size_t>(chosenInList(dialog_->item(entries)));
            const std::vector<Text>& texts = listTexts(dialog_->item(entries));
            if (line >= texts.size()) return true;  // a double click in an empty list
            dialog_->setText(name, texts[line]);
        }
        // Compares the type itself instead of the kind of notice, so choosing the same type again
        // changes nothing. Once the user has chosen another type, findEnding() no longer lets a
        // typed extension replace it.
        if (id == type && typeNow() != shownType_) {
            isTypeOpen_ = false;
            typeChanged();
        }
        if (id == help && request_.help) request_.help();
        if (id == answerCancel) dialog_->end(answerCancel);
        if (id == answerOk || notice == noticeTaken) accept();
        return true;
    }

    int typeNow() const { return std::max(0, chosenInList(listOfDropDown(dialog_->item(type)))); }
    std::vector<Text> patterns() const {
        const auto number = static_cast<std::size_t>(typeNow());
        return number < request_.types.size() ? patternsOf(request_.types[number]) : std::vector<Text>();
    }
    bool hasChoice() const {
        return !request_.choices.empty() && (!request_.hasChoice || request_.hasChoice(typeNow()));
    }
    void typeChanged() {
        // Stores the new type and compares the previous one with it in one step.
        const bool isOther = std::exchange(shownType_, typeNow()) != typeNow();
        const WindowHandle choices = listOfDropDown(dialog_->item(choice));
        // The usual choice of a type is set only while the list still has the choice that the
        // dialog gave it. If the dialog changed it from 0 to 2, another type can change it again,
        // but if the user then took 1, it stays 1.
        if (isOther && request_.usualChoice && chosenInList(choices) == givenChoice_)
            chooseInList(choices, givenChoice_ = request_.usualChoice(typeNow()));
        enableWindow(dialog_->item(choice), hasChoice());
        enableWindow(dialog_->item(choiceLabel), hasChoice());
        showFolder();
    }

    void showFolder() {
        std::vector<Text> folders, files;
        const std::vector<Text> wanted = patterns();
        std::error_code failed;
        // A folder that can't be read does not stop the dialog: the list then has only the entries
        // read before the error.
        for (fs::directory_iterator at(folder_, failed), end; !failed && at != end; at.increment(failed)) {
            const Text file = textOf(at->path().filename());
            // Has its own error code, so that one entry that can't be examined does not end the
            // loop. Such an entry counts as a file.
            std::error_code unknown;
            if (file.view().starts_with(u'.')) continue;
            // The sign at the end shows that this is a folder. It can stay in the name field,
            // since typedPath() removes it again.
            if (at->is_directory(unknown))
                folders.emplace_back(std::u16string(file.view()).append(folderSign));
            else if (suits(file, wanted))
                files.push_back(file);
        }
        // Folders and files are sorted separately, so that all folders come before the files.
        for (std::vector<Text>* list : {&folders, &files})
            std::ranges::sort(*list, [](const Text& a, const Text& b) { return compareTexts(a, b) < 0; });
        // Inserted after sorting, to stay at the top. The root has no relative path, and so no way
        // up.
        if (folder_.has_relative_path()) folders.insert(folders.begin(), Text(upwards));
        folders.insert(folders.end(), files.begin(), files.end());
        dialog_->setText(folderName, textOf(folder_));
        setListTexts(dialog_->item(entries), std::move(folders));
    }

    void tell(std::u16string_view text) const {
        showMessageBox({request_.title, Text(text), BoxButtons::ok, dialog_->window()});
    }
    bool mayReplace(const std::u16string& file) const {
        return showMessageBox({.caption = request_.title,
                               .text = Text(file + u" already exists. Replace it?"),
                               .buttons = BoxButtons::yesNo,
                               .owner = dialog_->window(),
                               .defaultsToNo = true}) == answerYes;
    }

    fs::path typedPath() const {
        const Text typed = dialog_->text(name);
        // An absolute path typed by the user replaces folder_, as `/` of std::filesystem does
        // this. Otherwise the name is added to it: "../" in /home/docs becomes "/home/".
        const fs::path path = (folder_ / toUtf8(trimmed(typed))).lexically_normal();
        // A path that ends with a separator has no file name, and its parent is the same folder
        // without the separator: "/home/" becomes "/home".
        return path.has_filename() ? path : path.parent_path();
    }

    void enter(const fs::path& folder) {
        folder_ = folder;
        // The name was that of the folder just entered. If it stayed, the next confirmation would
        // look for it inside this folder.
        dialog_->setText(name, u"");
        showFolder();
    }

    // Adds the extension of the file type if the path has no extension. If FileRequest::typeOf is set, and the user has
    // not chosen another file type, a known extension selects its file type, and an unknown one counts as a part of the
    // name.
    void findEnding(fs::path& path) {
        bool hasEnding = path.has_extension();
        // isTypeOpen_ can only be true if the request has a typeOf function, so calling it needs
        // no other check.
        if (hasEnding && isTypeOpen_) {
            const std::optional<int> found = request_.typeOf(textOf(path.extension()));
            hasEnding = found.has_value();
            if (found && *found != typeNow()) {
                chooseInList(listOfDropDown(dialog_->item(type)), *found);
                typeChanged();
            }
        }
        // Read only now, because the extension may have selected another type above.
        const std::vector<Text> wanted = patterns();
        // Uses the first pattern: with "*.txt;*.text", "report" becomes "report.txt". If typeOf
        // does not know ".v2", "report.v2" becomes "report.v2.txt". A pattern for all files adds
        // nothing.
        if (!hasEnding && !wanted.empty() && !wanted[0].view().ends_with(u".*"))
            path += toUtf8(wanted[0].view().substr(1));
    }

    void accept() {
        if (trimmed(dialog_->text(name)).empty()) return setFocus(dialog_->item(name));
        fs::path path = typedPath();
        std::error_code failed;
        // Folders are tried before an extension is added, so that typing "docs" opens that folder
        // instead of naming a file docs.txt.
        if (fs::is_directory(path, failed)) return enter(path);
        // Must come before the checks below, so that they and the question about replacing apply
        // to the file that is returned.
        if (request_.writes) findEnding(path);
        const std::u16string shown(textOf(path).view());
        if (!fs::is_directory(path.parent_path(), failed))
            return tell(u"There is no folder " + std::u16string(textOf(path.parent_path()).view()) + u".");
        const bool isThere = fs::exists(path, failed);
        if (!request_.writes && !isThere) return tell(u"There is no file " + shown + u".");
        if (request_.writes && isThere && !mayReplace(shown)) return;
        // The choice is -1 if there are no choices or the chosen type does not have any, even
        // though the disabled list may still show one.
        chosen_ = {textOf(path), typeNow(), hasChoice() ? chosenInList(listOfDropDown(dialog_->item(choice))) : -1,
                   isChecked(dialog_->item(tick))};
        dialog_->end(answerOk);
    }

    // Only a reference, so the request must exist until ask() has returned. It is declared first
    // because the fields further down take their initial values from it.
    const FileRequest& request_;
    std::vector<DialogItem> items_;
    fs::path folder_;
    Text start_;
    Dialog* dialog_ = nullptr;
    bool isTypeOpen_ = request_.typeOf != nullptr;
    int shownType_ = request_.type, givenChoice_ = request_.choice;
    ChosenFile chosen_;
};

}  // namespace

std::vector<FileType> fileTypes(std::u16string_view list, char16_t separator) {
    std::vector<FileType> types;
    const auto take = [&] {
        // With '|' as the separator, "Text|*.txt|All|*.*" gives two types. If the last name has no
        // patterns behind it, they are empty, and this type shows all files.
        const std::size_t end = std::min(list.find(separator), list.size());
        const Text part(list.substr(0, end));
        list.remove_prefix(std::min(end + 1, list.size()));
        return part;
    };
    while (!list.empty()) {
        const Text name = take();
        types.push_back({name, take()});
    }
    return types;
}

std::optional<ChosenFile> askFile(const FileRequest& request) { return FileDialog(request).ask(); }
