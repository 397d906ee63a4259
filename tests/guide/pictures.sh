#!/usr/bin/env bash
# Checks that the pictures in the guide show its current definitions.
# ./tests/guide/pictures.sh          lists the pictures that don't
# ./tests/guide/pictures.sh --make   makes these again, without a display. Run ./test before, which builds everything.
set -u
root=$(cd "$(dirname "$0")/../.." && pwd)
bin=$root/build/release/bin
pictures=$root/docs/guide/pictures
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
unset DISPLAY WAYLAND_DISPLAY
export LC_ALL=C.UTF-8
cd "$place" || exit 1
source "$root/tests/guide/extract.sh"
extract_definitions

# window NAME WIDTH HEIGHT [X Y X Y]…: makes a picture of a report in a window, in which the mouse has drawn these lines
window() {
    {
        echo compile
        sed 's/^/    /' "$1.orvex"
        printf '%s\n' "connect sqlite:$place/sample.db" retrieve "window $2 $3"
        [ $# = 3 ] || printf 'drag %s %s %s %s\n' "${@:4}"
        printf '%s\n' "picture $place/$1.png" ---- ...
    } >"$1.cases"
    "$bin/orvex-cases" "$1.cases"
}
# rows_of NAME WIDTH HEIGHT SELECT: makes a picture of the window that a select opens
rows_of() { rm "$1.orvex" && "$bin/orvex" "${*:4}" -d sample.db -o "$1.orvex" && window "$1" "$2" "$3"; }
# paper NAME X Y WIDTH HEIGHT [OPTION]…: makes a picture of a part of the first page
paper() {
    local colors=-gray
    ! grep -q '^graph' "$1.orvex" || colors=
    "$bin/orvex" "$1.orvex" -d sample.db "${@:6}" -o "$1.pdf" &&
        pdftocairo -png $colors -r 96 -singlefile -x "$2" -y "$3" -W "$4" -H "$5" "$1.pdf" "$1"
}

all='
rows_of rows 560 200 select id, name, city from customers where id < 6
paper prices 40 40 330 230
window product 420 214
window count 400 230
window catalogue 400 300
window received 430 280  210 120 225 75  225 75 238 120  215 104 234 104  246 120 248 98  248 100 256 98  256 98 258 120  268 120 270 98  270 100 278 98  278 98 282 120  282 120 340 108
paper stock 40 40 430 390
paper customers 40 40 330 260
paper invoices 40 40 470 340 -a 2025-01-01 -a 2025-01-31
paper thanks 60 60 480 180
paper labels 0 20 760 300
paper chart 40 40 640 340
paper groups 40 40 640 450
paper by_quarter 40 40 500 180
window packing 470 230
window looks 440 145
window faults 290 130
'

# Fonts differ between machines, so the pictures themselves are not compared. Instead, made_from.txt has a hash of what
# each picture was made from.
made_from() { echo "$(cat "$2".orvex $(sed -n 's/.*dataobject="\([a-z_]*\)".*/\1.orvex/p' "$2.orvex") <(echo "$@") | sha256sum | cut -c1-16) $2.png"; }

failures=0
while read -r -a how; do
    [ ${#how[@]} -gt 0 ] || continue
    touch "${how[1]}.orvex"  # The guide has no definition for a select.
    from=$(made_from "${how[@]}")
    grep -qxF "$from" "$pictures/made_from.txt" && continue
    name=${how[1]}
    if [ "${1:-}" != --make ]; then
        echo "$name.png doesn't show $name.orvex as it stands in the guide: ./tests/guide/pictures.sh --make"
        failures=1
        continue
    fi
    [ -s sample.db ] || sqlite3 sample.db <"$root/examples/sample.sql"
    "${how[@]}" >said 2>&1 && mv "$name.png" "$pictures/" || { cat said; failures=1; continue; }
    sed -i "/ $name.png\$/d" "$pictures/made_from.txt"
    echo "$from" >>"$pictures/made_from.txt"
done <<<"$all"
exit $failures
