#include "finish/checks/BatchCorrections.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"

namespace {

// Without the reserve class that a card's transaction brings.
void ChangeRunners(TCardTables& db, std::span<const int> idNrs,
                   const std::function<void(int idNr)>& change) {
    if (idNrs.empty()) return;
    TTableTransaction transaction({&db.Teiln, &db.TeilnSt, &db.Chip});
    db.Refresh();
    for (const int idNr : idNrs) change(idNr);
    transaction.Commit();
}

// Of the runner whom the tables stand on, with his card.
TCorrectedRunner SetResult(TCardTables& db, const TLegResult& result) {
    const int idNr = db.IdNr();
    UpdateDuplicateRecord(TPersonKey(db.TeilnSt), db.TeilnSt, &db.Chip);
    StoreResultAndPromoteBest(db.Teiln, db.TeilnSt, db.Chip, db.Kat, result);
    return {idNr, db.IdNr(), ReadLauf(db.TeilnSt, db.Teiln, db.Kat)};
}

} // namespace

// --- Cards ---

bool CreditControl(TChipSatz& card, int codeNr) {
    // An empty card is no run, and the only control of a course would make it one.
    if (card.Stempel.empty()) return false;
    const auto lacksIt = [&] {
        const TTeilnStempelList missing = card.GetMissingPosten();
        return card.IsFehlstempel && std::ranges::count(missing, codeNr, &TTeilnStempel::CodeNr);
    };
    bool isCredited = false;
    // With one visit credited the other punches may fit better without one that he did punch.
    for (; lacksIt(); isCredited = true) {
        card.InsertFehlendeCodes();
        for (TTeilnStempel& punch : card.Stempel) {
            if (punch.IsPlaceholder() && punch.CodeNr == codeNr) punch.CodeZeit = Zeit::Credited;
        }
        card.RemoveFehlendeCodes();
        card.CheckCode();
    }
    return isCredited;
}

std::optional<TLegResult> CorrectedResult(const TChipSatz& card, const TWKZeit& stored) {
    if (!CanComeFromCard(stored.ncKen)) return {};
    TLegResult result{.NCKen = stored.ncKen};
    if (!card.Sollposten.isEmpty()) result.NCKen = NCKenFromCard(card, stored.Wert);
    const bool lacksZiel = stored.Wert >= Zeit::Keine && card.Ziel < Zeit::Keine;
    if (lacksZiel && UsesZielStempel(card.ChipOptions)) result.Ziel = card.Ziel;
    return result.Ziel || result.NCKen != stored.ncKen ? std::optional(result) : std::nullopt;
}

std::vector<TCorrectedRunner> RecheckCards(TCardTables& db, std::span<const int> idNrs) {
    std::vector<TCorrectedRunner> changed;
    ChangeRunners(db, idNrs, [&](int idNr) {
        const std::optional<TChipSatz> card = db.LoadCard(idNr);
        if (!card || IsTrialReading(db, *card)) return;
        const auto result = CorrectedResult(*card, db.Ziel());
        if (!result || ManualDecisionOf(db, &*card).NCKen) return;
        changed.push_back(SetResult(db, *result));
    });
    return changed;
}

std::vector<TCorrectedRunner> CreditControlForRunners(TCardTables& db, std::span<const int> idNrs,
                                                      int codeNr) {
    std::vector<TCorrectedRunner> changed;
    ChangeRunners(db, idNrs, [&](int idNr) {
        std::optional<TChipSatz> card = db.LoadCard(idNr);
        const TWKZeit ziel = db.Ziel();
        if (!card || IsTrialReading(db, *card)) return;
        const TManualDecision decided = ManualDecisionOf(db, &*card);
        if (!CreditControl(*card, codeNr)) return;
        card->WriteToDB(db.Chip, false);
        changed.push_back(
            SetResult(db, {.NCKen = decided.NCKen.value_or(NCKenFromCard(*card, ziel.Wert))}));
    });
    return changed;
}

// --- Runners who didn't start ---

std::vector<int> SetNotStarted(TCardTables& db, std::span<const int> idNrs, bool isNotStarted) {
    const auto isAbsent = [&] { return db.Ziel().ncKen == Wertung::NichtAngetreten; };
    const auto isAsListed = [&](int idNr) {
        if (!db.Locate(idNr) || db.Ziel().Wert < Zeit::Keine) return false;
        // It may have gone already with that of a mate before him.
        if (!isNotStarted) return isAbsent() || db.Ziel().ncKen == Wertung::OK;
        const std::optional<TChipSatz> card = db.LoadCard(idNr);
        return db.Ziel().IsNull() && (!card || IsTrialReading(db, *card));
    };
    // Extra runners come last, since they may take over the record of the leg's own.
    std::vector<int> inOrder(idNrs.begin(), idNrs.end());
    std::ranges::stable_partition(inOrder, [&](int idNr) {
        return !db.Locate(idNr) || !db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
    });
    idNrs = inOrder;
    std::vector<int> left;
    while (!idNrs.empty()) {
        const std::size_t count = std::min(idNrs.size(), CorrectionBatchSize);
        ChangeRunners(db, idNrs.first(count), [&](int idNr) {
            if (!isAsListed(idNr)) return left.push_back(idNr);
            if (isNotStarted) SetResult(db, {.NCKen = Wertung::NichtAngetreten});
            if (!isNotStarted && isAbsent())
                SetResult(db, {.NCKen = ApplyManualNCKen(db, {.NCKen = Wertung::OK})});
        });
        idNrs = idNrs.subspan(count);
    }
    return left;
}
