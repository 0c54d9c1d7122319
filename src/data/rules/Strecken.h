// The runners of a team: one for each leg of the class, and extra runners, who run the same leg
// outside the team's result. Extra runner j of leg i has the LNr i * 100 + j.
//
// The team's record has the result of each leg (Ziel, NCKen), which is that of the runner who
// counts. An extra runner's result is in the runner's own record. If the leg allows extra runners,
// the runner who counts has an extra runner's record too. It keeps the result if another runner
// counts later.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <vector>

// Creates and deletes runner records so that the team matches its class. katDB must be on the
// class, and teilnDB on the team. Ignores errors.
void MatchRunnersToClass(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB);
// Deletes all runners of a team that is about to be deleted. If it throws, the runners still exist,
// and the team must not be deleted.
void DeleteRunners(TDataSet& teilnDB, TKarteiTable& teilnStDB);

// Appends a runner with default values to the team. Post it with PostWithNewIdNr(), which gives it
// a number.
void AppendTeilnSt(TKarteiTable& teilnStDB, int team, int lNr);

// Returns whether the place in the team is empty: no card, no first name, and the name "N.N.".
bool IsNobodyEntered(const QString& name, const QString& vorname, int chipNr);
bool TeilnStLeer(const TDataSet& teilnStDB);

// Copies the runner of leg lNr1 to leg lNr2, or swaps the two runners. The table must show one
// team's runners only. Courses, calculated starts and read cards stay with the legs. If it throws,
// nothing has changed.
void CopyTeilnStRec(TKarteiTable& teilnStDB, int lNr1, int lNr2, bool doSwap, bool doSwapChipNr);

// Creates the missing extra runners of leg orgLNr up to maxXtraLNr. Extra runners without a course
// get that of the leg's own runner. The table must show one team's runners only.
void CheckXtras(TKarteiTable& teilnStDB, int orgLNr, int maxXtraLNr);

// --- One person in two records ---

// Identifies a person by name and card. A runner who has two records on a leg has the same key in
// both. A change must be made in both records:
//
//     const TPersonKey former(teilnStDB);
//     … change the runner's record, and post it
//     UpdateDuplicateRecord(former, teilnStDB, &chipDB);
//
// Empty places have equal keys too, but aren't the same person.
struct TPersonKey {
    explicit TPersonKey(const TDataSet& teilnStDB);
    TPersonKey(QString name, QString vorname, int chipNr)
        : Name(std::move(name)), Vorname(std::move(vorname)), ChipNr(std::max(0, chipNr)) {}
    static TPersonKey BeforeEdit(const TDataSet& teilnStDB); // the key before the edit

    bool IsNobody() const;
    bool operator==(const TPersonKey& other) const;

    QString Name, Vorname;
    int ChipNr; // 0 is none
};

// Moves from one record of a runner to the other: from the leg's own record to the extra runner's
// record that keeps the result, or back. Returns false if the runner has only one record. The table
// may be on any record then.
bool LocateDuplicateRecord(TDataSet& teilnStDB);
// Sets the field in the current record of teilnStDB and, if the runner has two records, in both.
void SetInRecordAndDuplicate(TKarteiTable& teilnStDB, const QString& field, const QVariant& value);

// Copies the current runner's data to the second record, which still has the key `former`. Results
// aren't copied: see LegResult.h. If chipDB is given, the read card is copied too, or deleted there
// if the runner has none. Call this within a transaction. Returns false if the runner has only one
// record.
bool UpdateDuplicateRecord(const TPersonKey& former, const TKarteiTable& teilnStDB,
                           const TKarteiTable* chipDB);

// --- After a new result. The tables must be on the runner and the team, and stay there. katDB
// moves to the team's class ---

// Copies the result of the leg's own runner to an extra runner's record, which keeps it if another
// runner counts for the team later.
void CheckXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// Makes the extra runner the one who counts for the team, with finish and read card. An extra
// runner's record keeps the result of the runner who counted before, and that runner's taken times.
// Returns the IdNr of this record, or -1 if there was no such runner. If it throws, nothing has
// changed.
int InsertXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// Copies the current runner's data to the runner's second record, which still has the former card
// number altChipNr and is equal otherwise. Without chipDB read cards stay as they are.
void UpdateXtraChip(const QVariant& altChipNr, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                    TDataSet& katDB, TKarteiTable* chipDB, bool deleteChip);

// --- The runners as lists print them ---

struct TTeilnStZeile {
    int IdNr;
    int LNr;
    int LNrSort; // leg 3: 300, its extra runners 301, 302 …
    int Order;   // position on the leg: 1 for its own runner, from 2 for extra runners
};
using TTeilnStListe = std::vector<TTeilnStZeile>;

// Returns the runners of the one team that the table shows, sorted by leg. Leaves out empty places
// if the leg has another runner, and the second record of a runner who has two on a leg.
//
// With isVakant all runners of a vacant start place are returned. Their maps are printed, since the
// team that takes the place may bring extra runners.
TTeilnStListe SortTeilnstDB(TDataSet& teilnStDB, bool isVakant = false);
// Returns the runners of each team as lists print them, by team number, in one pass over the table.
// For isVakant see SortTeilnstDB.
std::map<int, TTeilnStListe>
SortedRunnersByTeam(TDataSet& teilnStDB, const std::function<bool(int team)>& isVakant = {});

// Returns the text of an error code of the finish log, including those that only relays have.
QString GetZeitnahmeFehlerTextQV(int fCode);
