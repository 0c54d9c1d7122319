// An SQL statement in a remote session. The server prepares and executes it, and the result is a
// remote cursor.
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
    void Reset() override; // also frees the server's statement; never throws

private:
    TKarteiCall WithEvents(TKarteiRequestCode code) const;
    void UnpackParameterTokens(TKarteiUnpacker& reply, int count);
    void OpenResult(TKarteiUnpacker& reply, const TPrepared& prepared);
    void ClearClientState();
    TKarteiUnpacker ExecuteOnServer(const TKarteiParamRecord& parameters, bool generatePlan);
    void UpdateTransactionStates() const;

    TKarteiRemoteSession& FSession;
    int FRemoteID = 0; // set by the first preparation
    std::vector<TKarteiExprTokenPtr> FOwnParameters;
    TKarteiDatabaseManager* FOtherDatabase = nullptr; // of a live result, if not the statement's
    TKarteiRemoteCursor* FResult = nullptr;
    int FResultIndexPos = 0; // active again after each execution
};

} // namespace kartei
