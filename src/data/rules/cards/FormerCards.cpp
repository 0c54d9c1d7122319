#include "data/rules/cards/FormerCards.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <set>

int CountCardsFromEarlierDays(const TQVWKDaten& wk) {
    const TRaceDay race(wk);
    const QDateTime begin = race.FirstValidMoment(race.Nullzeit());
    if (!begin.isValid() || QDateTime::currentDateTime() < begin) return 0;

    std::set<int> runners;
    TKarteiTable cards = wk.CreateWKTable(Chip::Table);
    cards.Open();
    TRecordReader card(cards, QStringList{Chip::IdNr, Chip::TbNr, Chip::ChipLesezeit});
    while (card.Next()) {
        const QDateTime read = card.Value(2).toDateTime();
        if (card.Value(1) == 1 && read.isValid() && read < begin) {
            runners.insert(card.Value(0).toInt());
        }
    }
    if (runners.empty()) return 0;

    TKarteiTable teams = wk.CreateWKTable(Teiln::Table), places = wk.CreateWKTable(TeilnSt::Table);
    teams.Open();
    places.Open();
    std::set<int> entered;
    for (TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::KatNr}); team.Next();) {
        if (team.Value(1) != ReserveKatNr) entered.insert(team.Value(0).toInt());
    }
    int count = 0;
    TRecordReader place(places, QStringList{TeilnSt::IdNr, TeilnSt::StIdNr});
    while (place.Next()) {
        count +=
            runners.contains(place.Value(0).toInt()) && entered.contains(place.Value(1).toInt());
    }
    return count;
}

QString CardsFromEarlierDaysText(const TQVWKDaten& wk) {
    const int count = CountCardsFromEarlierDays(wk);
    if (count == 0) return {};
    return MLText("Chips von frueheren Tagen, die mitzaehlen:") + ' ' + QString::number(count);
}

QString CardsFromEarlierDaysAdvice() {
    return MLText("Ohne sie beginnen: siehe Hilfe, \"Nach einer Probe\"");
}
