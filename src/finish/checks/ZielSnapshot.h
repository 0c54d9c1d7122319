// The state of all runners of the competition at one moment: start, finish, result code, course,
// and whether the card has been read.
//
//     const TZielSnapshot snapshot(*AktWK(), nameLayout);
//     for (const TZielStaffel& staffel : snapshot.Staffeln())
//         for (const TZielLaeufer& laeufer : staffel.Laeufer) …
//
// Contains the runners whom lists show, and their courses. Failures are thrown.
#pragma once

#include "data/race/Race.h"
#include "data/rules/courses/BahnKombi.h"

#include <QHash>

#include <deque>

class TQVWKDaten;
struct TZielStaffel;

// One forking of a course.
struct TZielBahn {
    int BahnNr = 0; // 0 if there is no such course
    QString Bez;
    TKombiLaenge Laenge; // of this forking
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
    // A vacant place where nobody is entered. A late entry often runs on a vacant place until
    // somebody enters his club.
    bool IsUnoccupied = false;
    std::vector<TZielLaeufer> Laeufer;

    // These functions of the base class would find nobody, since the runners are in Laeufer.
    const TRaceRunner* Runner(int) const = delete;
    const TRaceRunner* RunnerById(int) const = delete;
    int ZielOf(int) const = delete;

    // Returns the legs on which the class allows extra runners.
    std::vector<int> XtraLegs() const;
};

class TZielSnapshot {
public:
    TZielSnapshot(const TQVWKDaten& wk, int nameLayout);
    TZielSnapshot(const TZielSnapshot&) = delete;

    const TRaceKats& Kategorien() const { return race_.Kats; }
    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); }
    const std::deque<TZielStaffel>& Staffeln() const { return staffeln_; } // ordered by IdNr

    // Return null if there is none.
    const TZielStaffel* FindStaffel(int idNr) const { return staffelById_.value(idNr); }
    const TZielLaeufer* FindLaeufer(int idNr) const { return laeuferById_.value(idNr); }

private:
    class TReader;

    TRace race_; // without its teams, which are in staffeln_
    std::map<std::tuple<int, QString, int>, TZielBahn> bahnen_; // by BahnNr, Var and TbNr
    std::deque<TZielStaffel> staffeln_;
    QHash<int, const TZielStaffel*> staffelById_;
    QHash<int, const TZielLaeufer*> laeuferById_;
};
