#include "finish/cards/StationClocks.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardIntake.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

static constexpr int Drift = 5 * Zeit::Minute;     // of clocks that have been set
static constexpr int SoonRead = 15 * Zeit::Minute; // behind the last control
static constexpr int ManyErrors = 5;
static constexpr int ManyCards = 10; // more than somebody reads to try the reader

QString OtherDateText(const TQVWKDaten& wk) {
    return MLText("Der Wettkampf hat ein anderes Datum, die Chips zaehlen trotzdem:") + ' ' +
           wk.NzDatum.date().toString(GetUserLocale().ShortDateFormat);
}

bool IsRaceOver(const TQVWKDaten& wk, const QDateTime& now) {
    const TRaceDay race(wk);
    if (!race.IsOver(now)) return false;
    const auto isToday = [&](int start) {
        return start < Zeit::Keine && race.MomentAt(start).date() == now.date();
    };
    TOwnTable kats(wk.CreateWKTable(Kat::Table));
    return std::ranges::none_of(ReadKats(kats), [&](const TRaceKat& kat) {
        return isToday(kat.StartZ1) || std::ranges::any_of(kat.Notstart, isToday) ||
               std::ranges::any_of(kat.RestartZ, isToday);
    });
}

// Hundredths, by the clocks of the station and of the PC that reads. None without a control of the
// course: people are at the check at any time before their run.
static std::optional<int> SinceLastPosten(const TQVWKDaten& wk, const TChipSatz& card) {
    const auto isDue = [](const TTeilnStempel& punch) {
        return punch.PNr > 0 && punch.CodeZeit < Zeit::Keine;
    };
    const auto last = std::find_if(card.Stempel.rbegin(), card.Stempel.rend(), isDue);
    if (last == card.Stempel.rend()) return {};
    const QDateTime punched = card.GetMoment(*last);
    if (!punched.isValid()) return {};
    const QDateTime read = card.LeseZeit.addSecs(TRaceDay(wk).StationsAhead(card.LeseZeit));
    return static_cast<int>(punched.msecsTo(read) / 10);
}

// Nothing is read before it was punched, and few cards an hour later. Nothing is known of a card
// that was read later still.
std::optional<bool> IsPCRight(const TQVWKDaten& wk, const TChipSatz& card) {
    const std::optional<int> since = SinceLastPosten(wk, card);
    if (!since || *since >= Zeit::Stunde + SoonRead) return {};
    return -Drift <= *since && *since < Zeit::Stunde - Drift;
}

QStringList TStationClocks::Note(const TStoredCard& card) {
    QStringList lines;
    if (card.IsPCRight) ++(*card.IsPCRight ? right_ : wrong_);
    if (!isTold_ && wrong_ >= ManyErrors && wrong_ > right_) {
        isTold_ = true;
        lines += MLText("Stimmt die Uhr dieses PCs?");
        lines += MLText("Wenn nicht, stellen Sie sie, und lesen Sie noch einmal, was \"Vor dem "
                        "Lauf gelesen\" ist.");
    }
    // Before the race people rehearse. Once it is over each card may change a result.
    const TRaceDay race(*AktWK());
    const bool isOver = race.IsOver(card.LeseZeit);
    const bool isRehearsal = !isOver && !race.IsRaceTime(card.LeseZeit);
    if (isOver ? !std::exchange(wasOverAsked_, true) && IsRaceOver(*AktWK(), card.LeseZeit)
               : isRehearsal && ++rehearsed_ == ManyCards) {
        lines += OtherDateText(*AktWK());
    }
    return lines;
}
