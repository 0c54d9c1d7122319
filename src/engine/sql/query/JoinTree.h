// How the tables of a query are joined, and where each condition is tested.
//
// The tables form a list, which is read in nested loops. Tables whose columns can be NULL because
// of an outer join form a group. A group is one member of the list and has its own list:
//     a LEFT JOIN b JOIN c     a, (b), c
//     a JOIN b RIGHT JOIN c    c, (a, b)
//
// The order within a list doesn't matter, but a group comes after the other tables that its
// conditions use. Each condition is tested as soon as all its tables are read.
#pragma once

#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

struct TKarteiJoin {
    TKarteiSourceTable* TargetTable = nullptr; // nullptr: a group or the list of all tables
    TKarteiTableSet Tables;

    struct TCondition {
        const TKarteiExprToken* Tokens = nullptr;
        TKarteiTableSet Tables;
        bool Joins = false; // true: from ON, or compares two tables in WHERE
    };
    // Only used if TargetTable is nullptr.
    std::vector<TKarteiJoin> Members;
    std::vector<TCondition> Conditions;

    // The following members are set after ordering `Members`.
    TKarteiJoinType JoinType = jtNone;
    // For the plan's text: the table to which TargetTable is joined. nullptr if TargetTable is read
    // first.
    TKarteiSourceTable* SourceTable = nullptr;
    TKarteiConditions JoinTokens;     // used as a filter of TargetTable
    TKarteiConditions JoinScanTokens; // tested for each record of TargetTable
    TKarteiConditions ScanTokens; // tested for each row of a table or group; not part of the join

    TKarteiSourceTable& DriverTable() const { return *Members.front().TargetTable; }
    std::vector<const TKarteiJoin*> TableJoins() const; // in reading order
};

class TKarteiJoinTree {
public:
    // The tree points to the query's conditions, which must be verified first. Throws if a JOIN
    // clause is invalid.
    explicit TKarteiJoinTree(const TKarteiQuerySources& sources);

    struct TWhere {
        TKarteiSourceTable* Table = nullptr;
        TKarteiConditions Conditions;
    };
    const std::vector<TWhere>& WhereConditions() const { return FWhere; }

    // Returns the table that is read first unless the joins are reordered. Reordered joins can
    // begin with any table except the target of an outer join.
    TKarteiSourceTable& DeclaredDriver() const { return FDeclared.DriverTable(); }
    bool IsOuterJoinTarget(const TKarteiSourceTable& table) const;

    // Returns all tables: first `driver`, then the others, if possible in the statement's order.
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
