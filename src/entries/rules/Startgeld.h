#pragma once

#include "tables/dataset/Dataset.h"

#include <map>
#include <optional>

class TOLWKDaten;
class TTableCursor;

// An amount in whole cents, so that sums are exact.
using TCents = qint64;
TCents ToCents(double amount);
inline double FromCents(TCents cents) {
    return static_cast<double>(cents) / 100;
}
QString BetragText(TCents betrag); // "12,50 €", also for 0

struct TZuschlag {
    double Amount = 0;
    bool IsAmount = false; // if false, Amount is a percentage of the fee
    bool operator==(const TZuschlag&) const = default;
};
TZuschlag ZuschlagOf(const TOLWKDaten& wk);

// Which fee of its class a team pays, unless another fee was agreed.
struct TStartgeldKind {
    bool IsSecond = false;
    bool WithZuschlag = false;
};

// The fees of a class, or 0 if the class doesn't exist.
struct TKatStartgelder {
    double FirstFee = 0, SecondFee = 0;
    TZuschlag Zuschlag;
    bool operator==(const TKatStartgelder&) const = default;

    // Returns the fee, rounded to whole cents (half a cent to the even cent). It may be negative,
    // since organisers can enter a negative surcharge.
    double FeeFor(TStartgeldKind art) const;
    // Returns std::nullopt if the fee isn't a regular one of the class. If the fee is the same with
    // and without the surcharge, prefersZuschlag decides.
    std::optional<TStartgeldKind> FindFeeKind(double fee, bool prefersZuschlag) const;
};
TKatStartgelder KatStartgelder(const QVariant& katNr, TDataSet& katDB, const TZuschlag& zuschlag);

// Returns what a team that paid `fee` in the class `von` pays in the class `nach`:
//
// - the same kind of fee of `nach`, if `fee` is a regular fee of `von`;
// - otherwise the unchanged `fee`, if it is 0 or `von` has no FirstFee;
// - otherwise `fee` + nach.FirstFee - von.FirstFee.
//
// If `fee` is regular both with and without the surcharge, prefersZuschlag decides which is meant.
double StartgeldAfterKatChange(double fee, const TKatStartgelder& von, const TKatStartgelder& nach,
                               bool prefersZuschlag);

// Returns the new fees of teams, by IdNr, while katDB is editing their class. Leaves out teams that
// have paid, teams whose fee doesn't change, and teams with an agreed lower fee.
using TNewStartgelder = std::map<int, double>;
TNewStartgelder ComputeStartgelderAfterKatEdit(TDataSet& teilnDB, const TDataSet& katDB,
                                               const TZuschlag& zuschlag);
void StoreStartgelder(TTableCursor& teilnDB, const TNewStartgelder& fees);
