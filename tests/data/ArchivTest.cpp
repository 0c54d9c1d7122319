#include "data/competition/ArchivDaten.h"

#include "base/Abort.h"
#include "data/competition/WKFolders.h"
#include "data/schema/ArchivTables.h"
#include "platform/files/Files.h"
#include "support/framework/Tables.h"
#include "support/framework/Windows.h"

namespace {

class Archiv : public TableTest {
protected:
    Archiv() { QCoreApplication::setApplicationName("QV12"); }

    QString Verz() const { return Path() + "Sammlung/Archiv"; }
    QString Stored(const QString& name) const {
        TKarteiTable table(Verz(), name);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (int i = 0; i < table.FieldCount(); ++i) values += table.Fields(i).AsString();
            records += values.join('|');
        }
        return records.join(", ");
    }

    // Creates an archive of the oldest version that can still be read.
    void CreateOldArchiv(const QString& version, const QVariantList& katTypes) {
        CreateNeuesArchiv(Verz());
        CreateOrReplaceLayoutTable(
            Verz(), "ArTeiln",
            {{{"IdNr", ftInteger}, {"Name", ftString, 24}, {"ChipNr", ftInteger}},
             {{"", "IdNr", ixPrimary | ixUnique}}});
        CreateOrReplaceLayoutTable(
            Verz(), "ArKat",
            {{{"KatNr", ftInteger}, {"KatKurz", ftString, 12}, {"KatTyp1", ftSmallint}},
             {{"", "KatNr", ixPrimary | ixUnique}}});
        TKarteiTable teiln(Verz(), "ArTeiln");
        teiln.Open();
        Add(teiln, {{7, "Müller", 4711}});
        TKarteiTable kat(Verz(), "ArKat");
        kat.Open();
        int katNr = 0;
        for (const QVariant& typ : katTypes) {
            ++katNr;
            Add(kat, {{katNr, "H" + QString::number(katNr), typ}});
        }
        TKarteiTable wkCfg(Verz(), "WKCfg");
        wkCfg.Open();
        wkCfg.Edit();
        wkCfg.FieldByName("WKDBVersion").SetValue(version);
        wkCfg.FieldByName("WKBez").SetValue("Verband");
        wkCfg.Post();
    }
    QVariantList KatTypes() const {
        TKarteiTable kat(Verz(), "ArKat");
        QVariantList types;
        for (kat.Open(); !kat.Eof(); kat.Next()) types << kat.FieldByName("KatTyp1").Value();
        return types;
    }
};

} // namespace

TEST_F(Archiv, ANewArchiveOpensAndKeepsItsSettings) {
    CreateNeuesArchiv(Verz());
    EXPECT_TRUE(TidyAndTestWKOfApp(Verz(), "AM", true));
    {
        TArchivDaten archiv;
        archiv.Create(Verz());
        EXPECT_EQ(archiv.App, "AM");
        archiv.Bez = "Läufer";
        archiv.NzDatum = QDate(2024, 1, 1).startOfDay();
        archiv.WriteWKCfg(0);
        TKarteiTable katTyp = archiv.CreateWKTable("ArKatTyp");
        katTyp.Open();
        InitKatTypDB(katTyp);
    }
    TArchivDaten archiv;
    archiv.Create(Verz());
    EXPECT_EQ(archiv.Bez, "Läufer");
    EXPECT_EQ(archiv.NzDatum.date(), QDate(2024, 1, 1));
    EXPECT_EQ(archiv.GetKatTypList().size(), 10);
    EXPECT_EQ(archiv.GetKatTypList().last(), "Cat_type_10");
}

TEST_F(Archiv, NewRecordsHaveDefaultValues) {
    CreateNeuesArchiv(Verz());
    TKarteiTable teiln(Verz(), "ArTeiln");
    teiln.Open();
    teiln.Append();
    InitArTeilnRec(teiln);
    EXPECT_TRUE(teiln.FieldByName("Maennlich").AsBoolean());
    EXPECT_EQ(teiln.FieldByName("MietChip").Value(), QVariant(false));
    TKarteiTable kat(Verz(), "ArKat");
    kat.Open();
    kat.Append();
    InitArKatRec(kat);
    EXPECT_TRUE(kat.FieldByName("KatDoResult").AsBoolean());
    EXPECT_TRUE(kat.FieldByName("KatTyp1").IsNull());
}

TEST_F(Archiv, AnUnreadableArchiveIsReportedWithTheReason) {
    TArchivDaten archiv;
    EXPECT_THROW(archiv.Create(""), EAbort); // no archive selected: no message
    AnswerNextBox("OK");
    EXPECT_THROW(archiv.Create(Path() + "Fehlt"), EAbort);
    EXPECT_EQ(ShownBoxes(),
              QStringList("Archiv nicht gefunden: " + ToSystemPath(Path() + "Fehlt")));

    CreateNeuesArchiv(Verz());
    TKarteiTable(Verz(), "ArClub").DeleteTable();
    AnswerNextBox("OK");
    EXPECT_THROW(archiv.Create(Verz()), EAbort);
    EXPECT_TRUE(ShownBoxes().last().startsWith(
        "Archivdaten sind nicht vollstaendig:\nDie Tabelle ArClub fehlt."));
}

// --- Older archives ---

TEST_F(Archiv, TheOldestVersionIsUpgraded) {
    CreateOldArchiv("V110BE", {0, 2, QVariant()});
    AnswerNextBox("OK");
    TArchivDaten archiv;
    archiv.Create(Verz());
    EXPECT_EQ(archiv.DBVersion, "V120AC");
    EXPECT_EQ(archiv.Bez, "Verband");
    EXPECT_EQ(KatTypes(), QVariantList({1, 3, 1})); // types now count from 1
    EXPECT_EQ(archiv.GetKatTypList().size(), 10);

    TKarteiTable teiln = archiv.CreateWKTable("ArTeiln");
    teiln.SetIndexName("ChipNr");
    teiln.Open();
    ASSERT_TRUE(teiln.FindKey({4711}));
    EXPECT_EQ(teiln.FieldByName("Name").AsString(), "Müller");
    EXPECT_EQ(teiln.FieldByName("MietChip").Value(), QVariant(false));

    TArchivDaten again; // needs no upgrade
    again.Create(Verz());
    EXPECT_EQ(again.DBVersion, "V120AC");
}

TEST_F(Archiv, UnusedClassTypesAreDeleted) {
    CreateOldArchiv("V120AA", {0, QVariant(), 0});
    AnswerNextBox("OK");
    TArchivDaten().Create(Verz());
    EXPECT_EQ(KatTypes(), QVariantList({QVariant(), QVariant(), QVariant()}));
}

TEST_F(Archiv, ACancelledUpgradeChangesNothing) {
    CreateOldArchiv("V110BE", {0, 2});
    const QString before = Stored("WKCfg") + Stored("ArKat") + Stored("ArTeiln");
    AnswerNextBox("Abbrechen");
    EXPECT_THROW(TArchivDaten().Create(Verz()), EAbort);
    EXPECT_EQ(Stored("WKCfg") + Stored("ArKat") + Stored("ArTeiln"), before);
}
