/*
 * Builds random SQL texts piece by piece, in pairs that are meant to give the same rows in the
 * engine and in SQLite. Statement() picks a kind of statement. Its builder first calls From(),
 * which fills the list of aliases, and then draws values, conditions and aggregates from them.
 * Conditions can contain sub-selects, which go through From() and Where() again. The choices share
 * one generator, FRandom, so an added draw changes what a seed produces after it. In SQLite's
 * text, a condition yields 0 or 1 and not NULL, so that NOT can be put before it.
 */
#include "RandomQueries.h"

#include <algorithm>
#include <numeric>

// Tables

std::vector<TBothTexts> TRandomQueries::Tables() {
    std::vector<TBothTexts> statements;
    for (int i = 1; i <= TableCount; i++) {
        const std::string name = "t" + std::to_string(i);
        const std::string key = OneOf({"", ", PRIMARY KEY (id)"});
        statements.push_back("CREATE TABLE " + name +
                             " (id INTEGER, a INTEGER, b SMALLINT, f FLOAT, s VARCHAR(4)" + key +
                             TBothTexts(OneOf({"", " LOCALE CODE 1031"}), "") + ")");
        // On average, one table in twelve stays empty. The others get 3 to 10 rows, whose order of
        // insertion is independent of the id.
        std::vector<int> ids(Below(12) == 0 ? 0 : 3 + Below(8));
        std::iota(ids.begin(), ids.end(), 1);
        std::shuffle(ids.begin(), ids.end(), FRandom);
        for (const int id : ids) {
            // The id is never NULL and does not repeat, because DataChange() finds rows by it. The
            // other values are NULL in one of five cases.
            std::string values = std::to_string(id);
            for (const std::string& value : {std::to_string(Below(5) - 1), std::to_string(Below(4)),
                                             std::to_string(Below(7) / 2.0), Constant(true)})
                values += ", " + (Below(5) == 0 ? "NULL" : value);
            statements.push_back("INSERT INTO " + name + " VALUES (" + values + ")");
        }
        // Removes one of the ids 1 to 5 if it exists. 0 matches no row.
        statements.push_back("DELETE FROM " + name + " WHERE id = " + std::to_string(Below(6)));
    }
    return statements;
}

std::vector<std::string> TRandomQueries::Indexes() {
    std::vector<std::string> statements;
    for (int i = 1; i <= TableCount; i++) {
        for (const std::string column : {"id", "a", "b", "f", "s"}) {
            if (Below(5) == 0) continue;
            // The index is named after its column, so there is at most one for each. A possible
            // result is CREATE NOCASE INDEX s ON t2 (s DESC, id) COMPRESS FULL.
            statements.push_back(
                "CREATE " + OneOf({"", "", "NOCASE "}) + "INDEX " + column + " ON t" +
                std::to_string(i) + " (" + column + OneOf({"", "", " DESC"}) +
                (column != "id" && Below(3) == 0 ? ", id)" : ")") + OneOf({"", " COMPRESS FULL"}));
        }
    }
    return statements;
}

// Values

std::string TRandomQueries::Constant(bool isText) {
    // The texts avoid capitals, which the engine sorts differently, and fit into VARCHAR(4). 1.5
    // lies between the values of the integer columns, and 70000 is beyond the range of a SMALLINT.
    return isText ? OneOf({"'a'", "'ab'", "'abc'", "'b'", "'ba'", "'c'"})
                  : OneOf({"-1", "0", "1", "2", "3", "1.5", "70000"});
}

std::string TRandomQueries::Column(const TAliases& tables, bool isText) {
    // Listing a and b twice makes each of them twice as likely as id or f.
    return OneOf(tables) + "." + (isText ? "s" : OneOf({"id", "a", "a", "b", "b", "f"}));
}

std::string TRandomQueries::Value(const TAliases& tables, bool isText) {
    const std::string column = Column(tables, isText);
    if (Below(4) != 0) return column;
    if (isText) return OneOf({"LOWER(" + column + ")", "COALESCE(" + column + ", 'b')"});
    // The whole list is built before OneOf() picks, so the second Column() uses up random numbers
    // even if another form is chosen.
    return OneOf({"(" + column + " + 1)", "(" + column + " - " + Column(tables, false) + ")",
                  "(2 * " + column + ")", "ABS(" + column + ")", "COALESCE(" + column + ", 0)"});
}

// Conditions

TBothTexts TRandomQueries::Compare(const std::string& a, const std::string& op,
                                   const std::string& b, bool isText) {
    const std::string engine = a + " " + op + " " + b;
    // IS treats two NULLs as equal and yields 0 or 1, so these two operators need no IFNULL.
    if (op == "=" || op == "<>") return {engine, a + (op == "=" ? " IS " : " IS NOT ") + b};
    if (isText) return {engine, "IFNULL(" + a + ", '') " + op + " IFNULL(" + b + ", '')"};
    // With NULL, SQLite's comparison yields NULL, which IFNULL replaces. For the two-character
    // operators <= and >=, two NULLs count as equal: NULL <= NULL gives 1, but NULL <= 3 becomes
    // NULL IS 3, which is 0. For < and > the replacement is 0.
    return {engine, "IFNULL(" + engine + ", " + (op.size() == 2 ? a + " IS " + b : "0") + ")"};
}

TBothTexts TRandomQueries::Comparison(const std::string& a, const std::string& b, bool isText) {
    const std::string op = Below(2) ? "=" : OneOf({"<>", "<", "<=", ">", ">="});
    // The operator is not mirrored: a < b becomes b < a, which is another condition. With = only
    // the sides change.
    return Below(3) ? Compare(a, op, b, isText) : Compare(b, op, a, isText);
}

TBothTexts TRandomQueries::Predicate(const TAliases& tables, bool subSelects) {
    const bool isText = Below(4) == 0;
    const std::string value = Value(tables, isText);
    const std::string first = Constant(isText), second = Constant(isText);
    const std::string no = OneOf({"", "", "NOT "});
    // The engine gets NOT inside the predicate, SQLite before its whole meaning: x1.a NOT IN (1,
    // 2) is paired with NOT (x1.a IS 1 OR x1.a IS 2). The meaning must not be NULL, because NOT
    // would leave it NULL and the row would be missing.
    const auto negated = [&](const std::string& predicate, const TBothTexts& meaning) {
        return TBothTexts(value + " " + no + predicate, no + "(" + meaning.SQLite + ")");
    };
    // Case 9 can only be drawn if sub-selects are allowed. 6 to 8 fall to the default, the
    // comparison with a constant.
    switch (Below(subSelects ? 10 : 9)) {
    case 0:
        return value + " IS " + no + "NULL";
    case 1:
        return negated("IN (" + first + ", " + second + ")",
                       value + " IS " + first + " OR " + value + " IS " + second);
    case 2:
        return negated("BETWEEN " + first + " AND " + second,
                       Compare(value, ">=", first, isText) + " AND " +
                           Compare(value, "<=", second, isText));
    case 3: {
        const std::string like = "LIKE " + OneOf({"'a%'", "'%a'", "'_b%'", "'b'"});
        if (isText) return negated(like, "IFNULL(" + value + " " + like + ", 0)");
        // If a RIGHT JOIN follows, SQLite 3.40 treats a constant in ON like one in WHERE.
        const TBothTexts constant = Comparison(first, second, false);
        // The second factor is 1 even if the value is NULL. It ties the constant to a column
        // without changing the result.
        return {constant.Engine, "(" + constant.SQLite + ") * (" + value + " IS " + value + ")"};
    }
    case 4:
    case 5:
        return Comparison(value, Value(tables, isText), isText);
    case 9: {
        const TBothTexts select = SubSelect(isText);
        // With IS, a NULL value finds a NULL in the sub-select, which IN would not do in SQLite.
        // Aliases are not reused within a statement, so the value still refers to the outer table
        // here.
        return negated("IN (" + select.Engine + ")",
                       "EXISTS (SELECT 1 FROM (" + select.SQLite + ") WHERE v IS " + value + ")");
    }
    default:
        return Comparison(value, first, isText);
    }
}

TBothTexts TRandomQueries::Condition(const TAliases& tables, int depth, bool subSelects) {
    // The depth falls with each level, so depth 2 gives at most 4 predicates, not counting those
    // in sub-selects.
    if (depth == 0 || Below(2) == 0) return Predicate(tables, subSelects);
    const TBothTexts first = Condition(tables, depth - 1, subSelects);
    if (Below(4) == 0) return "NOT (" + first + ")";
    return "(" + first + OneOf({" AND ", " OR ", " OR "}) +
           Condition(tables, depth - 1, subSelects) + ")";
}

// The condition must compare `target`, the joined table, with a table that stands before it in the
// query.
TBothTexts TRandomQueries::JoinCondition(const TAliases& earlier, const std::string& target) {
    const auto comparison = [&] {
        const bool isText = Below(5) == 0;
        return Comparison(Value({OneOf(earlier)}, isText), Value({target}, isText), isText);
    };
    TAliases all = earlier;
    all.push_back(target);
    TBothTexts condition = comparison();
    // The second comparison also links the target to an earlier table, so both sides of an OR keep
    // the rule. Without brackets, an AND added below would bind to the second comparison alone.
    if (Below(5) == 0) condition = "(" + condition + OneOf({" OR ", " AND "}) + comparison() + ")";
    if (Below(3) == 0) condition += OneOf({" AND ", " AND ", " OR "}) + Condition(all, 1, false);
    return condition;
}

// Clauses

TBothTexts TRandomQueries::SubSelect(bool isText) {
    TAliases tables;
    const TBothTexts from = From(tables, 2);
    const std::string value = Value(tables, isText);
    // Predicate() reads the column by the name v in SQLite's text. One sub-select in three may
    // contain others.
    return "SELECT " + (Below(5) ? value : "MAX(" + value + ")") + " AS v" + from +
           Where(tables, Below(3) == 0) + TBothTexts("$", "");
}

// If a table is changed, it is t1, occurs only once, and there is no RIGHT JOIN.
TBothTexts TRandomQueries::From(TAliases& tables, int most, bool changesFirst) {
    const auto alias = [&] { return "x" + std::to_string(++FAliasCount); };
    tables = {changesFirst ? "t1" : alias()};
    TBothTexts from = " FROM " + (changesFirst ? "" : Table() + " ") + tables[0];
    // The first table counts too: with a `most` of 4, 0 to 3 tables are joined to it.
    for (int count = Below(most); count > 0; count--) {
        const std::string target = alias();
        // Table(2) draws from t2 to t4, which keeps a changed t1 from occurring twice.
        const std::string table = Table(changesFirst ? 2 : 1) + " " + target;
        const std::string kind =
            OneOf({"", "INNER", "LEFT", changesFirst ? "LEFT" : "RIGHT OUTER"});
        // A table after a comma has no ON, so a link to the others can only come from Where().
        from += kind.empty()
                    ? ", " + table
                    : " " + kind + " JOIN " + table + " ON " + JoinCondition(tables, target);
        // Must follow JoinCondition(), which could otherwise compare the target with itself.
        tables.push_back(target);
    }
    return from;
}

TBothTexts TRandomQueries::Where(const TAliases& tables, bool subSelects) {
    TBothTexts where;
    const auto add = [&](const TBothTexts& condition) {
        where += (where.Engine.empty() ? " WHERE " : " AND ") + condition;
    };
    for (std::size_t i = 1; i < tables.size(); i++)
        if (Below(3) == 0)
            add(Comparison(Column(tables, false), Column({tables[i]}, false), false));
    // About half of these conditions concern a single table. Condition() puts AND and OR in
    // brackets, so add() can join its results with AND.
    for (int count = Below(3); count > 0; count--)
        add(Condition(Below(2) ? tables : TAliases{OneOf(tables)}, 2, subSelects));
    return where;
}

TBothTexts TRandomQueries::Aggregate(const TAliases& tables) {
    const std::string number = Value(tables, false);
    const std::string whole = OneOf(tables) + OneOf({".a", ".b"});
    // SQLite's average of 1 and 2 is 1.5, which the cast cuts to 1. This form takes a plain
    // column, because `number` may contain f, and then the average is not one of integers.
    return OneOf<TBothTexts>({"COUNT(*)",
                              "COUNT(" + Column(tables, Below(2)) + ")",
                              "SUM(" + number + ")",
                              OneOf({"MIN(", "MAX("}) + number + ")",
                              "AVG(" + OneOf(tables) + ".f)",
                              {"AVG(" + whole + ")", "CAST(AVG(" + whole + ") AS INTEGER)"}});
}

// Statements

TRandomQueries::TStatement TRandomQueries::Statement() {
    FAliasCount = 0;
    // Of ten statements, on average five are plain selects, two are grouped, one is a set
    // operation and two change data.
    const int kind = Below(10);
    return kind < 5   ? PlainSelect()
           : kind < 7 ? GroupedSelect()
           : kind < 8 ? SetOperation()
                      : DataChange();
}

// Sorts by all columns, so that there is only one correct order.
TRandomQueries::TStatement TRandomQueries::Ordered(TBothTexts select, int columnCount) {
    const bool isOrdered = Below(2) == 0;
    // Stays empty without ORDER BY, so the loop below adds nothing.
    std::vector<int> numbers(isOrdered ? columnCount : 0);
    std::iota(numbers.begin(), numbers.end(), 1);
    std::shuffle(numbers.begin(), numbers.end(), FRandom);
    for (const int number : numbers) {
        select += (number == numbers[0] ? " ORDER BY " : ", ") + std::to_string(number) +
                  OneOf({"", "", " DESC"});
    }
    // TOP needs the order, as the databases could otherwise choose different rows. Rows that tie
    // are equal in all columns, so it does not matter which of them is cut off.
    if (isOrdered && Below(2)) select += TBothTexts(" TOP ", " LIMIT ") + std::to_string(Below(6));
    return {select + TBothTexts("$", ""), isOrdered};
}

TRandomQueries::TStatement TRandomQueries::PlainSelect() {
    TAliases tables;
    // Has to run before the values are drawn, although its text comes after them, because it fills
    // `tables`.
    const TBothTexts from = From(tables, 4);
    TBothTexts select = OneOf({"SELECT ", "SELECT ", "SELECT DISTINCT "});
    const int count = 1 + Below(3);
    for (int i = 0; i < count; i++) select += (i ? ", " : "") + Value(tables, Below(4) == 0);
    return Ordered(select + from + Where(tables, true), count);
}

TRandomQueries::TStatement TRandomQueries::GroupedSelect() {
    TAliases tables;
    const TBothTexts from = From(tables, 3);
    const int groups = Below(3);
    TBothTexts select = "SELECT ";
    for (int i = 0; i < groups; i++) select += Value(tables, Below(3) == 0) + ", ";
    // Kept for HAVING, which must repeat an aggregate of the select list: the engine rejects
    // others, and also HAVING without GROUP BY, as ResultTest.cpp shows.
    const TBothTexts aggregate = Aggregate(tables);
    const int more = Below(3);
    select += aggregate;
    if (more > 0) select += ", " + OneOf({"MIN(", "MAX("}) + Column(tables, true) + ")";
    if (more > 1) select += ", " + Aggregate(tables) + " - 2 * " + Aggregate(tables);
    select += from + Where(tables, true);
    if (groups > 0) select += groups == 1 ? " GROUP BY 1" : " GROUP BY 2, 1";
    if (groups > 0 && Below(2)) select += " HAVING " + aggregate + " > 1";
    // With 2 groups and `more` = 1, for example, there are 4 columns to sort by.
    return Ordered(select, groups + 1 + more);
}

TRandomQueries::TStatement TRandomQueries::SetOperation() {
    TBothTexts text;
    for (int count = 2 + Below(3); count > 0; count--) {
        TAliases tables;
        const TBothTexts from = From(tables, 2);
        if (!text.Engine.empty())
            text += OneOf({" UNION ", " UNION ALL ", " INTERSECT ", " EXCEPT "});
        // Each select has a number and then a text, because the engine rejects set operations
        // whose columns do not match.
        text += "SELECT " + OneOf({"", "DISTINCT "}) + OneOf(tables) +
                OneOf({".a", ".b", ".b + 1"}) + ", " +
                OneOf({Column(tables, true), "'ab'", "'a'"}) + from + Where(tables, true);
    }
    return Ordered(text, 2);
}

TRandomQueries::TStatement TRandomQueries::DataChange() {
    const TBothTexts switches("$", "");
    TAliases tables;
    if (Below(4) == 0) {
        // A single table does not repeat its ids, as a join could. Adding 100 turns the ids 1 to
        // 10 of Tables() into 101 to 110, so they do not collide with a primary key of t1.
        const TBothTexts from = From(tables, 1);
        return {"INSERT INTO t1 (id, b, s) SELECT " + tables[0] + ".id + 100, " + tables[0] +
                    ".a, " + Value(tables, true) + from + Where(tables, true),
                false, "t1"};
    }
    const TBothTexts from = From(tables, 3, true);
    const TBothTexts rows = from + Where(tables, true);
    // SQLite's DELETE cannot join, so it selects the rows by their id.
    const std::string chosen = " WHERE id IN (SELECT t1.id" + rows.SQLite + ")";
    if (Below(2))
        return {TBothTexts("DELETE" + rows.Engine, "DELETE FROM t1" + chosen) + switches, false,
                "t1"};
    // The engine adds 1 for each joined row.
    const std::string matches =
        "(SELECT COUNT(*) FROM (SELECT t1.id AS own" + rows.SQLite + ") WHERE own = changed.id)";
    // A row of t1 that occurs three times in the join gets a + 3. The counts are stored first, so
    // that the new values of a and s cannot influence them. Without n > 0, rows outside the join
    // would get 'c' too.
    return {TBothTexts("UPDATE t1 SET a = t1.a + 1, s = 'c'" + rows.Engine,
                       "WITH counts AS MATERIALIZED (SELECT id AS counted, " + matches +
                           " AS n FROM t1 changed) UPDATE t1 SET a = a + n, s = 'c' FROM counts "
                           "WHERE counted = id AND n > 0") +
                switches,
            false, "t1"};
}
