// A record of the table FinishLog: a time that was taken at the finish, the finish punch of a card,
// or both, with the team and leg they belong to.
#pragma once

#include "framework/basics/WKZeit.h"

#include <optional>
#include <vector>

class TDataSet;

// Bits of ChipCnt. The first three are the source of the time. A row without them was made for a
// punch.
namespace LogFlag {
constexpr int Device = 0x1;
constexpr int PCUhr = 0x4;
constexpr int Typed = 0x10;
constexpr int Measured = Device | PCUhr | Typed;
constexpr int Merged = 0x80;          // the program has matched time and punch
constexpr int Numbered = 0x100;       // the time came with its bib number
constexpr int Corrected = 0x200;      // by hand
constexpr int Sent = 0x400;           // the receiver PC has the row as it is now
constexpr int PunchFarAway = 0x800;   // the punch of the typed runner is a minute or more away
constexpr int WasNotStarted = 0x1000; // the runner was "N Ang" (not started) before he got the time
constexpr int Guessed = 0x2000;       // time and punch probably belong together
constexpr int FromCard = 0x4000;      // the punch is known from the read card only
} // namespace LogFlag

// Values of FCode. GetZeitnahmeFehlerTextQV() returns their texts.
namespace LogFehler {
constexpr int Unchecked = -1;
constexpr int None = 0;
constexpr int UnknownStartNr = 1;
constexpr int BeforeStart = 2;
constexpr int UnknownChip = 4;
constexpr int UnknownLeg = 5;
constexpr int XtraOpen = 6; // the leg has extra runners, and nobody has chosen one yet
} // namespace LogFehler

// Returns whether the finish is before the last control or long after it. Both times must count
// from the same moment.
bool IsZielFarFromLastPosten(int ziel, int lastPostenZeit);
constexpr char FarFromLastPostenText[] = "Passt nicht zum letzten Posten";

// Values of ZTyp.
namespace LogTyp {
constexpr int Start = 1;
constexpr int Ziel = 9;
} // namespace LogTyp

// Who has assigned a time to its runner, in the order of reliability. An assignment by a person is
// final.
enum class TAssignedBy { Nobody, Guess, Device, Person };

// The runner and the punch that are assigned to a time. A correction can move both to another time.
// Numbers are -1 if there is none.
struct TLogAssignment {
    int StartNr = -1;
    int LNr = -1; // 200 if the runner of leg 2 isn't chosen yet
    int ChipNr = -1;
    int CodeNr = -1;
    int ChipStempel = Zeit::Keine; // time of day and day, as the device sent them
    std::optional<int> ChipStempelTag = {};
    QDateTime StempelLesezeit = {}; // when the punch came to a PC, by the folder's clock

    bool IsAssigned() const { return StartNr > 0 || ChipNr > 0; }
    void SetPunch(const TLogAssignment& other) { // keeps the runner
        CodeNr = other.CodeNr;
        ChipStempel = other.ChipStempel;
        ChipStempelTag = other.ChipStempelTag;
        StempelLesezeit = other.StempelLesezeit;
    }
    bool operator==(const TLogAssignment&) const = default;
};

struct TLogRow : TLogAssignment {
    int IdNr = 0;
    int Zeit = Zeit::Keine; // with the precision of the device
    int ZTyp = LogTyp::Ziel;
    int ChipCnt = 0;
    int FCode = LogFehler::Unchecked;
    QDateTime Lesezeit = {}; // when the time came to a PC; rows of older versions may have none

    bool HasZeit() const { return Zeit < Zeit::Keine; }
    // Returns false if the time was computed from the punch.
    bool IsMeasured() const { return HasZeit() && ChipCnt & LogFlag::Measured; }
    TAssignedBy AssignedBy() const; // also Person if a person has removed the runner
    bool LacksNumber() const { return HasZeit() && ChipCnt & LogFlag::PCUhr && StartNr <= 0; }
    bool HasSameTimeAndRunner(const TLogRow& other) const;
    bool IsOfRunner(const TLogRow& other) const {
        return StartNr > 0 && StartNr == other.StartNr && LNr == other.LNr;
    }
    bool operator==(const TLogRow&) const = default;
    static constexpr int Near = 2 * Zeit::Sekunde;
    // Returns whether the two runners may have punched in another order than they finished.
    bool MayHaveSwappedRunnersWith(const TLogRow& other) const;
    TLogAssignment& Assignment() { return *this; }

    static TLogRow ReadFrom(const TDataSet& finishLogDB); // the current record
    static std::vector<TLogRow> ReadAll(TDataSet& finishLogDB);
    // Writes all fields but IdNr to the record being edited. An invalid Lesezeit isn't written.
    void WriteTo(TDataSet& finishLogDB) const;
};
