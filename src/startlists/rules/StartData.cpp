#include "startlists/rules/StartData.h"

#include "data/rules/times/FirstZiel.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

#include <QHash>

#include <algorithm>

namespace {

std::optional<int> ToNumber(const QVariant& value) {
    return value.isNull() ? std::nullopt : std::optional(value.toInt());
}

int ToZeit(const QVariant& value) {
    return std::min(ToNumber(value).value_or(Zeit::Keine), Zeit::Keine);
}

} // namespace

QVariant ToValue(std::optional<int> number) {
    return number ? QVariant(*number) : QVariant();
}

bool TStartKat::IsReserve() const {
    return KatNr == ReserveKatNr;
}

bool TStartKat::HasTeamWithAnyZiel() const {
    return std::ranges::any_of(Teams, [this](const TStartTeam& team) {
        return team.FirstZielLNr > 0 && team.FirstZielLNr <= AnzL;
    });
}

int TStartKat::CountVakant() const {
    return static_cast<int>(std::ranges::count_if(Teams, &TStartTeam::IsVakant));
}

const TStartKat* TStartData::Find(int katNr) const {
    const auto kat = std::ranges::find(Kats, katNr, &TStartKat::KatNr);
    return kat == Kats.end() ? nullptr : &*kat;
}

bool TStartData::HasTeamWithAnyZiel() const {
    return std::ranges::any_of(Teams, [](const TStartTeam& team) { return team.FirstZielLNr > 0; });
}

bool TStartData::HasStartForEveryKat() const {
    return std::ranges::all_of(
        Kats, [](const TStartKat& kat) { return kat.HasStart() || kat.IsReserve(); });
}

std::set<int> TStartData::KatsWithDoubleNumbers() const {
    std::set<int> kats;
    QHash<int, int> holders; // class of the first team with each number
    for (const TStartTeam& team : Teams) {
        const int nr = team.StartNr.value_or(0);
        if (nr == 0) continue;
        if (holders.contains(nr)) {
            kats.insert({holders[nr], team.KatNr});
        } else {
            holders[nr] = team.KatNr;
        }
    }
    return kats;
}

std::set<int> TStartData::StartNrsOfOtherKats(int katNr) const {
    std::set<int> numbers;
    for (const TStartTeam& team : Teams) {
        if (team.KatNr != katNr && team.StartNr > 0) numbers.insert(*team.StartNr);
    }
    return numbers;
}

std::vector<TStartKat> ReadStartKatsButNoTeams(TDataSet& katDB) {
    const std::string firstBahnNr = Kat::BahnNr(1).toStdString();
    std::vector<TStartKat> kats;
    for (TRecordReader kat(katDB); kat.Next();) {
        kats.push_back({kat[Kat::KatNr].toInt(), kat[Kat::KatKurz].toString(),
                        kat[Kat::KatLang].toString(), kat[Kat::AnzL].toInt(),
                        ToZeit(kat[Kat::StartZ1]), ToNumber(kat[Kat::StartNr1]),
                        ToNumber(kat[Kat::Vakant]), kat[firstBahnNr]});
    }
    return kats;
}

std::vector<TStartTeam> ReadStartTeams(TDataSet& teilnDB) {
    QStringList finishFields;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) finishFields += Teiln::Ziel(lNr);
    std::vector<TStartTeam> teams;
    for (TRecordReader record(teilnDB, finishFields); record.Next();) {
        TStartTeam team{record[Teiln::IdNr].toInt(), record[Teiln::KatNr].toInt(),
                        ToNumber(record[Teiln::ClubNr]).value_or(-1),
                        ToNumber(record[Teiln::StartNr]), ToNumber(record[Teiln::StBlock])};
        team.FirstZielLNr = FirstZielLNr([&](int lNr) { return record.Value(lNr - 1); });
        teams.push_back(team);
    }
    return teams;
}

TStartData ReadStartKatsAndTeams(TDataSet& katDB, TDataSet& teilnDB) {
    TStartData field{ReadStartKatsButNoTeams(katDB), ReadStartTeams(teilnDB)};
    QHash<int, TStartKat*> kats;
    for (TStartKat& kat : field.Kats) kats[kat.KatNr] = &kat;
    for (const TStartTeam& team : field.Teams) {
        if (TStartKat* kat = kats.value(team.KatNr)) kat->Teams.push_back(team);
    }
    return field;
}

void SortByStartNr(std::vector<TStartTeam>& teams) {
    std::ranges::stable_sort(teams, {}, &TStartTeam::StartNr);
}
