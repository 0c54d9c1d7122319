// Damaged data of an older version keep their layout during the repair. Opening them upgrades it.
#include "data/backup/TableRepair.h"
#include "data/competition/DamagedData.h"
#include "platform/files/Files.h"
#include "platform/system/Secrets.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

class FormerVersion : public testing::Test {
protected:
    // The version before the last one had no additional card.
    FormerVersion() {
        TKarteiTable present = Wk.Table("TeilnSt"), old = Wk.Table("TeilnSt");
        present.FieldDefs().Update();
        for (const TKarteiFieldDef& field : present.FieldDefs()) {
            if (field.Name != "ChipNrBck") old.FieldDefs().Add(field);
        }
        old.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
        present.DeleteTable();
        old.CreateTable({.LocaleID = 1031});
        old.Open();
        for (int i = 1; i <= 9; ++i) {
            old.Append();
            old.FieldByName("IdNr").SetValue(i);
            old.FieldByName("Name").SetValue("Meier");
            old.FieldByName("ChipNr").SetValue(4710 + i);
            old.Post();
        }
        old.Close();
        TKarteiTable settings = Wk.Table("WKCfg");
        settings.Open();
        settings.Edit();
        settings.FieldByName("WKDBVersion").SetValue("V120AC");
        settings.Post();
    }

    void Repair() {
        TTableRepair repair(Verz, RepairSchemaOfWK());
        for (const QString& name : repair.Tables()) repair.ReadTable(name);
        for (const QString& name : repair.Tables()) Befunde[name] = repair.CopyRecords(name);
        repair.ReplaceOldTablesOrAbort();
        repair.DeleteTempVerz();
    }
    void ExpectUpgradeWith(int runners) {
        AnswerNextBox("Enter");
        TQVWKDaten().Create(Verz);
        EXPECT_TRUE(ShownBoxes().last().contains("aelteren Version"));
        ExpectPresentLayoutWith(runners);
    }
    void ExpectPresentLayoutWith(int runners) const {
        EXPECT_EQ(Wk.Count("TeilnSt"), runners);
        EXPECT_EQ(Wk.Value("TeilnSt", 9, "ChipNr"), 4719);
        EXPECT_TRUE(Wk.Value("TeilnSt", 9, "ChipNrBck").isNull());
    }

    const Competition Wk = Competition::With();
    const QString Verz = Wk.Verz();
    QMap<QString, TTableRepair::TTableResult> Befunde;
};

TEST_F(FormerVersion, IsRepairedInItsOwnLayoutAndThenUpgraded) {
    ReplaceFile(Verz + "/TeilnSt.idx", QByteArray(5000, 'x'));
    QByteArray data = ReadWholeFile(Verz + "/TeilnSt.dat");
    data[data.indexOf("Meier")] = 'B';
    ReplaceFile(Verz + "/TeilnSt.dat", data);
    Repair();
    ASSERT_EQ(Befunde["TeilnSt"].Doubtful.size(), 1);
    EXPECT_TRUE(Befunde["TeilnSt"].Doubtful[0].contains("Name Beier"));
    ExpectUpgradeWith(9);
}

TEST_F(FormerVersion, IsDeterminedByTheFieldsIfTheSettingsAreLost) {
    QFile::remove(Verz + "/WKCfg.dat");
    Repair();
    TQVWKDaten().Create(Verz); // opens as the last version, without a question
    ExpectPresentLayoutWith(9);
}

// The oldest version had fewer settings.
TEST_F(FormerVersion, GetsDefaultsForDamagedSettings) {
    TKarteiTable present = Wk.Table("WKCfg"), old = Wk.Table("WKCfg");
    present.FieldDefs().Update();
    for (const TKarteiFieldDef& field : present.FieldDefs()) {
        if (field.Name != "WKChipOptionsOK") old.FieldDefs().Add(field);
    }
    present.DeleteTable();
    old.CreateTable(
        {.LocaleID = 1031, .Encrypted = true, .Password = ReadShippedKey("SettingsTables")});
    old.Open();
    old.Append();
    old.FieldByName("WKApp").SetValue("QV");
    old.FieldByName("WKDBVersion").SetValue("V120AC");
    old.Post();
    old.Close();
    const QByteArray data = ReadWholeFile(Verz + "/WKCfg.dat");
    ReplaceFile(Verz + "/WKCfg.dat", data.chopped(750) + QByteArray(750, '\0'));
    Repair();
    EXPECT_FALSE(Befunde["TeilnSt"].WasDamaged);
    TQVWKDaten().Create(Verz);
    ExpectPresentLayoutWith(9);
}

// Only damaged competitions can be selected for a repair.
TEST_F(FormerVersion, CanBeRepairedIfItsUpgradeFindsDamage) {
    QByteArray data = ReadWholeFile(Verz + "/TeilnSt.dat");
    data.replace(data.indexOf("Meier"), 1000, QByteArray(1000, '\0'));
    ReplaceFile(Verz + "/TeilnSt.dat", data);
    for (int i = 0; i < 2; ++i) AnswerNextBox("Enter");
    EXPECT_THROW(TQVWKDaten().Create(Verz), EDamagedData);
    EXPECT_TRUE(ShownBoxes().last().contains("TeilnSt"));
    Repair();
    ExpectUpgradeWith(Befunde["TeilnSt"].RecordsAfter);
}

} // namespace
