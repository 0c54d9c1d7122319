// Where every runner of the competition stands at one moment: start, finish, result code, course
// and whether his card has been read.
//
//     const TZielStand stand(*AktWK(), format, nameLayout);
//     for (const TZielStaffel& staffel : stand.Staffeln())
//         for (const TZielLaeufer& laeufer : staffel.Laeufer) …
//
// Each table is read in one pass, so a list is quick over a network too, and its counts fit its
// lines while runners keep coming in. Failures are raised.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/rules/BahnKombi.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/Wertung.h"

#include <QHash>

#include <deque>
#include <map>

class TQVWKDaten;
struct TZielStaffel;

struct TZielKat {
    QString KatKurz, KatLang;
    int StartZ1 = Zeit::Keine;
    QList<int> Bahnen;   // one for each leg that a class can have; 0 is none
    QList<int> XtraLegs; // from 2 on
    // From then on the leg is run without a handover too: its restart or mass start, Zeit::Keine
    // without. One for each leg.
    QList<int> Massenstarts;
    QList<int> Neustarts; // legs that nobody starts before their restart
};

struct TZielClub {
    QString AbkOrt, OrtAbk, Nat, Region;
};

// One combination of a course.
struct TZielBahn {
    int BahnNr = 0; // 0: there is no such course
    QString Bez;
    QString Kombi;                      // "ABA", "#3"
    std::optional<TKombiLaenge> Laenge; // none without a combination
    QList<int> Sollposten;
};

struct TZielLaeufer {
    int IdNr = 0;
    int LNr = 0;  // as stored: XtraLNr.h
    QString Name; // in the name layout
    QString Nachname, Vorname, DBIdNr;
    QVariant Jgg, ChipNr;
    const TZielStaffel* Staffel = nullptr;
    const TZielBahn* Bahn = nullptr; // never null

    int Start = Zeit::Keine, Ziel = Zeit::Keine;
    TWKZeit Einzelzeit; // with his result code

    bool IsEntered = false; // has a name or a chip, and isn't "N.N."
    bool IsChipRead = false;
    QDateTime LeseZeit;
    int AnzStempel = 0;         // of that card
    int ChipZiel = Zeit::Keine; // its finish punch

    int Leg() const;
    bool IsXtra() const;
    int NCKen() const { return Einzelzeit.ncKen; }
    bool HasZeit() const { return Einzelzeit.Wert != Zeit::Keine; }
};

// A leg on which the class allows extra runners, with the result that counts for the team.
struct TXtraStrecke {
    int Leg = 0;
    TWKZeit Ziel;       // with the result code
    TWKZeit Gesamtzeit; // up to there
};

struct TZielStaffel : TExtraFelder {
    int IdNr = 0;
    int KatNr = 0;
    QVariant StartNr;
    QString StBez;
    // A vacant place where nobody is entered. Late entries often run before somebody has given them
    // their club.
    bool IsVakant = false;
    const TZielKat* Kat = nullptr; // null when the class is gone; nobody has a start then
    TZielClub Club;
    std::vector<TZielLaeufer> Laeufer; // as SortTeilnstDB has them
    std::vector<TXtraStrecke> XtraStrecken;

    bool IsReserve() const;
};

class TZielStand {
public:
    TZielStand(const TQVWKDaten& wk, TWKZeitFormat format, int nameLayout);
    TZielStand(const TZielStand&) = delete;

    const std::map<int, TZielKat>& Kategorien() const { return kategorien_; }
    const std::deque<TZielStaffel>& Staffeln() const { return staffeln_; } // by their IdNr

    // Null when there is none.
    const TZielStaffel* FindStaffel(int idNr) const { return staffelById_.value(idNr); }
    const TZielLaeufer* FindLaeufer(int idNr) const { return laeuferById_.value(idNr); }

private:
    class TReader;

    std::map<int, TZielKat> kategorien_;
    std::map<std::tuple<int, QString, int>, TZielBahn> bahnen_; // by BahnNr, Var and TbNr
    std::deque<TZielStaffel> staffeln_;
    QHash<int, const TZielStaffel*> staffelById_;
    QHash<int, const TZielLaeufer*> laeuferById_;
};
