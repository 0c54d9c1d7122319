#include "results/ResultLists.h"
#include "results/lists/QVRptErgBahnen.h"
#include "results/lists/QVRptErgClubs.h"
#include "results/lists/QVRptErgLiveKategorien.h"
#include "results/lists/QVRptErgNationen.h"
#include "results/lists/QVRptErgStatistik.h"
#include "results/lists/QVRptErgTeilnehmer.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

static std::string Text(const QStringList& lines) {
    return lines.join('\n').toStdString();
}

TEST_F(ResultsOfRace, TheListByClassMatchesTheStoredFile) {
    Open(ErgCode::Kat);
    ExpectStored("classes.txt", Lines().join('\n') + '\n');
}

TEST_F(ResultsOfRace, PreliminaryListShowsItsTimeAndOnlyKnownResults) {
    Open(ErgCode::KatVorl);
    EXPECT_TRUE(Lines()[0].contains(QRegularExpression(R"(^H21 \(4/9\) RptErg_Stand: \d+:\d\d)")))
        << Lines()[0].toStdString();
    EXPECT_THAT(Text(Lines(1)), HasSubstr("Genf"));
    EXPECT_THAT(Text(Lines(1)), Not(HasSubstr("Ins")));
}

// The competition is a copy of last year's with all its data.
TEST_F(ResultsOfRace, CardsOfAnEarlierDayAreReported) {
    AddCard("Genf2", "31=39 33=47 34=57");
    WK.Set("Chip", Runner("Genf2"), {{"ChipLesezeit", QDateTime::currentDateTime().addDays(-364)}});
    WK.Daten().NzDatum = QDate::currentDate().startOfDay();
    WK.Daten().NullZeit = 0;
    WK.Daten().WriteWKCfg(0);
    Open(ErgCode::Kat);
    EXPECT_EQ(Lines()[0], "*** Chips von frueheren Tagen, die mitzaehlen: 1");
}

// The readout sets "Disqu" if the finish is missing, until the time is typed.
TEST_F(ResultsOfRace, AMissingFinishDisqualifiesNobodyBeforeTheEnd) {
    WK.Set("Teiln", Team("Genf"), {{"NCKen2", Wertung::Disqu}});
    AddCard("Genf2", "31=39 33=47 34=57");
    const auto genf = [&](int code) {
        Open(code);
        const QStringList runners = Lines(2).filter("Genf2");
        Close();
        return runners.join(", ");
    };
    EXPECT_EQ(genf(ErgCode::KatVorl), "2 Genf2");
    EXPECT_EQ(genf(ErgCode::Kat), "2 Genf2 Disqu");
    WK.Set("TeilnSt", Runner("Genf2"), {{"Gesagt", "4"}}); // decided by an official
    EXPECT_EQ(genf(ErgCode::KatVorl), "2 Genf2 Disqu");
}

TEST_F(ResultsOfRace, MissingStartTimesAreReportedBelowTheList) {
    WK.Set("Kat", WK.Find("Kat", "KatKurz", "H35"), {{"StartZ1", Zeit::Keine}});
    Open(ErgCode::Kat);
    EXPECT_THAT(Lines().last().toStdString(),
                testing::EndsWith("Keine Startzeit definiert (Startlisten-Organisation): 1"));
}

TEST_F(ResultsOfRace, TheUserCanChangeWhetherMassRestartsComeLast) {
    Open(ErgCode::Kat);
    EXPECT_EQ(Lines(1)[0], "1 3 OLG Uri Cham SUI 1:34:00");
    Close();

    WK.Daten().NotstartAmEnde = true;
    WK.Daten().WriteWKCfg(0);
    auto* list = Open(ErgCode::Kat);
    EXPECT_EQ(Lines(1)[3], "4 3 OLG Uri Cham SUI 1:34:00");
    Click(list->fld_NotstartAmEnde);
    Export(TExportTyp::CSV); // immediately, without "Aktualisieren"
    EXPECT_EQ(Lines(1)[0], "1 3 OLG Uri Cham SUI 1:34:00");
    Close();
    Open(ErgCode::Kat);
    EXPECT_EQ(Lines(1)[0], "1 3 OLG Uri Cham SUI 1:34:00");
    EXPECT_FALSE(WK.Daten().NotstartAmEnde); // as in all other windows
}

TEST_F(ResultsOfRace, RunnersCanBeShownWithLessDataOrHidden) {
    auto* list = Open(ErgCode::Kat);
    Click(list->fld_ErgKatOffzExt);
    Press(list, "F5");
    EXPECT_EQ(Lines(2)[0], "1 Cham1 40:00");
    Click(list->fld_MitNamen);
    Close();
    Open(ErgCode::Kat);
    EXPECT_THAT(Lines(2), ElementsAre());
}

TEST_F(ResultsOfRace, SplitTimesCompareTheSameSectionsOnAllLegs) {
    Open(ErgCode::KatSplit);
    const std::string text = Text(Lines());
    EXPECT_THAT(text, HasSubstr("1 Altdorf1 30:00 (2) +1:00 30:00 (2)\n"
                                "1(31) 2(32) 3(34) Ziel\n"
                                "10:00 20:00 28:00 30:00\n"
                                "10:00 (2) 10:00 (1) 8:00 (1) 2:00 (3)\n"
                                "2 Altdorf2 28:00 (1) 58:00 (1)\n"
                                "1(31) 2(33) 3(34) Ziel\n"
                                "9:00 17:00 27:00 28:00\n"
                                "9:00 (1) 8:00 (2) 10:00 (1) 1:00 (1)\n"));
    EXPECT_THAT(text, HasSubstr("2 Davos2 Fehlst\n"
                                "1(31) 2(32) 3(34) Ziel\n"
                                "6:00 ----- 31:00 32:00\n"
                                "6:00 1:00\n"));
}

TEST_F(ResultsOfRace, SplitTimesAreWrappedBelowTheirControls) {
    AddCard("Jona1", "51=1 52=2 53=3 54=4 55=5 56=6 57=7 58=8 59=20");
    Open<TQVRptErgClubsForm>(ErgCode::ClubsSplit);
    EXPECT_THAT(Text(Lines()), HasSubstr("7(57) 8(58)\n1:00 2:00 3:00 4:00 5:00 6:00 7:00 8:00\n"));
    EXPECT_THAT(Text(Lines()), HasSubstr("\n9(59) Ziel\n20:00 35:00\n12:00 (1) 15:00 (1)\n"));
}

// An hour fast or slow.
TEST_F(ResultsOfRace, SplitTimesIgnoreAWrongClock) {
    for (const char* wrong : {"70", "-50"}) {
        AddCard("Jona1", QString("51=5 52=%1 53=20").arg(wrong));
        Open<TQVRptErgClubsForm>(ErgCode::ClubsSplit);
        EXPECT_THAT(Text(Lines()),
                    HasSubstr("1(51) 2(52) 3(53) Ziel\n5:00 20:00 35:00\n5:00 (1) 15:00 (1)\n"));
        Close();
    }
}

TEST_F(ResultsOfRace, EachLegHasItsOwnRanking) {
    Open(ErgCode::KatStrecken);
    EXPECT_THAT(Text(Lines()), HasSubstr("H21 (4/9) QV_Strecke 2\n"
                                         "1 1 Altdorf2 OLG Uri Altdorf B 28:00\n"
                                         "2 2 Bern2 Linz & Co Bern 29:00 +1:00\n"
                                         "3 3 Cham2 OLG Uri Cham 30:00 +2:00\n"
                                         "3 6 Frick2 Linz & Co Frick 30:00 +2:00\n"
                                         "1 Gast OLG Uri Altdorf 27:00\n"
                                         "AK_notclass 5 Emmen2 Linz & Co Emmen 28:00\n"
                                         "4 Davos2 Linz & Co Davos A Fehlst\n"
                                         "H21 "));
}

TEST_F(ResultsOfRace, CoursesRankAllClassesThatRunThem) {
    auto* list = Open<TQVRptErgBahnenSiegerForm>(ErgCode::BahnenSieger);
    Click(list->fld_MitNamen);
    Press(list, "F5");
    const std::string herren = "H21, H35\n"
                               "1 3 OLG Uri Cham H21 1:34:00\n"
                               "2 21 Linz & Co Luzern H35 1:34:30 +0:30\n"
                               "3 1 OLG Uri Altdorf H21 1:35:00 +1:00\n"
                               "3 2 Linz & Co Bern H21 1:35:00 +1:00\n";
    EXPECT_EQ(Text(Lines()), "Lang (5/10)\n" + herren + "Kurz (5/10)\n" + herren +
                                 "Kurz (2/2)\nD21\n"
                                 "1 12 Linz & Co Kloten D21 1:04:00\n"
                                 "2 11 OLG Uri Jona D21 1:05:00 +1:00");
    Open<TQVRptErgBahnenForm>(ErgCode::BahnenStrecken);
    EXPECT_THAT(Lines(), Contains("2 21 Luzern1 Linz & Co Luzern H35 30:00 +1:00"));
}

TEST_F(ResultsOfRace, ClubsAndRegionsShowThePlacesInClasses) {
    Open<TQVRptErgClubsForm>(ErgCode::Clubs);
    EXPECT_THAT(Lines(1).mid(9),
                ElementsAre("1 3 OLG Uri Cham H21 1:34:00", "2 1 OLG Uri Altdorf H21 1:35:00 +1:00",
                            "2 11 OLG Uri Jona D21 1:05:00 +1:00"));
    Open<TQVRptErgNationenForm>(ErgCode::RegionenPresse);
    EXPECT_THAT(Text(Lines()),
                testing::EndsWith("Mitte (3/3)\n"
                                  "H21 1. OLG Uri Cham, 1:34:00 (Cham1, Cham2, Cham3)\n"
                                  "H21 2. OLG Uri Altdorf, 1:35:00 "
                                  "(Altdorf1, Altdorf2, Gast, Altdorf3)\n"
                                  "D21 2. OLG Uri Jona, 1:05:00 (Jona1, Jona2)"));
    EXPECT_EQ(Lines()[0], "--- (4/9)");
}

TEST_F(ResultsOfRace, ALongTextForThePressContinuesInTheNextLine) {
    for (const char* name : {"Cham1", "Cham2", "Cham3"}) {
        WK.Set("TeilnSt", Runner(name),
               {{"Name", "Wolfensberger-Wohlwendes"}, {"Vorname", "Maximiliane Emma"}});
    }
    Open<TQVRptErgClubsPresseForm>(ErgCode::ClubsPresse);
    EXPECT_EQ(Lines(1).size(), 8);
    EXPECT_EQ(Lines(1).join(' ').count("Maximiliane Emma Wolfensberger-Wohlwendes"), 3);
    EXPECT_EQ(Export(TExportTyp::CSV).count("\"Cham\""), 1);
}

TEST_F(ResultsOfRace, StatisticsCountTheTeamsOfEachClass) {
    Open<TQVRptErgStatistikForm>();
    EXPECT_THAT(Lines(), ElementsAre("H21 9 8 5 4 1 2", "D21 2 2 2 2 0 0", "H35 1 1 1 1 0 0",
                                     "Summe 12 11 8 7 1 2"));
    EXPECT_THAT(Export(TExportTyp::CSV).toStdString(), HasSubstr(";1;\"H21\";\"\";9;8;5;4;1;2;"));
}

TEST_F(ResultsOfRace, LabelsContainTheTeamAndItsRunners) {
    struct : ILabelPrint {
        QStringList Felder;
        void WriteFeld(const QString& text, int feldId, int index) override {
            Felder += QString("%1.%2=%3").arg(feldId).arg(index).arg(text);
        }
        void WriteNewHeader(int) override {}
        void WriteNewLabel() override {}
        void WriteFeldtextAll(const QString&) override {}
        void WriteDaze(const QString&) override {}
        void DeleteFields(int) override {}
    } label;
    Open(ErgCode::Kat)->LabelPrintout = &label;
    window->OpenTables();
    window->WriteLabelFields(Team("Altdorf"));
    window->CloseTables();
    EXPECT_THAT(label.Felder, testing::IsSupersetOf({"12.0=Pokal", "26.0=2", "82.0=OLG Uri Altdorf",
                                                     "28.0=1:35:00", "1.1=Altdorf1", "1.3=Altdorf3",
                                                     "1.4=Gast", "16.3=37:00"}));
}

TEST_F(ResultsOfRace, ClubFilesArePassedToTheMailWindow) {
    struct : TSampleMainForm {
        void HandleMessage(TZNMessage& message) override {
            if (auto* mails = message.As<TSendMailsMsg>()) Calls += QString::number(mails->Code);
        }
    } main;
    Open<TQVRptErgClubsForm>(ErgCode::Clubs)->ReportWriter.PdfFileName = Out / "Erg.pdf";
    for (const char* button : {"btn_Cancel", "btn_OK"}) {
        EXPECT_THAT(main.Calls, ElementsAre());
        InNextDialog([=](TZNForm* dialog) { Click(dialog->findChild<QWidget*>(button)); });
        Click(window->miSendEMails);
        Click(window->miSendEMailsPDF);
    }
    EXPECT_THAT(main.Calls, ElementsAre("5500200"));
    EXPECT_EQ(Out.Names().count(".pdf"), 2);
}

TEST_F(ResultsOfRace, EachListContainsTheWinnerAndExportsHim) {
    const auto check = [&]<class Form>(std::initializer_list<int> codes) {
        for (const int code : codes) {
            SCOPED_TRACE(code);
            Open<Form>(code);
            EXPECT_THAT(Text(Lines(1)), HasSubstr("Cham"));
            EXPECT_THAT(Text(Lines()), Not(HasSubstr("***")));
            EXPECT_THAT(Export(TExportTyp::CSV).toStdString(), HasSubstr("Cham1"));
            Close();
        }
    };
    using namespace ErgCode;
    check.operator()<TQVRptErgKategorienForm>({KatVorl, ErgCode::Kat, KatSplit, KatStrecken});
    check.operator()<TQVRptErgBahnenForm>(
        {BahnenVorl, ErgCode::Bahnen, BahnenSplit, BahnenStrecken});
    check.operator()<TQVRptErgKatSiegerForm>({KatSieger});
    check.operator()<TQVRptErgBahnenSiegerForm>({BahnenSieger});
    check.operator()<TQVRptErgClubsForm>({Clubs, ClubsSplit});
    check.operator()<TQVRptErgClubsPresseForm>({ClubsPresse});
    check.operator()<TQVRptErgNationenForm>({Nationen, NationenPresse, Regionen, RegionenPresse});
    check.operator()<TQVRptErgTeilnehmerForm>({ErgCode::Teiln, TeilnSplit});
    check.operator()<TQVRptErgLiveKategorienForm>({Live});
}
