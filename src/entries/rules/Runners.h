// Decides whether two runners, imported, stored or typed, are the same person.
#pragma once

#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"

class TRecordReader;

// Returns the key for comparing names. Some lists exchange first name and surname, so the order of
// the words doesn't matter, nor do spellings such as "ue" for "ü". Empty if nobody is entered.
QString RunnerKey(const QString& name, const QString& vorname);
// Returns whether one name may be a corrected, longer or shorter form of the other.
bool AreNamesSimilar(const QString& key, const QString& other);

struct TRunnerIdentity : TPersonKey {
    explicit TRunnerIdentity(const TPersonKey& runner, int lNr = 0, QString dBIdNr = {},
                             QString iOFIdNr = {});
    explicit TRunnerIdentity(const TDataSet& teilnStDB);
    explicit TRunnerIdentity(TRecordReader& record);

    int Leg() const { return SplitLNr(LNr).Leg; }
    bool HasNoName() const { return Key.isEmpty(); }

    int LNr;
    QString DBIdNr, IOFIdNr;
    QString Key; // from RunnerKey()
};

// How certain it is that two runners are the same person, in ascending order.
enum TLikeness {
    lkNone,        // different persons
    lkSimilarName, // similar names, and no different ids
    // Same id and part of the name (after a marriage). The same card and first name are enough too.
    lkSameId,
    lkSameName,
};
TLikeness LikenessOf(const TRunnerIdentity& a, const TRunnerIdentity& b);
bool AreSameByIdOrChip(const TRunnerIdentity& a, const TRunnerIdentity& b);
