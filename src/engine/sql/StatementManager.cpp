#include "engine/sql/StatementManager.h"

#include "engine/sql/statement/LocalStatement.h"

namespace kartei {

int TKarteiStatementManager::ResultLocaleID() const {
    const TKarteiCursor* const result = ResultCursor();
    return result ? result->LocaleID() : 0;
}

TKarteiStatementManager& CreateStatementManager(TKarteiDatabaseManager& database) {
    return database.AddStatementManager(std::make_unique<TKarteiLocalStatement>(database));
}

} // namespace kartei
