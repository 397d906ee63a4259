// SQL texts with the expected results, and selects in the notation that definitions can use instead of SQL. Fuzz tests
// begin with these texts.
#pragma once

// In each text, "^" marks the position at which a WHERE clause or a further condition belongs. The "^" itself is not
// part of the text.
constexpr const char16_t* placesForWhere[] = {
    u"select a from t^",
    u"select a from t^ ;  ",
    u"select a from t^ -- the end",
    u"select a from t ^order by a",
    u"select a, (select b from u limit 1) from t join u on t.a = u.a ^group by a",
    u"select a from t where b = 1 ^limit 5",
    u"select a from t where offset = 3 and window > 2 ^offset 5",
    u"select a from t x ^union select b from u",
    u"select a from t where b in ('x') ^for update",
    u"select a from f(;) ^order by a",
};

constexpr struct {
    const char16_t* notation;
    const char* sql;
} notationCases[] = {
    {uR"|(KRSELECT(TABLE(NAME="orders") COLUMN(NAME="orders.id")))|", "SELECT orders.id FROM orders"},
    {uR"|(krselect ( version(400) table(name="order details") TABLE(NAME="sales.group") column(name="order details.*")
             COMPUTE(NAME="price * 2 ~"all~~~"") ) ARG(NAME="who" TYPE=string)  )|",
     "SELECT \"order details\".*, price * 2 \"all~\" FROM \"order details\", sales.\"group\""},
    {uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a")
             WHERE(EXP1="t.a" OP="=" EXP2=":first" LOGIC="and") WHERE(EXP1 = "t.b" OP = "in" NEST = (
                 KRSELECT(TABLE(NAME="u") COLUMN(NAME="u.b")) ORDER(NAME="u.b" ASC=no)))
             GROUP(NAME="t.a") HAVING(EXP1="count(*)" OP=">" EXP2="1")) ORDER(NAME="t.a" ASC=yes) ORDER(NAME="2" ASC=no))|",
     "SELECT t.a FROM t WHERE t.a = :first and t.b in (SELECT u.b FROM u ORDER BY u.b DESC) GROUP BY t.a "
     "HAVING count(*) > 1 ORDER BY t.a, 2 DESC"},
    // Conditions that a user has typed. Parentheses can begin in one condition and end in another.
    {uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a") WHERE(EXP1="t.a" OP="<" EXP2="9" LOGIC = "and")  )|"
     uR"|(WHERE(EXP1 = "((t.a"  OP = ">"  EXP2 = "5)"  LOGIC = "and")  WHERE(EXP1 = "(~"b c~""  OP = "like"  )|"
     uR"|(EXP2 = "'~~x%'))"  LOGIC = "or")  WHERE(EXP1 = "((t.a"  OP = "is"  EXP2 = " NULL )))")))|",
     R"(SELECT t.a FROM t WHERE t.a < 9 and ((t.a > 5) and ("b c" like '~x%')) or ((t.a is  NULL ))))"},
    {uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="a")) UNION KRSELECT(TABLE(NAME="u") COLUMN(NAME="b")))|",
     "SELECT a FROM t UNION SELECT b FROM u"},
};

constexpr const char16_t* unreadableNotations[] = {
    u"KRSELECT",
    u"KRSELECT(",
    u"KRSELECT()",
    uR"|(KRSELECT(TABLE(NAME="t")))|",
    uR"|(KRSELECT(COLUMN(NAME="t.a")))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a"))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a")) and more)|",
    uR"|(KRSELECT(TABLE(NAME="t) COLUMN(NAME="t.a")))|",
    uR"|(KRSELECT(TABLE(NAME="t" ALIAS="x") COLUMN(NAME="t.a")))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a") WHERE(EXP1="a" EXP2="1")))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a") WHERE(EXP1="a" OP="=" EXP2="1" LOGIC="and")))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="a") WHERE(EXP1="a" OP="=" EXP2="1") WHERE(EXP1="b" OP="=" EXP2="1")))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a")) ORDER(NAME="a" ASC=perhaps))|",
    uR"|(KRSELECT(TABLE(NAME="t") COLUMN(NAME="t.a") WHERE(EXP1="a" OP="in" NEST=("select 1"))))|",
};
