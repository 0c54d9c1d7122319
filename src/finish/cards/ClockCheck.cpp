#include "finish/cards/ClockCheck.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardIntake.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

static constexpr int Drift = 5 * Zeit::Minute;     // allowed between clocks that have been set
static constexpr int SoonRead = 15 * Zeit::Minute; // from the last control to the reading
static constexpr int ManyErrors = 5;
static constexpr int ManyCards = 10; // more than people read to test the reader

QString RaceNotTodayText(const TQVWKDaten& wk) {
    return MLText("Der Wettkampf hat ein anderes Datum, die Chips zaehlen trotzdem:") + ' ' +
           wk.NzDatum.date().toString(GetUserLocale().ShortDateFormat);
}

bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now) {
    const TRaceDay race(wk);
    if (!race.IsOver(now)) return false;
    const auto isToday = [&](int start) {
        return start < Zeit::Keine && race.MomentAt(start).date() == now.date();
    };
    TTableCursor kats(wk.CreateWKTable(Kat::Table));
    return std::ranges::none_of(ReadKats(kats), [&](const TRaceKat& kat) {
        return isToday(kat.StartZ1) || std::ranges::any_of(kat.Notstart, isToday) ||
               std::ranges::any_of(kat.RestartZ, isToday);
    });
}

// Only controls of the course count: the check station may be punched long before the run.
static std::optional<int> TimeFromLastPostenToReading(const TQVWKDaten& wk, const TChipSatz& card) {
    const auto isDue = [](const TTeilnStempel& punch) {
        return punch.PNr > 0 && punch.CodeZeit < Zeit::Keine;
    };
    const auto last = std::find_if(card.Stempel.rbegin(), card.Stempel.rend(), isDue);
    if (last == card.Stempel.rend()) return {};
    const QDateTime punched = card.GetMoment(*last);
    if (!punched.isValid()) return {};
    const QDateTime read = card.LeseZeit.addSecs(TRaceDay(wk).ClockChangeSeconds(card.LeseZeit));
    return static_cast<int>(punched.msecsTo(read) / 10);
}

// The PC's clock is probably wrong if a card seems to be read before its last control, or about an
// hour after it (wrong summer time). If it was read later, the clock can't be judged.
std::optional<bool> IsPCClockRight(const TQVWKDaten& wk, const TChipSatz& card) {
    const std::optional<int> since = TimeFromLastPostenToReading(wk, card);
    if (!since || *since >= Zeit::Stunde + SoonRead) return {};
    return -Drift <= *since && *since < Zeit::Stunde - Drift;
}

QStringList TClockCheck::CheckNextCard(const TStoredCard& card) {
    QStringList lines;
    if (card.IsPCClockRight) ++(*card.IsPCClockRight ? rightCount_ : wrongCount_);
    if (!isClockReported_ && wrongCount_ >= ManyErrors && wrongCount_ > rightCount_) {
        isClockReported_ = true;
        lines += MLText("Stimmt die Uhr dieses PCs?");
        lines += MLText("Wenn nicht, stellen Sie sie, und lesen Sie noch einmal, was \"Vor dem "
                        "Lauf gelesen\" ist.");
    }
    // Before the race, a wrong date is reported only after many cards, since a few are read as a
    // test. After the race one card is enough: it may change a result.
    const TRaceDay race(*AktWK());
    const bool isOver = race.IsOver(card.LeseZeit);
    const bool isRehearsal = !isOver && !race.IsInRacePeriod(card.LeseZeit);
    if (isOver ? !std::exchange(isRaceOverChecked_, true) && IsRaceOver(*AktWK(), card.LeseZeit)
               : isRehearsal && ++rehearsalCount_ == ManyCards) {
        lines += RaceNotTodayText(*AktWK());
    }
    return lines;
}
