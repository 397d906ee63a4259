#!/usr/bin/env bash
# Checks that other programs can read our files: ./tests/readers.sh BUILD_FOLDER
#
# Saves the rows of each example as SQL statements and as CSV, and reads both into a database. They have to be the same.
set -u
root=$(cd "$(dirname "$0")/.." && pwd)
program=$(cd "$1" && pwd)/bin/orvex
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
unset DISPLAY WAYLAND_DISPLAY
cd "$place" || exit 1
sqlite3 sample.db <"$root/examples/sample.sql" || exit 1

failures=0 compared=0
for report in "$root"/examples/*.orvex; do
    grep -q '^table' "$report" || continue  # a report without rows
    arguments=()
    grep -q '^ arguments=((' "$report" && arguments=(-a 3)
    rm -f read.db
    for format in sql csv; do
        "$program" "$report" -d sample.db "${arguments[@]}" -o "rows.$format" >said 2>&1 || { cat said; exit 1; }
    done
    # INSERT INTO orders (id, name) VALUES …
    into=$(sed -n '1s/^INSERT INTO \(.*)\) VALUES (.*/\1/p' rows.sql)
    columns=$(sed 's/, / numeric, /g; s/)$/ numeric)/' <<<"${into#* }")
    sqlite3 read.db "create table ${into%% *} $columns; create table as_csv $columns" &&
        sqlite3 read.db <rows.sql && sqlite3 read.db '.import --csv --skip 1 rows.csv as_csv' || failures=$((failures + 1))
    sqlite3 read.db "select * from ${into%% *}" >from_sql
    sqlite3 read.db 'select * from as_csv' >from_csv
    if [ ! -s from_sql ] || ! cmp -s from_sql from_csv; then
        echo "$(basename "$report"): the rows differ"
        diff from_sql from_csv | head -6
        failures=$((failures + 1))
    fi
    compared=$((compared + 1))
done
[ "$compared" -gt 10 ] && [ "$failures" = 0 ]
