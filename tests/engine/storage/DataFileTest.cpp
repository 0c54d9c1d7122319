/*
 * Tests the file of records: the layout of a record, the search for fields, the numbers kept in
 * the header, and locks. AddField collects definitions in table.Fields, which take effect through
 * Create or SetFieldDefinitions. The last test opens the same file a second time, so that two
 * openers compete for locks.
 */
#include "TableFiles.h"

#include <gtest/gtest.h>

using namespace kartei;

TEST(DataFile, LaysOutRecords) {
    TableFiles table;
    table.AddField("Nr", dtInteger);
    table.Create();
    EXPECT_EQ(table.Data.RecordLength(), 32);
    table.AddField("Text", dtString, 8); // 15 bytes of fields: no padding
    table.Data.SetFieldDefinitions(table.Fields);
    // 40 less the 15 bytes of fields leaves 25 for the rest. The first record of 32 therefore has
    // 7 bytes for its integer, padding included.
    EXPECT_EQ(table.Data.RecordLength(), 40);

    const TKarteiFieldDefinition blob = table.AddField("Bild", dtBlob);
    table.Fields.assign(257, blob);
    EXPECT_EQ(EngineErrorOf([&] { table.Data.SetFieldDefinitions(table.Fields); }),
              KARTEI_BLOBLIMIT);
    table.Fields.clear();
    const TKarteiFieldDefinition text = table.AddField("Text", dtString, 512);
    // 128 * 512 is 65536, more than 16 bits can express.
    table.Fields.assign(128, text);
    EXPECT_EQ(EngineErrorOf([&] { table.Data.SetFieldDefinitions(table.Fields); }),
              KARTEI_RECTOOBIG);
    // The refused definitions must leave the previous layout in force.
    EXPECT_EQ(table.Data.RecordLength(), 40);
}

TEST(DataFile, FindsFields) {
    TableFiles table;
    table.AddField("Nr", dtInteger);
    table.AddField("Name", dtString, 20);
    table.Create();
    EXPECT_EQ(table.Data.GetFieldNumber("NAME"), 2);
    // Built-in fields are found without being defined, in any case of letters. 0 means that there
    // is no such field.
    EXPECT_EQ(table.Data.GetFieldNumber("recordid"), 65535);
    EXPECT_EQ(table.Data.GetFieldNumber("Ort"), 0);
    EXPECT_EQ(table.Data.GetFieldDefinitionByName("Ort"), nullptr);
    EXPECT_EQ(table.Data.GetFieldDefinitionByNumber(3), nullptr);
    EXPECT_EQ(table.Data.GetFieldDefinitionByNumber(RecordHashFieldNum)->Offset, 9);
}

TEST(DataFile, CopiesNoHeaderAsARecord) {
    TableFiles table;
    table.AddField("Nr", dtInteger);
    table.Create();
    table.Flush();
    table.Data.Exclusive = true;
    TKarteiBytes record(table.Data.RecordLength());
    // 0 and -1 are no record numbers, and the empty table has no record 1 either.
    for (const int number : {0, -1, 1})
        EXPECT_FALSE(table.Data.CopyRecordIfCached(number, record.data()));
}

TEST(DataFile, RecordIDsStartAgainAfterTheHighestOne) {
    TableFiles table;
    table.AddField("Nr", dtInteger);
    table.Create();
    table.Data.SetLastRecordID(INT32_MAX);
    // One more than INT32_MAX would overflow, so the count goes back to 1.
    EXPECT_EQ(table.Data.GetNextRecordID(), 1);
    EXPECT_EQ(table.Data.GetNextFreeRecordNumber(), 1);
    table.Data.SetNextFreeRecordNumber(7);
    EXPECT_EQ(table.Data.GetNextFreeRecordNumber(), 7);

    EXPECT_TRUE(table.Data.WriteHeader(false));
    // The first call wrote the changes, so nothing is left to write. With true the header is
    // written anyway and its stamp rises by one.
    EXPECT_FALSE(table.Data.WriteHeader(false));
    const int stamp = table.Data.LastUpdateStamp();
    EXPECT_FALSE(table.Data.CheckForChanges());
    EXPECT_TRUE(table.Data.WriteHeader(true));
    EXPECT_EQ(table.Data.LastUpdateStamp(), stamp + 1);
}

TEST(DataFile, LocksRecordsOfDifferentOpeners) {
    TableFiles table;
    table.AddField("Nr", dtInteger);
    table.Create();
    table.Flush();
    table.Close();
    table.Data.OpenFile();
    TKarteiDataFile other(table.Engine, table.Table);
    other.InMemory = true;
    other.FileName = table.Data.FileName;
    other.OpenFile();

    EXPECT_TRUE(table.Data.LockRecords(1, 1));
    EXPECT_FALSE(other.LockRecords(1, 1));
    EXPECT_TRUE(other.LockRecords(2, 2));
    // The first opener's lock on record 1 is enough to refuse the whole table.
    EXPECT_FALSE(other.LockTable());
    EXPECT_TRUE(other.LockSemaphore(1)); // semaphores are independent of records
    EXPECT_TRUE(table.Data.UnlockRecords(1, 1));
    EXPECT_TRUE(other.UnlockRecords(2, 2));
    EXPECT_TRUE(other.LockTable());
    // The other opener's table lock blocks any record, however high its number.
    EXPECT_FALSE(table.Data.LockRecords(5, 1'000'000'000));
    EXPECT_TRUE(other.UnlockTable());
    EXPECT_TRUE(table.Data.LockRecords(5, 1'000'000'000));
    EXPECT_TRUE(other.LockRecords(4, 4));
    // Record 4 is its own, but the range also touches 5, which the first opener has locked.
    EXPECT_FALSE(other.LockRecords(4, 5));
}
