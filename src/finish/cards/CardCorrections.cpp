#include "finish/cards/CardCorrections.h"

#include "data/rules/LegResult.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"

namespace {

[[noreturn]] void RaiseChanged() {
    throw EError(MLText("Der Chip wurde inzwischen neu gelesen oder geaendert.").toStdString());
}

// The tables stand on its runner afterwards.
std::optional<TChipSatz> LoadSeen(TCardTables& db, TSeenCard seen) {
    std::optional<TChipSatz> card = db.LoadCard(seen.IdNr);
    if ((card ? card->ChipNr : 0) != seen.ChipNr) RaiseChanged();
    db.GoTo(seen.IdNr);
    return card;
}

// The number of a reserve team that has gone is given to the next team.
TChipSatz LoadReserve(TCardTables& db, TSeenCard seen) {
    const std::optional<TChipSatz> card = LoadSeen(db, seen);
    if (!card || !db.IsReserve()) RaiseChanged();
    return *card;
}

bool FollowsFromCard(int ncKen, const TChipSatz& card) {
    return IsOfCard(ncKen) || ncKen == ReadoutNCKen(card);
}

} // namespace

TStoredCard AssignCard(TCardTables& db, TSeenCard reserve, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz card = LoadReserve(db, reserve);
    if (const std::optional<TChipSatz> former = LoadSeen(db, runner)) {
        StoreCard(db, CreateReserveRunner(db), *former);
    }
    ReleaseReserve(db, reserve.IdNr);
    TStoredCard stored = StoreCard(db, runner.IdNr, card);
    stored.ReplacesRun = false; // it has only moved
    transaction.Commit();
    return stored;
}

TStoredCard MergeCards(TCardTables& db, TSeenCard reserve, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz second = LoadReserve(db, reserve);
    LoadSeen(db, runner);
    const TStoredCard stored = MergeCard(db, runner.IdNr, second);
    transaction.Commit();
    return stored;
}

TStoredCard UnassignCard(TCardTables& db, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const std::optional<TChipSatz> card = LoadSeen(db, runner);
    if (!card) RaiseChanged();
    TLegResult result;
    if (UsesZielStempel(card->ChipOptions) && card->Ziel < Zeit::Keine) result.Ziel = Zeit::Keine;
    if (FollowsFromCard(db.Ziel().ncKen, *card)) result.NCKen = Wertung::OK;
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);

    TField& chipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr);
    const QVariant formerChipNr = chipNr.Value();
    if (formerChipNr == card->ChipNr) db.TeilnSt.SetValues({&chipNr}, {QVariant()});
    DeleteChip(runner.IdNr, db.Chip);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, &db.Chip, true);

    const TStoredCard stored = StoreCard(db, CreateReserveRunner(db), *card);
    transaction.Commit();
    return stored;
}

void CorrectCard(TCardTables& db, const TChipSatz& seen, const TCardCorrection& correction) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    std::optional<TChipSatz> card = db.LoadCard(seen.IdNr);
    if (!card || !card->IsEqual(seen) || card->Stempel.Count() != seen.Stempel.Count()) {
        RaiseChanged();
    }
    const bool followsCard = FollowsFromCard(db.Ziel().ncKen, *card);

    TLegResult result{.NCKen = correction.NCKen};
    if (correction.Ziel)
        result.Ziel = CutZeit(*correction.Ziel, card->ChipOptions.WKCalcZeitFormat);
    const bool changesZielStempel = correction.Ziel && UsesZielStempel(card->ChipOptions);
    if (changesZielStempel) {
        card->ZielStempel.CodeTag = -1; // whatever day the punch had, it counts now
        card->ZielStempel.CodeZeit = *correction.Ziel;
    }
    if (correction.Stempel) card->Stempel = *correction.Stempel;
    if (correction.Stempel || changesZielStempel || correction.NCKen) {
        card->ManuellZeit =
            QDateTime::currentDateTime(); // what runs over all cards leaves it alone
        card->WriteToDB(db.Chip, false);
    }
    if (correction.Stempel || changesZielStempel) {
        db.Check(*card);
        card->Ziel = result.Ziel.value_or(db.Ziel().Wert); // it may have been typed in elsewhere
        if (!result.NCKen && followsCard) result.NCKen = ReadoutNCKen(*card);
    }
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    transaction.Commit();
}

void MarkCorrected(TDataSet& chipDB, int idNr) {
    if (!IsChipRead(idNr, chipDB)) return;
    chipDB.Edit();
    chipDB.FieldByName(Chip::ChipManzeit).SetValue(QDateTime::currentDateTime());
    chipDB.Post();
}
