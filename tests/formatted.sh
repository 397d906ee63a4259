#!/usr/bin/env bash
# Checks that all C++ files are formatted as .clang-format says. With --mend, formats them. The C files (public headers
# and examples) are formatted by hand.
set -eu
cd "$(dirname "$0")/.."
version=$(clang-format --version | sed 's/.*version \([0-9]*\).*/\1/')
if [ "$version" != 14 ]; then
    echo "Skipped: clang-format $version sets some lines otherwise than 14, which these files follow."
    exit 77
fi
action=(--dry-run --Werror)
[ "${1:-}" != --mend ] || action=(-i)
find bench engine host platform tests \( -name '*.h' -o -name '*.cpp' \) -print0 |
    xargs -0 -n 50 -P "$(nproc)" clang-format "${action[@]}"
