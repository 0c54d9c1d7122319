#include "courses/rules/PrintedMaps.h"

#include "courses/rules/Kombis.h"
#include "framework/basics/ZNML.h"

#include <functional>

int CountLaeufer(const TLaeuferByKombi& runners) {
    qsizetype count = 0;
    for (const auto& [kombi, who] : runners) count += who.size();
    return static_cast<int>(count);
}

// Reports shorten longer ones.
QStringList LaeuferLines(const TLaeuferByKombi& runners) {
    constexpr int perLine = 10;
    QStringList lines;
    for (const auto& [kombi, who] : runners) {
        for (qsizetype i = 0; i < who.size(); i += perLine) {
            lines += kombi + ": " + who.mid(i, perLine).join(", ");
        }
    }
    return lines;
}

namespace {

using TKarte = TBahnSnapshot::TPrintedMap;

TLaeuferByKombi CollectLaeuferByKombi(const TBahnSnapshot& now,
                                      const std::function<bool(const TKarte& karte)>& isMeant) {
    TLaeuferByKombi runners;
    for (const TKarte& karte : now.PrintedMaps) {
        if (!isMeant(karte)) continue;
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        const TKombi kombi = now.Kombis[karte.IdNr];
        const QStringList text{now.Bahnen.value(bahnNr).Bez, KombiTextForCheck(kombi),
                               now.VarianteNameOf(bahnNr, kombi)};
        runners[text.join(' ').trimmed()] +=
            QString::number(karte.StartNr) + '/' + LegText(karte.LNr);
    }
    return runners;
}

QList<int> PostenOf(const TKarte& karte, const TBahnSnapshot& stand) {
    return stand.PostenOf(stand.BahnNr(karte.KatNr, karte.Leg()), stand.Kombis[karte.IdNr]);
}

// His course has lost his combination, and a later file has one with the same name or number.
// A leg that gets back its course has the maps of before.
bool WasKombiMissing(const TKarte& karte, const TBahnSnapshot& before, const TBahnSnapshot& now) {
    const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
    const TKombi kombi = before.Kombis[karte.IdNr];
    return kombi != TKombi() && bahnNr == before.BahnNr(karte.KatNr, karte.Leg()) &&
           before.TeileOf(bahnNr, kombi).empty();
}

bool IsMapWrong(const TKarte& karte, const TBahnSnapshot& before, const TBahnSnapshot& now) {
    const QList<int> printed = PostenOf(karte, before), posten = PostenOf(karte, now);
    if (posten.isEmpty()) return false;
    return printed.isEmpty() ? WasKombiMissing(karte, before, now) : printed != posten;
}

bool IsKombiLost(const TKarte& karte, const TBahnSnapshot& before, const TBahnSnapshot& now) {
    const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
    return !PostenOf(karte, before).isEmpty() && now.Bahnen.contains(bahnNr) &&
           now.TeileOf(bahnNr, now.Kombis[karte.IdNr]).empty();
}

} // namespace

TLaeuferByKombi FindWrongMaps(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    return CollectLaeuferByKombi(
        now, [&](const TKarte& karte) { return IsMapWrong(karte, before, now); });
}

TLaeuferByKombi FindObsoleteMaps(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    return CollectLaeuferByKombi(before, [&](const TKarte& karte) {
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        const QList<int> printed = PostenOf(karte, before);
        return !printed.isEmpty() && now.Bahnen.contains(bahnNr) &&
               PostenOf(karte, now) != printed &&
               std::ranges::none_of(now.Teile, [&](const auto& teil) {
                   return std::get<0>(teil.first) == bahnNr && teil.second.Posten == printed;
               });
    });
}

QString WrongMapsText(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    const TLaeuferByKombi falsch = CollectLaeuferByKombi(now, [&](const TKarte& karte) {
        return IsMapWrong(karte, before, now) || IsKombiLost(karte, before, now);
    });
    if (falsch.empty()) return {};
    constexpr int MostLines = 10; // of a large class the legs say enough
    QStringList lines = LaeuferLines(falsch);
    if (lines.size() > MostLines) lines = FindChangedBahnen(before, now);
    lines.prepend(MLText("Laeufer, deren gedruckte Karte dann nicht mehr gilt: %1")
                      .arg(CountLaeufer(falsch)));
    return lines.join('\n');
}

TLaeuferByKombi FindObsoleteKombis(const TBahnSnapshot& before, const TBahnSnapshot& now,
                                   const TBahnTeile& gelesen) {
    std::set<int> ofFile;
    for (const auto& [bahnNr, tbNr, var] : gelesen) ofFile.insert(bahnNr);
    return CollectLaeuferByKombi(now, [&](const TKarte& karte) {
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        return ofFile.contains(bahnNr) && !IsMapWrong(karte, before, now) &&
               !std::ranges::includes(gelesen, now.TeileOf(bahnNr, now.Kombis[karte.IdNr]));
    });
}

TLaeuferByKombi FindRenumberedVarianten(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    const auto nameIn = [](const TBahnSnapshot& stand, const TKarte& karte) {
        return stand.VarianteNameOf(stand.BahnNr(karte.KatNr, karte.Leg()),
                                    stand.Kombis[karte.IdNr]);
    };
    return CollectLaeuferByKombi(now, [&](const TKarte& karte) {
        const QString former = nameIn(before, karte), name = nameIn(now, karte);
        bool wasNumber = false;
        former.toInt(&wasNumber);
        return wasNumber && !name.isEmpty() && name != former;
    });
}

TLaeuferByKombi FindChangedKombis(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    return CollectLaeuferByKombi(now, [&](const TKarte& karte) {
        const TKombi former = before.Kombis[karte.IdNr];
        return former != TKombi() && former != now.Kombis[karte.IdNr];
    });
}

QStringList FindChangedBahnen(const TBahnSnapshot& before, const TBahnSnapshot& now) {
    QStringList texts;
    for (const TKatBahnen& kat : now.Kats) {
        for (const int leg : kat.Legs()) {
            const TBahnDef former = before.Bahnen.value(before.BahnNr(kat.KatNr, leg));
            const TBahnDef bahn = now.Bahnen.value(kat.BahnNr(leg));
            if (former.Bez.isEmpty() || former.BahnNr == bahn.BahnNr || former.HasBez(bahn.Bez))
                continue;
            texts += kat.KatKurz + ", " + MLText("Strecke") + ' ' + QString::number(leg) + ": " +
                     former.Bez + " -> " + (bahn.Bez.isEmpty() ? MLText("Keine Bahn") : bahn.Bez);
        }
    }
    return texts;
}
