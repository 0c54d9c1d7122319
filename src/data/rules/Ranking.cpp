#include "data/rules/Ranking.h"

#include "data/rules/QVZeiten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

namespace {

using TPlatz = TRangliste::TPlatz;

// What SortList puts behind all others.
constexpr int NotRanked = 9999;

void AddTeam(TQVZeiten& zeiten, TDataSet& teilnDB, bool notstartAmEnde, TRangliste& teams) {
    bool notstart = false;
    const TWKZeit zeit = zeiten.CalcGesamtzeit(MaxLegs, notstart, SSMMSS);
    teams.Add(teilnDB.FieldByName(Teiln::IdNr).AsInteger(), zeit,
              teilnDB.FieldByName(Teiln::AKKen).Value().toBool(), notstart && notstartAmEnde);
}

// Only what has changed: windows rank on every tick of their timer.
void WritePlaetze(const std::vector<TPlatz>& plaetze, TDataSet& platzMemDB) {
    struct TStored {
        TBookmark Record;
        int Pl;
    };
    QHash<int, TStored> stored;
    for (TRecordReader team(platzMemDB, platzMemDB.FieldList(Keys(PlatzMem::IdNr, PlatzMem::Pl)));
         team.Next();) {
        stored.insert(team.Value(0).toInt(), {team.GetBookmark(), team.Value(1).toInt()});
    }
    TField& pl = platzMemDB.FieldByName(PlatzMem::Pl);
    for (const TPlatz& platz : plaetze) {
        const auto found = stored.constFind(platz.IdNr);
        if (found == stored.constEnd()) {
            platzMemDB.Append();
            platzMemDB.FieldByName(PlatzMem::IdNr).SetValue(platz.IdNr);
        } else if (found->Pl != platz.Pl) {
            platzMemDB.GotoBookmark(found->Record);
            platzMemDB.Edit();
        } else {
            continue;
        }
        pl.SetValue(platz.Pl > 0 ? QVariant(platz.Pl) : QVariant());
        platzMemDB.Post();
        // A team that another PC has just moved to a later class comes again.
        stored.insert(platz.IdNr, {platzMemDB.GetBookmark(), platz.Pl});
    }
}

} // namespace

void TRangliste::Add(int idNr, const TWKZeit& zeit, bool isAK, bool afterTheOthers) {
    const bool isRanked = zeit.ncKen == 0 && zeit.Wert <= Zeit::Max && !isAK;
    // Code 1 comes after every regular result.
    zeiten_.AddObject(idNr, zeit.Wert, !isRanked ? NotRanked : afterTheOthers ? 1 : 0);
}

std::vector<TPlatz> TRangliste::Plaetze() {
    zeiten_.SortList();
    std::vector<TPlatz> plaetze;
    int place = 0;
    for (int i = 0; i < zeiten_.Count(); ++i) {
        const TWKZeitItem& item = zeiten_[i];
        if (item.ncKen == NotRanked) {
            plaetze.push_back({item.IdNr, 0, Zeit::Keine});
            continue;
        }
        if (i == 0 || item.Wert != zeiten_[i - 1].Wert) place = i + 1;
        const int diff = item.Wert - zeiten_[0].Wert;
        plaetze.push_back({item.IdNr, place, diff < 0 ? Zeit::Keine : diff});
    }
    return plaetze;
}

void RechneErgebnisse(TDataSet& katDB, TDataSet& teilnDB, TDataSet& platzMemDB,
                      bool notstartAmEnde) {
    std::vector<TPlatz> plaetze;
    {
        const TControlsGuard quiet(teilnDB);
        const TControlsGuard quietKat(katDB);
        const TPositionGuard position(teilnDB);
        const TIndexGuard index(teilnDB);
        const TFilterGuard filter(teilnDB);
        teilnDB.SetFiltered(false);
        teilnDB.SetIndexFieldNames(Teiln::KatNr);
        teilnDB.Refresh();
        katDB.Refresh();
        TQVZeiten zeiten(0, teilnDB, katDB);
        const TField& teilnKatNr = teilnDB.FieldByName(Teiln::KatNr);
        const TField& katNr = katDB.FieldByName(Kat::KatNr);
        for (katDB.First(); !katDB.Eof(); katDB.Next()) {
            const QVariant kat = katNr.Value();
            TRangliste teams;
            teilnDB.FindNearest({kat});
            for (; !teilnDB.Eof() && teilnKatNr.Value() == kat; teilnDB.Next()) {
                AddTeam(zeiten, teilnDB, notstartAmEnde, teams);
            }
            std::ranges::copy(teams.Plaetze(), std::back_inserter(plaetze));
        }
    }
    const TControlsGuard quiet(platzMemDB);
    WritePlaetze(plaetze, platzMemDB);
}
