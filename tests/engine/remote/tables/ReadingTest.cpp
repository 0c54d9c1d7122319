// Reads through a server. The client gets several records in advance, but its position must be the
// one that its user sees.

#include "RemoteTable.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/filter/CursorConditions.h"

#include <random>

namespace kartei {
namespace {

// The first read brings records 1 to 10, and the other nine reads are served by the client. The
// second request is for record 11. The jump to 25 makes the rest of that batch useless, so reading
// 26 takes a third.
TEST_F(RemoteTable, TenRecordsComeWithOneRequestUntilTheCursorJumps) {
    TKarteiCursor& cursor = Open(Database());
    cursor.RecordsToRead = 10;
    for (int nr = 1; nr <= 10; nr++) {
        EXPECT_EQ(Next(cursor), nr);
        EXPECT_EQ(cursor.RecordNumber(), nr);
        // From here to the end of the loop come calls that users make between two reads. They must
        // keep the records read ahead, or the count of requests below would exceed 1.
        cursor.FlushOSBuffers();
        EXPECT_TRUE(cursor.LockSemaphore(nr));
        TestRecord record(cursor, cursor.CurrentRecordBuffer());
        cursor.OpenBlob(3, record, bmRead);
        cursor.FreeBlob(3, record);
    }
    EXPECT_EQ(Line.Count(REQUEST_GETNEXTRECORD), 1);
    EXPECT_EQ(Line.Count(REQUEST_GETCURRECORD), 0);
    EXPECT_EQ(Next(cursor), 11);
    Goto(cursor, 25);
    EXPECT_EQ(Next(cursor), 26);
    EXPECT_EQ(Line.Count(REQUEST_GETNEXTRECORD), 3);
    // The server may already stand beyond 26, so the step back must start from the record that the
    // user saw last.
    EXPECT_EQ(Prior(cursor), 25);
}

TEST_F(RemoteTable, ADeletedRecordIsNotReplacedByItsNeighbour) {
    TKarteiCursor& cursor = Open(Database());
    TKarteiCursor& other = Open(Local);
    cursor.Session().StrictChangeDetection = true;
    cursor.RecordsToRead = 5;
    Next(cursor);
    TestRecord second(cursor);
    cursor.GetNextRecord(second);
    // The deletion goes through the local session, so the remote client still holds its earlier
    // copy of record 2.
    other.DeleteRecord(Goto(other, 2));
    EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(second); }), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteRecord(second); }), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(EngineErrorOf([&] { cursor.GetCurrentRecord(second, true); }),
              KARTEI_KEYORRECDELETED);
    // Just record 2 is missing from the 30. A count of 28 would mean that the refused deletion had
    // hit a neighbour.
    EXPECT_EQ(StoredCount(), 29);
    EXPECT_EQ(Next(cursor), 3);
    other.DeleteRecord(Goto(other, 3));
    // The cursor stands on 3, and by now both 3 and 2 are gone, so the step back ends at 1.
    EXPECT_EQ(Prior(cursor), 1);
}

TEST_F(RemoteTable, OwnChangesAreSeenDespiteReadingAhead) {
    TKarteiDatabaseManager& database = Database();
    TKarteiCursor& reader = Open(database);
    TKarteiCursor& writer = Open(database);
    reader.RecordsToRead = 10;
    Next(reader);
    database.StartTransaction();
    writer.DeleteRecord(Goto(writer, 2));
    writer.DeleteRecord(Goto(writer, 4));
    // Record 2 was fetched before its deletion. The reader must drop it although another cursor of
    // the same database made the change.
    EXPECT_EQ(Next(reader), 3);
    database.RollbackTransaction();
    // What was read ahead inside the transaction lacks record 4. The rollback brings it back, so
    // that batch must be dropped too.
    EXPECT_EQ(Next(reader), 4);
}

// Moves the cursor in one of several ways. Returns the result and the new position.
std::string Step(TKarteiCursor& cursor, unsigned kind, int number) {
    TestRecord record(cursor), key(cursor);
    // Name is computed as in Append, so the key fits a record under either index: 7 gives the name
    // "92".
    key.Set("Nr", number).Set("Name", std::to_string(99 - number));
    int result = 0, count = 3;
    // Kinds 0 to 5 read forwards and 6 to 9 backwards, while each later kind has one number.
    // Sequences of reads, which use the records read ahead, are therefore frequent between the
    // jumps.
    if (kind < 6) result = cursor.GetNextRecord(record);
    if (kind >= 6 && kind < 10) result = cursor.GetPriorRecord(record);
    if (kind == 10) number % 2 ? cursor.SetToBegin() : cursor.SetToEnd();
    if (kind == 11) result = cursor.SetToRecordNumber(number);
    if (kind == 12) result = cursor.Find(false, key, 1, number % 2, 0, record);
    if (kind == 13) result = cursor.GetCurrentRecord(record);
    if (kind == 14) cursor.SetIndexName(number % 2 ? "Name" : "");
    // The number decides which keys are given: 1 passes just the first, 6 just the second, 9 both
    // and 2 neither.
    if (kind == 15)
        cursor.SetRange(false, number % 2 ? key.Buffer() : nullptr, 1,
                        number % 3 ? nullptr : key.Buffer(), 1);
    if (kind == 16) cursor.ResetRange();
    if (kind == 17) result = cursor.ReadNextRecordBlock(count, nullptr, nullptr);
    if (kind == 18) result = cursor.ReadPriorRecordBlock(count, nullptr, nullptr);
    if (kind == 19) number % 2 ? cursor.ActivateFilter(1) : cursor.DeactivateFilter(1);
    if (kind == 20) cursor.Refresh();
    std::ostringstream text;
    text << result << ' ' << count << ' ' << record.Number("Nr") << ' ' << cursor.IsBOF()
         << cursor.IsEOF() << ' ' << cursor.RecordNumber() << '/' << cursor.RecordCount();
    // A range or filter can leave no record, and then there is no current one to compare.
    if (cursor.RecordCount() > 0)
        text << ' ' << TestRecord(cursor, cursor.CurrentRecordBuffer()).Number("Nr");
    return text.str();
}

// Both cursors take the same 3000 random steps and must give the same text after each. The fixed
// seed repeats the same sequence in every run. The check is an ASSERT because cursors that have
// once parted would differ in later steps as well.
TEST_F(RemoteTable, MovesAsALocalCursorDoes) {
    TKarteiCursor& remote = Open(Database(S.Settings()));
    TKarteiCursor& local = Open(Local);
    remote.RecordsToRead = 4;
    for (TKarteiCursor* cursor : {&remote, &local}) AddFilter(*cursor, "Nr < 5 OR Nr > 20");
    std::minstd_rand random(7);
    for (int i = 0; i < 3000; i++) {
        const unsigned kind = random() % 21;
        // The numbers run from 0 to 32, so some lie below and above the existing records 1 to 30.
        const int number = random() % 33;
        ASSERT_EQ(Step(remote, kind, number), Step(local, kind, number)) << i << ": " << kind;
    }
}

TEST_F(RemoteTable, DefinitionComesOnlyWithTheFirstCursorOnTheTable) {
    TKarteiDatabaseManager& database = Database();
    std::vector<bool> images;
    const auto open = [&]() -> TKarteiCursor& {
        // A reply of more than 512 bytes counts as one that carries the table definition.
        Line.ChangeReply(REQUEST_OPENCURSOR,
                         [&](TKarteiBytes& body) { images.push_back(body.size() > 512); });
        return Open(database);
    };
    TKarteiCursor &first = open(), &second = open();
    first.CloseCursor();
    TKarteiCursor& third = open();
    EXPECT_EQ(Goto(third, 7).Text("Name"), "92");
    // The definition may be forgotten only when no cursor uses the table any more. Closing the
    // first one above wasn't enough, since the second was still open.
    second.CloseCursor();
    third.CloseCursor();
    EXPECT_EQ(open().FieldCount(), 3);
    EXPECT_THAT(images, testing::ElementsAre(true, false, false, true));
}

TEST_F(RemoteTable, FilterOfTheClientReadsBlobsAndMayFail) {
    TKarteiCursor& cursor = Open(Database());
    TestRecord record = Goto(cursor, 4);
    cursor.OpenBlob(3, record, bmReadWrite);
    cursor.PutBlob(3, record, 0, "memo", 4);
    cursor.ModifyRecord(record);
    cursor.FreeBlob(3, record);

    bool fails = true;
    const auto hasMemo = [&](TKarteiCursor& asked, const std::uint8_t* image, int number) {
        if (fails && number == 2) throw EDatabaseError("no");
        return !ReadBlobContent(asked, asked.GetFieldDefinition(3), image).empty();
    };
    const int filter = cursor.AddFilter(TKarteiFilterEvent(hasMemo), false);
    // The filter throws at number 2, in the middle of the activation. It must then stay inactive,
    // so all 30 records still count.
    EXPECT_THROW(cursor.ActivateFilter(filter), EDatabaseError);
    EXPECT_EQ(cursor.RecordCount(), 30);
    fails = false;
    cursor.ActivateFilter(filter);
    EXPECT_EQ(cursor.RecordCount(), 1);
    fails = true;
    // Here the filter is already active when it throws. The cursor must remain usable, so the next
    // read from the beginning finds record 4, the one with a memo.
    EXPECT_THROW(cursor.Refresh(), EDatabaseError);
    fails = false;
    cursor.SetToBegin();
    EXPECT_EQ(Next(cursor), 4);
}

} // namespace
} // namespace kartei
