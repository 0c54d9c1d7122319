/*
 * Runs the speaker's window on top of standings_. Rebuild reads the chosen class and leg anew and
 * refills the control list, columns and rows. Update follows at the finish interval, reads the
 * race only if it has changed, and renews the radio controls once their own, counted interval is
 * over. Both hand the rows to the grid through ShowRows. Delete mode pauses the updates until the
 * user has clicked a split time or cancelled; leaving it refreshes the window.
 */
#include "speaker/standings/QVSpSpeaker.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

namespace {

constexpr int WindowCode = 6010;
constexpr int DeleteImage = 2;
constexpr char Section[] = "Speaker";
constexpr char TeamCaption[] = "Staffel";

void AddHeading(TControlPlace place, const QString& text) {
    auto* const label = new TZNLabel(text);
    QFont bold;
    bold.setBold(true);
    label->setFont(bold);
    place.Items->addWidget(label);
}

} // namespace

TQVSpSpeakerForm::TQVSpSpeakerForm(QWidget* owner) : TLegForm(owner, "QVSpSpeakerForm", Section) {
    setWindowTitle("Speaker Unterstuetzung");
    resize(1250, 680);
    AddMarkerAndZoomItems([this] {
        // Markers belong to the rows of standings_; the grid only gets them through ShowRows.
        for (TSpeakerRow& row : standings_.Rows) row.Marker = {};
        ShowRows();
    });
    miDeletePunch =
        AddMenuItem(mnWorkMenue, "miDeletePunch", "Loeschen", "Unplausible Zwischenzeit loeschen",
                    WorkButtonImage(DeleteImage), [this] {
                        if (!Refreshing) SetDeleteMode(true);
                    });
    MoveLayoutItemsToWorkMenu();

    fld_ShowSel = AddCheckbox(TopPanel, "fld_ShowSel", "Nur markierte Staffeln zeigen");
    fld_ShowSel->OnClick = [this] { tvKat->UpdateRowsAndTexts(); };
    TopPanel->Items->addStretch(1);
    AddClockFields(TopPanel);

    BottomPanel->Items->setContentsMargins(6, 4, 6, 4);
    BottomPanel->Items->addWidget(
        new TZNLabel("Klicken Sie auf die Zwischenzeit, die geloescht werden soll!"));
    // Puts the cancel button at the right, where TopPanel has only clocks. If the user
    // double-clicks it, the first click brings back TopPanel, and the second one does no harm.
    BottomPanel->Items->addStretch(1);
    AddPushButton(BottomPanel, "btn_CancelDelete", "Abbrechen", {},
                  [this] { SetDeleteMode(false); });
    // BottomPanel replaces TopPanel while the user deletes a split time.
    WorkPanel->Items->removeWidget(BottomPanel);
    // Index 0 puts it at the top of WorkPanel, so the hint appears where the user has just seen
    // TopPanel.
    WorkPanel->Items->insertWidget(0, BottomPanel);

    BuildSettings();
    BuildGrid();
    tvTeam = AddBottomView("tvTeam", TeamCaption);
    BuildTeamRunnerGrid();
    tvKat->OnFocusedRecordChanged = [this] { FillTeamPanel(); };
    tvKat->OnCellClick = [this](const TGridHit& hit) {
        if (IsDeletingPunch) ConfirmAndDeletePunch(hit);
    };
    tvKat->OnCellDblClick = [this](const TGridHit& hit) {
        const TSpeakerRow* const row = grid_.RowOf(hit.Record);
        if (!row) return;
        // The marker is switched in standings_, not in the grid's row, since the next ShowRows
        // fills the grid from there. The row is found by its key.
        standings_.FindRow(row->Key())->Marker.Toggle(CurrentWKZeitWithinDay());
        ShowRows();
    };
}

void TQVSpSpeakerForm::BuildSettings() {
    gb_Settings->SetCaption("Ansicht");
    AddHeading(gb_Settings, "Aktualisierungs-Intervalle");
    fld_ZielIntervall = AddDurationEdit(gb_Settings, "fld_ZielIntervall", "Zielzeiten");
    fld_ZwiIntervall = AddDurationEdit(gb_Settings, "fld_ZwiIntervall", "Zwischenzeiten");
    AddHeading(gb_Settings, "Farbige Markierungen");
    AddHighlightFields(gb_Settings);
    btn_OKView =
        AddPushButton(gb_Settings, "btn_OKView", "Uebernehmen", {}, [this] { btn_OKViewClick(); });
    fld_ShowTeam = AddCheckbox(gb_Settings, "fld_ShowTeam", "Staffeln anzeigen");
    fld_ShowTeam->OnClick = [this] {
        ShowBottomPanel(fld_ShowTeam->isChecked());
        FillTeamPanel();
    };
    FormSettings.Bind(fld_ShowTeam, "ShowTeam", false, objectName());

    TZNGroupbox* const group = AddGroup(tbWorkLeft, "gb_FunkPosten", "Funkpostens");
    fld_FunkPosten = AddControl<TZNAdvancedListbox>(group, "fld_FunkPosten");
    fld_FunkPosten->setFixedHeight(130);
    btn_OKFunkPosten = AddPushButton(group, "btn_OKFunkPosten", "Uebernehmen", {},
                                     [this] { SaveRadioControlSelection(); });
}

// --- Hooks ---

void TQVSpSpeakerForm::InitForm() {
    TLegForm::InitForm();
    HelpContext = WindowCode;
    // Sets the default intervals, which ReadSettings then uses for keys that the ini file lacks.
    StopAndSetIntervals({});
}

void TQVSpSpeakerForm::ReadSettings() {
    TLegForm::ReadSettings();
    const IniFile ini(FormIniDateiName);
    StopAndSetIntervals(
        TSpeakerIntervals::MakeValid(ini.ReadInteger(Section, "FinishInt", intervals_.Ziel),
                                     ini.ReadInteger(Section, "PunchInt", intervals_.Zwi)));
    ReadHighlightSettings(ini, Section);
}

void TQVSpSpeakerForm::AfterVisible() {
    ShowBottomPanel(fld_ShowTeam->isChecked());
    KatzeitTimer.start();
    TLegForm::AfterVisible();
}

void TQVSpSpeakerForm::RefreshData() {
    const QPointer<QWidget> self = this;
    TLegForm::RefreshData();
    // The base method may let the window be destroyed, so `self` must be tested before any member
    // is touched.
    if (!self || Creating || Refreshing) return;
    // The selection is stored without a limit; too many ticked controls are only reported here,
    // after the data has been loaded.
    if (std::ranges::count(controls_, true, &TRaceControl::Show) > MaxSpeakerControls) {
        SystemBeep(Beep::Warning);
        ShowMeldung(this, "Funkpostens", "Es koennen nur max. 5 Funkposten angezeigt werden.");
    }
}

void TQVSpSpeakerForm::RestoreOrgGridLayout() {
    TLegForm::RestoreOrgGridLayout();
    // Which radio columns are needed depends on the current controls, so they must be set again
    // after the base class has restored its layout.
    SetRadioColumns();
}

// --- Settings ---

void TQVSpSpeakerForm::StopAndSetIntervals(const TSpeakerIntervals& intervals) {
    // The one place that changes the intervals, so that intervals_, both edits and the update
    // timer agree. The timer runs at the finish interval; Update counts the longer wait for the
    // radio controls in steps of it.
    intervals_ = intervals;
    fld_ZielIntervall->SetWert(intervals.Ziel);
    fld_ZwiIntervall->SetWert(intervals.Zwi);
    StopAndSetUpdateInterval(intervals.Ziel);
}

void TQVSpSpeakerForm::btn_OKViewClick() {
    ClearFehler();
    for (QWidget* field : std::initializer_list<QWidget*>{fld_ZielIntervall, fld_ZwiIntervall,
                                                          fld_maxHighlight, fld_ClearHighlight}) {
        CheckEingabe(field);
    }
    CheckFehler();
    aktmaxHighlight = fld_maxHighlight->Value().toInt();
    // The edits then show what MakeValid has made of the input, and the same values are written to
    // the ini file below.
    StopAndSetIntervals(
        TSpeakerIntervals::MakeValid(fld_ZielIntervall->Wert(), fld_ZwiIntervall->Wert()));
    Guarded([this] {
        IniFile ini(FormIniDateiName);
        ini.WriteInteger(Section, "FinishInt", intervals_.Ziel);
        ini.WriteInteger(Section, "PunchInt", intervals_.Zwi);
        WriteHighlightSettings(ini, Section);
        ini.Save();
    });
    RefreshData();
}

void TQVSpSpeakerForm::SaveRadioControlSelection() {
    std::map<int, bool> showByIdNr;
    for (int i = 0; i < std::ssize(controls_); ++i) {
        // Item i of the list is controls_[i], because Rebuild fills the list in that order.
        // Unticked controls are passed too, otherwise a control could never be switched off.
        showByIdNr[controls_[i].IdNr] = fld_FunkPosten->IsChecked(i);
    }
    // After a table error nothing is refreshed, so the user's ticks remain for another try.
    if (RunOrShowTableError([&] { Tables.StoreShownControls(showByIdNr); })) RefreshData();
}

// --- The standings ---

TRaceScope TQVSpSpeakerForm::ScopeToRead(int katNr) const {
    // WithCards adds the chip table to those watched for changes and has readings made as a test
    // before the run sorted out.
    return {.KatNr = katNr,
            .WithCards = true,
            .IsProvisional = true,
            .NameLayout = fld_NameLayout->NameLayout()};
}

// Ignores the date, so that highlights expire even if the competition is on another day.
int TQVSpSpeakerForm::CurrentWKZeitWithinDay() const {
    // Markers are stamped with this value, and Update passes it to MarkerRules. Both must use the
    // same clock, or highlights would expire at the wrong time.
    return TWKZeit()
        .Init(QTime::currentTime(), TimeFormatter().Format, TimeFormatter().NullZeit)
        .Wert;
}

void TQVSpSpeakerForm::Rebuild() {
    RefreshKatChoice();
    const int katNr = ChosenKatNr();
    // Kept in a local until the race has been read too. If that read throws, controls_ still fits
    // the old standings and the list on the screen.
    std::vector<TRaceControl> controls = Tables.ReadControlsWithoutZiel(katNr, ChosenLNr());
    Race = Tables.Read(ScopeToRead(katNr));
    controls_ = std::move(controls);
    standings_ = {Race, katNr, ChosenLNr(), controls_, fld_NotstartAmEnde->isChecked()};
    // The standings have just been built with their controls, so the wait for the next update of
    // these starts anew.
    ZwiWaitTime = 0;

    fld_FunkPosten->clear();
    for (const TRaceControl& control : controls_) {
        fld_FunkPosten->AddCheckItem(control.Text(), control.Show);
    }
    // The ticks are about to go with the rows; with the filter left on, no team would be shown.
    fld_ShowSel->setChecked(false);
    // Taken as a key before Clear, since the focused row itself doesn't survive it.
    const int focusedTeam = grid_.Focused() ? grid_.Focused()->Key() : -1;
    grid_.Clear(); // also removes the ticks in column "X"
    SetRadioColumns();
    ShowRows();
    tvKat->FocusRecord(grid_.RecordOf(focusedTeam));
    SetTitle(ChoiceText());
    UpdateKatzeitClocks();
}

void TQVSpSpeakerForm::Update() {
    // Uses the class of the standings rather than the one now chosen in the window, so rows and
    // race belong together until Rebuild runs.
    Tables.Update(Race, ScopeToRead(standings_.Kat.KatNr));
    ZwiWaitTime += intervals_.Ziel;
    // With intervals of 5 and 12, the wait grows to 5, 10 and 15, so every third update includes
    // the controls. The excess of 3 is dropped, not carried over.
    const bool withControls = ZwiWaitTime >= intervals_.Zwi;
    if (withControls) ZwiWaitTime = 0;
    standings_.Update(Race, MarkerRules(CurrentWKZeitWithinDay()), withControls);
    ShowRows();
}

void TQVSpSpeakerForm::ShowRows() {
    grid_.Show(standings_.Rows);
    fld_AnzFertig->setText(QString::number(standings_.AnzFertig));
}

void TQVSpSpeakerForm::UpdateKatzeitClocks() {
    // Works on values already in standings_ and reads no table, so it can run more often than
    // Update.
    ShowClocks(TimeFormatter().Clocks(
        standings_.Kat.ElapsedGesamtzeit(CurrentWKZeit(), standings_.Restart),
        standings_.KatVorLeader, standings_.KataktLeader));
}

bool TQVSpSpeakerForm::FindStartNr(int startNr) {
    for (TSpeakerRow& row : standings_.Rows) {
        if (row.Team.StartNr.toInt() != startNr) continue;
        // Sets the marker instead of toggling it: searching for the same number again restarts the
        // highlight. Only teams of the shown class and leg can be found.
        row.Marker = {TMarker::Finish, CurrentWKZeitWithinDay()};
        ShowRows();
        tvKat->FocusRecord(grid_.RecordOf(row.Key()));
        return true;
    }
    return false;
}

void TQVSpSpeakerForm::FillTeamPanel() {
    // Saves reading the runner order while the panel is hidden. Ticking fld_ShowTeam calls this
    // method again.
    if (!fld_ShowTeam->isChecked()) return;
    const TSpeakerRow* const row = grid_.Focused();
    const TRaceTeam* const team = row ? Race.Team(row->Key()) : nullptr;
    spWorkBottom->SetCaption(team ? IntFeldToRptStrNull(team->StartNr) + ' ' + team->Staffel
                                  : MLText(TeamCaption));
    teamGrid_.Clear();
    if (!team) return;
    TTeilnStListe order;
    // This runs whenever the focus moves to another row, so an error becomes a hint instead of a
    // dialog, and the team's list stays empty.
    const TOutcome outcome =
        RunUnattended(LockWait, [&] { order = Tables.ReadRunnerOrder(team->IdNr); });
    if (!outcome) WriteHint(outcome.Error);
    std::vector<TTeamRow> rows;
    for (const TTeilnStZeile& line : order) {
        const TRaceRunner* const runner = team->RunnerById(line.IdNr);
        // The order comes fresh from the table, while Race may be older. A runner whom Race
        // doesn't know yet is left out.
        if (runner) rows.push_back({*team, *runner, line.LNrSort});
    }
    teamGrid_.Show(rows);
    // Rows of teamGrid_ have the runner's IdNr as key, so this focuses the runner to whom the row
    // above belongs.
    tvTeam->FocusRecord(teamGrid_.RecordOf(row->IdNr));
}

// --- Deleting a radio punch ---

// In delete mode, the rows aren't updated, so that they don't move under the user's mouse.
void TQVSpSpeakerForm::SetDeleteMode(bool isOn) {
    IsPaused = IsDeletingPunch = isOn;
    UpdateTimer.stop();
    deleteCell_ = {};
    for (QWidget* panel :
         std::initializer_list<QWidget*>{spWorkLeft, spWorkBottom, mnWorkMenue, miFormate}) {
        // Keeps the user from changing class, leg or layout while a cell is being chosen.
        panel->setEnabled(!isOn);
    }
    // Equal heights keep the grid in place when the panels are swapped; otherwise the rows would
    // shift under the mouse.
    if (isOn) BottomPanel->setFixedHeight(TopPanel->height());
    TopPanel->setVisible(!isOn);
    BottomPanel->setVisible(isOn);
    FocusWorkGrid();
    // Catches up on what was missed during the pause and removes a deleted split time from the
    // rows.
    if (!isOn) RefreshData();
}

bool TQVSpSpeakerForm::FormKeyDown(QKeyEvent* e) {
    if (!IsDeletingPunch || e->key() != Qt::Key_Escape) return TLegForm::FormKeyDown(e);
    SetDeleteMode(false);
    return true;
}

void TQVSpSpeakerForm::ConfirmAndDeletePunch(const TGridHit& hit) {
    const QPointer<QWidget> self = this;
    const TSpeakerRow* const row = grid_.RowOf(hit.Record);
    const int control = hit.Column ? ControlIndexOf(hit.Column->FieldName()) : -1;
    // A click beside the radio columns, or on one without a valid time, ends delete mode with a
    // beep and deletes nothing.
    if (!row || control < 0 || !row->Zw[control].Counts()) {
        SystemBeep();
        return SetDeleteMode(false);
    }
    // A copy, because the row may be gone when the question has been answered. Its Punch is the
    // state the user saw, which DeletePunchIfUnchanged compares with the stored one.
    const TSpeakerRow::TZw zw = row->Zw[control];
    // Where the cell has no text of its own, the question shows the plain time, so that the user
    // still sees what would be deleted.
    const QString time = ControlTimeOrGapText(zw).isEmpty() ? TimeFormatter().Time(zw.Wert)
                                                            : ControlTimeOrGapText(zw);
    const QString text = IntFeldToRptStr(row->Team.StartNr) + "  " + row->Team.Staffel + '\n' +
                         QString::number(standings_.aktLNr) + "  " + row->Name + '\n' +
                         standings_.ControlsList[control].Text() + "  " + time;
    deleteCell_ = hit;
    tvKat->UpdateRowsAndTexts();
    // The window can be closed while the question is open; `self` is then null, and neither Tables
    // nor the mode may be touched.
    if (FrageNein(this, "Diese Zwischenzeit loeschen?", text) && self) {
        RunOrShowTableError([&] {
            // The beep tells that the punch was changed or deleted elsewhere in the meantime.
            if (!Tables.DeletePunchIfUnchanged(zw.Punch)) SystemBeep();
        });
    }
    if (self) SetDeleteMode(false);
}
