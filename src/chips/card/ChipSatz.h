// One read card with its evaluation.
//
//     TChipSatz chip(*AktWK(), teilnSt);
//     chip.AddReservePosten(posReservDB);
//     if (!chip.ReadFromDB(chipDB)) return;
//     chip.Check({BerechneQVSollPosten(bahnNr, kombi, simpleTbNr, bahnTeilDB), start, ziel});
//     if (chip.IsFehlstempel) …
//
// Check is the one way to a result: whoever shows or stores what a card is worth asks it.
//
// Here every time is a competition time. Cards and tables have weekday and time of day, so a stored
// card stays right when the zero time changes.
#pragma once

#include "chips/card/ControlCard.h"
#include "data/competition/ChipOptions.h"
#include "data/rules/cards/CardRun.h"
#include "framework/basics/ReservePosten.h"

#include <QList>

class TDataSet;
class TKarteiTable;
class TQVWKDaten;

// Its time is Zeit::Keine for the placeholder of a missing control, or one of the marks in
// ControlCard.h. CodeTag is the day that the card had; it needn't follow a changed time.
struct TTeilnStempel : TStempelRec {
    int PNr = 0;        // the place of its control in the course, from 1; 0 when it matches none
    bool IsFromEarlierRun = false; // of an earlier run, and so of no control: see CardRun.h

    bool IsPlaceholder() const { return CodeZeit == Zeit::Keine; }
    bool operator==(const TTeilnStempel&) const = default;
};

class TTeilnStempelList : public std::vector<TTeilnStempel> {
public:
    int Count() const { return static_cast<int>(size()); }
    void Add(int pNr, int codeNr, int codeZeit) { Insert(Count(), pNr, codeNr, codeZeit); }
    void Insert(int index, int pNr, int codeNr, int codeZeit) {
        insert(begin() + index, {{codeNr, -1, codeZeit}, pNr});
    }
    void Delete(int index) { erase(begin() + index); }
};

// What a runner had to do, as the competition has it.
struct TCardTask {
    QList<int> Sollposten; // the codes of his course; empty when there is none
    int Start = Zeit::Keine;
    int Ziel = Zeit::Keine;
};

class TChipSatz {
public:
    // The last two have no effect.
    TChipSatz(int idNr, TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat, QDate nzDatum,
              int nullzeit, bool absolut, const TChipOptions& chipOptions,
              bool hiddenCodeMode = false, int maxTeamStempelDiff = 0);
    // With the settings that the competition has now.
    explicit TChipSatz(const TQVWKDaten& wk, int idNr = -1, TWKZeitFormat rptZeitFormat = SSMMSS,
                       bool absolut = false);

    // No card, course, start or finish any more. IdNr and the chip options stay.
    void Clear();
    void Clear(TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat, QDate nzDatum,
               int nullzeit, bool absolut, bool hiddenCodeMode = false, int maxTeamStempelDiff = 0);
    void Clone(const TChipSatz& source) { *this = source; }

    int IdNr; // of the runner; to read from a log, the RecordIdNr
    int ChipNr = 0;
    int ChipVersion = 0;   // see ChipTyp
    QDateTime LeseZeit;    // when it was read
    QDateTime ManuellZeit; // when it was edited by hand; invalid if never
    int DazeProdWeek = 0, DazeProdYear = 0;
    TStempelRec ClearStempel, CheckStempel, StartStempel, ZielStempel;
    TTeilnStempelList Stempel; // in the order of the card

    QList<int> Sollposten; // the codes of the course
    TReservePostenListe ReservePosten;
    int Start = Zeit::Keine, Ziel = Zeit::Keine; // see SetStartZiel
    bool IsFehlstempel = false;                  // see CheckCode
    TTeilnStempelList FehlendeStempel;           // see CalcErgStempel
    TTeilnStempelList Stempel99;                 // see CheckDaze99

    TChipOptions ChipOptions;
    TWKZeitFormat RptZeitFormat; // of texts

    // --- Times. Marks stay as they are ---

    // From weekday and time of day. Unless the competition lasts longer than a day, the result is
    // within one day of the zero time.
    int GetWKZeitsc6(int absTag, int absZeit) const;
    int CalcWKZeitsc6(int nullTag, int nullzeit, int absTag, int absZeit) const;
    // The day counts on behind Saturday; it is -1 for a mark.
    void GetAbsStempelZeitsc6(int relZeit, int& absTag, int& absZeit) const;

    // As the team has them. The finish becomes the card's own where the options say so, even when
    // the card has none, or an old one.
    void SetStartZiel(int start, int ziel);
    void GetIstStartZiel(int& start, int& ziel) const; // that came of it
    bool HasZielStempel() const; // one of this run; what was typed in always is
    // The time of one of its punches with the real day: yesterday's are below zero. The last punch
    // is taken to be of the race. Marks stay.
    int GetZeitWithDay(const TStempelRec& punch) const;
    // When it was punched, as far as the card can tell. Invalid without a day or a time.
    QDateTime GetMoment(const TStempelRec& punch) const;
    // A check punch on the half day or day of the start.
    int adjustCheckPunch(int codeZeit) const;

    // --- Taking a card over. Course, start and finish stay ---

    void ReadFromSIKarte(const TBaseControlCard& card);
    void ReadFromECard(const TBaseControlCard& card);
    // The last punch with one of the competition's Daze finish codes becomes the finish punch,
    // unless that has one already. True when it changed.
    bool CheckDazeZielStempel();

    // --- The table Chip and the chip logs. No filter may hide the card's records, and the table
    // stands on the first of them afterwards ---

    bool ReadFromDB(TDataSet& chipDB); // false, and no card, when there is none for IdNr
    // For a pass over the table, which stands on the first record of the card of IdNr already.
    void ReadFromRecord(TDataSet& chipDB);
    // All records or none; inside a transaction it is a part of that. In a log it is a new entry.
    // Placeholders aren't stored.
    void WriteToDB(TKarteiTable& chipDB, bool isLogDB) const;

    // The same card with the same punches; credited ones and placeholders don't count.
    bool IsEqual(const TChipSatz& other) const;

    // --- The course: see BahnPosten.h ---

    void BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                              TDataSet& bahnTeilDB);
    void AddReservePosten(TDataSet& posReservDB); // all that the table has, instead of the former
    static void ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB, QList<int>& posten);
    static void WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten);

    // --- The check ---

    void Check(const TCardTask& task); // SetStartZiel and CheckCode

    // Gives the punches of this run their PNr: as many as possible in the order of the card, the
    // earliest first. True when no control is missing. A list that has placeholders gets them anew.
    bool CheckCode();

    // After CheckCode.
    TTeilnStempelList GetMissingPosten() const;  // as placeholders
    TTeilnStempelList GetExtraStempel() const;   // of this run, of controls that aren't due
    void InsertFehlendeCodes();                  // a placeholder for each missing control
    void IncludeFehlendeCodes() { InsertFehlendeCodes(); }
    void RemoveFehlendeCodes();
    // Stempel becomes one entry for each control of the course, and FehlendeStempel the additional
    // punches. For lists only: the card is no longer what was read.
    void CalcErgStempel();
    // For split times: a clock that is plainly wrong, since he wasn't running then, tells none.
    void ClearWrongTimes();
    int GetCodeNrZeit(int codeNr) const; // of the first punch that counts; else Zeit::Keine

    // Fills placeholders from the runner's second card; both have been checked against his course.
    // Returns what was taken, "Eingefuegt 4711: 3(45) 4(46)", or nothing.
    QString Merge(const TChipSatz& other);

    // Stempel99 gets the controls that have marked a Daze card with their low battery.
    void CheckDaze99(bool doDelete);
    int GetCodeNrCount(int codeNr) const;

    // --- Texts: of Stempel, with "Fehl" of FehlendeStempel ---

    QString CodeNrStr(int index) const;
    QString CodeNrStrPNr(int index) const; // "3(45)"
    QString CodeZeitStr(int index) const;
    QString FehlCodeNrStr(int index) const;
    QString FehlZeitStr(int index) const;
    QString StempelZeitStr(int zeit) const;
    QString LoadExportXMLV3() const; // IOF XML 3.0: a SplitTime for each entry of Stempel

private:
    void ClearCard();
    TStempelRec ToWKZeit(TStempelRec punch) const;
    TCardRun FindRun() const;
    TStempelRec ToStored(TStempelRec punch) const;
    bool IsPunchOf(const TStempelRec& punch, int sollCodeNr) const;
    bool IsCurrentPunchOf(const TTeilnStempel& punch, int sollCodeNr) const;
    bool IsDaze() const { return ChipVersion == ChipTyp::Daze; }
    bool IsNoControl(int codeNr) const;
    void MoveCreditedPunches();

    TWKZeitFormat calcZeitFormat_;
    int nullTag_;
    int nullzeit_;
    bool absolut_;
};

// The runner has a read card; the table then stands on its first record.
bool IsChipRead(int idNr, TDataSet& chipDB);
void DeleteChip(int idNr, TDataSet& chipDB); // all records of the runner's card
