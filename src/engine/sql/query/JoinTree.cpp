/*
 * Turns the FROM and WHERE clauses into nested lists of joins and puts them into reading order.
 * The constructor attaches the tables and their ON conditions in the order of the statement, with
 * outer joins as groups, and then distributes the WHERE conditions. RerootJoinTree() copies the
 * result and lets TArrangement place one table after another. Each condition goes to the table or
 * group that completes its set of tables. FDeclared stays unchanged after construction, so the
 * same tree can be arranged for several drivers.
 */
#include "engine/sql/query/JoinTree.h"

#include "engine/expression/ExprTree.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/sql/query/JoinFilter.h"

#include <algorithm>
#include <utility>

namespace kartei {

// Flattens the tree depth first: a, (b, c), d gives a, b, c, d, without an entry for the group
// itself. The pointers refer to this object's members, so they are valid only while it exists and
// its lists don't change.
std::vector<const TKarteiJoin*> TKarteiJoin::TableJoins() const {
    if (TargetTable) return {this};
    std::vector<const TKarteiJoin*> joins;
    for (const TKarteiJoin& member : Members)
        std::ranges::copy(member.TableJoins(), std::back_inserter(joins));
    return joins;
}

namespace {

TKarteiJoin BuildSingleTableJoin(TKarteiSourceTable& table) {
    TKarteiJoin join;
    join.TargetTable = &table;
    join.Tables = TableSetOf(table);
    return join;
}

void AddMember(TKarteiJoin& group, TKarteiJoin member) {
    // Keeps Tables equal to the union of the members' tables. CheckJoinExpression() and
    // TArrangement depend on it.
    group.Tables |= member.Tables;
    group.Members.push_back(std::move(member));
}

// A condition without columns belongs to the table after JOIN.
void AddJoinConditions(TKarteiJoin& group, const TKarteiJoinExpression& join) {
    for (const TKarteiExprToken* condition : SplitConditions(*join.JoinTokens)) {
        const TKarteiTableSet tables = TablesOf(*condition);
        // An empty set would count as complete as soon as the first table of the list is placed,
        // so it is replaced by the table after JOIN.
        group.Conditions.push_back(
            {condition, tables.any() ? tables : TableSetOf(*join.TargetTable), true});
    }
}

TKarteiSourceTable* FirstTableOf(TKarteiExprToken& token) {
    const TKarteiExprToken* const column = FindFirstFieldToken(token);
    return column ? SourceTableOf(*column) : nullptr;
}

// Finds two tables that the condition compares. Returns the one that isn't `target`, or nullptr.
TKarteiSourceTable* FindJoinSourceTable(TKarteiExprToken& token, const TKarteiSourceTable& target) {
    // With target c, c.x = b.y gives b, and c.x = c.y gives nullptr. If neither table is the
    // target, the first one is returned.
    const auto otherTable = [&](TKarteiSourceTable* first, TKarteiSourceTable* second) {
        TKarteiSourceTable* const table = first != &target ? first : second;
        return first && second && table != &target ? table : nullptr;
    };
    if (token.TokenOperator == eoNOT) return FindJoinSourceTable(*token.LeftExpToken, target);
    if (IsLogicalOperator(token)) {
        TKarteiSourceTable* const left = FindJoinSourceTable(*token.LeftExpToken, target);
        TKarteiSourceTable* const right = FindJoinSourceTable(*token.RightExpToken, target);
        // If both sides have a result, the table with the higher OutputOrder wins: 2 on the left
        // and 0 on the right gives the left one. If only one side has a result, that one is
        // returned.
        return !right || (left && left->OutputOrder > right->OutputOrder) ? left : right;
    }
    if (IsComparison(token)) {
        TKarteiSourceTable* const left = FirstTableOf(*token.LeftExpToken);
        TKarteiSourceTable* const right = FirstTableOf(*token.RightExpToken);
        if (left && right) return otherTable(left, right);
        // Only one side can have columns here, so the compared tables may be deeper inside it, as
        // in (a.x = b.y) = TRUE.
        return FindJoinSourceTable(left ? *token.LeftExpToken : *token.RightExpToken, target);
    }
    // For other operators, compares the first argument with each later one. With fewer than two
    // arguments, the loop doesn't run.
    const auto& arguments = token.ArgumentExpTokens;
    for (std::size_t i = 1; i < arguments.size(); i++) {
        if (auto* const table =
                otherTable(FirstTableOf(*arguments[0]), FirstTableOf(*arguments[i])))
            return table;
    }
    return nullptr;
}

// Puts a query's tables into reading order, and assigns the conditions to them.
class TArrangement {
public:
    // An object serves one arrangement only, because FOrder and FPlaced grow with each table and
    // are shared by the nested calls for groups.
    TArrangement(const TKarteiQuerySources& sources, const TKarteiSourceTable& driver)
        : FSources(sources), FDriver(driver) {}

    void Arrange(TKarteiJoin& group);

private:
    using TMembers = std::vector<TKarteiJoin>;

    TMembers::iterator ChooseNext(TMembers& waiting, const TKarteiJoin& group) const;
    void MoveConditionsToMember(TKarteiJoin& member, TKarteiJoin& group) const;
    void SetSourceTableAndJoinType(TKarteiJoin& join) const;

    const TKarteiQuerySources& FSources;
    const TKarteiSourceTable& FDriver;
    std::vector<TKarteiSourceTable*> FOrder; // the tables placed so far
    TKarteiTableSet FPlaced;                 // the same as a set
};

void TArrangement::Arrange(TKarteiJoin& group) {
    // The outermost call starts with no tables placed. A group is arranged only after at least the
    // driver, so a filled FOrder marks the list of an outer join.
    const bool isOuter = !FOrder.empty();
    // Empties the list, so that it can be filled again in reading order.
    TMembers waiting = std::exchange(group.Members, {});
    while (!waiting.empty()) {
        const auto next = ChooseNext(waiting, group);
        TKarteiJoin& member = group.Members.emplace_back(std::move(*next));
        waiting.erase(next);
        // The tables of a group must be placed before the conditions of the enclosing list that
        // use them can be assigned.
        if (!member.TargetTable) Arrange(member);
        // Must come before the conditions are moved: a condition belongs to the member that
        // supplies its last missing table.
        FPlaced |= member.Tables;
        MoveConditionsToMember(member, group);
        if (!member.TargetTable) continue;
        SetSourceTableAndJoinType(member);
        // Only the first table of a group carries the outer join. This overrides the jtInner that
        // SetSourceTableAndJoinType() may have just set. The other tables of the group are joined
        // to it as inner joins.
        if (isOuter && group.Members.size() == 1) member.JoinType = jtLeftOuter;
        // Follows SetSourceTableAndJoinType(), which would otherwise find the table itself as its
        // own source.
        FOrder.push_back(member.TargetTable);
    }
}

// Returns the first waiting table or group that a condition joins to the tables placed so far, or
// else the first waiting table.
TArrangement::TMembers::iterator TArrangement::ChooseNext(TMembers& waiting,
                                                          const TKarteiJoin& group) const {
    const auto isJoined = [&](const TKarteiJoin& member) {
        if (FOrder.empty()) return member.TargetTable == &FDriver;
        const auto isComplete = [&](const TKarteiJoin::TCondition& condition) {
            return IsSubset(condition.Tables, FPlaced | member.Tables);
        };
        // A group can be read once all its own conditions can be tested. Without conditions, it is
        // ready at once.
        if (!member.TargetTable) return std::ranges::all_of(member.Conditions, isComplete);
        // With only a placed, a.x = b.y makes b eligible. a.x + b.y = c.z doesn't, because c would
        // still be missing.
        return std::ranges::any_of(group.Conditions, [&](const TKarteiJoin::TCondition& condition) {
            return condition.Joins && (condition.Tables & member.Tables).any() &&
                   (condition.Tables & FPlaced).any() && isComplete(condition);
        });
    };
    const auto joined = std::ranges::find_if(waiting, isJoined);
    // Skips the groups here, since their conditions still need tables that haven't been placed.
    return joined != waiting.end() ? joined : std::ranges::find_if(waiting, [](const auto& member) {
        return member.TargetTable != nullptr;
    });
}

void TArrangement::MoveConditionsToMember(TKarteiJoin& member, TKarteiJoin& group) const {
    // The condition leaves the list when it is assigned, so no later member tests it again.
    std::erase_if(group.Conditions, [&](const TKarteiJoin::TCondition& condition) {
        if (!IsSubset(condition.Tables, FPlaced)) return false;
        // When b is placed after a, a.x = b.y becomes a filter of b. a.x + b.z = b.y mixes both
        // tables on one side, so it is tested for each record of b. A condition that doesn't join,
        // such as a.x = 1 OR b.y = 2 in WHERE, goes to ScanTokens, as does one completed by a
        // group.
        if (!condition.Joins || !member.TargetTable)
            member.ScanTokens.push_back(condition.Tokens);
        else if (TKarteiJoinFilter::CanFilter(FSources, *member.TargetTable, *condition.Tokens))
            member.JoinTokens.push_back(condition.Tokens);
        else
            member.JoinScanTokens.push_back(condition.Tokens);
        return true;
    });
}

void TArrangement::SetSourceTableAndJoinType(TKarteiJoin& join) const {
    TKarteiTableSet namedTables;
    for (const TKarteiConditions* conditions : {&join.JoinTokens, &join.JoinScanTokens})
        for (const TKarteiExprToken* condition : *conditions) namedTables |= TablesOf(*condition);
    // Searches backwards for the table placed last among those the conditions name. For c.x = a.x
    // AND c.y = b.y after a, b, this is b. If they name none, the last placed table is used, and
    // the driver gets nullptr.
    const auto source = std::find_if(FOrder.rbegin(), FOrder.rend(), [&](const auto* table) {
        return (namedTables & TableSetOf(*table)).any();
    });
    join.SourceTable = source != FOrder.rend() ? *source : FOrder.empty() ? nullptr : FOrder.back();
    if (!join.JoinTokens.empty() || !join.JoinScanTokens.empty()) join.JoinType = jtInner;
}

} // namespace

// FROM

TKarteiJoinTree::TKarteiJoinTree(const TKarteiQuerySources& sources)
    : FSources(sources), FQuery(sources.Query) {
    // Walks both lists in step. The iterator advances only at the table that its JOIN clause
    // names, so the clauses must be in the same order as the tables.
    auto join = FQuery.JoinExpressions.begin();
    for (const auto& table : FQuery.SourceTables) {
        if (join != FQuery.JoinExpressions.end() && (*join)->TargetTable == table.get())
            AttachJoinExpression(**join++);
        else
            AddMember(FDeclared, BuildSingleTableJoin(*table));
    }
    // Runs last, because a RIGHT JOIN can still change the driver and move tables and conditions
    // into a group.
    MoveWhereJoins();
}

void TKarteiJoinTree::AttachJoinExpression(const TKarteiJoinExpression& join) {
    // Must run before the target is attached, because FDeclared.Tables has to contain only the
    // tables before this clause.
    CheckJoinExpression(join);
    if (join.JoinType == jtRightOuter) return NormalizeRightOuterJoin(join);
    if (join.JoinType == jtInner) {
        AddMember(FDeclared, BuildSingleTableJoin(*join.TargetTable));
        return AddJoinConditions(FDeclared, join);
    }
    // The ON conditions of a LEFT JOIN stay in the group. In FDeclared, MoveWhereJoins() would
    // treat those on one table like WHERE.
    TKarteiJoin group;
    AddMember(group, BuildSingleTableJoin(*join.TargetTable));
    AddJoinConditions(group, join);
    AddMember(FDeclared, std::move(group));
}

void TKarteiJoinTree::CheckJoinExpression(const TKarteiJoinExpression& join) const {
    const TKarteiSourceTable& target = *join.TargetTable;
    const TKarteiSourceTable* const source = FindJoinSourceTable(*join.JoinTokens, target);
    // ON must compare two tables, so ON b.y = 3 alone is rejected. The error has to end the check
    // here, because the next message uses `source`.
    if (!source)
        FSources.PrepareVerifier().GeneralError(*join.JoinTokens,
                                                "JOIN clause expression for table " +
                                                    target.AliasName + " is invalid");
    // A clause can use only its own table and those before it. In a JOIN b ON b.x = c.y JOIN c,
    // the table c isn't attached yet.
    if (!IsSubset(TablesOf(*join.JoinTokens), FDeclared.Tables | TableSetOf(target)))
        FSources.PrepareVerifier().GeneralError(*join.JoinTokens,
                                                "Table correlation name " + source->AliasName +
                                                    " in JOIN clause expression is invalid");
}

// In a RIGHT JOIN, the table after the word JOIN is read first, and the tables before it become a
// group. But in an UPDATE or DELETE, the changed table and those joined to it stay in front.
void TKarteiJoinTree::NormalizeRightOuterJoin(const TKarteiJoinExpression& join) {
    TKarteiSourceTable& target = *join.TargetTable;
    // For a SELECT the set is empty, so all earlier tables and conditions go into the group. For
    // UPDATE with the tables a, b RIGHT JOIN c ON b.x = c.x, the set is {a} and the result is a,
    // c, (b).
    const TKarteiTableSet fixedTables =
        FQuery.QueryType == sqSelect ? TKarteiTableSet() : TablesLinkedToMaster(join);
    if ((fixedTables & TableSetOf(target)).any())
        FSources.PrepareVerifier().GeneralError(
            target.Line, target.Column,
            target.TableName() + " table cannot be the target of a RIGHT OUTER JOIN");

    // Starts again with an empty list, and AddMember() rebuilds the table sets of both parts.
    TKarteiJoin before = std::exchange(FDeclared, {});
    TKarteiJoin group;
    for (TKarteiJoin& member : before.Members) {
        TKarteiJoin& owner = (member.Tables & fixedTables).any() ? FDeclared : group;
        AddMember(owner, std::move(member));
    }
    // A condition can't be split between the two parts: if one table of an ON clause is linked to
    // the master table, all of them are.
    for (const TKarteiJoin::TCondition& condition : before.Conditions)
        ((condition.Tables & fixedTables).any() ? FDeclared : group)
            .Conditions.push_back(condition);
    AddJoinConditions(group, join);
    // The target must come before the group. In a SELECT it is the first member, and DriverTable()
    // needs a table there.
    AddMember(FDeclared, BuildSingleTableJoin(target));
    AddMember(FDeclared, std::move(group));
}

// Returns the first table, and those that the JOIN clauses up to lastJoin connect with it.
TKarteiTableSet TKarteiJoinTree::TablesLinkedToMaster(const TKarteiJoinExpression& lastJoin) const {
    TKarteiTableSet linkedTables = TableSetOf(FQuery.MasterSourceTable());
    // Repeats until nothing is added, because a later clause can link an earlier one. With master
    // a and clauses over {b, c} and {a, c, d}, the first pass adds c and d, the second adds b, and
    // the third changes nothing.
    for (TKarteiTableSet before; linkedTables != before;) {
        before = linkedTables;
        for (const auto& join : FQuery.JoinExpressions) {
            const TKarteiTableSet tables =
                TablesOf(*join->JoinTokens) | TableSetOf(*join->TargetTable);
            if ((tables & linkedTables).any()) linkedTables |= tables;
            if (join.get() == &lastJoin) break;
        }
    }
    return linkedTables;
}

// WHERE

// Moves the conditions of WHERE to the tables and joins, where they work like ON. A condition on
// one table filters that table. A comparison of two tables joins them. Other conditions are tested
// for each joined row.
void TKarteiJoinTree::MoveWhereJoins() {
    std::vector<TKarteiJoin::TCondition> conditions;
    if (FQuery.WhereExpressionTokens) {
        for (const TKarteiExprToken* condition : SplitConditions(*FQuery.WhereExpressionTokens))
            conditions.push_back({condition, TablesOf(*condition), IsWhereJoin(*condition)});
    }
    // Includes conditions without any column, which AddWhereCondition() gives to the driver. Those
    // with a subselect stay in the list and are assigned during the arrangement.
    const auto isOnOneTable = [](const TKarteiJoin::TCondition& condition) {
        return condition.Tables.count() <= 1 && !HasSubSelect(*condition.Tokens);
    };
    // Also visits the ON conditions of inner joins, where b.z = 3 has the same effect as in WHERE.
    // Conditions inside groups aren't touched. The copy below must come after this loop, or the
    // WHERE conditions would be added twice.
    for (const auto* list : {&conditions, &FDeclared.Conditions})
        for (const TKarteiJoin::TCondition& condition : *list)
            if (isOnOneTable(condition)) AddWhereCondition(condition);
    std::ranges::copy(conditions, std::back_inserter(FDeclared.Conditions));
    std::erase_if(FDeclared.Conditions, isOnOneTable);
}

bool TKarteiJoinTree::IsWhereJoin(const TKarteiExprToken& condition) const {
    if (FQuery.NoWhereJoins || !IsComparison(condition) || HasSubSelect(condition)) return false;
    TKarteiExprToken* earlier = condition.LeftExpToken.get();
    TKarteiExprToken* later = condition.RightExpToken.get();
    // Exactly one table on each side also guarantees that FirstTableOf() finds a column below.
    if (TablesOf(*earlier).count() != 1 || TablesOf(*later).count() != 1) return false;
    if (FirstTableOf(*earlier)->OutputOrder > FirstTableOf(*later)->OutputOrder)
        std::swap(earlier, later);
    // Only the side of the later table matters: with a before b, a.x + 1 = b.y joins the tables,
    // but a.x = b.y + 1 is tested as an ordinary condition.
    return !ExprHasConstant(*later);
}

void TKarteiJoinTree::AddWhereCondition(const TKarteiJoin::TCondition& condition) {
    // The driver is the default for a condition that names no table.
    TKarteiSourceTable* table = &DeclaredDriver();
    for (const auto& named : FQuery.SourceTables)
        if (condition.Tables == TableSetOf(*named)) table = named.get();
    // Keeps one entry for each table, in the order in which their first conditions appear.
    auto where = std::ranges::find(FWhere, table, &TWhere::Table);
    if (where == FWhere.end()) where = FWhere.insert(where, {table, {}});
    where->Conditions.push_back(condition.Tokens);
}

// The order of reading

bool TKarteiJoinTree::IsOuterJoinTarget(const TKarteiSourceTable& table) const {
    // Looks only at the outermost list, so a table at any depth of a group counts as a target.
    return std::ranges::count(FDeclared.Members, &table, &TKarteiJoin::TargetTable) == 0;
}

// If `driver` isn't in the outermost list, ChooseNext() falls back to the first table there.
TKarteiJoin TKarteiJoinTree::RerootJoinTree(const TKarteiSourceTable& driver) const {
    TKarteiJoin joins = FDeclared;
    TArrangement(FSources, driver).Arrange(joins);
    return joins;
}

} // namespace kartei
