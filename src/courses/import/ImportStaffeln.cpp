#include "courses/import/ImportStaffeln.h"

#include "courses/rules/Verteilung.h"
#include "data/schema/OLTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

TImportStaffeln::TImportStaffeln(const TVerteilungTables& dbs)
    : Kats(ReadKatBahnen(dbs.KatDB)), teilnStDB_(dbs.TeilnStDB) {
    Kats.remove(ReserveKatNr);
    const QHash<int, TLaeuferKombis> laeufer = ReadLaeuferKombis(dbs.TeilnStDB);
    TRecordReader team(dbs.TeilnDB, QStringList{Teiln::StartNr, Teiln::KatNr, Teiln::IdNr});
    while (team.Next()) {
        const int startNr = team.Value(0).toInt(), katNr = team.Value(1).toInt();
        if (startNr < 1 || katNr == ReserveKatNr) continue;
        if (!byStartNr_.contains(startNr)) byStartNr_[startNr] = staffeln_.size();
        const TLaeuferKombis staffel = laeufer.value(team.Value(2).toInt());
        for (const TLaeuferKombi& runner : staffel) {
            if (!FollowsLeg(runner, staffel)) eigene_ += runner.IdNr;
        }
        staffeln_.append(TStaffel{startNr, katNr, staffel});
    }
}

TImportStaffeln::TStaffel& TImportStaffeln::Staffel(int startNr) {
    if (!byStartNr_.contains(startNr)) Reject("Startnummer unbekannt");
    return staffeln_[byStartNr_[startNr]];
}

TKatBahnen& TImportStaffeln::KatOf(const TStaffel& staffel) {
    if (!Kats.contains(staffel.KatNr)) Reject("Kategorie unbekannt");
    return Kats[staffel.KatNr];
}

TLaeuferKombi& TImportStaffeln::Laeufer(TStaffel& staffel, int lNr) {
    const auto runner = std::ranges::find(staffel.Laeufer, lNr, &TLaeuferKombi::LNr);
    if (runner == staffel.Laeufer.end()) Reject("Laeufer nicht gefunden");
    return *runner;
}

void TImportStaffeln::SetKombi(TStaffel& staffel, int lNr, const TKombi& kombi) {
    const int leg = SplitLNr(lNr).Leg;
    const auto keepsHis = [&](const TLaeuferKombi& runner) {
        return eigene_.contains(runner.IdNr);
    };
    const auto own = std::ranges::find(staffel.Laeufer, leg, &TLaeuferKombi::LNr);
    const bool isForMates = KatOf(staffel).Xtras.value(leg - 1) &&
                            (lNr == leg || own == staffel.Laeufer.end() || !keepsHis(*own));
    for (TLaeuferKombi& runner : staffel.Laeufer) {
        const bool isMate = runner.IsXtra() && runner.Leg() == leg && !keepsHis(runner);
        if (runner.LNr != lNr && !(isForMates && isMate)) continue;
        WriteKombi(teilnStDB_, runner, kombi);
        runner.Kombi = kombi;
        if (runner.LNr == lNr) eigene_ += runner.IdNr;
    }
}
