// Places, the same way everywhere: of teams by their totals, of a leg, after a leg, at a control,
// of several classes, in official lists as for the speaker.
#pragma once

#include "data/race/RaceLegs.h"

// A time in a ranking, and how lists show it.
struct TErgWert : TRaceZeit {
    int Pl = 0;             // 0 is none
    int Diff = Zeit::Keine; // behind the first

    // A result code of its own goes before being out of competition.
    static TErgWert Of(const TRaceZeit& zeit, bool isAK);

    void Set(const TRaceZeit& zeit) { TRaceZeit::operator=(zeit); }
    bool HasSameResult(const TRaceZeit& zeit) const {
        return Wert == zeit.Wert && NCKen == zeit.NCKen;
    }

    bool HasZeit() const { return Wert <= Zeit::Max && (NCKen == 0 || NCKen == Wertung::AK); }
    bool HasNCKen() const { return NCKen != 0 && NCKen != Wertung::AK; }
    bool IsEmpty() const { return !HasZeit() && !HasNCKen(); }
    // For lists in the order of places. Whoever has a time and no result code has a place.
    int SortPlatz() const { return Pl > 0 ? Pl : std::max(SortWert(), Zeit::Keine); }

    QString ZeitText(TWKZeitFormat format) const; // or the word of the result code
    QString PlatzText() const;                    // "3", "AK" or nothing
    QString DiffText(TWKZeitFormat format) const; // "+2:10"; nothing for the first
};

// Where a time stands among the others. Without a time or with a result code there is no place.
enum class TRankingRule : std::uint8_t {
    Normal,
    BehindAll,    // behind all others
    WithoutPlace, // with a gap only
};

// Of a team's total, with the competition's rule "Notstart hinten klassieren".
constexpr TRankingRule RankingRuleOf(bool usedNotstart, bool notstartAmEnde) {
    return usedNotstart && notstartAmEnde ? TRankingRule::BehindAll : TRankingRule::Normal;
}

// Gives places and gaps to times that outlive it. Equal ones share a place, and the next one leaves
// a gap: 1, 1, 3.
class TErgRanking {
public:
    void Add(TErgWert& wert, TRankingRule rang = TRankingRule::Normal) {
        werte_.push_back({&wert, rang});
    }
    int ComputePlaces(); // returns the time of the first; Zeit::Keine when nobody has a place

private:
    struct TItem {
        TErgWert* Wert;
        TRankingRule Rang;
    };
    std::vector<TItem> werte_;
};
