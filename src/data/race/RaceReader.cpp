#include "data/race/RaceReader.h"

#include "data/race/ReadCard.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/cards/CardHolder.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"
#include "tables/dataset/RecordReader.h"

namespace {

int ZeitOrKeine(const QVariant& value) {
    return value.isNull() ? Zeit::Keine : value.toInt();
}

// Reads the fields of a table's active record like a TRecordReader.
struct TActiveRecord {
    TDataSet& Table;
    QVariant operator[](std::string_view field) const {
        return Table.FieldByName(QString::fromLatin1(field)).Value();
    }
};

// --- Records: of a TRecordReader, or the active one ---

struct TLegFields {
    std::string Start, Ziel, NCKen;
};

template <class TRecord>
TStoredTeam StoredTeamOf(TRecord&& record) {
    static const auto legFields = [] {
        TByLeg<TLegFields> fields;
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            fields[lNr] = {Teiln::Start(lNr).toStdString(), Teiln::Ziel(lNr).toStdString(),
                           Teiln::NCKen(lNr).toStdString()};
        }
        return fields;
    }();
    TStoredTeam team{.StrafZeit = ZeitOrKeine(record[Teiln::StrafZeit]),
                     .GutZeit = ZeitOrKeine(record[Teiln::GutZeit])};
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        const TLegFields& leg = legFields[lNr];
        const QVariant start = record[leg.Start];
        const TRaceZeit ziel{ZeitOrKeine(record[leg.Ziel]), record[leg.NCKen].toInt()};
        team.Legs[lNr] = {start.isNull() ? TStoredLeg::NoStart : start.toInt(),
                          ziel.EffectiveResult().Wert, ziel.NCKen};
    }
    return team;
}

// Returns the runner's finish. It is stored in the team's record (`leg`), but for an extra runner
// in his own (xtraZiel, xtraNCKen).
TRaceZeit RunnerZiel(int lNr, const TRaceLeg& leg, const QVariant& xtraZiel,
                     const QVariant& xtraNCKen) {
    if (lNr <= MaxLegs) return {leg.Ziel, leg.Einzel.NCKen};
    return TRaceZeit{ZeitOrKeine(xtraZiel), xtraNCKen.toInt()}.EffectiveResult();
}

template <class TRecord>
void AddClub(TRace& race, TRecord&& club) {
    const int clubNr = club[Club::ClubNr].toInt();
    race.Clubs[clubNr] = {.ClubNr = clubNr,
                          .IsKnown = true,
                          .Abk = club[Club::Abk].toString(),
                          .Ort = club[Club::Ort].toString(),
                          .Nat = club[Club::Nat].toString(),
                          .ClubOrt = club[Club::ClubOrt].toString(),
                          .Region = club[Club::Region].toString()};
}

using TTeams = std::map<int, TRaceTeam>;

template <class TRecord>
TRaceTeam& AddTeam(TTeams& teams, TRace& race, TRecord&& record) {
    static const TRaceKat noKat;
    const int katNr = VarToInt(record[Teiln::KatNr]), idNr = record[Teiln::IdNr].toInt();
    // Replaces a team that was already read: another PC may have moved its record meanwhile.
    TRaceTeam& team = teams[idNr] = {};
    team.IdNr = idNr;
    team.KatNr = katNr;
    team.Kat = race.Kat(katNr);
    team.StartNr = record[Teiln::StartNr];
    const int clubNr = VarToInt(record[Teiln::ClubNr]);
    team.Club = &race.Clubs.try_emplace(clubNr, TRaceClub{.ClubNr = clubNr}).first->second;
    team.StBez = record[Teiln::StBez].toString();
    team.NCKommentar = record[Teiln::NCKommentar].toString();
    team.AK = record[Teiln::AKKen].toBool();
    team.Staffel = FormatTeamBez(team.Club->Text(true), team.StBez).trimmed();
    team.Nat = team.Club->Nat;
    std::ranges::transform(TeamExtraFields, team.Extra.begin(),
                           [&](const char* field) { return record[field]; });
    const TStoredTeam stored = StoredTeamOf(record);
    team.StrafZeit = stored.StrafZeit;
    team.GutZeit = stored.GutZeit;
    team.Legs = {team.Kat ? *team.Kat : noKat, stored};
    return team;
}

void ReadTeams(TRace& race, TDataSet& teilnDB, const TRaceScope& scope) {
    for (TRecordReader record(teilnDB); record.Next();) {
        const int katNr = VarToInt(record[Teiln::KatNr]);
        if (scope.KatNr && *scope.KatNr != katNr) continue;
        if (!scope.AllTeams && !race.Kat(katNr)) continue;
        AddTeam(race.Teams, race, record);
    }
}

// --- Runners ---

QHash<int, TRaceCard> ReadCardReadoutsByRunner(TDataSet& chipDB, bool withZielStempel) {
    QHash<int, TRaceCard> cards;
    for (TRecordReader card(chipDB); card.Next();) {
        if (card[Chip::TbNr].toInt() != 1) continue;
        if (!WasCardRead(card[Chip::ChipCnt].toInt(), card[Chip::ChipNr].toInt())) continue;
        TRaceCard& read =
            cards[card[Chip::IdNr].toInt()] = {true, card[Chip::ChipLesezeit].toDateTime()};
        if (!withZielStempel) continue;
        read.ZielTag = VarToInt(card[Chip::ChipZielTag]);
        read.ZielZeit = ZeitOrKeine(card[Chip::ChipZiel]);
    }
    return cards;
}

void ReadRunners(TTeams& teams, TDataSet& teilnStDB, const QHash<int, TRaceCard>& cardsByRunner,
                 const TRaceScope& scope) {
    for (TRecordReader record(teilnStDB); record.Next();) {
        const auto found = teams.find(record[TeilnSt::StIdNr].toInt());
        if (found == teams.end()) continue;
        TRaceTeam& team = found->second;
        const int idNr = record[TeilnSt::IdNr].toInt();
        TRaceRunner& runner =
            team.Runners.emplace_back(TRaceRunner{cardsByRunner.value(idNr), idNr});
        runner.LNr = record[TeilnSt::LNr].toInt();
        runner.Xtra = record[TeilnSt::Xtra].toBool();
        runner.ChipNr = std::max(0, record[TeilnSt::ChipNr].toInt());
        runner.Nachname = record[TeilnSt::Name].toString();
        runner.Vorname = record[TeilnSt::Vorname].toString();
        runner.Name = FormatName(runner.Nachname, runner.Vorname, scope.NameLayout).trimmed();
        runner.Jgg = record[TeilnSt::Jgg];
        runner.Maennlich = record[TeilnSt::Maennlich];
        runner.Var = record[TeilnSt::Var].toString();
        runner.TbNr = VarToInt(record[TeilnSt::TbNr]);
        runner.IsNobody = IsNobodyEntered(runner.Nachname, runner.Vorname, runner.ChipNr);
        const TRaceLeg& leg = team.Leg(runner.Leg());
        const TRaceZeit ziel =
            RunnerZiel(runner.LNr, leg, record[TeilnSt::Ziel], record[TeilnSt::NCKen]);
        runner.Ziel = ziel.Wert;
        runner.Einzel = Laufzeit(leg.Start, ziel);
        runner.IsDecided = record[TeilnSt::Gesagt].toString() == QString::number(ziel.NCKen);
        if (!scope.Details) continue;
        runner.DBIdNr = record[TeilnSt::DBIdNr].toString();
        runner.IOFIdNr = record[TeilnSt::IOFIdNr].toString();
        runner.ChipNrBck = record[TeilnSt::ChipNrBck].toInt();
        runner.MietChip = record[TeilnSt::MietChip].toBool();
    }
}

template <class TRecord>
TRacePunch PunchOf(TRecord&& punch) {
    return {.IdNr = punch[SpPunch::IdNr].toInt(),
            .StIdNr = punch[SpPunch::StIdNr].toInt(),
            .LNr = punch[SpPunch::LNr].toInt(),
            .opTyp = punch[SpPunch::opTyp].toInt(),
            .CodeNr = punch[SpPunch::CodeNr].toInt(),
            .ChipNr = punch[SpPunch::ChipNr].toInt(),
            .WKZeit = ZeitOrKeine(punch[SpPunch::WKZeit])};
}

void SortRunners(TRaceTeam& team) {
    std::ranges::stable_sort(team.Runners, {},
                             [](const TRaceRunner& runner) { return SortLNr(runner.LNr); });
}

} // namespace

// --- The race ---

using TCardOwners = QMultiHash<int, TRaceTeamRunner>; // by card number

static TCardOwners CardOwnersOf(const TRace& race) {
    TCardOwners owners;
    for (const auto& [idNr, team] : race.Teams) {
        for (const TRaceRunner& runner : team.Runners) {
            if (runner.ChipNr > 0) owners.insert(runner.ChipNr, {&team, &runner});
        }
    }
    return owners;
}

// Assigns the punch to the runner who has the card now, if the punch fits his run. The card may
// have been entered for him after the punch. Returns whether this changed the punch.
static bool ReassignToCardOwner(TRacePunch& punch, const TCardOwners& owners) {
    int latest = INT_MIN;
    TRacePunch assigned = punch;
    const auto [begin, end] = owners.equal_range(punch.ChipNr);
    for (const auto& [team, runner] : std::ranges::subrange(begin, end)) {
        const int leg = runner->Leg(), start = team->Leg(leg).Start;
        if (team->IdNr == punch.StIdNr && leg == punch.LNr) return false;
        const bool isOfRun = start < punch.WKZeit && punch.WKZeit < runner->Ziel + MaxSameRunGap;
        if (!isOfRun || start <= latest) continue;
        latest = start;
        assigned.StIdNr = team->IdNr;
        assigned.LNr = leg;
    }
    return std::exchange(punch, assigned) != assigned;
}

// A punch at a replacement control also counts for the control that it replaces.
static void ReadPunches(TRace& race, TDataSet& spPunchDB, TDataSet* posReservDB,
                        TWKZeitFormat calcFormat) {
    const TCardOwners owners = CardOwnersOf(race);
    QMultiHash<int, int> replaced; // by the replacement's code
    if (posReservDB) {
        for (TRecordReader pair(*posReservDB); pair.Next();) {
            replaced.insert(pair[PosReserv::ReserveCodeNr].toInt(),
                            pair[PosReserv::CodeNr].toInt());
        }
    }
    std::vector<std::pair<TRacePunch, bool>> punches;
    for (TRecordReader record(spPunchDB); record.Next();) {
        TRacePunch punch = PunchOf(record);
        const bool isReassigned = ReassignToCardOwner(punch, owners);
        if (!race.Teams.contains(punch.StIdNr)) continue;
        if (punch.IsAt(ZielCodeNr)) punch.WKZeit = CutZeit(punch.WKZeit, calcFormat);
        punches.emplace_back(punch, isReassigned);
        if (punch.opTyp != OpTyp::Control) continue;
        for (const int codeNr : replaced.values(punch.CodeNr)) {
            punch.CodeNr = codeNr;
            punches.emplace_back(punch, isReassigned);
        }
    }
    const auto placeOf = [](const TRacePunch& p) {
        return std::tuple(p.LNr, p.opTyp, p.CodeNr, p.ChipNr);
    };
    std::ranges::sort(punches, {}, [&](const auto& each) {
        return std::tuple(placeOf(each.first), each.second, each.first.WKZeit);
    });
    for (const auto& [punch, isReassigned] : punches) {
        std::vector<TRacePunch>& teamPunches = race.Teams[punch.StIdNr].Punches;
        // Skips a reassigned punch if the team already has a punch of this card at the control.
        if (isReassigned && !teamPunches.empty() && placeOf(teamPunches.back()) == placeOf(punch))
            continue;
        teamPunches.push_back(punch);
    }
    for (auto& [idNr, team] : race.Teams) team.ComputeLegsAfterReadout();
}

static void ClearDisquWithoutFinish(TRaceTeam& team) {
    for (TRaceRunner& runner : team.Runners) {
        const TRaceZeit ziel{runner.Ziel, runner.Einzel.NCKen};
        if (!IsDisquForMissingFinish(ziel, runner.IsDecided)) continue;
        runner.Einzel = {};
        if (runner.Xtra || !team.Kat) continue;
        team.Legs = team.Legs.WithZielAndNCKenOK(*team.Kat, runner.Leg(), Zeit::Keine);
    }
}

// Reads the cards before the finish times. Otherwise, if another PC stores a card and its finish
// time meanwhile, the runner would get the card without the finish time.
TRace ReadRace(const TRaceSources& sources, const TRaceScope& scope) {
    TRace race;
    for (sources.Kat.First(); !sources.Kat.Eof(); sources.Kat.Next()) {
        TRaceKat kat = ReadKat(sources.Kat);
        if (scope.AllTeams || !kat.IsReserve()) race.Kats.push_back(std::move(kat));
    }
    for (TRecordReader club(sources.Club); club.Next();) AddClub(race, club);
    QHash<int, TRaceCard> cards;
    if (scope.WithCards) cards = ReadCardReadoutsByRunner(*sources.Chip, scope.Details);
    ReadTeams(race, sources.Teiln, scope);
    ReadRunners(race.Teams, sources.TeilnSt, cards, scope);
    for (auto& [idNr, team] : race.Teams) {
        SortRunners(team);
        if (scope.IsProvisional) ClearDisquWithoutFinish(team);
    }
    if (sources.SpPunch) {
        ReadPunches(race, *sources.SpPunch, sources.PosReserv, scope.CalcZeitFormat);
    }
    return race;
}

// Refreshes the team's class and club too. If reading fails, `race` keeps the former team.
void RefreshCurrentTeam(TRace& race, const TRaceSources& sources, const TRaceScope& scope) {
    if (TRaceKat kat = ReadKatOfTeam(sources.Teiln, sources.Kat); kat.AnzL > 0) {
        const auto known = std::ranges::find(race.Kats, kat.KatNr, &TRaceKat::KatNr);
        (known == race.Kats.end() ? race.Kats.emplace_back() : *known) = std::move(kat);
    }
    const QVariant clubNr = sources.Teiln.FieldByName(Teiln::ClubNr).Value();
    if (!clubNr.isNull() && sources.Club.Locate(Club::ClubNr, clubNr)) {
        AddClub(race, TActiveRecord{sources.Club});
    }
    TTeams teams;
    TRaceTeam& team = AddTeam(teams, race, TActiveRecord{sources.Teiln});
    ReadRunners(teams, sources.TeilnSt, {}, scope);
    SortRunners(team);
    race.Teams[team.IdNr] = std::move(team);
}

// --- Single records ---

TRacePunch ReadPunch(TDataSet& spPunchDB) {
    return PunchOf(TActiveRecord{spPunchDB});
}

bool IsDisquForMissingFinish(const TRaceZeit& ziel, bool isDecided) {
    return ziel.Wert >= Zeit::Keine && ziel.NCKen == Wertung::Disqu && !isDecided;
}

TRaceKat ReadKatOfTeam(TDataSet& teilnDB, TDataSet& katDB) {
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const bool hasKat = !katNr.isNull() && (katDB.FieldByName(Kat::KatNr).Value() == katNr ||
                                            katDB.Locate(Kat::KatNr, katNr));
    return hasKat ? ReadKat(katDB) : TRaceKat();
}

TRaceLegs ReadLegsOfTeam(TDataSet& teilnDB, TDataSet& katDB) {
    return {ReadKatOfTeam(teilnDB, katDB), StoredTeamOf(TActiveRecord{teilnDB})};
}

TRaceLauf ReadLauf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    const int legNr = GetTeilnStLNr(teilnStDB);
    const TRaceLeg leg = ReadLegsOfTeam(teilnDB, katDB)[legNr];
    const TRaceZeit ziel = RunnerZiel(lNr, leg, teilnStDB.FieldByName(TeilnSt::Ziel).Value(),
                                      teilnStDB.FieldByName(TeilnSt::NCKen).Value());
    return {legNr, leg.Start, ziel, Laufzeit(leg.Start, ziel), leg.Gesamt};
}
