#include "finish/cards/CardList.h"

#include "data/race/RaceReader.h"
#include "data/rules/BahnPosten.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/StaffelTexte.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"

namespace {

constexpr int ReadAhead = 200; // records

struct TKat {
    QString KatKurz;
    std::array<int, MaxLegs> BahnNr{};
};

struct TTeam {
    int StartNr, KatNr;
    QString Staffel;
    std::array<int, MaxLegs> Start{}, Ziel{}, NCKen{};
};

void ForEachRecord(const TKarteiTable& source, const std::function<void(TDataSet&)>& read) {
    TOwnTable table(source);
    table.SetLocalReadSize(ReadAhead);
    for (table.First(); !table.Eof(); table.Next()) read(table);
}

int Number(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsInteger();
}

QString Text(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsString();
}

QHash<int, TKat> ReadKats(TCardTables& db) {
    QHash<int, TKat> kats;
    ForEachRecord(db.Kat, [&](TDataSet& record) {
        TKat& kat = kats[Number(record, Kat::KatNr)];
        kat.KatKurz = Text(record, Kat::KatKurz);
        for (int i = 0; i < MaxLegs; ++i) kat.BahnNr[i] = Number(record, Kat::BahnNr(i + 1));
    });
    return kats;
}

QHash<int, TTeam> ReadTeams(TCardTables& db) {
    QHash<int, QString> clubs;
    ForEachRecord(db.Club, [&](TDataSet& club) {
        clubs[Number(club, Club::ClubNr)] =
            FormatClubAbkOrt(Text(club, Club::Ort), Text(club, Club::Abk));
    });
    QHash<int, TTeam> teams;
    TOwnTable katDB(static_cast<const TKarteiTable&>(db.Kat));
    ForEachRecord(db.Teiln, [&](TDataSet& record) {
        TTeam team{
            Number(record, Teiln::StartNr), Number(record, Teiln::KatNr),
            FormatTeamBez(clubs.value(Number(record, Teiln::ClubNr)), Text(record, Teiln::StBez))};
        const TRaceLegs legs = ReadLegs(record, katDB);
        for (int i = 0; i < MaxLegs; ++i) {
            team.Start[i] = legs[i + 1].Start;
            team.Ziel[i] = Number(record, Teiln::Ziel(i + 1));
            team.NCKen[i] = Number(record, Teiln::NCKen(i + 1));
        }
        teams.insert(Number(record, Teiln::IdNr), team);
    });
    return teams;
}

class TChecker {
public:
    explicit TChecker(TCardTables& db) : db_(db), reserve_(db.WK) {
        reserve_.AddReservePosten(db.PosReserv);
    }

    void Check(TCardRow& row, TChipSatz& card, int bahnNr, int start, const TDataSet& runner) {
        const TCourse key{bahnNr, Text(runner, TeilnSt::Var),
                          VarToInt(runner.FieldByName(TeilnSt::TbNr).Value())};
        if (!courses_.contains(key) && bahnNr > 0) {
            courses_[key] =
                BerechneQVSollPosten(bahnNr, std::get<1>(key), std::get<2>(key), db_.BahnTeil);
        }
        card.ReservePosten = reserve_.ReservePosten;
        card.Check({courses_[key], start, row.Ziel});
        row.Missing = card.IsFehlstempel ? card.GetFehlendePosten().Count() : 0;
        row.HasCourse = !card.Sollposten.isEmpty();
    }

private:
    using TCourse = std::tuple<int, QString, int>;

    TCardTables& db_;
    TChipSatz reserve_; // for its replacement controls
    std::map<TCourse, QList<int>> courses_;
};

bool IsSamePerson(const TCardRow& a, const TCardRow& b) {
    return VarEqual(a.Name, b.Name) && VarEqual(a.Vorname, b.Vorname) &&
           a.EnteredChipNr == b.EnteredChipNr;
}

} // namespace

std::map<int, TChipSatz> ReadCards(TCardTables& db) {
    std::map<int, TChipSatz> cards;
    ForEachRecord(db.Chip, [&](TDataSet& record) {
        if (Number(record, Chip::TbNr) != 1 || Number(record, Chip::ChipCnt) <= 0 ||
            Number(record, Chip::ChipNr) <= 0) {
            return;
        }
        const int idNr = Number(record, Chip::IdNr);
        cards.try_emplace(idNr, db.WK, idNr).first->second.ReadFromRecord(record);
    });
    return cards;
}

std::vector<TCardRow> ReadCardList(TCardTables& db) {
    db.Refresh();
    const QHash<int, TKat> kats = ReadKats(db);
    const QHash<int, TTeam> teams = ReadTeams(db);
    std::map<int, TChipSatz> cards = ReadCards(db);
    TChecker checker(db);

    std::map<std::tuple<int, int, int>, TCardRow> sorted; // by start number, team and leg
    ForEachRecord(db.TeilnSt, [&](TDataSet& runner) {
        const auto team = teams.find(Number(runner, TeilnSt::StIdNr));
        const auto [leg, xtraNr] = SplitLNr(Number(runner, TeilnSt::LNr));
        const auto found = cards.find(Number(runner, TeilnSt::IdNr));
        TChipSatz* const card = found == cards.end() ? nullptr : &found->second;
        if (team == teams.end() || leg < 1 || leg > MaxLegs) return;
        if (xtraNr > 0 && !card && TeilnStLeer(runner)) return;
        const TKat kat = kats.value(team->KatNr);
        TCardRow row{
            .IdNr = Number(runner, TeilnSt::IdNr),
            .LNr = Number(runner, TeilnSt::LNr),
            .Name = Text(runner, TeilnSt::Name),
            .Vorname = Text(runner, TeilnSt::Vorname),
            .EnteredChipNr = Number(runner, TeilnSt::ChipNr),
            .StartNr = team->StartNr,
            .Staffel = team->Staffel,
            .KatKurz = kat.KatKurz,
            .IsReserve = team->KatNr == ReserveKatNr,
            .Ziel = xtraNr > 0 ? Number(runner, TeilnSt::Ziel) : team->Ziel[leg - 1],
            .NCKen = xtraNr > 0 ? Number(runner, TeilnSt::NCKen) : team->NCKen[leg - 1],
        };
        if (card) {
            row.ChipNr = card->ChipNr;
            row.LeseZeit = card->LeseZeit;
            row.ManuellZeit = card->ManuellZeit;
            row.Punches = card->Stempel.Count();
            checker.Check(row, *card, kat.BahnNr[leg - 1], team->Start[leg - 1], runner);
        }
        sorted[{team->StartNr, team.key(), SortLNr(row.LNr)}] = row;
    });

    std::vector<TCardRow> rows;
    for (const auto& [key, row] : sorted) {
        const auto [startNr, team, sortLNr] = key;
        const auto ofLeg = sorted.find({startNr, team, XtraLNr(SplitLNr(sortLNr).Leg, 0)});
        const bool isTwice =
            ofLeg != sorted.end() && &ofLeg->second != &row && IsSamePerson(ofLeg->second, row);
        if (!isTwice) rows.push_back(row);
    }
    return rows;
}
