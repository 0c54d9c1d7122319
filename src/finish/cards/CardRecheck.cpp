#include "finish/cards/CardRecheck.h"

#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"
#include "finish/cards/TakenTime.h"
#include "tables/dataset/RecordReader.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

// What follows from the change, of the runner whom the tables stand on.
TLegResult NewResult(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    const TWKZeit stored = db.Ziel();
    // So it does count.
    const bool isCorrected = card.ManuellZeit.isValid() || SaidNCKen(db.TeilnSt);
    const bool wasTrial = !isCorrected && WasOnlyTried(db, former);
    const bool isTrial = WasOnlyTried(db, card);
    if (isTrial && (isCorrected || wasTrial)) return {};
    TDecision decided = DecisionOf(db, &former);
    if (isTrial) return ResultOf(card, decided, true);
    // What was taken while his card told nothing gives way, as if that was read only now.
    const bool toldNothing = !isCorrected && stored.ncKen != ReadoutNCKen(former, stored.Wert);
    if (toldNothing && card.Ziel < Zeit::Keine && decided.Ziel && TakenTime(db, *decided.Ziel)) {
        decided.Ziel.reset();
    }
    return ResultOf(card, decided, false);
}

} // namespace

void RecheckLeg(TCardTables& db, int team, int lNr, const TFormerLeg& former) {
    bool isChanged = false;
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
        isChanged = true;
    }
    // Not before all are checked: where a start leaves nobody a result, nobody takes the leg over.
    if (isChanged) CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
}

// Nearly always nobody has run them yet, and opening all tables would take long on a share.
static bool HasRun(const TQVWKDaten& wk, int team, const TFormerLegs& legs) {
    TOwnTable runners(wk.CreateWKTable(TeilnSt::Table)), cards(wk.CreateWKTable(Chip::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    for (TRecordReader runner(runners, QStringList{TeilnSt::IdNr, TeilnSt::LNr}); runner.Next();) {
        const bool isOfLegs = legs.contains(SplitLNr(runner.Value(1).toInt()).Leg);
        if (isOfLegs && IsChipRead(runner.Value(0).toInt(), cards)) return true;
    }
    return false;
}

namespace {

// A card that is checked may move the starts of later legs, all of its team. Theirs come after it,
// and each once, whatever else has moved its start.
class TCardCheck {
public:
    void Run(int team, const TFormerLegs& legs) {
        legs_.insert(legs.begin(), legs.end()); // what stands there already was before that
        if (isRunning_) return;
        const QScopedValueRollback running(isRunning_, true);
        const auto forget = qScopeGuard([this] { legs_.clear(); });
        if (!db_ && !HasRun(*AktWK(), team, legs)) return;
        try {
            CheckLegs(team);
        } catch (...) {
            db_.reset(); // files don't come back with a network that went
            throw;
        }
    }

private:
    void CheckLegs(int team) {
        if (!db_) db_.emplace(*AktWK());
        TTableTransaction transaction({&db_->Teiln, &db_->TeilnSt, &db_->Chip});
        db_->Refresh();
        while (!legs_.empty()) {
            const auto leg = legs_.extract(legs_.begin());
            RecheckLeg(*db_, team, leg.key(), leg.mapped());
        }
        transaction.Commit();
    }

    std::optional<TCardTables> db_;
    TFormerLegs legs_; // that are still to be checked
    bool isRunning_ = false;
};

} // namespace

void InstallCardRecheck() {
    TLaterStarts::NewCheck = [] {
        static std::weak_ptr<TCardCheck> held; // by whoever has one, and by the check that runs
        std::shared_ptr<TCardCheck> check = held.lock();
        if (!check) held = check = std::make_shared<TCardCheck>();
        return [check](int team, const TFormerLegs& legs) { check->Run(team, legs); };
    };
}
