#include "startlists/rules/StartPlan.h"

#include "data/rules/TableChanges.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "startlists/rules/Neustart.h"
#include "startlists/rules/Notstart.h"

int DefaultVakant(int teams, int value, TVakantUnit unit) {
    if (unit == vuCount || value <= 0) return value;
    const auto [whole, rest] = std::div(teams * value, 100);
    const bool isUp = rest > 50 || (rest == 50 && whole % 2 == 1);
    return std::max(1, whole + (isUp ? 1 : 0));
}

std::set<int> NotstartAndRestartTimes(const TRaceKat& kat) {
    std::set<int> zeiten(kat.Notstart.begin(), kat.Notstart.end());
    zeiten.insert(kat.RestartZ.begin(), kat.RestartZ.end());
    zeiten.erase(zeiten.lower_bound(Zeit::Keine), zeiten.end());
    return zeiten;
}

int PlannedOrPrecedingStart(const TRaceKat& kat, TZeitByLeg TRaceKat::*zeiten, int lNr) {
    int start = (kat.*zeiten)[lNr];
    for (; lNr >= 2 && start >= Zeit::Keine; --lNr) {
        start = std::min(kat.Notstart[lNr], kat.RestartZ[lNr]);
    }
    return start < Zeit::Keine ? start : kat.StartZ1;
}

static void ShiftNotstartsAndNeustarts(TKarteiTable& katDB, int by) {
    TRaceKat kat = ReadKat(katDB);
    if (kat.HasNotstart()) {
        for (int& zeit : kat.Notstart) zeit = AddWKZeit(zeit, by);
        StoreNotstarts(katDB, kat);
    }
    ShiftNeustartsOfKat(katDB, by);
}

void StoreStartZ1(TKarteiTable& katDB, int startZ1, std::optional<int> vakant,
                  TFollowingStarts startsOfLaterLegs) {
    const int former = katDB.FieldByName(Kat::StartZ1).AsInteger();
    TTableCursor teams(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(katDB, {&teams});
    katDB.Edit();
    katDB.FieldByName(Kat::StartZ1).SetValue(startZ1);
    if (vakant) katDB.FieldByName(Kat::Vakant).SetValue(*vakant);
    katDB.Post();
    const bool isMoved = former < Zeit::Keine && startZ1 < Zeit::Keine && former != startZ1;
    if (startsOfLaterLegs == TFollowingStarts::Move && isMoved)
        ShiftNotstartsAndNeustarts(katDB, startZ1 - former);
    transaction.Commit();
    RecheckKatCardsAfterCommit(katDB);
}

void MoveStartZ1At(TKarteiTable& katDB, int formerZeit, int newZeit,
                   TFollowingStarts startsOfLaterLegs) {
    if (formerZeit == newZeit) return;
    TTableCursor teams(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(katDB, {&teams});
    while (katDB.Locate(Kat::StartZ1, formerZeit))
        StoreStartZ1(katDB, newZeit, {}, startsOfLaterLegs);
    transaction.Commit();
}
