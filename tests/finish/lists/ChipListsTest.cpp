#include "Lists.h"
#include "finish/lists/QVRptZielChips.h"
#include "finish/lists/QVRptZielChipsDaze99.h"
#include "finish/lists/QVRptZielChipsFehlstempel.h"
#include "finish/lists/QVRptZielChipsPruefstempel.h"
#include "finish/lists/QVRptZielChipsSchnellwertungAuswahl.h"
#include "platform/devices/Printers.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/output/PrintDispatch.h"
#include "reports/print/Sheets.h"

namespace {

using ChipLists = ListsTest;

TEST_F(ChipLists, PunchesAreListedInRowsOfTen) {
    QString punches;
    for (int i = 1; i <= 25; ++i) punches += QString("%1=10:%2 ").arg(30 + i).arg(10 + i);
    PutCard("A1", punches + "check=9:58 finish=10:40");
    auto* const window = Open<TQVRptZielChipsForm>();
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::Nachname, Feld::CheckStempel, Feld::ZielStempel}),
                ElementsAre("A1 -2:00 40:00",
                            "1(31) 2(32) 3(33) 4(34) 5(35) 6(36) 7(37) 8(38) 9(39) 10(40)",
                            "11:00 12:00 13:00 14:00 15:00 16:00 17:00 18:00 19:00 20:00",
                            testing::StartsWith("11(41)"), testing::EndsWith("30:00"),
                            "21(51) 22(52) 23(53) 24(54) 25(55) Z_Finishpunch",
                            "31:00 32:00 33:00 34:00 35:00 40:00"));

    Click(window->fld_NurManuell);
    Refresh(window);
    EXPECT_THAT(Lines(window),
                ElementsAre("***** Nur bearbeitete Chips *****", "- Keine Chips gefunden -"));
    PutCard("B1", "31=10:05", [](TChipSatz& c) { c.ManuellZeit = QDateTime::currentDateTime(); });
    Refresh(window);
    EXPECT_EQ(Listed(window), "B1");
}

TEST_F(ChipLists, MissingAndAdditionalControlsAreDistinguished) {
    PutCard("A1", "31=10:05 47=10:06 33=10:07 finish=10:08");
    PutCard("B1", "31=10:05 47=10:06 32=10:07 33=10:08");
    PutCard("B2", "31=10:05 52=10:06 33=10:08");
    Wk.Add("PosReserv", {{"CodeNr", 42}, {"ReserveCodeNr", 52}});
    AddRace(Wk, "Reserve AnzL=1 KatNr=11000\nR -");
    auto* const window = Open<TQVRptZielChipsFehlstempelForm>();
    Refresh(window);
    EXPECT_THAT(Lines(window),
                ElementsAre("A1", "1(31) 2(32) 3(33) Z_Finishpunch *47", "5:00 7:00 8:00 6:00",
                            HasSubstr("##### Es sind noch Reserveplaetze")));
    const TZNReportWriter& report = window->ReportWriter;
    const auto codes = std::ranges::find(report.ZeilenListe, ztListe + 2, &TReportZeile::zTyp);
    EXPECT_EQ(report.GetRptColumnText(2, codes[0].Zeilentext, Feld::Stempel, 6), "\2*47");
    EXPECT_EQ(report.GetRptColumnText(2, codes[1].Zeilentext, Feld::Stempel, 2), "");
}

TEST_F(ChipLists, MispunchTimesCountFromTheStartOfTheLeg) {
    Wk.Set("Teiln", A, {{"Start2", RaceTime("30")}});
    PutCard("A2", "31=10:35 47=10:36 33=10:38 finish=10:39");
    auto* const window = Open<TQVRptZielChipsFehlstempelForm>();
    Refresh(window);
    EXPECT_THAT(Lines(window), Contains("5:00 8:00 9:00 6:00"));
}

TEST_F(ChipLists, CheckPunchesOutsideTheLimitsAreListed) {
    const auto check = [&](const char* runner, int zeit) {
        PutCard(runner, "check=10:00 31=10:50",
                [=](TChipSatz& card) { card.CheckStempel.CodeZeit = zeit; });
    };
    const int start = RaceTime("30");
    Wk.Set("Teiln", A, {{"Start2", start}, {"Start3", start}});
    Wk.Set("Teiln", B, {{"Start2", start}});
    check("A1", -2 * Zeit::Minute);
    check("A2", start - 2 * Zeit::Minute - 1);
    check("A3", start);
    check("B1", 1);
    check("B2", Zeit::Keine);
    check("B3", 0); // no start time
    auto* window = Open<TQVRptZielChipsPruefStempelForm>();
    EXPECT_EQ(Listed(window), "A2 B1");

    PutStationPunch(8000012, 10, "29");
    PutStationPunch(8000013, 7, "10");
    PutStationPunch(8000013, 10, "20");
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::Nachname, Feld::CheckStempel}),
                ElementsAre("Minimale Differenz: 0:00", "Maximale Differenz: 2:00", "A3 20:00#",
                            "B1 0:00", "+++ Anzahl Chips: 2"));

    window->fld_MaxDiff->setFocus();
    Press(window->fld_MaxDiff, "Ctrl+A", "10:00");
    Refresh(window);
    EXPECT_EQ(Listed(window), "B1");
    window->Close();
    EXPECT_EQ(Listed(Open<TQVRptZielChipsPruefStempelForm>()), "B1");
}

TEST_F(ChipLists, Code99IsCountedByControl) {
    auto* const window = Open<TQVRptZielChipsDaze99Form>();
    EXPECT_THAT(Lines(window), ElementsAre("Keine Code 99 aufgetreten"));

    const auto daze = [](TChipSatz& card) { card.ChipVersion = ChipTyp::Daze; };
    PutCard("A1", "45=10:04 99=10:04:02 31=10:09 99=10:09:03", daze);
    PutCard("A2", "31=10:05 99=10:05:01", daze);
    PutCard("A3", "31=10:05 99=10:05:04", daze);
    PutCard("B1", "31=10:05 99=10:05:01");
    Refresh(window);
    EXPECT_THAT(Lines(window, {Feld::CodeNr, Feld::Stempel, Feld::Nachname}),
                ElementsAre("Zusammenfassung nach Codenummern", "Posten Code 99 Gesamt", "31 2 4",
                            "45 1 1", "Liste der Code 99 Stempel", "31 5:00 A2", "31 9:00 A1",
                            "45 4:00 A1"));
}

TEST_F(ChipLists, TicketsArePrintedForTheSelectedRunners) {
    InstallPrintOutputs();
    PutCard("A1", "31=10:05 47=10:06 33=10:07");
    QTemporaryDir out;
    SetPdfFileChooser([&](QWidget*, const QString&) { return out.filePath("job.pdf"); });
    const auto reset = qScopeGuard([] { SetPdfFileChooser({}); });
    auto* const window = Open<TQVRptZielChipsSchnellwertungAuswahlForm>();
    SelectLeg(window, 1);
    Refresh(window);
    InNextDialog([](TZNForm* form) {
        auto& dialog = dynamic_cast<TZNLabelPrintDlgForm&>(*form);
        dialog.fld_DruckerName->setCurrentText(PdfPrinterName);
        Click(dialog.btn_OK);
    });
    Click(window->miLabel);
    const std::string tickets = PdfPages(out.filePath("job.pdf")).join(' ').toStdString();
    for (const char* text : {"A1", "B1", "1(31)", "*47"}) EXPECT_THAT(tickets, HasSubstr(text));
    EXPECT_THAT(tickets, testing::Not(HasSubstr("A2")));
}

} // namespace
