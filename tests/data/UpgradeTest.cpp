#include "base/Abort.h"
#include "data/backup/RepairSchema.h"
#include "data/competition/ArchivDaten.h"
#include "data/competition/OpenMark.h"
#include "data/competition/WKFolders.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/QVTables.h"
#include "data/schema/QVUpgrade.h"
#include "data/schema/TableUpgrade.h"
#include "platform/files/Files.h"
#include "platform/system/Secrets.h"
#include "support/data/Competition.h"
#include "support/engine/DiskLimit.h"
#include "support/engine/SecondProcess.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

void SetVersion(const Competition& wk, const QString& version) {
    TKarteiTable wkCfg = wk.Table("WKCfg");
    wkCfg.Open();
    wkCfg.Edit();
    wkCfg.FieldByName("WKDBVersion").SetValue(version);
    wkCfg.Post();
}

QString StoredVersion(const Competition& wk) {
    TKarteiTable wkCfg = wk.Table("WKCfg");
    wkCfg.Open();
    return wkCfg.FieldByName("WKDBVersion").AsString();
}

bool Opens(const Competition& wk) {
    TQVWKDaten daten;
    try {
        daten.Create(wk.Verz());
        return true;
    } catch (const EAbort&) {
        return false;
    }
}

using TRecords = std::vector<Competition::TValues>;

// Replaces a table by one of an older version, which lacks some fields.
void MakeOld(const QString& folder, const QString& name, const QString& without,
             const TRecords& records) {
    const QRegularExpression missingFields("^(" + without + ")$");
    TKarteiTable present(folder, name);
    present.FieldDefs().Update();
    present.IndexDefs().Update();
    TKarteiTable old(folder, name);
    for (const TKarteiFieldDef& field : present.FieldDefs()) {
        if (!field.Name.contains(missingFields)) old.FieldDefs().Add(field);
    }
    for (const TKarteiIndexDef& index : present.IndexDefs()) {
        QStringList fields = index.Fields.split(';');
        fields.removeIf([&](const QString& field) { return field.contains(missingFields); });
        if (fields != QStringList("RecordID")) {
            old.IndexDefs().Add(index.Name, fields.join(';'), index.Options());
        }
    }
    const QString password = present.Encrypted() ? ReadShippedKey("SettingsTables") : QString();
    present.DeleteTable();
    old.CreateTable({.LocaleID = 1031, .Encrypted = !password.isEmpty(), .Password = password});
    old.Open();
    for (const Competition::TValues& values : records) {
        old.Append();
        for (const auto& [field, value] : values) old.FieldByName(field).SetValue(value);
        old.Post();
    }
}

// Returns these fields of all records: "1 0, 2 1".
QString Records(TKarteiTable&& table, const QString& fields) {
    QStringList records;
    for (table.Open(); !table.Eof(); table.Next()) {
        QStringList values;
        for (const TField* field : table.FieldList(fields)) values << field->AsString();
        records << values.join(' ');
    }
    return records.join(", ");
}

// Makes the competition one of version 11.
void MakeV110BL(const Competition& wk) {
    const QString verz = wk.Verz();
    MakeOld(verz, "WKCfg", "WKStgAdd.*|WKMldLateDatum|WKNotstartAmEnde|WKChipOptionsOK",
            {{{"WKApp", "QV"},
              {"WKDBVersion", "V110BL"},
              {"WKBez", "Alter Pokal"},
              {"WKChipSystem", 0},
              {"WKPunchZielzeit", true},
              {"WKZielPostenTyp", 3}}});
    MakeOld(verz, "Kat", "RestartL.*|Num3",
            {{{"KatNr", 1}, {"KatKurz", "H21"}, {"KatTyp1", 0}},
             {{"KatNr", 2}, {"KatKurz", "D21"}, {"KatTyp1", 1}},
             {{"KatNr", 3}, {"KatKurz", "H10"}}});
    MakeOld(verz, "KatTyp", "", {{{"IdNr", 7}, {"Name", "Alt"}}});
    MakeOld(verz, "Chip", "DazeProdWeek", {{{"IdNr", 5}, {"ChipNr", 4711}}});
    MakeOld(verz, "SpPunch", "opTyp|TransOK",
            {{{"StIdNr", 5}, {"CodeNr", 999}, {"WKZeit", 100}},
             {{"StIdNr", 5}, {"CodeNr", 31}, {"WKZeit", 50}}});
    MakeOld(verz, "SpKat", "Text", {{{"IdNr", 1}, {"PNr", 3}}, {{"IdNr", 2}, {"PNr", 999}}});
    MakeOld(verz, "Bahnen", "SimpleModus", {{{"BahnNr", 1}, {"Bez", "Lang"}}});
    MakeOld(verz, "BahnTeil", "ImportVar", {{{"IdNr", 1}, {"Var", "B"}, {"CodeNr1", 31}}});
    MakeOld(verz, "Teiln", "Text3", {{{"IdNr", 1}, {"StBez", "Altdorf"}, {"Ziel1", 30000}}});
    MakeOld(verz, "TeilnSt", "MergeText|ChipNrBck",
            {{{"IdNr", 5}, {"StIdNr", 1}, {"LNr", 1}, {"Name", "Meier"}, {"ChipNr", 4711}}});
}

// Returns the names and contents of the competition's files.
QMap<QString, QByteArray> Files(const Competition& wk) {
    QMap<QString, QByteArray> files;
    for (const QFileInfo& file : QDir(wk.Verz()).entryInfoList({"*.dat", "*.idx"})) {
        files[file.fileName()] = ReadWholeFile(file.filePath());
    }
    return files;
}

const TPeerAction openCompetition("openCompetition", [](const TPeerArguments& arguments) {
    SetOpenMark(QString::fromStdString(arguments[0]));
    return "";
});

const QString Question = "Die Daten dieses Wettkampfes stammen aus einer aelteren Version.\n"
                         "Sie werden jetzt in das aktuelle Format konvertiert.\n"
                         "Danach braucht jeder PC diese Programm-Version.";

TEST(DataVersion, DeterminesWhetherTheCompetitionOpens) {
    struct TCase {
        QString Version;
        QString Box; // beginning of the message
        QString Answer;
        bool Opens;
        QString Afterwards;
    };
    const QString withSuffix = QString(OLDBVersion) + 'X';
    const TCase cases[]{
        {OLDBVersion, "", "", true, OLDBVersion},
        {withSuffix, "", "", true, withSuffix},
        {"V120AD", "", "", true, OLDBVersion},
        {"V120AE", "", "", true, OLDBVersion},
        {"V120AF", "", "", true, OLDBVersion},
        {"V120AG", "Daten-Version unbekannt.", "Enter", false, "V120AG"},
        {"V120AC", Question, "Esc", false, "V120AC"},
        {"V120AC", Question, "Enter", true, OLDBVersion},
        {"V120AA", Question, "Enter", true, OLDBVersion},
        {"V110BK", "Oeffnen Sie diesen Wettkampf mit der letzten Version von QV V.11.0", "Enter",
         false, "V110BK"},
        {"V115XY", Question, "Enter", true, OLDBVersion}, // has no upgrade step of its own
    };
    const Competition wk = Competition::With();
    for (const TCase& c : cases) {
        SetVersion(wk, c.Version);
        if (!c.Box.isEmpty()) AnswerNextBox(c.Answer);
        EXPECT_EQ(Opens(wk), c.Opens) << c.Version.toStdString();
        EXPECT_EQ(ShownBoxes().join('|').left(c.Box.size()), c.Box) << c.Version.toStdString();
        EXPECT_EQ(StoredVersion(wk), c.Afterwards);
    }
}

// While the program asks whether to upgrade the competition, a user may open it on another PC. Then
// the upgrade must not begin.
TEST(DataVersion, AnotherPCMustNotOpenTheCompetitionDuringTheQuestion) {
    const Competition wk = Competition::With();
    SetVersion(wk, "V120AC");
    TSecondProcess peer;
    InNextDialog([&](TZNForm* box) {
        peer.Call("openCompetition", {wk.Verz().toStdString()});
        AnswerNextBox("Enter");
        Press(box, "Enter");
    });
    EXPECT_FALSE(Opens(wk));
    EXPECT_THAT(ShownBoxes(),
                testing::ElementsAre(Question, testing::Truly([](const QString& text) {
                                         return text.contains("PC: ");
                                     })));
    EXPECT_EQ(StoredVersion(wk), "V120AC");
}

TEST(Upgrade, KeepsAllRecordsOfTheOldestVersion) {
    const Competition wk = Competition::With();
    MakeV110BL(wk);
    for (int i = 0; i < 2; ++i) AnswerNextBox("Enter");

    TQVWKDaten daten;
    daten.Create(wk.Verz());

    EXPECT_EQ(ShownBoxes(),
              QStringList({Question, "Ueberpruefen Sie bitte die Genauigkeit der Zeitmessung!"}));
    EXPECT_EQ(daten.DBVersion, OLDBVersion);
    EXPECT_EQ(daten.Bez, "Alter Pokal");
    EXPECT_EQ(daten.ChipSystem, TChipSystem::Daze);
    EXPECT_TRUE(daten.ChipOptions.PunchZielzeit);
    EXPECT_EQ(daten.ChipOptions.ZielpostenTyp, 1);
    EXPECT_FALSE(daten.ChipOptions.ChipOptionsOK);
    EXPECT_EQ(daten.StgAdd, 50);
    EXPECT_EQ(Records(wk.Table("Kat"), "KatNr;KatKurz;KatTyp1;RestartL10"),
              "1 H21 1 360000001, 2 D21 2 360000001, 3 H10 1 360000001");
    EXPECT_EQ(wk.Value("KatTyp", 7, "Name"), "Cat_type_7");
    EXPECT_EQ(Records(wk.Table("Chip"), "IdNr;TbNr;ChipNr"), "5 1 4711");
    EXPECT_EQ(Records(wk.Table("SpPunch"), "IdNr;CodeNr;opTyp;TransOK;WKZeit"),
              "1 999 9 True 100, 2 31 0 True 50");
    EXPECT_EQ(Records(wk.Table("SpKat"), "IdNr;PNr;Show"), "1 3 ");
    EXPECT_EQ(Records(wk.Table("Bahnen"), "BahnNr;Bez;SimpleModus"), "1 Lang False");
    EXPECT_EQ(Records(wk.Table("BahnTeil"), "IdNr;Var;CodeNr1"), "1 B 31");
    EXPECT_EQ(Records(wk.Table("Teiln"), "IdNr;StBez;Ziel1"), "1 Altdorf 30000");
    EXPECT_EQ(Records(wk.Table("TeilnSt"), "IdNr;StIdNr;LNr;Name;ChipNr;MergeText"),
              "5 1 1 Meier 4711 ");
    EXPECT_EQ(wk.Add("SpPunch", {}), 3); // counting continues
    EXPECT_EQ(QDir(wk.Verz()).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList());
}

TEST(Upgrade, ConvertsFinishStations) {
    struct TCase {
        bool Punch;
        int Typ;
        bool NewPunch;
        int NewTyp;
    };
    for (const TCase& c : {TCase{true, 3, true, 1},
                           {true, 2, true, 0},
                           {true, 1, false, 0},
                           {true, 0, true, 0},
                           {false, 3, false, 0}}) {
        const Competition wk = Competition::With();
        TKarteiTable wkCfg = wk.Table("WKCfg");
        wkCfg.Open();
        wkCfg.Edit();
        wkCfg.FieldByName("WKPunchZielzeit").SetValue(c.Punch);
        wkCfg.FieldByName("WKZielPostenTyp").SetValue(c.Typ);
        wkCfg.Post();
        wkCfg.Close();
        EXPECT_EQ(UpgradeByOneStep(wk.Verz(), "V110BL"), "V120AA");
        wkCfg.Open();
        EXPECT_EQ(wkCfg.FieldByName("WKPunchZielzeit").AsBoolean(), c.NewPunch) << c.Typ;
        EXPECT_EQ(wkCfg.FieldByName("WKZielPostenTyp").AsInteger(), c.NewTyp) << c.Typ;
    }
}

TEST(Upgrade, UnusedClassTypesAreRemoved) {
    const Competition wk = Competition::With("H21 3 legs, D21 2 legs");
    UpgradeByOneStep(wk.Verz(), "V110BL");
    EXPECT_EQ(Records(wk.Table("Kat"), "KatKurz;KatTyp1"), "H21 , D21 ");
}

// The disk gets full while new tables are created.
TEST(Upgrade, AFullDiskIsReportedAndChangesNothing) {
    const Competition wk = Competition::With();
    MakeV110BL(wk);
    TKarteiTable teilnSt = wk.Table("TeilnSt");
    teilnSt.Open();
    for (int i = 100; i < 400; ++i) {
        teilnSt.Append();
        teilnSt.FieldByName("IdNr").SetValue(i);
        teilnSt.FieldByName("Name").SetValue("Meier");
        teilnSt.Post();
    }
    teilnSt.Close();
    const auto before = Files(wk);
    for (int i = 0; i < 2; ++i) AnswerNextBox("Enter");
    {
        const TDiskLimit full(QFileInfo(wk.Verz() + "/TeilnSt.dat").size());
        EXPECT_FALSE(Opens(wk));
    }
    EXPECT_THAT(ShownBoxes(),
                testing::ElementsAre(Question, testing::Truly([](const QString& text) {
                                         return text.startsWith("Platten-Speicher");
                                     })));
    EXPECT_EQ(Files(wk), before);
}

// A new table can't replace the old one, be it the first, one in between or the settings at the
// end.
TEST(Upgrade, AllOldTablesAreRestoredIfOneCannotBeReplaced) {
    const Competition wk = Competition::With();
    MakeV110BL(wk);
    const auto before = Files(wk);
    for (const char* blocked : {"KatTyp.dat", "Kat.idx", "SpPunch.dat", "WKCfg.dat"}) {
        QDir().mkpath(wk.Verz() + "/Temp_alt/" + blocked);
        EXPECT_THROW(UpgradeByOneStep(wk.Verz(), "V110BL"), EDatabaseError) << blocked;
        EXPECT_EQ(Files(wk), before) << blocked;
    }
    EXPECT_EQ(UpgradeByOneStep(wk.Verz(), "V110BL"), "V120AA");
    EXPECT_EQ(Records(wk.Table("Kat"), "KatKurz;KatTyp1"), "H21 1, D21 2, H10 1");
}

// Files as they are after a power failure during the upgrade.
TEST(Upgrade, AnInterruptedUpgradeIsUndoneAtTheNextOpening) {
    const Competition wk = Competition::With("H21 3 legs");
    const auto before = Files(wk);
    QDir folder(wk.Verz());
    folder.mkdir("Temp_alt");
    for (const char* name : {"Kat.dat", "Kat.idx", "WKCfg.dat"}) {
        ASSERT_TRUE(folder.rename(name, QString("Temp_alt/") + name));
    }
    ReplaceFile(folder.filePath("Kat.dat"), "half a table");
    EXPECT_TRUE(TidyAndTestWKOfApp(wk.Verz(), "QV", true)); // must stay selectable
    EXPECT_TRUE(Opens(wk));
    EXPECT_EQ(Files(wk), before);
    EXPECT_FALSE(folder.exists("Temp_alt"));
}

TEST(Upgrade, AnUpgradeInterruptedBeforeTheSettingsIsUndone) {
    const Competition wk = Competition::With("H21 3 legs");
    const auto before = Files(wk);
    QDir folder(wk.Verz());
    folder.mkdir("Temp_alt");
    ASSERT_TRUE(folder.rename("Kat.dat", "Temp_alt/Kat.dat"));
    EXPECT_TRUE(Opens(wk));
    EXPECT_EQ(Files(wk), before);
}

TEST(Upgrade, TablesOfAKilledUpgradeAreDeletedAtTheNextOpening) {
    const Competition wk = Competition::With();
    QDir(wk.Verz()).mkdir("Temp.upgrade");
    {
        const TUpgradeLock other(wk.Verz()); // an upgrade on another PC
        QDir(wk.Verz()).mkdir("Temp.upgrade");
        EXPECT_TRUE(Opens(wk));
        EXPECT_TRUE(QDir(wk.Verz()).exists("Temp.upgrade"));
    }
    EXPECT_TRUE(Opens(wk));
    EXPECT_FALSE(QDir(wk.Verz()).exists("Temp.upgrade"));
}

TEST(Upgrade, KeepsTheUsersTempFolder) {
    const Competition wk = Competition::With();
    const QString former = RepairSchemaOfWK().FormerVersions.back().DBVersion;
    SetVersion(wk, former);
    QDir(wk.Verz()).mkdir("Temp");
    ReplaceFile(wk.Verz() + "/Temp/Notizen.txt", "mine");
    EXPECT_EQ(UpgradeByOneStep(wk.Verz(), former), OLDBVersion);
    EXPECT_TRUE(QFileInfo::exists(wk.Verz() + "/Temp/Notizen.txt"));
    EXPECT_EQ(QDir(wk.Verz()).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("Temp"));
}

// Version V120AD doesn't know TeilnSt::Gesagt. It loses the field when it copies or repairs a newer
// competition.
TEST(Upgrade, KeepsAnOKSetByTheJury) {
    for (const char* version : {"V120AD", OLDBVersion}) {
        const Competition wk = Competition::With("H21 4 legs");
        const int team = wk.Add("Teiln", {{"KatNr", 1}, {"NCKen1", 3}, {"NCKen2", 4}});
        TRecords runners;
        for (int lNr = 1; lNr <= 4; ++lNr) {
            runners.push_back({{"IdNr", lNr}, {"StIdNr", team}, {"LNr", lNr}});
        }
        MakeOld(wk.Verz(), "TeilnSt", "Gesagt", runners);
        // The runner of leg 4 got "OK" despite missing controls.
        const QDateTime read(QDate(2024, 5, 12), QTime(11, 0));
        for (const int runner : {3, 4}) {
            wk.Add("Chip", {{"IdNr", runner},
                            {"TbNr", 1},
                            {"ChipLesezeit", read},
                            {"ChipManzeit", runner == 4 ? QVariant(read) : QVariant()}});
        }
        SetVersion(wk, version);
        EXPECT_TRUE(Opens(wk)) << version;
        EXPECT_EQ(StoredVersion(wk), OLDBVersion);
        EXPECT_EQ(Records(wk.Table("TeilnSt"), "LNr;Gesagt"), "1 , 2 , 3 , 4 0") << version;
    }
}

// The repair has a list of all former data versions. Each step of the upgrade must lead to the next
// version in this list.
TEST(Upgrade, RepairKnowsTheFormerVersions) {
    const Competition wk = Competition::With();
    const auto versions = RepairSchemaOfWK().FormerVersions;
    for (size_t i = 0; i < versions.size(); ++i) {
        const QString next = i + 1 < versions.size() ? versions[i + 1].DBVersion : OLDBVersion;
        EXPECT_EQ(UpgradeByOneStep(wk.Verz(), versions[i].DBVersion), next);
    }
}

TEST(Upgrade, ArchivesAndCompetitionsAreDistinguished) {
    const Competition wk = Competition::With();
    SetVersion(wk, "V120AB");
    const QString archiv = QFileInfo(wk.Verz()).path() + "/Archiv";
    CreateNeuesArchiv(archiv);
    for (int i = 0; i < 2; ++i) AnswerNextBox("Enter");
    EXPECT_THROW(TQVWKDaten().Create(archiv), EAbort);
    EXPECT_THROW(TArchivDaten().Create(wk.Verz()), EAbort);
    EXPECT_THAT(ShownBoxes(),
                testing::ElementsAre("Wettkampf wurde nicht gefunden: " + ToSystemPath(archiv),
                                     "Archiv nicht gefunden: " + ToSystemPath(wk.Verz())));
    EXPECT_EQ(StoredVersion(wk), "V120AB");
    EXPECT_NO_THROW(TArchivDaten().Create(archiv));
}

TEST(Upgrade, OnlyOnePCUpgrades) {
    const Competition wk = Competition::With();
    SetVersion(wk, "V120AC");
    const TUpgradeLock other(wk.Verz());
    for (int i = 0; i < 2; ++i) AnswerNextBox("Enter");
    EXPECT_FALSE(Opens(wk));
    EXPECT_EQ(StoredVersion(wk), "V120AC");
}

TEST(LogTables, OlderTablesGetTheCurrentLayout) {
    const Competition wk = Competition::With();
    TKarteiTable log;
    wk.Daten().CheckChipLogDB(0, log);
    EXPECT_EQ(log.DatabaseName(), GetLogVerzName(wk.Verz()));
    MakeOld(log.DatabaseName(), "ChipLog", "TbNr|DazeProdWeek",
            {{{"RecordIdNr", 1}, {"ChipNr", 4711}}, {{"RecordIdNr", 2}, {"ChipNr", 4712}}});
    wk.Daten().CheckChipLogDB(0, log);
    EXPECT_EQ(Records(std::move(log), "RecordIdNr;TbNr;ChipNr"), "1 1 4711, 2 1 4712");

    TKarteiTable punchLog;
    wk.Daten().CheckPunchLogDB(2, punchLog);
    MakeOld(punchLog.DatabaseName(), "PunchLog2", "opTyp",
            {{{"IdNr", 1}, {"ChipStempelP", 999}}, {{"IdNr", 2}, {"ChipStempelP", 31}}});
    wk.Daten().CheckPunchLogDB(2, punchLog);
    EXPECT_EQ(Records(std::move(punchLog), "IdNr;opTyp"), "1 9, 2 0");
}

} // namespace
