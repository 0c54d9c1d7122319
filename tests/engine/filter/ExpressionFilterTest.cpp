// Tests filters that are given as expressions, such as "Nr > 990", alone and together with a
// cursor's other filters.

#include "engine/filter/ExpressionFilter.h"
#include "engine/expression/ExprTree.h"
#include "engine/filter/CursorConditions.h"
#include "support/engine/CursorTable.h"
#include "support/engine/SecondProcess.h"

#include <gtest/gtest.h>

#include <random>

namespace kartei {
namespace {

// Each test gets a new fixture object and so its own database with a table T and an open cursor.
// The usual path is Append to fill the table, Activate to put a condition into effect, and Numbers
// to read what the cursor still shows, in the order of its current index.
class ExpressionFilter : public testing::Test {
protected:
    // The order of the calls matters. Fields and indexes are numbered from 1 as listed here, and
    // tests use these numbers directly: Klub is field 2, Name is field 3, and the index Kurz is 4.
    // Add new ones at the end, or adjust those tests.
    ExpressionFilter() {
        FDatabase.Create("T", TestTable()
                                  .Field("Nr", dtInteger)
                                  .Field("Klub", dtInteger)
                                  .Field("Name", dtString, 10)
                                  .Field("Notiz", dtBlob, 0, subMemo)
                                  .Field("Zeit", dtFloat)
                                  .Index("Nr", {"Nr"})
                                  .Index("Klub", {"Klub", "Nr"})
                                  .Index("Name", {"Name", "Nr"}, {.CaseInsensitive = true})
                                  .Index("Kurz", {"Klub"}, {.Descending = true}));
        FCursor = &FDatabase.Open("T");
    }

    // Nr is a counter, and Klub has ten different values.
    void Append(TKarteiCursor& cursor, int count) {
        // FLastNr moves on only after AppendRecord has succeeded, so an append that throws uses up
        // no number. Number 13, for example, is stored with Klub 3, Name6 and Zeit 1300.
        for (; count > 0; count--, FLastNr++)
            cursor.AppendRecord(TestRecord(cursor)
                                    .Set("Nr", FLastNr)
                                    .Set("Klub", FLastNr % 10)
                                    .Set("Name", "Name" + std::to_string(FLastNr % 7))
                                    .Set("Zeit", FLastNr * 100.0));
    }
    int Activate(const char* condition, const TKarteiFilterOptions& options = {}) {
        const int filter = AddFilter(*FCursor, condition, options);
        FCursor->ActivateFilter(filter);
        return filter;
    }
    std::vector<int> Numbers(bool backward = false) {
        std::vector<int> numbers;
        TestRecord record(*FCursor);
        backward ? FCursor->SetToEnd() : FCursor->SetToBegin();
        while ((backward ? FCursor->GetPriorRecord(record) : FCursor->GetNextRecord(record)) == 0)
            numbers.push_back(static_cast<int>(record.Number("Nr")));
        return numbers;
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor;
    // The number that the next appended record gets, not the last one used. All cursors of a test
    // share it, so appended numbers do not repeat.
    int FLastNr = 1;
};

// One filter is active before the bad conditions are tried. If one of them stayed in the list, the
// limit of 64 further down, reached with 63 more filters, would come too early. If one damaged the
// active filter, the final numbers would not be 6 to 10.
TEST_F(ExpressionFilter, InvalidConditionsLeaveTheListAsItWas) {
    Append(*FCursor, 10);
    Activate("Nr > 5");
    const struct {
        const char* Condition;
        const char* Message;
        int Column;
    } cases[] = {
        {"Nr > 5 AND", "Missing expression in filter expression", 11},
        {"", "Missing expression in filter expression", 1},
        {"Nr > 5 AND Nix = 1", "Expected column name but instead found Nix in filter expression",
         12},
        {"Name", "filter expression must be a boolean expression", 1},
        {"Nr + 1", "filter expression must be a boolean expression", 4},
    };
    // Columns count from 1 and can lie just behind the text: `Nr > 5 AND` has 10 characters, and
    // the missing operand is reported at 11.
    for (const auto& [condition, message, column] : cases) {
        try {
            AddFilter(*FCursor, condition);
            ADD_FAILURE() << condition;
        } catch (const EKarteiEngineError& e) {
            EXPECT_EQ(e.ErrorCode, KARTEI_INVALIDFILTER);
            EXPECT_EQ(e.Names.Message, message);
            EXPECT_EQ(e.Names.Line, 1);
            EXPECT_EQ(e.Names.Column, column) << condition;
            EXPECT_EQ(e.Names.TableName, "T");
        }
    }
    EXPECT_EQ(EngineErrorOf([&] { FCursor->AddFilter(TKarteiFilterEvent(), false); }),
              KARTEI_INVALIDFILTER);
    for (int i = 1; i < 64; i++) AddFilter(*FCursor, "Nr > 0");
    EXPECT_EQ(EngineErrorOf([&] { AddFilter(*FCursor, "Nr > 0"); }), KARTEI_INTERNALLIMIT);
    EXPECT_EQ(Numbers(), (std::vector{6, 7, 8, 9, 10}));
}

// Conditions that come from clients must be checked before they are used to read records.
TEST_F(ExpressionFilter, TreesFromOutsideMustFitTheTable) {
    Append(*FCursor, 10);
    // Field 3 is a text.
    const std::pair<int, int> cases[] = {
        {0, KARTEI_OUTOFRANGE}, {99, KARTEI_OUTOFRANGE}, {3, KARTEI_INVALIDFILTER}};
    for (const auto& [field, error] : cases) {
        auto column = std::make_unique<TKarteiExprToken>();
        column->TokenType = etFIELD;
        column->FieldNumber = static_cast<std::uint16_t>(field);
        // The token claims to be a 4-byte integer. Fields 0 and 99 do not exist in the table,
        // while field 3 exists but contradicts the claim, so the expected errors differ.
        column->SetType(dtInteger, subNone, 4);
        auto tree = std::make_unique<TKarteiExprToken>();
        tree->TokenType = etUNARY;
        tree->TokenOperator = eoNOT;
        tree->LeftExpToken = std::move(column);
        EXPECT_EQ(EngineErrorOf([&] { AddFilter(*FCursor, std::move(tree)); }), error);
    }
    EXPECT_FALSE(FCursor->FiltersInEffect());
}

TEST_F(ExpressionFilter, IndexesAreUsedForEachSuitableCondition) {
    Append(*FCursor, 1000);
    const int noIndex = -1, nr = 1, name = 3, shortKlub = 4;
    const struct {
        const char* Condition;
        TKarteiFilterOptions Options;
        TKarteiOptimizeLevel Level;
        const char* First; // the condition that is searched first
        int IndexPos;
    } cases[] = {
        {"Nr > 5", {}, olFull, "Nr", nr},
        {"5 < Nr", {}, olFull, "Nr", nr},
        {"Klub = 5", {}, olFull, "Klub", shortKlub}, // uses the index with the shorter keys
        {"Zeit > 5", {}, olNone, "Zeit", noIndex},
        {"NOT (Nr > 5)", {}, olPartial, nullptr, noIndex},
        {"1 = 1", {}, olFull, nullptr, noIndex},
        {"1 = 1 AND Nr > 5", {}, olPartial, "Nr", nr},
        {"Nr > 5 OR Zeit > 5", {}, olNone, nullptr, noIndex},
        {"Nr > 5 OR Klub > 5", {}, olFull, nullptr, noIndex},
        {"Zeit > 5 AND (Zeit < 9 AND Nr = 7)", {}, olPartial, "Nr", nr},
        // The index is case-insensitive, so it can only be used if the condition is, too.
        {"Name = 'Name1'", {}, olNone, "Name", noIndex},
        {"Name = 'Name1'", {.CaseInsensitive = true}, olFull, "Name", name},
        {"Name = 'Name*'", {.CaseInsensitive = true}, olFull, "Name", name},
        {"Name <> 'Name*'", {.CaseInsensitive = true}, olPartial, "Name", name},
        {"UPPER(Name) = UPPER('Name1')", {}, olFull, "UPPER", name},
        // Nr = 7 finds a single record. Reading that record is cheaper than reading most keys of
        // Klub.
        {"Klub >= 1 AND Nr = 7", {}, olPartial, "Nr", nr},
        {"Klub >= 1 AND Nr = 7", {.CalculateCosts = false}, olFull, "Klub", shortKlub},
    };
    // With 1000 records, Klub >= 1 matches 900 and Nr = 7 matches one. The last two rows therefore
    // choose different indexes, depending on whether costs are calculated.
    for (const auto& [condition, options, level, first, indexPos] : cases) {
        SCOPED_TRACE(condition);
        const int handle = AddFilter(*FCursor, condition, options);
        EXPECT_EQ(FCursor->CombinedFilterOptimizeLevel(), level);
        const auto& filter = static_cast<TKarteiExpressionFilter&>(FCursor->FindFilter(handle));
        // Conditions may be reordered, so the test goes down the left side of the AND nodes to the
        // one that comes first. For `Zeit > 5 AND (Zeit < 9 AND Nr = 7)` it must arrive at the Nr
        // comparison, although that was written last.
        const TKarteiExprToken* token = &filter.FilterTokens();
        while (token->TokenOperator == eoAND) token = token->LeftExpToken.get();
        if (first) {
            EXPECT_EQ(token->LeftExpToken->TokenLiteral, first);
        }
        EXPECT_EQ(token->OptimizeNumber, indexPos);
        // The optimize level covers the filters in the list even if they were not activated, so
        // each one must be gone before the next is measured.
        FCursor->DropFilter(handle);
    }
    AddFilter(*FCursor, "Nr > 5");
    AddFilter(*FCursor, "Zeit > 5");
    EXPECT_EQ(FCursor->CombinedFilterOptimizeLevel(), olPartial);
}

// SQRT would fail for records that the condition before it excludes.
TEST_F(ExpressionFilter, IndexedConditionsKeepTheOrderOfTheOthers) {
    Append(*FCursor, 20);
    FCursor->AppendRecord(TestRecord(*FCursor).Set("Klub", 3).Set("Zeit", -1.0));
    // Klub = 3 holds for Nr 3, Nr 13 and the record with Zeit -1. Even if an index finds these
    // first, Zeit >= 0 must run before SQRT, or the last one would cause an error. SQRT(300) is
    // about 17 and SQRT(1300) about 36, which leaves 13.
    Activate("Zeit >= 0 AND SQRT(Zeit) > 20 AND Klub = 3");
    EXPECT_EQ(Numbers(), (std::vector{13}));
}

// After any change, the filters' results must be the same as those of new filters.
TEST_F(ExpressionFilter, ResultsAreUpdatedWhenRecordsChange) {
    Append(*FCursor, 200);
    FCursor->SetIndexName("Klub");
    TestRecord from(*FCursor), to(*FCursor);
    FCursor->SetRange(false, from.Set("Klub", 2), 1, to.Set("Klub", 8), 1);
    const std::vector<int> filters = {
        Activate("Nr > 50"), Activate("NOT Name = 'Name3'"),
        Activate("Zeit > 2000 AND Notiz IS NULL", {.UseExisting = true}),
        Activate("Klub = 3 OR Zeit < 15000")};
    // This filter is inactive while records are changed, so on activation it must catch up with
    // the changes that it missed.
    const int sleeping = Activate("Klub > 4 OR Klub = 3");
    TKarteiCursor& other = FDatabase.Open("T", 1);

    std::mt19937 random(5);
    // The writer depends on step % 3 and the kind of change on step % 4, so every 12 steps pair
    // both cursors with appending, deleting and modifying.
    for (int step = 0; step < 150; step++) {
        FCursor->DeactivateFilter(sleeping);
        TKarteiCursor& writer = step % 3 == 0 ? other : *FCursor;
        writer.Refresh();
        TestRecord record(writer);
        if (step % 4 == 0) {
            Append(writer, 1);
        } else if (writer.RecordCount() > 0) {
            writer.SetToBegin();
            // n runs down to 0, so at least one record is read and at most RecordCount. The check
            // for a positive count above also keeps the modulo from dividing by zero.
            for (int n = random() % writer.RecordCount(); n >= 0; n--)
                writer.GetNextRecord(nullptr);
            ASSERT_EQ(writer.GetCurrentRecord(record), 0);
            if (step % 4 == 1) {
                writer.DeleteRecord(record);
            } else {
                ASSERT_EQ(writer.GetCurrentRecord(record, true), 0);
                record.Set("Klub", static_cast<int>(random() % 10));
                // The new Klub can move the record into or out of the range 2 to 8, and the new Nr
                // can cross the limit of 50. Zeit keeps its value, so it no longer follows from
                // Nr.
                writer.ModifyRecord(record.Set("Nr", static_cast<int>(random() % 300)));
            }
        }
        FCursor->Refresh();
        const int count = FCursor->RecordCount();
        const std::vector<int> numbers = Numbers();
        ASSERT_EQ(count, static_cast<int>(numbers.size())) << step;
        // Until here the filters were only updated by Refresh. Activating them again must not
        // change what they find.
        for (const int filter : filters) FCursor->ActivateFilter(filter);
        ASSERT_EQ(Numbers(), numbers) << step;

        FCursor->ActivateFilter(sleeping);
        const std::vector<int> fewer = Numbers();
        FCursor->ForceRefresh();
        ASSERT_EQ(Numbers(), fewer) << step;
        ASSERT_LT(fewer.size(), numbers.size()) << step;
    }
}

// If a filter finds few records, the cursor sorts their keys itself. If it finds many, the cursor
// reads the index in order.
TEST_F(ExpressionFilter, FewRecordsComeInTheSameOrderAsMany) {
    Append(*FCursor, 1000);
    for (const char* index : {"Klub", "Kurz", "Name"}) {
        FCursor->SetIndexName(index);
        // The conditions find 10, 11 and 12 of the 1000 records. In the last two, some records
        // share a Klub value, such as 500 and 510, so the order among equal keys of Kurz, which
        // does not contain Nr, is compared too.
        for (const char* condition : {"Nr > 990", "Nr >= 990", "Nr BETWEEN 500 AND 511"}) {
            const int filter = Activate(condition);
            std::vector<int> numbers[2][2];
            for (const int threshold : {0, 1}) {
                FDatabase.Engine.FilterIndexThreshhold = static_cast<std::uint8_t>(threshold);
                FCursor->RefreshRangeAndFilters();
                for (const bool backward : {false, true})
                    numbers[threshold][backward] = Numbers(backward);
            }
            EXPECT_EQ(numbers[0][0].size(), static_cast<std::size_t>(FCursor->RecordCount()));
            EXPECT_EQ(numbers[1][0], numbers[0][0]) << index << condition;
            EXPECT_EQ(numbers[1][1], numbers[0][1]) << index << condition;
            // Reversed only after the comparison above, which needs the list as it was read.
            // Reading backward must give exactly the forward order turned round, also among equal
            // keys.
            std::reverse(numbers[0][1].begin(), numbers[0][1].end());
            EXPECT_EQ(numbers[0][1], numbers[0][0]) << index << condition;
            FCursor->DropFilter(filter);
        }
    }
}

// Returns a condition that compares a column with a value of a joined table.
TKarteiExprTokenPtr JoinTest(TKarteiExprTokenType type, int field, const TKarteiExprToken& column,
                             TKarteiExprToken& outerColumn) {
    auto token = std::make_unique<TKarteiExprToken>();
    token->TokenType = type;
    token->TokenOperator = eoEQ;
    token->SetType(dtBoolean, subNone, 2);
    token->LeftExpToken = CopyExprTokens(&column);
    token->LeftExpToken->FieldNumber = static_cast<std::uint16_t>(field);
    token->RightExpToken = std::make_unique<TKarteiExprToken>();
    token->RightExpToken->TokenType = etCONST;
    // The constant takes the type of the table's column, not that of the outer column, so an outer
    // value has to be converted and may not fit.
    token->RightExpToken->CopyAttributes(column);
    // This is a plain pointer. The tree does not own outerColumn, so that token must live as long
    // as a filter that uses the tree.
    token->RightExpToken->ParamExpToken = &outerColumn;
    return token;
}

TEST_F(ExpressionFilter, FindsOtherRecordsWhenOuterValuesChange) {
    Append(*FCursor, 100);
    TKarteiExprToken number, text, outerNumber, outerText;
    number.SetType(dtInteger, subNone, 4);
    text.SetType(dtString, subNone, 11);
    outerNumber.SetType(dtLargeInt, subNone, 8);
    outerText.SetType(dtString, subNone, 11);
    for (TKarteiExprToken* token : {&number, &text, &outerNumber, &outerText})
        token->TokenType = etFIELD;

    TKarteiExprTokenPtr tree = JoinTest(etBINARY, 2, number, outerNumber);
    AddAndToken(tree, JoinTest(etCOMPARE, 3, text, outerText));
    const int join = AddFilter(*FCursor, std::move(tree), {.UseExisting = true});
    Activate("Zeit > 3000", {.UseExisting = true}); // examines only the records found by the join

    const struct {
        std::int64_t Number;
        const char* Text;
        std::vector<int> Found;
    } cases[] = {
        {3, "Name3", {73}}, {3, "Name2", {93}},
        {4, "Name2", {44}}, {1'000'000'000'000, "Name2", {}},
        {4, "Name2", {44}},
    };
    // Klub 3 and Name3 match Nr 3 and 73, and Zeit > 3000 drops 3. The value 1'000'000'000'000
    // does not fit into Klub and must find nothing. The last row repeats an earlier one to show
    // that the filter recovers from it.
    for (const auto& row : cases) {
        const auto onField = [&](const std::uint8_t*, TKarteiExprToken& column) {
            if (column.DataType == dtLargeInt)
                column.Value.Put<std::int64_t>(row.Number);
            else
                column.SetText(row.Text);
        };
        // Only the join is reset. The Zeit filter builds on the join's result and must follow
        // without being reset itself.
        ResetFilter(*FCursor, join, nullptr, onField, 1031, false);
        EXPECT_EQ(Numbers(), row.Found) << row.Number << row.Text;
    }
}

// While records are evaluated, other users can write, except with strict change detection.
TEST_F(ExpressionFilter, OthersCanWriteMeanwhile) {
    Append(*FCursor, 2000);
    FDatabase.Engine.WriteLockTimeout = 1;
    TKarteiCursor& other = FDatabase.Open("T", 1);
    for (const bool strict : {true, false}) {
        FDatabase.Session(0).StrictChangeDetection = strict;
        FCursor->CloseCursor(); // empties the cache
        FCursor->OpenCursor();
        int asked = 0;
        bool written = false;
        const auto write = [&](TKarteiCursor&, const std::uint8_t*, int) {
            if (++asked == 1001) written = EngineErrorOf([&] { Append(other, 1); }) == 0;
            return true;
        };
        FCursor->ActivateFilter(FCursor->AddFilter(write, false));
        EXPECT_NE(written, strict);
        // The lambda refers to asked and written, which end with this round of the loop, so the
        // filter must not outlive it.
        FCursor->DropFilter(0);
    }
    Activate("Zeit > 0");
    FCursor->Refresh();
    // Only the round without strict detection stored a record. The refused append left FLastNr
    // unchanged, so FLastNr - 1 is 2001, the number of records.
    EXPECT_EQ(FCursor->RecordCount(), FLastNr - 1);
}

// Another process

const TPeerAction writeAction("write", [](const TPeerArguments& arguments) {
    TKarteiEngineManager engine;
    engine.Initialize();
    TKarteiSessionManager& session = engine.StartSession();
    session.LockWait = 1;
    session.LockRetries = 1000;
    TKarteiDatabaseManager& database = session.OpenDatabase("WK", arguments[0], false, false);
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    cursor.SetTableName("T");
    cursor.OpenCursor();
    cursor.SetIndexName("Nr");
    TestRecord record(cursor);
    for (int nr = 1; nr <= 300; nr++) {
        if (!cursor.Find(false, record.Set("Nr", nr), 1, false, 0, record)) return "lost";
        cursor.GetCurrentRecord(record, true);
        cursor.ModifyRecord(record.Set("Klub", 77));
        // The test may see the record with Klub 77 for a moment before it is deleted. Of the 300
        // changed records 100 are deleted, which leaves 200.
        if (nr % 3 == 0) cursor.DeleteRecord(cursor.CurrentRecordBuffer());
    }
    engine.Reset();
    return "done";
});

TEST_F(ExpressionFilter, FollowsAnotherProcess) {
    Append(*FCursor, 600);
    FDatabase.Session(0).LockRetries = 1000;
    TSecondProcess peer;
    const int filter = Activate("Klub = 77 OR Klub = 77 AND Zeit > 0");
    peer.Start("write", {FDatabase.File("")});
    int last = 0;
    for (int i = 0; i < 2000 && last < 200; i++) {
        FCursor->Refresh();
        const int count = FCursor->RecordCount();
        EXPECT_GE(count, last - 1); // a record may be changed just before it is deleted
        last = count;
        if (i % 10 == 0) FCursor->ActivateFilter(filter);
    }
    EXPECT_EQ(peer.Result(), "done");
    // The count can reach 200 after record 299, while record 300 is still to be changed and
    // deleted. The final checks therefore wait for the peer's result and refresh once more.
    FCursor->Refresh();
    EXPECT_EQ(FCursor->RecordCount(), 200);
    EXPECT_EQ(Numbers().size(), 200u);
}

} // namespace
} // namespace kartei
