#!/usr/bin/env bash
# The table in docs/architecture.md is true: it has every folder of the engine, and none includes one that is above it.
# What a room keeps with an instance is its own business: others come through its other headers.
set -eu
cd "$(dirname "$0")/.."
find engine -name '*.h' -o -name '*.cpp' | LC_ALL=C sort | xargs awk '
    function roomOf(path, parts) { split(path, parts, "/"); return parts[2] }
    function fail(text) { print text; failed = 1 }
    FILENAME == "docs/architecture.md" {
        if (/^\| `engine\/[a-z]+`/) place[roomOf(substr($2, 2, length($2) - 2))] = ++rooms
        next
    }
    FNR == 1 && !(roomOf(FILENAME) in place) { fail(FILENAME ": the table does not have this folder") }
    /^#include "engine\// {
        split($0, quoted, "\"")
        if (place[roomOf(quoted[2])] < place[roomOf(FILENAME)])
            fail(FILENAME ":" FNR ": includes " quoted[2] ", which stands above")
        if (quoted[2] ~ /\/state\.h$/ && roomOf(quoted[2]) != roomOf(FILENAME) && roomOf(FILENAME) != "delegates")
            fail(FILENAME ":" FNR ": includes " quoted[2] ", which is for its own room: what others need stands in the" \
                 " headers beside it")
    }
    END { exit failed || !rooms }' docs/architecture.md
