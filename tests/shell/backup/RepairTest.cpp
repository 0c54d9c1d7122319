#include "FilledCompetition.h"
#include "base/Abort.h"
#include "data/schema/FieldNames.h"
#include "engine/storage/TableFormats.h"
#include "shell/QVWKAuswaehlen.h"
#include "support/engine/DiskLimit.h"

namespace {

class Repair : public FilledCompetition {
protected:
    TQVRptWKReparierenForm* Open() {
        Choose("miWKReparieren");
        return dynamic_cast<TQVRptWKReparierenForm*>(Main->FindOpenForms().at(0).data());
    }
    static QString Log(TQVRptWKReparierenForm* form) {
        QString log;
        for (const TReportZeile& line : form->ReportWriter.ZeilenListe) log += line.Zeilentext;
        return log;
    }
    // Restarts the program, which must report the damage.
    void RestartAfter(const std::function<void()>& damage) {
        Stop();
        damage();
        SetErrorHandler(ShowUnhandledError);
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        AnswerNextBox("OK");
        Start();
        ASSERT_FALSE(AktWK());
    }
    // Restarts the program, which must open the competition and show the box.
    void Restart(const QString& box) {
        Stop();
        SetErrorHandler(ShowUnhandledError);
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        if (!box.isEmpty()) AnswerNextBox("OK");
        Start();
        EXPECT_THAT(ShownBoxes(), box.isEmpty() ? testing::Matcher<QStringList>(IsEmpty())
                                                : ElementsAre(Has(box)));
        ASSERT_TRUE(AktWK());
    }
};

TEST_F(Repair, RestoresAllRecordsAndOpensTheCompetition) {
    const QStringList before = Contents(Verz);
    for (const char* file : {"/TeilnSt.idx", "/WKCfg.idx"}) {
        RestartAfter([&] {
            ReplaceFile(Verz + file, QByteArray(5000, 'x'));
            QFile::remove(Verz + "/Kat.idx");
            ReplaceFile(Verz + "/Teiln~12.dat", "x");
        });
        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), testing::AllOf(Has("war beschaedigt"), testing::Not(Has("***"))));
        EXPECT_EQ(form->Progressbar->value(), 38);
        ASSERT_TRUE(AktWK());
        EXPECT_EQ(Contents(Verz), before);
        EXPECT_FALSE(QFile::exists(Verz + "/Teiln~12.dat"));
    }
}

TEST_F(Repair, KeepsTheOldFilesOfEachRun) {
    auto* form = Open();
    QStringList known;
    for (int run = 1; run <= 2; ++run) {
        const QByteArray before = ReadWholeFile(Verz + "/Teiln.dat");
        Click(form->btn_Start);
        QStringList kept = SubFolders(Verz);
        for (const QString& name : known) kept.removeOne(name);
        ASSERT_EQ(kept.size(), 1);
        EXPECT_THAT(Log(form), testing::AllOf(Has("Kein Datensatz ging verloren"), Has(kept[0]),
                                              testing::Not(Has("war beschaedigt"))));
        EXPECT_EQ(ReadWholeFile(Verz + '/' + kept[0] + "/Teiln.dat"), before);
        known += kept;
    }
    Stop();
    const TDeletionResult rest = DeleteWKVerz(WettkampfKind, Verz);
    EXPECT_THAT(rest.NotDeleted + rest.UserFiles, IsEmpty());
}

// If a field name has a wrong letter, the competition still opens. Only reading this field fails.
TEST_F(Repair, RepairsAWrongLetterInAFieldNameOfAnyTable) {
    const QStringList before = Contents(Verz);
    const QStringList tables = QStringList{WKCfg::Table} + AktWK()->WKDBList;
    const auto open = [&](const QStringList& damaged) {
        Stop();
        for (const QString& table : damaged) {
            QByteArray data = ReadWholeFile(Verz + '/' + table + ".dat");
            char& letter = data[kartei::FileHeaderSize + 4]; // of the first field's name
            letter = static_cast<char>(letter + 1);
            ReplaceFile(Verz + '/' + table + ".dat", data);
        }
        SetErrorHandler(ShowUnhandledError);
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        AppCfg().LastWKVerz = Verz;
        if (damaged.contains(WKCfg::Table)) AnswerNextBox("OK");
        Start();
        return Open();
    };
    for (const QString& table : tables) {
        const QByteArray sound = ReadWholeFile(Verz + '/' + table + ".dat");
        EXPECT_TRUE(open({table})) << qPrintable(table);
        Stop();
        ReplaceFile(Verz + '/' + table + ".dat", sound);
    }
    auto* form = open(tables);
    ASSERT_TRUE(form);
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), testing::AllOf(Has("war beschaedigt"), testing::Not(Has("***"))));
    ASSERT_TRUE(AktWK());
    EXPECT_EQ(Contents(Verz), before);
}

// Only half a record is lost. The runner's start place is restored.
TEST_F(Repair, ReportsLostData) {
    for (int i = 0; i < 9; ++i) Wk.AddTeam("H21", "Team " + QString::number(i), {"Meier", "Moser"});
    const QStringList before = Contents(Verz);
    RestartAfter([&] {
        QByteArray data = ReadWholeFile(Verz + "/TeilnSt.dat");
        data.replace("Huber", "Hu\x01\x02r");
        const qsizetype meier = data.indexOf("Meier");
        data.replace(meier - 60, 50, QByteArray(50, '\0'));
        ReplaceFile(Verz + "/TeilnSt.dat", data);
        ReplaceFile(Verz + "/TeilnSt.idx", QByteArray(5000, 'x'));
    });
    auto* form = Open();
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), testing::AllOf(Has("TeilnSt: 19 Datensaetze, vorher 20"),
                                          Has("Nicht uebernommen: StIdNr 2, LNr 1, Name Meier"),
                                          Has("bitte pruefen: IdNr 2, StIdNr 1, LNr 2, Name Hu??r"),
                                          testing::Not(Has("Kein Datensatz ging"))));
    EXPECT_EQ(Contents(Verz).size(), before.size());
}

TEST_F(Repair, RunnersOfALostTeamKeepCardsAndPunches) {
    const int team = Wk.AddTeam("H21", "Neu", {"Meier", "Moser"});
    const int runner = Wk.Find("TeilnSt", "StIdNr", team);
    Wk.Add("Chip", {{"IdNr", runner}, {"TbNr", 1}, {"ChipNr", 77}});
    Wk.Add("SpPunch", {{"StIdNr", team}, {"LNr", 1}, {"CodeNr", 31}});
    const QStringList before = Contents(Verz);
    RestartAfter([&] {
        QByteArray data = ReadWholeFile(Verz + "/Teiln.dat");
        data.replace(data.indexOf("Neu") - 50, 60, QByteArray(60, '\0')); // including its number
        ReplaceFile(Verz + "/Teiln.dat", data);
        ReplaceFile(Verz + "/Teiln.idx", QByteArray(5000, 'x'));
    });
    Click(Open()->btn_Start);
    EXPECT_EQ(Contents(Verz).filter(QRegularExpression("^(TeilnSt|Chip|SpPunch)")),
              before.filter(QRegularExpression("^(TeilnSt|Chip|SpPunch)")));
    EXPECT_EQ(Wk.Value("Teiln", team, "StBez").toString(), "");
    EXPECT_GT(Wk.AddTeam("H21", "B", {"Beck", "Wyss"}), team);
}

// A partly copied folder may contain a table of last week.
TEST_F(Repair, ReportsMissingClassesAndClubs) {
    const int team = Wk.AddTeam("H21", "Neu", {"Meier", "Moser"});
    for (const auto& [table, field, fault] :
         {std::tuple("Kat", "KatNr", "Diese Kategorien von Staffeln fehlen: "),
          {"Club", "ClubNr", "Diese Vereine von Staffeln fehlen: "}}) {
        Restart({});
        Wk.Set("Teiln", team, {{field, 77}});
        GetDefaultSession().DropConnections();
        Restart(fault + QString("77"));
        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), Has(fault + QString("77")));
        Competition::TValues group{{field, 77}};
        if (QString(table) == "Kat") group.emplace_back("AnzL", 2);
        Wk.Add(table, group);
        GetDefaultSession().DropConnections();
    }
    Restart({});
}

TEST_F(Repair, CombinesTeamsAndRunnersOfDifferentDays) {
    Restart({});
    for (const auto& [table, fault] : {std::pair("Teiln", "Meier 77, Moser: Die Staffel fehlt"),
                                       {"TeilnSt", "Neu: Laeufer fehlen"}}) {
        const QStringList files = TableFiles(Verz, table);
        QList<QByteArray> former;
        for (const QString& file : files) former += ReadWholeFile(file);
        const int team = Wk.AddTeam("H21", "Neu", {"Meier", "Moser"});
        Wk.Set("TeilnSt", Wk.Find("TeilnSt", "StIdNr", team), {{"ChipNr", 77}});
        GetDefaultSession().DropConnections();
        for (int i = 0; i < files.size(); ++i) ReplaceFile(files[i], former[i]);
        Restart(fault);
        // A new team must not get the runners of the missing one.
        if (QString(table) == "Teiln")
            EXPECT_EQ(Wk.AddTeam("H21", "B", {"Beck", "Wyss"}), team + 1);

        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), testing::AllOf(Has(fault), testing::Not(Has("Kein Datensatz"))));
        Restart({});
        EXPECT_EQ(Wk.Count("TeilnSt"), 2 * Wk.Count("Teiln"));
    }
}

TEST_F(Repair, CreatesAndReportsAMissingTable) {
    RestartAfter([&] { QFile::remove(Verz + "/SpKat.dat"); });
    auto* form = Open();
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), Has("SpKat fehlt"));
    AppCfg().ReadAppCfg(); // like the next start, also after a crash
    EXPECT_EQ(AppCfg().LastWKVerz, Verz);
    ASSERT_TRUE(AktWK());
    EXPECT_EQ(Wk.Count("TeilnSt"), 2);
}

TEST_F(Repair, RecreatesATableThatEndsWithinItsHeader) {
    for (const auto& [table, size] : {std::pair("SpKat", 0), {"Chip", 100}, {"WKCfg", 0}}) {
        RestartAfter([&] { ASSERT_TRUE(QFile::resize(Verz + '/' + table + ".dat", size)); });
        if (QString(table) == "WKCfg") AnswerNextBox("OK");
        EXPECT_THAT(ShownBoxes().last(), Has(table + QString(" ist beschaedigt")));
        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), Has(table + QString(" fehlt")));
        ASSERT_TRUE(AktWK());
        EXPECT_EQ(Wk.Count("TeilnSt"), 2);
    }
}

// A folder without the competition's name and data version must still be listed.
TEST_F(Repair, RestoresLostSettingsAfterARestart) {
    const QStringList before = Contents(Verz);
    const auto damages = {std::function([&] { QFile::remove(Verz + "/WKCfg.dat"); }),
                          std::function([&] {
                              QByteArray data = ReadWholeFile(Verz + "/WKCfg.dat");
                              data.replace(data.size() - 1000, 600, QByteArray(600, 'x'));
                              ReplaceFile(Verz + "/WKCfg.dat", data);
                          }),
                          std::function([&] { // name and version are undamaged
                              QByteArray data = ReadWholeFile(Verz + "/WKCfg.dat");
                              data[data.size() - 20] = char(data[data.size() - 20] + 1);
                              ReplaceFile(Verz + "/WKCfg.dat", data);
                          })};
    for (const auto& damage : damages) {
        RestartAfter(damage);
        Stop();
        AppCfg().PreservesStoredLastWK = false; // as if another competition was used since
        AppCfg().LastWKVerz.clear();
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        Register<TQVWKAuswaehlenForm>("TQVWKAuswaehlenForm");
        Start();
        In<TQVWKAuswaehlenForm>("miWKAuswaehlen",
                                [](TQVWKAuswaehlenForm* form) {
                                    EXPECT_EQ(form->tvWKListe->FocusedValue("WKBez"),
                                              "Pokal (nicht lesbar)");
                                    Press(form, "Enter");
                                },
                                {"OK"});
        auto* form = Open();
        AnswerNextBox("OK");
        Click(form->btn_Start);
        EXPECT_THAT(ShownBoxes().last(), Has("Nullzeit und Chip-System neu"));
        ASSERT_TRUE(AktWK());
        EXPECT_EQ(AktWK()->DBVersion, OLDBVersion);
        EXPECT_FALSE(AktWK()->ChipOptions.ChipOptionsOK);
        const auto withoutSettings = [](QStringList lines) {
            lines.removeIf([](const QString& line) { return line.startsWith("WKCfg"); });
            return lines;
        };
        EXPECT_EQ(withoutSettings(Contents(Verz)), withoutSettings(before));
    }
}

TEST_F(Repair, KeepsTheSortOrderIfTheSettingsAreLost) {
    const int before = Wk.Table("Kat").LocaleID();
    RestartAfter([&] {
        QByteArray data = ReadWholeFile(Verz + "/WKCfg.dat");
        ReplaceFile(Verz + "/WKCfg.dat", data.replace(0, 512, QByteArray(512, '\0')));
    });
    Click(Open()->btn_Start);
    EXPECT_EQ(Wk.Table("Kat").LocaleID(), before);
    EXPECT_EQ(AktWK()->Bez, "Frühling");
}

TEST_F(Repair, GivesTheTablesTheChosenSortOrder) {
    auto* form = Open();
    const int swedish = 1053;
    form->fld_LocaleId->setCurrentText(GetDefaultEngine().ConvertIDToLocaleConstant(swedish));
    const QScopedValueRollback locale(DBLocaleId);
    Click(form->btn_Start);
    EXPECT_EQ(Wk.Table("TeilnSt").LocaleID(), swedish);
}

TEST_F(Repair, KeepsDataEnteredDuringTheRepair) {
    TTableRepair repair(Verz, RepairSchemaOfWK());
    for (const QString& name : repair.Tables()) repair.ReadTable(name);
    for (const QString& name : repair.Tables()) repair.CopyRecords(name);
    Wk.Set("Teiln", 1, {{"Ziel2", 9000}});
    const QStringList before = Contents(Verz);
    AnswerNextBox("OK");
    EXPECT_THROW(repair.ReplaceOldTablesOrAbort(), EAbort);
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("exclusiver Zugriff")));
    EXPECT_EQ(Contents(Verz), before);
}

TEST_F(Repair, FailedReplacementKeepsTheOldData) {
    const QStringList before = Contents(Verz);
    auto* form = Open();
    ReplaceFile(Verz + "/Temp.upgrade", "in the way of the new files");
    AnswerNextBox("OK");
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), Has("reparieren abgebrochen"));
    EXPECT_THAT(SubFolders(Verz), IsEmpty());
    EXPECT_EQ(Contents(Verz), before);
}

// The disk gets full while tables are created or filled.
TEST_F(Repair, AFullDiskKeepsTheOldData) {
    for (int i = 0; i < 100; ++i) Wk.Add("TeilnSt", {{"Name", "Meier"}});
    const QStringList before = Contents(Verz);
    auto* form = Open();
    for (const qint64 size : {3000LL, QFileInfo(Verz + "/TeilnSt.dat").size() - 100}) {
        AnswerNextBox("OK");
        {
            const TDiskLimit full(size);
            Click(form->btn_Start);
        }
        EXPECT_THAT(Log(form), Has("reparieren abgebrochen"));
        EXPECT_THAT(SubFolders(Verz), IsEmpty());
        EXPECT_EQ(Contents(Verz), before);
    }
}

} // namespace
