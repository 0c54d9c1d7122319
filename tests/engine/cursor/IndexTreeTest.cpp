#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <sstream>

namespace kartei {
namespace {

struct TTreeCase {
    const char* Name;
    int TextLength;
    int DistinctTexts; // a small number gives many equal values
    TestTable::TKind Kind;
    int LocaleID = 1031;
};

void PrintTo(const TTreeCase& test, std::ostream* out) {
    *out << test.Name;
}

// Makes the reading of one page fail.
class FailingReader final : public TKarteiBlockReader {
public:
    explicit FailingReader(int pagesRead) : FPagesRead(pagesRead) {}
    bool ReadLockTableForChanges() override { return FPagesRead-- == 0; }
    int CalcReadAheadRecords(int, TKarteiDirection) override { return 1; }
    int ReadAheadBlocks() const override { return 1; }

private:
    int FPagesRead;
};

// Applies the same changes to an index tree and to a sorted list, and compares them.
class TreeAndList {
public:
    explicit TreeAndList(const TTreeCase& test) : FCase(test) {
        FDatabase.Create("T", TestTable(test.LocaleID, 1024)
                                  .Field("Name", dtString, test.TextLength)
                                  .Field("Nr", dtInteger)
                                  .Index("I", {"Name", "Nr"}, test.Kind));
        FDatabase.Engine.MaxIndexBufferSize = 1024; // one page: all others are read from the file
        FTable = &FDatabase.Database().OpenTable("T", {});
        FKeys = std::make_unique<TKarteiIndexKeys>(*FTable, 1);
    }

    TKarteiIndexTree Tree() { return {FTable->IndexFile(), *FKeys}; }
    const TKarteiIndexKeys& Keys() const { return *FKeys; }
    int Count() const { return static_cast<int>(FList.size()); }

    void AddRandom() {
        const std::vector<std::uint8_t> key = RandomKey();
        const auto place = LowerBound(key.data());
        const bool exists =
            place != FList.end() && FKeys->CompareKeys(place->first.data(), key.data()) == 0;
        ASSERT_EQ(Tree().KeyExists(key.data()), exists);
        if (exists) return;
        Tree().AddKey(key.data(), ++FLastNumber);
        FList.emplace(place, key, FLastNumber);
    }
    // Tries to add and to remove a key while one page can't be read. Returns how many of the two
    // failed.
    int FailToChange() {
        FTable->FlushBuffers(true, false, true, false);
        const std::vector<std::uint8_t> key = RandomKey();
        const auto place = LowerBound(key.data());
        const bool exists =
            place != FList.end() && FKeys->CompareKeys(place->first.data(), key.data()) == 0;
        FailingReader reader(int(FRandom() % 6));
        TKarteiIndexTree tree(FTable->IndexFile(), *FKeys, &reader);
        try {
            if (exists) {
                tree.RemoveKey(key.data());
                FList.erase(place);
            } else {
                tree.AddKey(key.data(), ++FLastNumber);
                FList.emplace(place, key, FLastNumber);
            }
        } catch (const TKarteiRestart&) {
            return 1;
        }
        return 0;
    }
    void RemoveRandom() {
        if (FList.empty()) return;
        const auto removed = FList.begin() + std::ptrdiff_t(FRandom() % FList.size());
        Tree().RemoveKey(removed->first.data());
        FList.erase(removed);
    }
    void RemoveFirst() {
        if (FList.empty()) return;
        Tree().RemoveKey(FList.front().first.data());
        FList.erase(FList.begin());
    }

    // The leaves must contain the keys of the list, and every page must obey the rules of the tree.
    void Verify() {
        FLeaves.clear();
        FPages.clear();
        const int root = FTable->IndexFile().GetRootPageNumber(1);
        if (root != 0) VerifyPage(root, true);
        ASSERT_EQ(FLeaves, Numbers());
        // Each page must be in exactly one place: in the tree or in the list of free pages.
        int free = FTable->IndexFile().GetNextFreePageNumber();
        while (free <= FTable->IndexFile().IOBlocksUsed() && free != 0) {
            ASSERT_TRUE(FPages.insert(free).second);
            const TKarteiHeld<TKarteiPage> page(FTable->IndexFile().GetPage(nullptr, 1, free));
            free = page->RightNumber();
        }
        ASSERT_EQ(static_cast<int>(FPages.size()), FTable->IndexFile().IOBlocksUsed());
    }

    // Compares the results of searches in the tree with FList, a sorted list of the same keys.
    void VerifySearches() {
        const std::vector<std::uint8_t> key = RandomKey();
        const int length = FRandom() % 2 ? FKeys->KeySize() : FKeys->KeyPrefixLength(1);
        const auto compare = [&](const auto& entry) {
            return FKeys->CompareKeys(entry.first.data(), key.data(), length);
        };
        const auto first = std::find_if(FList.begin(), FList.end(),
                                        [&](const auto& entry) { return compare(entry) >= 0; });
        const auto above =
            std::find_if(first, FList.end(), [&](const auto& entry) { return compare(entry) > 0; });
        TKarteiIndexTree tree = Tree();
        Expect(tree.FirstNotBelow(key.data(), length), int(first - FList.begin()) + 1);
        Expect(tree.LastNotAbove(key.data(), length), int(above - FList.begin()));
        const int number = int(FRandom() % (FList.size() + 2));
        Expect(tree.FindBySequenceNumber(number), number);
        Expect(tree.First(), 1);
        Expect(tree.Last(), Count());
    }

private:
    using TEntry = std::pair<std::vector<std::uint8_t>, int>; // key, record number

    std::vector<std::uint8_t> RandomKey() {
        static const std::string letters = "aAbBzZ\xE4\xC4\xDF\xFC o";
        TestRecord record(FTable->DataFile());
        std::minstd_rand text(static_cast<unsigned>(FRandom() % FCase.DistinctTexts) * 7919);
        std::string name;
        for (auto i = text() % unsigned(FCase.TextLength + 1); i > 0; i--)
            name += letters[text() % letters.size()];
        record.Set("Name", name);
        // Some records get no number. A compressed index stores their keys in fewer bytes.
        if (FRandom() % 4 != 0) record.Set("Nr", double(FRandom() % 50) - 25);
        StoreValue<std::int32_t>(record.Buffer() + 5, ++FLastID);
        std::vector<std::uint8_t> key(FKeys->KeySize());
        FKeys->GetKeyValues(record, key.data());
        return key;
    }
    std::vector<TEntry>::iterator LowerBound(const std::uint8_t* key) {
        return std::lower_bound(FList.begin(), FList.end(), key, [&](const TEntry& a, auto* b) {
            return FKeys->CompareKeys(a.first.data(), b) < 0;
        });
    }
    std::vector<int> Numbers() const {
        std::vector<int> numbers;
        for (const TEntry& entry : FList) numbers.push_back(entry.second);
        return numbers;
    }

    void Expect(const TKarteiIndexPlace& place, int number) {
        ASSERT_EQ(bool(place), number >= 1 && number <= Count());
        if (!place) return;
        ASSERT_EQ(place.RecordNumber(), FList[number - 1].second);
        ASSERT_EQ(Tree().CountSequenceNumber(place), number);
    }

    // Checks the page and all pages below it. Returns the number of keys in its leaf pages.
    int VerifyPage(int number, bool isRoot) {
        const TKarteiHeld<TKarteiPage> page = Tree().GetPage(number);
        EXPECT_TRUE(FPages.insert(number).second);
        EXPECT_FALSE(page->PageDataOverflowed());
        EXPECT_EQ(isRoot, page->PageType() == ptRoot || page->PageType() == ptRootLeaf);
        int count = 0;
        for (int i = 1; i <= page->NumberOfKeys(); i++) {
            if (i > 1) {
                EXPECT_LT(FKeys->CompareKeys(page->GetKey(i - 1), page->GetKey(i)), 0);
            }
            if (page->IsLeaf()) {
                FLeaves.push_back(page->GetRecordNumber(i));
                count++;
                continue;
            }
            const int below = VerifyPage(page->GetRecordNumber(i), false);
            if (!page->NoKeyStatistics()) {
                EXPECT_EQ(page->GetLowerKeyCount(i), below);
            }
            const TKarteiHeld<TKarteiPage> child = Tree().GetPage(page->GetRecordNumber(i));
            EXPECT_EQ(std::memcmp(child->GetKey(1), page->GetKey(i), FKeys->KeySize()), 0);
            count += below;
        }
        return count;
    }

    const TTreeCase FCase;
    TestDatabase FDatabase{true};
    TKarteiTableManager* FTable;
    std::unique_ptr<TKarteiIndexKeys> FKeys;
    std::vector<TEntry> FList;
    std::mt19937 FRandom{4711};
    int FLastNumber = 0;
    int FLastID = 0;
    std::vector<int> FLeaves;
    std::set<int> FPages;
};

class IndexTree : public testing::TestWithParam<TTreeCase> {};

// The tree grows and shrinks in turns, so that pages split and merge on all levels.
TEST_P(IndexTree, HasTheSameKeysAsASortedList) {
    TreeAndList both(GetParam());
    std::mt19937 random(7);
    for (const int grown : {200, 20, 120, 0, 40}) {
        const unsigned additions = grown > both.Count() ? 4 : 1; // of five steps
        for (int step = 0; step < 6000 && both.Count() != grown; step++) {
            random() % 5 < additions ? both.AddRandom() : both.RemoveRandom();
            both.Verify();
            both.VerifySearches();
            if (HasFatalFailure() || HasFailure()) return;
        }
    }
    while (both.Count() > 0) both.RemoveFirst();
    both.Verify();
}

TEST_P(IndexTree, FailedChangeLeavesItAsItWas) {
    TreeAndList both(GetParam());
    int failures = 0;
    for (int step = 0; step < 600; step++) {
        failures += both.FailToChange();
        if (step % 3 == 0) both.Count() > 120 ? both.RemoveRandom() : both.AddRandom();
        both.Verify();
        if (HasFailure()) return;
    }
    EXPECT_GT(failures, 50);
}

INSTANTIATE_TEST_SUITE_P(
    Kinds, IndexTree,
    testing::Values(
        TTreeCase{"Unique", 90, 1000, {.Unique = true}}, TTreeCase{"NotUnique", 90, 20, {}},
        TTreeCase{"Descending", 90, 1000, {.Descending = true}},
        TTreeCase{"CaseInsensitive", 90, 1000, {.Unique = true, .CaseInsensitive = true}},
        TTreeCase{"DuplicateBytes", 90, 100, {.Compression = icDuplicateByte}},
        TTreeCase{"TrailingBytes", 100, 100, {.Unique = true, .Compression = icTrailingByte}},
        TTreeCase{"FullyCompressed", 100, 30, {.Compression = icFull}},
        TTreeCase{"NoStatistics", 90, 1000, {.NoKeyStatistics = true}},
        TTreeCase{"Bytes", 90, 1000, {}, 0},
        // Three keys fill a page, so that inner pages can shrink to one key.
        TTreeCase{"LongKeys", 320, 1000, {}},
        TTreeCase{"LongKeysCompressed", 320, 1000, {.Compression = icFull}}),
    [](const auto& info) { return info.param.Name; });

// The key of "Meier, Anna" follows that of a "Meier" without a first name, and so is stored as
// little more than "Anna". When the first key is deleted, the second one needs its full length
// again.
TEST(FullIndexPage, KeyCanBeDeletedEvenIfTheNextOneGetsLonger) {
    TestDatabase db;
    db.Create("T", TestTable(1031, 1024)
                       .Field("Name", dtString, 100)
                       .Field("Vorname", dtString, 100)
                       .Index("I", {"Name", "Vorname"}, {.Compression = icFull}));
    TKarteiCursor& cursor = db.Open("T");
    cursor.SetIndexName("I");
    const int names = 60;
    TestRecord record(cursor);
    for (int i = 0; i < names; i++) {
        record.Clear();
        cursor.AppendRecord(record.Set("Name", "Meier" + std::to_string(100 + i)));
        cursor.AppendRecord(record.Set("Vorname", "Anna"));
    }
    cursor.SetToBegin();
    int count = 2 * names;
    while (cursor.GetNextRecord(record) == 0) {
        if (!record.Text("Vorname").empty()) continue;
        ASSERT_EQ(EngineErrorOf([&] { cursor.DeleteRecord(record); }), 0) << record.Text("Name");
        ASSERT_TRUE(VerifyIndex(cursor, 1, --count));
        cursor.GetPriorRecord(record);
    }
    EXPECT_EQ(count, names);
}

} // namespace
} // namespace kartei
