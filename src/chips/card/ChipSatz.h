// A card that was read, with its evaluation.
//
//     TChipSatz chip(*AktWK(), teilnSt);
//     chip.AddReservePosten(posReservDB);
//     if (!chip.ReadFromDB(chipDB)) return;
//     chip.Check({BerechneQVSollPosten(bahnNr, kombi, simpleTbNr, bahnTeilDB), start, ziel});
//     if (chip.IsFehlstempel) …
//
// Only Check() decides whether a card is correct, so all windows and tables show the same result.
//
// All times here are competition times. Cards and tables store weekday and time of day, so that a
// stored card stays correct if the zero time changes.
#pragma once

#include "chips/card/ControlCard.h"
#include "data/competition/ChipOptions.h"
#include "data/rules/cards/CardRun.h"
#include "framework/basics/ReservePosten.h"

#include <QList>

class TDataSet;
class TKarteiTable;
class TQVWKDaten;

// A punch on the card, or a placeholder for a missing control, whose CodeZeit is Zeit::Keine.
// CodeTag is the day on the card, even if the time was edited.
struct TTeilnStempel : TStempelRec {
    int PNr = 0; // position of its control in the course, from 1; 0 if there is none
    bool IsFromEarlierRun = false; // such punches belong to no control, see CardRun.h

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

struct TCardTask {
    QList<int> Sollposten;
    int Start = Zeit::Keine;
    int Ziel = Zeit::Keine;
};

class TChipSatz {
public:
    // hiddenCodeMode and maxTeamStempelDiff have no effect.
    TChipSatz(int idNr, TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat, QDate nzDatum,
              int nullzeit, bool absolut, const TChipOptions& chipOptions,
              bool hiddenCodeMode = false, int maxTeamStempelDiff = 0);
    explicit TChipSatz(const TQVWKDaten& wk, int idNr = -1, TWKZeitFormat rptZeitFormat = SSMMSS,
                       bool absolut = false);

    // Keeps only IdNr and the chip options.
    void Clear();
    void Clear(TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat, QDate nzDatum,
               int nullzeit, bool absolut, bool hiddenCodeMode = false, int maxTeamStempelDiff = 0);
    void Clone(const TChipSatz& source) { *this = source; }

    int IdNr; // of the runner; for a card in a log, its RecordIdNr
    int ChipNr = 0;
    int ChipVersion = 0; // see ChipTyp
    QDateTime LeseZeit;
    QDateTime ManuellZeit; // of the last edit by hand; invalid if there is none
    int DazeProdWeek = 0, DazeProdYear = 0;
    TStempelRec ClearStempel, CheckStempel, StartStempel, ZielStempel;
    TTeilnStempelList Stempel; // in the order of the card

    QList<int> Sollposten;
    TReservePostenListe ReservePosten;
    int Start = Zeit::Keine, Ziel = Zeit::Keine; // see SetStartZiel
    bool IsFehlstempel = false;                  // see CheckCode
    TTeilnStempelList FehlendeStempel;           // see CalcErgStempel
    TTeilnStempelList Stempel99;                 // see CheckDaze99

    TChipOptions ChipOptions;
    TWKZeitFormat RptZeitFormat; // for texts

    // --- Times. Special values such as Zeit::Credited stay unchanged ---

    // Converts weekday and time of day into a competition time. If the competition lasts up to 24
    // hours, drops whole days from the result.
    int GetWKZeitsc6(int absTag, int absZeit) const;
    int CalcWKZeitsc6(int nullTag, int nullzeit, int absTag, int absZeit) const;
    // Converts a competition time into day and time of day. The day is 0 for Sunday, 7 for the next
    // Sunday, and -1 if relZeit is no time, such as Zeit::Credited.
    void GetAbsStempelZeitsc6(int relZeit, int& absTag, int& absZeit) const;

    // Sets Start and Ziel. If the chip options take the finish from the card, ignores `ziel`, even
    // if the card has no finish punch of this run.
    void SetStartZiel(int start, int ziel);
    void GetIstStartZiel(int& start, int& ziel) const; // the result of SetStartZiel()
    // Returns whether the card has a finish punch of this run, or one typed by hand.
    bool HasZielStempelOfRun() const;
    // Returns a punch's competition time, computed from its weekday: negative on the day before the
    // race. Assumes that the card's last punch belongs to the race.
    int GetZeitByWeekday(const TStempelRec& punch) const;
    // Returns when the punch was made; invalid if it has no day or time.
    QDateTime GetMoment(const TStempelRec& punch) const;
    // Returns the time of a check punch, moved by a whole day if it is far from the start. A time
    // of an SI card 5, which stores only twelve hours, is moved by half days.
    int adjustCheckPunch(int codeZeit) const;

    // --- Reading from a driver's card. Course, start and finish stay ---

    void ReadFromSIKarte(const TBaseControlCard& card);
    void ReadFromECard(const TBaseControlCard& card);
    // Copies the last punch at a Daze finish code to ZielStempel, unless it already has such a
    // code. Returns whether ZielStempel has changed.
    bool CheckDazeZielStempel();

    // --- The table Chip and the chip logs ---
    //
    // No filter of chipDB may hide the card's records. These functions leave chipDB at the card's
    // first record.

    bool ReadFromDB(TDataSet& chipDB); // clears the card if IdNr has none
    // Like ReadFromDB(), but without a search: chipDB must already be at the card's first record.
    void ReadFromRecords(TDataSet& chipDB);
    // Writes the card without placeholders for missing controls. In a log (isLogDB), adds a new
    // card. Otherwise replaces the runner's card.
    void WriteToDB(TKarteiTable& chipDB, bool isLogDB) const;

    // Compares card numbers and punches. Ignores credited punches and placeholders.
    bool IsEqual(const TChipSatz& other) const;

    // --- The course: see BahnPosten.h ---

    void BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                              TDataSet& bahnTeilDB);
    void AddReservePosten(TDataSet& posReservDB); // replaces the former ones
    static void ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB, QList<int>& posten);
    static void WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten);

    // --- The check ---

    void Check(const TCardTask& task); // calls SetStartZiel() and CheckCode()

    // Matches the punches of this run to the course, and sets their PNr. Prefers the longest match,
    // then the earliest punches. Returns whether no control is missing.
    bool CheckCode();

    // Call CheckCode() before these functions.
    TTeilnStempelList GetMissingPosten() const; // as placeholders
    // Returns the punches of this run at controls outside the course, without repeated ones.
    TTeilnStempelList GetExtraStempel() const;
    void InsertFehlendeCodes(); // adds a placeholder for each missing control
    void IncludeFehlendeCodes() { InsertFehlendeCodes(); }
    void RemoveFehlendeCodes();
    // Replaces Stempel by one entry for each control of the course, and FehlendeStempel by the
    // punches at other controls. Don't store the card afterwards.
    void CalcErgStempel();
    // Marks times before the start or after the finish as not recorded, since they come from wrong
    // clocks.
    void ClearTimesOutsideRun();
    int GetCodeNrZeit(int codeNr) const; // of the first punch that counts, or Zeit::Keine

    // Fills placeholders for missing controls with punches of the runner's second card. Call
    // Check() for both cards first. Returns a text such as "Eingefuegt 4711: 3(45) 4(46)", empty if
    // no punch was copied.
    QString Merge(const TChipSatz& other);

    // Lists in Stempel99 the controls with a low battery, which add a punch with the code 99 to a
    // Daze card. doDelete removes these punches.
    void CheckDaze99(bool doDelete);
    int GetCodeNrCount(int codeNr) const;

    // --- Texts of the entries of Stempel; functions with "Fehl" refer to FehlendeStempel ---

    QString CodeNrStr(int index) const;
    QString CodeNrStrPNr(int index) const; // "3(45)"
    QString CodeZeitStr(int index) const;
    QString FehlCodeNrStr(int index) const;
    QString FehlZeitStr(int index) const;
    QString StempelZeitStr(int zeit) const;
    QString LoadExportXMLV3() const; // a SplitTime for each entry of Stempel

private:
    void ClearCard();
    TStempelRec ToWKZeit(TStempelRec punch) const;
    TCardRun BuildCardRun() const;
    TStempelRec ToStored(TStempelRec punch) const;
    bool IsPunchOf(const TStempelRec& punch, int sollCodeNr) const;
    bool IsCurrentRunPunchOf(const TTeilnStempel& punch, int sollCodeNr) const;
    bool IsDaze() const { return ChipVersion == ChipTyp::Daze; }
    bool IsNoControl(int codeNr) const;
    void MoveCreditedPunchesIntoPlace();

    TWKZeitFormat calcZeitFormat_;
    int nullTag_;
    int nullzeit_;
    bool absolut_;
};

// Returns whether the runner's card was read. If so, its first record becomes chipDB's current one.
bool IsChipRead(int idNr, TDataSet& chipDB);
void DeleteChipOfLaeufer(int idNr, TDataSet& chipDB); // all records of the card
