#!/usr/bin/env bash
# Runs every definition in the guide with the sample database.
# ./tests/guide/definitions.sh BUILD_FOLDER
set -u
root=$(cd "$(dirname "$0")/../.." && pwd)
program=$(cd "$1" && pwd)/bin/orvex
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
unset DISPLAY WAYLAND_DISPLAY
cd "$place" || exit 1
sqlite3 sample.db <"$root/examples/sample.sql" || exit 1
source "$root/tests/guide/extract.sh"
extract_definitions

failures=0
for definition in *.orvex; do
    arguments=()
    case $definition in
        order_list.orvex) arguments=(-a 3) ;;
        invoices.orvex) arguments=(-a 2025-01-01 -a 2025-01-31) ;;
        sold.orvex) arguments=(-a 3 -a 2025-06-01) ;;
    esac
    for output in rows.csv pages.pdf; do
        said=$(timeout 60 "$program" "$definition" -d sample.db "${arguments[@]}" -o "$output" 2>&1)
        ended=$?
        [ "$ended" = 0 ] && [ "$said" = "The report is in $place/$output" ] && continue
        printf '%s ended with %s: %s\n' "$definition" "$ended" "$said"
        failures=$((failures + 1))
    done
    [ "$(wc -l <rows.csv)" -gt 1 ] || { echo "$definition shows no rows"; failures=$((failures + 1)); }
    rm -f rows.csv pages.pdf
    # Longer lines would need a scroll bar in the guide.
    LC_ALL=C.UTF-8 grep -nE '.{111}' "$definition" && { echo "$definition has such long lines"; failures=$((failures + 1)); }
done
[ "$(ls ./*.orvex | wc -l)" -ge 9 ] || { echo "Definitions of the guide were not found"; exit 1; }
exit $((failures > 0))
