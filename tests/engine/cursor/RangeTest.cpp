/*
 * Checks key ranges on a cursor. A table of ten records is opened for each test, a range is laid
 * between two keys, and the records read from its beginning are joined to a string such as " A2 A3
 * C1" and compared. One test runs through keys on four indexes and lifts the range after each
 * case; the other changes records while a range is in force. The keys belong to the selected
 * index, so SetIndexName has to come before SetRange.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace kartei {
namespace {

// Three runners (Nr) in each of the classes A, C and E, and one without a class.
class Range : public testing::Test {
protected:
    Range() {
        FDatabase.Create("T", TestTable()
                                  .Field("Kat", dtString, 5)
                                  .Field("Nr", dtInteger)
                                  .Index("Auf", {"Kat", "Nr"})
                                  .Index("Ab", {"Kat", "Nr"}, {.Descending = true})
                                  .Index("Fest", {"Kat", "Nr"}, {.Unique = true})
                                  .Index("Ohne", {"Kat", "Nr"}, {.NoKeyStatistics = true}));
        FCursor = &FDatabase.Open("T");
        // The records arrive as C2, A2, E2, C1 and so on, which is the order of none of the
        // indexes, so a sorted result can't come from the file order.
        for (const int nr : {2, 1, 3})
            for (const char* kat : {"C", "A", "E"}) FCursor->AppendRecord(Key({kat, nr}));
        FCursor->AppendRecord(Key({"", 7}));
    }

    struct TKeyFields {
        const char* Kat; // nullptr: no key at all
        int Nr;
    };
    TestRecord Key(const TKeyFields& fields) {
        return TestRecord(*FCursor).Set("Kat", fields.Kat).Set("Nr", fields.Nr);
    }
    // A nullptr class leaves that side of the range open. The counts tell how many leading fields
    // are compared: {"A", 9} with count 1 takes in the whole of class A, whatever the number.
    // Count 0 works like all fields, so {"C", 2} with 0 starts at C2.
    void SetRange(const TKeyFields& begin, int beginCount, const TKeyFields& end, int endCount) {
        TestRecord beginRecord = Key({begin.Kat ? begin.Kat : "", begin.Nr});
        TestRecord endRecord = Key({end.Kat ? end.Kat : "", end.Nr});
        FCursor->SetRange(false, begin.Kat ? beginRecord.Buffer() : nullptr, beginCount,
                          end.Kat ? endRecord.Buffer() : nullptr, endCount);
    }
    std::string Contents() {
        std::string contents;
        TestRecord record(*FCursor);
        FCursor->SetToBegin();
        for (int number = 1; FCursor->GetNextRecord(record) == 0; number++) {
            // One blank per record lets the caller count blanks and compare them with RecordCount.
            contents += " " + record.Text("Kat") + std::to_string(int(record.Number("Nr")));
            // Within a range the numbering starts at 1 again.
            EXPECT_EQ(FCursor->RecordNumber(), number);
        }
        return contents;
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor = nullptr;
};

TEST_F(Range, HoldsWhatLiesBetweenItsKeys) {
    const TKeyFields none = {nullptr, 0};
    // In the descending index the start is the higher key: from C to {"A", 2} the result runs from
    // C3 down to A2.
    const struct {
        const char* Index;
        TKeyFields Begin;
        int BeginCount;
        TKeyFields End;
        int EndCount;
        const char* Contents;
    } cases[] = {
        {"Auf", {"A", 2}, 2, {"C", 1}, 2, " A2 A3 C1"},
        {"Auf", {"A", 9}, 1, {"C", 0}, 1, " A1 A2 A3 C1 C2 C3"},
        {"Auf", {"C", 2}, 0, none, 0, " C2 C3 E1 E2 E3"},
        {"Auf", none, 0, {"A", 1}, 0, " 7 A1"},
        {"Auf", none, 0, none, 0, " 7 A1 A2 A3 C1 C2 C3 E1 E2 E3"},
        {"Auf", {"", 0}, 1, {"", 0}, 1, " 7"}, // classes that are Null
        {"Auf", {"E", 1}, 2, {"A", 1}, 2, ""}, // the end is below the start
        {"Auf", {"B", 1}, 2, {"B", 9}, 2, ""}, // no record between the two keys
        {"Auf", {"F", 0}, 1, none, 0, ""},
        {"Ab", {"C", 0}, 1, {"A", 2}, 2, " C3 C2 C1 A3 A2"},
        {"Ab", none, 0, {"E", 0}, 1, " E3 E2 E1"},
        {"Ab", {"A", 1}, 2, none, 0, " A1 7"},
        {"Fest", {"A", 2}, 2, {"C", 1}, 0, " A2 A3 C1"},
        {"Fest", {"C", 0}, 1, {"C", 0}, 1, " C1 C2 C3"},
        {"Ohne", {"A", 3}, 2, {"C", 0}, 1, " A3 C1 C2 C3"},
    };
    for (const auto& c : cases) {
        FCursor->SetIndexName(c.Index);
        SetRange(c.Begin, c.BeginCount, c.End, c.EndCount);
        const std::string contents = c.Contents;
        EXPECT_EQ(Contents(), contents) << c.Index;
        EXPECT_EQ(FCursor->RecordCount(), std::count(contents.begin(), contents.end(), ' '));
        FCursor->ResetRange();
        EXPECT_EQ(FCursor->RecordCount(), 10);
    }
}

TEST_F(Range, IsUpdatedWhenRecordsChange) {
    FCursor->SetIndexName("Auf");
    SetRange({"C", 0}, 1, {"C", 0}, 1);
    FCursor->AppendRecord(Key({"C", 4}));
    FCursor->AppendRecord(Key({"D", 1}));
    EXPECT_EQ(Contents(), " C1 C2 C3 C4");
    TestRecord record(*FCursor);
    // Number 2 of C1 C2 C3 C4 is C2. Changed to D2 it sorts behind C4, so the cursor falls back to
    // C4. That record is deleted next, which leaves C1 and C3.
    FCursor->SetToRecordNumber(2);
    FCursor->GetCurrentRecord(record);
    FCursor->GetCurrentRecord(record, true);
    FCursor->ModifyRecord(record.Set("Kat", "D")); // outside of the range
    FCursor->GetCurrentRecord(record);
    EXPECT_EQ(record.Number("Nr"), 4); // the nearest record in the range
    FCursor->DeleteRecord(record);
    EXPECT_EQ(Contents(), " C1 C3");
    EXPECT_EQ(FCursor->RecordCount(), 2);
}

} // namespace
} // namespace kartei
