#include "finish/protocol/ChipHolders.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

static constexpr int ReadAhead = 200; // records

TChipHolders::TChipHolders(const TQVWKDaten& wk) {
    TOwnTable runners(wk.CreateWKTable(TeilnSt::Table)), teams(wk.CreateWKTable(Teiln::Table));
    TOwnTable kats(wk.CreateWKTable(Kat::Table)), clubs(wk.CreateWKTable(Club::Table));
    for (TOwnTable* table : {&runners, &teams}) table->SetLocalReadSize(ReadAhead);

    QHash<int, std::vector<TChipHolder>> ofTeam;
    const auto runner = [&](const char* field) { return runners.FieldByName(field).Value(); };
    for (runners.First(); !runners.Eof(); runners.Next()) {
        TChipHolder holder;
        holder.IdNr = runner(TeilnSt::IdNr).toInt();
        holder.LNr = runner(TeilnSt::LNr).toInt();
        holder.Name = runner(TeilnSt::Name).toString();
        holder.Vorname = runner(TeilnSt::Vorname).toString();
        holder.StIdNr = runner(TeilnSt::StIdNr).toInt();
        if (const QVariant ziel = runner(TeilnSt::Ziel); !ziel.isNull()) holder.Ziel = ziel.toInt();
        ofTeam[holder.StIdNr].push_back(holder);
        const int chipNr = runner(TeilnSt::ChipNr).toInt();
        if (chipNr > 0 && !idNrs_.contains(chipNr)) idNrs_.insert(chipNr, holder.IdNr);
    }

    TQVZeiten zeiten(wk.NullZeit, teams, kats);
    QHash<QString, QString> clubTexts;
    const auto team = [&](const char* field) { return teams.FieldByName(field).Value(); };
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const QString club = team(Teiln::ClubNr).toString();
        if (!clubTexts.contains(club)) {
            clubTexts.insert(club, GetClubText(team(Teiln::ClubNr), clubs, false));
        }
        const QString katKurz = GetKatKurz(team(Teiln::KatNr), kats);
        for (TChipHolder& holder : ofTeam[team(Teiln::IdNr).toInt()]) {
            const auto [leg, xtraNr] = SplitLNr(holder.LNr);
            if (leg < 1 || leg > MaxLegs) continue;
            holder.Start = zeiten.CalcStartzeit(leg);
            if (xtraNr == 0) holder.Ziel = zeiten.CalcZielzeit(leg, false, SSMMSSHH).Wert;
            holder.StartNr = team(Teiln::StartNr);
            holder.KatNr = team(Teiln::KatNr);
            holder.ClubNr = team(Teiln::ClubNr);
            holder.StBez = team(Teiln::StBez).toString();
            holder.KatKurz = katKurz;
            holder.OrtAbk = clubTexts[club];
            runners_.insert(holder.IdNr, holder);
        }
    }
}

const TChipHolder* TChipHolders::ByIdNr(int idNr) const {
    const auto found = runners_.constFind(idNr);
    return found == runners_.constEnd() ? nullptr : &*found;
}

const TChipHolder* TChipHolders::ByChipNr(int chipNr) const {
    return ByIdNr(idNrs_.value(chipNr, -1));
}
