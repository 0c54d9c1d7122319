// Who is who: what a list, a record or the desk tells of a runner, and whether two of them are one
// person. All imports of entries and the desk ask here.
#pragma once

#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"

class TRecordReader;

// As names are compared, whatever their order: not every list knows which one is the family's, and
// some write "ue" for "ü". Empty where nobody is entered.
QString RunnerKey(const QString& name, const QString& vorname);
// One of two such names was corrected, made longer or shorter.
bool AreNamesSimilar(const QString& key, const QString& other);

struct TRunnerIdentity : TPersonKey {
    explicit TRunnerIdentity(const TPersonKey& runner, int lNr = 0, QString dBIdNr = {},
                             QString iOFIdNr = {});
    explicit TRunnerIdentity(const TDataSet& teilnStDB);
    explicit TRunnerIdentity(TRecordReader& record); // whose first fields are Fields
    static const QStringList Fields;

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool HasNoName() const { return Key.isEmpty(); }

    int LNr;
    QString DBIdNr, IOFIdNr;
    QString Key; // his name as it is compared
};

// What tells that two are one person; the last one is the surest.
enum TLikeness {
    lkNone,        // somebody else
    lkSimilarName, // the names are; another id is another person
    lkSameId, // the same id and a part of the name: people marry. A relative may have the card, so
              // that tells only who has the first name too
    lkSameName,
};
TLikeness Compare(const TRunnerIdentity& a, const TRunnerIdentity& b);
bool HaveSameIdOrChip(const TRunnerIdentity& a, const TRunnerIdentity& b); // or card
