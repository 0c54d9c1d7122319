// Random statements on small tables must have the same results as in SQLite: with and without
// indexes, as live results and as copies, and with each switch of the optimiser. QV_QUERY_SEEDS
// increases their number.

#include "QueryFixture.h"
#include "RandomQueries.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <sqlite3.h>

#include <algorithm>
#include <cstdlib>

namespace kartei {
namespace {

// Owns one in-memory database that ends with the object, so no test sees the tables of another.
class TSQLite {
public:
    TSQLite() { sqlite3_open(":memory:", &FDatabase); }
    ~TSQLite() { sqlite3_close(FDatabase); }

    // Returns the rows in the format of RowsOf.
    std::string Run(const std::string& sql) {
        sqlite3_stmt* statement = nullptr;
        // If a statement can't be compiled, the failure is recorded and the method goes on:
        // statement stays null, sqlite3_step then returns something other than SQLITE_ROW, and
        // sqlite3_finalize accepts null. The result is an empty text.
        if (sqlite3_prepare_v2(FDatabase, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
            ADD_FAILURE() << sqlite3_errmsg(FDatabase) << " in " << sql;
        std::string rows;
        while (sqlite3_step(statement) == SQLITE_ROW) {
            // The rows (1, 2) and (3, NULL) become "|1,2|3,-", and the leading '|' is removed at
            // the end. Without rows, erasing from the empty text does nothing.
            for (int i = 0; i < sqlite3_column_count(statement); i++)
                rows += (i == 0 ? "|" : ",") + ValueText(statement, i);
        }
        sqlite3_finalize(statement);
        return rows.erase(0, 1);
    }

private:
    static std::string ValueText(sqlite3_stmt* statement, int column) {
        switch (sqlite3_column_type(statement, column)) {
        case SQLITE_NULL:
            return "-";
        case SQLITE_FLOAT:
            // Adding 0.0 turns a negative zero into a positive one, so the sign of a zero can't
            // make a difference.
            return ExtendedToAnsiStr(sqlite3_column_double(statement, column) + 0.0);
        default:
            return reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
        }
    }

    sqlite3* FDatabase = nullptr;
};

// Unless the statement fixes the order, the rows are sorted. Results with the same rows in another
// order then count as equal, while a missing duplicate is still noticed.
std::vector<std::string> RowList(std::string_view text, bool keepOrder) {
    std::vector<std::string> rows;
    while (!text.empty()) rows.emplace_back(ExtractToken(text, '|'));
    if (!keepOrder) std::ranges::sort(rows);
    return rows;
}

std::string WithSwitches(std::string sql, const std::string& switches) {
    // The search starts at the beginning again after a replacement, so the loop ends only if
    // switches has no '$' of its own.
    for (std::size_t pos; (pos = sql.find('$')) != std::string::npos;)
        sql.replace(pos, 1, switches);
    return sql;
}

class SQLiteComparison : public QueryFixture, public testing::WithParamInterface<int> {
protected:
    using TStatement = TRandomQueries::TStatement;

    // Both databases roll back the changes.
    std::string Expected(const TStatement& statement) {
        if (statement.ChangedTable.empty()) return SQLite.Run(statement.Text.SQLite);
        SQLite.Run("BEGIN");
        SQLite.Run(statement.Text.SQLite);
        // The guard runs after the result of the SELECT has been built, so the changed rows are
        // read before they are rolled back.
        const TKarteiScopeGuard undo([&] { SQLite.Run("ROLLBACK"); });
        return SQLite.Run("SELECT * FROM " + statement.ChangedTable);
    }
    std::string Found(const TStatement& statement, const std::string& sql, bool wantLive) {
        TestStatement prepared(Database, sql, wantLive);
        if (statement.ChangedTable.empty()) return RowsOf(*prepared.Execute());
        Database.StartTransaction();
        const TKarteiScopeGuard undo([&] { Database.RollbackTransaction(); });
        prepared.Execute();
        TKarteiCursor& changed = DB.Open(statement.ChangedTable);
        // Guards run in reverse order: the cursor is removed first, then the transaction is rolled
        // back, and the prepared statement goes last.
        const TKarteiScopeGuard close([&] { Database.RemoveCursor(changed); });
        return RowsOf(changed);
    }

    void Compare(const TStatement& statement, const std::string& switches, bool wantLive) {
        const std::string sql = WithSwitches(statement.Text.Engine, switches);
        SCOPED_TRACE(sql + "\n" + statement.Text.SQLite);
        EXPECT_EQ(RowList(Found(statement, sql, wantLive), statement.IsOrdered),
                  RowList(Expected(statement), statement.IsOrdered));
    }

    TSQLite SQLite;
};

TEST_P(SQLiteComparison, GivesTheSameRows) {
    TRandomQueries random(GetParam());
    DB.Session().StrictChangeDetection = GetParam() % 3 == 2;
    for (const TBothTexts& text : random.Tables()) {
        Run(text.Engine);
        SQLite.Run(text.SQLite);
    }
    // The statements are drawn once, so both rounds below run the same ones.
    std::vector<TStatement> statements(40);
    std::ranges::generate(statements, [&] { return random.Statement(); });

    for (const bool withIndexes : {false, true}) {
        SCOPED_TRACE(withIndexes ? "with indexes" : "without indexes");
        if (withIndexes)
            for (const std::string& index : random.Indexes()) Run(index);
        bool wantLive = withIndexes;
        for (const TStatement& statement : statements) {
            const bool joins = statement.Text.Engine.find(" x2") != std::string::npos ||
                               !statement.ChangedTable.empty();
            // wantLive starts with the opposite value in the second round, so this call runs each
            // statement once with true and once with false. The first statement gets true without
            // indexes and false with them.
            Compare(statement, "", wantLive = !wantLive);
            if (!joins) continue;
            for (const char* switches : {" NOJOINOPTIMIZE", " JOINOPTIMIZECOSTS", " NOWHEREJOINS"})
                Compare(statement, switches, false);
        }
    }
}

int SeedCount() {
    const char* const wanted = std::getenv("QV_QUERY_SEEDS");
    // Range excludes its end, so the default gives the seeds 0 to 7.
    return wanted ? std::atoi(wanted) : 8;
}

INSTANTIATE_TEST_SUITE_P(Seeds, SQLiteComparison, testing::Range(0, SeedCount()));

} // namespace
} // namespace kartei
