#include "finish/cards/CardCorrections.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/cards/OwnCards.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/CorrectionMark.h"
#include "framework/basics/ZNML.h"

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

// The code that somebody decides now, or has decided. What was said of its punches goes when those
// are corrected. "Disqu" for a missing finish looks decided beside a corrected card, but a finish
// mends it. Who gets one has started, and so has somebody with "OK" in place of "N Ang".
std::optional<int> DecidedNCKen(TCardTables& db, const TChipSatz& card,
                                const TCardCorrection& correction) {
    const TWKZeit stored = db.Ziel();
    const bool hasStarted = correction.NCKen ? correction.NCKen == Wertung::OK
                                             : correction.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    if (stored.ncKen == Wertung::NichtAngetreten && hasStarted) return {};
    if (correction.NCKen) return correction.NCKen;
    const TDecision decided = DecisionOf(db, &card);
    if (stored.ncKen == ReadoutNCKen(card, stored.Wert)) return {};
    return (correction.Stempel ? decided.WithoutCard() : decided).NCKen;
}

// He may be sent back for his finish punch, and "Disqu" beside a marked card is somebody's
// decision. A credited control is known without the mark.
bool NeedsMark(const TChipSatz& seen, const TChipSatz& card, std::optional<int> decidedNCKen) {
    const bool lacksZiel =
        UsesZielStempel(card.ChipOptions) && card.ZielStempel.CodeZeit >= Zeit::Keine;
    return seen.ManuellZeit.isValid() || decidedNCKen || !lacksZiel || !card.IsEqual(seen);
}

// Whether the card is rented, of the runner whom the tables stand on.
bool IsRented(const TCardTables& db) {
    return db.TeilnSt.FieldByName(TeilnSt::MietChip).AsBoolean();
}

// The card gets a reserve team of its own, and stays rented.
TStoredCard ToReserve(TCardTables& db, const TChipSatz& card, bool isRented) {
    const TStoredCard stored = StoreCard(db, CreateReserveRunner(db), card);
    if (isRented) SetRented(db, stored.IdNr, true);
    db.GoTo(stored.IdNr);
    return stored;
}

} // namespace

void SetRented(TCardTables& db, int idNr, bool isRented) {
    const TKarteiTable& source = db.TeilnSt;
    TOwnTable runners(source);
    if (!runners.Locate(TeilnSt::IdNr, idNr)) return;
    const auto set = [&] {
        runners.SetValues({&runners.FieldByName(TeilnSt::MietChip)}, {isRented});
    };
    set();
    if (LocateOtherRecord(runners)) set();
    db.TeilnSt.Refresh();
}

// A finish that was typed beside a card corrects it, and one from before the card doesn't count.
// That it was typed beside this one is known by its mark.
TStoredCard AssignCard(TCardTables& db, TSeenCard reserve, TSeenCard runner) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TChipSatz card = LoadReserve(db, reserve);
    bool isRented = IsRented(db);
    const std::optional<TChipSatz> former = LoadSeen(db, runner);
    if (former) {
        ToReserve(db, *former, IsRented(db));
    } else {
        isRented |= IsRented(db); // his own, with which he hasn't run
    }
    ReleaseReserve(db, reserve.IdNr);
    const TStoredCard stored =
        StoreCard(db, runner.IdNr, card, former || card.ManuellZeit.isValid());
    SetRented(db, stored.IdNr, isRented);
    db.GoTo(stored.IdNr);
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
    std::optional<TChipSatz> card = LoadSeen(db, runner);
    if (!card) RaiseChanged();
    const TDecision decided = DecisionOf(db, &*card).WithoutCard();
    TLegResult result{.NCKen = decided.NCKen.value_or(Wertung::OK)};
    if (decided.Ziel) {
        card->ManuellZeit = QDateTime::currentDateTime(); // see AssignCard
    } else if (UsesZielStempel(card->ChipOptions)) {
        result.Ziel = Zeit::Keine;
    }
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);

    const QVariant formerChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
    const bool takesChipNr = formerChipNr == card->ChipNr;
    const bool isRented = takesChipNr && IsRented(db);
    if (takesChipNr) {
        db.TeilnSt.Edit();
        SetGivenCards(db.TeilnSt, 0, db.TeilnSt.FieldByName(TeilnSt::ChipNrBck).AsInteger());
        db.TeilnSt.FieldByName(TeilnSt::MietChip).SetValue(false);
        db.TeilnSt.Post();
    }
    DeleteChip(runner.IdNr, db.Chip);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, &db.Chip, true);
    CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);

    const TStoredCard stored = ToReserve(db, *card, isRented);
    transaction.Commit();
    return stored;
}

std::array<TStoredCard, 2> ExchangeCards(TCardTables& db, TSeenCard one, TSeenCard other) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const auto legOf = [&](const TSeenCard& seen) {
        db.GoTo(seen.IdNr);
        return GetTeilnStLNr(db.TeilnSt);
    };
    if (legOf(other) < legOf(one)) std::swap(one, other); // whose finish is the other one's start
    const TStoredCard ofOne = UnassignCard(db, one), ofOther = UnassignCard(db, other);
    // Their numbers have gone with the cards.
    const auto assign = [&](const TStoredCard& card, TSeenCard to) {
        return AssignCard(db, {card.IdNr, card.ChipNr}, {to.IdNr, 0});
    };
    const std::array stored{assign(ofOther, one), assign(ofOne, other)};
    transaction.Commit();
    return stored;
}

int CorrectCard(TCardTables& db, const TChipSatz& seen, const TCardCorrection& correction) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    std::optional<TChipSatz> card = db.LoadCard(seen.IdNr);
    if (!card || !card->IsEqual(seen) || card->Stempel.Count() != seen.Stempel.Count()) {
        RaiseChanged();
    }
    std::optional<int> ncKen = DecidedNCKen(db, *card, correction);

    TLegResult result;
    if (correction.Ziel)
        result.Ziel = CutZeit(*correction.Ziel, card->ChipOptions.WKCalcZeitFormat);
    const bool changesZiel = correction.Ziel && UsesZielStempel(card->ChipOptions);
    if (changesZiel) {
        card->ZielStempel.CodeTag = -1; // whatever day the punch had, it counts now
        card->ZielStempel.CodeZeit = *correction.Ziel;
    }
    if (correction.Stempel) card->Stempel = *correction.Stempel;
    if (correction.Stempel || changesZiel || correction.NCKen) {
        const std::optional<TDecision> before = TakeCorrectionBack(db, *card, correction.NCKen);
        // Beside a decided "Disqu" a deleted punch stays: else that would seem to follow from it.
        const bool deletesZiel = changesZiel && *correction.Ziel >= Zeit::Keine;
        if (!before && ncKen && deletesZiel) card->ZielStempel = seen.ZielStempel;
        if (!before && NeedsMark(seen, *card, ncKen)) {
            MarkCorrected(db, *card, correction.NCKen);
        }
        card->WriteToDB(db.Chip, false);
        if (before) ncKen = before->NCKen;
        db.Check(*card);
        card->Ziel = result.Ziel.value_or(db.Ziel().Wert); // it may have been typed in elsewhere
        result.NCKen = ResultOf(*card, {.NCKen = ncKen}, WasOnlyTried(db, *card)).NCKen;
    }
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    const int idNr = ListedIdNr(db);
    transaction.Commit();
    return idNr;
}
