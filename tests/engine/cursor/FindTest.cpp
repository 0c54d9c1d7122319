/*
 * Checks where a cursor ends up when it searches by index key or by freely chosen fields. The
 * fixture creates an empty table with several indexes, and AddRunners fills it, so that one test
 * can do without records. A test selects an index, searches, and asks Nr() for the record the
 * cursor then stands on. Find searches in the active index, whereas Locate takes field numbers and
 * leaves the active index as it is.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <optional>

namespace kartei {
namespace {

struct TRunner {
    int Nr;
    const char* Name; // empty stands for Null
    const char* Kat;
};
// By Name, the order is 6, 8, 1, 2, 3, 4, 5, 7: Null comes first, and 1 stands before 2 because
// their names compare as equal and the record added first leads. By KatNr, it is 3, 5, 7, 8, 2, 1,
// 4, 6. The expected numbers in the tests follow from these orders, so a changed runner affects
// many of them.
const TRunner Runners[] = {{1, "M\xFCller", "H21"}, {2, "Muller", "H20"}, {3, "Musa", "D21"},
                           {4, "musb", "H21"},      {5, "Musc", "D21"},   {6, "", "H21"},
                           {7, "Zoller", "D21"},    {8, "maier", "D21"}};

class Find : public testing::Test {
protected:
    void SetUp() override {
        FDatabase.Create("T", TestTable()
                                  .Field("Nr", dtInteger)
                                  .Field("Name", dtString, 20)
                                  .Field("Kat", dtString, 5)
                                  .Index("Name", {"Name"})
                                  .Index("NameGleich", {"Name"}, {.CaseInsensitive = true})
                                  .Index("KatNr", {"Kat", "Nr"}, {.Unique = true})
                                  .Index("NrAb", {"Nr"}, {.Descending = true})
                                  .Index("NameAb", {"Name"}, {.Descending = true}));
        FCursor = &FDatabase.Open("T");
    }
    TestRecord MakeRecord(int nr, std::string_view name, std::string_view kat) {
        return TestRecord(*FCursor).Set("Nr", nr).Set("Name", name).Set("Kat", kat);
    }
    void AddRunners() {
        for (const TRunner& r : Runners) FCursor->AppendRecord(MakeRecord(r.Nr, r.Name, r.Kat));
    }
    // Returns 0 if the cursor stands on no record, which can't be confused with a runner, as their
    // numbers start at 1.
    int Nr() {
        TestRecord record(*FCursor);
        return FCursor->GetCurrentRecord(record) == 0 ? static_cast<int>(record.Number("Nr")) : 0;
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor = nullptr;
};

// The number of whole fields and characters to compare, whether the nearest record is accepted, and
// where the search ends.
struct TSearchCase {
    const char* Index;
    TRunner Wanted;
    // If this and PartialLength are both 0, the whole key is compared. With 0 fields and a
    // PartialLength, only that many characters of the first field count.
    int FieldCount;
    int PartialLength;
    // Accepting the nearest record doesn't make the search a success: looking for 6 in D21 returns
    // false but moves to 7, the next key.
    bool Nearest;
    bool Found;
    // Also checked if nothing is found. "musa" starts from 1, where the case before it ended, and
    // finds no equal name, but ends on 3, the next in order. The cases share one cursor, so their
    // sequence matters.
    int ReachedNr;
};

TEST_F(Find, ByKey) {
    AddRunners();
    // A search ends on the first match in the order of the index. NameAb runs downwards, so "Mus"
    // leads to Musc (5) and not to Musa (3). With KatNr and one field, the 99 isn't compared, and
    // 1 is the first in H21.
    const TSearchCase cases[] = {
        {"Name", {0, "Musa", ""}, 0, 0, false, true, 3},
        {"Name", {0, "Muller", ""}, 1, 0, false, true, 1}, // accents are ignored
        {"Name", {0, "musa", ""}, 1, 0, false, false, 3},  // the case of letters isn't
        {"NameGleich", {0, "MUSA", ""}, 1, 0, false, true, 3},
        {"Name", {0, "", ""}, 1, 0, false, true, 6},
        {"Name", {0, "Mus", ""}, 0, 3, false, true, 3},
        {"Name", {0, "mus", ""}, 0, 3, false, true, 4}, // "mus" sorts behind "Musa"
        {"Name", {0, "muz", ""}, 0, 2, false, true, 4},
        {"NameGleich", {0, "MUSB", ""}, 0, 3, false, true, 3},
        {"NameAb", {0, "Mus", ""}, 0, 3, false, true, 5},
        {"NameAb", {0, "mus", ""}, 0, 3, false, true, 4},
        {"KatNr", {7, "", "D21"}, 2, 0, false, true, 7},
        {"KatNr", {6, "", "D21"}, 2, 0, true, false, 7},
        {"KatNr", {99, "", "H21"}, 1, 0, false, true, 1},
        {"KatNr", {0, "", "H2"}, 0, 2, false, true, 2},
        {"Name", {0, "zz", ""}, 1, 0, true, false, 7}, // above the last
        {"KatNr", {0, "", "A"}, 2, 0, true, false, 3}, // below the first
        {"NrAb", {4, "", ""}, 1, 0, false, true, 4},
        {"NrAb", {100, "", ""}, 1, 0, true, false, 8},
    };
    for (const TSearchCase& c : cases) {
        FCursor->SetIndexName(c.Index);
        TestRecord record(*FCursor);
        const bool found =
            FCursor->Find(false, MakeRecord(c.Wanted.Nr, c.Wanted.Name, c.Wanted.Kat), c.FieldCount,
                          c.Nearest, c.PartialLength, record);
        const std::string what = std::string(c.Index) + " " + c.Wanted.Name + c.Wanted.Kat;
        EXPECT_EQ(found, c.Found) << what;
        EXPECT_EQ(Nr(), c.ReachedNr) << what;
        EXPECT_EQ(record.Number("Nr"), c.ReachedNr) << what;
    }
}

TEST_F(Find, ExactSearchThatFindsNothingDoesNotMove) {
    AddRunners();
    FCursor->SetIndexName("KatNr");
    FCursor->SetToRecordNumber(3);
    const int nr = Nr();
    // The whole key is compared here. Unlike the search for "musa" in ByKey, which compares one
    // field, this one leaves the cursor where it was.
    EXPECT_FALSE(FCursor->Find(false, MakeRecord(99, "", "D21"), 0, false, 0, nullptr));
    EXPECT_EQ(Nr(), nr);
}

TEST_F(Find, OnlyAmongRecordsThatPass) {
    AddRunners();
    FCursor->SetIndexName("Name");
    // The filter reads Nr straight from the record: behind the header come the flag byte of the
    // first field and then its value. It hides runner 3.
    FCursor->ActivateFilter(FCursor->AddFilter(
        [](TKarteiCursor&, const std::uint8_t* record, int) {
            return LoadValue<std::int32_t>(record + RecordHeaderSize + 1) != 3;
        },
        false));
    // Musa is the only match and is hidden, so the search fails. The search by three characters
    // passes over it and reaches Musc (5).
    EXPECT_FALSE(FCursor->Find(false, MakeRecord(0, "Musa", ""), 1, false, 0, nullptr));
    EXPECT_TRUE(FCursor->Find(false, MakeRecord(0, "Mus", ""), 0, false, 3, nullptr));
    EXPECT_EQ(Nr(), 5);
}

TEST_F(Find, NothingInAnEmptyTable) {
    FCursor->SetIndexName("Name");
    const std::uint16_t name[] = {2};
    const std::uint16_t kat[] = {3};
    TestRecord wanted = MakeRecord(1, "Musa", "H21");
    for (const bool nearest : {false, true}) {
        EXPECT_FALSE(FCursor->Find(false, wanted, 0, nearest, 0, nullptr));
        EXPECT_FALSE(FCursor->ExactFind(wanted, nullptr));
        EXPECT_FALSE(FCursor->CompareFind(wanted, 1));
    }
    // An index fits the search by Name, but none ignores the case of Kat, so both kinds of search
    // meet the empty table.
    EXPECT_FALSE(FCursor->Locate(name, wanted, false, 0, nullptr));
    EXPECT_FALSE(FCursor->Locate(kat, wanted, true, 0, nullptr));
    EXPECT_TRUE(FCursor->IsBOF() && FCursor->IsEOF());
}

TEST_F(Find, LocateByAnyFields) {
    AddRunners();
    using TFields = std::vector<std::uint16_t>;
    struct TCase {
        TFields Fields; // 1 Nr, 2 Name, 3 Kat
        TRunner Wanted;
        bool CaseInsensitive;
        int PartialLength;
        int Nr; // 0 if there is none
    };
    // PartialLength applies to the last field: 7 with "Zo" is found by two characters, but not as
    // a whole name. For "h21", the active order NrAb runs 8, 7, 6, and 6 is the first in H21.
    const TCase cases[] = {
        {{2}, {0, "Musc", ""}, false, 0, 5},
        {{2}, {0, "MUSC", ""}, true, 0, 5},
        {{2}, {0, "MUSC", ""}, false, 0, 0},
        {{2}, {0, "mus", ""}, false, 3, 4},
        {{2}, {0, "", ""}, false, 0, 6},
        {{3, 1}, {5, "", "D21"}, false, 0, 5},
        {{3}, {0, "", "h21"}, true, 0, 6}, // without an index, the first one in the active order
        {{2, 3}, {0, "muller", "H21"}, true, 0, 1},
        {{1, 2}, {7, "Zo", ""}, false, 2, 7},
        {{1, 2}, {7, "Zo", ""}, false, 0, 0},
        {{2, 1}, {6, "", ""}, false, 0, 6},
    };
    for (const TCase& c : cases) {
        // Puts the cursor on 2 before each case, so that a Locate without success can be seen to
        // stay there.
        FCursor->SetIndexName("NrAb");
        FCursor->Find(false, MakeRecord(2, "", ""), 0, false, 0, nullptr);
        TestRecord record(*FCursor);
        const std::string what = std::string(c.Wanted.Name) + c.Wanted.Kat;
        const bool found =
            FCursor->Locate(c.Fields, MakeRecord(c.Wanted.Nr, c.Wanted.Name, c.Wanted.Kat),
                            c.CaseInsensitive, c.PartialLength, record);
        EXPECT_EQ(found, c.Nr != 0) << what;
        EXPECT_EQ(record.Number("Nr"), c.Nr) << what;
        EXPECT_EQ(Nr(), c.Nr ? c.Nr : 2) << what; // the cursor doesn't move
        EXPECT_EQ(FCursor->IndexName(), "NrAb");
    }
}

TEST_F(Find, LocateStaysInsideTheRange) {
    AddRunners();
    FCursor->SetIndexName("KatNr");
    TestRecord d21 = MakeRecord(0, "", "D21");
    // Both ends are the same record and only Kat is compared, so the range holds 3, 5, 7 and 8.
    // Muller is in H20 and thus outside. Both Musa and maier begin with "m", but 3 comes before 8
    // in KatNr.
    FCursor->SetRange(false, d21, 1, d21, 1);
    const std::uint16_t name[] = {2};
    EXPECT_FALSE(FCursor->Locate(name, MakeRecord(0, "Muller", ""), false, 0, nullptr));
    EXPECT_TRUE(FCursor->Locate(name, MakeRecord(0, "m", ""), true, 1, nullptr));
    EXPECT_EQ(Nr(), 3);
}

TEST_F(Find, IndexNamesIgnoreCaseAndSpaces) {
    AddRunners();
    FCursor->SetIndexName("NAME");
    FCursor->Find(false, MakeRecord(0, "Musa", ""), 1, false, 0, nullptr);
    TestRecord musa = MakeRecord(0, "Musa", "");
    FCursor->SetRange(false, musa, 1, musa, 1);
    // This names the index that is already active, so the range must survive.
    FCursor->SetIndexName(" name ");
    EXPECT_TRUE(FCursor->RangeInEffect());
    // A wrong name must be refused before anything changes, which is why the range is still in
    // effect afterwards.
    EXPECT_EQ(EngineErrorOf([&] { FCursor->SetIndexName("Sys Text"); }), KARTEI_INVALIDINDEXNAME);
    EXPECT_TRUE(FCursor->RangeInEffect());
    // Changing to the primary order drops the range but keeps the cursor on its record.
    FCursor->SetIndexName("");
    EXPECT_FALSE(FCursor->RangeInEffect());
    EXPECT_EQ(FCursor->IndexPos(), PrimaryIndexPos);
    EXPECT_EQ(Nr(), 3);
}

} // namespace
} // namespace kartei
