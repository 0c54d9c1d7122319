#include "courses/rules/Verteilung.h"

#include "courses/rules/Kombis.h"
#include "data/rules/TableChanges.h"
#include "data/rules/times/FirstZiel.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/RecordReader.h"

bool KeepsOwnKombi(const TLaeuferKombi& runner, const TLaeuferKombis& staffel,
                   const TBahnDef& bahn) {
    return GetKombiFehler(TbNrOrLettersText(runner.Kombi), bahn).isEmpty() &&
           runner.Kombi != FirstRunnerOfLeg(staffel, runner.Leg()).Kombi;
}

void WriteLegKombis(TDataSet& teilnStDB, const TDataSet& teilnDB, const QStringList& texts,
                    const QList<TBahnDef>& legs) {
    const TLaeuferKombis formerKombis =
        FilterTeamAndReadKombis(teilnStDB, teilnDB.FieldByName(Teiln::IdNr).AsInteger());
    TLaeuferKombis staffel = formerKombis;
    for (TLaeuferKombi& runner : staffel) {
        const int leg = runner.Leg();
        // The readout may have swapped the records of a leg's runners. If their forkings differ,
        // nobody knows who has which map. So these forkings stay once the leg has a result.
        const bool isIndividual =
            HasKombiAndLegMapsDiffer(formerKombis, FirstRunnerOfLeg(formerKombis, leg));
        if (isIndividual && (runner.Kombi == TKombi() || HasResult(teilnDB, leg))) continue;
        if (KeepsOwnKombi(runner, formerKombis, legs.value(leg - 1))) continue;
        WriteKombi(teilnStDB, runner, ParseValidKombi(texts.value(leg - 1)));
    }
}

TKatStaffeln ReadKatStaffeln(const TKarteiTable& teilnDB, int katNr) {
    TTableCursor teams(teilnDB);
    teams.SetIndexName(Teiln::ByStartNr);
    QStringList finishFields;
    for (int leg = 1; leg <= MaxLegs; ++leg) finishFields += Teiln::Ziel(leg);

    TKatStaffeln staffeln;
    for (TRecordReader team(teams, finishFields); team.Next();) {
        if (team[Teiln::KatNr] != katNr) continue;
        staffeln.IdNrs += team[Teiln::IdNr].toInt();
        staffeln.HasZielzeit |= FirstZielLNr([&](int leg) { return team.Value(leg - 1); }) > 0;
    }
    return staffeln;
}

namespace {

struct TKombiChange {
    TLaeuferKombi Runner;
    TKombi Kombi;
};

std::vector<TKombiChange> ComputeKombiChanges(TDataSet& runners, const QList<int>& staffeln,
                                              int anzVorlagen, const QList<TBahnDef>& legs) {
    anzVorlagen = std::max(anzVorlagen, 1);
    const QHash<int, TLaeuferKombis> laeufer = ReadKombisByTeam(runners);
    std::vector<TKombiChange> plan;
    for (qsizetype i = anzVorlagen; i < staffeln.size(); ++i) {
        const TLaeuferKombis vorlage = laeufer.value(staffeln[i % anzVorlagen]);
        const TLaeuferKombis staffel = laeufer.value(staffeln[i]);
        for (const TLaeuferKombi& runner : staffel) {
            const int leg = runner.Leg();
            const TKombi kombi = KombiOfMap(vorlage, leg, runner.MapNr);
            if (kombi == runner.Kombi || !std::ranges::count(vorlage, leg, &TLaeuferKombi::Leg))
                continue;
            if (KeepsOwnKombi(runner, staffel, legs.value(leg - 1))) continue;
            plan.push_back({runner, kombi});
        }
    }
    return plan;
}

// Returns the forkings by leg; an empty list if no leg has one.
QStringList KombiTextsByLeg(const TLaeuferKombis& laeufer) {
    QStringList texts;
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        texts += FormatKombi(FirstRunnerOfLeg(laeufer, leg).Kombi);
    }
    return texts.join(QString()).isEmpty() ? QStringList() : texts;
}

} // namespace

int CountTemplateTeams(const TKarteiTable& teilnStDB, const QList<int>& staffeln) {
    TTableCursor runners(teilnStDB);
    const QHash<int, TLaeuferKombis> laeufer = ReadKombisByTeam(runners);
    QStringList first;
    int count = 0;
    for (const int team : staffeln) {
        const QStringList texts = KombiTextsByLeg(laeufer.value(team));
        if (texts.isEmpty() || texts == first) break;
        if (count++ == 0) first = texts;
    }
    return count;
}

TVerluste CountOverwrittenKombis(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                                 int anzVorlagen, const QList<TBahnDef>& legs) {
    TTableCursor runners(teilnStDB);
    TVerluste verluste;
    for (const TKombiChange& neu : ComputeKombiChanges(runners, staffeln, anzVorlagen, legs)) {
        if (!FormatKombi(neu.Runner.Kombi).isEmpty()) ++verluste[TVerluste::Kombis];
    }
    return verluste;
}

void StoreKombisFromTemplates(const TKarteiTable& teilnStDB, const QList<int>& staffeln,
                              int anzVorlagen, const QList<TBahnDef>& legs) {
    TTableCursor runners(teilnStDB);
    TTableTransaction transaction({&runners});
    for (TKombiChange& neu : ComputeKombiChanges(runners, staffeln, anzVorlagen, legs)) {
        WriteKombi(runners, neu.Runner, neu.Kombi);
    }
    transaction.Commit();
}
