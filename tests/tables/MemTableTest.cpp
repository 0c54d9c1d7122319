/*
 * Runs the shared dataset tests on TMemTable and adds those that concern records held in memory.
 * These cover numbering and records across Close and Open, bookmarks after emptying, text outside
 * the code page, and sorting a large table.
 */
#include "tables/memory/MemTable.h"

#include "support/tables/DatasetContract.h"
#include "tables/dataset/RecordReader.h"

static std::unique_ptr<TDataSet> MakeMemTable(const std::vector<TFieldDef>& fields,
                                              const std::vector<TMemIndex>& indexes) {
    auto table = std::make_unique<TMemTable>("Liste", fields);
    for (const TMemIndex& index : indexes) table->AddIndex(index);
    return table;
}

INSTANTIATE_TEST_SUITE_P(Memory, DatasetContract, testing::Values(MakeMemTable));

TEST(MemTable, KeepsItsRecordsUntilEmptied) {
    TMemTable table("Liste", {{"Nr", ftAutoInc}, {"Name", ftString, 10}});
    table.Open();
    AddRecord(table, {QVariant(), "a"});
    AddRecord(table, {7, "b"});
    // A null Nr takes the next number. The 7 given by hand moves the counter on, so this record
    // gets 8 and not 2.
    AddRecord(table, {QVariant(), "c"});
    table.Close();
    table.Open();
    EXPECT_EQ(Column(table, "Nr"), "1 7 8");

    const TBookmark first = table.GetBookmark();
    table.EmptyTable();
    EXPECT_TRUE(table.Eof());
    // The new record takes the place of the old first one, and the old bookmark must still not fit
    // it.
    AddRecord(table, {QVariant(), "d"});
    EXPECT_FALSE(table.BookmarkValid(first));
    EXPECT_EQ(table.RecordCount(), 1);
}

// Both names have five letters. If unknown letters all became the same substitute, the names would
// be equal and Locate would stop at record 1.
TEST(MemTable, DistinguishesLettersOutsideTheCodePage) {
    TMemTable table("Liste", {{"Name", ftString, 20}});
    table.Open();
    AddRecord(table, {"Ελένη"});
    AddRecord(table, {"Νίκος"});
    EXPECT_TRUE(table.Locate("Name", "Νίκος"));
    EXPECT_EQ(table.RecNo(), 2);
}

TEST(MemTable, HoldsManyRecords) {
    constexpr int count = 50000;
    TMemTable table("Liste", {{"IdNr", ftInteger}, {"Name", ftString, 24}, {"Jgg", ftSmallint}});
    table.Open();
    TField& idNr = table.FieldByName("IdNr");
    TField& name = table.FieldByName("Name");
    TField& jgg = table.FieldByName("Jgg");
    for (int i = 0; i < count; ++i) {
        table.Append();
        idNr.SetValue(i);
        // 7919 and 5000 have no common factor, so each run of 5000 records holds every number once
        // in mixed order, and each name occurs ten times.
        name.SetValue(QString("Läufer %1").arg(i * 7919 % 5000));
        jgg.SetValue(1940 + i % 70);
        table.Post();
    }
    table.SetIndexFieldNames("Name;Jgg");
    int walked = 0;
    QString last;
    for (table.First(); !table.Eof(); table.Next()) {
        const QString next = name.AsString();
        // Counts the steps that do not go backwards; equal names are fine. The total reaches count
        // only if no record is missing and none is out of order.
        walked += last <= next;
        last = next;
    }
    EXPECT_EQ(walked, count);
}
