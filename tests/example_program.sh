#!/usr/bin/env bash
# Installs the library and the command orvex, and checks that the command starts from there. Then builds the example
# programs with the installed library, as other programmers would, runs them, and checks what they print:
# ./tests/example_program.sh BUILD_FOLDER
set -eu
root=$(cd "$(dirname "$0")/.." && pwd)
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT

rm -f "$1/install_manifest.txt" # belongs to root if somebody has installed the library for all users
cmake --install "$1" --prefix "$place" >/dev/null
env -u LD_LIBRARY_PATH "$place/bin/orvex" --help | grep -q REPORT
export PKG_CONFIG_PATH=$(dirname "$(find "$place" -name orvex.pc)") LD_LIBRARY_PATH=$(dirname "$(find "$place" -name liborvex.so)")
# All headers can be included together, in C and in C++.
(cd "$place/include" && printf '#include <%s>\n' orvex/*.h) >"$place/all.c"
cc -std=c11 -Wall -Wextra -Werror -fsyntax-only $(pkg-config --cflags orvex) "$place/all.c"
c++ -std=c++20 -Wall -Wextra -Werror -fsyntax-only $(pkg-config --cflags orvex) -x c++ "$place/all.c"
for program in restock order_entry stock_sheet; do
    cc -std=c11 -Wall -Wextra -Werror "$root/examples/$program.c" $(pkg-config --cflags --libs orvex) -o "$place/$program"
done

sqlite3 "$place/sample.db" <"$root/examples/sample.sql"
short=$(sqlite3 "$place/sample.db" 'select count(*) from products where stock < 50')
"$place/restock" "$place/sample.db" | tee "$place/first"
grep -q "^$short products changed" "$place/first"
"$place/restock" "$place/sample.db" | grep '^0 products changed'
"$place/restock" "$place/empty.db" 2>&1 | grep '^The products cannot be read: .*no such table: products'

"$place/stock_sheet" | tr '\n' ' ' | grep -q "^In stock: 856 Boxes of 24: 36 $"

# This example stores a report with its rows as bytes, and makes it again from them.
cc -std=c11 -Wall -Wextra -Werror "$root/examples/price_list.c" $(pkg-config --cflags --libs orvex) -o "$place/price_list"
mkdir "$place/build"
ln -s "$root/examples" "$place/examples"
ln -s ../sample.db "$place/build/sample.db"
(cd "$place" && ./price_list) | tee "$place/prices"
for line in "products	../../.... ..:..:..	" "16 products came" "16 products were kept" "Almond biscotti: 4.35" "Rye crackers: 3.10"; do
    tr -d '\r' <"$place/prices" | grep -q "^$line\$" || { echo "Not printed: $line"; exit 1; }
done
