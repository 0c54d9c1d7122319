// Computes places by the same rules for all lists and the speaker.
#pragma once

#include "data/race/RaceLegs.h"

// A time in a ranking, and how lists show it.
struct TErgWert : TRaceZeit {
    int Pl = 0;             // 0 if there is no place
    int Diff = Zeit::Keine; // gap to the first

    // With `isAK` the result gets the code AK (out of competition), unless it has another one.
    static TErgWert Of(const TRaceZeit& zeit, bool isAK);

    void Set(const TRaceZeit& zeit) { TRaceZeit::operator=(zeit); }
    bool HasSameResult(const TRaceZeit& zeit) const {
        return Wert == zeit.Wert && NCKen == zeit.NCKen;
    }

    bool HasZeit() const { return Wert <= Zeit::Max && (NCKen == 0 || NCKen == Wertung::AK); }
    bool HasNCKen() const { return NCKen != 0 && NCKen != Wertung::AK; }
    bool IsEmpty() const { return !HasZeit() && !HasNCKen(); }
    // Returns a value for sorting by place. Results without a place come last.
    int SortPlatz() const { return Pl > 0 ? Pl : std::max(SortWert(), Zeit::Keine); }

    QString ZeitText(TWKZeitFormat format) const; // or the word of the result code
    QString PlatzText() const;                    // "3", "AK" or nothing
    QString DiffText(TWKZeitFormat format) const; // "+2:10"; nothing for the first
};

// How a time is ranked. A result without a time, or with a result code, never gets a place.
enum class TRankingRule : std::uint8_t {
    Normal,
    BehindAll,    // behind all others
    WithoutPlace, // only gets the gap to the first
};

// With the setting "Notstart hinten klassieren" (notstartAmEnde), results after a mass restart come
// behind all others.
constexpr TRankingRule RankingRuleOf(bool usedNotstart, bool notstartAmEnde) {
    return usedNotstart && notstartAmEnde ? TRankingRule::BehindAll : TRankingRule::Normal;
}

// Writes places and gaps into the added results, which must still exist. Equal times share a place:
// 1, 1, 3.
class TErgRanking {
public:
    void Add(TErgWert& wert, TRankingRule rang = TRankingRule::Normal) {
        werte_.push_back({&wert, rang});
    }
    int
    ComputePlacesAndBestTime(); // returns the first's time, or Zeit::Keine if nobody has a place

private:
    struct TItem {
        TErgWert* Wert;
        TRankingRule Rang;
    };
    std::vector<TItem> werte_;
};
