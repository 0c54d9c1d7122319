#include "data/rules/Inconsistencies.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <ranges>

QString TInconsistency::Text() const {
    return Subject + ": " + Problem + " (" + Remedy + ')';
}

// --- What there is ---

bool TWKSnapshot::TBahn::HasKombi(const TRaceRunner& runner) const {
    if (SimpleModus) return runner.TbNr >= 1 && runner.TbNr <= AnzVar;
    return runner.TbNr < 0 && runner.Var.size() == AnzTb &&
           std::ranges::all_of(runner.Var, [this](QChar var) {
               const int number = var.toUpper().unicode() - 'A';
               return number >= 0 && number < AnzVar;
           });
}

bool TWKSnapshot::TBahn::HasSingleKombi() const {
    return AnzVar == 1 && AnzTb >= 1;
}

const TWKSnapshot::TBahn* TWKSnapshot::BahnOf(const TRaceKat& kat, int leg) const {
    const auto bahn = Bahnen.find(kat.BahnNr[leg]);
    return bahn == Bahnen.end() ? nullptr : &bahn->second;
}

TWKSnapshot ReadWKSnapshot(const TQVWKDaten& wk, std::optional<int> katNr) {
    TTableCursor teams(wk.CreateWKTable(Teiln::Table)), runners(wk.CreateWKTable(TeilnSt::Table)),
        kats(wk.CreateWKTable(Kat::Table)), clubs(wk.CreateWKTable(Club::Table)),
        bahnen(wk.CreateWKTable(Bahnen::Table)), teile(wk.CreateWKTable(BahnTeil::Table)),
        funk(wk.CreateWKTable(SpKat::Table));
    TWKSnapshot stand{.Race = ReadRace({teams, runners, kats, clubs}, {.KatNr = katNr}),
                      .IsLong = wk.ChipOptions.WKDauerSI == WKDauerUeber24h};
    for (TRecordReader bahn(bahnen); bahn.Next();) {
        stand.Bahnen[bahn[Bahnen::BahnNr].toInt()] = {
            bahn[Bahnen::Bez].toString(), bahn[Bahnen::SimpleModus].toBool(),
            bahn[Bahnen::AnzTb].toInt(), bahn[Bahnen::AnzVar].toInt()};
    }
    for (; !teile.Eof(); teile.Next()) {
        const auto bahnEntry = stand.Bahnen.find(teile.FieldByName(BahnTeil::BahnNr).AsInteger());
        if (bahnEntry == stand.Bahnen.end()) continue;
        const QList<int> posten = ReadQVBahnPostenFromDB(teile);
        bahnEntry->second.Posten.insert(posten.begin(), posten.end());
    }
    for (TRecordReader control(funk); control.Next();) {
        if (control[SpKat::KatNr].toInt() <= 0) continue; // the control belongs to no class
        stand.Funkposten.push_back({.IdNr = control[SpKat::IdNr].toInt(),
                                    .KatNr = control[SpKat::KatNr].toInt(),
                                    .LNr = control[SpKat::LNr].toInt(),
                                    .CodeNr = control[SpKat::CodeNr].toInt()});
    }
    return stand;
}

// --- The rules ---

bool IsOnRaceDay(int startZ1, bool exceedsOneDay) {
    constexpr int latest = 12 * Zeit::Stunde;
    return exceedsOneDay || startZ1 <= latest || startZ1 >= Zeit::Keine;
}

namespace {

// The latest start of a leg, two hours before the race must end.
constexpr int LatestLeg = 22 * Zeit::Stunde;

class TFindings {
public:
    void AddForKat(const TRaceKat& kat, int leg, const QString& text, int detail = 0) {
        Add({regel_, kat.KatNr, detail, leg}, kat.KatKurz, leg, text);
    }
    void AddForTeam(const TRaceTeam& team, int lNr, const QString& text) {
        const QString startNr = team.StartNr.toInt() > 0 ? team.StartNr.toString() + "  " : "";
        Add({regel_, 0, team.IdNr, lNr}, startNr + team.Staffel, SplitLNr(lNr).Leg, text);
    }
    // `text` has a placeholder for the other team.
    void AddForTeamPair(const TRaceTeam& team, const TRaceTeam& other, const char* text) {
        AddForTeam(team, 0, MLText(text).arg(other.Staffel + ' ' + other.KatKurz()));
        std::get<1>(All.back().Key) = other.IdNr;
    }
    void BeginRule(int regel, const char* ausweg) {
        regel_ = regel;
        ausweg_ = MLText(ausweg);
    }

    std::vector<TInconsistency> All;

private:
    void Add(const TInconsistency::TKey& key, QString wer, int leg, const QString& was) {
        if (leg > 0) wer += ", " + MLText("Strecke") + ' ' + QString::number(leg);
        All.push_back({.Key = key, .Subject = wer, .Problem = was, .Remedy = ausweg_});
    }

    int regel_ = 0;
    QString ausweg_;
};

using TRule = void (*)(const TWKSnapshot& stand, TFindings& funde);

void CheckKombisExist(const TWKSnapshot& stand, TFindings& funde) {
    const auto hasKombi = [](const TRaceRunner& runner) {
        return !runner.Var.isEmpty() || runner.TbNr > 0;
    };
    // Classes in which a runner has a forking. In the others, forkings aren't distributed yet, so a
    // missing one isn't reported.
    std::set<int> distributed;
    for (const TRaceTeam& team : stand.Race.Teams | std::views::values) {
        if (std::ranges::any_of(team.Runners, hasKombi)) distributed.insert(team.KatNr);
    }
    for (const TRaceTeam& team : stand.Race.Teams | std::views::values) {
        std::vector<int> open;
        for (const TRaceRunner* const runner : ListedRunners(team.Runners)) {
            const int leg = runner->Leg();
            if (leg < 1 || leg > team.Kat->AnzL) continue;
            const TWKSnapshot::TBahn* const bahn = stand.BahnOf(*team.Kat, leg);
            if (!bahn || bahn->HasSingleKombi() || bahn->HasKombi(*runner)) continue;
            if (hasKombi(*runner)) {
                funde.AddForTeam(team, runner->LNr,
                                 MLText("Die Bahn %1 hat keine Kombination %2")
                                     .arg(bahn->Bez, runner->KombiText()));
            } else if (distributed.contains(team.KatNr) && (open.empty() || open.back() != leg)) {
                open.push_back(leg);
            }
        }
        if (open.empty()) continue;
        funde.AddForTeam(team, 0, MLText("Keine Kombination, Strecken: %1").arg(LegsText(open)));
    }
}

void CheckLegsHaveBahn(const TWKSnapshot& stand, TFindings& funde) {
    for (const TRaceKat& kat : stand.Race.Kats) {
        if (std::ranges::all_of(kat.Bahnen(), [](int bahnNr) { return bahnNr <= 0; })) continue;
        for (int leg = 1; leg <= kat.AnzL; ++leg) {
            if (!stand.BahnOf(kat, leg)) funde.AddForKat(kat, leg, MLText("Keine Bahn"));
        }
    }
}

void CheckLegStartOrder(const TWKSnapshot& stand, TFindings& funde) {
    // The start times to check, the minimum gap between two of them, and the texts of the findings.
    // Several legs may share a mass restart, but not a chasing start.
    const std::tuple<TZeitByLeg TRaceKat::*, int, const char*, const char*> kinds[] = {
        {&TRaceKat::Notstart, 0, "Notstartzeit frueher als Startzeit",
         "Unzulaessige Reihenfolge der Notstarts"},
        {&TRaceKat::RestartZ, 1, "Neustart frueher als Startzeit",
         "Unzulaessige Reihenfolge der Neustarts"},
    };
    for (const TRaceKat& kat : stand.Race.Kats) {
        for (int kind = 0; const auto& [zeiten, minimumGap, beforeStart, beforeLeg] : kinds) {
            ++kind;
            int latest = -Zeit::Keine;
            for (int leg = 2; leg <= kat.AnzL; ++leg) {
                const int zeit = (kat.*zeiten)[leg];
                if (zeit >= Zeit::Keine) continue;
                if (kat.HasStart() && zeit < kat.StartZ1 + minimumGap) {
                    funde.AddForKat(kat, leg, MLText(beforeStart), kind);
                } else if (zeit < latest + minimumGap) {
                    funde.AddForKat(kat, leg, MLText(beforeLeg), kind);
                }
                latest = std::max(latest, zeit);
            }
        }
    }
}

void CheckStartsOnRaceDay(const TWKSnapshot& stand, TFindings& funde) {
    for (const TRaceKat& kat : stand.Race.Kats) {
        if (IsOnRaceDay(kat.StartZ1, stand.IsLong)) continue;
        funde.AddForKat(kat, 0, MLText(StartAfterRaceDayText));
    }
}

void CheckLegStartsWithin22Hours(const TWKSnapshot& stand, TFindings& funde) {
    if (stand.IsLong) return;
    for (const TRaceKat& kat : stand.Race.Kats) {
        for (int leg = 2; leg <= kat.AnzL; ++leg) {
            const auto isLate = [](int zeit) { return zeit > LatestLeg && zeit < Zeit::Keine; };
            if (isLate(kat.Notstart[leg]) || isLate(kat.RestartZ[leg])) {
                funde.AddForKat(kat, leg, MLText(WKDauerFehler));
            }
        }
    }
}

void CheckStartNrsUnique(const TWKSnapshot& stand, TFindings& funde) {
    std::map<int, const TRaceTeam*> first;
    for (const TRaceTeam& team : stand.Race.Teams | std::views::values) {
        const int startNr = team.StartNr.toInt();
        if (startNr <= 0) continue;
        const auto [other, isNew] = first.try_emplace(startNr, &team);
        if (!isNew) funde.AddForTeamPair(team, *other->second, "Die Startnummer hat auch %1");
    }
}

// A runner may run in two teams. But two teams with the same runners were probably entered twice.
void CheckNoTeamEnteredTwice(const TWKSnapshot& stand, TFindings& funde) {
    std::map<QStringList, const TRaceTeam*> first;
    for (const TRaceTeam& team : stand.Race.Teams | std::views::values) {
        QStringList names;
        for (const TRaceRunner& runner : team.Runners) {
            if (!runner.IsNobody && !runner.Vorname.isEmpty()) {
                names += runner.Nachname.toLower() + '\n' + runner.Vorname.toLower();
            }
        }
        names.removeDuplicates();
        if (names.size() < 2) continue;
        names.sort();
        const auto [other, isNew] = first.try_emplace(names, &team);
        if (!isNew) funde.AddForTeamPair(team, *other->second, "Dieselben Laeufer wie %1");
    }
}

void CheckFunkpostenOnBahn(const TWKSnapshot& stand, TFindings& funde) {
    for (const TRaceControl& control : stand.Funkposten) {
        const TRaceKat* const kat = stand.Race.Kat(control.KatNr);
        if (!kat || control.CodeNr == ZielCodeNr) continue;
        const bool isLeg = control.LNr >= 1 && control.LNr <= kat->AnzL;
        const TWKSnapshot::TBahn* const bahn = isLeg ? stand.BahnOf(*kat, control.LNr) : nullptr;
        const bool isKnown = bahn && !bahn->Posten.empty();
        if (isLeg && (!isKnown || bahn->Posten.contains(control.CodeNr))) continue;
        funde.AddForKat(*kat, control.LNr,
                        MLText("Der Funkposten %1 ist nicht auf der Bahn").arg(control.CodeNr),
                        control.CodeNr);
    }
}

struct TRuleEntry {
    TRule Regel;
    const char* Ausweg; // German, translated by MLText
};
constexpr TRuleEntry Rules[] = {
    {CheckKombisExist, "Bahnen, Bahnverteilung"},
    {CheckLegsHaveBahn, "Zuordnung Kategorie - Bahn"},
    {CheckLegStartOrder, "Notstart, Neustart"},
    {CheckStartsOnRaceDay, "Startlisten-Organisation, Nullzeit, Dauer des Wettkampfs"},
    {CheckLegStartsWithin22Hours, "Chip-System"},
    {CheckStartNrsUnique, "Startliste erstellen"},
    {CheckNoTeamEnteredTwice, "Meldungen"},
    {CheckFunkpostenOnBahn, "Funkpostens"},
};

} // namespace

std::vector<TInconsistency> FindInconsistencies(const TWKSnapshot& stand) {
    TFindings funde;
    for (int i = 0; const auto& [regel, ausweg] : Rules) {
        funde.BeginRule(i++, ausweg);
        regel(stand, funde);
    }
    return std::move(funde.All);
}
