#!/usr/bin/env bash
# The SQL that the guide gives for times and dates of SQLite mends or finds what it says, and loses nothing.
set -eu
cd "$(dirname "$0")/../.."
said() { grep -ohE "\`$1[^\`]*\`" docs/guide/fails.md docs/guide/people.md | tr -d '`'; }
answer=$(sqlite3 :memory: "
    create table lessons (start time); insert into lessons values ('9:30'), ('15:30'), ('15:30:15'), (null);
    $(said 'update lessons' | sed 's/$/;/')
    select group_concat(ifnull(start, 'null'), ' ') from lessons;
    create table orders (ordered date); insert into orders values ('2025-06-01'), ('2025-06-01 10:00'), ('1.6.2025'), ('2025-02-30');
    $(said 'select \* from orders where');")
[ "$answer" = "09:30:00 15:30:00 15:30:15 null
1.6.2025
2025-02-30" ] || { printf 'The SQL of the guide gives\n%s\n' "$answer"; exit 1; }
