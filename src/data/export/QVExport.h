// Teams and runners of a relay as exports and labels show them, with one text for each column.
//
// How times are shown is told by a TWKZeit whose value doesn't count:
//
//     const auto t = FillTeilnExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs);
//
// The program's setting ExcelFormat writes times as spreadsheets read them.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/export/PersonExport.h"
#include "data/rules/Strecken.h"
#include "data/rules/courses/BahnKombi.h"
#include "framework/basics/WKZeit.h"

#include <functional>

class TRaceLegs;

// The open tables that are read. They stand on the last team and runner afterwards, KatDB on the
// team's class.
struct TQVExportDBs {
    TDataSet& TeilnDB;
    TDataSet& TeilnStDB;
    TDataSet& ClubDB;
    TDataSet& KatDB;
    TDataSet* BahnTeilDB = nullptr; // for courses
    TDataSet* AdressDB = nullptr;   // for the addresses of runners and clubs
    bool IsProvisional = false;     // results of a race that goes on: LacksOnlyFinish
    bool ShowsForks = true;         // else only courses without any
};

struct TQVTeilnExport : TExtraFelder {
    bool TeilnOK = false; // the team was found
    bool KatOK = false;   // and its class
    QString StartNr, EntryIdNr, StBez, StBlock, AKKen;
    QString ClubNr, KatNr, KatKurz, KatLang, AnzL;
    QString Start, Ziel; // of the first and the last leg
    QString Zeit, NCKen, GutZeit, StrafZeit, ncKommentar;
    QString IstStartgeld, Bezahlt;
    int XMLStart = Zeit::Keine;
};
// A list that has reckoned the team's times gives them; else they are those that are stored.
TQVTeilnExport FillTeilnExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs,
                               const TRaceLegs* reckoned = nullptr);

struct TQVTeilnStExport : TPersonExport {
    bool TeilnStOK = false;     // the runner was found
    QString StartNr, EntryIdNr; // of the team
    QString Xtra;
    QString LNr;    // "3", and "*3" for an extra runner
    QString OrgLNr; // the leg
    QString XLNr;   // 1, and from 2 for extra runners
    QString ChipNr, ChipNrBck, MietChip, Kombi;
    QString Start, Ziel, Zeit, NCKen;
    int XMLStart = Zeit::Keine, xmlZiel = Zeit::Keine, xmlZeit = Zeit::Keine;
    int xmlOrgLNr = 0, xmlncKen = 0;
    int SimpleTbNr = -1; // the course in simple mode
};
// An idNr below 0 means the runner that TeilnStDB stands on.
TQVTeilnStExport FillTeilnStExport(int idNr, const TWKZeit& anzeige, const TQVExportDBs& dbs);

// The course of the runner who was read last; BahnNr is -1 when he hasn't any.
struct TQVBahnExport {
    int BahnNr = -1;
    TKombiLaenge Laenge;
};
TQVBahnExport FillBahnExport(const TQVTeilnStExport& runner, const TQVExportDBs& dbs);

// Goes to each runner of the team as lists print them, and returns how many there are. TeilnStDB
// shows only the team's afterwards. For isVakant see SortTeilnstDB.
int ForEachTeilnSt(int stIdNr, TDataSet& teilnStDB,
                   const std::function<void(const TTeilnStZeile& runner)>& work,
                   bool isVakant = false);
