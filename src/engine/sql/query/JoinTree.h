// How the tables of a query are joined, and where each condition is tested.
//
// The tables form a list, which is read in nested loops. The tables that an outer join may leave
// blank are a group: one member of the list, and a list themselves. "a LEFT JOIN b JOIN c" is a,
// (b), c and "a JOIN b RIGHT JOIN c" is c, (a, b). The order within a list doesn't change the rows,
// as long as a group comes after the tables in its conditions. Each condition is tested at the
// first member of its list where all its tables are read.
#pragma once

#include "engine/sql/query/Conditions.h"

#include <vector>

namespace kartei {

struct TKarteiJoin {
    TKarteiSourceTable* TargetTable = nullptr; // nullptr: a group
    TKarteiTableSet Tables;

    struct TCondition {
        const TKarteiExprToken* Tokens = nullptr;
        TKarteiTableSet Tables;
        bool Joins = false; // false: a scan condition
    };
    // These two are only set for a group and for the list of all tables.
    std::vector<TKarteiJoin> Members;
    std::vector<TCondition> Conditions;

    // These are set when the members are in their final order.
    TKarteiJoinType JoinType = jtNone;
    TKarteiSourceTable* SourceTable = nullptr; // last table in its conditions, or the previous one
    TKarteiConditions JoinTokens;              // used as a filter of TargetTable
    TKarteiConditions JoinScanTokens;          // tested for each record of TargetTable
    TKarteiConditions ScanTokens; // tested for each row of a table or group; not part of the join

    TKarteiSourceTable& DriverTable() const { return *Members.front().TargetTable; }
    std::vector<const TKarteiJoin*> TableJoins() const; // in reading order
};

class TKarteiJoinTree {
public:
    // The query's conditions must be verified; the tree refers to them. Throws if a JOIN clause is
    // invalid.
    explicit TKarteiJoinTree(const TKarteiQuerySources& sources);

    // The conditions that contain only one table, and that each row of the result must meet.
    struct TWhere {
        TKarteiSourceTable* Table = nullptr;
        TKarteiConditions Conditions;
    };
    const std::vector<TWhere>& WhereConditions() const { return FWhere; }

    // Returns the first of the tables that are never left blank. Any of these can be the driver
    // instead.
    TKarteiSourceTable& DeclaredDriver() const { return FDeclared.DriverTable(); }
    bool IsOuterJoinTarget(const TKarteiSourceTable& table) const;

    // Returns the list of all tables, beginning with `driver`. The others are in their written
    // order where possible.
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
