// The state of the runners whom lists show, at one moment: start, finish, result code, course, and
// whether the card has been read.
//
//     const TZielSnapshot snapshot(*AktWK(), nameLayout);
//     for (const TZielStaffel& staffel : snapshot.Staffeln())
//         for (const TZielLaeufer& laeufer : staffel.Laeufer) …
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
    TKombiLaenge Laenge;
    QList<int> Sollposten;
};

struct TZielLaeufer : TRaceRunner {
    const TZielStaffel* Staffel = nullptr;
    const TZielBahn* Bahn = nullptr; // never null
    int Start = Zeit::Keine;
    int ChipZiel = Zeit::Keine; // the card's finish punch

    int NCKen() const { return Einzel.NCKen; }
    bool HasZeit() const { return Einzel.Wert != Zeit::Keine; }
};

struct TZielStaffel : TRaceTeam {
    // A vacant start place that no team has taken.
    bool IsUnoccupied = false;
    std::vector<TZielLaeufer> Laeufer;

    // The runners are in Laeufer, so these functions of the base class would find nobody.
    const TRaceRunner* Runner(int) const = delete;
    const TRaceRunner* RunnerById(int) const = delete;
    int ZielOf(int) const = delete;

    std::vector<int> LegsWithXtra() const;
};

class TZielSnapshot {
public:
    TZielSnapshot(const TQVWKDaten& wk, int nameLayout);
    TZielSnapshot(const TZielSnapshot&) = delete;

    const TRaceKats& Kategorien() const { return race_.Kats; }
    const TRaceKat* FindKat(int katNr) const { return race_.Kat(katNr); }
    const std::deque<TZielStaffel>& Staffeln() const { return staffeln_; } // ordered by IdNr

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
