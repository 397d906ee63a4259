// Runs the scripts of web pages with Node.js instead of a browser.
#pragma once

#include "platform/text/unicode.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

// Runs a script. Returns what it prints, including its errors.
inline std::string runScript(std::u16string_view script) {
    std::string file = std::filesystem::temp_directory_path() / "orvex-script-XXXXXX";
    const int opened = ::mkstemp(file.data());
    if (opened < 0) return "no file for the script";
    std::FILE* const written = ::fdopen(opened, "w");
    std::fputs(toUtf8(script).c_str(), written);
    std::fclose(written);

    const std::string output = everythingFrom("nodejs '" + file + "'");
    std::filesystem::remove(file);
    return output;
}

// Simulates the drop-down lists of a page. Tests add this code to the script of the page. As in a browser, options can
// be moved from one list to another, and one option is always selected, unless a script selects a value that the list
// does not have.
inline constexpr const char16_t* selects =
    uR"js(
function Holder() { this.childNodes = []; }
Holder.prototype.insertBefore = function (node, next) {
    var place = next ? this.childNodes.indexOf(next) : this.childNodes.length;
    var moved = node.childNodes ? node.childNodes.splice(0) : [node];
    for (var each of moved) if (each.holder) each.holder.childNodes = each.holder.childNodes.filter((one) => one != each);
    for (each of moved) each.holder = this;
    this.childNodes.splice(place, 0, ...moved);
};
Holder.prototype.appendChild = function (node) { this.insertBefore(node, null); };
function Option(text, value) {
    this.text = text;
    this.value = value;
    Object.defineProperty(this, "index", { get: function () { return this.holder.childNodes.indexOf(this); } });
    Object.defineProperty(this, "nextSibling", { get: function () { return this.holder.childNodes[this.index + 1]; } });
}
document.createDocumentFragment = function () { return new Holder(); };
function list(name, markup) {
    var made = Object.assign(new Holder(), controls[name], { chosen: null, removeAttribute: function () {} });
    Object.defineProperties(made, {
        options: { get: function () { return this.childNodes; } },
        selectedIndex: { get: function () { return this.chosen ? Math.max(0, this.childNodes.indexOf(this.chosen)) : -1; },
            set: function (index) { this.chosen = this.childNodes[index]; } },
        value: { set: function (value) { this.selectedIndex = this.options.findIndex((option) => option.value == value); } },
        textContent: { set: function () { this.childNodes = []; } }
    });
    for (var [, value, selected, text] of markup.matchAll(/<OPTION VALUE="(.*?)"( SELECTED)?>(.*)/g)) {
        made.appendChild(new Option(text, value));
        if (selected) made.selectedIndex = made.options.length - 1;
    }
    controls[name] = made;
}
)js";
