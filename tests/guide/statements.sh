#!/usr/bin/env bash
# The commands that the guide gives for times and dates of SQLite mend or show what it says, and lose nothing,
# whichever is run first.
set -eu
cd "$(dirname "$0")/../.."
commands=$(grep -ohE '`sqlite3 shop.db "[^`]*`' docs/guide/{people,fails,people}.md | tr -d '`')
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
sqlite3 shop.db "
    create table lessons (start time); insert into lessons values ('9:30'), ('15:30'), ('15:30:15'), (null);
    create table orders (ordered date); insert into orders values ('2025-06-01'), ('2025-06-01 10:00'), ('1.6.2025'), ('2025-02-30')"
answer=$(eval "$commands"; sqlite3 shop.db "select group_concat(ifnull(start, 'null'), ' ') from lessons")
[ "$answer" = "1.6.2025
2025-02-30
09:30:00 15:30:00 15:30:15 null" ] || { printf 'The commands of the guide give\n%s\n' "$answer"; exit 1; }
