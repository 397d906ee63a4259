#!/usr/bin/env bash
# Runs the commands that the guide gives for times, dates and amounts in SQLite. They must correct or list the values
# that the guide mentions and keep all others, even if they are run twice.
set -eu
cd "$(dirname "$0")/../.."
commands=$(grep -ohE '`sqlite3 shop.db "[^`]*`' docs/guide/{people,fails,people}.md | tr -d '`')
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
sqlite3 shop.db "
    create table lessons (start time); insert into lessons values ('9:30'), ('15:30'), ('15:30:15'), (null);
    create table orders (ordered date); insert into orders values ('2025-06-01'), ('2025-06-01 10:00'), ('1.6.2025'), ('2025-02-30');
    create table members (fee decimal(8,2));
    insert into members values ('1.202,50'), ('1,202.50'), ('7,5'), ('7.50'), ('1.202.300,00'), ('1,202,300.00'), (12.5), (null)"
answer=$(eval "$commands"; sqlite3 shop.db "select group_concat(ifnull(start, 'null'), ' ') from lessons;
    select group_concat(ifnull(fee, 'null'), ' ') from members where typeof(fee) <> 'text'")
[ "$answer" = "1.6.2025
2025-02-30
09:30:00 15:30:00 15:30:15 null
1202.5 1202.5 7.5 7.5 1202300 1202300 12.5 null" ] || { printf 'The commands of the guide give\n%s\n' "$answer"; exit 1; }
