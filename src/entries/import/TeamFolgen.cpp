#include "entries/import/TeamFolgen.h"

#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/FirstZiel.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

static std::map<int, int> KatsOfResults(TDataSet& teilnDB) {
    QStringList fields{Teiln::IdNr, Teiln::KatNr};
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) fields += Teiln::Ziel(lNr);
    std::map<int, int> kats;
    for (TRecordReader team(teilnDB, fields); team.Next();) {
        if (FirstZielLNr([&](int lNr) { return team.Value(1 + lNr); }) == 0) continue;
        kats[team.Value(0).toInt()] = team.Value(1).toInt();
    }
    return kats;
}

static std::set<int> KeysOf(const std::map<int, int>& map) {
    std::set<int> keys;
    for (const auto& [key, value] : map) keys.insert(key);
    return keys;
}

TTeamFolgen::TTeamFolgen(TStaffelTables& staffeln, TKarteiTable& katDB, const TQVWKDaten& wk)
    : staffeln_(staffeln),
      katDB_(katDB),
      plaetze_(PlaetzeOf(staffeln.Teiln)),
      kombis_(staffeln),
      kats_(KatsOfResults(staffeln.Teiln)),
      cards_(staffeln.Teiln, KeysOf(kats_)),
      before_(ReadWettkampfStand(wk)) {}

void TTeamFolgen::Follow() {
    kombis_.Follow();
    FolgeVakant(katDB_, staffeln_.Teiln, plaetze_);
    TOwnTable& teams = staffeln_.Teiln;
    TStartWechsel starts(staffeln_, katDB_);
    for (const auto& [team, katNr] : kats_) {
        if (!teams.Locate(Teiln::IdNr, team)) continue;
        if (teams.FieldByName(Teiln::KatNr).Value() == katNr) continue;
        starts.TakeOver(katNr);
        moved_.insert(team);
    }
}

void TTeamFolgen::CheckCards() const {
    CheckKatWechsel(cards_, katDB_, moved_);
}

QStringList TTeamFolgen::KatWechsel(TDataSet& clubDB) {
    QStringList texts;
    TOwnTable& teams = staffeln_.Teiln;
    teams.Refresh();
    for (const auto& [team, former] : kats_) {
        if (!teams.Locate(Teiln::IdNr, team)) continue;
        const int katNr = teams.FieldByName(Teiln::KatNr).AsInteger();
        if (katNr == former) continue;
        texts += GetStaffelText(teams, clubDB) + ": " + KatStartText(former, katDB_) + " -> " +
                 KatStartText(katNr, katDB_);
    }
    return texts;
}

QStringList TTeamFolgen::AndereBahnen(TDataSet& clubDB) {
    QStringList texts;
    TOwnTable& teams = staffeln_.Teiln;
    teams.Refresh();
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const TRaceTeam* const former =
            before_.Race.Team(teams.FieldByName(Teiln::IdNr).AsInteger());
        const QVariant katNr = teams.FieldByName(Teiln::KatNr).Value();
        if (!former || katNr == former->KatNr || !HasAndereBahn(before_, *former, katNr.toInt())) {
            continue;
        }
        texts += GetStaffelText(teams, clubDB) + ": " + former->KatKurz() + " -> " +
                 GetKatKurz(katNr, katDB_);
    }
    return texts;
}
