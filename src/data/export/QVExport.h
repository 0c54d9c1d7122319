// Reads teams and runners of a relay for exports and labels, with a text for each column. The
// TWKZeit argument only gives the format of times:
//
//     const auto t = FillTeilnExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs);
//
// If the program's setting ExcelFormat is on, times are written for spreadsheets.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/export/PersonExport.h"
#include "data/rules/Strecken.h"
#include "data/rules/courses/BahnKombi.h"
#include "framework/basics/WKZeit.h"

#include <functional>

class TRaceLegs;

// The open tables. The exported team, runner and class become their current records.
struct TQVExportDBs {
    TDataSet& TeilnDB;
    TDataSet& TeilnStDB;
    TDataSet& ClubDB;
    TDataSet& KatDB;
    TDataSet* BahnTeilDB = nullptr; // for courses
    TDataSet* AdressDB = nullptr;   // for the addresses of runners and clubs
    bool IsProvisional = false;     // the race is still running: see IsDisquForMissingFinish
    bool ShowsForks = true;         // false: exports only courses without forks
};

struct TQVTeilnExport : TExtraFelder {
    bool TeilnOK = false; // the team was found
    bool KatOK = false;   // the team's class was found
    QString StartNr, EntryIdNr, StBez, StBlock, AKKen;
    QString ClubNr, KatNr, KatKurz, KatLang, AnzL;
    QString Start, Ziel; // of the first and the last leg
    QString Zeit, NCKen, GutZeit, StrafZeit, ncKommentar;
    QString IstStartgeld, Bezahlt;
    int XMLStart = Zeit::Keine;
};
// `reckoned` are the team's times if the caller has computed them already.
TQVTeilnExport FillTeilnExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs,
                               const TRaceLegs* reckoned = nullptr);

struct TQVTeilnStExport : TPersonExport {
    bool TeilnStOK = false;     // the runner was found
    QString StartNr, EntryIdNr; // of the team
    QString Xtra;
    QString LNr;    // "3", and "*3" for an extra runner
    QString OrgLNr; // the leg
    QString XLNr;   // position on the leg: 1, extra runners from 2
    QString ChipNr, ChipNrBck, MietChip, Kombi;
    QString Start, Ziel, Zeit, NCKen;
    int XMLStart = Zeit::Keine, xmlZiel = Zeit::Keine, xmlZeit = Zeit::Keine;
    int xmlOrgLNr = 0, xmlncKen = 0;
    int SimpleTbNr = -1; // the course in simple mode
};
// If idNr is negative, reads the current runner of TeilnStDB.
TQVTeilnStExport FillTeilnStExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs);

struct TQVBahnExport {
    int BahnNr = -1; // -1 if there is none
    TKombiLaenge Laenge;
};
// `runner` must come from the last call of FillTeilnStExport().
TQVBahnExport FillBahnExport(const TQVTeilnStExport& runner, const TQVExportDBs& dbs);

// Calls `work` for each runner of the team who appears in lists, with his record as the current one
// of TeilnStDB. Returns the number of runners. Afterwards, TeilnStDB shows only this team.
// SortTeilnstDB explains listsEmptyXtraPlaces.
int ForEachListedTeilnSt(int stIdNr, TDataSet& teilnStDB,
                         const std::function<void(const TTeilnStZeile& runner)>& work,
                         bool listsEmptyXtraPlaces = false);
