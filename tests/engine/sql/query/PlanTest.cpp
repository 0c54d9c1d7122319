// The plans in which queries describe how they were executed.

#include "QueryFixture.h"

#include <regex>

namespace kartei {
namespace {

// Checks the text in which the engine reports how it ran a statement. The constructor fills two
// tables whose rows decide the counts in the plans. PlanOf() executes a statement on them and
// removes what varies between runs, and the tests compare the rest with a stored file or look for
// single phrases.
class Plan : public QueryFixture {
protected:
    Plan() {
        Table("Teiln", "Nr INTEGER, Klub INTEGER, Zeit INTEGER");
        // Klub is 0, 1 and 2 for ten rows each. Klubs has no row 2, so ten rows find no partner in
        // an outer join.
        for (int nr = 1; nr <= 30; nr++)
            Run("INSERT INTO Teiln VALUES (?, ?, ?)", {nr, nr % 3, nr * 100});
        Table("Klubs", "Nr INTEGER, Ort VARCHAR(9), PRIMARY KEY (Nr)", {"0, 'Au'", "1, 'Berg'"});
        Run("CREATE INDEX Klub ON Teiln (Klub)");
    }

    // Returns the plan with "\n" as line ends, and without the seconds.
    std::string PlanOf(const std::string& sql, bool wantLive = false) {
        TestStatement statement(Database, sql, wantLive);
        statement->ExecuteStatement({}, true);
        std::string plan = statement->Executed().PlanText;
        std::erase(plan, '\r');
        return std::regex_replace(plan, std::regex("in [0-9.]+ seconds"), "in no time");
    }
    void ExpectStoredPlan(const std::string& name, const std::string& sql, bool wantLive = false) {
        EXPECT_EQ(PlanOf(sql, wantLive),
                  ContentOfFile(QV_SOURCE_DIR "/tests/engine/sql/query/plans/" + name + ".txt"));
    }
};

TEST_F(Plan, LiveResult) {
    ExpectStoredPlan("live", "SELECT * FROM Teiln WHERE Zeit > 500 AND 1 < Klub ORDER BY Klub",
                     true);
}

TEST_F(Plan, GroupedJoin) {
    // Zeit > 100 drops row 1, so the minimum is 400 for Berg (row 4) and 300 for Au (row 3). Both
    // pass HAVING.
    ExpectStoredPlan("join", "SELECT Ort, MIN(Zeit) FROM Teiln t, Klubs k\n"
                             "WHERE t.Klub = k.Nr AND k.Nr < 2 AND Zeit > 100\n"
                             "GROUP BY Ort HAVING MIN(Zeit) > 200 ORDER BY 2 DESC");
}

TEST_F(Plan, OuterJoinSubSelectAndUnion) {
    // The rows without a partner have Klub 2, and Klubs has 2 rows, so UNION merges both into a
    // single row.
    ExpectStoredPlan("outer",
                     "SELECT DISTINCT Klub FROM Klubs k RIGHT JOIN Teiln t ON k.Nr = t.Klub\n"
                     "WHERE Ort IS NULL AND t.Nr NOT IN (SELECT Nr FROM Klubs)\n"
                     "UNION SELECT COUNT(*) FROM Klubs");
}

TEST_F(Plan, ExplainsHowJoinsAndConditionsAreOptimized) {
    const std::string join = "SELECT * FROM Teiln t, Klubs k WHERE t.Klub = k.Nr";
    // White space is folded, so that a phrase is found even across a line break. DELETE has to
    // stay last, because PlanOf() executes it: it removes the 20 rows with a partner, but an
    // earlier case needs all 30.
    for (const auto& [sql, text] : std::vector<TCase>{
             {"SELECT * FROM Teiln t, Klubs k", "table (k) with a CARTESIAN JOIN"},
             {join + " NOJOINOPTIMIZE", "The joins have not been attempted to be optimized"},
             {join + " NOWHEREJOINS", "t.Klub = k.Nr is UN-OPTIMIZED and will be applied to each"},
             {join + " + 1", "t.Klub = k.Nr + 1 is UN-OPTIMIZED and will be applied to each"},
             {join + " JOINOPTIMIZECOSTS", "is OPTIMIZED and is estimated to cost 126 bytes"},
             {join + " AND Zeit > 0", "is UN-OPTIMIZED, covers 30 rows or index keys"},
             // Klubs is smaller than Teiln, but is read second: its index on Nr finds the rows.
             {"SELECT * FROM Teiln t JOIN Klubs k ON t.Nr = k.Nr", "already in optimal order"},
             {"SELECT * FROM Teiln t LEFT JOIN Klubs k ON t.Klub = k.Nr", "already in optimal"},
             {"SELECT * FROM Teiln t JOIN Klubs k ON t.Klub BETWEEN k.Nr AND 1",
              "t.Klub BETWEEN k.Nr AND 1 is UN-OPTIMIZED ="},
             {"SELECT * FROM Teiln WHERE NOT Klub = 1", "NOTE: Using a NOT operator will force"},
             {"SELECT * FROM Klubs ORDER BY Nr TOP 1",
              "ordered by the primary index for the table"},
             {"DELETE FROM Teiln t JOIN Klubs k ON t.Klub = k.Nr",
              "cannot be optimized any further The expression: t.Klub = k.Nr is OPTIMIZED"},
         })
        EXPECT_THAT(std::regex_replace(PlanOf(sql), std::regex("\\s+"), " "),
                    testing::HasSubstr(text));
}

} // namespace
} // namespace kartei
