#include "finish/cards/TakenTime.h"

#include "data/rules/Strecken.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardCorrections.h"
#include "finish/cards/Decision.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Unattended.h"

#include <set>

// By his start number and the LNr of either record that he has.
std::optional<TLogRow> TakenTime(const TCardTables& db, int ziel) {
    const TKarteiTable& source = db.TeilnSt;
    TOwnTable runners(source), log(db.WK.CreateWKTable(FinishLog::Table));
    const int startNr = db.Teiln.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0 || !runners.Locate(TeilnSt::IdNr, db.IdNr())) return {};
    std::set<int> lNrs{runners.FieldByName(TeilnSt::LNr).AsInteger()};
    if (LocateOtherRecord(runners)) lNrs.insert(runners.FieldByName(TeilnSt::LNr).AsInteger());
    const TRaceDay race(db.WK);
    log.SetIndexName(FinishLog::ByZeit);
    log.SetRange({ziel}, {ziel + Zeit::Sekunde});
    for (const TLogRow& row : TLogRow::AllOf(log)) {
        if (row.StartNr == startNr && lNrs.contains(row.LNr) && row.HasZeit() &&
            row.FCode == LogFehler::None && race.IsOfRace(row.Lesezeit) &&
            CutZeit(row.Zeit, db.WK.ChipOptions.WKCalcZeitFormat) == ziel) {
            return row;
        }
    }
    return {};
}

void TakeTimeOfCard(TCardTables& db, const TStoredCard& card) {
    const bool isRun = !card.IsReserve && !card.IsOutdated && !card.IsTrial;
    if (!isRun || card.ZielStempel >= Zeit::Keine || UsesZielStempel(db.WK.ChipOptions)) return;
    const std::optional<TChipSatz> read = db.LoadCard(card.IdNr);
    if (!read || db.Ziel().Wert < Zeit::Keine) return;
    if (db.WK.ChipOptions.PunchZielzeit) { // the radio control's, before he was entered with it
        const std::vector<TSeenCard> cards{{card.IdNr, card.ChipNr, card.Laeufer}};
        (void)RunUnattended(LockWait, [&] { MoveCards(cards, [] {}); });
        return db.Refresh();
    }
    TFinishPunch punch{.ChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).AsInteger()};
    read->GetAbsStempelZeitsc6(read->ZielStempel.CodeZeit, punch.CodeTag, punch.CodeZeit);
    (void)RunUnattended(LockWait, [&] { TFinishLog::FollowCard(punch); });
    db.Refresh();
}

int WhoCameIn(const std::vector<int>& runners, int zeit) {
    constexpr int lastWay = 5 * Zeit::Minute; // from the last control
    TCardTables db(*AktWK());
    const auto isHis = [&](int runner) {
        const std::optional<TChipSatz> card = db.LoadCard(runner);
        if (!card || WasOnlyTried(db, *card) || DecisionOf(db, &*card).Ziel) return false;
        const auto isThen = [&](const TStempelRec& punch, int most) {
            return std::abs(card->GetRealZeit(punch) - zeit) < most;
        };
        if (card->HasZielStempel()) return isThen(card->ZielStempel, Zeit::Minute);
        return card->Stempel.empty() || isThen(card->Stempel.back(), lastWay);
    };
    const auto found = std::ranges::find_if(runners, isHis);
    const bool isOnly = found != runners.end() && std::none_of(found + 1, runners.end(), isHis);
    return isOnly && zeit < Zeit::Keine ? *found : -1;
}
