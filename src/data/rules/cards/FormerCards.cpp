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
    const QDateTime begin = race.EarliestRaceMoment(race.Nullzeit());
    if (!begin.isValid() || QDateTime::currentDateTime() < begin) return 0;

    std::set<int> runners;
    TKarteiTable cards = wk.CreateWKTable(Chip::Table);
    cards.Open();
    for (TRecordReader card(cards); card.Next();) {
        const QDateTime read = card[Chip::ChipLesezeit].toDateTime();
        if (card[Chip::TbNr] == 1 && read.isValid() && read < begin) {
            runners.insert(card[Chip::IdNr].toInt());
        }
    }
    if (runners.empty()) return 0;

    TKarteiTable teams = wk.CreateWKTable(Teiln::Table), places = wk.CreateWKTable(TeilnSt::Table);
    teams.Open();
    places.Open();
    std::set<int> entered;
    for (TRecordReader team(teams); team.Next();) {
        if (team[Teiln::KatNr] != ReserveKatNr) entered.insert(team[Teiln::IdNr].toInt());
    }
    int count = 0;
    for (TRecordReader place(places); place.Next();) {
        count += runners.contains(place[TeilnSt::IdNr].toInt()) &&
                 entered.contains(place[TeilnSt::StIdNr].toInt());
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
