// A statement of a remote session. The server prepares and executes it; its result is a remote
// cursor. The limit of rows is the one that it had when it was prepared.
#pragma once

#include "engine/remote/client/RemoteCursor.h"
#include "engine/sql/StatementManager.h"

namespace kartei {

class TKarteiRemoteStatement final : public TKarteiStatementManager {
public:
    explicit TKarteiRemoteStatement(TKarteiDatabaseManager& database);
    ~TKarteiRemoteStatement() override { Reset(); }

    void PrepareStatement(std::string_view sqlText, int lineOffset = 1,
                          int columnOffset = 1) override;
    TKarteiCursor* ExecuteStatement(const TKarteiParamRecord& parameters = {},
                                    bool generatePlan = false) override;
    void SaveResultToTable(std::string_view newDatabaseName,
                           std::string_view newTableName) override;
    TKarteiCursor* ResultCursor() const override { return FResult; }
    void Reset() override; // frees the server's, too; never raises

private:
    TKarteiCall WithEvents(TKarteiRequestCode code) const;
    void TakeParameters(TKarteiUnpacker& reply, int count);
    void OpenResult(TKarteiUnpacker& reply, const TPrepared& prepared);
    void Forget();
    TKarteiUnpacker SendExecute(const TKarteiParamRecord& parameters, bool generatePlan);
    void FollowTransactions() const;

    TKarteiRemoteSession& FSession;
    int FRemoteID = 0; // from the first preparation on
    std::vector<TKarteiExprTokenPtr> FOwnParameters;
    TKarteiDatabaseManager* FOtherDatabase = nullptr; // opened for a live result that lies there
    TKarteiRemoteCursor* FResult = nullptr;
    int FResultIndexPos = 0; // each execution makes it the active one again
};

} // namespace kartei
