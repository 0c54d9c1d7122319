/*
 * Moves cursors through a table that is empty, filled or being changed by a second session, and
 * compares each position with a list of what should be there. Add and Remove change the table
 * through AddRecord and RemoveRecord and keep FNumbers in step, from which the expected lists are
 * made, so a test must not change records in another way. Reading follows a fixed order: take
 * ReadAccess, move, refresh and verify the current record, then call Run. Other sessions get their
 * turn between two such reads.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace kartei {
namespace {

// Writes a record directly, without the usual checks, so that these tests depend only on moving.
int AddRecord(TKarteiCursor& cursor, TestRecord record) {
    // Access is taken before the first change, and Run comes after the flush, so that slot, keys
    // and record count are all written within it.
    auto write = cursor.WriteAccess();
    int number;
    {
        // The slot is held only inside this block. Its number is kept, since the keys added below
        // must point to it.
        const TKarteiHeld<TKarteiRecord> slot = cursor.TakeFreeRecordSlot();
        number = slot->Number();
        TKarteiRecordHeader header;
        header.Number = number;
        header.ID = cursor.Data().GetNextRecordID();
        // The header has to be in the record before it is copied and before keys are made from it,
        // so that the slot and the indexes agree. The record is passed by value, so the caller's
        // stays unchanged.
        TKarteiCursor::SetRecordHeader(record, header);
        slot->CopyBuffer(record.Buffer());
    }
    TKarteiKey key;
    for (int i = 0; i <= cursor.IndexCount(); i++) {
        cursor.Keys(i).GetKeyValues(record, key);
        cursor.Tree(i).AddKey(key, number);
    }
    cursor.Data().IncRecordCount();
    cursor.FlushBuffers(false, false, true, true, false);
    write.Run();
    return number;
}

void RemoveRecord(TKarteiCursor& cursor, int number) {
    auto write = cursor.WriteAccess();
    {
        // The keys to remove are made from the stored record, so the slot must stay held and may
        // be freed only after the last index is done.
        const TKarteiHeld<TKarteiRecord> slot = cursor.GetTableRecord(number);
        TKarteiKey key;
        for (int i = 0; i <= cursor.IndexCount(); i++) {
            cursor.Keys(i).GetKeyValues(slot->Buffer(), key);
            cursor.Tree(i).RemoveKey(key);
        }
        cursor.FreeRecordSlot(*slot);
    }
    cursor.Data().DecRecordCount();
    cursor.FlushBuffers(false, false, true, true, false);
    write.Run();
}

class Navigation : public testing::Test {
protected:
    void SetUp() override {
        // The tests refer to these indexes by position: 1 is "Nr", 2 is "NrAb" and 3 is "Ohne".
        // Position 0 gives the order in which records were added.
        FDatabase.Create("T", TestTable(1031, 1024)
                                  .Field("Nr", dtInteger)
                                  .Field("Name", dtString, 60)
                                  .Index("Nr", {"Nr"}, {.Unique = true})
                                  .Index("NrAb", {"Nr"}, {.Descending = true})
                                  .Index("Ohne", {"Nr"}, {.NoKeyStatistics = true}));
    }
    int Add(TKarteiCursor& cursor, int nr) {
        const int number = AddRecord(
            cursor, TestRecord(cursor).Set("Nr", nr).Set("Name", "Nummer " + std::to_string(nr)));
        // There is one entry for each Nr, as "Nr" is a unique index. Callers check FNumbers before
        // they add a number that may already exist.
        FNumbers[nr] = number;
        return number;
    }
    void Remove(TKarteiCursor& cursor, int nr) {
        // Throws std::out_of_range if the number isn't in the table, before anything is changed.
        RemoveRecord(cursor, FNumbers.at(nr));
        FNumbers.erase(nr);
    }
    static int Nr(TKarteiCursor& cursor) { // 0 if there is no record
        // Nr is the first field, and its value starts one byte behind the record header.
        return LoadValue<std::int32_t>(cursor.CurrentRecordBuffer() + RecordHeaderSize + 1);
    }
    static void Move(TKarteiCursor& cursor, int count) {
        auto read = cursor.ReadAccess();
        // A count of 0 is treated as backward. The cursor must then stay on its record.
        const TKarteiDirection direction = count > 0 ? dirForward : dirBackward;
        cursor.MoveBy(count);
        cursor.RefreshCurrentRecord(direction);
        cursor.VerifyCurrentRecord(direction);
        read.Run();
    }
    // Reads the table from the first to the last record, as callers do.
    static std::vector<int> ReadAll(TKarteiCursor& cursor) {
        std::vector<int> all;
        cursor.SetToBegin();
        while (!cursor.IsEOF()) {
            auto read = cursor.ReadAccess();
            // SetToBegin leaves the cursor in front of the first record, so the first step has to
            // be GotoFirst and only later ones move by 1.
            cursor.IsBOF() ? cursor.GotoFirst() : cursor.MoveBy(1);
            cursor.RefreshCurrentRecord(dirForward);
            cursor.VerifyCurrentRecord(dirForward);
            // The end shows only after the move. The record buffer may still hold the last record
            // then, which would be added twice without this check.
            if (!cursor.IsEOF()) all.push_back(Nr(cursor));
            read.Run();
        }
        return all;
    }
    // Begin and end are meant in the order of the current index, so a descending one needs the
    // larger number first. The index must be set before the call, because the keys are made for
    // it.
    static void SetRange(TKarteiCursor& cursor, int begin, int end) {
        TKarteiKey low, high;
        cursor.GetKeyValues(TestRecord(cursor).Set("Nr", begin), low);
        cursor.GetKeyValues(TestRecord(cursor).Set("Nr", end), high);
        const int length = cursor.Keys().KeyPrefixLength(1);
        // Only Nr is given. Filling the rest of the keys with the lowest and highest values takes
        // in all records with Nr equal to begin or end.
        cursor.Keys().FillKeyLowValues(low, length);
        cursor.Keys().FillKeyHighValues(high, length);
        cursor.ActivateRange(low, high);
        cursor.ForceRefresh();
    }

    TestDatabase FDatabase;
    std::map<int, int> FNumbers; // record numbers, by Nr
};

TEST_F(Navigation, EmptyTableHasNoPosition) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    for (const int indexPos : {0, 1, NaturalOrderPos}) {
        cursor.SetIndexPos(indexPos);
        EXPECT_TRUE(ReadAll(cursor).empty());
        EXPECT_TRUE(cursor.IsBOF() && cursor.IsEOF());
        EXPECT_EQ(cursor.RecordCount(), 0);
        EXPECT_EQ(cursor.RecordNumber(), 0);
        // Moves in both directions must leave an empty table at its beginning and its end at once.
        Move(cursor, 1);
        Move(cursor, -1);
        EXPECT_FALSE(cursor.SetToRecordNumber(1));
        EXPECT_TRUE(cursor.IsBOF() && cursor.IsEOF());
    }
}

TEST_F(Navigation, IndexSetsTheOrderAndKeepsTheCurrentRecord) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    for (const int nr : {50, 10, 40, 20, 30}) Add(cursor, nr);
    cursor.ForceRefresh();
    using TList = std::vector<int>;
    // Positions 1 and 3 differ only in key statistics, so they must give the same order.
    const std::pair<int, TList> orders[] = {{0, {50, 10, 40, 20, 30}},
                                            {1, {10, 20, 30, 40, 50}},
                                            {2, {50, 40, 30, 20, 10}},
                                            {3, {10, 20, 30, 40, 50}},
                                            {NaturalOrderPos, {50, 10, 40, 20, 30}}};
    for (const auto& [indexPos, order] : orders) {
        cursor.SetIndexPos(indexPos);
        EXPECT_EQ(ReadAll(cursor), order) << indexPos;
        cursor.SetCurrentRecord(FNumbers[40]);
        // Changes to a different index from every position, as 1 goes to 2 and all others go to 1.
        // The current record must survive the change.
        cursor.SetIndexPos(indexPos == 1 ? 2 : 1);
        EXPECT_EQ(Nr(cursor), 40);
    }
}

// Records that stay in the table are read exactly once in both directions, whatever another PC
// changes meanwhile. No lock may remain that would block that PC.
TEST_F(Navigation, ReadingWhileOthersWriteMissesNothing) {
    // Without retries, a lock left behind by the reading cursor makes the next write of this
    // session fail instead of merely delaying it.
    FDatabase.Session(1).LockRetries = 0;
    TKarteiCursor& other = FDatabase.Open("T", 1);
    // The 401 odd numbers stay for the whole test. Only even ones are added and removed, so each
    // pass has a fixed result.
    for (int nr = 1; nr <= 801; nr += 2) Add(other, nr);
    std::mt19937 random(5);
    for (const bool strict : {false, true}) {
        FDatabase.Session(0).StrictChangeDetection = strict;
        TKarteiCursor& cursor = FDatabase.Open("T");
        for (const int indexPos : {1, 2, 1, 2}) {
            cursor.SetIndexPos(indexPos);
            const bool forward = random() % 2;
            forward ? cursor.SetToBegin() : cursor.SetToEnd();
            std::vector<int> read, expected;
            for (;;) {
                const int changed = int(random() % 400 + 1) * 2;
                // Prefers to remove the current record or its neighbour, where a reader loses its
                // place most easily. At 41 it may take 40 or 42, at 40 the record itself.
                // Otherwise some even number from 2 to 800 is added or removed.
                if (const int near = Nr(cursor) + int(random() % 3) - 1;
                    near % 2 == 0 && FNumbers.contains(near))
                    Remove(other, near);
                else
                    FNumbers.contains(changed) ? Remove(other, changed) : void(Add(other, changed));

                auto access = cursor.ReadAccess();
                if (forward)
                    cursor.IsBOF() ? cursor.GotoFirst() : cursor.MoveBy(1);
                else
                    cursor.IsEOF() ? cursor.GotoLast() : cursor.MoveBy(-1);
                cursor.RefreshCurrentRecord(forward ? dirForward : dirBackward);
                cursor.VerifyCurrentRecord(forward ? dirForward : dirBackward);
                const bool atEnd = forward ? cursor.IsEOF() : cursor.IsBOF();
                access.Run();
                if (atEnd) break;
                // Even numbers may come or go during the pass, so whether they were read proves
                // nothing.
                if (Nr(cursor) % 2) read.push_back(Nr(cursor));
            }
            for (int nr = 1; nr <= 801; nr += 2) expected.push_back(nr);
            // The list is ascending. It is reversed for a descending index read forward and for an
            // ascending one read backward; in the other two cases the directions cancel out or
            // change nothing.
            if (forward == (indexPos == 2)) std::reverse(expected.begin(), expected.end());
            ASSERT_EQ(read, expected);
        }
        cursor.CloseCursor();
    }
}

// Makes random moves while other users change the table, and checks the cursor's position after
// each of them.
struct TMode {
    const char* Name;
    int IndexPos;
    bool Range;
    int FilterEvery; // shows only records whose Nr is divisible by it; 0: no filter
    bool Strict = false;
};
void PrintTo(const TMode& mode, std::ostream* out) {
    *out << mode.Name;
}

class Moves : public Navigation, public testing::WithParamInterface<TMode> {
protected:
    static constexpr int Begin = 150, End = 700;

    std::vector<int> Expected() const {
        std::vector<int> numbers;
        for (const auto& [nr, number] : FNumbers) {
            // Both limits belong to the range, just as in SetRange.
            if (GetParam().Range && (nr < Begin || nr > End)) continue;
            if (GetParam().FilterEvery && nr % GetParam().FilterEvery) continue;
            numbers.push_back(nr);
        }
        if (GetParam().IndexPos == 2) std::reverse(numbers.begin(), numbers.end());
        return numbers;
    }
};

TEST_P(Moves, ReachTheSameRecordsAsInASortedList) {
    const TMode& mode = GetParam();
    FDatabase.Session(0).StrictChangeDetection = mode.Strict;
    TKarteiCursor& cursor = FDatabase.Open("T");
    TKarteiCursor& other = FDatabase.Open("T", 1);
    std::mt19937 random(3);
    const auto nextNr = [&] { return int(random() % 1000) + 1; };
    // Numbers drawn twice are skipped, so the table may start with fewer than 300 records.
    for (int i = 0; i < 300; i++)
        if (const int nr = nextNr(); !FNumbers.contains(nr)) Add(other, nr);

    cursor.SetIndexPos(mode.IndexPos);
    const int last = mode.IndexPos == 2 ? Begin : End;
    // With the descending index last is 150, so the range begins at 150 + 700 - 150 = 700.
    // Otherwise it runs from 150 to 700.
    if (mode.Range) SetRange(cursor, Begin + End - last, last);
    if (mode.FilterEvery) {
        cursor.ActivateFilter(cursor.AddFilter(
            [&](TKarteiCursor&, const std::uint8_t* record, int) {
                return LoadValue<std::int32_t>(record + RecordHeaderSize + 1) % mode.FilterEvery ==
                       0;
            },
            false));
    }

    cursor.Refresh();
    std::vector<int> expected = Expected();
    ASSERT_EQ(ReadAll(cursor), expected);
    for (int step = 0; step < 1500; step++) {
        if (step % 5 == 0) { // another PC
            const int nr = nextNr();
            FNumbers.contains(nr) ? Remove(other, nr) : void(Add(other, nr));
            // The change was made by the other session. Refresh has to come before the list is
            // compared, and must take the cursor off a record that has been removed.
            cursor.Refresh();
            expected = Expected();
        }
        ASSERT_EQ(cursor.RecordCount(), int(expected.size()));
        // This can happen with the filter for 250, which at most four numbers from 1 to 1000 pass.
        if (expected.empty()) continue;

        // The cursor must be on a record of the list.
        const int count = int(expected.size());
        // If the record isn't in the list, place equals count and the next check fails.
        int place = int(std::find(expected.begin(), expected.end(), Nr(cursor)) - expected.begin());
        ASSERT_LT(place, count) << "step " << step << " at " << Nr(cursor);
        switch (random() % 4) {
        case 0: {
            const int moved = int(random() % 21) - 10;
            Move(cursor, moved);
            if (moved == 0) break;
            ASSERT_EQ(cursor.IsEOF(), place + moved >= count);
            ASSERT_EQ(cursor.IsBOF(), place + moved < 0);
            // A move too far stops at the outermost record and sets the flag. From place 2, a move
            // by -5 gives -3, so IsBOF is true and the first record stays current.
            place = std::clamp(place + moved, 0, count - 1);
            break;
        }
        case 1: {
            // Leaves out the whole step, including the check behind the switch.
            if (mode.FilterEvery) continue; // the record numbers have gaps then
            place = int(random() % unsigned(count));
            ASSERT_TRUE(cursor.SetToRecordNumber(place + 1));
            ASSERT_EQ(cursor.RecordNumber(), place + 1);
            break;
        }
        case 2: { // the nearest record
            const int wanted = nextNr();
            TKarteiKey key;
            cursor.GetKeyValues(TestRecord(cursor).Set("Nr", wanted), key);
            // The key has no values behind Nr, so the lowest ones are filled in and the search
            // stops in front of all records with that number.
            cursor.Keys().FillKeyLowValues(key, cursor.Keys().KeyPrefixLength(1));
            auto read = cursor.ReadAccess();
            const bool found = cursor.SeekKey(key, true);
            cursor.RefreshCurrentRecord(dirForward);
            read.Run();
            // With 398 and 403 in the list and 400 wanted, an ascending index must stop at 403 and
            // a descending one at 398.
            const auto next = std::find_if(expected.begin(), expected.end(), [&](int nr) {
                return mode.IndexPos == 2 ? nr <= wanted : nr >= wanted;
            });
            ASSERT_EQ(cursor.IsEOF(), next == expected.end());
            // Only the unique index at position 1 reports an exact match. The others return false
            // even if the number exists.
            ASSERT_EQ(found, mode.IndexPos == 1 && next != expected.end() && *next == wanted);
            // If nothing follows, next gives count. The cursor is then at the end, with the last
            // record still current.
            place = std::min(int(next - expected.begin()), count - 1);
            break;
        }
        default:
            random() % 2 ? cursor.SetToBegin() : cursor.SetToEnd();
            // IsBOF tells which of the two calls was made.
            place = cursor.IsBOF() ? 0 : count - 1;
        }
        ASSERT_EQ(Nr(cursor), expected[place]) << "step " << step;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Modes, Moves,
    testing::Values(TMode{"Plain", 1, false, 0}, TMode{"Range", 1, true, 0},
                    TMode{"Filter", 1, false, 3}, TMode{"RangeAndFilter", 1, true, 3},
                    TMode{"FewPass", 1, false, 250}, TMode{"Descending", 2, false, 0},
                    TMode{"DescendingRange", 2, true, 0}, TMode{"DescendingFilter", 2, true, 7},
                    TMode{"NoStatistics", 3, true, 0}, TMode{"Strict", 1, true, 3, true}),
    [](const auto& info) { return info.param.Name; });

} // namespace
} // namespace kartei
