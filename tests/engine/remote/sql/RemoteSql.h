// A server with the table Teiln in the database "WK", and a client for each of its users.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/RawPeer.h"
#include "support/engine/Sql.h"

#include <gmock/gmock.h>

namespace kartei {

// The constructor fills the table through Admin, so each test starts with the two rows in Teams.
// Admin is declared after S because members are initialized in this order and its client needs the
// running server.
class RemoteSql : public testing::Test {
protected:
    RemoteSql() {
        RunSql(Admin, "CREATE TABLE Teiln (Nr INTEGER, Name VARCHAR(20))");
        RunSql(Admin, "CREATE INDEX Name ON Teiln (Name)");
        RunSql(Admin, "INSERT INTO Teiln VALUES (1, 'Berg')");
        RunSql(Admin, "INSERT INTO Teiln VALUES (2, 'Altdorf')");
    }

    static TKarteiDatabaseManager& Open(TKarteiSessionManager& session, const char* name = "WK") {
        return session.OpenDatabase(name, "", false, false);
    }
    // Adds the right to read to the given rights, so no user lacks it. The name contains the
    // rights, such as Eva0 for 0, and calls with equal rights therefore add the same name again.
    TKarteiDatabaseManager& UserWith(TKarteiRights rights) {
        const std::string name = "Eva" + std::to_string(rights);
        S.AddUser(name, rights | RightsOf(drRead));
        return Open(S.Client(name));
    }
    static std::string Rows(TKarteiDatabaseManager& database,
                            std::string_view sql = "SELECT * FROM Teiln") {
        return RowsOf(*TestStatement(database, sql).Execute());
    }
    // Returns 0 if the statement succeeds.
    static int ErrorOf(TKarteiDatabaseManager& database, std::string_view sql) {
        return EngineErrorOf([&] { RunSql(database, sql); });
    }

    static constexpr const char* Teams = "1,Berg|2,Altdorf";
    TTestServer S;
    TKarteiDatabaseManager& Admin = Open(S.Client());
};

} // namespace kartei
