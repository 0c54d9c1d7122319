#include "startlists/organisation/QVStlOrganisationKat.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceKat.h"
#include "data/rules/Inconsistencies.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

namespace {
constexpr int Code = 4010;
constexpr int UebersichtCode = 4010001;
constexpr int PruefenCode = 4010002;
constexpr int MaxDefVakant = 999;
} // namespace

TQVStlOrganisationKatForm::TQVStlOrganisationKatForm(QWidget* owner)
    : TTimeBoardForm(
          owner, "QVStlOrganisationKatForm",
          {.Title = "Startlisten-Organisation",
           .Help = Code,
           .ListCaption = "Uebrige Kat.",
           .NoTimesText = "- Keine Startzeiten definiert -",
           .MoveHint = "Startzeit verschieben",
           .MoveRequest = "Geben Sie hier die neue Startzeit ein und speichern Sie sie!"}) {
    AddTable(TeilnDB, Teiln::Table);
    AddTable(BahnenDB, Bahnen::Table);

    spWorkLeft->SetCaption("Startliste");
    gb_Settings->SetCaption("Voreinstellungen");
    fld_StlDefVakant = AddLabeled<TZNSpinEdit>(gb_Settings, "fld_StlDefVakant", "Vakantplaetze");
    fld_StlDefVakant->SetRange(0, MaxDefVakant);
    fld_StlDefVakantUnit = AddControl<TZNCombobox>(gb_Settings, "fld_StlDefVakantUnit");
    fld_StlDefVakantUnit->addItems({MLText("% Vakante"), MLText("Anz. Vakante")});
    // The panel shows these defaults for a class without a plan.
    fld_StlDefVakant->OnChange = fld_StlDefVakantUnit->OnChange = [this] { SelectKat(); };

    fld_Anz = AddPanelField<TZNIntegerEdit>(KatRow, "fld_Anz", "Anzahl", 55);
    fld_StartZ1 = AddPanelField<TZNWKZeitEdit>(KatRow, "fld_StartZ1", "Startzeit", 90, false);
    fld_StartZ1->MaxLength = 11;
    fld_Vakant = AddPanelField<TZNIntegerEdit>(KatRow, "fld_Vakant", "Vakantplaetze", 85, false);
    fld_Vakant->MaxLength = 4;
    RegisterPanelEdit(fld_StartZ1);
    RegisterPanelEdit(fld_Vakant);
    AddPanelButtons();

    miRptUebersicht =
        AddReportCommand("miRptUebersicht", "Uebersicht", "Uebersicht Startlisten-Organisation",
                         StlImage::List, UebersichtCode);
    miStlPruefen = AddReportCommand("miStlPruefen", "Pruefen", "Startlisten-Organisation pruefen",
                                    StlImage::OK, PruefenCode);
}

// --- Settings ---

void TQVStlOrganisationKatForm::AfterCreate() {
    fld_StlDefVakant->SetValue(AktWK()->StlDefVakant);
    fld_StlDefVakantUnit->setCurrentIndex(AktWK()->StlDefVakantUnit == vuCount ? vuCount
                                                                               : vuPercent);
    shownVakant_ = {fld_StlDefVakant->IntValue(), fld_StlDefVakantUnit->currentIndex()};
}

// Writes the default number of vacant places only if changed here, to keep a change by another PC.
void TQVStlOrganisationKatForm::StoreWKSettings() {
    const std::pair vakant{fld_StlDefVakant->IntValue(), fld_StlDefVakantUnit->currentIndex()};
    if (std::exchange(shownVakant_, vakant) == vakant) return;
    AktWK()->ReadWKCfg();
    std::tie(AktWK()->StlDefVakant, AktWK()->StlDefVakantUnit) = vakant;
    AktWK()->WriteWKCfg(Code);
}

void TQVStlOrganisationKatForm::ApplyZeitFormat() {
    const QScopedValueRollback updating(KatOrgUpdating, true);
    SetUpZeitEdit(fld_StartZ1);
}

// --- What is shown ---

void TQVStlOrganisationKatForm::RefreshViews() {
    QHash<int, QString> bahnen;
    for (TRecordReader bahn(BahnenDB); bahn.Next();) {
        bahnen[bahn[Bahnen::BahnNr].toInt()] = bahn[Bahnen::Bez].toString();
    }
    const TIndexGuard index(KatDB);
    KatDB.SetIndexName(Kat::ByKatKurz);
    std::vector<TBoardCell> onBoard, inList;
    std::vector<int> times;
    KatAnzListe.clear();
    for (const TStartKat& kat : ReadStartKatsAndTeams(KatDB, TeilnDB).Kats) {
        KatAnzListe[kat.KatNr] = kat.CountEntered();
        if (kat.HasStart()) times.push_back(kat.StartZ1);
        if (kat.IsReserve()) continue;
        if (!kat.HasStart()) {
            inList.push_back({.Key = {kat.KatNr}, .Left = {kat.KatKurz}});
            continue;
        }
        const QString bahn = kat.BahnNr1.isNull() ? QString() : bahnen.value(kat.BahnNr1.toInt());
        onBoard.push_back({.Key = {kat.KatNr},
                           .Zeit = kat.StartZ1,
                           .Left = {WithCount(kat.KatKurz, kat.CountPlanned())},
                           .Right = {bahn, BoardLook::Note},
                           .Count = kat.CountPlanned()});
    }
    ShowCells(std::move(onBoard), std::move(inList), times);
}

void TQVStlOrganisationKatForm::UpdateColumnHeader(TBoardColumn& column) {
    column.Caption = WithCount(ZeitText(column.Zeit), column.Sum);
}

int TQVStlOrganisationKatForm::PlannedVakant() const {
    const TField& vakant = KatDB.FieldByName(Kat::Vakant);
    if (!vakant.IsNull()) return vakant.AsInteger();
    return DefaultVakant(KatAnzListe.value(KatDB.FieldByName(Kat::KatNr).AsInteger()),
                         fld_StlDefVakant->IntValue(),
                         static_cast<TVakantUnit>(fld_StlDefVakantUnit->currentIndex()));
}

void TQVStlOrganisationKatForm::LoadKatPanel(TBoardKey key) {
    fld_Anz->SetValue(KatAnzListe.value(key.KatNr));
    fld_StartZ1->SetWert(ReadKat(KatDB).StartZ1);
    fld_Vakant->SetValue(PlannedVakant());
}

void TQVStlOrganisationKatForm::ClearKatPanel() {
    fld_Anz->ClearValue();
    fld_StartZ1->ClearValue();
    fld_Vakant->ClearValue();
}

int TQVStlOrganisationKatForm::StoredZeitOfCurrentKat(TBoardKey) {
    return ReadKat(KatDB).StartZ1;
}

// --- What is stored ---

void TQVStlOrganisationKatForm::ValidateRecord() {
    CheckEingabe(fld_StartZ1);
    CheckEingabe(fld_Vakant);
}

QString TQVStlOrganisationKatForm::WarningBeforeSave(int formerZeit, int newZeit) {
    const bool isLong = AktWK()->ChipOptions.WKDauerSI == WKDauerUeber24h;
    return formerZeit == newZeit || IsOnRaceDay(newZeit, isLong) ? QString()
                                                                 : MLText(StartAfterRaceDayText);
}

// Lists the mass restarts and chasing starts of each class whose first start moves to newZeit.
QStringList TQVStlOrganisationKatForm::FollowingStartTexts(TBoardKey key, int formerZeit,
                                                           int newZeit) {
    QStringList kats;
    for (const TRaceKat& kat : ReadKats(KatDB)) {
        const bool isMoved =
            kat.KatNr == key.KatNr || (IsInMoveMode() && kat.StartZ1 == formerZeit);
        const std::set<int> zeiten = isMoved ? NotstartAndRestartTimes(kat) : std::set<int>();
        QStringList texts;
        for (const int zeit : zeiten) {
            texts += ZeitText(zeit);
            // Marks times that would be before the class's new start if they aren't moved.
            if (zeit < newZeit) texts.last() += ' ' + MLText("vor dem Start");
        }
        if (!zeiten.empty()) kats += kat.KatKurz + " (" + texts.join(", ") + ')';
    }
    return kats;
}

void TQVStlOrganisationKatForm::WriteKatPanel() {
    const int startZ1 = TypedZeitWithDay(*fld_StartZ1, ReadKat(KatDB).StartZ1);
    StoreStartZ1(KatDB, startZ1, fld_Vakant->Value().toInt(), FollowingChoice);
    if (IsInMoveMode()) MoveStartZ1At(KatDB, altMoveStartZ1, startZ1, FollowingChoice);
}

void TQVStlOrganisationKatForm::RemoveStoredTimes(TBoardKey) {
    StoreStartZ1(KatDB, Zeit::Keine);
}

void TQVStlOrganisationKatForm::LockKatsForDrag() {
    dragLock_.emplace(*this);
}

void TQVStlOrganisationKatForm::StoreDroppedCell(const TBoardCell&, int zeit) {
    StoreStartZ1(KatDB, zeit, PlannedVakant(), FollowingChoice);
}

void TQVStlOrganisationKatForm::UnlockKatsAfterDrag() {
    dragLock_.reset();
}
