/*
 * Runs the window in which punches are viewed, read in and deleted. RefreshData is the centre: it
 * brings the times up to date and has LoadPunches copy the punches into the grid, when the window
 * appears, after a station was read and after a deletion. The grid isn't bound to a table, so a
 * change in the database shows up only after such a reload. StempelDeleting switches between
 * viewing and the delete mode, in which several rows can be selected and other commands are
 * disabled.
 */
#include "finish/stations/QVZielSIStationenAuswerten.h"

#include "chips/driver/StationMessages.h"
#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "finish/ZielImages.h"
#include "finish/stations/PunchRows.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"

static constexpr QSize FirstSize{1290, 620};
static constexpr int StempelReport = 5090001, StationenReport = 5090002;
static constexpr int ButtonWidth = 100, ButtonGap = 6;

TQVZielSIStationenAuswertenForm::TQVZielSIStationenAuswertenForm(QWidget* owner)
    : TBaseWorkForm(owner, "QVZielSIStationenAuswertenForm") {
    setWindowTitle("SI-Stationen auswerten");
    WorkDB.SetTableName(SIPunch::Table);
    SIStationDB.SetTableName(SIStation::Table);
    TZNGridView& view = *tvWorkGridDB;
    // The grid works without a data set; LoadPunches adds its records one by one.
    view.SetDataSet(nullptr);
    view.AddColumns(PunchRowColumns());
    SetUpPunchRowTexts(view);
    // The rows are copies, so editing them would not reach the table. Deleting goes through
    // DeleteSelectedStempel instead.
    view.Options.Editing = view.Options.Inserting = view.Options.Appending = false;
    view.Options.Deleting = view.Options.CellSelect = view.Options.AlwaysShowEditor = false;
    view.Column(PunchRow::IdNr).SetSortOrder(soAscending);
    view.OnSelectionChanged = [this] { ShowAuswahlAnz(); };
    NameCol = &view.Column(PunchRow::Name);
    VornameCol = &view.Column(PunchRow::Vorname);
    BuildMenu();
    BuildDeleteStempelPanel();
    resize(FirstSize);
}

void TQVZielSIStationenAuswertenForm::BuildMenu() {
    for (TZNMenuItem* item : {miInsert, miDelete, miPost, miCancel}) item->hide();
    miStempelLoeschen =
        AddMenuItem(mnWorkMenue, "miStempelLoeschen", "LoeschenRem", "Stempel loeschen",
                    ZielImage(TZielImage::Delete), [this] { SetDeleteMode(true); });
    miStempelLesen = AddMenuItem(mnWorkMenue, "miStempelLesen", "Lesen", "Stempel einlesen",
                                 ZielImage(TZielImage::Connect),
                                 [this] { SIStationenLeseForm->ShowBesideOwner(); });
    miRptZielSIStationen =
        AddMenuItem(mnWorkMenue, "miRptZielSIStationen", "SI-Stationen", "Uebersicht SI-Stationen",
                    ZielImage(TZielImage::Duplicate),
                    [] { SendMsg(MainForm(), TOpenReportMsg(StationenReport)); });
    miRptZielSIStationenStempel =
        AddMenuItem(mnWorkMenue, "miRptZielSIStationenStempel", "Stempels", "Uebersicht Stempel",
                    ZielImage(TZielImage::Duplicate),
                    [] { SendMsg(MainForm(), TOpenReportMsg(StempelReport)); });
}

void TQVZielSIStationenAuswertenForm::BuildDeleteStempelPanel() {
    gb_Loeschen = AddGroup(BottomPanel, "gb_Loeschen", "Stempel loeschen");
    gb_Loeschen->SetUserCanFold(false);
    gb_Loeschen->Items->addWidget(new TZNLabel("Markieren Sie die Stempel und loeschen Sie sie!"));
    auto* const row = new QHBoxLayout;
    row->setSpacing(ButtonGap);
    gb_Loeschen->Items->addLayout(row);
    row->addWidget(new TZNLabel("Schnellauswahl"));
    btn_AuswStation = AddPushButton(row, "btn_AuswStation", "Station",
                                    "Alle Stempel der aktuellen Station auswaehlen",
                                    [this] { SelectPunchesOfSameStation(); });
    btn_AuswUnbekannt = AddPushButton(row, "btn_AuswUnbekannt", "Unbekannte",
                                      "Stempel von unbekannten Chips auswaehlen",
                                      [this] { SelectPunchesOfUnknownChips(); });
    // A condition that no row meets leaves just the clearing of the old selection.
    btn_AuswReset = AddPushButton(row, "btn_AuswReset", "Zuruecksetzen", "Auswahl zuruecksetzen",
                                  [this] { SelectPunches([](TGridRecord) { return false; }); });
    row->addStretch(1);
    btn_StempelLoeschen =
        AddPushButton(row, "btn_StempelLoeschen", "LoeschenRem", "Ausgewaehlte Stempel loeschen",
                      [this] { DeleteSelectedStempel(); });
    btn_Cancel = AddPushButton(row, "btn_Cancel", "Fertig!", {}, [this] { SetDeleteMode(false); });
    for (TZNButton* button :
         {btn_AuswStation, btn_AuswUnbekannt, btn_AuswReset, btn_StempelLoeschen, btn_Cancel}) {
        button->setMinimumWidth(ButtonWidth);
    }
}

void TQVZielSIStationenAuswertenForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = 5090;
    gb_NameLayout->hide();
    gb_ZeitFormat->show();
    WorkStatusLine->hide();
    fld_ShowStatusbar->hide();
}

void TQVZielSIStationenAuswertenForm::LinkTables() {
    TBaseWorkForm::LinkTables();
    AktWK()->LinkDB(SIStationDB);
}

void TQVZielSIStationenAuswertenForm::AfterCreate() {
    TBaseWorkForm::AfterCreate();
    // The reading dialog must exist before the menu item or CloseQuery runs, as both use the
    // pointer without checking it. It gets references to the two tables whose names the
    // constructor has set.
    SIStationenLeseForm = CreateForm<TOLChipSIStationenAuslesenForm>(this);
    SIStationenLeseForm->SetParametersStempel(WorkDB, SIStationDB);
}

void TQVZielSIStationenAuswertenForm::AfterVisible() {
    TBaseWorkForm::AfterVisible();
    RefreshData();
    FocusWorkGrid();
}

void TQVZielSIStationenAuswertenForm::CloseQuery(bool& canClose) {
    // During a reading the base class isn't asked at all. The window stays open, and Closing is
    // reset along with the answer.
    if (!SIStationenLeseForm->IsBusy()) return TBaseWorkForm::CloseQuery(canClose);
    canClose = Closing = false;
}

void TQVZielSIStationenAuswertenForm::HandleMessage(TZNMessage& message) {
    TBaseWorkForm::HandleMessage(message);
    // The result message comes after cards have been written, so the list is reloaded then. Other
    // messages leave the grid alone.
    if (message.As<TStationResultMsg>()) RefreshData();
}

// --- The punches ---

void TQVZielSIStationenAuswertenForm::RefreshData() {
    const TWaitCursor wait;
    Guarded([] { AktWK()->ReadWKCfg(); });
    UpdateZeitColumn();
    try {
        // This has a try block of its own, so that a failed update of the stored times doesn't
        // keep the punches from being loaded.
        UpdateWKZeiten(*AktWK());
    } catch (const EDatabaseError& error) {
        qWarning() << error.what(); // no message: the list computes its times itself
    }
    try {
        LoadPunches();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, SIPunch::Table);
    }
    EnableControls();
}

void TQVZielSIStationenAuswertenForm::LoadPunches() {
    const TChipHolders holders(*AktWK());
    // Runners and punches are read before the grid is touched. If one of the reads throws, the old
    // rows stay visible.
    const TStationPunches punches = ReadStationPunches(*AktWK());
    TZNGridView& view = *tvWorkGridDB;
    {
        // The block ends the grid update before the row count is used and a row gets the focus.
        const TGridUpdate update(view);
        view.ClearRecords();
        for (const TStationPunch& punch : punches) view.AddRecord(PunchRowCells(punch, holders));
    }
    if (view.RowCount() > 0) view.FocusRow(0);
    // Reloading in the delete mode starts again with an empty selection and brings the numbers in
    // the panel's caption up to date.
    if (StempelDeleting) SelectPunches([](TGridRecord) { return false; });
}

void TQVZielSIStationenAuswertenForm::UpdateZeitColumn() {
    for (const char* column : PunchRow::Times) SetZeitColumnFormat(&tvWorkGridDB->Column(column));
}

// --- The delete mode ---

void TQVZielSIStationenAuswertenForm::SetDeleteMode(bool deleting) {
    // The flag comes first, because EnableOwnControls and ShowAuswahlAnz depend on it. The
    // selection is cleared before MultiSelect changes, so no multiple selection is carried into
    // the viewing mode.
    StempelDeleting = deleting;
    tvWorkGridDB->ClearSelection();
    tvWorkGridDB->Options.MultiSelect = deleting;
    tvWorkGridDB->ApplyOptions();
    BottomPanel->setVisible(deleting);
    EnableControls();
    ShowAuswahlAnz();
    FocusWorkGrid();
}

void TQVZielSIStationenAuswertenForm::EnableOwnControls() {
    for (QWidget* control :
         std::initializer_list<QWidget*>{miRefresh, miSuchen, miStempelLesen, miStempelLoeschen,
                                         miRptZielSIStationen, miRptZielSIStationenStempel}) {
        // While punches are being marked, the user can't reload, search, read a station or open a
        // report from here. Leaving the mode enables these again.
        control->setEnabled(!StempelDeleting);
    }
}

void TQVZielSIStationenAuswertenForm::ShowAuswahlAnz() {
    // Outside the delete mode the panel is hidden and its caption doesn't matter. During a bulk
    // selection the count would be worked out again for each row. With 3 of 120 punches selected,
    // the caption ends in "3/120".
    if (!StempelDeleting || isSelecting_) return;
    gb_Loeschen->SetCaption(
        MLText("Stempel loeschen") +
        QString("  %1/%2").arg(tvWorkGridDB->SelectedCount()).arg(tvWorkGridDB->RecordCount()));
}

// Selects only visible rows, so that punches that a filter hides aren't deleted.
void TQVZielSIStationenAuswertenForm::SelectPunches(
    const std::function<bool(TGridRecord row)>& isWanted) {
    TZNGridView& view = *tvWorkGridDB;
    {
        // The flag returns to its former value at the end of the block, even after an exception.
        // The caption is then updated once for the whole selection.
        const QScopedValueRollback selecting(isSelecting_, true);
        view.ClearSelection();
        for (int i = 0; i < view.RowCount(); ++i) {
            const TGridRecord row = view.RecordAt(i);
            // A row position may have no record; this is checked before the condition reads values
            // from it.
            if (row != TGridRecord::None && isWanted(row)) view.SetSelected(row, true);
        }
    }
    ShowAuswahlAnz();
}

void TQVZielSIStationenAuswertenForm::SelectPunchesOfSameStation() {
    const int station = tvWorkGridDB->FocusedValue(PunchRow::Boardnumber).toInt();
    // Without a usable serial number in the focused row, toInt gives 0 and the current selection
    // stays unchanged.
    if (station <= 0) return;
    SelectPunches([&](TGridRecord row) {
        return tvWorkGridDB->Value(row, PunchRow::Boardnumber).toInt() == station;
    });
}

void TQVZielSIStationenAuswertenForm::SelectPunchesOfUnknownChips() {
    TZNGridView& view = *tvWorkGridDB;
    const auto isUnknown = [&](TGridRecord row) {
        return row != TGridRecord::None && view.Value(row, PunchRow::TeilnstIdNr).isNull();
    };
    // Moves the focus to the first punch of an unknown card. If there is none, the focus stays
    // where it is and the selection below ends up empty.
    for (int i = 0; i < view.RowCount(); ++i) {
        if (!isUnknown(view.RecordAt(i))) continue;
        view.FocusRow(i);
        break;
    }
    SelectPunches(isUnknown);
}

void TQVZielSIStationenAuswertenForm::DeleteSelectedStempel() {
    TZNGridView& view = *tvWorkGridDB;
    // The ids are collected before anything else, because the reload replaces the records they
    // come from.
    std::vector<int> idNrs;
    for (const TGridRecord row : view.SelectedRecords()) {
        idNrs.push_back(view.Value(row, PunchRow::IdNr).toInt());
    }
    // An empty selection returns without asking the user.
    if (idNrs.empty() ||
        !FrageNein(this, "Stempel loeschen",
                   MLText("Ausgewaehlte Stempel: %1\\\\nLoeschen?").arg(idNrs.size()))) {
        return;
    }
    const TWaitCursor wait;
    // Noted before the reload, since LoadPunches puts the focus on the first row.
    const int focused = view.FocusedRow();
    try {
        DeleteStationPunches(*AktWK(), idNrs);
    } catch (const EDatabaseError& error) {
        // After an error the grid isn't reloaded, so the rows and the selection remain for another
        // try.
        return ShowDatabaseError(this, error, SIPunch::Table);
    }
    RefreshData();
    // Keeps the focus near its old place. If row 9 of 10 rows had it and three are deleted,
    // clamp(9, 0, 6) gives row 6; a focus of -1 becomes 0. An empty grid is left out, as the upper
    // bound would lie below the lower one.
    if (view.RowCount() > 0) view.FocusRow(std::clamp(focused, 0, view.RowCount() - 1));
    // With nothing selected, another press of the delete button has no effect.
    SelectPunches([](TGridRecord) { return false; });
    FocusWorkGrid();
}
