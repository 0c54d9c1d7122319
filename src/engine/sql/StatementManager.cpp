#include "engine/sql/StatementManager.h"

#include "engine/sql/remote/RemoteStatement.h"
#include "engine/sql/statement/LocalStatement.h"

namespace kartei {

TKarteiParamRecord TKarteiStatementManager::GetStatementParameters() const {
    TKarteiParamRecord record;
    for (const TKarteiExprToken* parameter : FParameters) {
        record.Add("Param_" + std::to_string(record.Fields.size()), *parameter);
        const TKarteiFieldDefinition& field = record.Fields.back();
        // Passes an empty text as NULL, even if the parameter's type has a fixed length.
        if (field.DataType == dtString && parameter->Value.Text().empty())
            record.Data[field.Offset] = 0;
    }
    return record;
}

void TKarteiStatementManager::SetStatementParameters(const TKarteiParamRecord& parameters) {
    for (std::size_t i = 0; i < std::min(parameters.Fields.size(), FParameters.size()); i++)
        parameters.Get(i, *FParameters[i]);
}

void TKarteiStatementManager::ExecuteError(const std::string& message) const {
    RaiseError(KARTEI_SQLEXEC, {.TableName = Database().ProperDatabaseName(), .Message = message});
}

int TKarteiStatementManager::ResultLocaleID() const {
    const TKarteiCursor* const result = ResultCursor();
    return result ? result->LocaleID() : 0;
}

TKarteiStatementManager& CreateStatementManager(TKarteiDatabaseManager& database) {
    if (database.Session().Remote())
        return database.AddStatementManager(std::make_unique<TKarteiRemoteStatement>(database));
    return database.AddStatementManager(std::make_unique<TKarteiLocalStatement>(database));
}

} // namespace kartei
