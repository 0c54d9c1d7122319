// Teams and runners from the lines of imports. What is refused raises ERejected (ImportLine.h).
#pragma once

#include "data/export/QVExportCSV.h"
#include "data/rules/XtraLNr.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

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
constexpr int Bezahlt = 31;   // "X", in lines from XML the amount
constexpr int EntryTime = 32; // only in lines from XML
constexpr int FirstRunnerCSV = 32;
constexpr int FirstRunnerXML = 33;
} // namespace TeamFeld

// --- Teams ---

// A new team with its defaults, or the one that the table stands on.
void EditOrAppendTeam(TKarteiTable& teilnDB, bool isNew);
void PostTeam(TKarteiTable& teilnDB);
// The class that its line names; katDB stands on it.
std::optional<int> FindKatOfTeam(TDataSet& katDB, const TImportLine& line);
QString TeamText(TDataSet& teilnDB, TDataSet& clubDB); // "12 OLG Altdorf 1", for protocols
// Into the record being edited: all that an entry states, but for club, class and fee. Payments are
// made at the desk, and no file takes one back.
void SetTeamFields(TDataSet& teilnDB, const TImportLine& line);

// --- Runners ---

// The fields of a runner, CSVColumnsPerRunner in every layout that has them.
struct TRunnerFields {
    static constexpr int FamilyField = 3; // behind the first field
    static constexpr int CardField = 11;  // and then whether it is rented
    TRunnerFields() = default;
    TRunnerFields(const TImportLine& line, int first);

    bool IsMissing = false; // no runner: the line has no more of them
    int Leg = -1;       // -1 when it can't be read
    int XtraNr = 0;     // 0 for the leg's own runner
    int LNr() const { return XtraNr > 0 ? XtraLNr(Leg, XtraNr) : Leg; }
    QString Name, Vorname;
    bool IsFromOwnExport = false; // from the program's own file
    // None: not stated.
    std::optional<QString> DBIdNr, IOFIdNr;
    std::optional<int> Jgg, ChipNr; // -1: nothing, or unreadable
    std::optional<bool> Maennlich, MietChip;
    QString Start, Ziel, Zeit, NCKen; // as they are written
    bool HasOnlyChanges = false;      // only what is new since the last list
};

std::vector<TRunnerFields> RunnersOf(const TImportLine& line, int first);

QString PersonText(const TDataSet& teilnStDB); // "Meier Anna"

// What the protocols call changes of the desk that a list from elsewhere doesn't take back.
constexpr char KeptDeskChangeText[] = "hier geaendert, bleibt";

// That the runner whom teilnStDB stands on keeps his card, though the file has that one.
constexpr char KeptRentedChipText[] =
    "Gemieteter Chip steht noch hier, die Datei hat einen anderen";
constexpr char KeptReadChipText[] = "Gelesener Chip bleibt, die Datei hat einen anderen";
void LogKeptChip(const TDataSet& teilnStDB, int chipNr, const char* reason,
                 IImportProtokoll& protokoll);

// The card that was read for the runner whom teilnStDB stands on gets his chip number, if he has
// one.
void UpdateChipNr(TKarteiTable& chipDB, const TKarteiTable& teilnStDB);

// --- Afterwards. In rising order; a number that n records have is there n - 1 times ---

QStringList Duplicates(std::vector<int> numbers); // of those above 0
QStringList DuplicateStartNrs(TDataSet& teilnDB);
QStringList DuplicateChipNrs(TDataSet& teilnStDB);
