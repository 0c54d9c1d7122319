#include "speaker/race/RaceTables.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/DatasetTexts.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

#include <QSet>

namespace {

constexpr int ReadAhead = 128; // records

int ZeitOf(const QVariant& value) {
    return value.isNull() ? Zeit::Keine : value.toInt();
}

int Number(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsInteger();
}

const QStringList PunchFields{SpPunch::IdNr,   SpPunch::StIdNr, SpPunch::LNr,   SpPunch::opTyp,
                              SpPunch::CodeNr, SpPunch::ChipNr, SpPunch::WKZeit};

// value gives those of PunchFields.
template <class Value>
TRacePunch PunchOf(const Value& value) {
    return {value(0).toInt(), value(1).toInt(), value(2).toInt(), value(3).toInt(),
            value(4).toInt(), value(5).toInt(), ZeitOf(value(6))};
}

struct TClubTexts {
    QString Name, Nat;
};

QHash<int, TClubTexts> ReadClubs(TDataSet& clubDB) {
    QHash<int, TClubTexts> clubs;
    TRecordReader club(clubDB, QStringList{Club::ClubNr, Club::Ort, Club::Abk, Club::Nat});
    while (club.Next()) {
        clubs[club.Value(0).toInt()] = {
            FormatClubAbkOrt(club.Value(1).toString(), club.Value(2).toString()),
            club.Value(3).toString()};
    }
    return clubs;
}

TRaceLeg ReadLeg(TQVZeiten& zeiten, int lNr, TWKZeitFormat format) {
    TRaceLeg leg;
    const TWKZeit gesamt = zeiten.CalcGesamtzeit(lNr, leg.UsedNotstart, format);
    const TWKZeit einzel = zeiten.CalcEinzelzeit(lNr, SSMMSS);
    leg.Gesamt = {gesamt.Wert, gesamt.ncKen};
    leg.Einzel = {einzel.Wert, einzel.ncKen};
    leg.Start = zeiten.CalcStartzeit(lNr);
    leg.Ziel = zeiten.CalcZielzeit(lNr, false, SSMMSS).Wert;
    leg.ImNotstart = zeiten.IsImNotstart(lNr);
    return leg;
}

} // namespace

TRaceTables::TRaceTables(const TQVWKDaten& wk)
    : wk_(wk),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      clubDB_(wk.aktWKVerz, Club::Table),
      chipDB_(wk.aktWKVerz, Chip::Table),
      spKatDB_(wk.aktWKVerz, SpKat::Table),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table) {
    spKatDB_.SetIndexName(SpKat::ByKatNr);
    for (TKarteiTable* table : All()) table->SetLocalReadSize(ReadAhead);
}

std::array<TKarteiTable*, 7> TRaceTables::All() {
    return {&teilnDB_, &teilnStDB_, &katDB_, &clubDB_, &chipDB_, &spKatDB_, &spPunchDB_};
}

void TRaceTables::Open() {
    for (TKarteiTable* table : All()) Refresh(*table);
}

void TRaceTables::Close() noexcept {
    for (TKarteiTable* table : All()) TryChanges(*table, [table] { table->Close(); });
}

// --- Reading ---

// While a table was closed another one may have come in its place.
void TRaceTables::Refresh(TKarteiTable& table) {
    if (table.Active()) return table.Refresh();
    source_.reset();
    table.Open();
}

// To be read from its beginning to its end.
void TRaceTables::Fresh(TKarteiTable& table) {
    Refresh(table);
    table.ReadWhole();
}

std::vector<TKarteiTable*> TRaceTables::TablesOf(const TRaceScope& scope) {
    std::vector<TKarteiTable*> tables{&katDB_, &teilnDB_, &clubDB_, &teilnStDB_, &spPunchDB_};
    if (scope.WithCards) tables.push_back(&chipDB_);
    return tables;
}

TRaceTables::TSource TRaceTables::RefreshedSource(const TRaceScope& scope) {
    TSource source{scope, wk_.NullZeit, {}};
    for (TKarteiTable* table : TablesOf(scope)) {
        Refresh(*table);
        source.Marks.push_back(ChangeMark(*table));
    }
    return source;
}

TRace TRaceTables::Read(const TRaceScope& scope) {
    return ReadFrom(RefreshedSource(scope));
}

void TRaceTables::Update(TRace& race, const TRaceScope& scope) {
    const TSource source = RefreshedSource(scope);
    if (source_ != source) race = ReadFrom(source);
}

// What others write meanwhile may be in the race or not: the marks are older, so the next update
// reads it again.
TRace TRaceTables::ReadFrom(const TSource& source) {
    source_.reset(); // should reading fail
    for (TKarteiTable* table : TablesOf(source.Scope)) table->ReadWhole();
    TRace race{KatsOfTable()};
    ReadTeams(race, source.Scope);
    ReadRunners(race, source.Scope);
    ReadPunches(race, source.Scope);
    source_ = source;
    return race;
}

std::vector<TRaceKat> TRaceTables::ReadKats() {
    Fresh(katDB_);
    Fresh(teilnDB_);
    return KatsOfTable();
}

std::vector<TRaceKat> TRaceTables::KatsOfTable() {
    const TIndexGuard order(katDB_);
    katDB_.SetIndexName(Kat::ByKatKurz);
    const TQVZeiten zeiten(wk_.NullZeit, teilnDB_, katDB_);
    std::vector<TRaceKat> kats;
    for (katDB_.First(); !katDB_.Eof(); katDB_.Next()) {
        TRaceKat kat{.KatNr = Number(katDB_, Kat::KatNr),
                     .KatKurz = katDB_.FieldByName(Kat::KatKurz).AsString(),
                     .AnzL = std::clamp(Number(katDB_, Kat::AnzL), 0, MaxLegs),
                     .StartZ1 = ZeitOf(katDB_.FieldByName(Kat::StartZ1).Value())};
        if (kat.KatNr == ReserveKatNr) continue;
        const auto atZero = [&](int restartLNr) {
            if (kat.StartZ1 >= Zeit::Keine) return Zeit::Keine;
            return zeiten.CalcSpKatZeit(0, restartLNr, restartLNr, 0);
        };
        kat.AtZero = atZero(-1);
        for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
            const TField* const xtra = katDB_.FindField(Kat::Xtra(lNr));
            const bool isRestart = lNr > 1 && zeiten.IsRestartLeg(lNr);
            kat.Legs.push_back(
                {xtra && xtra->AsBoolean(), isRestart, atZero(isRestart ? lNr : -1)});
        }
        kats.push_back(std::move(kat));
    }
    return kats;
}

// The times move katDB_ to each team's class.
void TRaceTables::ReadTeams(TRace& race, const TRaceScope& scope) {
    const QHash<int, TClubTexts> clubs = ReadClubs(clubDB_);
    TQVZeiten zeiten(wk_.NullZeit, teilnDB_, katDB_);
    const TField& katNr = teilnDB_.FieldByName(Teiln::KatNr);
    const auto value = [this](const QString& field) { return teilnDB_.FieldByName(field).Value(); };
    for (teilnDB_.First(); !teilnDB_.Eof(); teilnDB_.Next()) {
        const TRaceKat* const kat = race.Kat(katNr.AsInteger());
        if (!kat || (scope.KatNr && *scope.KatNr != kat->KatNr)) continue;
        TRaceTeam team;
        team.IdNr = value(Teiln::IdNr).toInt();
        team.KatNr = kat->KatNr;
        team.StartNr = value(Teiln::StartNr);
        team.AK = value(Teiln::AKKen).toBool();
        const QVariant clubNr = value(Teiln::ClubNr);
        team.IsVakant = clubNr == QVariant(0);
        if (const auto club = clubs.find(clubNr.toInt()); !clubNr.isNull() && club != clubs.end()) {
            team.Staffel = FormatTeamBez(club->Name, value(Teiln::StBez).toString());
            team.Nat = club->Nat;
        } else {
            team.Staffel = GetTeamBezText(teilnDB_, clubDB_);
        }
        std::ranges::transform(TeamExtraFields, team.Extra.begin(), value);
        for (int lNr = 1; lNr <= kat->AnzL; ++lNr) {
            TRaceLeg& leg = team.Legs.emplace_back(ReadLeg(zeiten, lNr, scope.Format));
            leg.MassStart = ZeitOf(katDB_.FieldByName(Kat::NotStartZ1(lNr)).Value());
            leg.AtRestart =
                kat->Legs[lNr - 1].IsRestart &&
                value(Teiln::Start(lNr)) == katDB_.FieldByName(Kat::RestartZ(lNr)).Value();
        }
        race.Teams[team.IdNr] = std::move(team);
    }
}

void TRaceTables::ReadRunners(TRace& race, const TRaceScope& scope) {
    QSet<int> cards;
    if (scope.WithCards) {
        for (TRecordReader card(chipDB_, QStringList{Chip::IdNr}); card.Next();) {
            cards.insert(card.Value(0).toInt());
        }
    }
    const std::vector<TField*> fields = teilnStDB_.FieldList(QStringList{
        TeilnSt::StIdNr, TeilnSt::IdNr, TeilnSt::LNr, TeilnSt::ChipNr, TeilnSt::Xtra, TeilnSt::Ziel,
        TeilnSt::Name, TeilnSt::Vorname, TeilnSt::Jgg, TeilnSt::Maennlich}
                                                                 .join(';'));
    for (teilnStDB_.First(); !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const auto team = race.Teams.find(fields[0]->AsInteger());
        if (team == race.Teams.end()) continue;
        team->second.Runners.push_back({.IdNr = fields[1]->AsInteger(),
                                        .LNr = fields[2]->AsInteger(),
                                        .ChipNr = fields[3]->AsInteger(),
                                        .Xtra = fields[4]->AsBoolean(),
                                        .XtraZiel = ZeitOf(fields[5]->Value()),
                                        .HasCard = cards.contains(fields[1]->AsInteger()),
                                        .Name = GetNameStr(teilnStDB_, scope.NameLayout),
                                        .Nachname = fields[6]->AsString(),
                                        .Vorname = fields[7]->AsString(),
                                        .Jgg = fields[8]->Value(),
                                        .Maennlich = fields[9]->Value()});
    }
}

// The race keeps the punches it has when this fails.
void TRaceTables::ReadPunches(TRace& race, const TRaceScope& scope) {
    std::vector<TRacePunch> punches;
    for (TRecordReader record(spPunchDB_, PunchFields); record.Next();) {
        if (!race.Teams.contains(record.Value(1).toInt())) continue;
        const TRacePunch punch = PunchOf([&](int field) { return record.Value(field); });
        if (!scope.CodeNr || punch.IsAt(*scope.CodeNr)) punches.push_back(punch);
    }
    std::ranges::sort(punches, {}, [](const TRacePunch& p) {
        return std::tuple(p.LNr, p.opTyp, p.CodeNr, p.IdNr);
    });
    for (auto& [idNr, team] : race.Teams) team.Punches.clear();
    for (const TRacePunch& punch : punches) race.Teams[punch.StIdNr].Punches.push_back(punch);
}

std::vector<TRaceControl> TRaceTables::ReadControls() {
    Fresh(spKatDB_);
    std::vector<TRaceControl> controls;
    TRecordReader row(spKatDB_, QStringList{SpKat::IdNr, SpKat::KatNr, SpKat::LNr, SpKat::PNr,
                                            SpKat::CodeNr, SpKat::Show});
    while (row.Next()) {
        if (row.Value(1).toInt() <= 0) continue; // a station, and no control
        controls.push_back({row.Value(0).toInt(), row.Value(1).toInt(), row.Value(2).toInt(),
                            row.Value(3).toInt(), row.Value(4).toInt(), row.Value(5).toBool()});
    }
    return controls;
}

std::vector<TRaceControl> TRaceTables::ReadControls(int katNr, int lNr) {
    std::vector<TRaceControl> controls = ReadControls();
    std::erase_if(controls, [&](const TRaceControl& control) {
        return control.KatNr != katNr || control.LNr != lNr || control.CodeNr == ZielCodeNr;
    });
    return controls;
}

TTeilnStListe TRaceTables::ReadRunnerOrder(int stIdNr) {
    Fresh(teilnStDB_);
    const TFilterGuard filter(teilnStDB_);
    teilnStDB_.SetFilter(QString("%1=%2").arg(TeilnSt::StIdNr).arg(stIdNr));
    teilnStDB_.SetFiltered(true);
    return SortTeilnstDB(teilnStDB_);
}

bool TRaceTables::HasTeamInCompetition() {
    Fresh(teilnDB_);
    for (TRecordReader team(teilnDB_, QStringList{Teiln::AKKen}); team.Next();) {
        if (!team.Value(0).toBool()) return true;
    }
    return false;
}

// --- Writing ---

void TRaceTables::SetShown(const std::map<int, bool>& showByIdNr) {
    Fresh(spKatDB_);
    TOwnTable controls(spKatDB_);
    TTableTransaction transaction({&controls});
    for (const auto& [idNr, show] : showByIdNr) {
        if (!controls.Locate(SpKat::IdNr, idNr)) continue;
        controls.SetValues({&controls.FieldByName(SpKat::Show)}, {show});
    }
    transaction.Commit();
    controls.FlushBuffers();
}

bool TRaceTables::DeletePunch(const TRacePunch& punch) {
    Fresh(spPunchDB_);
    const auto value = [this](int i) { return spPunchDB_.FieldByName(PunchFields[i]).Value(); };
    if (!spPunchDB_.Locate(SpPunch::IdNr, punch.IdNr) || PunchOf(value) != punch) return false;
    spPunchDB_.Delete();
    spPunchDB_.FlushBuffers();
    return true;
}

void TRaceTables::AddMissingPunches(TRace& race, const TRaceScope& scope,
                                    const TFindMissing& findMissing) {
    if (findMissing(race).empty()) return;
    TOwnTable punches(spPunchDB_);
    const auto set = [&](const char* field, const QVariant& value) {
        punches.FieldByName(field).SetValue(value);
    };
    TTableTransaction transaction({&punches});
    Fresh(spPunchDB_);
    ReadPunches(race, scope);
    for (const TRacePunch& punch : findMissing(race)) {
        punches.Append();
        InitSpPunchRec(punches);
        set(SpPunch::StIdNr, punch.StIdNr);
        set(SpPunch::LNr, punch.LNr);
        set(SpPunch::TransOK, true); // it is not to be forwarded
        set(SpPunch::opTyp, punch.opTyp);
        set(SpPunch::CodeNr, punch.CodeNr);
        set(SpPunch::WKZeit, punch.WKZeit);
        if (punch.ChipNr != 0) set(SpPunch::ChipNr, punch.ChipNr);
        punches.Post();
    }
    transaction.Commit();
    punches.FlushBuffers();
    Fresh(spPunchDB_);
    ReadPunches(race, scope);
}
