/*
 * Checks that a table can collect its changes in a private copy and later apply or drop them.
 * Runners makes the changes. Other is a second dataset for the same table: it shows what is really
 * stored and also plays the other user whose changes collide. The usual course is
 * BeginCachedUpdates, some edits, a look at both datasets, and then ApplyCachedUpdates or
 * CancelCachedUpdates. The tests depend on the three records of CreateRunners and on Add, which
 * leaves the table at its first record.
 */
#include "EngineTables.h"
#include "tables/engine/KarteiRecord.h"

class KarteiCachedUpdates : public EngineTables {
protected:
    // Other can be opened only here, since the initializer of Runners must have created the table
    // before.
    KarteiCachedUpdates() { Other.Open(); }

    // Needs an open table that shows the record. If Locate fails, ASSERT_TRUE leaves only this
    // function, and the test goes on with the old name.
    static void Rename(TKarteiTable& table, int idNr, const QString& name) {
        ASSERT_TRUE(table.Locate("IdNr", idNr));
        table.Edit();
        table.FieldByName("Name").SetValue(name);
        table.Post();
    }
    // Reads through Other, so changes that are only in the cache of Runners don't appear. The
    // refresh fetches what Runners has stored meanwhile.
    std::string Stored() {
        Other.Refresh();
        return Rows(Other);
    }

    // Must stay before Other, because members are initialized in the order of their declaration.
    TKarteiTable& Runners = CreateRunners();
    TKarteiTable& Other = Table("Teiln");
};

// Starts with 2 and 3 after the deletion of 1. The cache then gets 5, 4 and 6, new names for 3 and
// 4, and loses 6 and 2, so that 3, 4 and 5 remain. It covers applying without a cache, which does
// nothing here, and changes to records that exist only in the cache.
TEST_F(KarteiCachedUpdates, NobodySeesThemBeforeTheyAreApplied) {
    Runners.ApplyCachedUpdates();
    Runners.Delete(); // so that the records have other positions in the copy
    Runners.Last();
    Runners.BeginCachedUpdates();
    EXPECT_EQ(Runners.FieldByName("IdNr").AsInteger(), 3);
    EXPECT_FALSE(Runners.CachedUpdatesModified());
    const TBookmark third = Runners.GetBookmark();
    Add(Runners, {{5, "Fünf"}, {4, "Vier"}, {6, "Sechs"}});
    Rename(Runners, 3, "Drei");
    Rename(Runners, 4, "Four");
    // The last record is 6, which was inserted into the cache and so never reaches the table. The
    // first one, deleted next, is 2, which is stored and must vanish from the table on applying.
    Runners.Last();
    Runners.Delete();
    Runners.First();
    Runners.Delete();
    Runners.GotoBookmark(third);
    EXPECT_EQ(Runners.FieldByName("Name").AsString(), "Drei");
    EXPECT_TRUE(Runners.CachedUpdatesModified());
    EXPECT_EQ(Rows(Runners), "3,Drei|4,Four|5,Fünf");
    EXPECT_EQ(Stored(), "2,Müller|3,Zimmermann");
    EXPECT_THROW(Runners.EmptyTable(), EDatabaseError);

    // The current record must survive the change from the copy back to the table, although its
    // number is new there.
    Runners.Locate("IdNr", 4);
    Runners.ApplyCachedUpdates();
    EXPECT_FALSE(Runners.CachingUpdates());
    EXPECT_EQ(Runners.FieldByName("Name").AsString(), "Four");
    EXPECT_EQ(Stored(), "3,Drei|4,Four|5,Fünf");
}

TEST_F(KarteiCachedUpdates, CancellingRefreshingAndClosingDropThem) {
    const std::function<void()> drops[] = {[&] { Runners.CancelCachedUpdates(); },
                                           [&] { Runners.Refresh(); },
                                           [&] { Runners.Close(), Runners.Open(); }};
    // The round is counted up within the body, so it is 1 for cancelling, 2 for refreshing and 3
    // for reopening. It also serves as the new name of record 2, which proves that Runners reads
    // the table again after each drop.
    for (int round = 0; const auto& drop : drops) {
        Runners.BeginCachedUpdates();
        Rename(Runners, 1, "Weg");
        Rename(Other, 2, QString::number(++round));
        drop();
        EXPECT_FALSE(Runners.CachedUpdatesModified());
        // Refreshing drops the changes but goes on caching, so the third round calls
        // BeginCachedUpdates while it is already on.
        EXPECT_EQ(Runners.CachingUpdates(), round == 2);
        EXPECT_EQ(Rows(Runners), "1,Meier|2," + std::to_string(round) + "|3,Zimmermann");
    }
}

TEST_F(KarteiCachedUpdates, TheErrorHandlerDecidesHowAConflictIsResolved) {
    // The conflict is in the second of three updates. The name of record 1 is thus always stored,
    // even if applying fails later, and record 3 shows whether applying went on: it does after
    // uaSkip, uaApplied and uaRetry, but not after uaFail and uaAbort.
    const std::tuple<TUpdateAction, int, std::string> cases[] = {{uaFail, 8708, "1,a|2,other|3,-"},
                                                                 {uaAbort, 0, "1,a|2,other|3,-"},
                                                                 {uaSkip, 0, "1,a|2,other|3,c"},
                                                                 {uaApplied, 0, "1,a|2,other|3,c"},
                                                                 {uaRetry, 0, "1,a|2,other+b|3,c"}};
    for (const auto& [answer, code, stored] : cases) {
        for (int i = 1; i <= 3; ++i) Rename(Runners, i, "");
        Runners.BeginCachedUpdates();
        for (int i = 1; i <= 3; ++i) Rename(Runners, i, QChar('a' + i - 1));
        // Other changes record 2 after Runners has made its copy, which causes the conflict.
        Other.Refresh();
        Rename(Other, 2, "other");
        int calls = 0;
        Runners.OnCachedUpdateError = [&](TKarteiDataSet& sender, TKarteiRecord& record,
                                          const std::exception&, TUpdateType type,
                                          TUpdateAction& action) {
            ++calls;
            EXPECT_EQ(std::pair(type, action), std::pair(utUpdate, uaFail));
            EXPECT_THROW(sender.Close(), EDatabaseError);
            TField& name = record.FieldByName("Name");
            // The old value is what the table holds now, the new one what was cached: \"other\"
            // and \"b\" give \"other+b\". Only uaRetry writes this text; the other answers leave
            // \"other\" in the table.
            name.SetValue(name.OldValue().toString() + "+" + name.AsString());
            action = answer;
        };
        EXPECT_EQ(CodeOf([&] { Runners.ApplyCachedUpdates(); }), code);
        EXPECT_EQ(calls, 1);
        // Caching ends with every answer, even if the update fails, so the next case can start
        // afresh.
        EXPECT_FALSE(Runners.CachingUpdates());
        EXPECT_EQ(Stored(), stored);
    }
}

// Of the records 1 to 5, the range admits 1 to 4, the filter removes 1 and the handler removes 4,
// so the copy holds 2 and 3.
TEST_F(KarteiCachedUpdates, FilterAndRangeAreSuspendedAndRestored) {
    Add(Runners, {{4, "Vier"}, {5, "Fünf"}});
    Runners.SetRange({1}, {4});
    Runners.SetFilter("IdNr > 1");
    Runners.SetOnFilterRecord([](TDataSet& runner, bool& accept) {
        accept = runner.FieldByName("Name").Value() != "Vier";
    });
    Runners.SetFiltered(true);
    Runners.BeginCachedUpdates();
    // The settings count only for choosing the records of the copy. In the copy they are off, so
    // record 0 and the new \"Vier\" stay visible, and the test can set a filter of its own.
    EXPECT_FALSE(Runners.Filtered() || Runners.Ranged() || !Runners.Filter().isEmpty());
    Runners.Refresh();
    Add(Runners, {{0, "Null"}});
    Rename(Runners, 3, "Vier");
    EXPECT_EQ(Rows(Runners), "0,Null|2,Müller|3,Vier");
    Runners.SetFilter("IdNr = 0");
    Runners.SetFiltered(true);
    EXPECT_EQ(Rows(Runners), "0,Null");

    Runners.ApplyCachedUpdates();
    EXPECT_EQ(Runners.Filter(), "IdNr > 1");
    // The old settings are back and replace the filter set meanwhile. Record 3 is now rejected by
    // the handler, and 0 lies outside the range.
    EXPECT_EQ(Rows(Runners), "2,Müller");
    Runners.SetFiltered(false);
    // Without filters the range still holds, which hides 0 and 5.
    EXPECT_EQ(Rows(Runners), "1,Meier|2,Müller|3,Vier|4,Vier");
}

// Other stands on record 1 when the copy is made, so the copy contains only this record. Moving
// the master has no effect until caching ends; then Runners follows it to record 3.
TEST_F(KarteiCachedUpdates, TheMasterIsIgnoredWhileUpdatesAreCached) {
    Runners.SetMasterFields("IdNr");
    Runners.SetMasterSource(&Other);
    std::vector<TField*> masterFields, detailFields;
    Runners.GetDetailLinkFields(masterFields, detailFields);
    EXPECT_EQ(masterFields, Other.FieldList("IdNr"));
    EXPECT_EQ(detailFields, Runners.FieldList("IdNr"));
    Runners.BeginCachedUpdates();
    Other.Last();
    EXPECT_EQ(Rows(Runners), "1,Meier");
    Runners.CancelCachedUpdates();
    EXPECT_EQ(Rows(Runners), "3,Zimmermann");
}

TEST_F(KarteiCachedUpdates, MemosAreStoredAndLaterIndexesCanBeUsed) {
    TKarteiTable& log = Create("Log", {{"Nr", ftInteger}, {"Text", ftMemo}});
    log.SetExclusive(true);
    log.Open();
    Add(log, {{2, "zwei"}});
    log.BeginCachedUpdates();
    // Nothing posts this edit explicitly. The expected \"2,two\" shows that adding the next record
    // does so.
    log.Edit();
    log.FieldByName("Text").SetValue("two");
    Add(log, {{1, "eins"}});
    log.ApplyCachedUpdates();
    EXPECT_EQ(Rows(log), "2,two|1,eins");

    TKarteiIndexDef index;
    index.Name = index.Fields = "Nr";
    log.AddIndex(index);
    log.BeginCachedUpdates();
    // The index was made after the table had been opened and cached once. It sorts the copy too,
    // and the choice remains after cancelling.
    log.SetIndexName("Nr");
    EXPECT_EQ(Rows(log), "1,eins|2,two");
    log.CancelCachedUpdates();
    EXPECT_EQ(Rows(log), "1,eins|2,two");
}

// Without record 1, the copy has 2 and 3 at the positions 1 and 2. GotoCurrent must find the same
// record in both directions, whatever its position.
TEST_F(KarteiCachedUpdates, GotoCurrentWorksBetweenTableAndCopy) {
    Runners.Delete();
    Runners.BeginCachedUpdates();
    Other.Refresh();
    Other.Last();
    Runners.GotoCurrent(Other);
    EXPECT_EQ(Runners.FieldByName("IdNr").AsInteger(), 3);
    Runners.SetRecNo(1);
    Other.GotoCurrent(Runners);
    EXPECT_EQ(Other.FieldByName("IdNr").AsInteger(), 2);
}

// The object and its dataset refer to each other. Giving the object to a second dataset must
// release the first, and a dataset that is destroyed must clear the reference to itself, or Served
// would dangle.
TEST_F(KarteiCachedUpdates, AnUpdateObjectServesOneDataSet) {
    struct TObject : TKarteiDataSetUpdateObject {
        TKarteiDataSet* DataSet() const override { return Served; }
        void SetDataSet(TKarteiDataSet* dataSet) override { Served = dataSet; }
        TKarteiDataSet* Served = nullptr;
    } object;
    Runners.SetUpdateObject(&object);
    {
        TKarteiTable next;
        next.SetUpdateObject(&object);
        EXPECT_EQ(object.Served, &next);
        EXPECT_EQ(Runners.UpdateObject(), nullptr);
    }
    EXPECT_EQ(object.Served, nullptr);
}
