#include "finish/cards/CardRecheck.h"

#include "data/rules/LegResult.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"

// Of the runner whom the tables stand on. Nothing where the stored result isn't what the card gave,
// or gives the same now. Whether it was only tried is told by the start alone.
static TLegResult NewResult(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    const TDecision decided = DecisionOf(db, &former);
    TLegResult result;
    if (!decided.Ziel && card.Ziel != former.Ziel) result.Ziel = card.Ziel;
    const int ncKen = decided.NCKenWith(db, card);
    if (ncKen != decided.NCKenWith(db, former) || IsTrial(db, card)) result.NCKen = ncKen;
    return result;
}

void RecheckLeg(TCardTables& db, int team, int lNr, const TFormerLeg& former) {
    for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
        if (SplitLNr(runner.LNr).Leg != lNr) continue;
        const std::optional<TChipSatz> card = db.LoadCard(runner.IdNr);
        if (!card) continue;
        TChipSatz before = *card;
        before.Check({former.Sollposten.value_or(card->Sollposten), former.Start, db.Ziel().Wert});
        const TLegResult result = NewResult(db, before, *card);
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
