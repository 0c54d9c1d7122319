// A record of the table FinishLog: a time that was taken at the finish, the finish punch of a card,
// or both, with the team and leg they belong to.
#pragma once

#include "framework/basics/WKZeit.h"

#include <optional>
#include <vector>

class TDataSet;

// Bits of ChipCnt. A row that has none of the first three was made for a punch.
namespace LogFlag {
constexpr int Device = 0x1;
constexpr int PCUhr = 0x4;
constexpr int Typed = 0x10;
constexpr int Taken = Device | PCUhr | Typed;
constexpr int Merged = 0x80;      // time and punch found each other
constexpr int Numbered = 0x100;   // the time came with its start number
constexpr int Corrected = 0x200;  // by hand
constexpr int Sent = 0x400;       // as it is now, to the receiver PC
constexpr int Late = 0x800;       // the typed number's runner punched too late for that time
constexpr int WasAbsent = 0x1000; // its runner was "N Ang" until he got it
constexpr int Guessed = 0x2000;   // time and punch are likely to belong together, and no more
constexpr int OfCard = 0x4000;    // the punch is known from the read card only
} // namespace LogFlag

// FCode; the texts are those of GetZeitnahmeFehlerTextQV.
namespace LogFehler {
constexpr int Unchecked = -1;
constexpr int None = 0;
constexpr int StartNr = 1;
constexpr int BeforeStart = 2;
constexpr int Chip = 4;
constexpr int Leg = 5;
constexpr int XtraOpen = 6; // the leg has extra runners, and nobody has said who it was
} // namespace LogFehler

// Nobody finishes before his last control, nor long after it. Both are times of day.
bool IsBesideCard(int ziel, int lastControl);
constexpr char BesideCardText[] = "Passt nicht zum letzten Posten";

// ZTyp.
namespace LogTyp {
constexpr int Start = 1;
constexpr int Ziel = 9;
} // namespace LogTyp

// Who says whose a time is; the later ones know better. Whoever reads the log asks this first. What
// people have said holds, and a guess doesn't mean that somebody is back.
enum class TSaidBy { Nobody, Guess, Device, Person };

// Who it was: what corrections move from one time to another. Numbers are -1 where there is none.
struct TLogAssignment {
    int StartNr = -1;
    int LNr = -1; // the runner's; 200 while it is open which of the runners of leg 2 it was
    int ChipNr = -1;
    int CodeNr = -1;
    int ChipStempel = Zeit::Keine; // time of day and day as the device gave them
    std::optional<int> ChipStempelTag = {};
    QDateTime StempelLesezeit = {}; // when the punch came to a PC, by the folder's clock

    bool IsAssigned() const { return StartNr > 0 || ChipNr > 0; }
    void SetPunch(const TLogAssignment& other) { // whose it is stays
        CodeNr = other.CodeNr;
        ChipStempel = other.ChipStempel;
        ChipStempelTag = other.ChipStempelTag;
        StempelLesezeit = other.StempelLesezeit;
    }
    bool operator==(const TLogAssignment&) const = default;
};

struct TLogRow : TLogAssignment {
    int IdNr = 0;
    int Zeit = Zeit::Keine; // as exactly as it was taken
    int ZTyp = LogTyp::Ziel;
    int ChipCnt = 0;
    int FCode = LogFehler::Unchecked;
    QDateTime Lesezeit = {}; // the same for the time; rows of older versions may have none

    bool HasZeit() const { return Zeit < Zeit::Keine; }
    // Else it was worked out from the punch.
    bool IsTaken() const { return HasZeit() && ChipCnt & LogFlag::Taken; }
    TSaidBy SaidBy() const; // Person also for a time that is nobody's
    bool LacksNumber() const { return HasZeit() && ChipCnt & LogFlag::PCUhr && StartNr <= 0; }
    // The same time and the same person. Checks, sending and a second punch don't matter.
    bool IsSameAs(const TLogRow& other) const;
    bool IsOfRunner(const TLogRow& other) const {
        return StartNr > 0 && StartNr == other.StartNr && LNr == other.LNr;
    }
    bool operator==(const TLogRow&) const = default;
    // Devices have found both their punches, and the times are near: they may have changed places
    // on their way from the line to the station.
    static constexpr int Near = 2 * Zeit::Sekunde;
    bool CameInWith(const TLogRow& other) const;
    TLogAssignment& Assignment() { return *this; }

    static TLogRow Of(const TDataSet& finishLogDB); // its active record
    static std::vector<TLogRow> AllOf(TDataSet& finishLogDB);
    // Into the record being edited; all but IdNr, and Lesezeit only if there is one.
    void Put(TDataSet& finishLogDB) const;
};
