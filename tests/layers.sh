#!/usr/bin/env bash
# Checks the layers of the engine. The table in docs/architecture.md has to list every folder, and a folder may only
# include headers of folders that are further down in it. The header state.h is only for its own folder.
set -eu
cd "$(dirname "$0")/.."
find engine -name '*.h' -o -name '*.cpp' | LC_ALL=C sort | xargs awk '
    function folderOf(path, parts) { split(path, parts, "/"); return parts[2] }
    function fail(text) { print text; failed = 1 }
    FILENAME == "docs/architecture.md" {
        if (/^\| `engine\/[a-z]+`/) layer[folderOf(substr($2, 2, length($2) - 2))] = ++folders
        next
    }
    FNR == 1 && !(folderOf(FILENAME) in layer) { fail(FILENAME ": the table does not have this folder") }
    /^#include "engine\// {
        split($0, quoted, "\"")
        if (layer[folderOf(quoted[2])] < layer[folderOf(FILENAME)])
            fail(FILENAME ":" FNR ": includes " quoted[2] ", which is in a higher layer")
        if (quoted[2] ~ /\/state\.h$/ && folderOf(quoted[2]) != folderOf(FILENAME))
            fail(FILENAME ":" FNR ": includes " quoted[2] ", which is only for its own folder. Use the headers beside it")
    }
    END { exit failed || !folders }' docs/architecture.md
