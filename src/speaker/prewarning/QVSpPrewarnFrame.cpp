// The controls of the prewarning window, and its columns with their texts and colours.
#include "speaker/prewarning/QVSpPrewarn.h"

#include "framework/work/WorkColumnChooser.h"

namespace {
constexpr int BoardImage = 2, ClearImage = 2;
} // namespace

void TQVSpPrewarnForm::BuildTopPanel() {
    TopPanel->show();
    TopPanel->Items->setContentsMargins(6, 4, 6, 4);
    fld_Posten = AddControl<TZNCombobox>(TopPanel, "fld_Posten");
    QFont bold;
    bold.setBold(true);
    fld_Posten->setFont(bold);
    // Goes through RefreshData(), so choosing another control also switches the board off and no
    // rows of two controls mix on it.
    fld_Posten->OnChange = [this] { RefreshData(); };
    btn_TVActivate =
        AddMenuItem(TopPanel, "btn_TVActivate", {}, "Anzeigetafel aktivieren",
                    {ImageModul().imlWorkSpeaker, BoardImage}, [this] { ActivateBoard(); });
    btn_TVRestart = AddMenuItem(TopPanel, "btn_TVRestart", {}, "Anzeige loeschen/zuruecksetzen",
                                WorkButtonImage(ClearImage), [this] {
                                    // DeactivateBoard() clears the display only if the board was
                                    // active. Clearing here in the other case means that the
                                    // button gives one clearing call either way.
                                    if (!BoardActive) DisplayClearDisplay(PrewarnMode);
                                    DeactivateBoard();
                                });
    StatusLED = AddControl<TZNCSLed>(TopPanel, "StatusLED");
    SetBoardLed(false);
    TopPanel->Items->addStretch(1);
}

void TQVSpPrewarnForm::BuildSettings() {
    gb_Settings->SetCaption("Ansicht");
    fld_UpdateIntervall = AddDurationEdit(gb_Settings, "fld_UpdateIntervall", "Intervall");
    fld_WatchTime = AddDurationEdit(gb_Settings, "fld_WatchTime", "Zeitraum");
    fld_AutoScroll = AddCheckbox(gb_Settings, "fld_AutoScroll", "Automatisch rollen");
    AddHighlightFields(gb_Settings);
    btn_OKView =
        AddPushButton(gb_Settings, "btn_OKView", "Uebernehmen", {}, [this] { btn_OKViewClick(); });

    TZNGroupbox* const group = AddGroup(tbWorkLeft, "gb_QuickResult", "Schnell-Rangliste");
    fld_ShowQuickResult = AddCheckbox(group, "fld_ShowQuickResult", "Anzeigen");
    fld_AutoQuickResult = AddCheckbox(group, "fld_AutoQuickResult", "Letzten Stempel automatisch");
    // Both choices are bound to the form settings and start switched off. fld_AutoScroll is not
    // bound: ReadSettings() loads it and btn_OKViewClick() saves it.
    FormSettings.Bind(fld_ShowQuickResult, "ShowQuickResult", false, objectName());
    FormSettings.Bind(fld_AutoQuickResult, "AutoQuickResult", false, objectName());
    for (TZNCheckbox* box : {fld_ShowQuickResult, fld_AutoQuickResult, fld_AutoScroll}) {
        // The panel is shown or hidden first, then BuildQuickResult() fills it or returns at once
        // if it is hidden. A click on automatic scrolling works from the next update on, because
        // ShowRows() and Update() ask the checkbox itself.
        box->OnClick = [this] {
            ShowBottomPanel(fld_ShowQuickResult->isChecked());
            BuildQuickResult();
        };
    }
    fld_maxQuickResult = AddLabeled<TZNIntegerEdit>(group, "fld_maxQuickResult", "Nur die ersten");
    // Four characters allow at most 9999 places.
    fld_maxQuickResult->MaxLength = 4;
    AddPushButton(group, "btn_QRGridColumns", "Spalten", {}, [this] {
        // The column menu is filled for the lower grid just before it opens, so that it acts on
        // tvQR and not on the main grid.
        smWorkGridColumns->FillWorkGridColumns(*tvQR);
        PopupSubMenu(smWorkGridColumns);
    });
}

void TQVSpPrewarnForm::BuildKatChoice() {
    using Row = const TKatRow&;
    gb_Kategorien = Named("gb_Kategorien", new TZNGroupbox("Kategorien"));
    // Index 1 puts the classes in second place in the left bar, although BuildSettings() has
    // already added the group of the quick ranking there.
    tbWorkLeft->Items->insertWidget(1, gb_Kategorien);
    auto* const grid = AddControl<TZNAuswahlGrid>(gb_Kategorien, "AuswKatGrid");
    grid->setFixedHeight(150);
    tvAuswKat = grid->AddView("tvAuswKat");
    grid->AddLevel("AuswKatLevel", {}, tvAuswKat);
    EnableLayoutStorage(*grid);
    tvAuswKat->NoDataText = "Keine Kategorien gefunden";
    tvAuswKat->Options.Indicator = false;
    // The key of a row is its class number, which lets FillKatChoice() find the record of a stored
    // number with RecordOf().
    katGrid_.Attach(
        *tvAuswKat,
        {{{"KatNr", "Nr", 40, cvShown, ftInteger}, [](Row r) { return r.KatNr; }},
         {{"KatKurz", "Kategorie", 95, cvShown, ftString}, [](Row r) { return r.KatKurz; }}});
    // The order on the screen is by short name, whereas KatListe() returns the classes by number.
    tvAuswKat->Column("KatKurz").SetSortOrder(soAscending);
    // Only the caption changes at once. The list takes over the new choice when Rules() is next
    // called, at the latest with the following update.
    tvAuswKat->OnSelectionChanged = [this] { ShowSelectedKatCount(); };
    btn_AuswKatSelect =
        AddPushButton(gb_Kategorien, "btn_AuswKatSelect", "Alles markieren/loeschen", {}, [this] {
            // Decided before the focus moves, so that a selection changed by focusing cannot
            // influence it. With 5 of 12 classes selected all get selected, with 12 of 12 none.
            const bool hasAll = tvAuswKat->SelectedCount() == tvAuswKat->RecordCount();
            tvAuswKat->FocusRow(0);
            hasAll ? tvAuswKat->ClearSelection() : tvAuswKat->SelectAll();
        });
}

// --- The grids ---

QString TQVSpPrewarnForm::PlatzText(const TErgWert& zeit, bool imNotstart) const {
    // PlacedByOther is a code in the field of the place, so it must be caught before the place is
    // written as a number.
    if (zeit.Pl == PlacedByOther) return "*";
    if (zeit.NCKen == Wertung::AK) return MLText("AK_notclass");
    // A place of 0 means that there is none, and the cell stays empty.
    if (zeit.Pl == 0) return {};
    // Away from the finish, a star marks the place of a runner in the Notstart: place 3 reads "*3"
    // at a control but "3" at the finish.
    return (imNotstart && !list_.IsFinish() ? "*" : "") + QString::number(zeit.Pl);
}

void TQVSpPrewarnForm::BuildGrid() {
    using Row = const TPrewarnRow&;
    tvPrewarn->NoDataText = "Keine Stempel im Zeitraum";
    // Where a column has two functions, the first gives the value for sorting and the second the
    // text. This keeps times in numerical order, and INT_MAX puts rows without a place behind all
    // places.
    grid_.Attach(
        *tvPrewarn,
        {
            {{"Ziel", "Stempel", 80, cvShown, ftInteger},
             [](Row r) { return r.Ziel; },
             [this](Row r) { return TimeFormatter().MomentText(r.Ziel); }},
            {{"StartNr", "Stnr", 55, cvShown, ftInteger}, [](Row r) { return r.Team.StartNr; }},
            {{"LNr", "QV_Strecke", 60, cvShown, ftInteger}, [](Row r) { return r.LNr; }},
            {{"Staffel", "Staffel", 180, cvShown, ftString}, [](Row r) { return r.Team.Staffel; }},
            {{"Name", "Name", 160, cvShown, ftString}, [](Row r) { return r.Runner.Name; }},
            {{"Kat", "Kategorie", 75, cvShown, ftString}, [](Row r) { return r.KatKurz; }},
            {{"Pl", "Platz", 50, cvShown, ftInteger},
             [](Row r) { return r.Zeit.Pl > 0 ? r.Zeit.Pl : INT_MAX; },
             [this](Row r) { return PlatzText(r.Zeit, r.ImNotStart); }},
            {{"Zeit", "Zeit", 75, cvShown, ftInteger},
             [](Row r) { return r.Zeit.SortWert(); },
             [this](Row r) { return TimeFormatter().TimeOrGap(r.Zeit); }},
            {{"Diff", "Time_Behind", 70, cvHidden, ftInteger},
             [](Row r) { return r.Zeit.Diff; },
             [this](Row r) { return TimeFormatter().GapText(r.Zeit.Diff); }},
            {{"Start", "Start", 80, cvHidden, ftInteger},
             [](Row r) { return r.Start; },
             [this](Row r) { return TimeFormatter().MomentText(r.Start); }},
            {{"Jgg", "Jgg", 50, cvHidden, ftInteger}, [](Row r) { return r.Runner.Jgg; }},
            {{"Maennlich", "Geschlecht", 70, cvHidden, ftBoolean},
             [](Row r) { return r.Runner.Maennlich; }},
            {{"ChipNr", "Chipnr", 70, cvHidden, ftInteger},
             [](Row r) { return NumberCell(r.Runner.ChipNr); }},
            {{"ImNotStart", "Notstart", 70, cvHidden, ftBoolean},
             [](Row r) { return r.ImNotStart; }},
        });
    grid_.AddTeamExtraColumns();
    // Puts the newest punch at the bottom. ShowRows() depends on this order when it focuses the
    // last row as the newest.
    tvPrewarn->Column("Ziel").SetSortOrder(soAscending);
    grid_.SetCellStyler([](Row row, const QString& column, TGridCell& cell) {
        const bool isResult = column == "Zeit" || column == "Pl";
        const bool isWho = column == "Staffel" || column == "StartNr" || column == "LNr";
        // A marker colours who it is in any case, but time and place only if the runner has a
        // place.
        if (row.Marker && (isWho || (isResult && row.Zeit.Pl > 0)))
            cell.Background = RaceLook::Marked;
        // Comes after the marker on purpose: in the time column the colour for a time that is not
        // official replaces the one for marked rows.
        if (column == "Zeit" && !row.ZeitOffz) cell.Background = RaceLook::Doubtful;
        // Applied last, on top of the background chosen above. A marked leader without an official
        // time thus has a marked place, a doubtful time and the style of the first in both cells.
        if (isResult && row.Zeit.Pl == 1) RaceLook::StyleAsFirst(cell);
    });
}

void TQVSpPrewarnForm::BuildQuickResultGrid() {
    using Row = const TQuickRow&;
    // Appears when no row is focused, since BuildQuickResult() then passes an empty ranking.
    tvQR->NoDataText =
        "Klicken Sie oben auf den Teilnehmer, um seine Schnell-Rangliste anzuzeigen!";
    const auto zeitText = [this](Row row) {
        // Teams out of competition get a normal time, because the place already shows their status.
        TErgWert zeit = row.Zeit;
        // Other rows keep their code, so that TimeOrGap() can show it in place of a time.
        if (zeit.NCKen != Wertung::AK) return TimeFormatter().TimeOrGap(zeit);
        zeit.NCKen = 0;
        // Such a team may have no gap. Zeit::Keine would otherwise enter the formatting as if it
        // were a real difference.
        if (zeit.Diff >= Zeit::Keine) zeit.Diff = 0;
        return TimeFormatter().TimeOrGap(zeit);
    };
    // Place and time both sort by Nr, the position that list_ gave the row. The order therefore
    // stays right for rows whose place is a star, a status or empty.
    quickGrid_.Attach(
        *tvQR,
        {
            {{"ZwPl", "Platz", 50, cvShown, ftInteger},
             [](Row r) { return r.Nr; },
             [this](Row r) { return PlatzText(r.Zeit, r.ImNotstart); }},
            {{"StartNr", "Stnr", 55, cvShown, ftInteger}, [](Row r) { return r.Team.StartNr; }},
            {{"ZwZeit", "Zeit", 75, cvShown, ftInteger}, [](Row r) { return r.Nr; }, zeitText},
            {{"ZwDiff", "Time_Behind", 70, cvHidden, ftInteger},
             [](Row r) { return r.Zeit.Diff; },
             [this](Row r) { return TimeFormatter().GapText(r.Zeit.Diff); }},
            {{"Staffel", "Staffel", 180, cvShown, ftString}, [](Row r) { return r.Team.Staffel; }},
            {{"Name", "Name", 160, cvShown, ftString}, [](Row r) { return r.Name; }},
            {{"Kat", "Kategorie", 75, cvHidden, ftString}, [](Row r) { return r.KatKurz; }},
        });
    tvQR->Column("ZwZeit").SetSortOrder(soAscending);
    quickGrid_.SetCellStyler([](Row row, const QString&, TGridCell& cell) {
        // The same flag tells BuildQuickResult() which row to scroll to.
        if (row.Sel) cell.Background = RaceLook::Chosen;
    });
}

void TQVSpPrewarnForm::OptimizeWorkGrid() {
    // Pairs of columns in the upper and lower grid with the same kind of content. Lower columns
    // that are not listed keep their own width.
    constexpr std::pair<const char*, const char*> sameWidths[]{{"StartNr", "StartNr"},
                                                               {"Pl", "ZwPl"},
                                                               {"Zeit", "ZwZeit"},
                                                               {"Name", "Name"},
                                                               {"Staffel", "Staffel"}};
    // Must run before the loop, which copies the fitted widths so that both grids line up.
    grid_.BestFit(Zoom());
    for (const auto& [above, below] : sameWidths) {
        tvQR->Column(below).SetWidth(tvPrewarn->Column(above).Width());
    }
}
