// Compares a table with a sorted container after random inserts, changes and deletions. Its pages
// are small, so that they often split and merge.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <map>
#include <random>

namespace kartei {
namespace {

struct TRow {
    int ID = 0;
    int Nr = 0;
    std::string Name; // empty stands for Null
    int Kat = 0;
};

std::string Lower(std::string text) {
    for (char& c : text) c = static_cast<char>(std::tolower(c));
    return text;
}

int Sign(int value) {
    return (value > 0) - (value < 0);
}

// The case of letters matters only if the texts are equal otherwise. Small letters come first.
int CompareNames(const std::string& a, const std::string& b, bool caseInsensitive) {
    // Small letters have the larger codes, so the result of the plain comparison is turned round:
    // for "ab" and "AB", compare gives a positive value and this returns -1. Without regard to
    // case the names are equal, and the next field or the ID decides.
    if (const int order = Lower(a).compare(Lower(b))) return Sign(order);
    return caseInsensitive ? 0 : -Sign(a.compare(b));
}

struct TIndex {
    const char* Name;
    std::initializer_list<std::string_view> Fields;
    TestTable::TKind Kind;
};
// Of these, just "Nr" is unique, which is why IsTaken looks at that field alone. The entry without
// a name is skipped when the table is defined.
const TIndex Indexes[] = {
    {"", {}, {}}, // sorted by record ID
    {"Nr", {"Nr"}, {.Unique = true}},
    {"NrAb", {"Nr"}, {.Descending = true, .Compression = icDuplicateByte}},
    {"Name", {"Name"}, {.Compression = icFull}},
    {"NameGleich", {"Name"}, {.CaseInsensitive = true, .Compression = icTrailingByte}},
    {"NameAb", {"Name", "Kat"}, {.Descending = true, .NoKeyStatistics = true}},
    {"KatName", {"Kat", "Name"}, {.Compression = icDuplicateByte}},
};

// Gives the order that the engine is expected to keep. Descending turns round the fields but not
// the ID: under NameAb, Kat 4 comes before Kat 3 for the same name, but of two rows equal in both
// fields, ID 7 comes before ID 9.
int CompareRows(const TIndex& index, const TRow& a, const TRow& b) {
    for (const std::string_view field : index.Fields) {
        const int order = field == "Nr" ? Sign(a.Nr - b.Nr)
                          : field == "Kat"
                              ? Sign(a.Kat - b.Kat)
                              : CompareNames(a.Name, b.Name, index.Kind.CaseInsensitive);
        if (order != 0) return index.Kind.Descending ? -order : order;
    }
    return Sign(a.ID - b.ID);
}

// Makes the same writes to the table and to FRows, the model, which also predicts when the unique
// index refuses a number. Compare then reads the table in the order of every index and expects the
// rows of the model.
class Reference : public testing::TestWithParam<bool> {
protected:
    Reference() {
        TestTable table(1031, 1024);
        table.Field("Nr", dtInteger).Field("Name", dtString, 40).Field("Kat", dtSmallInt);
        for (const TIndex& index : Indexes)
            if (*index.Name) table.Index(index.Name, index.Fields, index.Kind);
        FDatabase.Create("T", table);
        Open();
    }

    void Open() {
        if (FCursor) FCursor->CloseCursor();
        FCursor = &FDatabase.Open("T", 0, GetParam());
    }
    // The result is from 0 to count - 1, and count must not be 0. The seed is fixed, so each run
    // draws the same numbers.
    int Random(int count) { return static_cast<int>(FRandom() % count); }

    // Uses few different names, some of them long, so that keys repeat or have the same beginnings.
    TRow MakeRow() {
        TRow row{0, Random(100000), "", Random(5)};
        // At most two runs of up to 14 letters make 28 characters, which fit the field of 40.
        for (int i = Random(3); i > 0; i--)
            row.Name += std::string(Random(15), "abcABC"[Random(6)]);
        return row;
    }
    TestRecord MakeRecord(const TRow& row) {
        TestRecord record(*FCursor);
        record.Set("Nr", row.Nr).Set("Name", row.Name).Set("Kat", row.Kat);
        return record;
    }
    // Leaves out the row byID, since a record may keep its own number. Insert passes 0, as its row
    // has no ID yet.
    bool IsTaken(int nr, int byID) const {
        return std::any_of(FRows.begin(), FRows.end(), [&](const auto& entry) {
            return entry.second.Nr == nr && entry.first != byID;
        });
    }

    void Insert() {
        TRow row = MakeRow();
        // Two of 100000 random numbers seldom meet. About one insert in ten therefore takes a
        // number that is in use and must be refused.
        if (!FRows.empty() && Random(10) == 0) row.Nr = FRows.begin()->second.Nr;
        const bool refused = IsTaken(row.Nr, 0);
        TestRecord record = MakeRecord(row);
        ASSERT_EQ(EngineErrorOf([&] { FCursor->AppendRecord(record); }),
                  refused ? KARTEI_KEYVIOL : 0);
        if (refused) return;
        ASSERT_EQ(FCursor->GetCurrentRecord(record), 0);
        ASSERT_EQ(record.Number("Nr"), row.Nr);
        row.ID = TKarteiCursor::RecordHeader(record).ID;
        FRows[row.ID] = row;
    }

    // Moves to a random record with the active index.
    TRow& GotoAny() {
        // FRows must not be empty, as Random(0) would divide by zero; the test inserts a row in
        // that case. The returned reference stays valid because a std::map does not move its
        // entries.
        auto row = std::next(FRows.begin(), Random(static_cast<int>(FRows.size())));
        TKarteiKey key;
        FCursor->GetKeyValues(MakeKeyRecord(row->second), key);
        EXPECT_TRUE(FCursor->SetToBookmark(key, false));
        return row->second;
    }
    // Names and Kat repeat, so a key needs the ID to lead to exactly one record. MakeRecord does
    // not set it.
    TestRecord MakeKeyRecord(const TRow& row) {
        TestRecord record = MakeRecord(row);
        TKarteiRecordHeader header;
        header.ID = row.ID;
        TKarteiCursor::SetRecordHeader(record, header);
        return record;
    }

    void Change() {
        TRow& row = GotoAny();
        TRow changed = Random(2) ? MakeRow() : row;
        changed.ID = row.ID;
        changed.Kat = Random(5);
        const bool refused = IsTaken(changed.Nr, row.ID);
        TestRecord record(*FCursor);
        // Fills the buffer first. The call with true then begins the edit, which ends with
        // ModifyRecord or, after a refusal, with CancelRecord.
        FCursor->GetCurrentRecord(record);
        ASSERT_EQ(FCursor->GetCurrentRecord(record, true), 0);
        ASSERT_EQ(TKarteiCursor::RecordHeader(record).ID, row.ID);
        record.Set("Nr", changed.Nr).Set("Name", changed.Name).Set("Kat", changed.Kat);
        ASSERT_EQ(EngineErrorOf([&] { FCursor->ModifyRecord(record); }),
                  refused ? KARTEI_KEYVIOL : 0);
        if (refused)
            FCursor->CancelRecord();
        else
            row = changed;
    }

    void Delete() {
        const int id = GotoAny().ID;
        TestRecord record(*FCursor);
        FCursor->GetCurrentRecord(record);
        ASSERT_EQ(TKarteiCursor::RecordHeader(record).ID, id);
        FCursor->DeleteRecord(record);
        FRows.erase(id);
    }

    void Compare() {
        ASSERT_EQ(FCursor->RecordCount(), static_cast<int>(FRows.size()));
        std::vector<const TRow*> rows;
        for (const auto& entry : FRows) rows.push_back(&entry.second);
        TestRecord record(*FCursor);
        // The loop activates one index after the other, but the writes that follow shall go on
        // with the one chosen by the test.
        const int activeIndex = FCursor->IndexPos();
        for (const TIndex& index : Indexes) {
            FCursor->SetIndexName(index.Name);
            std::sort(rows.begin(), rows.end(),
                      [&](const TRow* a, const TRow* b) { return CompareRows(index, *a, *b) < 0; });
            FCursor->SetToBegin();
            for (std::size_t i = 0; i < rows.size(); i++) {
                ASSERT_EQ(FCursor->GetNextRecord(record), 0) << index.Name << " " << i;
                // Nr is unique, so it is enough to identify the row.
                ASSERT_EQ(record.Number("Nr"), rows[i]->Nr) << index.Name << " " << i;
                if (i % 16 == 0) {
                    ASSERT_EQ(FCursor->RecordNumber(), static_cast<int>(i) + 1);
                }
            }
            ASSERT_EQ(FCursor->GetNextRecord(record), KARTEI_EOF);
            ASSERT_TRUE(
                VerifyIndex(Working(*FCursor), FCursor->IndexPos(), static_cast<int>(rows.size())));
        }
        FCursor->SetIndexPos(activeIndex);
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor = nullptr;
    std::mt19937 FRandom{1};
    std::map<int, TRow> FRows; // by record ID
};

TEST_P(Reference, IndexesFollowEveryWrite) {
    // The table grows, keeps its size, shrinks to nothing and grows again.
    const int growth[] = {80, 80, 50, 50, 10, 5, 0, 0, 90, 30};
    for (const int inserts : growth) {
        FCursor->SetIndexPos(Random(FCursor->IndexCount() + 1));
        for (int i = 1; i <= 300; i++) {
            // The number is a percentage. At 80, a step tries to add 0.8 records and deletes 0.1
            // on average; at 5, it tries to add 0.05 and deletes 0.71, since three of four other
            // writes are then deletions. An empty table gets an insert in any case, as GotoAny
            // needs a row.
            if (FRows.empty() || Random(100) < inserts)
                Insert();
            else
                Random(inserts < 20 ? 4 : 2) ? Delete() : Change();
            // A failed ASSERT leaves just the helper function, so the test must stop by itself.
            if (HasFatalFailure()) FAIL() << "step " << i << " of those with " << inserts;
            if (i % 50 == 0) Compare();
            if (HasFatalFailure()) return;
        }
        Open();
        Compare();
        if (HasFatalFailure()) return;
    }
}

INSTANTIATE_TEST_SUITE_P(, Reference, testing::Bool(),
                         [](const auto& info) { return info.param ? "Exclusive" : "Shared"; });

} // namespace
} // namespace kartei
