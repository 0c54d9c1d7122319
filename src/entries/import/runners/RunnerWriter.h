// Writes the runners of a team's line into the team that is here. Each one is told with the place
// that is his by now: see RunnerPlaces.h.
//
//     TRunnerWriter writer(katDB, teilnDB, teilnStDB, staffeln, adressen, protokoll, team,
//                          runners);
//     for (const TPlacedRunner& runner : writer.Place(former)) writer.Write(runner);
#pragma once

#include "entries/import/clubs/AdressWechsel.h"
#include "entries/import/runners/RunnerPlaces.h"

#include <map>

struct TPlacedRunner {
    TRunnerFields Fields;                // with his place in the team
    int ListLNr;                         // the one that he has in the list
    std::optional<TRunnerFields> Former; // what the list had said of him before: only news count
};

class TRunnerWriter {
public:
    // Of the team that teilnDB stands on; katDB stands on its class. teilnStDB is in the order
    // TeilnSt::ByStLNr, and shows only this team as long as the writer exists. runners are all of
    // the team's line; they outlive the writer. The protocol names the changes in a team that was
    // there: team is what people call it. Empty: a new one.
    TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                  TStaffelTables& staffeln, TAdressWechsel& adressen, IImportProtokoll& protokoll,
                  const QString& team, std::span<const TRunnerFields> runners);
    ~TRunnerWriter();
    TRunnerWriter(const TRunnerWriter&) = delete;

    // Comes before the first of them is written. former is the team's last line; without it all
    // counts. The team gets the order of the list if that is new, else it keeps its own. It gets
    // the runner records that the class asks for; those who are one too many, as when the file has
    // put the team into another class, go with all that hangs on them.
    std::vector<TPlacedRunner> Place(std::optional<std::vector<TRunnerFields>> former);

    // The table stands on him afterwards. True when his record had to be made, and none when there
    // was nothing to write: then the protocol has what is otherwise here.
    std::optional<bool> Write(const TPlacedRunner& runner);
    // The table stands on him afterwards. False when the team doesn't have him any more.
    bool FindHim(const TPlacedRunner& runner);

private:
    TTeamPlaces PutInOrder(const std::optional<std::vector<TRunnerSigns>>& former);
    void Reorder(TTeamPlaces& places, const std::vector<TRunnerSigns>& here);
    void Swap(int lNr, int other);
    void AdjustLaeufer();
    int LastLeg() const;
    bool HasXtras(int leg) const;

    bool WriteFields(const TRunnerFields& runner);
    void SetFields(const TRunnerFields& runner);
    bool IsHere(const TRunnerFields& runner) const; // he, where the table stands
    void SetChip(const TRunnerFields& runner, bool isSame, bool replaces);

    void NoteLeaving(const std::vector<TRunnerSigns>& former);
    void TellMissing(const std::vector<TRunnerSigns>& former,
                     const std::vector<TPlacedRunner>& placed);
    void TellLeg(const TPlacedRunner& runner);
    void TellKept(const TPlacedRunner& runner);
    void TellGoneChip(const TPlacedRunner& runner);
    void Tell(const char* kind, const char* what, const QString& item); // of the one it stands on
    void Tell(int lNr, const char* kind, const char* what, const QString& item);

    TDataSet& katDB_;
    TKarteiTable& teilnStDB_;
    TStaffelTables& staffeln_;
    TAdressWechsel& adressen_;
    IImportProtokoll& protokoll_;
    const int team_;
    const QString teamText_;
    const std::span<const TRunnerFields> runners_;
    const std::vector<TRunnerSigns> signs_; // theirs
    std::map<int, int> stoodOn_;            // by LNr: where he was before the team got its order
    std::set<int> saidChips_;               // that the last line had
};
