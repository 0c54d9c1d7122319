// A copy of a competition's entries: teams with their classes, clubs and runners. Lists, counts and
// fees are computed from it, so that each table is read only once.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/rules/Strecken.h"
#include "entries/rules/Startgeld.h"
#include "framework/basics/WKZeit.h"

#include <array>

constexpr int AnzSondergelder = 5;

class TUrWKDaten;
struct TMldStaffel;
using TMldStaffeln = std::vector<const TMldStaffel*>; // in the order of the table

struct TMldKat {
    QString KatKurz, KatLang;
    int StartZ1 = Zeit::Keine;
    int AnzL = 0;
    TCents StartgeldXtra = 0; // for each runner beyond the number of legs
    TMldStaffeln Staffeln = {};
};

struct TMldClub {
    int ClubNr = 0;
    QString Abk, Ort, Nat, ClubOrt, Region, Text1, Text2;
    QVariant Num1, Num2;
    std::array<int, AnzSondergelder> SGAnz{}; // how many of each special fee the club owes
    TCents SG1 = 0;                           // what the club itself has paid, besides its teams
    TMldStaffeln Staffeln;

    QString NrText() const;
};

struct TMldStaffel {
    int IdNr = 0;
    QVariant StartNr, StBlock;
    QString StBez;
    bool AKKen = false, Bezahlt = false;
    TCents IstStartgeld = 0;
    TExtraValues Extra;
    bool IsReserve = false; // in the reserve class, as are teams for additional cards
    // Never nullptr. A class or club that is missing in its table has the name "???" and no list of
    // teams.
    const TMldKat* Kat = nullptr;
    const TMldClub* Club = nullptr;
    TTeilnStListe Laeufer; // in the order of printed lists
    int AnzMieten = 0;     // runners with a rented card

    QString Name() const; // "OLG Altdorf 1"
};

class TMeldungen {
public:
    // Doesn't change the tables' current records. Skips runners that a filter hides. Without
    // teilnStDB, the teams have no runners.
    TMeldungen(TDataSet& katDB, TDataSet& clubDB, TDataSet& teilnDB, TDataSet* teilnStDB);
    TMeldungen(const TMeldungen&) = delete;

    // Return nullptr if there is no such record. NoClubGroupNr finds the teams without a club.
    const TMldKat* FindKat(int katNr) const;
    const TMldClub* FindClub(int clubNr) const;
    const TMldStaffel* FindStaffel(int idNr) const;

    const std::map<int, TMldStaffel>& Staffeln() const { return staffeln_; } // by IdNr

private:
    void ReadKats(TDataSet& katDB);
    void ReadClubs(TDataSet& clubDB);
    void ReadStaffeln(TDataSet& teilnDB);
    void ReadLaeufer(TDataSet& teilnStDB);
    void LinkToKatAndClub(TMldStaffel& staffel, const QVariant& katNr, const QVariant& clubNr);

    std::map<int, TMldKat> kats_;
    std::map<int, TMldClub> clubs_;
    std::map<int, TMldStaffel> staffeln_;
    TMldKat noKat_, unknownKat_;
    TMldClub noClub_, unknownClub_;
};

// Reads the stored entries, without unsaved input. With teamIdNr, reads only that team.
TMeldungen ReadMeldungen(const TUrWKDaten& wk, int teamIdNr = 0);
