// Creates classes, teams and times from a table of text.
//
//     AddRace(wk, R"(
//         H21 AnzL=3 NotStartZ13=60
//             Altdorf  30 58 95
//             Bern     31 -/1
//             Cham     40 70 M98 StrafZeit=2
//     )");
//
// A line with AnzL is a class; all classes start at 0:00. The lines below are its teams with the
// finish time of each leg, in minutes or as "58:30". "-" is no time, "/1" a result code. "M" means
// that the runner started in the mass restart; others start when the runner before finishes. Other
// fields are set by name, times in minutes too; "Null" empties a field.
#pragma once

#include "support/data/Competition.h"

#include "data/schema/FieldNames.h"

inline int RaceTime(const QString& text) {
    if (text == "-") return Zeit::Keine;
    const QStringList parts = text.split(':');
    return parts[0].toInt() * Zeit::Minute + parts.value(1).toInt() * Zeit::Sekunde;
}

// Formats a time as "30", "58:30" or "-".
inline QString RaceText(int time) {
    if (time >= Zeit::Keine) return "-";
    const QString minutes = QString::number(time / Zeit::Minute);
    const int seconds = std::abs(time % Zeit::Minute) / Zeit::Sekunde;
    return seconds ? QString("%1:%2").arg(minutes).arg(seconds, 2, 10, QChar('0')) : minutes;
}

// Parses a field and its value: "StrafZeit=2".
inline std::pair<QString, QVariant> RaceField(const QString& text) {
    static const QRegularExpression isTime("^(StartZ?|Ziel|NotStartZ1|RestartZ)\\d|Zeit$");
    const QString name = text.section('=', 0, 0);
    const QString value = text.section('=', 1);
    if (value == "Null") return {name, {}};
    return {name, isTime.match(name).hasMatch() ? QVariant(RaceTime(value)) : QVariant(value)};
}

// Adds the fields of a leg: "Ziel2" and "NCKen2" for "58/3", also "Start2" for "M58/3".
inline void AddRaceLeg(Competition::TValues& team, int lNr, QString text) {
    if (text.startsWith('M')) {
        team.push_back({Teiln::Start(lNr), Zeit::Notstart});
        text.remove(0, 1);
    }
    const int finish = RaceTime(text.section('/', 0, 0));
    team.push_back({Teiln::Ziel(lNr), finish});
    team.push_back({Teiln::NCKen(lNr), text.section('/', 1).toInt()});
    if (lNr < MaxLegs) team.push_back({Teiln::Start(lNr + 1), finish});
}

inline void AddRace(const Competition& wk, const QString& table) {
    QString katKurz;
    for (const QString& line : table.split('\n')) {
        const QStringList words = line.simplified().split(' ', Qt::SkipEmptyParts);
        if (words.isEmpty()) continue;
        Competition::TValues values;
        int lNr = 0;
        for (const QString& word : words.mid(1)) {
            if (word.contains('=')) {
                values.push_back(RaceField(word));
            } else {
                AddRaceLeg(values, ++lNr, word);
            }
        }
        if (line.contains("AnzL=")) {
            katKurz = words[0];
            values.insert(values.begin(), {{"KatKurz", katKurz}, {"StartZ1", 0}});
            wk.Add("Kat", values);
        } else {
            QStringList runners;
            for (int i = 1; i <= lNr; ++i) runners += words[0] + QString::number(i);
            const int team = wk.AddTeam(katKurz, words[0], runners);
            wk.Set("Teiln", team, values);
        }
    }
}
