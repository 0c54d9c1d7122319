#include "startlists/massrestart/QVStlNotstart.h"

#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "startlists/rules/Notstart.h"

namespace {
constexpr int Code = 4160;
constexpr int UebersichtCode = 4160001;
constexpr int FirstLegOfRow2 = 6;
constexpr int ZeitWidth = 90;

int CountKatTeamsWithChangedResults(int katNr, const std::function<void(TRaceKat& kat)>& change) {
    return CountTeamsWithChangedResults(*AktWK(), [&](TRaceKat& kat) {
        if (kat.KatNr == katNr) change(kat);
    });
}
} // namespace

// --- The frame ---

TQVStlNotstartForm::TQVStlNotstartForm(QWidget* owner)
    : TTimeBoardForm(
          owner, "QVStlNotstartForm",
          {.Title = "Notstart",
           .Help = Code,
           .ListCaption = "Kein Notstart",
           .NoTimesText = "- Keine Notstarts definiert -",
           .MoveHint = "Notstartzeit verschieben",
           .MoveRequest = "Geben Sie hier die neue Notstartzeit ein und speichern Sie sie!"}) {
    AddTable(TeilnDB, Teiln::Table);
    AddTable(TeilnstDB, TeilnSt::Table);
    AddTable(ClubDB, Club::Table);
    BuildKatPanel();
    BuildTeilnView();
    miRptUebersicht =
        AddReportCommand("miRptUebersicht", "Uebersicht", "Uebersicht Startlisten-Organisation",
                         StlImage::List, UebersichtCode);
}

void TQVStlNotstartForm::BuildKatPanel() {
    fld_StartZ1 = AddPanelField<TZNWKZeitEdit>(KatRow, "fld_StartZ1", "Startzeit", ZeitWidth);
    gb_Kat->Items->addWidget(new TZNLabel("Notstarts"));
    QHBoxLayout* row = nullptr;
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        if (lNr == 2 || lNr == FirstLegOfRow2) row = AddPanelRow();
        const QString name = Kat::NotStartZ1(lNr);
        fld_NotstartZ1[lNr] = AddPanelField<TZNWKZeitEdit>(row, qPrintable("fld_" + name),
                                                           QString::number(lNr), ZeitWidth, false);
        lbl_Ns[lNr] = static_cast<TZNLabel*>(gb_Kat->findChild<QLabel*>("lbl_" + name));
        RegisterPanelEdit(fld_NotstartZ1[lNr]);
    }
    AddPanelButtons();
}

void TQVStlNotstartForm::ApplyZeitFormat() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    SetUpZeitEdit(fld_StartZ1);
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) SetUpZeitEdit(fld_NotstartZ1[lNr]);
}

// --- What is shown ---

void TQVStlNotstartForm::RefreshData() {
    WorkTabs->setCurrentIndex(tabOrg);
    TTimeBoardForm::RefreshData();
}

void TQVStlNotstartForm::SearchGrid(const QString& text, bool fromStart) {
    WorkTabs->setCurrentIndex(tabOrg);
    TTimeBoardForm::SearchGrid(text, fromStart);
}

void TQVStlNotstartForm::RefreshViews() {
    const TRaceKats kats = ReadKats(KatDB);
    std::vector<TBoardCell> onBoard, inList;
    int maxAnzLAlle = 2;
    for (const TRaceKat& kat : kats) {
        maxAnzLAlle = std::max(maxAnzLAlle, kat.AnzL);
        if (!kat.HasNotstart()) {
            inList.push_back({.Key = {kat.KatNr}, .Left = {kat.KatKurz}});
            continue;
        }
        // Consecutive legs with the same time share a cell.
        for (int lNr = 2; lNr <= kat.AnzL;) {
            const int zeit = kat.Notstart[lNr];
            std::vector<int> legs;
            while (lNr <= kat.AnzL && kat.Notstart[lNr] == zeit) legs.push_back(lNr++);
            if (zeit == Zeit::Keine) continue;
            onBoard.push_back({.Key = {kat.KatNr, legs.front()},
                               .Zeit = zeit,
                               .Left = {kat.KatKurz + '/' + LegsText(legs)},
                               .Right = {ZeitText(kat.StartZ1), BoardLook::Note,
                                         kat.HasStart() ? QColor() : Look::Error}});
        }
    }
    const std::set<int> zeiten = DistinctZeiten(kats, &TRaceKat::Notstart);
    ShowCells(std::move(onBoard), std::move(inList), {zeiten.begin(), zeiten.end()});
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        fld_NotstartZ1[lNr]->setVisible(lNr <= maxAnzLAlle);
        lbl_Ns[lNr]->setVisible(lNr <= maxAnzLAlle);
    }
}

void TQVStlNotstartForm::AfterRebuild() {
    TTimeBoardForm::AfterRebuild();
    RefreshTeiln();
}

void TQVStlNotstartForm::LoadKatPanel(TBoardKey) {
    shownKat_ = ReadKat(KatDB);
    fld_StartZ1->SetWert(shownKat_.StartZ1);
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) fld_NotstartZ1[lNr]->SetWert(shownKat_.Notstart[lNr]);
    SetPanelMode();
}

void TQVStlNotstartForm::ClearKatPanel() {
    shownKat_ = {};
    fld_StartZ1->ClearValue();
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) fld_NotstartZ1[lNr]->ClearValue();
    SetPanelMode();
}

TZNCustomEdit* TQVStlNotstartForm::TimeEdit() {
    return fld_NotstartZ1[IsInMoveMode() ? PanelCell().Key.LNr : 2];
}

int TQVStlNotstartForm::CountResultsChangedByInput() {
    if (!IsInMoveMode())
        return CountKatTeamsWithChangedResults(PanelCell().Key.KatNr,
                                               [this](auto& kat) { kat = WithTypedValues(kat); });
    const int to = TypedZeitWithDay(*fld_NotstartZ1[PanelCell().Key.LNr], altMoveStartZ1);
    return CountTeamsWithChangedResults(
        *AktWK(), [&](TRaceKat& kat) { MoveNotstartKeepingOrder(kat, altMoveStartZ1, to); });
}

int TQVStlNotstartForm::CountResultsChangedByDrop(const TBoardCell& cell, int zeit) {
    return CountKatTeamsWithChangedResults(
        cell.Key.KatNr, [&](TRaceKat& kat) { MoveNotstartKeepingOrder(kat, cell.Zeit, zeit); });
}

int TQVStlNotstartForm::CountResultsChangedByTimeRemoval(TBoardKey key) {
    return CountKatTeamsWithChangedResults(key.KatNr,
                                           [](TRaceKat& kat) { kat.Notstart = NoTimes; });
}

void TQVStlNotstartForm::EnableOwnControls() {
    TTimeBoardForm::EnableOwnControls();
    btn_ResetKat->setEnabled(!Geaendert() && !Drag.IsDragging() && PanelCell().Key.LNr > 0);
    if (Tab() != tabOrg) miMoveStartZ1->setEnabled(false);
}

int TQVStlNotstartForm::StoredZeitOfCurrentKat(TBoardKey key) {
    return ReadKat(KatDB).Notstart[std::max(2, key.LNr)];
}

// --- What is stored ---

TRaceKat TQVStlNotstartForm::WithTypedValues(TRaceKat kat) const {
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        const int replaced = PlannedOrPrecedingStart(kat, &TRaceKat::Notstart, lNr);
        kat.Notstart[lNr] = TypedZeitWithDay(*fld_NotstartZ1[lNr], replaced);
    }
    return kat;
}

void TQVStlNotstartForm::PruefeNotstart() {
    const TRaceKat stored = ReadKat(KatDB), kat = WithTypedValues(stored);
    for (const auto& [lNr, text] : CheckNotstarts(kat)) SetFehler(fld_NotstartZ1[lNr], text);
    // Refuses to remove the time of a mass restart to which runners are assigned, except on legs
    // with a chasing start.
    for (const auto& [team, lNr] : StartsFixedToNotstart(TeilnDB, kat.KatNr)) {
        if (kat.IsRestartLeg(lNr) || lNr > kat.AnzL || kat.Notstart[lNr] < Zeit::Keine) continue;
        if (stored.Notstart[lNr] >= Zeit::Keine) continue;
        SetFehler(fld_NotstartZ1[lNr], "Laeufer sind in diesen Notstart fixiert");
    }
}

void TQVStlNotstartForm::ValidateRecord() {
    if (IsInMoveMode()) {
        CheckEingabe(TimeEdit());
    } else {
        PruefeNotstart();
    }
}

void TQVStlNotstartForm::WriteKatPanel() {
    if (!IsInMoveMode()) return StoreNotstarts(KatDB, WithTypedValues(ReadKat(KatDB)));
    TZNWKZeitEdit* const edit = fld_NotstartZ1[PanelCell().Key.LNr];
    if (const auto fehler =
            MoveNotstartsAt(KatDB, altMoveStartZ1, TypedZeitWithDay(*edit, altMoveStartZ1))) {
        SetFehler(edit, MLText(fehler->Text) + ": " + fehler->KatKurz);
        CheckFehler();
    }
}

void TQVStlNotstartForm::EnableOnlyTimeEdit() {
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        fld_NotstartZ1[lNr]->setEnabled(lNr == PanelCell().Key.LNr);
    }
}

QString TQVStlNotstartForm::RemovalWarning(TBoardKey key) {
    const TRaceKat kat = ReadKat(KatDB);
    TRaceKat without = kat;
    without.Notstart = NoTimes;
    const QString times = TextsOfNotstartsToChange(kat, without).join(", ");
    QStringList texts{MLText("Damit gehen verloren: %1").arg(times)};
    for (const TFixedStart& start : StartsFixedToNotstart(TeilnDB, key.KatNr)) {
        texts += MLText(kat.IsRestartLeg(start.LNr)
                            ? "Der Neustart schickt einige Staffeln in diesen Notstart. Ohne ihn "
                              "haben sie keine Startzeit."
                            : "Einige Laeufer dieser Kategorie sind in den Notstart fixiert. Sie "
                              "werden daraus entfernt.");
    }
    texts.removeDuplicates();
    return texts.join('\n');
}

// Warns of other mass restarts that move too, to stay in order. They keep their new times even if
// the user undoes the move.
QString TQVStlNotstartForm::WarningBeforeMove(TBoardKey key, int formerZeit, int newZeit) {
    QStringList texts;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        if (newZeit >= Zeit::Keine || (!IsInMoveMode() && kat.KatNr != key.KatNr)) continue;
        TRaceKat alone = kat, moved = kat;
        for (const int lNr : kat.LegsWithZeit(kat.Notstart, formerZeit))
            alone.Notstart[lNr] = newZeit;
        MoveNotstartKeepingOrder(moved, formerZeit, newZeit);
        texts += TextsOfNotstartsToChange(alone, moved);
    }
    if (texts.isEmpty()) return {};
    return MLText("Damit aendern sich auch diese Notstarts: %1").arg(texts.join(", "));
}

void TQVStlNotstartForm::RemoveStoredTimes(TBoardKey key) {
    RemoveNotstarts(KatDB, TeilnDB, key.KatNr);
}

void TQVStlNotstartForm::StoreDroppedCell(const TBoardCell& cell, int zeit) {
    TRaceKat kat = ReadKat(KatDB);
    MoveNotstartKeepingOrder(kat, cell.Zeit, zeit);
    StoreNotstarts(KatDB, kat);
}

void TQVStlNotstartForm::CheckPanelAfterDrop() {
    PruefeNotstart();
    Guarded([this] { CheckFehler(); });
}
