#include "finish/cards/CardRecheck.h"

#include "data/rules/LegResult.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"
#include "tables/dataset/RecordReader.h"

#include <QScopedValueRollback>

#include <deque>

// What follows from the change, of the runner whom the tables stand on. A finish that his card has
// and he hasn't follows too: the card was taken for one that was only tried.
static TLegResult NewResult(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    const TWKZeit stored = db.Ziel();
    const bool isCorrected = card.ManuellZeit.isValid() && !stored.IsNull(); // so it does count
    const bool wasTrial = !isCorrected && WasOnlyTried(db, former);
    const bool isTrial = WasOnlyTried(db, card);
    if (isTrial && (isCorrected || wasTrial)) return {};
    const TDecision decided = DecisionOf(stored, &former, wasTrial);
    const TLegResult before = ResultOf(former, decided, wasTrial);
    TLegResult result = ResultOf(card, decided, isTrial);
    const bool hasZiel = isCorrected || stored.Wert < Zeit::Keine;
    if (hasZiel && result.Ziel == before.Ziel) result.Ziel.reset();
    const bool isFormer = isCorrected || stored.ncKen == before.NCKen;
    if (!stored.IsNull() && isFormer && result.NCKen == before.NCKen) result.NCKen.reset();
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
