/*
 * Checks a table component against real files and tables in memory: its name and access modes, the
 * values it stores, operations on whole tables, its ties to the database and session, and its
 * state after failures. The tests typically create a small table, change it, and compare whole
 * columns as text, where "-" stands for an empty value. Many reopen the table, so that the result
 * comes from storage and not from the component. Names, modes and many whole-table operations
 * depend on whether the table is open and whether it is exclusive, so the order of Close, Set and
 * Open matters.
 */
#include "EngineTables.h"
#include "support/engine/DiskLimit.h"

#include <QDir>

using testing::ElementsAre;

class KarteiTable : public EngineTables {};

TEST_F(KarteiTable, IsNamedByFolderAndName) {
    CreateRunners().Close();
    TKarteiTable table;
    EXPECT_EQ(ErrorOf([&] { table.Open(); }), "Missing table name");
    EXPECT_FALSE(table.Exists());
    // A full path is split at its last separator into the database name and the table name.
    // Backslashes and a different case still lead to the file created as Teiln.
    table.SetTableName(Path("teiln.dat").replace('/', '\\'));
    EXPECT_EQ(table.DatabaseName(), Path());
    EXPECT_EQ(table.TableName(), "teiln.dat");
    EXPECT_TRUE(table.Exists());
    table.Open();
    EXPECT_EQ(table.FullTableName(), Path("teiln.dat"));
    EXPECT_EQ(table.RecordCount(), 3);
    EXPECT_EQ(table.Database()->Directory() + "/", Path());

    // An open table refuses a new folder, a new access mode and its own deletion.
    EXPECT_NE(ErrorOf([&] { table.SetDatabaseName("Memory"); }), "");
    EXPECT_NE(ErrorOf([&] { table.SetExclusive(true); }), "");
    EXPECT_NE(ErrorOf([&] { table.SetReadOnly(true); }), "");
    EXPECT_NE(ErrorOf([&] { table.DeleteTable(); }), "");
    // Setting the unchanged name is allowed even while the table is open.
    table.SetTableName("teiln.dat"); // the same name
    table.Close();
    EXPECT_EQ(table.Database(), nullptr);
    table.SetTableName("KatNr");
    EXPECT_FALSE(table.Exists());
    // The failed opening must not leave the table half open or attached to a database.
    EXPECT_EQ(CodeOf([&] { table.Open(); }), kartei::KARTEI_OSENOENT);
    EXPECT_FALSE(table.Active());
    EXPECT_EQ(table.Database(), nullptr);
}

TEST_F(KarteiTable, AnExclusiveTableAdmitsNobodyElse) {
    TKarteiTable& table = CreateRunners();
    TKarteiTable& other = Table("TEILN");
    // Exclusive access fails in both directions: it is refused while another table has the file
    // open, and once granted it keeps the others out.
    other.SetExclusive(true);
    EXPECT_EQ(CodeOf([&] { other.Open(); }), kartei::KARTEI_OSEACCES);
    table.Close();
    other.Open();
    EXPECT_EQ(CodeOf([&] { table.Open(); }), kartei::KARTEI_OSEACCES);
}

TEST_F(KarteiTable, ReadOnlyRefusesChanges) {
    TKarteiTable& table = CreateRunners();
    table.Close();
    table.SetReadOnly(true);
    table.Open();
    EXPECT_EQ(ErrorOf([&] { table.Edit(); }),
              "Eine Datenmenge, die nur zum Lesen ist, kann nicht geändert werden");
    table.Close();
    table.SetReadOnly(false);
    table.Open();
    // The same call as above now succeeds; an exception here would fail the test.
    table.Edit();
}

// --- Values ---

TEST_F(KarteiTable, KeepsValuesOfEveryTypeInItsFile) {
    const QDateTime time(QDate(2024, 2, 29), QTime(23, 59, 59, 999));
    const QString umlauts = QString("Zürich").repeated(4);
    // Written and Read differ where the field type changes the value.
    struct TValueCase {
        TFieldDef Field;
        QVariant Written;
        QVariant Read;
    };
    // Text is cut to the field size: 24 characters become 23 in Kurz. A letter that cannot be
    // stored is replaced, here ř by r. Fixed text keeps its own spaces and is not filled up to 6.
    // The decimal field rounds -12.345 to two places, Bytes fills up with zeros, and VarBytes
    // keeps its length. The large integer has one digit more precision than a double can hold, so
    // a detour through a double would show.
    const TValueCase cases[] = {
        {{"Text", ftString, 24}, umlauts, umlauts},
        {{"Kurz", ftString, 23}, umlauts, umlauts.left(23)},
        {{"Fremd", ftString, 20}, "Dvořák", "Dvorák"},
        {{"Fest", ftFixedChar, 6}, "ab  ", "ab  "},
        {{"Guid", ftGuid, 38}, "{0}", "{0}"},
        {{"Klein", ftSmallint}, -32768, -32768},
        {{"Zahl", ftInteger}, 360000001, 360000001},
        {{"Wort", ftWord}, 65535, 65535},
        {{"Gross", ftLargeint}, Q_INT64_C(-9007199254740993), Q_INT64_C(-9007199254740993)},
        {{"Komma", ftFloat}, -0.1, -0.1},
        {{"Betrag", ftCurrency}, 12.35, 12.35},
        {{"Dezimal", ftBCD, 2}, -12.345, -12.35},
        {{"Nein", ftBoolean}, false, false},
        {{"Datum", ftDate}, time.date(), time.date()},
        {{"Uhr", ftTime}, time.time(), time.time()},
        {{"Zeit", ftDateTime}, time, time},
        {{"Bytes", ftBytes, 3}, QByteArray("\1\0", 2), QByteArray("\1\0\0", 3)},
        {{"VarBytes", ftVarBytes, 8}, QByteArray("\0\1\2", 3), QByteArray("\0\1\2", 3)},
        {{"Memo", ftMemo}, umlauts.repeated(500), umlauts.repeated(500)},
        {{"Bild", ftGraphic}, QByteArray(3000, '\0'), QByteArray(3000, '\0')},
        {{"Blob", ftBlob}, QByteArray("x"), QByteArray("x")},
    };
    // Nr comes first, so fields[i] belongs to cases[i - 1] in the checks below.
    std::vector<TFieldDef> fields = {{"Nr", ftAutoInc}};
    for (const TValueCase& c : cases) fields.push_back(c.Field);
    TKarteiTable& table = Create("Typen", fields);
    table.Open();
    table.Append();
    for (const TValueCase& c : cases) table.FieldByName(c.Field.Name).SetValue(c.Written);
    table.Post();
    EXPECT_EQ(table.FieldByName("Nr").AsInteger(), 1);
    // The second record stays empty, to check that empty values are read as null and not as 0 or
    // "".
    table.Append();
    table.Post();
    // Closing and opening again makes sure that the values come from the file.
    table.Close();

    table.Open();
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const TField& field = table.Fields(static_cast<int>(i));
        EXPECT_EQ(field.DataType(), fields[i].DataType);
        EXPECT_EQ(field.Size(), fields[i].Size) << field.FieldName().toStdString();
        if (i > 0) {
            EXPECT_EQ(field.Value(), cases[i - 1].Read) << field.FieldName().toStdString();
        }
    }
    table.Next();
    // The number was given to the empty record as well.
    EXPECT_EQ(table.Fields(0).Value(), 2);
    for (int i = 1; i < table.FieldCount(); ++i) EXPECT_TRUE(table.Fields(i).IsNull());
}

TEST_F(KarteiTable, BlobsAreStoredWithTheirRecord) {
    // Nr is required, which is used below to make a post fail.
    TKarteiTable& table = Create("Log", {{"Nr", ftInteger, 0, true}, {"Text", ftMemo}});
    table.Open();
    Add(table, {{1, "eins"}, {2, QVariant()}});
    TField& text = table.FieldByName("Text");

    table.Edit();
    text.SetValue("anders");
    EXPECT_EQ(text.AsString(), "anders");
    // During an edit the field gives the new text, while OldValue still gives the stored one.
    EXPECT_EQ(text.OldValue(), "eins");
    EXPECT_EQ(Column(table, "Text"), "eins -"); // reading other records changes nothing
    table.Cancel();
    EXPECT_EQ(text.AsString(), "eins");

    table.Edit();
    // The long text must survive the failed post, so that the user can correct Nr and post again
    // without entering it anew.
    text.SetValue(QString("lang").repeated(1000));
    table.FieldByName("Nr").Clear();
    EXPECT_THROW(table.Post(), EDatabaseError);
    EXPECT_EQ(text.AsString().size(), 4000);
    table.FieldByName("Nr").SetValue(7);
    table.Post();
    EXPECT_EQ(text.AsString().size(), 4000);
    table.Edit();
    text.Clear();
    // Moving to another record posts the pending edit, so the cleared text is stored without a
    // call of Post.
    table.Next();
    table.Edit();
    text.SetValue("zwei");
    table.Post();
    EXPECT_EQ(Column(table, "Text"), "- zwei");
}

TEST_F(KarteiTable, ANewRecordCanBeACopy) {
    TKarteiTable& table =
        Create("Log", {{"Nr", ftAutoInc}, {"Name", ftString, 9}, {"Text", ftMemo}});
    table.CopyOnAppend = true;
    table.Open();
    // A number given explicitly is kept, and the next automatic one continues from it: 5, then 6.
    Add(table, {{5, "Meier", "eins"}});
    // The copy takes Name and Text from the active record but gets its own Nr. Name is then
    // replaced, and Text stays as copied.
    table.Append();
    table.FieldByName("Name").SetValue("Huber");
    table.Post();
    EXPECT_EQ(Column(table, "Nr") + Column(table, "Name") + Column(table, "Text"),
              "5 6Meier Hubereins eins");
}

// --- Whole tables ---

TEST_F(KarteiTable, IsCreatedFromDefinitions) {
    const std::vector<TFieldDef> fields = {{"IdNr", ftInteger}, {"Name", ftString, 20}};
    TKarteiTable& table =
        Create("Teiln", fields, {{"Name", "Name"}, {"Nr", "IdNr", ixPrimary | ixUnique}});
    // The primary index is listed with an empty name although it was defined as "Nr", and it comes
    // first although it was defined second.
    EXPECT_EQ(table.GetIndexNames(), QStringList({"", "Name"}));
    EXPECT_TRUE(table.IndexDefs()[0].Options().testFlag(ixPrimary));
    EXPECT_EQ(CodeOf([&] { table.CreateTable(); }), kartei::KARTEI_TABLEEXISTS);
    EXPECT_EQ(ErrorOf([&] {
                  Create("Zwei", fields, {{"A", "IdNr", ixPrimary}, {"B", "Name", ixPrimary}});
              }),
              "Only one primary index allowed per table");

    TKarteiTable& copy = Table("Kopie");
    // Just the fields are taken over; the copy gets no indexes.
    for (const TKarteiFieldDef& field : table.FieldDefs()) copy.FieldDefs().Add(field);
    copy.CreateTable({.LocaleID = 1036,
                      .UserMajorVersion = 12,
                      .UserMinorVersion = 3,
                      .Encrypted = true,
                      .Password = "geheim",
                      .Description = "Läufer",
                      .IndexPageSize = 8192,
                      .BlobBlockSize = 1024,
                      .LastAutoIncValue = 7});
    // The properties must be readable from a closed table and from an open one, with the same
    // results.
    for (const bool isOpen : {false, true}) {
        Session.AddPassword("geheim");
        if (isOpen) copy.Open();
        EXPECT_EQ(copy.LocaleID(), 1036);
        // Both numbers in one check: 12 * 10 + 3 = 123.
        EXPECT_EQ(copy.UserMajorVersion() * 10 + copy.UserMinorVersion(), 123);
        EXPECT_TRUE(copy.Encrypted());
        EXPECT_EQ(copy.Password(), "geheim");
        EXPECT_EQ(copy.Description(), "Läufer");
        EXPECT_EQ(copy.IndexPageSize() + copy.BlobBlockSize(), 9216);
        EXPECT_EQ(copy.LastAutoIncValue(), 7);
        // Allows a minute between creating the table and reading the clock.
        EXPECT_LT(std::abs(copy.LastUpdated().secsTo(QDateTime::currentDateTime())), 60);
        // Reading the properties must neither open nor close the table.
        EXPECT_EQ(copy.Active(), isOpen);
    }
}

// A window creates a table in memory like this, with the fields of a table on the disk.
TEST_F(KarteiTable, IsCreatedLikeAnother) {
    TKarteiTable& table = CreateRunners();
    // The names can be changed on a closed table only. The field definitions read from the disk
    // table stay in the component, so CreateTable needs no new ones.
    table.Close();
    table.SetDatabaseName("Memory");
    table.SetTableName("Teiln123");
    table.CreateTable();
    table.Open();
    EXPECT_EQ(table.FieldCount(), 2);
    EXPECT_EQ(table.RecordCount(), 0);
    AddRecord(table, {1, "Meier"});
    table.Close();
    // A table in memory keeps its records when it is closed; it goes away with DeleteTable.
    table.Open();
    EXPECT_EQ(table.RecordCount(), 1);
    table.Close();
    table.DeleteTable();
    EXPECT_FALSE(table.Exists());
}

TEST_F(KarteiTable, IsCopiedRenamedEmptiedAndDeleted) {
    TKarteiTable& table = CreateRunners();
    // Goes to record 2, to show that copying does not move the active record.
    table.Next();
    std::vector<int> progress;
    table.OnCopyProgress = [&](TKarteiTable&, int percent) { progress.push_back(percent); };
    table.CopyTable(Path(), "Kopie");
    EXPECT_EQ(progress.back(), 100);
    EXPECT_EQ(table.FieldByName("IdNr").AsInteger(), 2);

    TKarteiTable& copy = Table("Kopie");
    // The component takes over the new name, so the calls below work on the renamed table.
    copy.RenameTable("Neu");
    EXPECT_EQ(copy.TableName(), "Neu");
    copy.OptimizeTable("Name");
    copy.Open();
    copy.SetIndexName("Name");
    EXPECT_EQ(Column(copy, "Name"), "Meier Müller Zimmermann");
    // An open table must be exclusive to be emptied. A closed one can be emptied directly, as the
    // next lines show.
    EXPECT_EQ(CodeOf([&] { copy.EmptyTable(); }), kartei::KARTEI_NEEDEXCLACCESS);
    copy.Close();
    copy.EmptyTable();
    copy.SetExclusive(true);
    copy.Open();
    EXPECT_EQ(copy.RecordCount(), 0);
    AddRecord(copy, {1, "Meier"});
    copy.EmptyTable();
    EXPECT_TRUE(copy.IsEmpty());
    copy.Close();
    copy.DeleteTable();
    EXPECT_FALSE(copy.Exists());
    // Emptying and deleting the copy has left the source alone.
    EXPECT_EQ(table.RecordCount(), 3);
}

TEST_F(KarteiTable, ACopyInMemoryIgnoresLaterChanges) {
    TKarteiTable& table = Create("Log", {{"Nr", ftInteger}, {"Text", ftMemo}});
    TKarteiIndexDef index;
    index.Name = index.Fields = "Nr";
    table.AddIndex(index);
    table.Open();
    Add(table, {{2, QString("lang").repeated(1000)}, {1, "eins"}});
    // Through a server the copy in memory is refused, and the rest of the test does not apply.
    if (kartei::TestDatabase::ThroughServer) {
        EXPECT_ANY_THROW(table.CopyToMemory("Stand"));
        return;
    }
    table.CopyToMemory("Stand");
    // Changes the source after the copy; the checks below must still find the old texts.
    table.Edit();
    table.FieldByName("Text").SetValue("anders");
    table.Post();
    table.Close();

    TKarteiTable copy("Memory", "Stand");
    // The index was copied too, or this name would not work.
    copy.SetIndexName("Nr");
    copy.Open();
    // The text "eins", a space and the 4000 characters of the long text make 4005.
    EXPECT_EQ(Column(copy, "Text").size(), 4005);
    EXPECT_TRUE(copy.Locate("Nr", 1));
    EXPECT_EQ(copy.FieldByName("Text").AsString(), "eins");
    copy.Close();
    // The copy would otherwise stay in memory beyond this component.
    copy.DeleteTable();
    EXPECT_FALSE(copy.Exists());
}

TEST_F(KarteiTable, IndexesCanBeAddedAndDeleted) {
    TKarteiTable& table = CreateRunners();
    TKarteiIndexDef index;
    index.Name = "Rueckwaerts";
    index.Fields = "Name;IdNr";
    index.SetDescFields("Name");
    // CreateRunners leaves the table open and shared, and a new index needs exclusive access. On
    // the closed table below it works.
    EXPECT_EQ(CodeOf([&] { table.AddIndex(index); }), kartei::KARTEI_NEEDEXCLACCESS);
    table.Close();
    table.AddIndex(index);
    table.SetExclusive(true);
    table.SetIndexName("Rueckwaerts");
    table.Open();
    EXPECT_EQ(Column(table, "IdNr"), "3 2 1");
    table.Next();
    // Deleting an index that is not in use changes neither the order nor the active record.
    table.DeleteIndex("Name");
    EXPECT_EQ(Column(table, "IdNr"), "3 2 1");
    EXPECT_EQ(table.FieldByName("IdNr").AsInteger(), 2);
    // Deleting the index in use returns the table to the order of its records. The case of the
    // name does not matter.
    table.DeleteIndex("rueckwaerts");
    EXPECT_EQ(table.IndexName(), "");
    EXPECT_EQ(Column(table, "IdNr"), "1 2 3");
    EXPECT_EQ(table.GetIndexNames(), QStringList(""));

    // A second Meier makes a unique index on Name impossible.
    AddRecord(table, {4, "Meier"});
    index.Name = index.Fields = "Name";
    index.SetOptions(ixUnique);
    EXPECT_EQ(CodeOf([&] { table.AddIndex(index); }), kartei::KARTEI_KEYVIOL);
    // The failed attempt must not cost a record.
    EXPECT_EQ(table.RecordCount(), 4);
    QString lost;
    // With a handler, the same call succeeds and drops the duplicate instead of failing, so 3 of
    // the 4 records remain. The text joins the number of the cause, 1, and the context, here
    // "Name".
    table.OnDataLost = [&](TKarteiTable&, TDataLossCause cause, const QString& context, bool&,
                           bool&) { lost = QString::number(cause) + context; };
    table.AddIndex(index);
    EXPECT_EQ(lost, "1Name");
    table.DeleteAllIndexes();
    EXPECT_EQ(table.GetIndexNames(), QStringList(""));
    EXPECT_EQ(table.RecordCount(), 3);
}

// --- Its database ---

// Closing the database closes all its tables, even if a handler of one table throws.
TEST_F(KarteiTable, ClosesWithItsDatabase) {
    TKarteiTable& table = CreateRunners();
    TKarteiTable& other = Table("Teiln");
    other.Open();
    int heard = 0;
    table.AfterClose = [&](TDataSet&) { ++heard; };
    // The exception must not stop the closing. Session.Close() passes it on, but both tables are
    // closed by then.
    other.BeforeClose = [](TDataSet&) { throw EDatabaseError("bleibt offen"); };
    // Closing must also cope with an edit that has not been posted.
    table.Edit();
    EXPECT_EQ(ErrorOf([&] { Session.Close(); }), "bleibt offen");
    EXPECT_FALSE(table.Active() || other.Active());
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(table.Database(), nullptr);
    // The table connects to its database again by itself.
    table.Open();
    EXPECT_EQ(table.RecordCount(), 3);
}

// The program closes the session if locks fail.
TEST_F(KarteiTable, AnErrorEventMayCloseTheSession) {
    TKarteiTable& table = CreateRunners();
    table.OnPostError = [&](TDataSet&, const EDatabaseError&, TDataAction& action) {
        Session.Close();
        // Asks for another try on a table that the handler has just closed. Post must notice this,
        // give up, and report the original key violation.
        action = daRetry;
    };
    for (const bool isNew : {false, true}) {
        table.Open();
        isNew ? table.Append() : table.Edit();
        // Number 2 already belongs to another record, so both the edit and the new record violate
        // the primary key.
        table.FieldByName("IdNr").SetValue(2);
        EXPECT_EQ(CodeOf([&] { table.Post(); }), kartei::KARTEI_KEYVIOL);
        EXPECT_FALSE(table.Active());
    }
    table.Open();
    EXPECT_EQ(Column(table, "IdNr"), "1 2 3");
}

// Several operations use the database at the same time.
TEST_F(KarteiTable, KeepsItsDatabaseAsLongAsNeeded) {
    // The session now releases a database as soon as nobody uses it.
    Session.KeepConnections = false;
    TKarteiTable& table = CreateRunners();
    // Reading a property uses the database for a moment. Its end must not take the database away
    // from the open table.
    EXPECT_EQ(table.LocaleID(), 1031);
    EXPECT_TRUE(table.Exists());
    EXPECT_EQ(table.RecordCount(), 3);
    // The handler uses the database during the copy. When it is done, the copy must still have the
    // database.
    table.OnCopyProgress = [](TKarteiTable& t, int) { t.Description(); };
    table.Close();
    EXPECT_EQ(Session.DatabaseCount(), 0);
    table.CopyTable(Path(), "Kopie");
    EXPECT_EQ(Session.DatabaseCount(), 0);
}

TEST_F(KarteiTable, GoesToTheRecordOfAnotherTable) {
    TKarteiTable& table = CreateRunners();
    // Another spelling of the same file, which GotoCurrent must accept as the same table.
    TKarteiTable& other = Table("teiln.DAT");
    other.SetIndexName("Name");
    other.Open();
    other.Last();
    table.GotoCurrent(other);
    EXPECT_EQ(table.FieldByName("IdNr").AsInteger(), 3);
    EXPECT_EQ(table.RecordID(), other.RecordID());
    EXPECT_EQ(table.RecordHash(), other.RecordHash());
    // The filter hides record 3, so it cannot be reached although it exists in the file.
    table.SetFilter("IdNr<3");
    table.SetFiltered(true);
    EXPECT_EQ(CodeOf([&] { table.GotoCurrent(other); }), kartei::KARTEI_RECNOTFOUND);
    // The same table name in another database is not the same table.
    TKarteiTable memory("Memory", "Teiln");
    memory.FieldDefs().Add("IdNr", ftInteger);
    memory.CreateTable();
    memory.Open();
    EXPECT_EQ(ErrorOf([&] { memory.GotoCurrent(other); }),
              "Source and destination tables are incompatible");
}

TEST_F(KarteiTable, ShowsDescriptionsAsLabels) {
    TKarteiTable& table = Table("Teiln");
    table.FieldDefs().Add("Name", ftString, 20).Description = "Läufername";
    table.FieldDefs().Add("IdNr", ftInteger);
    table.CreateTable();
    table.Open();
    EXPECT_EQ(table.Fields(0).DisplayLabel(), "Name");
    table.SetAutoDisplayLabels(true);
    EXPECT_EQ(table.Fields(0).DisplayLabel(), "Läufername");
    // Without a description the label remains the field name.
    EXPECT_EQ(table.Fields(1).DisplayLabel(), "IdNr");
}

// --- When things go wrong ---

TEST_F(KarteiTable, WhatCannotBeWrittenAtClosingIsNotLost) {
    TKarteiTable& table = Create("Teiln", {{"IdNr", ftInteger}, {"Name", ftString, 200}});
    // With exclusive access records may wait in memory, so that closing has something left to
    // write.
    table.SetExclusive(true);
    table.Open();
    for (int i = 0; i < 500; ++i) AddRecord(table, {i, "Meier"});
    {
        // The limit ends with this block.
        const TDiskLimit full(20000);
        EXPECT_EQ(CodeOf([&] { table.Close(); }), kartei::KARTEI_WRITEERR);
        // The records are still waiting to be written. Opening tries again and reports the same
        // error as long as there is no room.
        EXPECT_EQ(CodeOf([&] { table.Open(); }), kartei::KARTEI_WRITEERR);
    }
    table.Open();
    EXPECT_EQ(table.RecordCount(), 500);
}

TEST_F(KarteiTable, ShowsTheOldRecordsAfterARollback) {
    TKarteiTable& table = CreateRunners();
    table.Database()->StartTransaction({"Teiln"});
    table.Edit();
    table.FieldByName("Name").SetValue("Huber");
    table.Post();
    AddRecord(table, {4, "Neu"});
    EXPECT_EQ(Column(table, "Name"), "Huber Müller Zimmermann Neu");
    table.Database()->Rollback();
    // The table learns of the rollback here. The added record was active and no longer exists, so
    // the last remaining record, 3, becomes active.
    table.Refresh();
    EXPECT_EQ(Column(table, "Name"), "Meier Müller Zimmermann");
    EXPECT_EQ(table.FieldByName("IdNr").AsInteger(), 3);
}

TEST_F(KarteiTable, NeedsAnExistingFolder) {
    TKarteiTable table(Path("fehlt"), "Teiln");
    table.FieldDefs().Add("IdNr", ftInteger);
    EXPECT_FALSE(table.Exists());
    EXPECT_EQ(CodeOf([&] { table.Open(); }), kartei::KARTEI_OSENOENT);
    EXPECT_NE(CodeOf([&] { table.CreateTable(); }), 0);
    // The same component must work once the folder exists, so the failed attempts may leave
    // nothing behind in it.
    QDir().mkdir(Path("fehlt"));
    table.CreateTable();
    EXPECT_TRUE(table.Exists());
}
