// The tabs of the window "Notstart" that list the runners of a mass restart.
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBTables.h"
#include "startlists/massrestart/QVStlNotstart.h"
#include "startlists/rules/Notstart.h"
#include "startlists/rules/Startliste.h"

namespace {

constexpr auto ZielColumn = "ZielV";
constexpr auto StartColumn = "Start";
constexpr auto FestColumn = "NsFest";
constexpr auto StaffelColumn = "Staffel";
constexpr auto IsNotstartColumn = "IsNotstart";
// Both hints also serve as the question in ConfirmAndStoreFixed(), which appends the question
// mark.
constexpr auto FixHint = "Ausgewaehlte Laeufer fest in den Notstart setzen";
constexpr auto ReleaseHint = "Ausgewaehlte Laeufer aus dem fixierten Notstart nehmen";

const QColor NotstartGround(0xFF, 0xDD, 0xFF);
const QColor ListedGround(0xDD, 0xFF, 0xDD); // legs whose runners are listed

// The values are matched to columns by position, so their order must be that of AddColumns() in
// BuildTeilnView(). The team's IdNr goes into the internal StIdNr column, from which
// ConfirmAndStoreFixed() reads it.
QVariantList LaeuferRowValues(const TStlStart& start) {
    const TRaceTeam& staffel = *start.Staffel;
    const TRaceLeg& strecke = start.Strecke();
    // A missing start counts as "not started" only if this holds for the whole team. Otherwise the
    // value stays Zeit::Keine, and the grid shows the runner as waiting.
    const bool isNotStarted = strecke.Start == Zeit::Keine && start.IsTeamNichtAngetreten();
    return {staffel.KatKurz(),
            staffel.StartNr,
            SortLNr(start.Laeufer->LNr),
            start.ZielOfPreviousLeg(),
            isNotStarted ? Zeit::NichtAngetreten : strecke.Start,
            strecke.IsFixedToNotstart,
            AKPrefix(staffel) + staffel.Staffel,
            start.Laeufer->Name,
            staffel.IdNr,
            start.IsImNotstart()};
}

} // namespace

// --- The frame ---

void TQVStlNotstartForm::BuildTeilnView() {
    tvTeiln = WorkGrid->AddView("tvTeiln");
    // Both levels share one view, so the tabs for a class and for a restart time use the same
    // columns, handlers and rows.
    WorkGrid->AddLevel("lvTeiln", "Kategorie", tvTeiln);
    WorkGrid->AddLevel("lvNotStartZ", "Notstartzeit", tvTeiln);
    AttachView(*tvTeiln);
    tvTeiln->Options = {.Editing = false, .ColumnFiltering = false, .CellSelect = false};
    tvTeiln->NoDataText = "- Keine Staffeln gefunden -";
    tvTeiln->AddColumns({{Kat::KatKurz, "Kategorie", 75},
                         {Teiln::StartNr, "Stnr", 55, cvShown, IntegerCells(6)},
                         {TeilnSt::LNr, "Strecke", 60, cvShown, ftInteger},
                         {ZielColumn, "Ziel", 75, cvShown, ftInteger},
                         {StartColumn, "Start", 75, cvShown, ftInteger},
                         {FestColumn, "Ns_Fest", 55, cvShown, ftBoolean},
                         {StaffelColumn, "Staffel", 150},
                         {TeilnSt::Name, "Name", 130},
                         {TeilnSt::StIdNr, "", 60, cvInternal, ftInteger},
                         {IsNotstartColumn, "", 60, cvInternal, ftBoolean}});
    tvTeiln->Column(Teiln::StartNr).SetSortOrder(soAscending);
    // The column keeps the number from SortLNr() and only its display changes, so sorting and the
    // lookup of the leg still work on the number.
    tvTeiln->Column(TeilnSt::LNr).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = LegText(tvTeiln->Value(row, TeilnSt::LNr).toInt());
    };
    // The handlers run after the loop has ended, so each captures its column name by value.
    for (const QString column : {ZielColumn, StartColumn}) {
        tvTeiln->Column(column).OnGetDisplayText = [this, column](TGridRecord row, QString& text) {
            const int zeit = tvTeiln->Value(row, column).toInt();
            text = ZeitText(zeit);
            if (zeit == Zeit::NichtAngetreten) text = MLText("N Ang");
            // Only a missing start means waiting. A missing finish of the previous leg keeps the
            // text from ZeitText().
            if (zeit == Zeit::Keine && column == StartColumn) text = MLText("Wartet");
        };
    }
    tvTeiln->OnDrawCell = [this](QPainter&, TGridCell& cell) { StyleTeilnCell(cell); };
    tvTeiln->OnCellDblClick = [this](const TGridHit& hit) {
        // Runners can be changed only on the tab of one class. There a double click reverses the
        // clicked runner's mark, whatever else is selected.
        if (Tab() != tabKat) return;
        ConfirmAndStoreFixed({hit.Record}, !tvTeiln->Value(hit.Record, FestColumn).toBool());
    };
    // The grid reports no change between tabs that share a view.
    Connect(WorkTabs, &QTabBar::currentChanged, this, [this] { HandleTabChange(); });

    spWorkLeft->SetCaption("Notstart");
    gb_Settings->SetCaption("Kategorie");
    fld_ShowNsOnly = AddCheckbox(gb_Settings, "fld_ShowNsOnly", "Zeige nur Notstarter");
    Connect(fld_ShowNsOnly, &QAbstractButton::clicked, this, [this] {
        RefreshTeiln();
        FocusWorkGrid();
    });

    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    gb_Kat->Items->addLayout(row);
    btn_SetNotStart = AddPushButton(row, "btn_SetNotStart", "Fixieren", FixHint, [this] {
        ConfirmAndStoreFixed(tvTeiln->SelectedRecords(), true);
    });
    btn_resetNotstart =
        AddPushButton(row, "btn_resetNotstart", "Zuruecksetzen", ReleaseHint,
                      [this] { ConfirmAndStoreFixed(tvTeiln->SelectedRecords(), false); });
    row->addStretch();
    // SetPanelMode() shows these buttons once a tab with runners is current.
    btn_SetNotStart->hide();
    btn_resetNotstart->hide();
}

// Runners in the mass restart get its colour on their start, and on the fixed mark only if it is
// set. The error colour is left for runners outside it who have no start.
void TQVStlNotstartForm::StyleTeilnCell(TGridCell& cell) const {
    const QString& column = cell.Column->FieldName();
    const QVariant value = tvTeiln->Value(cell.Record, *cell.Column);
    if (tvTeiln->Value(cell.Record, IsNotstartColumn).toBool()) {
        const bool isFest = column == FestColumn && value.toBool();
        if (column == StartColumn || isFest) cell.Background = NotstartGround;
    } else if (column == StartColumn && value.toInt() == Zeit::Keine) {
        cell.Background = Look::Error;
    }
}

// --- Tabs ---

int TQVStlNotstartForm::FocusedNotstartZeit() const {
    // Without an active board or a focused column the result is Zeit::Keine, which
    // EnableViewTabs() takes as "no restart chosen".
    const TZNGridColumn* column = IsBoardActive() ? tvOrg->FocusedColumn() : nullptr;
    return column ? TStartBoard::ZeitOf(*column) : Zeit::Keine;
}

void TQVStlNotstartForm::EnableViewTabs() {
    if (Creating) return;
    // The runner tabs show what RefreshTeiln() reads from the tables, so they are hidden while
    // Geaendert() reports changes. The class tab also needs a class in the panel.
    const bool hasZeit = !Geaendert() && FocusedNotstartZeit() != Zeit::Keine;
    const QString zeit = ZeitText(FocusedNotstartZeit()) + ": ";
    WorkTabs->setTabText(tabKat, zeit + shownKat_.KatKurz);
    WorkTabs->setTabText(tabZeit, zeit + MLText("Alle"));
    WorkTabs->SetTabVisible(tabKat, hasZeit && PanelCell().Key);
    WorkTabs->SetTabVisible(tabZeit, hasZeit);
}

void TQVStlNotstartForm::HandleTabChange() {
    if (Creating || Closing) return;
    KatGrid->setVisible(Tab() == tabOrg);
    // Several rows can be selected only where the buttons for fixing and releasing are offered.
    tvTeiln->Options.MultiSelect = Tab() == tabKat;
    tvTeiln->ApplyOptions();
    SelectKat();
    RefreshTeiln();
    FocusWorkGrid();
}

// Sets colours in both cases, because the same controls are used again for other classes and tabs
// and would otherwise keep an old mark.
static void MarkListedLeg(TZNLabel& label, TZNWKZeitEdit& edit, bool isListed) {
    QPalette colors = label.palette();
    colors.setColor(QPalette::Active, QPalette::WindowText, isListed ? BoardLook::Note : Qt::black);
    label.setPalette(colors);
    if (isListed) {
        edit.SetReadOnlyColor(ListedGround, 255);
    } else {
        edit.SetReadOnlyOptions();
    }
}

// Shows the buttons of the current tab: for editing mass restarts, or for assigning runners to
// them.
void TQVStlNotstartForm::SetPanelMode() {
    // True on both runner tabs, but the panel is hidden on tabZeit, so the buttons for fixing
    // appear only on tabKat.
    const bool isFixing = Tab() != tabOrg;
    BottomPanel->setVisible(Tab() != tabZeit);
    for (QWidget* button : {btn_Post, btn_Cancel, btn_ResetKat}) button->setVisible(!isFixing);
    for (QWidget* button : {btn_SetNotStart, btn_resetNotstart}) button->setVisible(isFixing);
    if (PanelCell().Key && !shownKat_.HasStart()) {
        fld_StartZ1->SetReadOnlyColor(Look::Error, 255);
    } else {
        fld_StartZ1->SetReadOnlyOptions();
    }
    // Runs to MaxLegs and not to AnzL, so that controls beyond the class's last leg get disabled.
    // With AnzL 3, legs 2 and 3 are enabled and the rest are not.
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        TZNWKZeitEdit& edit = *fld_NotstartZ1[lNr];
        edit.setEnabled(lNr <= shownKat_.AnzL);
        if (edit.isReadOnly() != isFixing) edit.setReadOnly(isFixing);
        lbl_Ns[lNr]->setEnabled(lNr <= shownKat_.AnzL);
        MarkListedLeg(*lbl_Ns[lNr], edit,
                      isFixing && shownKat_.Notstart[lNr] == FocusedNotstartZeit());
    }
}

// --- The runners ---

void TQVStlNotstartForm::RefreshTeiln() {
    if (Tab() == tabOrg) return;
    const TWaitCursor wait;
    const bool isOneKat = Tab() == tabKat;
    // The checkbox counts only on the class tab. The tab for a time lists just the runners who are
    // in the mass restart or waiting.
    const bool showsAll = isOneKat && !fld_ShowNsOnly->isChecked();
    {
        // The old rows go before the tables are read, so a failed read leaves an empty grid and
        // not the runners of another tab or time.
        const TGridUpdate update(*tvTeiln);
        tvTeiln->ClearRecords();
    }
    RunOrAbort([&] {
        for (TKarteiTable* table : {&KatDB, &TeilnDB, &TeilnstDB, &ClubDB}) OpenTable(*table);
        // With a class number the list is limited to that class; nullopt stands for all classes.
        const TStartliste liste({TeilnDB, TeilnstDB, ClubDB, KatDB}, fld_NameLayout->NameLayout(),
                                isOneKat ? std::optional(shownKat_.KatNr) : std::nullopt);
        const TGridUpdate update(*tvTeiln);
        for (const TStlStart& start : liste.LaeuferOfNotstartLegs(FocusedNotstartZeit())) {
            if (showsAll || start.IsImNotstart() || start.IsWaiting()) {
                tvTeiln->AddRecord(LaeuferRowValues(start));
            }
        }
    });
    FocusAndSelectTeilnRow(0);
}

// If an error occurs, runners who were already changed stay changed.
void TQVStlNotstartForm::ConfirmAndStoreFixed(const std::vector<TGridRecord>& rows, bool isFixed) {
    const auto teamIn = [this](TGridRecord row) {
        return tvTeiln->Value(row, TeilnSt::StIdNr).toInt();
    };
    const auto legIn = [this](TGridRecord row) {
        return SplitLNr(tvTeiln->Value(row, TeilnSt::LNr).toInt()).Leg;
    };
    // A set counts a team once, even if several of its runners are selected.
    std::set<int> changed;
    RunOrAbort([&] {
        TNotstartFixer fixer(TeilnDB, KatDB);
        for (const TGridRecord row : rows) {
            const int stIdNr = teamIn(row);
            if (fixer.WouldChangeResults(stIdNr, legIn(row), isFixed)) changed.insert(stIdNr);
        }
    });
    // The user is asked before the first runner is stored, and only if results would change.
    if (!changed.empty()) {
        ConfirmResultChange(static_cast<int>(changed.size()),
                            MLText(isFixed ? FixHint : ReleaseHint) + '?');
    }

    // Identifies a runner by team and number, because his row can move when the grid is filled
    // again.
    const auto runnerIn = [this](int row) {
        const TGridRecord record = tvTeiln->RecordAt(row);
        return std::pair(tvTeiln->Value(record, TeilnSt::StIdNr),
                         tvTeiln->Value(record, TeilnSt::LNr));
    };
    // Focus and scroll position must be noted before RefreshTeiln() replaces the rows and focuses
    // the first one.
    int focused = tvTeiln->FocusedRow();
    const auto runner = runnerIn(focused);
    const int top = tvTeiln->TopRow();
    QString team;
    const bool isDone = Guarded([&] {
        RunOrAbort(
            [&] {
                const TWaitCursor wait;
                TNotstartFixer fixer(TeilnDB, KatDB);
                for (const TGridRecord row : rows) {
                    // Set before each store, so that after an error it names the team where the
                    // work stopped. If it is still empty, no runner was reached and the message
                    // below is left out.
                    team = tvTeiln->Value(row, Teiln::StartNr).toString() + ' ' +
                           tvTeiln->Value(row, StaffelColumn).toString();
                    fixer.StoreFixedToNotstart(teamIn(row), legIn(row), isFixed);
                }
            },
            Teiln::Table);
    });
    if (!isDone && !team.isEmpty()) {
        ShowFehler(this, MLText("Abgebrochen bei Staffel") + ' ' + team.trimmed());
    }
    // Runs after a failure too, since runners stored before it have new values.
    RefreshTeiln();
    FocusWorkGrid();
    tvTeiln->SetTopRow(top);
    // If the runner is no longer listed, the old row number stays. FocusAndSelectTeilnRow() then
    // limits it: row 9 in a grid that now has 8 rows becomes row 7.
    for (int row = 0; row < tvTeiln->RowCount(); ++row) {
        if (runnerIn(row) == runner) focused = row; // runners may have been added or removed
    }
    FocusAndSelectTeilnRow(focused);
}

void TQVStlNotstartForm::FocusAndSelectTeilnRow(int row) {
    // An empty grid has no row to focus, and std::clamp() must not get an upper bound of -1 below
    // its lower bound of 0.
    if (tvTeiln->RowCount() == 0) return;
    tvTeiln->FocusRow(std::clamp(row, 0, tvTeiln->RowCount() - 1));
    tvTeiln->ClearSelection();
    tvTeiln->SetSelected(tvTeiln->FocusedRecord(), true);
}
