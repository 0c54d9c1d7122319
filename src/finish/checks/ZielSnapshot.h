// Where every runner of the competition stands at one moment: start, finish, result code, course
// and whether his card has been read.
//
//     const TZielSnapshot stand(*AktWK(), nameLayout);
//     for (const TZielStaffel& staffel : stand.Staffeln())
//         for (const TZielLaeufer& laeufer : staffel.Laeufer) …
//
// It is the race with the runners that lists print, and with their courses. Failures are raised.
#pragma once

#include "data/race/Race.h"
#include "data/rules/courses/BahnKombi.h"

#include <QHash>

#include <deque>

class TQVWKDaten;
struct TZielStaffel;

// One combination of a course.
struct TZielBahn {
    int BahnNr = 0; // 0: there is no such course
    QString Bez;
    TKombiLaenge Laenge; // of his combination
    QList<int> Sollposten;
};

struct TZielLaeufer : TRaceRunner {
    const TZielStaffel* Staffel = nullptr;
    const TZielBahn* Bahn = nullptr; // never null
    int Start = Zeit::Keine;
    int ChipZiel = Zeit::Keine; // the finish punch of his card

    int NCKen() const { return Einzel.NCKen; }
    bool HasZeit() const { return Einzel.Wert != Zeit::Keine; }
};

struct TZielStaffel : TRaceTeam {
    // A vacant place where nobody is entered. Late entries often run before somebody has given them
    // their club.
    bool IsUnoccupied = false;
    std::vector<TZielLaeufer> Laeufer;

    // They would find nobody: the runners are in Laeufer.
    const TRaceRunner* Runner(int) const = delete;
    const TRaceRunner* RunnerById(int) const = delete;
    int ZielOf(int) const = delete;

    // The legs on which the class allows extra runners beside that of an earlier one.
    std::vector<int> XtraLegs() const;
};

class TZielSnapshot {
public:
    TZielSnapshot(const TQVWKDaten& wk, int nameLayout);
    TZielSnapshot(const TZielSnapshot&) = delete;

    const TRaceKats& Kategorien() const { return race_.Kats; }
    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); }
    const std::deque<TZielStaffel>& Staffeln() const { return staffeln_; } // by their IdNr

    // Null when there is none.
    const TZielStaffel* FindStaffel(int idNr) const { return staffelById_.value(idNr); }
    const TZielLaeufer* FindLaeufer(int idNr) const { return laeuferById_.value(idNr); }

private:
    class TReader;

    TRace race_; // without its teams, which are the next
    std::map<std::tuple<int, QString, int>, TZielBahn> bahnen_; // by BahnNr, Var and TbNr
    std::deque<TZielStaffel> staffeln_;
    QHash<int, const TZielStaffel*> staffelById_;
    QHash<int, const TZielLaeufer*> laeuferById_;
};
