#include "data/rules/times/Ranking.h"

#include "framework/basics/ZNML.h"

TErgWert TErgWert::Of(const TRaceZeit& zeit, bool isAK) {
    return {{zeit.Wert, isAK && zeit.NCKen == 0 ? Wertung::AK : zeit.NCKen}};
}

QString TErgWert::ZeitText(TWKZeitFormat format) const {
    return TWKZeit().Init(Wert, HasNCKen() ? NCKen : 0, format).RptText();
}

QString TErgWert::PlatzText() const {
    if (NCKen == Wertung::AK) return MLText("AK_notclass");
    return Pl > 0 ? QString::number(Pl) : QString();
}

QString TErgWert::DiffText(TWKZeitFormat format) const {
    return Diff == 0 ? QString() : TWKZeit().Init(Diff, format).RptDiffText();
}

int TErgRanking::ComputePlacesAndBestTime() {
    std::ranges::stable_sort(werte_, {}, [](const TItem& item) {
        return std::pair(item.Rang == TRankingRule::BehindAll, item.Wert->Wert);
    });
    int placed = 0;
    const TErgWert *first = nullptr, *before = nullptr;
    for (const auto& [wert, rang] : werte_) {
        wert->Pl = 0;
        wert->Diff = Zeit::Keine;
        if (!wert->Counts()) continue;
        if (rang != TRankingRule::WithoutPlace) {
            ++placed;
            if (!first) first = wert;
            wert->Pl = before && before->Wert == wert->Wert ? before->Pl : placed;
            before = wert;
        }
        const int diff = first ? SubWKZeit(wert->Wert, first->Wert) : 0;
        if (diff >= 0) wert->Diff = diff;
    }
    return first ? first->Wert : Zeit::Keine;
}
