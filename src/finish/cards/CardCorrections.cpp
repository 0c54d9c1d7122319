#include "finish/cards/CardCorrections.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"
#include "framework/basics/ZNML.h"

std::function<TMoveCards> MoveCards = [](const std::vector<TSeenCard>&,
                                         const std::function<void()>& command) { command(); };

template <class Command>
static auto Move(const std::vector<TSeenCard>& cards, const Command& command) {
    decltype(command()) stored;
    MoveCards(cards, [&] { stored = command(); });
    return stored;
}

bool LocateSeen(TCardTables& db, TSeenCard& seen) {
    if (!db.Locate(seen.IdNr)) return false;
    if (seen.Laeufer && !FollowRunner(*seen.Laeufer, db.TeilnSt)) return false;
    seen.IdNr = db.IdNr();
    return true;
}

namespace {

[[noreturn]] void RaiseChanged() {
    throw EError(MLText("Der Chip wurde inzwischen neu gelesen oder geaendert.").toStdString());
}

// The tables stand on its runner afterwards.
std::optional<TChipSatz> LoadSeen(TCardTables& db, TSeenCard& seen) {
    if (!LocateSeen(db, seen)) RaiseChanged();
    std::optional<TChipSatz> card = db.LoadCard(seen.IdNr);
    if ((card ? card->ChipNr : 0) != seen.ChipNr) RaiseChanged();
    db.GoTo(seen.IdNr);
    return card;
}

// The number of a reserve team that has gone is given to the next team.
TChipSatz LoadReserve(TCardTables& db, TSeenCard& seen) {
    const std::optional<TChipSatz> card = LoadSeen(db, seen);
    if (!card || !db.IsReserve()) RaiseChanged();
    return *card;
}

// Whether the card is rented, of the runner whom the tables stand on.
bool IsRented(const TCardTables& db) {
    return db.TeilnSt.FieldByName(TeilnSt::MietChip).AsBoolean();
}

void SetRented(TCardTables& db, int idNr, bool isRented) {
    if (db.Locate(idNr)) SetInBoth(db.TeilnSt, TeilnSt::MietChip, isRented);
}

// What people have said of the punches goes along with them.
std::optional<int> SaidOfCard(const TCardTables& db) {
    const std::optional<int> said = SaidNCKen(db.TeilnSt);
    return said && IsOfCard(*said) ? said : std::nullopt;
}

// The card gets a reserve team of its own, and stays rented.
TStoredCard ToReserve(TCardTables& db, const TChipSatz& card, bool isRented,
                      std::optional<int> said) {
    const TStoredCard stored = StoreCard(db, CreateReserveRunner(db), card, said);
    if (isRented) SetRented(db, stored.IdNr, true);
    db.GoTo(stored.IdNr);
    return stored;
}

// --- The commands, for their cards alone ---

TStoredCard Assign(TCardTables& db, TSeenCard reserve, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz card = LoadReserve(db, reserve);
    bool isRented = IsRented(db);
    const std::optional<int> said = SaidOfCard(db);
    const std::optional<TChipSatz> former = LoadSeen(db, runner);
    if (former) {
        ToReserve(db, *former, IsRented(db), SaidOfCard(db));
    } else {
        isRented |= IsRented(db); // his own, with which he hasn't run
    }
    ReleaseReserve(db, reserve.IdNr);
    const TStoredCard stored = StoreCard(db, runner.IdNr, card, said);
    SetRented(db, stored.IdNr, isRented);
    db.GoTo(stored.IdNr);
    transaction.Commit();
    return stored;
}

TStoredCard Merge(TCardTables& db, TSeenCard reserve, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz second = LoadReserve(db, reserve);
    LoadSeen(db, runner);
    const TStoredCard stored = MergeCard(db, runner.IdNr, second);
    transaction.Commit();
    return stored;
}

TStoredCard Unassign(TCardTables& db, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const std::optional<TChipSatz> card = LoadSeen(db, runner);
    if (!card) RaiseChanged();
    const std::optional<int> said = SaidOfCard(db);
    if (said) SetSaidNCKen(db.TeilnSt, {});
    const TDecision decided = DecisionOf(db, &*card);
    TLegResult result{.NCKen = decided.NCKen.value_or(Wertung::OK)};
    if (!decided.Ziel && UsesZielStempel(card->ChipOptions)) result.Ziel = Zeit::Keine;
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);

    const QVariant formerChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
    const bool takesChipNr = formerChipNr == card->ChipNr;
    const bool isRented = takesChipNr && IsRented(db);
    if (takesChipNr) {
        db.TeilnSt.Edit();
        db.TeilnSt.FieldByName(TeilnSt::ChipNr).Clear();
        db.TeilnSt.FieldByName(TeilnSt::MietChip).SetValue(false);
        db.TeilnSt.Post();
    }
    DeleteChip(runner.IdNr, db.Chip);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, &db.Chip, true);
    CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);

    const TStoredCard stored = ToReserve(db, *card, isRented, said);
    transaction.Commit();
    return stored;
}

std::array<TStoredCard, 2> Exchange(TCardTables& db, TSeenCard one, TSeenCard other) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const auto legOf = [&](const TSeenCard& seen) {
        db.GoTo(seen.IdNr);
        return GetTeilnStLNr(db.TeilnSt);
    };
    if (legOf(other) < legOf(one)) std::swap(one, other); // whose finish is the other one's start
    const TStoredCard ofOne = Unassign(db, one), ofOther = Unassign(db, other);
    // Their numbers have gone with the cards.
    const auto assign = [&](const TStoredCard& card, TSeenCard to) {
        return Assign(db, {card.IdNr, card.ChipNr}, {to.IdNr, 0});
    };
    const std::array stored{assign(ofOther, one), assign(ofOne, other)};
    transaction.Commit();
    return stored;
}

} // namespace

TStoredCard AssignCard(TCardTables& db, const TSeenCard& reserve, const TSeenCard& runner) {
    return Move({reserve, runner}, [&] { return Assign(db, reserve, runner); });
}

TStoredCard MergeCards(TCardTables& db, const TSeenCard& reserve, const TSeenCard& runner) {
    return Move({reserve}, [&] { return Merge(db, reserve, runner); });
}

TStoredCard UnassignCard(TCardTables& db, const TSeenCard& runner) {
    return Move({runner}, [&] { return Unassign(db, runner); });
}

std::array<TStoredCard, 2> ExchangeCards(TCardTables& db, const TSeenCard& one,
                                         const TSeenCard& other) {
    return Move({one, other}, [&] { return Exchange(db, one, other); });
}

int CorrectCard(TCardTables& db, const TChipSatz& seen, const TCardCorrection& correction) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const std::optional<TChipSatz> former = db.LoadCard(seen.IdNr);
    if (!former || !former->IsEqual(seen) || former->Stempel.Count() != seen.Stempel.Count()) {
        RaiseChanged();
    }
    TChipSatz card = *former;
    TLegResult result{.NCKen = correction.NCKen};
    if (correction.Ziel) result.Ziel = CutZeit(*correction.Ziel, card.ChipOptions.WKCalcZeitFormat);
    const bool changesZiel = correction.Ziel && UsesZielStempel(card.ChipOptions);
    if (changesZiel) {
        card.ZielStempel.CodeTag = -1; // whatever day the punch had, it counts now
        card.ZielStempel.CodeZeit = *correction.Ziel;
    }
    if (correction.Stempel) card.Stempel = *correction.Stempel;
    if (correction.Stempel || changesZiel) {
        card.ManuellZeit = QDateTime::currentDateTime();
        card.WriteToDB(db.Chip, false);
    }
    result.NCKen = SayNCKen(db, result);
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    const int idNr = ListedIdNr(db);
    transaction.Commit();
    return idNr;
}
