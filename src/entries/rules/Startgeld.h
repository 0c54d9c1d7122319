// Entry fees of teams.
#pragma once

#include "tables/dataset/Dataset.h"

#include <map>
#include <optional>

class TOLWKDaten;
class TTableCursor;

// Amounts are typed with two decimals. In whole cents sums are exact, and so is half a cent.
using TCents = qint64;
TCents ToCents(double amount);
inline double FromCents(TCents cents) {
    return static_cast<double>(cents) / 100;
}

// The surcharge of late entries.
struct TZuschlag {
    double Amount = 0;
    bool IsAmount = false; // else percent of the fee
    bool operator==(const TZuschlag&) const = default;
};
TZuschlag ZuschlagOf(const TOLWKDaten& wk);

// Which of its class's fees a team pays, unless another one was agreed.
struct TStartgeldKind {
    bool IsSecond = false;
    bool WithZuschlag = false;
};

// What a class asks for: nothing where there is no class.
struct TKatStartgelder {
    double FirstFee = 0, SecondFee = 0;
    TZuschlag Zuschlag;
    bool operator==(const TKatStartgelder&) const = default;

    // With the surcharge in whole cents, half a cent to the even one. A reduction may give less
    // than nothing.
    double FeeFor(TStartgeldKind art) const;
    // None for one that was agreed. Where both cost the same, isLate says whether it has the
    // surcharge.
    std::optional<TStartgeldKind> FindKind(double fee, bool isLate) const;
};
TKatStartgelder KatStartgelder(const QVariant& katNr, TDataSet& katDB, const TZuschlag& zuschlag);

// What a team with that fee pays in another class. It stays of its kind, or free; one that was
// agreed, or has another surcharge, changes by as much as the first fees differ. Where the former
// class asked for nothing a list has said the fee, and it stays.
double StartgeldAfterKatChange(double fee, const TKatStartgelder& von, const TKatStartgelder& nach,
                               bool isLate);

// When a class gets other fees, its teams keep theirs. But who types them too late means these too:
// those that haven't paid and would pay another one now, by their IdNr. Who pays less than the
// class asks for has agreed on it. katDB has the class being edited.
using TNewStartgelder = std::map<int, double>;
TNewStartgelder ComputeNewStartgelder(TDataSet& teilnDB, const TDataSet& katDB,
                                      const TZuschlag& zuschlag);
void StoreStartgelder(TTableCursor& teilnDB, const TNewStartgelder& fees);
