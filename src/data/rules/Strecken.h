// The runners of a team: one for each leg, and extra runners on some legs. Extra runner j of leg i
// has the LNr i * 100 + j.
//
// Only the best runner of a leg counts for the team (XtraWertung.h). He is the leg's regular
// runner, and his result is in the team's record. An extra runner's result is in his own record. On
// a leg with extra runners, the regular runner has a second record as an extra runner.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <vector>

// Creates and deletes runners so that the team matches its class. katDB must be on the class,
// teilnDB on the team. Ignores errors.
void AdjustRunnerCountToKat(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB);
// Call this before deleting the team. If it throws, keep the team.
void DeleteRunnersOfTeam(TDataSet& teilnDB, TKarteiTable& teilnStDB);

// Appends a runner with default values. Post the record with PostWithNewIdNr().
void AppendUnpostedTeilnSt(TKarteiTable& teilnStDB, int team, int lNr);

// Returns whether the place in the team is empty: no card, no first name, and the name "N.N.".
bool IsNobodyEntered(const QString& name, const QString& vorname, int chipNr);
bool TeilnStLeer(const TDataSet& teilnStDB);

// Copies the runner of leg lNr1 to leg lNr2, or swaps the two. Courses, calculated starts and read
// cards stay with the legs. The table must show only one team. If it throws, nothing has changed.
void CopyTeilnStRec(TKarteiTable& teilnStDB, int lNr1, int lNr2, bool doSwap, bool doSwapChipNr);

// Creates the missing extra runners of leg orgLNr up to maxXtraLNr. Extra runners without a course
// get that of the leg's regular runner. The table must show only one team.
void CheckXtras(TKarteiTable& teilnStDB, int orgLNr, int maxXtraLNr);

// --- One person in two records ---

// Identifies a person by name and card. A runner with two records on a leg has the same key in
// both. Changes must be made in both:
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

// A runner may have two records on a leg, as regular and as extra runner. Moves from one record to
// the other. Returns false if there is only one record.
bool LocateDuplicateRecord(TDataSet& teilnStDB);
void StoreInBothRecords(TKarteiTable& teilnStDB, const QString& field, const QVariant& value);

// Call this after changing a runner's record, in the same transaction. If he is both regular and
// extra runner, copies all fields but the result to his other record, and with chipDB also the read
// card. `former` is his key before the change. Returns false if he has only one record.
bool UpdateDuplicateRecord(const TPersonKey& former, const TKarteiTable& teilnStDB,
                           const TKarteiTable* chipDB);

// --- After a new result ---

// For the functions below, the runner and his team must be the current records of their tables.
// katDB moves to the team's class.

// If the leg allows extra runners, copies the regular runner's result to his second record, as an
// extra runner. So the result isn't lost if another runner counts for the team later. Creates the
// second record if it is missing.
void CheckXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// Makes the current extra runner count for the team, with his finish and read card. The leg's
// former runner becomes an extra runner, and keeps his result and measured times. Returns the
// former runner's new IdNr, or -1 if there is none. If this throws, nothing has changed.
int InsertXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// Call this after the current runner's card number has changed from altChipNr. If he is both
// regular and extra runner, copies the new number to his other record.
//
// If chipDB is set, also copies his read card to the other record. If deleteChip is set too,
// deletes the other record's read card instead.
void UpdateXtraChip(const QVariant& altChipNr, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                    TDataSet& katDB, TKarteiTable* chipDB, bool deleteChip);

// --- The runners as lists print them ---

struct TTeilnStZeile {
    int IdNr;
    int LNr;
    int LNrSort; // leg 3: 300, its extra runners 301, 302 …
    int Order;   // position on the leg: 1 for its regular runner, from 2 for extra runners
};
using TTeilnStListe = std::vector<TTeilnStZeile>;

// Returns the runners whom lists print, sorted by leg. The table must show only one team.
//
// For a vacant team, set listsEmptyXtraPlaces to include empty places for extra runners. These
// places need maps, since another team may take the start place.
TTeilnStListe SortTeilnstDB(TDataSet& teilnStDB, bool listsEmptyXtraPlaces = false);
// Returns each team's runners, sorted as by SortTeilnstDB().
std::map<int, TTeilnStListe>
SortedRunnersByTeam(TDataSet& teilnStDB,
                    const std::function<bool(int team)>& listsEmptyXtraPlaces = {});

// Returns the text of an error code of the finish log, including those of relays.
QString GetZeitnahmeFehlerTextQV(int fCode);
