// The runners of a team: one for each leg of its class, and extra runners, who run the same leg
// outside the team's result. Extra runner j of leg i has the LNr i * 100 + j.
//
// The team's Ziel and NCKen of a leg are those of the runner who counts; an extra runner has his
// own. While extra runners are allowed on the leg, the one who counts has an extra runner's record
// too: it keeps his result when another one takes the leg over.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <map>
#include <vector>

// Makes the runner records of the team match its class, both tables standing on them. What fails
// is left as it is, without a word.
void MatchRunnersToClass(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB);
// All of them go, for a team that is about to be deleted. A failure is raised, and the team must
// stay, as its runners do.
void DeleteRunners(TDataSet& teilnDB, TKarteiTable& teilnStDB);

// A new record for a runner of the team, with its defaults. It is numbered when it is posted:
// PostWithNewIdNr.
void AppendTeilnSt(TKarteiTable& teilnStDB, int team, int lNr);

// Nobody is entered here: no chip, no first name, "N.N.".
bool IsNobodyEntered(const QString& name, const QString& vorname, int chipNr);
bool TeilnStLeer(const TDataSet& teilnStDB);

// The runner of leg lNr1 also, or in exchange, on leg lNr2; the table shows one team's runners.
// Course, calculated start and read card stay with the leg. When it raises, nothing has changed.
void CopyTeilnStRec(TKarteiTable& teilnStDB, int lNr1, int lNr2, bool doSwap, bool doSwapChipNr);

// The extra runners of the leg up to maxXtraLNr exist. Who has no course yet gets that of the leg's
// runner. The table shows one team's runners.
void CheckXtras(TKarteiTable& teilnStDB, int orgLNr, int maxXtraLNr);

// --- One person in two records ---

// Who somebody is, as far as the table tells. By that his two records know each other, so whoever
// changes one of them changes both:
//
//     const TPersonKey former(teilnStDB);
//     … change his record, and post it
//     UpdateDuplicateRecord(former, teilnStDB, &chipDB);
//
// Places where nobody is entered look the same, and are no person.
struct TPersonKey {
    explicit TPersonKey(const TDataSet& teilnStDB);
    TPersonKey(QString name, QString vorname, int chipNr)
        : Name(std::move(name)), Vorname(std::move(vorname)), ChipNr(std::max(0, chipNr)) {}
    static TPersonKey BeforeEdit(const TDataSet& teilnStDB); // as he was before

    bool IsNobody() const;
    bool operator==(const TPersonKey& other) const;

    QString Name, Vorname;
    int ChipNr; // 0 is none
};

// From the record of a leg's runner to the extra runner's record that keeps his result, or the
// other way. False when he has only one; the table may stand anywhere then.
bool LocateDuplicateRecord(TDataSet& teilnStDB);
// A value of the runner that teilnStDB stands on, in both his records.
void SetInRecordAndDuplicate(TKarteiTable& teilnStDB, const QString& field, const QVariant& value);

// All that belongs to him goes to the other record that he had when he was former. His results
// don't: see LegResult.h. With chipDB his read card goes too, and when he has none, that there has
// it no more. It is for the caller's transaction. False when he has only one.
bool UpdateDuplicateRecord(const TPersonKey& former, const TKarteiTable& teilnStDB,
                           const TKarteiTable* chipDB);

// --- After a result came in. The tables stand on the runner and his team, and stay there; katDB
// goes to the team's class ---

// Keeps the result of the leg's runner in an extra runner's record.
void CheckXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// The extra runner becomes the one who counts, with his finish and read card; the other one keeps
// his result, and his taken times mean him as before. Returns the IdNr of the record that is his
// then; -1 when there is nobody else. When it raises, nothing has changed.
int InsertXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB);
// The same as UpdateDuplicateRecord for somebody whose chip number was altChipNr, and who is the
// same otherwise. Without chipDB read cards stay as they are.
void UpdateXtraChip(const QVariant& altChipNr, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                    TDataSet& katDB, TKarteiTable* chipDB, bool deleteChip);

// --- The runners as lists print them ---

struct TTeilnStZeile {
    int IdNr;
    int LNr;
    int LNrSort; // leg 3: 300, its extra runners 301, 302 …
    int Order;   // on the leg: 1, and from 2 for extra runners
};
using TTeilnStListe = std::vector<TTeilnStZeile>;

// Of the one team that the table shows, in the order of the legs: without places where nobody is
// entered beside another runner, and nobody twice on a leg.
//
// Maps are printed for more: whoever takes a vacant start place may bring extra runners. So with
// isVakant all runners of such a place are there.
TTeilnStListe SortTeilnstDB(TDataSet& teilnStDB, bool isVakant = false);
// The same of all teams, by their numbers, in one pass over the table.
std::map<int, TTeilnStListe>
SortedRunnersByTeam(TDataSet& teilnStDB, const std::function<bool(int team)>& isVakant = {});

// Of an error code of the finish time taking, relay ones included.
QString GetZeitnahmeFehlerTextQV(int fCode);
