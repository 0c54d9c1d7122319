#include "finish/checks/BatchCorrections.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"

namespace {

// Unlike TCardTables::TTransaction, doesn't create the reserve class.
void ChangeRunners(TCardTables& db, std::span<const int> idNrs,
                   const std::function<void(int idNr)>& change) {
    if (idNrs.empty()) return;
    TTableTransaction transaction({&db.Teiln, &db.TeilnSt, &db.Chip});
    db.Refresh();
    for (const int idNr : idNrs) change(idNr);
    transaction.Commit();
}

// Also updates the second record of an extra runner whose result counts for his team.
TCorrectedRunner StoreCorrectedResult(TCardTables& db, const TLegResult& result) {
    const int idNr = db.IdNr();
    UpdateDuplicateRecord(TPersonKey(db.TeilnSt), db.TeilnSt, &db.Chip);
    StoreResultAndPromoteBest(db.Teiln, db.TeilnSt, db.Chip, db.Kat, result);
    return {idNr, db.IdNr(), ReadLauf(db.TeilnSt, db.Teiln, db.Kat)};
}

} // namespace

// --- Cards ---

bool CreditControl(TChipSatz& card, int codeNr) {
    // Credits nothing on an empty card: a credited control would look like a run.
    if (card.Stempel.empty()) return false;
    const auto isMissing = [&] {
        const TTeilnStempelList missing = card.GetMissingPosten();
        return card.IsFehlstempel && std::ranges::count(missing, codeNr, &TTeilnStempel::CodeNr);
    };
    bool isCredited = false;
    // A course may visit the control several times, so another visit may still be missing.
    for (; isMissing(); isCredited = true) {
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
    if (!IsOKOrFehlstempel(stored.ncKen)) return {};
    TLegResult result{.NCKen = stored.ncKen};
    if (!card.Sollposten.isEmpty()) result.NCKen = NCKenFromCard(card, stored.Wert);
    const bool lacksZiel = stored.Wert >= Zeit::Keine && card.Ziel < Zeit::Keine;
    if (lacksZiel && UsesZielStempel(card.ChipOptions)) result.Ziel = card.Ziel;
    return result.Ziel || result.NCKen != stored.ncKen ? std::optional(result) : std::nullopt;
}

std::vector<TCorrectedRunner> CorrectResultsFromCards(TCardTables& db, std::span<const int> idNrs) {
    std::vector<TCorrectedRunner> changed;
    ChangeRunners(db, idNrs, [&](int idNr) {
        const std::optional<TChipSatz> card = db.LocateAndLoadCard(idNr);
        if (!card || IsTrialReading(db, *card)) return;
        const auto result = CorrectedResult(*card, db.Ziel());
        if (!result || ManualDecisionOf(db, &*card).NCKen) return;
        changed.push_back(StoreCorrectedResult(db, *result));
    });
    return changed;
}

std::vector<TCorrectedRunner> CreditControlForRunners(TCardTables& db, std::span<const int> idNrs,
                                                      int codeNr) {
    std::vector<TCorrectedRunner> changed;
    ChangeRunners(db, idNrs, [&](int idNr) {
        std::optional<TChipSatz> card = db.LocateAndLoadCard(idNr);
        const TWKZeit ziel = db.Ziel();
        if (!card || IsTrialReading(db, *card)) return;
        const TManualDecision decision = ManualDecisionOf(db, &*card);
        if (!CreditControl(*card, codeNr)) return;
        card->WriteToDB(db.Chip, false);
        changed.push_back(StoreCorrectedResult(
            db, {.NCKen = decision.NCKen.value_or(NCKenFromCard(*card, ziel.Wert))}));
    });
    return changed;
}

// --- Runners who didn't start ---

std::vector<int> SetNotStartedAndListSkipped(TCardTables& db, std::span<const int> idNrs,
                                             bool isNotStarted) {
    const auto isAbsent = [&] { return db.Ziel().ncKen == Wertung::NichtAngetreten; };
    const auto isAsListed = [&](int idNr) {
        if (!db.Locate(idNr) || db.Ziel().Wert < Zeit::Keine) return false;
        // The result code may also be "OK" if another correction has already removed "N Ang".
        if (!isNotStarted) return isAbsent() || db.Ziel().ncKen == Wertung::OK;
        const std::optional<TChipSatz> card = db.LocateAndLoadCard(idNr);
        return db.Ziel().IsNull() && (!card || IsTrialReading(db, *card));
    };
    // Corrects extra runners last. One of them may take over the record of the leg's runner, who
    // must be corrected before that.
    std::vector<int> sortedIdNrs(idNrs.begin(), idNrs.end());
    std::ranges::stable_partition(sortedIdNrs, [&](int idNr) {
        return !db.Locate(idNr) || !db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
    });
    idNrs = sortedIdNrs;
    std::vector<int> unchanged;
    while (!idNrs.empty()) {
        const std::size_t count = std::min(idNrs.size(), CorrectionBatchSize);
        ChangeRunners(db, idNrs.first(count), [&](int idNr) {
            if (!isAsListed(idNr)) return unchanged.push_back(idNr);
            if (isNotStarted) StoreCorrectedResult(db, {.NCKen = Wertung::NichtAngetreten});
            if (!isNotStarted && isAbsent())
                StoreCorrectedResult(
                    db, {.NCKen = StoreManualAndComputeNCKen(db, {.NCKen = Wertung::OK})});
        });
        idNrs = idNrs.subspan(count);
    }
    return unchanged;
}
