#include "finish/cards/StationClocks.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/OpTyp.h"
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
static constexpr int ReaderNr = -2;  // this PC, among the codes of the stations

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

// Hundredths, by the clocks of the station and of the PC that reads.
static std::optional<int> UntilRead(const TQVWKDaten& wk, const TChipSatz& card,
                                    const TStempelRec& punch) {
    const QDateTime punched = card.GetMoment(punch);
    if (!punched.isValid()) return {};
    const QDateTime read = card.LeseZeit.addSecs(TRaceDay(wk).StationsAhead(card.LeseZeit));
    return static_cast<int>(punched.msecsTo(read) / 10);
}

// Who only tries his card has been at the check.
static std::optional<int> SinceLastPosten(const TQVWKDaten& wk, const TChipSatz& card) {
    const auto isDue = [](const TTeilnStempel& punch) {
        return punch.PNr > 0 && punch.CodeZeit < Zeit::Keine;
    };
    const auto last = std::find_if(card.Stempel.rbegin(), card.Stempel.rend(), isDue);
    return UntilRead(wk, card,
                     last == card.Stempel.rend() ? card.CheckStempel : TStempelRec(*last));
}

// Nothing is read before it was punched, and few cards an hour later. Nothing is known of a card
// that was read later still.
static std::optional<int> ReaderError(int since) {
    if (since < Zeit::Stunde - Drift) return since < -Drift ? since : 0;
    return since < Zeit::Stunde + SoonRead ? std::optional(Zeit::Stunde) : std::nullopt;
}

TClockErrors ClockErrorsOf(const TQVWKDaten& wk, const TChipSatz& card) {
    std::vector<std::pair<int, int>> way; // codes and times
    if (card.Start < Zeit::Keine) way.emplace_back(-1, card.Start);
    for (const TTeilnStempel& punch : card.Stempel) {
        if (punch.PNr > 0 && punch.CodeZeit < Zeit::Keine)
            way.emplace_back(punch.CodeNr, card.GetRealZeit(punch));
    }
    // Also one that seems to be old: it may be the clock.
    if (card.ZielStempel.CodeZeit < Zeit::Keine)
        way.emplace_back(ZielCodeNr, card.GetRealZeit(card.ZielStempel));

    TClockErrors errors;
    for (std::size_t i = 1; i < way.size(); ++i) {
        const auto [codeNr, zeit] = way[i];
        const int before = way[i - 1].second;
        const bool isLast = i + 1 == way.size();
        const int behind = isLast ? std::max(before, zeit) : way[i + 1].second;
        if (before > behind) continue; // one of the others is wrong
        const bool fits = zeit >= before - Drift && zeit <= behind + Drift;
        errors[codeNr] = fits ? 0 : zeit - (before + behind) / 2;
    }
    const std::optional<int> since = SinceLastPosten(wk, card);
    if (!since) return errors;
    if (const std::optional<int> error = ReaderError(*since)) errors[ReaderNr] = *error;
    // By its clock he comes in after he has read his card.
    const int finished = UntilRead(wk, card, card.ZielStempel).value_or(0);
    if (*since >= 0 && finished <= -Zeit::Minute) errors[ZielCodeNr] = -finished;
    return errors;
}

bool TStationClocks::IsWrong(int codeNr) const {
    const auto station = stations_.find(codeNr);
    return station != stations_.end() && station->second.Wrong > station->second.Right;
}

QStringList TStationClocks::Note(const TStoredCard& card) {
    QStringList lines;
    for (const auto& [codeNr, error] : card.Clocks) {
        TStation& station = stations_[codeNr];
        ++(error == 0 ? station.Right : station.Wrong);
        station.Sum += error;
        if (station.IsTold || station.Wrong < ManyErrors || station.Wrong <= station.Right)
            continue;
        station.IsTold = true;
        const bool isFast = station.Sum > 0;
        const QString text =
            codeNr == ReaderNr
                ? MLText(isFast ? "Die Uhr dieses PCs geht vor, oder alle Stationen gehen nach:"
                                : "Die Uhr dieses PCs geht nach, oder alle Stationen gehen vor:")
            : codeNr == ZielCodeNr
                ? MLText("Die Uhr im Ziel geht falsch:")
                : MLText("Die Uhr dieses Postens geht falsch, seine Stempel zaehlen trotzdem:") +
                      ' ' + QString::number(codeNr);
        lines += text + QString(" (%1 min)").arg(station.Sum / station.Wrong / Zeit::Minute);
        if (codeNr == ReaderNr) {
            lines += MLText(isFast ? "Stellen Sie sie, und lesen Sie danach die Chips noch einmal, "
                                     "die nur ausprobiert wurden."
                                   : "Stellen Sie sie, und lesen Sie danach noch einmal, was \"Vor "
                                     "dem Lauf gelesen\" ist.");
        }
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
