// Teams and runners from the lines of imports. What is refused raises ERejected (ImportLine.h).
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <map>

// The fields of a team's line in the layout "QV0001_V12". Files and services rely on their places.
namespace TeamFeld {
constexpr int StartNr = 2;
constexpr int EntryIdNr = 3;
constexpr int StBez = 4;
constexpr int StBlock = 5;
constexpr int AKKen = 6;
constexpr int Start = 7;
constexpr int Zeit = 8;
constexpr int GutZeit = 11;
constexpr int StrafZeit = 12;
constexpr int NCKommentar = 13;
constexpr int ClubNr = 14;
constexpr int ClubTexts = 15; // Abk, Ort, Nat, ClubOrt, Region
constexpr int ClubTextCount = 5;
constexpr int KatNr = 20;
constexpr int KatKurz = 21;
constexpr int KatLang = 22;
constexpr int AnzL = 23;
constexpr int Num1 = 24;  // and two more
constexpr int Text1 = 27; // and two more
constexpr int Startgeld = 30;
constexpr int Bezahlt = 31;
constexpr int EntryTime = 32; // only in lines from XML
constexpr int FirstRunnerCSV = 32;
constexpr int FirstRunnerXML = 33;
} // namespace TeamFeld

// --- Teams ---

// By its number when that is above 0, else by its short name in any letter case.
bool LocateKat(TDataSet& katDB, int katNr, const QString& katKurz);

// Goes to the team with this number in identField, Teiln::StartNr or Teiln::EntryIdNr; false when
// there is none. Refuses a number below 1, one that several teams have, and with mustExist one that
// none has. Teams of additional chips don't count. The table is in its primary order afterwards.
bool FindTeam(TKarteiTable& teilnDB, const QString& identField, int number, bool mustExist);

enum TTeamTarget { ttNew, ttFound, ttUntouched };
// What the action does with the team of the line; the table stands on one that is there.
TTeamTarget FindTeamFor(TKarteiTable& teilnDB, const TImportHandler& settings,
                        const TImportLine& line);

// A new team with its defaults, or the one that the table stands on.
void EditTeam(TKarteiTable& teilnDB, bool isNew);
void PostTeam(TKarteiTable& teilnDB);
// Into the record being edited: all that an entry says, but for club and class.
// With onlyGiven an empty field clears nothing: XML knows no drawn start numbers or blocks.
void SetTeamFields(TDataSet& teilnDB, const TImportLine& line, bool onlyGiven = false);

// --- Runners ---

// The fifteen fields of a runner, in every layout that has them.
struct TRunnerFields {
    static constexpr int Count = 15;
    TRunnerFields(const TImportLine& line, int first);

    bool IsEnd; // no runner: the line has no more of them
    int Leg;    // -1 when it can't be read
    int XtraNr; // 0 for the leg's own runner
    QString Name, Vorname, DBIdNr, IOFIdNr;
    int Jgg, ChipNr; // -1: none
    bool Maennlich, MietChip;
    QString Start, Ziel, Zeit, NCKen; // as they are written
};

// Writes the runners of the team that teilnDB stands on; katDB stands on its class. teilnStDB is in
// the order TeilnSt::ByStLNr, and shows only this team as long as the writer exists.
class TRunnerWriter {
public:
    // Makes the team's runner records match its class.
    TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB);
    // Makes the extra runners that are missing below those that were written.
    ~TRunnerWriter();
    TRunnerWriter(const TRunnerWriter&) = delete;

    // The table stands on him afterwards. True when his record had to be made.
    // With onlyGiven the same person keeps what the line leaves out: XML knows no cards that were
    // handed out since.
    bool Write(const TRunnerFields& runner, bool onlyGiven = false);

private:
    void SetFields(const TRunnerFields& runner, bool onlyGiven);

    TDataSet& katDB_;
    TKarteiTable& teilnStDB_;
    const int team_;
    std::map<int, int> highestXtra_; // by leg
};

// The card that was read for the runner whom teilnStDB stands on gets his chip number, if he has
// one.
void UpdateChipNr(TKarteiTable& chipDB, const TDataSet& teilnStDB);

// --- Afterwards. In rising order; a number that n records have is there n - 1 times ---

QStringList Duplicates(std::vector<int> numbers); // of those above 0
QStringList DuplicateStartNrs(TDataSet& teilnDB);
QStringList DuplicateChipNrs(TDataSet& teilnStDB);
