#include "entries/rules/KatLaeufer.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

TVerluste VerlusteIfAdjustedToKat(const TUrWKDaten& wk, const TDataSet& katDB,
                                  const std::function<bool(int)>& isAdjustedTeam,
                                  const TDataSet* edited) {
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    std::set<int> xtraLegs;
    for (int leg = 1; leg <= anzL; ++leg) {
        if (katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) xtraLegs.insert(leg);
    }
    const auto isDeleted = [&](int team, int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        const bool isKept = leg <= anzL && (xtraNr == 0 || xtraLegs.contains(leg));
        return !isKept && isAdjustedTeam(team);
    };
    return LaeuferVerluste(wk, isDeleted, edited);
}

std::optional<TRaceKat> FindKat(const QVariant& katNr, const TKarteiTable& katDB) {
    TTableCursor kats(katDB);
    return kats.Locate(Kat::KatNr, katNr) ? std::optional(ReadKat(kats)) : std::nullopt;
}

static QString ZeitText(int zeit) {
    const int nullzeit = AktWK() ? AktWK()->NullZeit : 0;
    return zeit < Zeit::Keine ? TWKZeit().Init(zeit, SSMMSS, nullzeit, true).RptText() : "---";
}

QString KatAndStartText(const QVariant& katNr, const TKarteiTable& katDB) {
    const std::optional<TRaceKat> kat = FindKat(katNr, katDB);
    if (!kat) return "???";
    return kat->KatKurz + ' ' +
           (kat->HasStart() ? ZeitText(kat->StartZ1) : MLText("Ohne Startzeit"));
}

// Example: "Strecke 3: Notstart 11:34:00 -> 12:35:00"
static QStringList LegStartChangeTexts(const TRaceKat& former, const TRaceKat& kat) {
    QStringList texts;
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        for (const auto& [zeiten, name] :
             {std::pair(&TRaceKat::Notstart, "Notstart"), {&TRaceKat::RestartZ, "Neustart"}}) {
            const int formerZeit = (former.*zeiten)[lNr], newZeit = (kat.*zeiten)[lNr];
            if (formerZeit == newZeit) continue;
            texts += QString("%1 %2: %3 %4 -> %5")
                         .arg(MLText("Strecke"))
                         .arg(lNr)
                         .arg(MLText(name), ZeitText(formerZeit), ZeitText(newZeit));
        }
    }
    return texts;
}

QString ChangedResultsWarning(int staffelCount, const QVariant& katNrVon, const QVariant& katNrNach,
                              const TKarteiTable& katDB) {
    if (staffelCount == 0) return {};
    const QString text =
        staffelCount == 1
            ? MLText("1 Staffel hat bereits Zielzeiten, und ihre Ergebnisse koennen sich "
                     "aendern.")
            : MLText("%1 Staffeln haben bereits Zielzeiten, und ihre Ergebnisse koennen "
                     "sich aendern.")
                  .arg(staffelCount);
    QStringList lines{text, MLText("Start:") + ' ' + KatAndStartText(katNrVon, katDB) + " -> " +
                                KatAndStartText(katNrNach, katDB)};
    const auto former = FindKat(katNrVon, katDB), kat = FindKat(katNrNach, katDB);
    if (former && kat) lines += LegStartChangeTexts(*former, *kat);
    if (kat && kat->HatRestart()) lines += MLText(NeustartBerechnenText);
    return lines.join('\n');
}

bool WouldRunOtherBahnInKat(const TWKSnapshot& stand, const TRaceTeam& team, int katNr) {
    const TRaceKat* const kat = stand.Race.Kat(katNr); // nullptr for a new class
    return team.Kat && std::ranges::any_of(team.Runners, [&](const TRaceRunner& runner) {
               const int leg = runner.Leg();
               const auto* const bahn = stand.BahnOf(*team.Kat, leg);
               if (!bahn || (!bahn->HasSingleKombi() && !bahn->HasKombi(runner))) return false;
               return !kat || (leg <= kat->AnzL && stand.BahnOf(*kat, leg) != bahn);
           });
}

QString WrongMapsWarning(const TQVWKDaten& wk, int katNrVon, int katNrNach,
                         const std::function<bool(int)>& isMovedTeam) {
    const TWKSnapshot stand = ReadWKSnapshot(wk, katNrVon);
    const auto count = std::ranges::count_if(stand.Race.Teams, [&](const auto& entry) {
        return isMovedTeam(entry.first) && WouldRunOtherBahnInKat(stand, entry.second, katNrNach);
    });
    if (count == 0) return {};
    return count == 1 ? MLText("1 Staffel laeuft dort eine andere Bahn, und ihre gedruckten Karten "
                               "und Kombinationen gelten nicht.")
                      : MLText("%1 Staffeln laufen dort eine andere Bahn, und ihre gedruckten "
                               "Karten und Kombinationen gelten nicht.")
                            .arg(count);
}

std::set<int> TeamIdNrsOfKat(const TKarteiTable& teilnDB, int katNr) {
    TTableCursor teams(teilnDB);
    std::set<int> idNrs;
    for (TRecordReader team(teams); team.Next();) {
        if (team[Teiln::KatNr] == katNr) idNrs.insert(team[Teiln::IdNr].toInt());
    }
    return idNrs;
}

std::function<bool(int)> TeamFilterForKat(const TKarteiTable& teilnDB, int katNr) {
    return [idNrs = TeamIdNrsOfKat(teilnDB, katNr)](int team) { return idNrs.contains(team); };
}
