#include "startlists/restart/QVStlRestart.h"

#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "startlists/board/LegChoice.h"
#include "startlists/rules/Neustart.h"
#include "tables/dataset/DatasetGuards.h"

namespace {

constexpr int Code = 4210;
constexpr int UebersichtCode = 4210001;
constexpr int BerechnenCode = 4210002;
constexpr int ZeitWidth = 100;

QString LegName(const QString& katKurz, int lNr) {
    return katKurz + '/' + QString::number(lNr);
}

} // namespace

// --- The frame ---

TQVStlRestartForm::TQVStlRestartForm(QWidget* owner)
    : TTimeBoardForm(
          owner, "QVStlRestartForm",
          {.Title = "Neustart",
           .Help = Code,
           .ListCaption = "Kein Neustart",
           .NoTimesText = "- Keine Neustarts definiert -",
           .MoveHint = "Startzeit verschieben",
           .MoveRequest = "Geben Sie hier die neue Neustartzeit ein und speichern Sie sie!",
           .BoxWidth = 160}) {
    spWorkLeft->SetCaption("Neustart");
    gb_Settings->SetCaption("Liste Kein Neustart");
    fld_SelectLNr =
        AddLabeled<TZNCheckCombobox>(gb_Settings, "fld_SelectLNr", "Nur diese Strecken anzeigen:");
    fld_SelectLNr->OnCloseUp = [this] {
        ChooseAllLegsIfNone(*fld_SelectLNr);
        tvKat->UpdateRowsAndTexts();
        SelectKat();
    };
    tvKat->OnFilterRecord = [this](TGridRecord row) {
        return IsLegChosen(*fld_SelectLNr, ListedCell(row).Key.LNr);
    };

    gb_Kat->SetCaption("Kategorie/Strecke");
    fld_StartZ1 = AddPanelField<TZNWKZeitEdit>(KatRow, "fld_StartZ1", "Startzeit", ZeitWidth);
    QHBoxLayout* const row = AddPanelRow();
    fld_LNr = AddPanelField<TZNIntegerEdit>(row, "fld_LNr", "QV_Strecke", 50);
    fld_RestartZ = AddPanelField<TZNWKZeitEdit>(row, "fld_RestartZ", "Neustart", ZeitWidth, false);
    fld_RestartL =
        AddPanelField<TZNWKZeitEdit>(row, "fld_RestartL", "max. Rueckstand", ZeitWidth, false);
    fld_NotstartZ1 = AddPanelField<TZNWKZeitEdit>(row, "fld_NotstartZ1", "Notstart", ZeitWidth);
    RegisterPanelEdit(fld_RestartZ);
    RegisterPanelEdit(fld_RestartL);
    AddPanelButtons();
    gb_Kat->setFocusProxy(fld_RestartZ);
    gb_Kat->setFocusPolicy(Qt::ClickFocus);

    miRptUebersicht = AddReportCommand("miRptUebersicht", "Uebersicht", "Uebersicht Neustart",
                                       StlImage::List, UebersichtCode);
    miStlRsBerechnen =
        AddReportCommand("miStlRsBerechnen", "Berechnen", "Startzeiten fuer den Neustart berechnen",
                         StlImage::StartList, BerechnenCode);
}

void TQVStlRestartForm::AfterCreate() {
    FillLegSelection(*fld_SelectLNr);
}

void TQVStlRestartForm::ApplyZeitFormat() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    for (TZNWKZeitEdit* edit : {fld_StartZ1, fld_RestartZ, fld_NotstartZ1}) SetUpZeitEdit(edit);
    fld_RestartL->SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    fld_RestartL->SetWKNullzeit(0);
}

// --- What is shown ---

TBoardCell TQVStlRestartForm::CellOf(const TRaceKat& kat, int lNr) const {
    const bool hasGap = kat.RestartL[lNr] < Zeit::Keine;
    const bool hasNotstart = kat.Notstart[lNr] < Zeit::Keine;
    const QString gap = TWKZeit().Init(kat.RestartL[lNr], fld_ZeitFormat->WKZeitFormat()).RptText();
    TBoardCell cell{.Key = {kat.KatNr, lNr},
                    .Zeit = kat.RestartZ[lNr],
                    .Left = {LegName(kat.KatKurz, lNr)},
                    .Right = {(hasGap ? gap : "---") + '/' +
                                  (hasNotstart ? ZeitText(kat.Notstart[lNr]) : "---"),
                              BoardLook::Note}};
    if (!PruefeNeustartFolge(kat)) {
        cell.Left = {cell.Left.Text, BoardLook::Wrong, Look::Error, true};
    }
    if (!hasGap) {
        cell.Right.Ground = BoardLook::Unsure;
    } else if (!hasNotstart || !kat.HasStart() || kat.IsNotstartBeforeRestart(lNr)) {
        cell.Right.Ground = Look::Error;
    }
    return cell;
}

void TQVStlRestartForm::RefreshViews() {
    const TIndexGuard index(KatDB);
    KatDB.SetIndexName(Kat::ByKatKurz);
    std::vector<TBoardCell> onBoard, inList;
    areRestartsInOrder_ = true;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        areRestartsInOrder_ &= PruefeNeustartFolge(kat);
        for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
            (kat.IsRestartLeg(lNr) ? onBoard : inList).push_back(CellOf(kat, lNr));
            if (kat.IsRestartLeg(lNr) && LastRestartL == Zeit::Keine) {
                LastRestartL = kat.RestartL[lNr];
            }
        }
    }
    ShowCells(std::move(onBoard), std::move(inList));
}

void TQVStlRestartForm::AfterRebuild() {
    TTimeBoardForm::AfterRebuild();
    if (areRestartsInOrder_) return;
    ShowFehler(this, "Einige Kategorien haben fehlerhafte Neustartzeiten.\\\\nUeberpruefen Sie die "
                     "rot markierten Kategorien!");
}

void TQVStlRestartForm::LoadKatPanel(TBoardKey key) {
    const TRaceKat kat = ReadKat(KatDB);
    fld_StartZ1->SetWert(kat.StartZ1);
    fld_LNr->SetValue(key.LNr);
    fld_RestartZ->SetWert(kat.RestartZ[key.LNr]);
    fld_RestartL->SetWert(kat.RestartL[key.LNr]);
    fld_NotstartZ1->SetWert(kat.Notstart[key.LNr]);
}

void TQVStlRestartForm::ClearKatPanel() {
    fld_LNr->ClearValue();
    for (TZNWKZeitEdit* edit : {fld_StartZ1, fld_RestartZ, fld_RestartL, fld_NotstartZ1}) {
        edit->ClearValue();
    }
}

QString TQVStlRestartForm::DragText() {
    return LegName(fld_KatKurz->text(), PanelCell().Key.LNr);
}

int TQVStlRestartForm::StoredZeitOfCurrentKat(TBoardKey key) {
    return ReadKat(KatDB).RestartZ[key.LNr];
}

// --- What is stored ---

TRaceKat TQVStlRestartForm::WithTypedValues(TRaceKat kat) const {
    const int lNr = PanelCell().Key.LNr;
    const int replaced = PlannedOrPrecedingStart(kat, &TRaceKat::RestartZ, lNr);
    MoveNeustart(kat, lNr, TypedZeitWithDay(*fld_RestartZ, replaced), FollowingChoice);
    kat.RestartL[lNr] = fld_RestartL->Wert();
    return kat;
}

void TQVStlRestartForm::PruefeNeustart() {
    const int lNr = PanelCell().Key.LNr;
    const TRaceKat kat = WithTypedValues(ReadKat(KatDB));
    if (fld_RestartZ->IsNull()) {
        CheckEingabe(fld_RestartZ);
    } else if (kat.HasStart() && kat.RestartZ[lNr] <= kat.StartZ1) {
        SetFehler(fld_RestartZ, "Neustart frueher als Startzeit");
    } else if (!IsInMoveMode() && !PruefeNeustartFolge(kat)) {
        SetFehler(fld_RestartZ, NeustartFolgeFehler);
    }
    CheckFehler();
    QStringList hints = NeustartWarnings(kat, lNr);
    if (kat.Notstart[lNr] >= Zeit::Keine && !hints.isEmpty()) {
        hints += MLText("Wer zu weit zurueckliegt, startet im Notstart. Geben Sie dessen Zeit im "
                        "Fenster \"Notstart\" ein.");
    }
    if (!IsInMoveMode() && !hints.isEmpty()) ShowMeldung(this, "Hinweis", hints.join('\n'));
}

// Lists the mass restarts that can be shifted with the chasing start.
QStringList TQVStlRestartForm::FollowingStartTexts(TBoardKey key, int formerZeit, int newZeit) {
    QStringList texts;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        TRaceKat moved = kat;
        for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
            const bool isMoved =
                IsInMoveMode() ? kat.RestartZ[lNr] == formerZeit : key == TBoardKey{kat.KatNr, lNr};
            if (isMoved) MoveNeustart(moved, lNr, newZeit, TFollowingStarts::Move);
        }
        texts += TextsOfNotstartsToChange(kat, moved);
    }
    return texts;
}

void TQVStlRestartForm::ValidateRecord() {
    PruefeNeustart();
}

void TQVStlRestartForm::WriteKatPanel() {
    const int lNr = PanelCell().Key.LNr;
    const TRaceKat kat = WithTypedValues(ReadKat(KatDB));
    if (IsInMoveMode()) {
        MoveNeustartsAt(KatDB, altMoveStartZ1, kat.RestartZ[lNr], FollowingChoice);
    } else {
        StoreNeustart(KatDB, lNr, kat.RestartZ[lNr], kat.RestartL[lNr], FollowingChoice);
    }
    LastRestartL = fld_RestartL->Wert();
}

void TQVStlRestartForm::EnableOnlyTimeEdit() {
    fld_RestartL->setEnabled(false);
}

void TQVStlRestartForm::RemoveStoredTimes(TBoardKey key) {
    StoreNeustart(KatDB, key.LNr, Zeit::Keine, Zeit::Keine);
}

void TQVStlRestartForm::StoreDroppedCell(const TBoardCell& cell, int zeit) {
    const int gap = ReadKat(KatDB).RestartL[cell.Key.LNr];
    StoreNeustart(KatDB, cell.Key.LNr, zeit, gap < Zeit::Keine ? gap : LastRestartL,
                  FollowingChoice);
}

void TQVStlRestartForm::CheckPanelAfterDrop() {
    Guarded([this] { PruefeNeustart(); });
}
