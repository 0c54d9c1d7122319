// Reads teams and runners from imported lines and writes them. Throws ERejected (ImportLine.h) for
// a line that can't be imported.
#pragma once

#include "data/export/QVExportCSV.h"
#include "data/rules/XtraLNr.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

// The field numbers in a team's line of the layout "QV0001_V12". Files and online services rely on
// them.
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

// Appends a new team with its defaults, or edits the current record.
void EditOrAppendTeam(TKarteiTable& teilnDB, bool isNew);
void PostTeam(TKarteiTable& teilnDB);
// Finds the class that a team's line names, and makes it katDB's current record.
std::optional<int> FindKatOfTeam(TDataSet& katDB, const TImportLine& line);
QString TeamText(TDataSet& teilnDB, TDataSet& clubDB); // "12 OLG Altdorf 1", for protocols
// Writes all fields of an entry into the record being edited, except club, class and fee. Never
// removes the mark for a paid fee, since teams pay on site.
void SetTeamFields(TDataSet& teilnDB, const TImportLine& line);

// --- Runners ---

// The fields of a runner. Each runner has CSVColumnsPerRunner columns in all layouts.
struct TRunnerFields {
    static constexpr int FamilyField = 3; // surname, counted from the runner's first field
    static constexpr int CardField = 11;  // card; the next field says whether it is rented
    TRunnerFields() = default;
    TRunnerFields(const TImportLine& line, int first);

    bool IsMissing = false; // the line contains no further runner
    int Leg = -1;           // -1 if it can't be read
    int XtraNr = 0;         // 0 if he isn't an extra runner
    int LNr() const { return XtraNr > 0 ? XtraLNr(Leg, XtraNr) : Leg; }
    QString Name, Vorname;
    bool IsFromOwnExport = false; // from the program's own file
    // std::nullopt if the line doesn't contain the value.
    std::optional<QString> DBIdNr, IOFIdNr;
    std::optional<int> Jgg, ChipNr; // -1 if empty or unreadable
    std::optional<bool> Maennlich, MietChip;
    QString Start, Ziel, Zeit, NCKen; // as written in the file
    bool HasOnlyChanges = false;      // only values that are new since the last list
};

std::vector<TRunnerFields> RunnersOf(const TImportLine& line, int first);

QString PersonText(const TDataSet& teilnStDB); // "Meier Anna"

// Reported if a value was changed here, and the list of another program therefore doesn't replace
// it.
constexpr char KeptDeskChangeText[] = "hier geaendert, bleibt";

// Reasons for LogKeptChip(). It reports that teilnStDB's current runner keeps his card, although
// the file has another one (`chipNr`).
constexpr char KeptRentedChipText[] =
    "Gemieteter Chip steht noch hier, die Datei hat einen anderen";
constexpr char KeptReadChipText[] = "Gelesener Chip bleibt, die Datei hat einen anderen";
void LogKeptChip(const TDataSet& teilnStDB, int chipNr, const char* reason,
                 IImportProtokoll& protokoll);

// Assigns the card number of teilnStDB's current runner to the card that was read for him. Does
// nothing if he has no card number.
void UpdateChipNr(TKarteiTable& chipDB, const TKarteiTable& teilnStDB);

// --- After the import. Results are in ascending order. A number that n records have is returned n
// - 1 times ---

QStringList Duplicates(std::vector<int> numbers); // ignores numbers below 1
QStringList DuplicateStartNrs(TDataSet& teilnDB);
QStringList DuplicateChipNrs(TDataSet& teilnStDB);
