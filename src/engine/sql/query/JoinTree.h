// How the tables of a query are joined, and where each condition is tested.
//
// The tables form a list, read in nested loops. What an outer join may leave blank is one member of
// that list, and a list again: "a LEFT JOIN b JOIN c" is a, (b), c and "a JOIN b RIGHT JOIN c" is
// c, (a, b). Within a list the order doesn't change the rows, as long as such a group comes behind
// the tables that its conditions name. Each condition is tested at the first member of its own list
// at which all its tables are read.
#pragma once

#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

struct TKarteiJoin {
    TKarteiSourceTable* TargetTable = nullptr; // none: a group
    TKarteiTableSet Tables;

    // Of a group, and of the list of all tables.
    struct TCondition {
        const TKarteiExprToken* Tokens = nullptr;
        TKarteiTableSet Tables;
        bool Joins = false; // else it is a scan condition
    };
    std::vector<TKarteiJoin> Members;
    std::vector<TCondition> Conditions;

    // Once the members are in their order.
    TKarteiJoinType JoinType = jtNone;
    TKarteiSourceTable* SourceTable = nullptr; // the last one that it depends on, or follows
    TKarteiConditions JoinTokens;              // a filter of the target table
    TKarteiConditions JoinScanTokens;          // tested for each of its records
    TKarteiConditions ScanTokens;              // likewise, also for a group; no part of the join

    TKarteiSourceTable& DriverTable() const { return *Members.front().TargetTable; }
    std::vector<const TKarteiJoin*> TableJoins() const; // all below it, as they are read
};

class TKarteiJoinTree {
public:
    // Of verified conditions, into which it points. Raises the errors of JOIN clauses.
    explicit TKarteiJoinTree(const TKarteiQuerySources& sources);

    // The conditions on one table alone, which every row of the result has to meet.
    struct TWhere {
        TKarteiSourceTable* Table = nullptr;
        TKarteiConditions Conditions;
    };
    const std::vector<TWhere>& WhereConditions() const { return FWhere; }

    // The first of the tables that are never left blank: the others of them can take its place.
    TKarteiSourceTable& DeclaredDriver() const { return FDeclared.DriverTable(); }
    bool IsOuterJoinTarget(const TKarteiSourceTable& table) const;

    // The list of all tables, with this one first and the others as far as possible as written.
    TKarteiJoin RerootJoinTree(const TKarteiSourceTable& driver) const;

private:
    void AttachJoinExpression(const TKarteiJoinExpression& join);
    void CheckJoinExpression(const TKarteiJoinExpression& join) const;
    void NormalizeRightOuterJoin(const TKarteiJoinExpression& join);
    TKarteiTableSet TablesLinkedToMaster(const TKarteiJoinExpression& lastJoin) const;
    void MoveWhereJoins();
    bool IsWhereJoin(const TKarteiExprToken& condition) const;
    void AddWhereCondition(const TKarteiJoin::TCondition& condition);

    const TKarteiQuerySources& FSources;
    const TKarteiQueryManager& FQuery;
    TKarteiJoin FDeclared;
    std::vector<TWhere> FWhere;
};

} // namespace kartei
