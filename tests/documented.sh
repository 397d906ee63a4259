#!/usr/bin/env bash
# The files, folders and names that docs/architecture.md mentions are there.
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
)
[ -z "$missing" ] || { printf 'docs/architecture.md mentions what is not there: %s\n' $missing; exit 1; }
