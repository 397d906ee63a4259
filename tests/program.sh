#!/usr/bin/env bash
# Checks the output, the messages and the exit codes of the command orvex: ./tests/program.sh BUILD_FOLDER
set -u
root=$(cd "$(dirname "$0")/.." && pwd)
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
unset DISPLAY WAYLAND_DISPLAY
sqlite3 "$place/sample.db" <"$root/examples/sample.sql" || exit 1
cat >"$place/typo.orvex" <<'END'
release 10;
orvex(units=1)
detail(height=20)
table(column=(type=long name=id dbname="id") retrieve="select id from products")
column(band=detail id=1 x="0" y="0" width="100" height="18" name=id)
compute(band=detail name=total expression="totl * 1.19" x="110" y="0" width="100" height="18")
END
cat >"$place/marks.orvex" <<'END'
release 10;
orvex(units=1) detail(height=20)
table(column=(type=long name=id dbname="id")
  retrieve="update products set discontinued = 'P' where id < 3 returning id")
column(band=detail id=1 x="0" y="0" width="100" height="18")
END
cat >"$place/own.orvex" <<'END'
release 10;
orvex(units=1) detail(height=20)
table(column=(type=char(9) name=fruit dbname="fruit"))
data("Plum")
column(band=detail id=1 x="0" y="0" width="100" height="18")
END
cat >"$place/some.orvex" <<'END'
release 10;
orvex(units=1) detail(height=20)
table(column=(type=char(40) name=name dbname="name") arguments=(("names", stringlist))
  retrieve="select name from customers where name in (:names)")
column(band=detail id=1 x="0" y="0" width="100" height="18")
END
cat >"$place/moments.orvex" <<'END'
release 10;
orvex(units=1) detail(height=20)
table(column=(type=datetime name=at dbname="at") arguments=(("from", datetime), ("until", datetime))
  retrieve="select at from moments where at >= :from and at <= :until")
column(band=detail id=1 x="0" y="0" width="200" height="18")
END
cat >"$place/outer.orvex" <<'END'
release 10;
orvex(units=1) detail(height=60)
table(column=(type=long name=id dbname="id"))
data(1)
report(band=detail dataobject="inner" nest_arguments=(("id")) x="0" y="0" width="300" height="50")
END
cat >"$place/inner.orvex" <<'END'
release 10;
orvex(units=1 processing=4)
table(column=(type=char(9) name=shop dbname="shop") arguments=(("x", number)))
crosstab(band=foreground columns="shop" rows="shop" values="count(shop for crosstab)" sourcenames="shop")
END
# A crosstab with a column for each of 400 days
cat >"$place/days.orvex" <<'END'
release 10;
orvex(units=1 processing=4 crosstab.dynamic=yes)
header(height=20) detail(height=20)
table(column=(type=char(9) name=shop dbname="shop") column=(type=number name=amount dbname="amount")
 retrieve="with recursive days(day) as (select 1 union all select day + 1 from days where day < 400) select day, 'A' as shop, 1 as amount from days")
crosstab(band=foreground columns="day" rows="shop" values="sum(amount for crosstab)" sourcenames="day, shop, amount" crosstabonly=yes)
column(band=detail id=1 x="0" y="0" width="50" height="18")
column(band=detail id=2 crosstab.repeat=yes x="60" y="0" width="40" height="18")
END
sed 's/sum(amount /sum(nosuch /' "$place/days.orvex" >"$place/misspelled.orvex"
cat >"$place/letter.orvex" <<'END'
release 10;
orvex(processing=7)
detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD frut}{\fldrslt x}}}")
table(column=(type=char(9) name=fruit dbname="fruit"))
data("Plum")
column(id=1)
END
cat >"$place/chart.orvex" <<'END'
release 10;
orvex(units=1) detail(height=0) summary(height=200)
table(column=(type=char(20) name=category dbname="category") retrieve="select category from products")
graph(band=summary graphtype="7" x="0" y="0" width="400" height="200" category="category" values="count(category for graph)")
END
cat >"$place/sheet.orvex" <<'END'
release 10;
orvex(units=1 processing=5) detail(height=200)
table(column=(type=char(1) name=none dbname="none") unbound="yes")
report(band=detail dataobject="chart" x="0" y="0" width="400" height="200")
report(band=detail dataobject="gone" visible="0" x="0" y="0" width="9" height="9")
END
sed 's/ width="100"//' "$place/typo.orvex" >"$place/width.orvex"
sed 's/select id/select 3100471153 as id/' "$place/typo.orvex" >"$place/large.orvex"
sed 's/ name=total//' "$place/typo.orvex" >"$place/nameless.orvex"
sed 's/^column/report(band=detail dataobject="gone" x="0" y="0" width="9" height="9")\n&/' \
    "$place/typo.orvex" >"$place/nested.orvex"
sed 's/gone/one_product/' "$place/nested.orvex" >"$place/arguments.orvex"
sed 's/retrieve="[^"]*"/arguments=(("id", number)) retrieve="select id from products where id = :id"/' "$place/typo.orvex" \
    >"$place/one_product.orvex"
: >"$place/empty.orvex"
iconv -f UTF-8 -t LATIN1 <<<"release 10; orvex(units=1 print.documentname=\"Käse\")" >"$place/latin.orvex"
mkdir "$place/firm"
{
    cat "$place/own.orvex"
    echo 'bitmap(band=detail name=logo filename="logo.png" x="0" y="0" width="20" height="20")'
    echo 'bitmap(band=detail name=other filename="other.png" x="0" y="0" width="20" height="20")'
} >"$place/firm/logo.orvex"
base64 -d >"$place/firm/logo.png" <<<iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==
iconv -f UTF-8 -t UTF-16 "$root/examples/orders.orvex" >"$place/utf16.orvex"

sqlite3 "$place/sample.db" "create table soon (id integer primary key, day date, places integer);
    insert into soon values (1, '31.12.2020', '12a')"

failures=0
# says EXIT TEXT WORD…: runs the command with these words. Checks its exit code, and that its output contains the text.
says() {
    local wanted=$1 text=$2 said ended
    shift 2
    said=$(cd "$place" && timeout 60 "$program" "$@" 2>&1)
    ended=$?
    [ "$ended" = "$wanted" ] && [[ $said == *"$text"* ]] && return
    printf 'orvex %s\n  expected %s, %s\n  came %s, %s\n' "$*" "$wanted" "$text" "$ended" "$said"
    failures=$((failures + 1))
}
program=$(cd "$1" && pwd)/bin/orvex
examples=$root/examples
says 0 "REPORT" --help
says 2 "REPORT"
says 0 "orvex 1.0.0" --version
says 1 "No report was named." -d sample.db
says 1 "missing.orvex cannot be read." missing.orvex
says 1 "sample.db is not a report:" sample.db
says 1 "There is no database none.db." "$examples/orders.orvex" -d none.db
says 1 "The report needs a database: -d" "$examples/orders.orvex"
says 1 "The database cannot be opened:" "$examples/orders.orvex" -d "DSN=none;PWD=secret"
says 1 "The report needs values for order" "$examples/invoice.orvex" -d sample.db
says 1 "must be a number, not 'abc'" "$examples/invoice.orvex" -d sample.db -a abc
says 1 "type=decimal(0) for this column" large.orvex -d sample.db
says 1 "which is not a date. To show it as text, write cast(… as text) in the select" "select id, day from soon" -d sample.db
says 1 "which is not a decimal number. To show it as text, write cast(… as text) in the select" "select id, places from soon" -d sample.db
says 1 "has too many digits" "$examples/invoice.orvex" -d sample.db -a 98413026402369537
says 1 "ask for any values" "$examples/orders.orvex" -d sample.db -a 1
says 1 "its ending must be one of" "$examples/orders.orvex" -d sample.db -o orders.xlsx
says 0 "total.expression has no effect" typo.orvex -d sample.db
says 0 "totl * 1.19" nameless.orvex -d sample.db
says 1 'x="0" y="0" height="18" name=id) ← here' width.orvex
says 0 "orvex.detail.text: There is no column or computed field 'frut'" letter.orvex -o letter.pdf
says 1 "The report gone cannot be opened: the file does not exist." nested.orvex -d sample.db
says 1 "cannot be written: Nest arguments are incorrectly specified." arguments.orvex -d sample.db -o arguments.pdf
says 0 "orvex: Crosstab nested report inner has retrieval arguments" outer.orvex -o outer.pdf
says 0 "can hold only up to 300 columns" days.orvex -d sample.db -o days.csv
says 1 "refresh your crosstab definition" misspelled.orvex -d sample.db -o misspelled.csv
[ -e "$place/misspelled.csv" ] && { echo "a crosstab that could not be made was written"; failures=$((failures + 1)); }
says 1 "the file is empty" empty.orvex
says 1 "is not UTF-8" latin.orvex
says 1 "by its file, or by an ODBC connection" "$examples/orders.orvex" -d postgresql://eva:secret@db/shop
says 0 "there is no $place/firm/other.png" firm/logo.orvex -o logo.pdf
pdfimages -list "$place/logo.pdf" | grep -q " image " || { echo "a picture beside the definition is missing"; failures=$((failures + 1)); }
says 0 "The report is in" own.orvex -d sample.db -o own.csv
says 0 "The report is in" some.orvex -d sample.db -a "Juhl & Co, 'La Bodega',Isla Verde" -o some.csv
[ "$(wc -l <"$place/some.csv")" = 4 ] || { echo "a list finds other customers"; failures=$((failures + 1)); }
sqlite3 "$place/sample.db" "create table moments (at datetime); insert into moments values ('2025-05-31 23:59:59'),
    ('2025-06-01 00:00:00'), ('2025-06-01 10:00:00'), ('2025-06-02 00:00:00'), ('2025-06-02 00:00:01')"
for chart in chart sheet; do
    says 0 "The report is in" "$chart.orvex" -d sample.db -o "$chart.pdf"
    pdftoppm -r 30 "$place/$chart.pdf" | LC_ALL=C grep -qaP '(\x1F\x6F\x78){9}' ||
        { echo "$chart.orvex has other colours"; failures=$((failures + 1)); }
done
says 0 "The report is in" moments.orvex -d sample.db -a 2025-06-01 -a 2025-06-02 -o moments.csv
[ "$(wc -l <"$place/moments.csv")" = 4 ] || { echo "a day is not its midnight"; failures=$((failures + 1)); }
says 0 "The report is in" marks.orvex -d sample.db -o marks.csv
[ "$(sqlite3 "$place/sample.db" "select count(*) from products where discontinued = 'P'")" = 2 ] ||
    { echo "what a select writes is lost"; failures=$((failures + 1)); }
echo '<fontconfig/>' >"$place/no-fonts.conf"
FONTCONFIG_FILE=$place/no-fonts.conf says 1 "No fonts are installed" own.orvex -o blank.pdf
[ -e "$place/blank.pdf" ] && { echo "a blank page was written"; failures=$((failures + 1)); }
says 0 "The report is in" utf16.orvex -d sample.db -o orders.csv
says 0 "The report is in" "$examples/invoice.orvex" -d sample.db -a 17 -o invoice.PDF
says 0 "The report is in" "$examples/products.orvex" -d sample.db -o stored.vxr
says 0 "The report is in" stored.vxr -o stored.csv
[ "$(wc -l <"$place/stored.csv")" -gt 10 ] || { echo "the stored report has no rows"; failures=$((failures + 1)); }
DISPLAY=:4711 says 0 "The report is in $place/orders.pdf" "$examples/orders.orvex" -d sample.db
says 0 "The report is in $place/orders 2.pdf" "$examples/orders.orvex" -d sample.db
grep -q "^id,name" "$place/orders.csv" || { echo "orders.csv has no names of columns"; failures=$((failures + 1)); }
[ "$(head -c 4 "$place/invoice.PDF")" = %PDF ] || { echo "invoice.PDF is no PDF"; failures=$((failures + 1)); }

# A select instead of a report
says 0 "The report is in" $'\n Select name, price from products' -d sample.db -o products.csv
cmp -s <(head -2 "$place/products.csv") <(printf 'name,price\r\nSea salt flakes,4.20\r\n') ||
    { echo "the rows of a select are others"; failures=$((failures + 1)); }
says 0 "The definition is in $place/mine.orvex" $'SELECT id, name,\n since from customers;' -d sample.db -o mine.orvex
says 1 "mine.orvex already exists" "select name from products" -d sample.db -o mine.orvex
says 0 "The report is in" mine.orvex -d sample.db -o mine.csv
[ "$(sed -n '2p' "$place/mine.csv")" = $'1,Ahlgren & Sons,2015-03-02\r' ] || { echo "a written definition has other rows"; failures=$((failures + 1)); }
awk '/^(text|column|button)\(/ && length > 130' "$place/mine.orvex" | grep . && failures=$((failures + 1))
# Columns are wide enough for their headings, codes and dates. A long text does not take the width of other columns.
says 0 "The definition is in" 'select since as customer_since_the_foundation, zip, note as "R&D" from customers' -d sample.db -o widths.orvex
[ "$(sed -n 's/^text(.* text="\([^"]*\)".* width="\([0-9]*\)".*/\1 \2/p' "$place/widths.orvex")" = "Customer Since The Foundation 198
Zip 74
R&&D 280" ] || { echo "columns of a select have other widths"; grep ^text "$place/widths.orvex"; failures=$((failures + 1)); }
says 1 "A select needs a database: -d" "select name from products"
says 0 "Columns with pictures or documents are left out: notes" $'select *\nfrom customers where id < 5\norder by name limit 3' -d sample.db -o all.csv
says 0 "The report is in" "select id, name, contact, street, zip, city, country, since, credit, active, kind, note from customers limit 3" \
    -d sample.db -o named.csv
cmp -s "$place/all.csv" "$place/named.csv" || { echo "rows without their pictures are others"; failures=$((failures + 1)); }
for others in "p" "order by 2" "order by name, (1)" "union select * from products"; do
    says 1 "The column picture holds pictures or documents, which a list can't show" "select * from products $others" -d sample.db
done
says 1 "The rows cannot be read: no such column: nmae" "select nmae from products" -d sample.db -o wrong.orvex
[ -e "$place/wrong.orvex" ] && { echo "a definition of nothing was written"; failures=$((failures + 1)); }
says 1 "with a as (select 1) delete from products cannot be read." "with a as (select 1) delete from products" -d sample.db
cp "$place/own.orvex" "$place/select me"
says 0 "The report is in" "select me" -o "select me.csv"

# Errors are shown in a message box if the command was started by an icon, but not if it writes a file.
display=:$((100 + $$ % 50000))
Xvfb "$display" -noreset -displayfd 3 3>"$place/display" 2>/dev/null &
server=$!
until [ -s "$place/display" ] || ! kill -0 $server; do sleep 0.1; done
DISPLAY=$display says 1 "There is no database" own.orvex -d none.db -o none.pdf
DISPLAY=$display "$program" "$place/own.orvex" -d none.db 2>/dev/null &
DISPLAY=$display timeout 60 xdotool search --sync --name '^Orvex$' >/dev/null ||
    { echo "nobody reads why an icon shows nothing"; failures=$((failures + 1)); }
kill $!
while kill $server 2>/dev/null; do sleep 0.1; done  # the first signal may have no effect

# ./run, in a copy of the project in which everything is built and another program has created an empty sample database
mkdir -p "$place/copy/cmake" "$place/copy/build"
cp "$root/run" "$place/copy"
ln -s "$examples" "$place/copy/examples"
ln -s "$(cd "$1" && pwd)" "$place/copy/build/release"
echo "root=$place/copy; build() { :; }" >"$place/copy/cmake/setup.sh"
: >"$place/copy/build/sample.db"
program=$place/copy/run says 0 "The report is in $place/copy/build/orders.pdf"
program=$place/copy/run says 0 "The report is in $place/copy/build/rows.pdf" "select 1.5 / 2 as half"
exit $((failures > 0))
