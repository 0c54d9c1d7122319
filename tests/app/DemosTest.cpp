// Tests the demos of the build, as "Demos wiederherstellen" unpacks them.
#include "courses/rules/Kombis.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "support/app/Program.h"

#include <gmock/gmock.h>

namespace {

class Demos : public ProgramTest {
protected:
    void Restore() {
        // Deletes other tests' copies, which would be mistaken for the demo.
        const QDir data(AppCfg().aktDatenVerz);
        for (const QString& copy : data.entryList({"Demo??*"}, QDir::Dirs)) {
            QDir(data.filePath(copy)).removeRecursively();
        }
        AnswerNextBox("Ja");
        Choose("miHilfeDemos");
    }
    static TTableCursor Table(const QString& demo, const char* name) {
        return TTableCursor(TKarteiTable(AppCfg().aktDatenVerz + demo, name));
    }
};

} // namespace

TEST_F(Demos, AreRestoredCompletelyToTheDataFolders) {
    Start();
    Restore();
    EXPECT_TRUE(TidyAndTestWKOfApp(AppCfg().aktDatenVerz + "Demo1", "QV", true));
    EXPECT_TRUE(TidyAndTestWKOfApp(AppCfg().aktDatenVerz + "Demo2", "QV", true));
    EXPECT_TRUE(TidyAndTestWKOfApp(AppCfg().aktArchivDatenVerz + "Demo3", "AM", true));
    EXPECT_EQ(Table("Demo1", Chip::Table).RecordCount(), 0);
    EXPECT_GT(Table("Demo2", SpPunch::Table).RecordCount(), 0);

    const int teams = Table("Demo1", Teiln::Table).RecordCount();
    Table("Demo1", Teiln::Table).Delete();
    const QString readLines = AppCfg().aktDatenVerz + "Demo1/Importe.txt"; // written by an import
    ReplaceFile(readLines, "2010015;1;a\n");
    Restore();
    EXPECT_FALSE(QFile::exists(readLines));
    EXPECT_EQ(Table("Demo1", Teiln::Table).RecordCount(), teams);
}

TEST_F(Demos, AreInTheLanguageOfTheProgram) {
    Start(English);
    AnswerNextBox("Yes");
    Choose("miHilfeDemos");
    QStringList names; // may include German demos
    for (const QString& folder : QDir(AppCfg().aktDatenVerz).entryList({"Demo*"}, QDir::Dirs)) {
        TQVWKDaten demo;
        demo.Create(AppCfg().aktDatenVerz + folder);
        demo.ReadWKCfg();
        names += demo.Bez;
    }
    EXPECT_TRUE(names.contains("Demo: Spring relay (ready to start)"));
}

TEST_F(Demos, AreNotRestoredIfTheDataFoldersStayTheSame) {
    Start();
    Restore();
    const auto runners = [] {
        return TTableCursor(TKarteiTable(AppCfg().aktArchivDatenVerz + "Demo3", ArTeiln::Table));
    };
    const int count = runners().RecordCount();
    runners().Delete();
    InNextDialog([](TZNForm* dialog) { Press(dialog, "Enter"); });
    Choose("miCfgSettingsPath");
    EXPECT_EQ(runners().RecordCount(), count - 1);
}

TEST_F(Demos, HaveValidForkingsAndEachKindOfResult) {
    Start();
    Restore();
    TTableCursor teams = Table("Demo2", Teiln::Table), runners = Table("Demo2", TeilnSt::Table),
                 kats = Table("Demo2", Kat::Table), courses = Table("Demo2", Bahnen::Table);
    const TKatBahnenListe katBahnen = ReadKatBahnen(kats);
    const TBahnDefs bahnen = ReadBahnDefs(courses);
    const auto kombis = ReadKombisByTeam(runners);
    QMap<int, int> byCode;
    int inMassRestart = 0;
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const TKatBahnen kat = katBahnen[teams.FieldByName(Teiln::KatNr).AsInteger()];
        const int team = teams.FieldByName(Teiln::IdNr).AsInteger();
        EXPECT_THAT(PruefeTeam(kombis[team], &kat, bahnen), testing::AnyOf(ksOK, ksSimple));
        const TRaceLeg last = ReadLegsOfTeam(teams, kats).Last();
        if (last.Gesamt != TRaceZeit()) ++byCode[last.Gesamt.NCKen];
        inMassRestart += last.UsedNotstart;
    }
    EXPECT_EQ(byCode, (QMap<int, int>{{0, 38}, {1, 1}, {2, 1}, {3, 3}, {4, 1}}));
    EXPECT_GT(inMassRestart, 0);
}
