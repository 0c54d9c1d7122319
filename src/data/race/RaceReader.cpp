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

int ZeitOf(const QVariant& value) {
    return value.isNull() ? Zeit::Keine : value.toInt();
}

// --- Records ---

// Those of the legs are the last ones, three for each.
constexpr int StoredFieldsBefore = 2;

QStringList StoredTeamFields() {
    QStringList fields{Teiln::StrafZeit, Teiln::GutZeit};
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        fields << Teiln::Start(lNr) << Teiln::Ziel(lNr) << Teiln::NCKen(lNr);
    }
    return fields;
}

// value gives those of StoredTeamFields.
template <class Value>
TStoredTeam StoredTeamOf(const Value& value) {
    TStoredTeam team{.StrafZeit = ZeitOf(value(0)), .GutZeit = ZeitOf(value(1))};
    int field = StoredFieldsBefore;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr, field += 3) {
        const QVariant start = value(field);
        const TRaceZeit ziel{ZeitOf(value(field + 1)), value(field + 2).toInt()};
        team.Legs[lNr] = {start.isNull() ? TStoredLeg::OhneStart : start.toInt(), ziel.Shown().Wert,
                          ziel.NCKen};
    }
    return team;
}

// An extra runner has a finish of his own, the leg's runner that of the leg.
TRaceZeit ZielOf(int lNr, const TRaceLeg& leg, const QVariant& ziel, const QVariant& ncKen) {
    if (lNr <= MaxLegs) return {leg.Ziel, leg.Einzel.NCKen};
    return TRaceZeit{ZeitOf(ziel), ncKen.toInt()}.Shown();
}

// --- Clubs and teams. value gives the fields of a record by their places ---

const QStringList ClubFields{Club::ClubNr, Club::Abk,     Club::Ort,
                             Club::Nat,    Club::ClubOrt, Club::Region};

template <class Value>
void AddClub(TRace& race, const Value& value) {
    const int clubNr = value(0).toInt();
    race.Clubs[clubNr] = {clubNr,
                          true,
                          value(1).toString(),
                          value(2).toString(),
                          value(3).toString(),
                          value(4).toString(),
                          value(5).toString()};
}

constexpr int FirstExtra = 7, FirstStored = 13;

const QStringList& TeamFields() {
    static const QStringList all = [] {
        QStringList fields{Teiln::KatNr, Teiln::IdNr,        Teiln::StartNr, Teiln::ClubNr,
                           Teiln::StBez, Teiln::NCKommentar, Teiln::AKKen};
        for (const char* field : TeamExtraFields) fields += field;
        return fields + StoredTeamFields();
    }();
    return all;
}

using TTeams = std::map<int, TRaceTeam>;

// Its class and club are those of the race.
template <class Value>
TRaceTeam& AddTeam(TTeams& teams, TRace& race, const Value& value) {
    static const TRaceKat noKat;
    // One that another PC moves meanwhile may come twice.
    TRaceTeam& team = teams[value(1).toInt()] = {};
    team.KatNr = VarToInt(value(0));
    team.Kat = race.Kat(team.KatNr);
    team.IdNr = value(1).toInt();
    team.StartNr = value(2);
    const int clubNr = VarToInt(value(3));
    team.Club = &race.Clubs.try_emplace(clubNr, TRaceClub{.ClubNr = clubNr}).first->second;
    team.StBez = value(4).toString();
    team.NCKommentar = value(5).toString();
    team.AK = value(6).toBool();
    team.Staffel = FormatTeamBez(team.Club->Text(true), team.StBez).trimmed();
    team.Nat = team.Club->Nat;
    for (int i = 0; i < std::ssize(team.Extra); ++i) team.Extra[i] = value(FirstExtra + i);
    const TStoredTeam stored = StoredTeamOf([&](int field) { return value(FirstStored + field); });
    team.StrafZeit = stored.StrafZeit;
    team.GutZeit = stored.GutZeit;
    team.Legs = {team.Kat ? *team.Kat : noKat, stored};
    return team;
}

void ReadTeams(TRace& race, TDataSet& teilnDB, const TRaceScope& scope) {
    for (TRecordReader record(teilnDB, TeamFields()); record.Next();) {
        const int katNr = VarToInt(record.Value(0));
        if (scope.KatNr && *scope.KatNr != katNr) continue;
        if (!scope.AllTeams && !race.Kat(katNr)) continue;
        AddTeam(race.Teams, race, [&](int field) { return record.Value(field); });
    }
}

// --- Runners ---

QHash<int, TRaceCard> ReadCards(TDataSet& chipDB, bool withDetails) {
    QStringList fields{Chip::IdNr, Chip::TbNr, Chip::ChipCnt, Chip::ChipNr, Chip::ChipLesezeit};
    if (withDetails) fields << Chip::ChipZielTag << Chip::ChipZiel;
    QHash<int, TRaceCard> cards;
    for (TRecordReader card(chipDB, fields); card.Next();) {
        if (card.Value(1).toInt() != 1) continue;
        if (!IsReadCard(card.Value(2).toInt(), card.Value(3).toInt())) continue;
        TRaceCard& read = cards[card.Value(0).toInt()] = {true, card.Value(4).toDateTime()};
        if (!withDetails) continue;
        read.ZielTag = VarToInt(card.Value(5));
        read.ZielZeit = ZeitOf(card.Value(6));
    }
    return cards;
}

void ReadRunners(TTeams& teams, TDataSet& teilnStDB, const QHash<int, TRaceCard>& cards,
                 const TRaceScope& scope) {
    QStringList fields{TeilnSt::StIdNr,    TeilnSt::IdNr,  TeilnSt::LNr,     TeilnSt::Xtra,
                       TeilnSt::ChipNr,    TeilnSt::Name,  TeilnSt::Vorname, TeilnSt::Jgg,
                       TeilnSt::Maennlich, TeilnSt::Var,   TeilnSt::TbNr,    TeilnSt::Ziel,
                       TeilnSt::NCKen,     TeilnSt::Gesagt};
    const int details = int(fields.size());
    if (scope.Details) {
        fields << TeilnSt::DBIdNr << TeilnSt::IOFIdNr << TeilnSt::ChipNrBck << TeilnSt::MietChip;
    }
    TRecordReader record(teilnStDB, fields);
    while (record.Next()) {
        const auto found = teams.find(record.Value(0).toInt());
        if (found == teams.end()) continue;
        TRaceTeam& team = found->second;
        const int idNr = record.Value(1).toInt();
        TRaceRunner& runner = team.Runners.emplace_back(TRaceRunner{cards.value(idNr), idNr});
        runner.LNr = record.Value(2).toInt();
        runner.Xtra = record.Value(3).toBool();
        runner.ChipNr = std::max(0, record.Value(4).toInt());
        runner.Nachname = record.Value(5).toString();
        runner.Vorname = record.Value(6).toString();
        runner.Name = FormatName(runner.Nachname, runner.Vorname, scope.NameLayout).trimmed();
        runner.Jgg = record.Value(7);
        runner.Maennlich = record.Value(8);
        runner.Var = record.Value(9).toString();
        runner.TbNr = VarToInt(record.Value(10));
        runner.IsLeer = IsLeererPlatz(runner.Nachname, runner.Vorname, runner.ChipNr);
        const TRaceLeg& leg = team.Leg(runner.Leg());
        const TRaceZeit ziel = ZielOf(runner.LNr, leg, record.Value(11), record.Value(12));
        runner.Ziel = ziel.Wert;
        runner.Einzel = Laufzeit(leg.Start, ziel);
        runner.IsDecided = record.Value(13).toString() == QString::number(ziel.NCKen);
        if (!scope.Details) continue;
        runner.DBIdNr = record.Value(details).toString();
        runner.IOFIdNr = record.Value(details + 1).toString();
        runner.ChipNrBck = record.Value(details + 2).toInt();
        runner.MietChip = record.Value(details + 3).toBool();
    }
}

void SortRunners(TRaceTeam& team) {
    std::ranges::stable_sort(team.Runners, {},
                             [](const TRaceRunner& runner) { return SortLNr(runner.LNr); });
}

} // namespace

// --- The race ---

const QStringList PunchFields{SpPunch::IdNr,   SpPunch::StIdNr, SpPunch::LNr,   SpPunch::opTyp,
                              SpPunch::CodeNr, SpPunch::ChipNr, SpPunch::WKZeit};

TRacePunch PunchOf(const std::function<QVariant(int field)>& value) {
    return {value(0).toInt(), value(1).toInt(), value(2).toInt(), value(3).toInt(),
            value(4).toInt(), value(5).toInt(), ZeitOf(value(6))};
}

using TCardOwners = QMultiHash<int, TRaceStart>; // by card

static TCardOwners OwnersOf(const TRace& race) {
    TCardOwners owners;
    for (const auto& [idNr, team] : race.Teams) {
        for (const TRaceRunner& runner : team.Runners) {
            if (runner.ChipNr > 0) owners.insert(runner.ChipNr, {&team, &runner});
        }
    }
    return owners;
}

// Who has the card now may have been entered with it only behind the punch, which is his if it can
// be of his run. False when it stays with whom it is stored for.
static bool GiveToOwner(TRacePunch& punch, const TCardOwners& owners) {
    int latest = INT_MIN;
    TRacePunch given = punch;
    const auto [begin, end] = owners.equal_range(punch.ChipNr);
    for (const auto& [team, runner] : std::ranges::subrange(begin, end)) {
        const int leg = runner->Leg(), start = team->Leg(leg).Start;
        if (team->IdNr == punch.StIdNr && leg == punch.LNr) return false;
        const bool isOfRun = start < punch.WKZeit && punch.WKZeit < runner->Ziel + SameRun;
        if (!isOfRun || start <= latest) continue;
        latest = start;
        given.StIdNr = team->IdNr;
        given.LNr = leg;
    }
    return std::exchange(punch, given) != given;
}

// A punch counts at its own control, and at one that this replaces.
static void ReadPunches(TRace& race, TDataSet& spPunchDB, TDataSet* posReservDB,
                        TWKZeitFormat calcFormat) {
    const TCardOwners owners = OwnersOf(race);
    QMultiHash<int, int> replaced; // by the code of the other one
    if (posReservDB) {
        TRecordReader pair(*posReservDB, QStringList{PosReserv::ReserveCodeNr, PosReserv::CodeNr});
        while (pair.Next()) replaced.insert(pair.Value(0).toInt(), pair.Value(1).toInt());
    }
    std::vector<std::pair<TRacePunch, bool>> punches;
    for (TRecordReader record(spPunchDB, PunchFields); record.Next();) {
        TRacePunch punch = PunchOf([&](int field) { return record.Value(field); });
        const bool isGiven = GiveToOwner(punch, owners);
        if (!race.Teams.contains(punch.StIdNr)) continue;
        if (punch.IsAt(ZielCodeNr)) punch.WKZeit = CutZeit(punch.WKZeit, calcFormat);
        punches.emplace_back(punch, isGiven);
        if (punch.opTyp != OpTyp::Control) continue;
        for (const int codeNr : replaced.values(punch.CodeNr)) {
            punch.CodeNr = codeNr;
            punches.emplace_back(punch, isGiven);
        }
    }
    const auto placeOf = [](const TRacePunch& p) {
        return std::tuple(p.LNr, p.opTyp, p.CodeNr, p.ChipNr);
    };
    std::ranges::sort(punches, {}, [&](const auto& each) {
        return std::tuple(placeOf(each.first), each.second, each.first.WKZeit);
    });
    for (const auto& [punch, isGiven] : punches) {
        std::vector<TRacePunch>& his = race.Teams[punch.StIdNr].Punches;
        // It may have been sent again since, and of his own the first one counts.
        if (isGiven && !his.empty() && placeOf(his.back()) == placeOf(punch)) continue;
        his.push_back(punch);
    }
    for (auto& [idNr, team] : race.Teams) team.TakeUnreadFinishes();
}

static void ForgetMissingFinishes(TRaceTeam& team) {
    for (TRaceRunner& runner : team.Runners) {
        const TRaceZeit ziel{runner.Ziel, runner.Einzel.NCKen};
        if (!LacksOnlyFinish(ziel, runner.IsDecided)) continue;
        runner.Einzel = {};
        if (runner.Xtra || !team.Kat) continue;
        team.Legs = team.Legs.WithZiel(*team.Kat, runner.Leg(), Zeit::Keine);
    }
}

// Cards before teams: a card is stored together with its finish, so that nobody who comes in
// meanwhile seems to have a card and no time.
TRace ReadRace(const TRaceSources& sources, const TRaceScope& scope) {
    TRace race;
    for (sources.Kat.First(); !sources.Kat.Eof(); sources.Kat.Next()) {
        TRaceKat kat = ReadKat(sources.Kat);
        if (scope.AllTeams || !kat.IsReserve()) race.Kats.push_back(std::move(kat));
    }
    for (TRecordReader club(sources.Club, ClubFields); club.Next();) {
        AddClub(race, [&](int field) { return club.Value(field); });
    }
    QHash<int, TRaceCard> cards;
    if (scope.WithCards) cards = ReadCards(*sources.Chip, scope.Details);
    ReadTeams(race, sources.Teiln, scope);
    ReadRunners(race.Teams, sources.TeilnSt, cards, scope);
    for (auto& [idNr, team] : race.Teams) {
        SortRunners(team);
        if (scope.IsSoFar) ForgetMissingFinishes(team);
    }
    if (sources.SpPunch) {
        ReadPunches(race, *sources.SpPunch, sources.PosReserv, scope.CalcZeitFormat);
    }
    return race;
}

// Its class and its club get their present values too. When this fails, the race keeps the team
// that it has.
void ReadTeam(TRace& race, const TRaceSources& sources, const TRaceScope& scope) {
    const auto present = [](TDataSet& table, const QStringList& fields) {
        return [&](int field) { return table.FieldByName(fields[field]).Value(); };
    };
    if (TRaceKat kat = ReadKatOfTeam(sources.Teiln, sources.Kat); kat.AnzL > 0) {
        const auto known = std::ranges::find(race.Kats, kat.KatNr, &TRaceKat::KatNr);
        (known == race.Kats.end() ? race.Kats.emplace_back() : *known) = std::move(kat);
    }
    const QVariant clubNr = sources.Teiln.FieldByName(Teiln::ClubNr).Value();
    if (!clubNr.isNull() && sources.Club.Locate(Club::ClubNr, clubNr)) {
        AddClub(race, present(sources.Club, ClubFields));
    }
    TTeams teams;
    TRaceTeam& team = AddTeam(teams, race, present(sources.Teiln, TeamFields()));
    ReadRunners(teams, sources.TeilnSt, {}, scope);
    SortRunners(team);
    race.Teams[team.IdNr] = std::move(team);
}

// --- Single records ---

bool LacksOnlyFinish(const TRaceZeit& ziel, bool isDecided) {
    return ziel.Wert >= Zeit::Keine && ziel.NCKen == Wertung::Disqu && !isDecided;
}

TRaceKat ReadKatOfTeam(TDataSet& teilnDB, TDataSet& katDB) {
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const bool hasKat = !katNr.isNull() && (katDB.FieldByName(Kat::KatNr).Value() == katNr ||
                                            katDB.Locate(Kat::KatNr, katNr));
    return hasKat ? ReadKat(katDB) : TRaceKat();
}

TRaceLegs ReadLegs(TDataSet& teilnDB, TDataSet& katDB) {
    static const QStringList fields = StoredTeamFields();
    return {ReadKatOfTeam(teilnDB, katDB),
            StoredTeamOf([&](int field) { return teilnDB.FieldByName(fields[field]).Value(); })};
}

TRaceLauf ReadLauf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    const int legNr = GetTeilnStLNr(teilnStDB);
    const TRaceLeg leg = ReadLegs(teilnDB, katDB)[legNr];
    const TRaceZeit ziel = ZielOf(lNr, leg, teilnStDB.FieldByName(TeilnSt::Ziel).Value(),
                                  teilnStDB.FieldByName(TeilnSt::NCKen).Value());
    return {legNr, leg.Start, ziel, Laufzeit(leg.Start, ziel), leg.Gesamt};
}
