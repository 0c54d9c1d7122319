/*
 * Checks how a table finds records by key, range, filter and lookup, and what happens to the
 * active record meanwhile. The tests start from the same six records, whose order depends on the
 * chosen index, and name the records by their Nr. Keys and ranges refer to the fields of the
 * current index, so the index is chosen first. The last tests call searches and closings from
 * inside a filter handler, where some of them must be refused.
 */
#include "EngineTables.h"

class KarteiTableSearch : public EngineTables {
protected:
    // KatNr, Jahr and Name have indexes of every kind. Nr identifies the records.
    TKarteiTable& CreateSorted() {
        // The orders by Nr are: Auf 6 1 3 4 2 5, Ab the exact reverse, Gemischt 6 3 1 2 4 5
        // because just Jahr descends, and Name 6 2 1 3 5 4. The empty values of record 6 sort
        // first. Records 3 and 5 have equal names without case and stay in the order they were
        // added.
        TKarteiTable& table = Create(
            "Teiln",
            {{"Nr", ftInteger}, {"KatNr", ftInteger}, {"Jahr", ftSmallint}, {"Name", ftString, 20}},
            {{"Auf", "KatNr;Jahr"},
             {"Ab", "KatNr;Jahr", ixDescending},
             {"Gemischt", "KatNr;Jahr", {}, "Jahr"},
             {"Name", "Name", ixCaseInsensitive}});
        table.Open();
        Add(table, {{1, 10, 80, "Meier"},
                    {2, 20, 80, "Huber"},
                    {3, 10, 90, "müller"},
                    {4, 20, 70, "Zbinden"},
                    {5, 30, 75, "Müller"},
                    {6, QVariant(), 75, QVariant()}});
        return table;
    }
    static int Nr(TKarteiTable& table) { return table.FieldByName("Nr").AsInteger(); }
};

TEST_F(KarteiTableSearch, FindsKeys) {
    TKarteiTable& table = CreateSorted();
    struct TKeyCase {
        const char* Index;
        QVariantList Key;
        int Found; // Nr of the record found, or 0
        // Nr of the record where GotoNearest lands: the match, else the next record in index
        // order, else the last one.
        int Nearest;
    };
    // With {20, 75}, Auf passes 4 (year 70) and stops at 2 (year 80), while Ab passes 2 and stops
    // at 4. The key 99 lies behind the last record of Auf but before the first of Ab, and both
    // happen to be record 5. A key with fewer values than the index has fields compares just the
    // leading fields.
    const TKeyCase cases[] = {
        {"Auf", {10}, 1, 1},          {"Auf", {20}, 4, 4},        {"Auf", {20, 80}, 2, 2},
        {"Auf", {20, 75}, 0, 2},      {"Auf", {11}, 0, 4},        {"Auf", {99}, 0, 5},
        {"Auf", {QVariant()}, 6, 6},  {"Ab", {20}, 2, 2},         {"Ab", {20, 75}, 0, 4},
        {"Ab", {25}, 0, 2},           {"Ab", {99}, 0, 5},         {"Gemischt", {10}, 3, 3},
        {"Gemischt", {10, 85}, 0, 1}, {"Name", {"MÜLLER"}, 3, 3}, {"Name", {"mul"}, 0, 3},
    };
    for (const TKeyCase& c : cases) {
        SCOPED_TRACE(c.Index + (" " + ValueAsText(c.Key.last()).toStdString()));
        table.SetIndexName(c.Index);
        // Starts from a record that is not the match in these cases, so that a successful search
        // visibly moves and a failed one visibly stays.
        table.Last();
        const int last = Nr(table);
        EXPECT_EQ(table.FindKey(c.Key), c.Found != 0);
        EXPECT_EQ(Nr(table), c.Found ? c.Found : last);
        // Uses the key that FindKey has just stored, even if FindKey found nothing.
        table.GotoNearest();
        EXPECT_EQ(Nr(table), c.Nearest);
    }
}

TEST_F(KarteiTableSearch, ShowsRanges) {
    TKarteiTable& table = CreateSorted();
    struct TRangeCase {
        const char* Index;
        QVariantList Start;
        QVariantList End;
        const char* Shown;
    };
    // An empty list leaves that side open, so {} to {10} includes the empty key of record 6. Start
    // and end follow the index order: in Ab, {10} to {20} is empty. In Gemischt, {10, 85} to {20,
    // 75} skips 3 (year 90) and stops before 4 (year 70), which leaves 1 and 2.
    const TRangeCase cases[] = {
        {"Auf", {10}, {20}, "1 3 4 2"},
        {"Auf", {10, 85}, {20}, "3 4 2"},
        {"Auf", {10}, {20, 75}, "1 3 4"},
        {"Auf", {20, 70}, {20, 70}, "4"},
        {"Auf", {21}, {29}, ""},
        {"Auf", {20}, {}, "4 2 5"},
        {"Auf", {}, {10}, "6 1 3"},
        {"Auf", {20}, {10}, ""},
        {"Ab", {20}, {10}, "2 4 3 1"},
        {"Ab", {10}, {20}, ""},
        {"Gemischt", {10}, {20}, "3 1 2 4"},
        {"Gemischt", {10, 85}, {20, 75}, "1 2"},
        {"Name", {"I"}, {"MÜLLER"}, "1 3 5"},
        {"Name", {}, {}, "6 2 1 3 5 4"},
    };
    for (const TRangeCase& c : cases) {
        SCOPED_TRACE(c.Index + std::string(" ") + c.Shown);
        table.SetIndexName(c.Index);
        table.SetRange(c.Start, c.End);
        EXPECT_EQ(Column(table, "Nr"), c.Shown);
        EXPECT_EQ(table.IsEmpty(), std::string(c.Shown).empty());
        EXPECT_TRUE(table.Bof());
    }
    // The index is still Name from the last case. The range holds records 2 and 1, and the filter
    // then leaves 1, so both apply together.
    table.SetRange({"Huber"}, {"Meier"});
    table.SetFilter("KatNr=10");
    table.SetFiltered(true);
    EXPECT_EQ(Column(table, "Nr"), "1");
    table.SetFiltered(false);
    table.Last();
    table.CancelRange();
    EXPECT_FALSE(table.Ranged());
    // CancelRange keeps the active record, which was the last one in the range.
    EXPECT_EQ(Nr(table), 1);
    table.SetRange({"Huber"}, {"Meier"});
    // Another index drops the range, since its values belong to the fields of the old index.
    table.SetIndexName("Auf");
    EXPECT_EQ(table.RecordCount(), 6);
}

TEST_F(KarteiTableSearch, ASearchKeyCanBeEditedFieldByField) {
    TKarteiTable& table = CreateSorted();
    table.SetIndexName("Auf");
    // The count belongs to a key being edited, so it is refused while browsing.
    EXPECT_NE(ErrorOf([&] { table.SetKeyFieldCount(1); }), "");
    TField& katNr = table.FieldByName("KatNr");

    // From here to GotoKey the fields hold the search key instead of the record.
    table.SetKey();
    katNr.SetValue(20);
    EXPECT_EQ(ErrorOf([&] { table.FieldByName("Nr").SetValue(1); }),
              "Field 'Nr' is not in the current index");
    EXPECT_FALSE(table.GotoKey()); // the key has no year
    // After the search the field shows the record again, not the 20 of the key.
    EXPECT_EQ(katNr.AsInteger(), 10);
    // EditKey keeps the 20 entered before. With a field count of 1 the missing year no longer
    // matters, and the first record with 20 is 4.
    table.EditKey();
    table.SetKeyFieldCount(1);
    EXPECT_TRUE(table.GotoKey());
    EXPECT_EQ(Nr(table), 4);
    table.EditKey();
    katNr.SetValue(30);
    // Cancel drops the 30. With it, GotoKey would go to record 5.
    table.Cancel();
    EXPECT_TRUE(table.GotoKey());
    EXPECT_EQ(Nr(table), 4);

    table.SetRangeStart();
    katNr.SetValue(20);
    table.SetRangeEnd();
    katNr.SetValue(30);
    // Without this the end would be 30 with an empty year, which sorts before record 5 (30, 75).
    table.SetKeyFieldCount(1);
    table.ApplyRange();
    EXPECT_EQ(Column(table, "Nr"), "4 2 5");
    table.Next();
    table.ApplyRange(); // the same range again
    // Applying an unchanged range keeps the active record instead of going back to the first.
    EXPECT_EQ(Nr(table), 2);
    // The end keeps its field count of 1, so 20 still includes both records of that category.
    table.EditRangeEnd();
    katNr.SetValue(20);
    table.ApplyRange();
    EXPECT_EQ(Column(table, "Nr"), "4 2");

    table.SetKey();
    // Closing is allowed in the middle of entering a key, and the range does not survive it.
    table.Close();
    table.Open();
    EXPECT_FALSE(table.Ranged());

    table.SetIndexName({}); // the order of the record IDs
    EXPECT_EQ(ErrorOf([&] { table.FindKey({1}); }), "No fields defined for the current index");
    EXPECT_EQ(ErrorOf([&] { table.IndexFields(0); }), "Cannot access index field 'RecordID'");
    EXPECT_EQ(ErrorOf([&] { table.IndexFields(1); }), "Field index out of range");
}

TEST_F(KarteiTableSearch, FindFirstAndLastUseTheFilterEvenIfItIsOff) {
    TKarteiTable& table = CreateSorted();
    table.SetFilter("KatNr=20");
    // The expression leaves 2 and 4, and the handler rejects 4, so record 2 is the single match.
    table.SetOnFilterRecord(
        [](TDataSet& t, bool& accept) { accept = t.FieldByName("Name").AsString() != "Zbinden"; });
    for (const bool isFiltered : {false, true}) {
        table.SetFiltered(isFiltered);
        const int count = table.RecordCount();
        // Unfiltered, this goes to record 1, so FindLast really has to move.
        table.First();
        EXPECT_TRUE(table.FindLast());
        EXPECT_EQ(Nr(table), 2);
        EXPECT_FALSE(table.FindNext());
        EXPECT_FALSE(table.FindPrior());
        EXPECT_TRUE(table.FindFirst());
        EXPECT_EQ(Nr(table), 2);
        // The searches switch the filter on just for themselves: the count stays 6 without the
        // filter and 1 with it.
        EXPECT_EQ(table.RecordCount(), count);
        EXPECT_EQ(table.Filtered(), isFiltered);
    }
    EXPECT_EQ(table.FilterOptimizeLevel(), foPartial);
    table.SetFiltered(false);
    // While the filter is off, a wrong expression is accepted and fails at the first search. The
    // table must still show its six records afterwards.
    table.SetFilter("KatNr==");
    EXPECT_EQ(CodeOf([&] { table.FindFirst(); }), kartei::KARTEI_INVALIDFILTER);
    EXPECT_EQ(table.RecordCount(), 6);
}

// Lookups by other tables, readers and the table's own searches must not move the active record.
TEST_F(KarteiTableSearch, SearchesDoNotMoveTheCurrentRecord) {
    TKarteiTable& table = CreateSorted();
    table.SetIndexName("Name");
    table.First();
    std::string seen;
    for (; !table.Eof(); table.Next()) {
        EXPECT_EQ(table.Lookup("Nr", 5, "KatNr"), 30);
        EXPECT_EQ(table.Lookup("Nr", 99, "KatNr"), QVariant());
        EXPECT_FALSE(table.Locate("Name", "Niemand"));
        table.Edit();
        // Jahr is not part of the index Name, so the walk does not change the order. Column reads
        // the whole table while this edit is pending, and Post must still write to the right
        // record.
        table.FieldByName("Jahr").SetValue(table.RecNo());
        EXPECT_EQ(Column(table, "Nr"), "6 2 1 3 5 4");
        table.Post();
        seen += std::to_string(Nr(table));
    }
    EXPECT_EQ(seen, "621354");
    EXPECT_EQ(Column(table, "Jahr"), "1 2 3 4 5 6");
}

TEST_F(KarteiTableSearch, AFilterMaySearchTheSameFile) {
    TKarteiTable& table = CreateSorted();
    TKarteiTable& other = Table("Teiln");
    other.Open();
    // Record 1 has KatNr 10, so records 1 and 3 pass. The second table has its own position and
    // may search while the first one filters.
    table.SetOnFilterRecord([&](TDataSet& t, bool& accept) {
        accept = other.Lookup("Nr", 1, "KatNr") == t.FieldByName("KatNr").Value();
    });
    table.SetFiltered(true);
    EXPECT_EQ(Column(table, "Nr"), "1 3");

    std::string error;
    // The filter is on, so setting the handler runs it at once, and the error is already there on
    // the next line. The handler leaves accept as it is, which lets the six records pass.
    table.SetOnFilterRecord(
        [&](TDataSet& t, bool&) { error = ErrorOf([&] { t.Lookup("Nr", 1, "KatNr"); }); });
    EXPECT_EQ(error, "Ein Filter kann die eigene Tabelle nicht durchsuchen");
    EXPECT_EQ(table.RecordCount(), 6);
}

TEST_F(KarteiTableSearch, AFilterCannotCloseItsOwnTable) {
    TKarteiTable& table = CreateSorted();
    const std::function<void()> closings[] = {
        [&] { table.Session().Close(); },
        [&] { table.Database()->Close(); },
        [&] { GetDefaultEngine().SetActive(false); },
    };
    // Switched on before the handlers are set, so that setting one filters immediately.
    table.SetFiltered(true);
    for (const auto& close : closings) {
        std::string error;
        table.SetOnFilterRecord([&](TDataSet& t, bool& accept) {
            // The refused closing leaves the table usable, and the filter goes on to its result.
            error = ErrorOf(close);
            accept = t.FieldByName("KatNr").AsInteger() == 20;
        });
        EXPECT_NE(error, "");
        EXPECT_EQ(Column(table, "Nr"), "2 4");
        // The handler refers to the local variable error, so it must be removed before the loop
        // body ends.
        table.SetOnFilterRecord({});
    }
    table.Session().Close();
    EXPECT_FALSE(table.Active());
}
