#include "courses/import/ImportStaffeln.h"

#include "courses/rules/Verteilung.h"
#include "data/rules/Strecken.h"
#include "data/schema/OLTables.h"
#include "imports/ImportLine.h"
#include "tables/dataset/RecordReader.h"

TImportStaffeln::TImportStaffeln(const TVerteilungTables& dbs)
    : Kats(ReadKatBahnen(dbs.KatDB)), teilnStDB_(dbs.TeilnStDB) {
    Kats.remove(ReserveKatNr);
    const TBahnDefs bahnen = ReadBahnDefs(dbs.BahnenDB);
    const QHash<int, TLaeuferKombis> laeufer = ReadKombisByTeam(dbs.TeilnStDB);
    for (TRecordReader team(dbs.TeilnDB); team.Next();) {
        const int startNr = team[Teiln::StartNr].toInt(), katNr = team[Teiln::KatNr].toInt();
        if (startNr < 1 || katNr == ReserveKatNr) continue;
        if (!byStartNr_.contains(startNr)) byStartNr_[startNr] = staffeln_.size();
        const int idNr = team[Teiln::IdNr].toInt();
        const TLaeuferKombis staffel = laeufer.value(idNr);
        for (const TLaeuferKombi& runner : staffel) {
            const TBahnDef bahn = bahnen.value(Kats.value(katNr).BahnNr(runner.Leg()));
            if (KeepsOwnKombi(runner, staffel, bahn)) withOwnKombi_ += runner.IdNr;
        }
        staffeln_.append(TStaffel{idNr, startNr, katNr, staffel});
    }
    CollectRunnersWithTwoRecords();
}

void TImportStaffeln::CollectRunnersWithTwoRecords() {
    struct TPlatz {
        int IdNr;
        TPersonKey Laeufer;
    };
    std::map<std::pair<int, int>, TPlatz> plaetze; // by team and LNr
    for (TRecordReader runner(teilnStDB_); runner.Next();) {
        const TPersonKey laeufer(runner[TeilnSt::Name].toString(),
                                 runner[TeilnSt::Vorname].toString(),
                                 runner[TeilnSt::ChipNr].toInt());
        const int idNr = runner[TeilnSt::IdNr].toInt();
        plaetze.emplace(std::pair(runner[TeilnSt::StIdNr].toInt(), runner[TeilnSt::LNr].toInt()),
                        TPlatz{idNr, laeufer});
    }
    for (const auto& [platz, xtra] : plaetze) {
        const auto [leg, xtraNr] = SplitLNr(platz.second);
        const auto own = plaetze.find({platz.first, leg});
        if (xtraNr == 0 || xtra.Laeufer.IsNobody() || own == plaetze.end()) continue;
        if (duplicateRecords_.contains(own->second.IdNr) || !(own->second.Laeufer == xtra.Laeufer))
            continue;
        duplicateRecords_[own->second.IdNr] = xtra.IdNr;
        duplicateRecords_[xtra.IdNr] = own->second.IdNr;
    }
}

TImportStaffeln::TStaffel& TImportStaffeln::StaffelOrReject(int startNr) {
    if (!byStartNr_.contains(startNr)) Reject("Startnummer unbekannt");
    return staffeln_[byStartNr_[startNr]];
}

TKatBahnen& TImportStaffeln::KatOrReject(const TStaffel& staffel) {
    if (!Kats.contains(staffel.KatNr)) Reject("Kategorie unbekannt");
    return Kats[staffel.KatNr];
}

TLaeuferKombi& TImportStaffeln::LaeuferOrReject(TStaffel& staffel, int lNr) {
    const auto runner = std::ranges::find(staffel.Laeufer, lNr, &TLaeuferKombi::LNr);
    if (runner == staffel.Laeufer.end()) Reject("Laeufer nicht gefunden");
    return *runner;
}

int TImportStaffeln::AppendXtraPlace(TStaffel& staffel, int leg) {
    return AppendEmptyXtraPlace(teilnStDB_, staffel.IdNr, staffel.Laeufer, leg);
}

void TImportStaffeln::StoreAndShareKombi(TStaffel& staffel, int lNr, const TKombi& kombi) {
    const int leg = SplitLNr(lNr).Leg;
    const TLaeuferKombi named = LaeuferOrReject(staffel, lNr);
    const TLaeuferKombi first = FirstRunnerOfLeg(staffel.Laeufer, leg);
    const int idNr = named.MapNr > 0 ? named.IdNr : first.IdNr;
    const auto keepsHis = [&](const TLaeuferKombi& runner) {
        return withOwnKombi_.contains(runner.IdNr);
    };
    const bool isForMates =
        KatOrReject(staffel).Xtras.value(leg - 1) && (idNr == first.IdNr || !keepsHis(first));
    for (TLaeuferKombi& runner : staffel.Laeufer) {
        if (runner.Leg() != leg) continue;
        const bool isHis = runner.IdNr == idNr || duplicateRecords_.value(runner.IdNr) == idNr;
        const bool isMate = runner.MapNr != 1 && !keepsHis(runner) && !HasDuplicateRecord(runner);
        if (!isHis && !(isForMates && isMate)) continue;
        WriteKombi(teilnStDB_, runner, kombi);
        if (isHis) withOwnKombi_ += runner.IdNr;
    }
    WriteKombiOfPlacesWithoutMap(teilnStDB_, staffel.Laeufer, leg);
}
