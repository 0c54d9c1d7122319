#include "engine/sql/model/QueryManager.h"

#include "engine/files/PathNames.h"
#include "engine/sql/parser/StatementParser.h"
#include "engine/sql/statement/LocalStatement.h"
#include "engine/support/text/ValueTexts.h"
#include "engine/support/threads/TickCount.h"

namespace kartei {

const char* MergeTypeToStr(TKarteiMergeType type) {
    static const char* const texts[] = {
        "", "UNION", "UNION ALL", "INTERSECT", "INTERSECT ALL", "EXCEPT", "EXCEPT ALL"};
    return texts[type];
}

TKarteiQueryManager::TKarteiQueryManager(TKarteiLocalStatement& statement,
                                         TKarteiQueryManager* parentQuery)
    : Statement(statement), ParentQuery(parentQuery) {}

// Destroys FRunner first, because it refers to the tables. The tables' cursors refer to the
// expressions, which are destroyed last.
TKarteiQueryManager::~TKarteiQueryManager() {
    FRunner.reset();
    SourceTables.clear();
    ExtraTables.clear();
    FResult.reset();
}

TKarteiQueryManager& TKarteiQueryManager::AddSubQuery(TKarteiSubSelectType type) {
    auto& query = *SubQueries.emplace_back(std::make_unique<TKarteiQueryManager>(Statement, this));
    query.SubSelectType = type;
    query.WantLiveResult = true;
    return query;
}

void TKarteiQueryManager::ParseSubSelect(TKarteiExprParser& parser) {
    TKarteiStatementParser(parser, *this).ParseQuery();
}

bool TKarteiQueryManager::BuildSubSelectFilter(TKarteiExprToken& condition) {
    return FRunner->BuildSubSelectFilter(condition);
}

// Preparing and executing

void TKarteiQueryManager::PrepareQuery() {
    for (const auto* queries : {&SubQueries, &MergeQueries})
        for (const auto& query : *queries) query->PrepareQuery();
    FRunner = MakeStatementRunner(*this);
    FRunner->Prepare();
}

bool TKarteiQueryManager::ExecuteQuery() {
    const std::uint32_t start = SysTickCount();
    FWasExecuted = false;
    FExecutionTime = 0;
    RowsAffected = 0;
    AddPlanHeader();
    for (const auto* queries : {&SubQueries, &MergeQueries})
        for (const auto& query : *queries)
            if (!query->ExecuteQuery()) return false;
    const bool isComplete = FRunner->Execute();
    FWasExecuted = true;
    FExecutionTime = TickDifference(start, SysTickCount()) / 1000.0;
    AddPlanFooter();
    return isComplete;
}

void TKarteiQueryManager::AddPlanHeader() const {
    TKarteiPlan& plan = Statement.Plan;
    if (!plan.Wanted()) return;
    const std::string rule(TKarteiPlan::Width, ParentQuery ? '-' : '=');
    std::string_view text = ParentQuery ? StatementText : Statement.SQLText();
    while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
    plan.AddPlanLine(rule);
    plan.AddPlanLine(!ParentQuery          ? "SQL statement (Executed with 4.51 Build 1)"
                     : MergeType == mtNone ? "Sub-query"
                                           : MergeTypeToStr(MergeType) + std::string(" query"));
    plan.AddPlanLine(rule);
    plan.AddPlanLine();
    plan.AddPlanLine(text);
    plan.AddPlanLine();
}

void TKarteiQueryManager::AddPlanFooter() const {
    TKarteiPlan& plan = Statement.Plan;
    if (!plan.Wanted()) return;
    const std::string rule(TKarteiPlan::Width, ParentQuery ? '-' : '=');
    plan.AddPlanLine(rule);
    if (ParentQuery) return plan.AddPlanLine();
    plan.AddPlanLine(">>>>> " + std::to_string(RowsAffected) + " rows affected in " +
                     ExtendedToAnsiStr(FExecutionTime) + " seconds");
    plan.AddPlanLine(rule);
}

// Functions for the statement runners (StatementRunner.h)

TKarteiDatabaseManager& TKarteiQueryManager::Database() const {
    return Statement.Database();
}

TKarteiExprVerifier& TKarteiQueryManager::PrepareVerifier() {
    TKarteiExprVerifier& verifier = Statement.Verifier;
    verifier.ErrorContext = ErrorContext;
    verifier.OnAddExtraTable = [this](std::string_view name) { return &EnsureExtraTable(name); };
    return verifier;
}

TKarteiSourceTable& TKarteiQueryManager::EnsureExtraTable(std::string_view reference) {
    auto added = std::make_unique<TKarteiSourceTable>(*this, reference);
    for (const auto& table : ExtraTables)
        if (table->Location.IsSameTable(added->Location)) return *table;
    return *ExtraTables.emplace_back(std::move(added));
}

// Returns whether the result probably fits into memory.
bool TKarteiQueryManager::HasSmallSources() const {
    std::int64_t bytes = 0;
    for (const auto& table : SourceTables) bytes += table->Cursor().TableSize();
    return bytes <= 64 << 20;
}

TKarteiCursor& TKarteiQueryManager::CreateResultCursor() {
    const bool isTemporary = ResultTableName.empty();
    const TKarteiTableLocation place = isTemporary
                                           ? TemporaryLocation(Database(), HasSmallSources())
                                           : ResolveTableReference(Database(), ResultTableName);
    ResultCursor = nullptr;
    TKarteiCursor& cursor = *FResult.emplace(Database(), place, RightFor(QueryType));
    if (isTemporary) {
        cursor.SetTableName(TemporaryTableName("", MaxNameLength)); // not shown in lists of tables
        cursor.SetErrorTableName("query (" + cursor.TableName() + ")");
    }
    ResultCursor = &cursor;
    return cursor;
}

void TKarteiQueryManager::ExecuteError(const std::string& message) const {
    Statement.ExecuteError(message);
}

} // namespace kartei
