#include "finish/cards/CardRecheck.h"

#include "data/rules/LegResult.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/CorrectionMark.h"
#include "finish/cards/TakenTimes.h"
#include "tables/dataset/RecordReader.h"

#include <QScopedValueRollback>

#include <deque>

namespace {

// "N Ang" went with that of the runner before him. Else he has no result beside a corrected card
// only when somebody has said that he needs no finish.
bool HasStartedAfterAll(TCardTables& db, const TChipSatz& card) {
    return db.Ziel().IsNull() && card.ManuellZeit.isValid() &&
           (WasSaidAbsent(db, card) || card.Ziel < Zeit::Keine);
}

bool IsTaken(TCardTables& db, int ziel) {
    const std::vector<int> taken = TakenTimes(db);
    return std::ranges::find(taken, ziel) != taken.end();
}

// What follows from the change, of the runner whom the tables stand on.
TLegResult NewResult(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    if (HasStartedAfterAll(db, card)) return TakeAbsenceBack(db, {});
    const TWKZeit stored = db.Ziel();
    const bool isCorrected = card.ManuellZeit.isValid(); // so it does count
    const bool wasTrial = !isCorrected && WasOnlyTried(db, former);
    const bool isTrial = WasOnlyTried(db, card);
    if (isTrial) {
        if (isCorrected || wasTrial) return {};
        return ResultOf(card, DecisionOf(stored, &former), true);
    }
    TDecision decided = DecisionOf(stored, &former, wasTrial);
    // What was taken while his card told nothing gives way, as if that was read only now.
    const bool toldNothing = !isCorrected && stored.ncKen != ReadoutNCKen(former, stored.Wert);
    if (toldNothing && card.Ziel < Zeit::Keine && decided.Ziel && IsTaken(db, *decided.Ziel)) {
        decided.Ziel.reset();
    }
    return ResultOf(card, decided, false);
}

} // namespace

void RecheckLeg(TCardTables& db, int team, int lNr, const TFormerLeg& former) {
    for (const TTeilnStZeile& runner : RunnersOfTeam(db, team)) {
        if (SplitLNr(runner.LNr).Leg != lNr) continue;
        const std::optional<TChipSatz> card = db.LoadCard(runner.IdNr);
        if (!card) continue;
        const TWKZeit stored = db.Ziel();
        TChipSatz before = *card;
        before.Check({former.Sollposten.value_or(card->Sollposten), former.Start, stored.Wert});
        TLegResult result = NewResult(db, before, *card);
        if (result.Ziel == stored.Wert) result.Ziel.reset();
        if (!result.Ziel && result.NCKen.value_or(stored.ncKen) == stored.ncKen) continue;
        WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
        CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    }
}

// Nearly always there is none yet, and opening all tables would take long on a share.
static bool HasCard(const TQVWKDaten& wk, int team, int lNr) {
    TOwnTable runners(wk.CreateWKTable(TeilnSt::Table)), cards(wk.CreateWKTable(Chip::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    for (TRecordReader runner(runners, QStringList{TeilnSt::IdNr, TeilnSt::LNr}); runner.Next();) {
        const bool isOfLeg = SplitLNr(runner.Value(1).toInt()).Leg == lNr;
        if (isOfLeg && IsChipRead(runner.Value(0).toInt(), cards)) return true;
    }
    return false;
}

static void CheckAgain(std::optional<TCardTables>& db, int team, int lNr,
                       const TFormerLeg& former) {
    if (!db && !HasCard(*AktWK(), team, lNr)) return;
    if (!db) db.emplace(*AktWK());
    TTableTransaction transaction({&db->Teiln, &db->TeilnSt, &db->Chip});
    db->Refresh();
    RecheckLeg(*db, team, lNr, former);
    transaction.Commit();
}

namespace {

// The check of a card may move the start of the next leg, whose card is checked within it, and so
// on. Each has tables that stand on its runner; they stay open as long as somebody holds a check.
struct TCheckTables {
    std::deque<std::optional<TCardTables>> ByDepth;
    std::size_t Depth = 0;
};

} // namespace

void InstallCardRecheck() {
    TNextStart::NewCheck = [] {
        static std::weak_ptr<TCheckTables> held;
        std::shared_ptr<TCheckTables> tables = held.lock();
        if (!tables) held = tables = std::make_shared<TCheckTables>();
        return [tables](int team, int lNr, const TFormerLeg& former) {
            if (tables->ByDepth.size() == tables->Depth) tables->ByDepth.emplace_back();
            std::optional<TCardTables>& db = tables->ByDepth[tables->Depth];
            const QScopedValueRollback depth(tables->Depth, tables->Depth + 1);
            try {
                CheckAgain(db, team, lNr, former);
            } catch (...) {
                db.reset(); // files don't come back with a network that went
                throw;
            }
        };
    };
}
