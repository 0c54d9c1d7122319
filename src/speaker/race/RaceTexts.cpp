/*
 * Turns times into display text with the format, zero time and day mode held in TRaceTexts.
 * Nothing is cached, so changed settings take effect with the next call.
 */
#include "speaker/race/RaceTexts.h"

#include "framework/basics/ZNML.h"

QString TRaceTexts::Time(int wert, int ncKen) const {
    // Values above Zeit::Keine are cut down to it, so they are formatted as "no time".
    return TWKZeit().Init(std::min(wert, Zeit::Keine), ncKen, Format).RptText();
}

QString TRaceTexts::GapText(int diff) const {
    return TWKZeit().Init(diff, Format).RptDiffText();
}

QString TRaceTexts::MomentText(int moment) const {
    return TWKZeit().Init(moment, Format, NullZeit, Absolut).RptText();
}

QString TRaceTexts::TimeOrGap(const TErgWert& zeit) const {
    if (zeit.NCKen == Wertung::AK) return MLText("AK_notclass");
    // The leader has a Diff of 0 and so gets the total; a Diff of Zeit::Keine means that there is
    // no gap to show.
    const bool hasGap = zeit.Diff > 0 && zeit.Diff < Zeit::Keine;
    return hasGap && zeit.NCKen == 0 ? GapText(zeit.Diff) : Time(zeit.Wert, zeit.NCKen);
}

QString TRaceTexts::TimeAndPlace(const TErgWert& zeit) const {
    const QString time = Time(zeit.Wert, zeit.HasNCKen() ? zeit.NCKen : 0);
    return time + (zeit.Pl > 0 ? QString(" (%1)").arg(zeit.Pl) : QString());
}

TRaceTexts::TClocks TRaceTexts::Clocks(int katZeit, int legBegin, int leader) const {
    const QString fehler = MLText("Fehler");
    if (katZeit >= Zeit::Keine) return {fehler, fehler, fehler};
    if (katZeit < 0) return {Time(katZeit), fehler, fehler};
    // With katZeit 600 and a begin of 450, 150 is shown. A begin still to come gives "Fehler", a
    // missing one an empty text.
    const auto since = [&](int begin) {
        if (begin >= Zeit::Keine) return QString();
        const int passed = SubWKZeit(katZeit, begin);
        return passed < 0 || passed >= Zeit::Keine ? fehler : Time(passed);
    };
    return {Time(katZeit), since(legBegin), since(leader), leader <= katZeit};
}

QString PlaceText(int pl, bool imNotstart) {
    if (pl > 0) return QString::number(pl);
    return imNotstart ? "---" : "";
}

QString ClockText() {
    return TWKZeit().Init(QTime::currentTime(), SSMMSS, 0).RptText();
}
