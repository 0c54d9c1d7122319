#include "data/rules/Ranking.h"

#include "data/rules/QVZeiten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

namespace {

struct TPlatz {
    int IdNr; // of the team
    int Pl;   // 0: none
};

// What SortList puts behind all others.
constexpr int NotRanked = 9999;

void AddTeam(TQVZeiten& zeiten, TDataSet& teilnDB, bool notstartAmEnde, TWKZeitListe& teams) {
    bool notstart = false;
    const TWKZeit zeit = zeiten.CalcGesamtzeit(MaxLegs, notstart, SSMMSS);
    const bool isRanked = zeit.ncKen == 0 && zeit.Wert <= Zeit::Max &&
                          !teilnDB.FieldByName(Teiln::AKKen).Value().toBool();
    // Code 1 comes after every regular result.
    const int nc = !isRanked ? NotRanked : notstart && notstartAmEnde ? 1 : 0;
    teams.AddObject(teilnDB.FieldByName(Teiln::IdNr).AsInteger(), zeit.Wert, nc);
}

void AddPlaetze(TWKZeitListe& teams, std::vector<TPlatz>& plaetze) {
    teams.SortList();
    int count = 0;
    int place = 0;
    int former = 0;
    for (const TWKZeitItem& team : teams) {
        if (team.ncKen == NotRanked) {
            plaetze.push_back({team.IdNr, 0});
            continue;
        }
        if (++count == 1 || team.Wert != former) place = count;
        former = team.Wert;
        plaetze.push_back({team.IdNr, place});
    }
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
            TWKZeitListe teams;
            teilnDB.FindNearest({kat});
            for (; !teilnDB.Eof() && teilnKatNr.Value() == kat; teilnDB.Next()) {
                AddTeam(zeiten, teilnDB, notstartAmEnde, teams);
            }
            AddPlaetze(teams, plaetze);
        }
    }
    const TControlsGuard quiet(platzMemDB);
    WritePlaetze(plaetze, platzMemDB);
}
