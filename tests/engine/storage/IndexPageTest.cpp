/*
 * Tests how index pages keep keys in memory and pack them into a block of the file. Page makes a
 * page for a definition of the test's choice, Insert adds entries, Packed writes the page to
 * bytes, and Read unpacks such bytes into another page for comparison. Positions of entries count
 * from 1. A page is built from the definition that its index has at that moment, so the definition
 * has to be set first.
 */
#include "TableFiles.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

using namespace kartei;
using testing::ElementsAreArray;

namespace {

// An index file whose secondary index has keys of the requested kind.
class IndexPage : public testing::Test {
protected:
    TableFiles Files;

    IndexPage() {
        Files.AddField("Nr", dtInteger);
        Files.Create(false, 4096);
    }
    std::unique_ptr<TKarteiPage> Page(int keySize, bool unique, int compression,
                                      TKarteiPageType type = ptRootLeaf,
                                      bool noStatistics = false) {
        TKarteiIndexDefinition index;
        index.KeySize = static_cast<std::uint16_t>(keySize);
        index.KeyUnique = unique;
        index.KeyCompressionType = static_cast<std::uint8_t>(compression);
        index.NoKeyStatistics = noStatistics;
        // Sets the definition directly, without the checks of AddSecondaryIndex, so the key size
        // needn't suit a field and the name can stay empty.
        Files.Index.SetIndexDefinition(1, index);
        std::unique_ptr<TKarteiPage> page = Files.Index.CreatePage(1);
        page->SetPageType(type);
        return page;
    }
    static void Insert(TKarteiPage& page, const std::string& key, int after, int recordNumber) {
        // InsertKey moves "after" on to the position of the new entry, which the next two calls
        // need: from 0 it becomes 1. The compression is adjusted once the key is in the page; for
        // a deletion it is adjusted while the key is still there.
        page.InsertKey(key.data(), after);
        page.SetRecordNumber(after, recordNumber);
        page.AdjustCompression(after, true);
    }
    TBytes Packed(const TKarteiPage& page) {
        TBytes bytes(Files.Index.IOBlockSize());
        page.Write(bytes.data());
        return bytes;
    }
};

std::string Key(std::initializer_list<int> bytes) {
    return {bytes.begin(), bytes.end()};
}

} // namespace

TEST_F(IndexPage, CompressesSharedAndTrailingBytesOfKeys) {
    const std::string a = Key({0, 1, 2, 3, 0, 0, 0, 0});
    const std::string b = Key({0, 1, 2, 7, 0, 0, 0, 0});
    const std::string c = Key({0, 1, 2, 3, 0, 0, 0, 5});
    const std::string d = Key({0, 1, 2, 7, 0, 0, 0, 6});
    const std::string e = Key({9, 0, 0, 0, 0, 0, 0, 7});
    struct TCase {
        bool Unique;
        int Compression;
        std::vector<std::string> Keys;
        TBytes Expected; // behind the page header
    };
    // With icFull, an entry is the number of bytes shared with the previous key, the number of
    // trailing zeros, the rest of the key and a record number of 4 bytes. The key b shares 0, 1, 2
    // with a and ends in four zeros, so 3, 4, 7 is all that is stored of it. The other
    // compressions leave out the counts they don't use.
    const TCase cases[] = {
        {true, icFull, {a, b}, {0, 4, 0, 1, 2, 3, 1, 0, 0, 0, 3, 4, 7, 2, 0, 0, 0}},
        {true, icDuplicateByte, {a, b}, {0, 0, 1, 2, 3, 0, 0, 0, 0, 1, 0, 0,
                                         0, 3, 7, 0, 0, 0, 0, 2, 0, 0, 0}},
        {true, icTrailingByte, {a, b}, {4, 0, 1, 2, 3, 1, 0, 0, 0, 4, 0, 1, 2, 7, 2, 0, 0, 0}},
        {true, icNone, {a}, {0, 1, 2, 3, 0, 0, 0, 0, 1, 0, 0, 0}},
        // The record ID at the end of the key is never compressed.
        {false, icFull, {c, d}, {0, 0, 0, 1, 2, 3, 0, 0, 0, 5, 1, 0, 0,
                                 0, 3, 0, 7, 0, 0, 0, 6, 2, 0, 0, 0}},
        {false, icTrailingByte, {e}, {3, 9, 0, 0, 0, 7, 1, 0, 0, 0}},
    };
    for (const TCase& c : cases) {
        const auto page = Page(8, c.Unique, c.Compression);
        for (std::size_t i = 0; i < c.Keys.size(); i++)
            Insert(*page, c.Keys[i], static_cast<int>(i), static_cast<int>(i) + 1);
        const TBytes packed = Packed(*page);
        const TBytes entries(packed.begin() + 13, packed.begin() + 13 + c.Expected.size());
        EXPECT_THAT(entries, ElementsAreArray(c.Expected));
        EXPECT_EQ(page->CompressedSize(), c.Compression == icNone ? 0 : int(c.Expected.size()));
    }
}

TEST_F(IndexPage, HoldsAsManyKeysAsFit) {
    // A page of 4096 bytes has 4083 behind its header of 13. An entry of a leaf takes 5 + 4 = 9
    // bytes, so 453 fit. On an inner page with statistics, a key count of 4 bytes makes it 13, so
    // 314 fit.
    EXPECT_EQ(Page(5, true, icNone, ptInner)->MaximumKeys(), 314);
    EXPECT_EQ(Page(5, true, icNone, ptInner, true)->MaximumKeys(), 453);
    EXPECT_EQ(Page(5, true, icNone, ptLeaf)->MaximumKeys(), 453);
    for (const int compression : {icNone, icFull}) {
        const auto page = Page(5, true, compression);
        while (!page->PageDataOverflowed())
            Insert(*page, Key({1, page->NumberOfKeys() / 128, page->NumberOfKeys() % 128, 0, 0}),
                   page->NumberOfKeys(), 1);
        // The loop ends with the first key too many. With icFull each key here takes 7 bytes: two
        // counts, one byte of the key and the record number. So 583 fit, and the 584th overflows.
        EXPECT_EQ(page->NumberOfKeys(), compression == icNone ? 454 : 584);
        EXPECT_EQ(EngineErrorOf([&] { Packed(*page); }), KARTEI_INDEXCORRUPT);
    }
}

// After random insertions and deletions, the page in the file must have the same content as the one
// in memory. The size that is updated with each change must be correct.
TEST_F(IndexPage, IsReadBackFromTheFileUnchanged) {
    std::mt19937 random(7);
    for (int run = 0; run < 200; run++) {
        const bool unique = run % 2 == 0;
        // Eight runs in a row go through all pairs of uniqueness and the four compressions.
        const int compression = run / 2 % 4;
        const int keySize = 6 + static_cast<int>(random() % 40);
        const auto page = Page(keySize, unique, compression);
        std::set<std::string> keys;
        for (int step = 0; step < 300; step++) {
            std::string key(keySize, 0);
            // Small values and an early end of the loop produce many shared beginnings and
            // trailing zeros.
            for (std::size_t i = 0; i < key.size() && random() % 6 != 0; i++)
                key[i] = static_cast<char>(random() % 3);
            if (!unique) key[keySize - 1] = static_cast<char>(random() % 100);
            const auto found = keys.find(key);
            // The number of smaller keys is also the position of the entry after which the key
            // belongs.
            int position = static_cast<int>(std::distance(keys.begin(), keys.lower_bound(key)));
            if (found == keys.end()) {
                Insert(*page, key, position, static_cast<int>(random()));
                if (page->PageDataOverflowed()) {
                    // Insert got a copy of position, so the new entry is one further on. It is
                    // taken out again to keep the page small enough to be written.
                    position++;
                    page->AdjustCompression(position, false);
                    page->DeleteKey(position);
                } else {
                    keys.insert(key);
                }
            } else if (random() % 2) {
                position++;
                page->AdjustCompression(position, false);
                page->DeleteKey(position);
                keys.erase(found);
            }
        }
        ASSERT_EQ(page->NumberOfKeys(), int(keys.size()));
        TBytes packed = Packed(*page);
        const auto again = Files.Index.CreatePage(1);
        again->Read(packed.data());
        ASSERT_TRUE(page->IsEqualTo(*again)) << run;
        ASSERT_EQ(page->CompressedSize(), again->CompressedSize());
        int n = 0;
        for (const std::string& key : keys)
            ASSERT_EQ(std::memcmp(page->GetKey(++n), key.data(), keySize), 0);

        // Moves half of the entries to a second page, as in a split, and back.
        const int half = page->NumberOfKeys() / 2;
        const auto second = Files.Index.CreatePage(1);
        second->SetPageType(ptRootLeaf);
        // The key that comes first on the second page has no previous key to share bytes with any
        // more. With 5 entries, half is 2 and entries 3 to 5 move.
        second->InsertEntries(*page, half + 1, page->NumberOfKeys() - half, 0);
        page->DeleteEntries(half + 1, page->NumberOfKeys() - half);
        packed = Packed(*second);
        const auto secondAgain = Files.Index.CreatePage(1);
        secondAgain->Read(packed.data());
        ASSERT_TRUE(second->IsEqualTo(*secondAgain));
        // The lower half goes in front of the moved entries, so the second page must now equal the
        // one read before the split.
        second->InsertEntries(*page, 1, half, 0);
        ASSERT_TRUE(second->IsEqualTo(*again));
        ASSERT_EQ(second->CompressedSize(), again->CompressedSize());
    }
}

TEST_F(IndexPage, StoresTheKeyCountsOfLowerPages) {
    for (const bool noStatistics : {false, true}) {
        const auto page = Page(5, true, icFull, ptRoot, noStatistics);
        for (int n = 1; n <= 3; n++) {
            Insert(*page, Key({1, n, 0, 0, 0}), n - 1, n + 100);
            page->SetLowerKeyCount(n, n * 10);
        }
        // The counts become 11, 20 and 29. GetPageKeyCount(3) adds those in front of entry 3, 11 +
        // 20 = 31, and the total is 60.
        page->IncLowerKeyCount(1);
        page->DecLowerKeyCount(3);
        TBytes packed = Packed(*page);
        const auto again = Files.Index.CreatePage(1);
        again->Read(packed.data());
        EXPECT_EQ(again->GetPageKeyCount(3), noStatistics ? 0 : 31);
        EXPECT_EQ(again->TotalLowerKeyCount(), noStatistics ? 0 : 60);
        EXPECT_EQ(again->GetRecordNumber(2), 102);
    }
}

TEST_F(IndexPage, RefusesWhatCannotBeAPage) {
    const auto page = Page(20, true, icFull);
    Insert(*page, std::string(20, 'a'), 0, 1);
    Insert(*page, std::string(20, 'b'), 1, 2);
    const TBytes good = Packed(*page);
    // The bytes are the page type, the high byte of the number of keys, both counts of the second
    // entry and the trailing count of the first. The first entry takes 26 bytes: two counts, 20
    // for the key and 4 for the record number.
    const struct {
        std::size_t Offset;
        std::uint8_t Value;
    } cases[] = {{0, 5}, {2, 255}, {13 + 26, 255}, {13 + 27, 21}, {14, 21}};
    for (const auto& c : cases) {
        TBytes damaged = good;
        damaged[c.Offset] = c.Value;
        EXPECT_EQ(EngineErrorOf([&] { page->Read(damaged.data()); }), KARTEI_INDEXCORRUPT)
            << c.Offset;
    }
}

TEST_F(IndexPage, BelongsToOneIndex) {
    const auto add = [&](int indexPos, int keySize) {
        TKarteiIndexDefinition index;
        index.KeySize = static_cast<std::uint16_t>(keySize);
        Files.Index.SetIndexDefinition(indexPos, index);
    };
    add(1, 20);
    add(2, 30);
    // As long as page 1 has a key of index 1, with its 20 bytes, index 2 is refused the page;
    // without keys, the page takes on the key size 30.
    TKarteiHeld<TKarteiPage> page(Files.Index.GetPage(nullptr, 1, 1));
    int position = 0;
    page->InsertKey(std::string(20, 'a').data(), position);
    page.reset();
    EXPECT_EQ(EngineErrorOf([&] { Files.Index.GetPage(nullptr, 2, 1); }), KARTEI_INDEXCORRUPT);
    page.reset(Files.Index.GetPage(nullptr, 1, 1));
    page->DeleteKey(position);
    page.reset(Files.Index.GetPage(nullptr, 2, 1)); // any index can use a free page
    EXPECT_EQ(page->KeySize(), 30);
}
