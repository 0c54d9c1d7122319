// A time in a ranking, and how lists show it.
#pragma once

#include "data/rules/Ranking.h"
#include "framework/basics/Wertung.h"

struct TErgWert {
    int Wert = Zeit::Keine;
    int NCKen = 0;
    int Pl = 0;             // 0 is none
    int Diff = Zeit::Keine; // behind the first

    // A result code of its own goes before being out of competition.
    static TErgWert Of(const TWKZeit& zeit, bool isAK);

    bool HasZeit() const { return Wert <= Zeit::Max && (NCKen == 0 || NCKen == Wertung::AK); }
    bool HasNCKen() const { return NCKen != 0 && NCKen != Wertung::AK; }
    bool IsEmpty() const { return !HasZeit() && !HasNCKen(); }

    QString ZeitText(TWKZeitFormat format) const; // or the word of the result code
    QString PlatzText() const;                    // "3", "AK" or nothing
    QString DiffText(TWKZeitFormat format) const; // "+2:10"; nothing for the first
};

// Gives places and differences to values that outlive it.
class TErgRangliste {
public:
    void Add(TErgWert& wert, bool afterTheOthers = false);
    void Rechne();

private:
    TRangliste liste_;
    std::vector<TErgWert*> werte_;
};
