// Generates random tables and statements, each in the engine's dialect and in SQLite's.
//
// Where the dialects differ, SQLite's text expresses what the engine does:
// - In the engine, NULL equals NULL. So "=" becomes IS, and IN (SELECT …) becomes EXISTS.
// - NULL is neither above nor below a number. Compared with a text, it counts as an empty text.
// - The average of integers is an integer.
// - TOP becomes LIMIT.
//
// The statements avoid the other differences:
// - The engine stores an empty text as NULL.
// - The engine sorts capitals and accents differently than SQLite.
// - A division in the engine never returns an integer.
// - SQLite has no INTERSECT ALL and EXCEPT ALL.
#pragma once

#include <random>
#include <string>
#include <vector>

struct TBothTexts {
    std::string Engine, SQLite;

    TBothTexts(const std::string& same = "") : Engine(same), SQLite(same) {}
    TBothTexts(const char* same) : Engine(same), SQLite(same) {}
    TBothTexts(const std::string& engine, const std::string& sqlite)
        : Engine(engine), SQLite(sqlite) {}
    friend TBothTexts operator+(const TBothTexts& a, const TBothTexts& b) {
        return {a.Engine + b.Engine, a.SQLite + b.SQLite};
    }
    void operator+=(const TBothTexts& more) { *this = *this + more; }
};

class TRandomQueries {
public:
    static constexpr int TableCount = 4; // named t1, t2 …

    explicit TRandomQueries(unsigned seed) : FRandom(seed) {}

    std::vector<TBothTexts> Tables();
    std::vector<std::string> Indexes(); // for the engine

    // In the engine's text, "$" marks the places for switches of the optimiser.
    struct TStatement {
        TBothTexts Text;
        bool IsOrdered = false;
        std::string ChangedTable = {}; // empty for a SELECT
    };
    TStatement Statement();

private:
    using TAliases = std::vector<std::string>;

    int Below(int end) { return static_cast<int>(FRandom() % static_cast<unsigned>(end)); }
    template <class T = std::string>
    T OneOf(const std::vector<T>& choices) {
        return choices[Below(static_cast<int>(choices.size()))];
    }
    std::string Table(int first = 1) {
        return "t" + std::to_string(first + Below(TableCount + 1 - first));
    }

    std::string Constant(bool isText);
    std::string Column(const TAliases& tables, bool isText);
    std::string Value(const TAliases& tables, bool isText);
    TBothTexts Compare(const std::string& a, const std::string& op, const std::string& b,
                       bool isText);
    TBothTexts Comparison(const std::string& a, const std::string& b, bool isText);
    TBothTexts Predicate(const TAliases& tables, bool subSelects);
    TBothTexts Condition(const TAliases& tables, int depth, bool subSelects);
    TBothTexts JoinCondition(const TAliases& earlier, const std::string& target);
    TBothTexts SubSelect(bool isText);
    TBothTexts From(TAliases& tables, int most, bool changesFirst = false);
    TBothTexts Where(const TAliases& tables, bool subSelects);
    TBothTexts Aggregate(const TAliases& tables);

    TStatement PlainSelect();
    TStatement GroupedSelect();
    TStatement SetOperation();
    TStatement DataChange();
    TStatement Ordered(TBothTexts select, int columnCount);

    std::mt19937 FRandom;
    int FAliasCount = 0;
};
