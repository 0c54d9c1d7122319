#include "entries/import/Replaced.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Runners.h"
#include "framework/basics/WKZeit.h"
#include "tables/dataset/RecordReader.h"

TEnteredValues EnteredTeamValues(TDataSet& teilnDB, TDataSet& teilnStDB) {
    TEnteredValues facts;
    const auto add = [&](TVerluste::TArt art, const QVariant& team, const QString& what,
                         const QVariant& value) {
        const bool isAny = value.toInt() != 0 && value != Zeit::Keine;
        if (isAny || art == TVerluste::AKMarks) {
            facts.insert({art, QStringList{team.toString(), what, value.toString()}.join(' ')});
        }
    };
    std::vector<std::pair<TVerluste::TArt, QString>> fields{
        {TVerluste::StartNrs, Teiln::StartNr},    {TVerluste::Startgelder, Teiln::IstStartgeld},
        {TVerluste::Kategorien, Teiln::KatNr},    {TVerluste::Vereine, Teiln::ClubNr},
        {TVerluste::AKMarks, Teiln::AKKen},       {TVerluste::Ergebnisse, Teiln::GutZeit},
        {TVerluste::Ergebnisse, Teiln::StrafZeit}};
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        for (const QString& field : {Teiln::Start(lNr), Teiln::Ziel(lNr), Teiln::NCKen(lNr)}) {
            fields.emplace_back(TVerluste::Ergebnisse, field);
        }
    }
    QStringList names{Teiln::IdNr};
    for (const auto& [art, field] : fields) names += field;
    for (TRecordReader team(teilnDB, names); team.Next();) {
        int value = 0;
        for (const auto& [art, field] : fields) add(art, team.Value(0), field, team.Value(++value));
    }

    const QStringList results{TeilnSt::Start, TeilnSt::Ziel, TeilnSt::NCKen}; // of extra runners
    const int team = static_cast<int>(TRunnerIdentity::Fields.size());
    TRecordReader record(teilnStDB,
                         TRunnerIdentity::Fields + QStringList(TeilnSt::StIdNr) + results);
    while (record.Next()) {
        const TRunnerIdentity runner(record);
        if (!runner.HasNoName()) {
            facts.insert(
                {TVerluste::RunnerNames,
                 QString("%1 %2 ").arg(record.Value(team).toInt()).arg(runner.Leg()) + runner.Key});
        }
        add(TVerluste::ChipNrs, record.Value(team), {}, runner.ChipNr);
        for (int i = 0; runner.LNr != runner.Leg() && i < results.size(); ++i) {
            add(TVerluste::Ergebnisse, record.Value(team), QString::number(runner.LNr) + results[i],
                record.Value(team + 1 + i));
        }
    }
    return facts;
}
