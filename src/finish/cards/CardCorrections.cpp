#include "finish/cards/CardCorrections.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/ManualDecision.h"
#include "framework/basics/ZNML.h"

std::function<TRunAndReassignRadioPunches> RunAndReassignRadioPunches =
    [](const std::vector<TListedCard>&, const std::function<void()>& command) { command(); };

template <class Command>
static auto RunAndMoveRadioPunches(const std::vector<TListedCard>& cards, const Command& command) {
    decltype(command()) stored;
    RunAndReassignRadioPunches(cards, [&] { stored = command(); });
    return stored;
}

bool LocateCardRunner(TCardTables& db, TListedCard& seen) {
    if (!db.Locate(seen.IdNr)) return false;
    if (seen.Laeufer && !LocateRunnerInSameLeg(*seen.Laeufer, db.TeilnSt)) return false;
    seen.IdNr = db.IdNr();
    return true;
}

namespace {

[[noreturn]] void ThrowCardChanged() {
    throw EError(MLText("Der Chip wurde inzwischen neu gelesen oder geaendert.").toStdString());
}

// Makes the runner the current record. Throws if his card isn't the one that the user saw.
std::optional<TChipSatz> LocateRunnerWithSeenCardOrThrow(TCardTables& db, TListedCard& seen) {
    if (!LocateCardRunner(db, seen)) ThrowCardChanged();
    std::optional<TChipSatz> card = db.LocateAndLoadCard(seen.IdNr);
    if ((card ? card->ChipNr : 0) != seen.ChipNr) ThrowCardChanged();
    db.LocateOrThrow(seen.IdNr);
    return card;
}

// Throws if the runner isn't in the reserve class any more: the IdNr of a deleted reserve runner
// may belong to somebody else now.
TChipSatz LocateReserveCardOrThrow(TCardTables& db, TListedCard& seen) {
    const std::optional<TChipSatz> card = LocateRunnerWithSeenCardOrThrow(db, seen);
    if (!card || !db.IsReserve()) ThrowCardChanged();
    return *card;
}

bool IsCardRented(const TCardTables& db) {
    return db.TeilnSt.FieldByName(TeilnSt::MietChip).AsBoolean();
}

void StoreCardRented(TCardTables& db, int idNr, bool isRented) {
    if (db.Locate(idNr)) StoreInBothRecords(db.TeilnSt, TeilnSt::MietChip, isRented);
}

// Returns the result code that people have set for the runner's card. If the card is moved to
// another runner, the code moves too.
std::optional<int> ManualNCKenTiedToCard(const TCardTables& db) {
    const std::optional<int> said = ManualNCKen(db.TeilnSt);
    return said && IsOKOrFehlstempel(*said) ? said : std::nullopt;
}

TStoredCard StoreCardInNewReserve(TCardTables& db, const TChipSatz& card, bool isRented,
                                  std::optional<int> manualNCKen) {
    const TStoredCard stored = StoreCard(db, CreateReserveRunner(db), card, manualNCKen);
    if (isRented) StoreCardRented(db, stored.IdNr, true);
    db.LocateOrThrow(stored.IdNr);
    return stored;
}

// --- The commands, for their cards alone ---

TStoredCard Assign(TCardTables& db, TListedCard reserve, TListedCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz card = LocateReserveCardOrThrow(db, reserve);
    bool isRented = IsCardRented(db);
    const std::optional<int> manualNCKen = ManualNCKenTiedToCard(db);
    const std::optional<TChipSatz> former = LocateRunnerWithSeenCardOrThrow(db, runner);
    if (former) {
        StoreCardInNewReserve(db, *former, IsCardRented(db), ManualNCKenTiedToCard(db));
    } else {
        isRented |= IsCardRented(db); // the runner was entered with a rented card
    }
    DeleteCardAndReserveTeam(db, reserve.IdNr);
    const TStoredCard stored = StoreCard(db, runner.IdNr, card, manualNCKen);
    StoreCardRented(db, stored.IdNr, isRented);
    db.LocateOrThrow(stored.IdNr);
    transaction.Commit();
    return stored;
}

TStoredCard Merge(TCardTables& db, TListedCard reserve, TListedCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz second = LocateReserveCardOrThrow(db, reserve);
    LocateRunnerWithSeenCardOrThrow(db, runner);
    const TStoredCard stored = MergeSecondCard(db, runner.IdNr, second);
    transaction.Commit();
    return stored;
}

TStoredCard Unassign(TCardTables& db, TListedCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const std::optional<TChipSatz> card = LocateRunnerWithSeenCardOrThrow(db, runner);
    if (!card) ThrowCardChanged();
    const std::optional<int> manualNCKen = ManualNCKenTiedToCard(db);
    if (manualNCKen) StoreManualNCKen(db.TeilnSt, {});
    const TManualDecision decision = ManualDecisionOf(db, &*card);
    TLegResult result{.NCKen = decision.NCKen.value_or(Wertung::OK)};
    if (!decision.Ziel && UsesZielStempel(card->ChipOptions)) result.Ziel = Zeit::Keine;
    StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);

    const QVariant formerChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
    const bool takesChipNr = formerChipNr == card->ChipNr;
    const bool isRented = takesChipNr && IsCardRented(db);
    if (takesChipNr) {
        db.TeilnSt.Edit();
        db.TeilnSt.FieldByName(TeilnSt::ChipNr).Clear();
        db.TeilnSt.FieldByName(TeilnSt::MietChip).SetValue(false);
        db.TeilnSt.Post();
    }
    DeleteChipOfLaeufer(runner.IdNr, db.Chip);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, &db.Chip, true);
    PromoteBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);

    const TStoredCard stored = StoreCardInNewReserve(db, *card, isRented, manualNCKen);
    transaction.Commit();
    return stored;
}

TSwappedCards Exchange(TCardTables& db, TListedCard first, TListedCard second) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const auto legOf = [&](const TListedCard& seen) {
        db.LocateOrThrow(seen.IdNr);
        return GetTeilnStLNr(db.TeilnSt);
    };
    // The earlier leg comes first, since its finish is the start of the later one.
    if (legOf(second) < legOf(first)) std::swap(first, second);
    const TStoredCard firstCard = Unassign(db, first), secondCard = Unassign(db, second);
    // Passes card number 0 for the new runner, since Unassign() has removed his card.
    const auto assign = [&](const TStoredCard& card, TListedCard to) {
        return Assign(db, {card.IdNr, card.ChipNr}, {to.IdNr, 0});
    };
    const TSwappedCards stored{.EarlierLeg = assign(secondCard, first),
                               .LaterLeg = assign(firstCard, second)};
    transaction.Commit();
    return stored;
}

} // namespace

TStoredCard AssignCard(TCardTables& db, const TListedCard& reserve, const TListedCard& runner) {
    return RunAndMoveRadioPunches({reserve, runner}, [&] { return Assign(db, reserve, runner); });
}

TStoredCard MergeCards(TCardTables& db, const TListedCard& reserve, const TListedCard& runner) {
    return RunAndMoveRadioPunches({reserve}, [&] { return Merge(db, reserve, runner); });
}

TStoredCard UnassignCard(TCardTables& db, const TListedCard& runner) {
    return RunAndMoveRadioPunches({runner}, [&] { return Unassign(db, runner); });
}

TSwappedCards SwapCards(TCardTables& db, const TListedCard& first, const TListedCard& second) {
    return RunAndMoveRadioPunches({first, second}, [&] { return Exchange(db, first, second); });
}

int CorrectCardAndGetRunnerIdNr(TCardTables& db, const TChipSatz& seen,
                                const TCardCorrection& correction) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const std::optional<TChipSatz> former = db.LocateAndLoadCard(seen.IdNr);
    if (!former || !former->IsEqual(seen) || former->Stempel.Count() != seen.Stempel.Count()) {
        ThrowCardChanged();
    }
    TChipSatz card = *former;
    TLegResult result{.NCKen = correction.NCKen};
    if (correction.Ziel) result.Ziel = CutZeit(*correction.Ziel, card.ChipOptions.WKCalcZeitFormat);
    const bool changesZiel = correction.Ziel && UsesZielStempel(card.ChipOptions);
    if (changesZiel) {
        card.ZielStempel.CodeTag = -1; // the typed time has no day
        card.ZielStempel.CodeZeit = *correction.Ziel;
    }
    if (correction.Stempel) card.Stempel = *correction.Stempel;
    if (correction.Stempel || changesZiel) {
        card.ManuellZeit = QDateTime::currentDateTime();
        card.WriteToDB(db.Chip, false);
    }
    result.NCKen = StoreManualAndComputeNCKen(db, result);
    StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    PromoteBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    const int idNr = IdNrShownInLists(db);
    transaction.Commit();
    return idNr;
}
