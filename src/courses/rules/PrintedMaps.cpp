#include "courses/rules/PrintedMaps.h"

#include "courses/rules/Kombis.h"
#include "framework/basics/ZNML.h"

#include <functional>

int CountLaeufer(const TLaeuferByKombi& runners) {
    qsizetype count = 0;
    for (const auto& [kombi, who] : runners) count += who.size();
    return static_cast<int>(count);
}

// Begins a new line after 10 runners, since reports cut off longer lines.
QStringList LaeuferLines(const TLaeuferByKombi& runners) {
    constexpr int perLine = 10;
    QStringList lines;
    for (const auto& [kombi, names] : runners) {
        for (qsizetype i = 0; i < names.size(); i += perLine) {
            lines += kombi + ": " + names.mid(i, perLine).join(", ");
        }
    }
    return lines;
}

namespace {

using TKarte = TBahnSnapshot::TPrintedMap;

TLaeuferByKombi FindPrintedMaps(const TBahnSnapshot& current,
                                const std::function<bool(const TKarte& karte)>& condition) {
    TLaeuferByKombi runners;
    for (const TKarte& karte : current.PrintedMaps) {
        if (!condition(karte)) continue;
        const int bahnNr = current.BahnNr(karte.KatNr, karte.Leg());
        const TKombi kombi = current.Kombis[karte.IdNr];
        const QStringList text{current.Bahnen.value(bahnNr).Bez, TbNrOrLettersText(kombi),
                               current.VarianteNameOf(bahnNr, kombi)};
        runners[text.join(' ').trimmed()] +=
            QString::number(karte.StartNr) + '/' + LegText(karte.LNr);
    }
    return runners;
}

QList<int> PostenOf(const TKarte& karte, const TBahnSnapshot& snapshot) {
    return snapshot.PostenOf(snapshot.BahnNr(karte.KatNr, karte.Leg()),
                             snapshot.Kombis[karte.IdNr]);
}

// Returns whether the leg had the same course in `previous`, but the course lacked the runner's
// forking. A map printed at that time can't show the forking.
bool WasKombiInvalidOnSameBahn(const TKarte& karte, const TBahnSnapshot& previous,
                               const TBahnSnapshot& current) {
    const int bahnNr = current.BahnNr(karte.KatNr, karte.Leg());
    const TKombi kombi = previous.Kombis[karte.IdNr];
    return kombi != TKombi() && bahnNr == previous.BahnNr(karte.KatNr, karte.Leg()) &&
           previous.TeileOf(bahnNr, kombi).empty();
}

bool IsMapWrong(const TKarte& karte, const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    const QList<int> printed = PostenOf(karte, previous), posten = PostenOf(karte, current);
    if (posten.isEmpty()) return false;
    return printed.isEmpty() ? WasKombiInvalidOnSameBahn(karte, previous, current)
                             : printed != posten;
}

bool IsKombiLost(const TKarte& karte, const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    const int bahnNr = current.BahnNr(karte.KatNr, karte.Leg());
    return !PostenOf(karte, previous).isEmpty() && current.Bahnen.contains(bahnNr) &&
           current.TeileOf(bahnNr, current.Kombis[karte.IdNr]).empty();
}

} // namespace

TLaeuferByKombi FindWrongMaps(const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    return FindPrintedMaps(
        current, [&](const TKarte& karte) { return IsMapWrong(karte, previous, current); });
}

TLaeuferByKombi FindMapsMatchingNoVariant(const TBahnSnapshot& previous,
                                          const TBahnSnapshot& current) {
    return FindPrintedMaps(previous, [&](const TKarte& karte) {
        const int bahnNr = current.BahnNr(karte.KatNr, karte.Leg());
        const QList<int> printed = PostenOf(karte, previous);
        return !printed.isEmpty() && current.Bahnen.contains(bahnNr) &&
               PostenOf(karte, current) != printed &&
               std::ranges::none_of(current.Teile, [&](const auto& teil) {
                   return std::get<0>(teil.first) == bahnNr && teil.second.Posten == printed;
               });
    });
}

QString WrongMapsText(const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    const TLaeuferByKombi falsch = FindPrintedMaps(current, [&](const TKarte& karte) {
        return IsMapWrong(karte, previous, current) || IsKombiLost(karte, previous, current);
    });
    if (falsch.empty()) return {};
    constexpr int MostLines = 10; // beyond that, the changed legs are listed instead of the runners
    QStringList lines = LaeuferLines(falsch);
    if (lines.size() > MostLines) lines = FormatLegsWithOtherBahn(previous, current);
    lines.prepend(MLText("Laeufer, deren gedruckte Karte dann nicht mehr gilt: %1")
                      .arg(CountLaeufer(falsch)));
    return lines.join('\n');
}

TLaeuferByKombi FindKombisMissingInFile(const TBahnSnapshot& previous, const TBahnSnapshot& current,
                                        const TBahnTeile& gelesen) {
    std::set<int> ofFile;
    for (const auto& [bahnNr, tbNr, var] : gelesen) ofFile.insert(bahnNr);
    return FindPrintedMaps(current, [&](const TKarte& karte) {
        const int bahnNr = current.BahnNr(karte.KatNr, karte.Leg());
        return ofFile.contains(bahnNr) && !IsMapWrong(karte, previous, current) &&
               !std::ranges::includes(gelesen, current.TeileOf(bahnNr, current.Kombis[karte.IdNr]));
    });
}

TLaeuferByKombi FindRenumberedVarianten(const TBahnSnapshot& previous,
                                        const TBahnSnapshot& current) {
    const auto nameIn = [](const TBahnSnapshot& snapshot, const TKarte& karte) {
        return snapshot.VarianteNameOf(snapshot.BahnNr(karte.KatNr, karte.Leg()),
                                       snapshot.Kombis[karte.IdNr]);
    };
    return FindPrintedMaps(current, [&](const TKarte& karte) {
        const QString former = nameIn(previous, karte), name = nameIn(current, karte);
        bool wasNumber = false;
        former.toInt(&wasNumber);
        return wasNumber && !name.isEmpty() && name != former;
    });
}

TLaeuferByKombi FindChangedKombis(const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    return FindPrintedMaps(current, [&](const TKarte& karte) {
        const TKombi former = previous.Kombis[karte.IdNr];
        return former != TKombi() && former != current.Kombis[karte.IdNr];
    });
}

QStringList FormatLegsWithOtherBahn(const TBahnSnapshot& previous, const TBahnSnapshot& current) {
    QStringList texts;
    for (const TKatBahnen& kat : current.Kats) {
        for (const int leg : kat.LegNumbers()) {
            const TBahnDef former = previous.Bahnen.value(previous.BahnNr(kat.KatNr, leg));
            const TBahnDef bahn = current.Bahnen.value(kat.BahnNr(leg));
            if (former.Bez.isEmpty() || former.BahnNr == bahn.BahnNr || former.HasBez(bahn.Bez))
                continue;
            texts += kat.KatKurz + ", " + MLText("Strecke") + ' ' + QString::number(leg) + ": " +
                     former.Bez + " -> " + (bahn.Bez.isEmpty() ? MLText("Keine Bahn") : bahn.Bez);
        }
    }
    return texts;
}
