#!/usr/bin/env bash
# Checks that files, folders and names in docs/architecture.md exist, and that links between documents lead somewhere.
set -eu
cd "$(dirname "$0")/.."
code=(bench engine host include platform resources tests)
mentioned() { grep -o '`[^`]*`' docs/architecture.md | tr -d '`' | grep -E "$1"; }

places=$(find "${code[@]}" docs examples | sed 's|^|/|')
names=$(mentioned '^[A-Za-z_:]+(\(\))?$' | tr -cs 'A-Za-z0-9_' '\n' | sed '/^$/d' | sort -u)
missing=$(
    mentioned '^[a-zA-Z_*/]+(/|\.(cpp|h|inc|txt))$' | while read -r path; do
        pattern=${path%/}
        grep -q "/${pattern//\*/[^/]*}\$" <<<"$places" || echo "$path"
    done
    comm -23 <(echo "$names") <(grep -rhowF "$names" "${code[@]}" | sort -u)
    grep -oE '^ *[A-Za-z:]+ +(engine|platform)/[a-z_/]+\.cpp' docs/architecture.md | while read -r name file; do
        grep -qsw "$name" "$file" || echo "$file:$name"  # a step of a path through the code
    done
)
[ -z "$missing" ] || { printf 'docs/architecture.md mentions what is not there: %s\n' $missing; exit 1; }

# Where links lead to, and where they may lead to: files, and headings written as in links. Code is skipped, because it
# has brackets, too.
documents=(README.md docs/*.md docs/guide/*.md tests/README.md)
links=$(
    for document in "${documents[@]}"; do
        sed '/^```/,/^```/d; /^    /d; s/`[^`]*`//g' "$document" | grep -oE '\]\([^)]+\)|(href|src)="[^"]+"' |
            sed -E "/:\/\//d; s/^[^(\"]*[(\"]//; s/[)\"]\$//; s|^#|${document##*/}#|; s|^|$(dirname "$document")/|" || true
    done | xargs -d '\n' realpath -m --relative-to=. | sort -u
)
targets=$(
    printf '%s\n' "${documents[@]}"
    sed 's|^/||' <<<"$places"
    for document in "${documents[@]}"; do
        sed '/^```/,/^```/d' "$document" |
            LC_ALL=C.UTF-8 sed -n "s/^##* \(.*\)/\L\1/; T; s/[^[:alnum:] _-]//g; s/ /-/g; s|^|$document#|; p"
    done
)
missing=$(comm -23 <(echo "$links") <(sort -u <<<"$targets"))
[ -z "$missing" ] || { printf 'A link in the documents leads nowhere: %s\n' $missing; exit 1; }
