#include "entries/rules/KatLaeufer.h"

#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

#include <set>

TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int)>& teams) {
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    std::set<int> xtraLegs;
    for (int leg = 1; leg <= anzL; ++leg) {
        if (katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) xtraLegs.insert(leg);
    }
    return LaeuferVerluste(wk, [&](int team, int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        const bool stays = leg <= anzL && (xtraNr == 0 || xtraLegs.contains(leg));
        return !stays && teams(team);
    });
}

std::function<bool(int)> StaffelnOf(const TKarteiTable& teilnDB, int katNr) {
    TOwnTable teams(teilnDB);
    std::set<int> idNrs;
    for (TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::KatNr}); team.Next();) {
        if (team.Value(1) == katNr) idNrs.insert(team.Value(0).toInt());
    }
    return [idNrs](int team) { return idNrs.contains(team); };
}
