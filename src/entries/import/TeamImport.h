// Reads teams and runners from imported lines and writes them, or throws ERejected (ImportLine.h).
#pragma once

#include "data/export/QVExportCSV.h"
#include "data/rules/XtraLNr.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

// Fields of a team's line in the layout "QV0001_V12", on which files and online services rely.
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
constexpr int Num1 = 24;  // followed by Num2 and Num3
constexpr int Text1 = 27; // followed by Text2 and Text3
constexpr int Startgeld = 30;
constexpr int Bezahlt = 31;   // "X", or in lines from XML the paid amount
constexpr int EntryTime = 32; // only in lines from XML
constexpr int FirstRunnerCSV = 32;
constexpr int FirstRunnerXML = 33;
} // namespace TeamFeld

// --- Teams ---

void EditOrAppendTeam(TKarteiTable& teilnDB, bool isNew);
void PostTeam(TKarteiTable& teilnDB);
// Finds the class of a team's line, makes it katDB's current record, and returns its number.
std::optional<int> LocateKatOfTeam(TDataSet& katDB, const TImportLine& line);
QString TeamText(TDataSet& teilnDB, TDataSet& clubDB); // "12 OLG Altdorf 1", for protocols
// Writes all fields except club, class and fee into the record being edited. Never removes the mark
// for a paid fee.
void SetStatedTeamFields(TDataSet& teilnDB, const TImportLine& line);

// --- Runners ---

// The values of a runner in a line. They take CSVColumnsPerRunner fields in all layouts.
struct TRunnerFields {
    static constexpr int FamilyField = 3; // surname, counted from the first field
    static constexpr int CardField = 11;  // the next field says whether the card is rented
    TRunnerFields() = default;
    TRunnerFields(const TImportLine& line, int first);

    bool IsMissing = false; // no runner in these fields
    int Leg = -1;           // -1 if it can't be read
    int XtraNr = 0;         // 0 if he isn't an extra runner
    int LNr() const { return XtraNr > 0 ? XtraLNr(Leg, XtraNr) : Leg; }
    QString Name, Vorname;
    bool IsFromOwnExport = false;
    // std::nullopt if the line lacks the value.
    std::optional<QString> DBIdNr, IOFIdNr;
    std::optional<int> Jgg, ChipNr; // -1 if empty or unreadable
    std::optional<bool> Maennlich, MietChip;
    QString Start, Ziel, Zeit, NCKen; // as written in the file
    bool HasOnlyChanges = false;      // only values that are new since the last list
};

// Returns the runners of a team's line. In a list of this program, skips runners whose cells are
// empty, and ignores notes behind the columns of all CSVRunnersPerTeam runners. Lines of other
// programs end at the first missing runner.
std::vector<TRunnerFields> RunnersOf(const TImportLine& line, int firstField);

// Returns a text like "Meier Anna, Chip-Nr. 501", without a part that is missing.
QString NameAndChipNr(const TRunnerFields& runner, std::optional<int> chipNr);

QString LastAndFirstName(const TDataSet& teilnStDB); // "Meier Anna"

// Protocol text for a value that the import keeps, since users have changed it in this program.
constexpr char KeptDeskChangeText[] = "hier geaendert, bleibt";

// LogKeptChip() logs that teilnStDB's current runner keeps his card, for one of these reasons.
constexpr char KeptRentedChipText[] =
    "Gemieteter Chip steht noch hier, die Datei hat einen anderen";
constexpr char KeptReadChipText[] = "Gelesener Chip bleibt, die Datei hat einen anderen";
void LogKeptChip(const TDataSet& teilnStDB, int rejectedChipNr, const char* reason,
                 IImportProtokoll& protokoll);

// Copies the card number of teilnStDB's current runner, if he has one, to all his records in
// chipDB.
void UpdateChipNr(TKarteiTable& chipDB, const TKarteiTable& teilnStDB);

// --- After the import ---

// Return duplicate numbers in ascending order, each n - 1 times if n records have it.
QStringList Duplicates(std::vector<int> numbers); // ignores numbers below 1
QStringList DuplicateStartNrs(TDataSet& teilnDB);
QStringList DuplicateChipNrs(TDataSet& teilnStDB);
