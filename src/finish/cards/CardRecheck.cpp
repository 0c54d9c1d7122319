#include "finish/cards/CardRecheck.h"

#include "data/rules/LegResult.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"

namespace {

// Nothing where the stored result isn't what the card gave, or gives the same now.
TLegResult NewResult(const TChipSatz& former, const TChipSatz& card, const TDecision& decided) {
    TLegResult result;
    if (!decided.Ziel && card.Ziel != former.Ziel) result.Ziel = card.Ziel;
    const int ncKen = decided.NCKenWith(card);
    if (ncKen != decided.NCKenWith(former)) result.NCKen = ncKen;
    return result;
}

} // namespace

void RecheckLeg(TCardTables& db, int team, int lNr, const TFormerLeg& former) {
    for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
        if (SplitLNr(runner.LNr).Leg != lNr) continue;
        const std::optional<TChipSatz> card = db.LoadCard(runner.IdNr);
        if (!card) continue;
        TChipSatz before = *card;
        before.Check({former.Sollposten.value_or(card->Sollposten), former.Start, db.Ziel().Wert});
        const TDecision decided = DecisionOf(db, &before);
        TLegResult result = NewResult(before, *card, decided);
        // Whether a card without a finish was only tried is told by the start.
        const bool hasZiel = card->ZielStempel.CodeZeit < Zeit::Keine;
        if (!hasZiel && !decided.NCKen) {
            result.NCKen = IsTrial(db, *card) ? Wertung::OK : decided.NCKenWith(*card);
        }
        if (!result.Ziel && !result.NCKen) continue;
        WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
        CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    }
}

void InstallCardRecheck() {
    TNextStart::OnChange = [](int team, int lNr, const TFormerLeg& former) {
        TCardTables db(*AktWK());
        TTableTransaction transaction({&db.Teiln, &db.TeilnSt, &db.Chip});
        db.Refresh();
        RecheckLeg(db, team, lNr, former);
        transaction.Commit();
    };
}
