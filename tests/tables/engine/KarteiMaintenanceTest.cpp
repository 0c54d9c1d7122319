/*
 * Runs the upkeep operations of a table and its database against real files in Folder: verify,
 * repair, upgrade, restructure, text import and export, streaming, text indexing, backup and
 * restore. Most tests start from CreateRunners, which hands over an open table with the numbers 1,
 * 2 and 3, and then open or close it as the operation demands. Progress and log callbacks write
 * into locals or the fixture's Log, which the test reads once the call has returned.
 */
#include "EngineTables.h"

#include <QBuffer>

namespace {

using testing::Contains;
using testing::HasSubstr;

class KarteiMaintenance : public EngineTables {
protected:
    // The returned handler captures this, so it may only run while the fixture lives. Verify,
    // upgrade and restore lines all end up in the one Log, which is why later checks look at
    // Log.back() and not at the whole list.
    TKarteiTable::TLogEvent Logger() {
        return [this](TKarteiTable&, const QString& line) { Log.push_back(line.toStdString()); };
    }
    std::vector<std::string> Log;
};

TEST_F(KarteiMaintenance, DamagedIndexIsFoundAndRepaired) {
    TKarteiTable& table = CreateRunners();
    // The table is still open here, and repair refuses to run on an open table. Without the Close
    // below, the later checks would fail for the same reason.
    EXPECT_THROW(table.RepairTable(), EDatabaseError);
    table.Close();
    EXPECT_TRUE(table.VerifyTable());
    // Cuts the index file down to its header plus 100 bytes. The data file stays whole, so the
    // damage can be repaired from the records.
    std::filesystem::resize_file(Folder / "Teiln.idx", kartei::IndexHeaderSize + 100);

    table.OnVerifyLog = Logger();
    EXPECT_FALSE(table.VerifyTable());
    EXPECT_THAT(Log, Contains(HasSubstr("Indexes do not match")));
    QString last;
    table.OnRepairProgress = [&](TKarteiTable&, const QString& step, int percentDone) {
        last = step + " " + QString::number(percentDone);
    };
    // The plain call meets the damaged file and returns false; the call with true, made on the
    // same closed table afterwards, returns true. The progress handler overwrites last at every
    // report, so only the final step and its percentage are compared.
    EXPECT_FALSE(table.RepairTable());
    EXPECT_TRUE(table.RepairTable(true));
    EXPECT_EQ(last, "Rebuilding indexes 100");
    table.OnUpgradeLog = Logger();
    table.UpgradeTable();
    EXPECT_THAT(Log.back(), HasSubstr("already at the highest"));
    // A search through the Name index proves that the rebuilt index really finds records, which a
    // successful return value alone would not show.
    table.SetIndexName("Name");
    table.Open();
    EXPECT_TRUE(table.FindKey({"Zimmermann"}));
}

TEST_F(KarteiMaintenance, NewFieldDoesNotInheritFromADroppedOne) {
    TKarteiTable& table = CreateRunners();
    table.Close();
    table.FieldDefs().Update();
    // Copied by value, because the Clear on the next line empties the list the definition comes
    // from.
    const TKarteiFieldDef number = table.FieldDefs()[0];
    table.FieldDefs().Clear();
    // Verein comes first and is built from scratch, while IdNr is added from its saved definition.
    // Name is left out, so its data has nowhere to go and the handler receives it as context.
    table.FieldDefs().Add("Verein", ftString, 20);
    table.FieldDefs().Add(number);
    table.IndexDefs().Clear();
    table.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
    QString lost;
    table.OnDataLost = [&](TKarteiTable&, TDataLossCause, const QString& context, bool&, bool&) {
        lost = context;
    };
    table.AlterTable({.LocaleID = 1031});
    EXPECT_EQ(lost, "Name");
    table.Open();
    // Record 2 had a Name before the change. A null Verein shows that the old text did not slip
    // into the new field.
    ASSERT_TRUE(table.FindKey({2}));
    EXPECT_TRUE(table.FieldByName("Verein").IsNull());
}

TEST_F(KarteiMaintenance, OpenTablesImportTextAndClosedTablesExportIt) {
    TKarteiTable& table = CreateRunners();
    // Puts the cursor on Zimmermann, so that the check after the import can tell whether the
    // import moved it.
    table.Last();
    // The first line is valid and the second has a word where IdNr needs a number. The import
    // therefore stops with an error after adding one record: 3 + 1 = 4, and number 7 turns up
    // again in the export below.
    std::ofstream(Folder / "in.txt", std::ios::binary) << "Arndt;x;7\r\nBauer;y;acht\r\n";
    const QStringList columns = {"Name", "Verein", "IdNr"};
    EXPECT_EQ(CodeOf([&] { table.ImportTable(Path("in.txt"), {.Delimiter = ';'}, columns); }),
              kartei::KARTEI_IMPORTERROR);
    EXPECT_EQ(table.RecordCount(), 4);
    EXPECT_EQ(table.FieldByName("Name").AsString(), "Zimmermann");

    table.Close();
    EXPECT_EQ(CodeOf([&] { table.ExportTable(Path("in.txt"), {}, columns); }),
              kartei::KARTEI_OUTOFRANGE);
    int percent = 0;
    table.OnExportProgress = [&](TKarteiTable&, int percentDone) { percent = percentDone; };
    // Writes over the import file from above. The exact comparison covers the header line, the
    // CRLF line ends and the absence of leftovers from the old text.
    table.ExportTable(Path("in.txt"), {.Headers = true}, {"IdNr"});
    EXPECT_EQ(ContentOfFile(Folder / "in.txt"), "IdNr\r\n1\r\n2\r\n3\r\n7\r\n");
    EXPECT_EQ(percent, 100);
    EXPECT_FALSE(table.Active());
}

TEST_F(KarteiMaintenance, SavingToAStreamReplacesItsOldContent) {
    TKarteiTable& table = CreateRunners();
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    // Longer filler than the saved table needs. If saving only wrote over the front, x bytes would
    // remain behind the table data.
    stream.write(QByteArray(5000, 'x'));
    // Only records inside the range are saved, so the copy receives 2 of the 3 runners.
    table.SetRange({2}, {3});
    table.SaveToStream(stream);
    // The target has its own layout: Name holds just 3 characters, so the loaded name is cut to
    // "Mül".
    TKarteiTable& copy = Create("Kopie", {{"Name", ftString, 3}, {"IdNr", ftInteger}});
    copy.Open();
    copy.LoadFromStream(stream);
    EXPECT_EQ(copy.RecordCount(), 2);
    copy.First();
    EXPECT_EQ(copy.FieldByName("Name").AsString(), "Mül");
}

TEST_F(KarteiMaintenance, TextIndexIsMadeWithTheTableAndAnswersFilters) {
    TKarteiTable& table = Table("Posten");
    table.FieldDefs().Add("Nr", ftInteger);
    table.FieldDefs().Add("Lage", ftMemo);
    table.CreateTable({.LocaleID = 1031,
                       .TextIndexFields = "Lage",
                       .TextIndexStopWords = QStringList{"für"},
                       .TextIndexSpaceChars = "/ "});
    EXPECT_EQ(table.TextIndexFields(), "Lage");
    EXPECT_EQ(table.TextIndexStopWords(), QStringList{"für"});
    // The characters were given as slash and blank but are returned in character order, blank
    // first.
    EXPECT_EQ(table.TextIndexSpaceChars(), " /");
    EXPECT_TRUE(table.TextIndexIncludeChars().startsWith("0123456789A"));
    table.Open();
    Add(table, {{31, "Höhle/Nord"}, {32, "Graben"}});
    // FÜR is a stop word and is not demanded of the text, or no record would match. HÖH* is a
    // prefix, and as the slash separates words, "Höhle/Nord" contains the word Höhle.
    table.SetFilter("TEXTSEARCH('FÜR HÖH*' IN Lage)");
    table.SetFiltered(true);
    EXPECT_EQ(table.FilterOptimizeLevel(), foFull);
    EXPECT_EQ(table.RecordCount(), 1);
    table.Edit();
    // The edited record is the only one that passes the filter. Once its new text is posted the
    // index no longer yields it, so the count falls from 1 to 0.
    table.FieldByName("Lage").SetValue("Senke");
    table.Post();
    EXPECT_EQ(table.RecordCount(), 0);
}

TEST_F(KarteiMaintenance, DatabaseIsBackedUpAndRestored) {
    TKarteiTable& table = CreateRunners();
    TKarteiDatabase database;
    database.SetDatabaseName("Heute");
    database.SetDirectory(Path());
    database.SetRemoteDatabase(Path());
    database.Open();
    QStringList steps;
    database.OnBackupProgress = [&](const QString& step, int) { steps.append(step); };
    database.OnRestoreLog = [&](const QString& line) { Log.push_back(line.toStdString()); };
    const QString backup = Path("Süd.bkp");
    // One second of slack on either side keeps the time check independent of fractions of a
    // second.
    const QDateTime before = QDateTime::currentDateTime().addSecs(-1);
    ASSERT_TRUE(database.Backup(backup, "Lauf Süd", 6, {"Teiln.dat"}));
    EXPECT_EQ(steps.last(), "Teiln (indexes)");

    QString description;
    QDateTime time;
    QStringList tables;
    ASSERT_TRUE(database.BackupInfo(backup, description, time, tables));
    EXPECT_EQ(description, "Lauf Süd");
    EXPECT_TRUE(time >= before && time <= QDateTime::currentDateTime().addSecs(1));
    EXPECT_EQ(tables, QStringList{"Teiln"});
    // Removes one record after the backup, so that the final count of 3 can only come from the
    // restored files.
    table.Delete();
    // The table is still open, so the restore returns false and logs the error code instead of
    // throwing. After the Close the same call succeeds.
    EXPECT_FALSE(database.Restore(backup, tables));
    EXPECT_THAT(Log.back(), HasSubstr("11013"));
    table.Close();
    EXPECT_TRUE(database.Restore(backup, tables));
    table.Open();
    EXPECT_EQ(table.RecordCount(), 3);
}

} // namespace
