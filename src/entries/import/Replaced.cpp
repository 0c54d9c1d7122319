#include "entries/import/Replaced.h"

#include "data/competition/ExtraFelder.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Runners.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/RecordReader.h"

TEnteredValues EnteredValuesOfTeams(TDataSet& teilnDB, TDataSet& teilnStDB) {
    TEnteredValues facts;
    const auto add = [&](TVerluste::TArt art, const QVariant& team, const QString& what,
                         const QVariant& value) {
        const bool isAny = !value.toString().isEmpty() && value != 0 && value != Zeit::Keine;
        if (!isAny && art != TVerluste::AKMarks) return;
        // A list may correct these values. They are lost only if it clears them.
        const bool isCorrectable = art == TVerluste::YearsOfBirth || art == TVerluste::IdsAndExtras;
        const QString text = isCorrectable ? QString() : value.toString();
        facts.insert({art, QStringList{team.toString(), what, text}.join(' ')});
    };
    std::vector<std::pair<TVerluste::TArt, QString>> fields{
        {TVerluste::StartNrs, Teiln::StartNr},     {TVerluste::Startgelder, Teiln::IstStartgeld},
        {TVerluste::Kategorien, Teiln::KatNr},     {TVerluste::Vereine, Teiln::ClubNr},
        {TVerluste::AKMarks, Teiln::AKKen},        {TVerluste::Ergebnisse, Teiln::GutZeit},
        {TVerluste::Ergebnisse, Teiln::StrafZeit}, {TVerluste::IdsAndExtras, Teiln::EntryIdNr},
        {TVerluste::IdsAndExtras, Teiln::StBlock}};
    for (const char* field : TeamExtraFields) fields.emplace_back(TVerluste::IdsAndExtras, field);
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        for (const QString& field : {Teiln::Start(lNr), Teiln::Ziel(lNr), Teiln::NCKen(lNr)}) {
            fields.emplace_back(TVerluste::Ergebnisse, field);
        }
    }
    QStringList names;
    for (const auto& [art, field] : fields) names += field;
    for (TRecordReader team(teilnDB, names); team.Next();) {
        int value = 0;
        const QVariant idNr = team[Teiln::IdNr];
        for (const auto& [art, field] : fields) add(art, idNr, field, team.Value(value++));
    }

    for (TRecordReader record(teilnStDB); record.Next();) {
        const TRunnerIdentity runner(record);
        const QVariant team = record[TeilnSt::StIdNr];
        if (!runner.HasNoName()) {
            facts.insert({TVerluste::RunnerNames,
                          QString("%1 %2 ").arg(team.toInt()).arg(runner.Leg()) + runner.Key});
        }
        add(TVerluste::ChipNrs, team, {}, runner.ChipNr);
        const QString lNr = QString::number(runner.LNr);
        add(TVerluste::YearsOfBirth, team, lNr, record[TeilnSt::Jgg]);
        add(TVerluste::IdsAndExtras, team, lNr + TeilnSt::DBIdNr, runner.DBIdNr);
        add(TVerluste::IdsAndExtras, team, lNr + TeilnSt::IOFIdNr, runner.IOFIdNr);
        if (runner.LNr == runner.Leg()) continue; // the team's record has the result
        for (const char* result : {TeilnSt::Start, TeilnSt::Ziel, TeilnSt::NCKen}) {
            add(TVerluste::Ergebnisse, team, lNr + result, record[result]);
        }
    }
    return facts;
}
