// The controls and columns of the display board's window.
#include "speaker/display/QVSpDisplay.h"

#include "framework/formats/ReportValues.h"
#include "platform/system/Library.h"

namespace {

const QColor NotClassified{255, 221, 221};
constexpr int BoardImage = 2, ClockImage = 5;
constexpr int ClearImage = 2, UndoImage = 4, ListImage = 7, UpImage = 12, DownImage = 13;

QHBoxLayout* AddLine(TControlPlace place) {
    auto* const line = new QHBoxLayout;
    line->setSpacing(6);
    place.Items->addLayout(line);
    return line;
}

} // namespace

void TQVSpDisplayForm::BuildButtons() {
    const auto add = [this](const char* name, const QString& hint, TControlImage image,
                            std::function<void()> click) {
        return AddMenuItem(TopPanel, name, {}, hint, image, std::move(click));
    };
    btn_TVActivate =
        add("btn_TVActivate", "Anzeigetafel aktivieren", {ImageModul().imlWorkSpeaker, BoardImage},
            [this] { ActivateDisplayBoard(); });
    btn_TVRestart = add("btn_TVRestart", "Anzeige loeschen/zuruecksetzen",
                        WorkButtonImage(ClearImage), [this] { DeactivateDisplayBoard(); });
    add("btn_TVStopTime", "Zeit auf Anzeigetafel anhalten", {ImageModul().imlWorkZiel, ClockImage},
        [this] {
            if (BoardActive) DisplayStopRunnerTime();
        });
    AddControl<TZNMenuSeparator>(TopPanel, "sep_List");
    btn_ShowList = add("btn_ShowList", "Passende Liste anzeigen", WorkButtonImage(ListImage),
                       [this] { ShowList(); });
    add("btn_ListUp", "Liste nach oben blaettern", WorkButtonImage(UpImage), DisplayListPgUp)
        ->CountsQuickClicks = true;
    add("btn_ListDown", "Liste nach unten blaettern", WorkButtonImage(DownImage), DisplayListPgDn)
        ->CountsQuickClicks = true;
    add("btn_ClearList", "Liste loeschen", WorkButtonImage(UndoImage),
        [this] { DisplayClearList(Mode()); });
}

void TQVSpDisplayForm::BuildBoardGroup() {
    BottomPanel->show();
    BottomPanel->Items->setDirection(QBoxLayout::TopToBottom);
    BottomPanel->Items->setContentsMargins(6, 4, 6, 4);
    TZNGroupbox* const group = AddGroup(BottomPanel, "gb_TV", "Anzeigetafel");
    group->SetUserCanFold(false);

    QHBoxLayout* line = AddLine(group);
    StatusLED = AddControl<TZNCSLed>(line, "StatusLED");
    SetBoardLed(false);
    fld_Kat = AddReadOnlyEdit(line, "fld_Kat", "Kategorie", 110);
    fld_LNr = AddReadOnlyEdit(line, "fld_LNr", "QV_Strecke", 40);
    fld_Posten = AddReadOnlyEdit(line, "fld_Posten", "Posten", 130);
    line->addStretch(1);
    AddClockFields(line);

    line = AddLine(group);
    const QString leader = "Fuehrende Staffel";
    fld_LeaderPlatz = AddReadOnlyEdit(line, "fld_LeaderPlatz", leader, 30);
    fld_LeaderStartNr = AddReadOnlyEdit(line, "fld_LeaderStartNr", leader, 50);
    fld_LeaderZeit = AddReadOnlyEdit(line, "fld_LeaderZeit", leader, 80);
    fld_LeaderName = AddReadOnlyEdit(line, "fld_LeaderName", leader, 150);
    fld_LeaderClub = AddReadOnlyEdit(line, "fld_LeaderClub", leader, 170);
    fld_LeaderNat = AddReadOnlyEdit(line, "fld_LeaderNat", leader, 45);
    line->addStretch(1);
    fld_Clock = AddReadOnlyEdit(line, "fld_Clock", "Uhrzeit", 75);
    AddMenuItem(line, "btn_ShowClockTime", {}, "Uhrzeit auf Anzeigetafel anzeigen",
                {ImageModul().imlWorkZiel, ClockImage}, [this] {
                    ClockTimer.stop(); // so that ShowClock() starts it again
                    ShowClock();
                });
    AddMenuItem(line, "btn_StopClockTime", {}, "Uhrzeit auf Anzeigetafel loeschen",
                WorkButtonImage(ClearImage), [this] {
                    ClockTimer.stop();
                    fld_Clock->setText({});
                    DisplayClearClock();
                });
    fld_ClockExtern =
        AddLabeled<TZNSwitch>(line, "fld_ClockExtern", "Externe Uhr",
                              "Schalten Sie das EIN, falls die Anzeigetafel eine eigene Uhr hat");
    fld_ClockExtern->OnChangeState = [this] { RestartBoardClocks(); };
}

void TQVSpDisplayForm::BuildFilePanel() {
    QHBoxLayout* const line = AddLine(BottomPanel);
    fld_DisplayDLLFilename = AddControl<TZNDateiEdit>(line, "fld_DisplayDLLFilename");
    fld_DisplayDLLFilename->setToolTip("Externe DLL fuer die Anzeigetafel");
    fld_DisplayDLLFilename->setReadOnly(true);
    fld_DisplayDLLFilename->Extensions = {LibraryExtension()};
    fld_DisplayDLLFilename->OnSelect = [this] { LoadChosenLibrary(); };
    fld_CSVVerz = AddControl<TZNVerzEdit>(line, "fld_CSVVerz");
    fld_CSVVerz->setToolTip("Ausgabe-Ordner fuer Listen");
    fld_CSVVerz->setReadOnly(true);
    fld_CSVVerz->OnSelect = [this] {
        isListDue_ = true;
        SaveSettingsAtOnce();
    };
}

void TQVSpDisplayForm::BuildGrid() {
    using Row = const TDisplayRow&;
    grid_.Attach(
        *tvKat,
        {
            {{"StartNr", "Stnr", 50, cvShown, ftInteger}, [](Row r) { return r.Team.StartNr; }},
            {{"Pl", "Platz", 50, cvShown, ftInteger},
             [](Row r) { return r.Zeit.Pl > 0 ? r.Zeit.Pl : INT_MAX; },
             [this](Row r) {
                 // An asterisk marks a place if its time includes the wait for a mass restart.
                 const bool isByClock = standings_.Point >= FirstControlPoint && r.ImNotstart;
                 return (isByClock ? "*" : "") + IntFeldToRptStr(r.Zeit.Pl);
             }},
            {{"Zeit", "Zeit", 70, cvShown, ftInteger},
             [](Row r) { return r.Zeit.SortPlatz(); },
             [this](Row r) { return TimeFormatter().TimeOrGap(r.Zeit); }},
            {{"Staffel", "Staffel", 160, cvShown, ftString}, [](Row r) { return r.Team.Staffel; }},
            {{"Nat", "Nat", 45, cvShown, ftString}, [](Row r) { return r.Team.Nat; }},
            {{"Name", "Name", 140, cvShown, ftString}, [](Row r) { return r.Runner.Name; }},
            {{"StrStart", "Start", 75, cvShown, ftInteger},
             [](Row r) { return r.StrStart; },
             [this](Row r) { return TimeFormatter().MomentText(r.StrStart); }},
            {{"Ziel", "Ziel", 75, cvShown, ftInteger},
             [](Row r) { return r.Ziel; },
             [this](Row r) { return TimeFormatter().MomentText(r.Ziel); }},
            {{"StrZeit", "Streckenzeit", 95, cvShown, ftInteger},
             [](Row r) { return r.Str.SortWert(); },
             [this](Row r) { return TimeFormatter().TimeAndPlace(r.Str); }},
            {{"LNr", "QV_Strecke", 60, cvHidden, ftInteger}, [](Row r) { return r.Runner.LNr; }},
            {{"KatKurz", "Kategorie", 75, cvHidden, ftString},
             [this](Row) { return standings_.Kat.KatKurz; }},
            {{"ChipNr", "Chipnr", 70, cvHidden, ftInteger},
             [](Row r) { return NumberCell(r.Runner.ChipNr); }},
        });
    grid_.AddTeamExtraColumns();
    tvKat->Column("Zeit").SetSortOrder(soAscending);
    grid_.SetCellStyler([](Row row, const QString& column, TGridCell& cell) {
        if (column == "Zeit" && row.Zeit.NCKen != 0) cell.Background = NotClassified;
    });
}
