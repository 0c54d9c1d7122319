#include "finish/cards/CardList.h"

#include "data/race/RaceReader.h"
#include "data/race/ReadCard.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/schema/FieldNames.h"

namespace {

constexpr int ReadAhead = 200; // records

void ForEachRecord(const TKarteiTable& source, const std::function<void(TDataSet&)>& read) {
    TTableCursor table(source);
    table.SetLocalReadSize(ReadAhead);
    for (table.First(); !table.Eof(); table.Next()) read(table);
}

int Number(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsInteger();
}

// Includes the reserve class, since its teams hold cards too.
TRace ReadAllTeams(TCardTables& db) {
    const auto createCursor = [](const TKarteiTable& table) {
        auto copy = std::make_unique<TTableCursor>(table);
        copy->SetLocalReadSize(ReadAhead);
        return copy;
    };
    const auto teiln = createCursor(db.Teiln), teilnSt = createCursor(db.TeilnSt),
               kat = createCursor(db.Kat), club = createCursor(db.Club);
    return ReadRace({*teiln, *teilnSt, *kat, *club}, {.AllTeams = true});
}

class TChecker {
public:
    explicit TChecker(TCardTables& db) : db_(db), reserve_(db.WK) {
        reserve_.AddReservePosten(db.PosReserv);
    }

    void Check(TCardRow& row, TChipSatz& card, int bahnNr, int start, const TRaceRunner& runner) {
        const TCourse key{bahnNr, runner.Var, runner.TbNr};
        if (!courses_.contains(key) && bahnNr > 0) {
            courses_[key] = BerechneQVSollPosten(bahnNr, runner.Var, runner.TbNr, db_.BahnTeil);
        }
        card.ReservePosten = reserve_.ReservePosten;
        card.Check({courses_[key], start, row.Ziel});
        row.MissingCount = card.IsFehlstempel ? card.GetMissingPosten().Count() : 0;
        row.HasCourse = !card.Sollposten.isEmpty();
    }

private:
    using TCourse = std::tuple<int, QString, int>;

    TCardTables& db_;
    TChipSatz reserve_; // only its spare controls are used
    std::map<TCourse, QList<int>> courses_;
};

} // namespace

std::map<int, TChipSatz> ReadCardsByRunner(TCardTables& db) {
    std::map<int, TChipSatz> cards;
    ForEachRecord(db.Chip, [&](TDataSet& record) {
        if (Number(record, Chip::TbNr) != 1) return;
        if (!WasCardRead(Number(record, Chip::ChipCnt), Number(record, Chip::ChipNr))) return;
        const int idNr = Number(record, Chip::IdNr);
        cards.try_emplace(idNr, db.WK, idNr).first->second.ReadFromRecords(record);
    });
    return cards;
}

std::vector<TCardRow> ReadRunnersAndCards(TCardTables& db) {
    db.Refresh();
    const TRace race = ReadAllTeams(db);
    std::map<int, TChipSatz> cards = ReadCardsByRunner(db);
    TChecker checker(db);

    std::vector<const TRaceTeam*> teams;
    for (const auto& [idNr, team] : race.Teams) teams.push_back(&team);
    std::ranges::stable_sort(teams, {},
                             [](const TRaceTeam* team) { return team->StartNr.toInt(); });

    std::vector<TCardRow> rows;
    for (const TRaceTeam* team : teams) {
        for (const TRaceRunner& runner : team->Runners) {
            const auto [leg, xtraNr] = SplitLNr(runner.LNr);
            if (leg < 1 || leg > MaxLegs) continue;
            const auto found = cards.find(runner.IdNr);
            TChipSatz* const card = found == cards.end() ? nullptr : &found->second;
            const TRaceRunner* const ofLeg = xtraNr > 0 ? team->Runner(leg) : nullptr;
            if (xtraNr > 0 && runner.IsNobody && !card) continue;
            // Skips an extra runner who is also stored as the leg's regular runner.
            if (ofLeg && PersonKeyOf(*ofLeg) == PersonKeyOf(runner)) continue;
            TCardRow& row = rows.emplace_back(TCardRow{
                .IdNr = runner.IdNr,
                .LNr = runner.LNr,
                .Name = runner.Nachname,
                .Vorname = runner.Vorname,
                .EnteredChipNr = runner.ChipNr,
                .StartNr = team->StartNr.toInt(),
                .Staffel = team->Staffel,
                .KatKurz = team->KatKurz(),
                .IsReserve = team->IsReserve(),
                .Ziel = runner.Ziel,
                .NCKen = runner.Einzel.NCKen,
            });
            if (!card) continue;
            row.ChipNr = card->ChipNr;
            row.LeseZeit = card->LeseZeit;
            row.ManuellZeit = card->ManuellZeit;
            row.PunchCount = card->Stempel.Count();
            const int bahnNr = team->Kat ? ValueOfLeg(team->Kat->BahnNr, leg) : 0;
            checker.Check(row, *card, bahnNr, team->Leg(leg).Start, runner);
        }
    }
    return rows;
}
