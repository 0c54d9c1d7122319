#include "courses/rules/Karten.h"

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

using TKarte = TBahnStand::TKarte;

TLaeuferByKombi FindLaeufer(const TBahnStand& now,
                            const std::function<bool(const TKarte& karte)>& isMeant) {
    TLaeuferByKombi runners;
    for (const TKarte& karte : now.Karten) {
        if (!isMeant(karte)) continue;
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        const TKombi kombi = now.Kombis[karte.IdNr];
        const QStringList text{now.Bahnen.value(bahnNr).Bez, KombiAsChecked(kombi),
                               now.NameOf(bahnNr, kombi)};
        runners[text.join(' ').trimmed()] +=
            QString::number(karte.StartNr) + '/' + LegText(karte.LNr);
    }
    return runners;
}

QList<int> PostenOf(const TKarte& karte, const TBahnStand& stand) {
    return stand.PostenOf(stand.BahnNr(karte.KatNr, karte.Leg()), stand.Kombis[karte.IdNr]);
}

// His course has lost his combination, and a later file has one with the same name or number.
// A leg that gets back its course has the maps of before.
bool HadVerloreneKombi(const TKarte& karte, const TBahnStand& before, const TBahnStand& now) {
    const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
    const TKombi kombi = before.Kombis[karte.IdNr];
    return kombi != TKombi() && bahnNr == before.BahnNr(karte.KatNr, karte.Leg()) &&
           before.TeileOf(bahnNr, kombi).empty();
}

bool IsFalsch(const TKarte& karte, const TBahnStand& before, const TBahnStand& now) {
    const QList<int> printed = PostenOf(karte, before), posten = PostenOf(karte, now);
    if (posten.isEmpty()) return false;
    return printed.isEmpty() ? HadVerloreneKombi(karte, before, now) : printed != posten;
}

bool LosesKombi(const TKarte& karte, const TBahnStand& before, const TBahnStand& now) {
    const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
    return !PostenOf(karte, before).isEmpty() && now.Bahnen.contains(bahnNr) &&
           now.TeileOf(bahnNr, now.Kombis[karte.IdNr]).empty();
}

} // namespace

TLaeuferByKombi FindFalscheKarten(const TBahnStand& before, const TBahnStand& now) {
    return FindLaeufer(now, [&](const TKarte& karte) { return IsFalsch(karte, before, now); });
}

TLaeuferByKombi FindAlteKarten(const TBahnStand& before, const TBahnStand& now) {
    return FindLaeufer(before, [&](const TKarte& karte) {
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        const QList<int> printed = PostenOf(karte, before);
        return !printed.isEmpty() && now.Bahnen.contains(bahnNr) &&
               PostenOf(karte, now) != printed &&
               std::ranges::none_of(now.Teile, [&](const auto& teil) {
                   return std::get<0>(teil.first) == bahnNr && teil.second.Posten == printed;
               });
    });
}

QString FalscheKartenText(const TBahnStand& before, const TBahnStand& now) {
    const TLaeuferByKombi falsch = FindLaeufer(now, [&](const TKarte& karte) {
        return IsFalsch(karte, before, now) || LosesKombi(karte, before, now);
    });
    if (falsch.empty()) return {};
    constexpr int MostLines = 10; // of a large class the legs say enough
    QStringList lines = LaeuferLines(falsch);
    if (lines.size() > MostLines) lines = FindAndereBahnen(before, now);
    lines.prepend(MLText("Laeufer, deren gedruckte Karte dann nicht mehr gilt: %1")
                      .arg(CountLaeufer(falsch)));
    return lines.join('\n');
}

TLaeuferByKombi FindAlteKombis(const TBahnStand& before, const TBahnStand& now,
                               const TBahnTeile& gelesen) {
    std::set<int> ofFile;
    for (const auto& [bahnNr, tbNr, var] : gelesen) ofFile.insert(bahnNr);
    return FindLaeufer(now, [&](const TKarte& karte) {
        const int bahnNr = now.BahnNr(karte.KatNr, karte.Leg());
        return ofFile.contains(bahnNr) && !IsFalsch(karte, before, now) &&
               !std::ranges::includes(gelesen, now.TeileOf(bahnNr, now.Kombis[karte.IdNr]));
    });
}

TLaeuferByKombi FindNeueNummern(const TBahnStand& before, const TBahnStand& now) {
    const auto nameIn = [](const TBahnStand& stand, const TKarte& karte) {
        return stand.NameOf(stand.BahnNr(karte.KatNr, karte.Leg()), stand.Kombis[karte.IdNr]);
    };
    return FindLaeufer(now, [&](const TKarte& karte) {
        const QString former = nameIn(before, karte), name = nameIn(now, karte);
        bool wasNumber = false;
        former.toInt(&wasNumber);
        return wasNumber && !name.isEmpty() && name != former;
    });
}

TLaeuferByKombi FindNeueKombis(const TBahnStand& before, const TBahnStand& now) {
    return FindLaeufer(now, [&](const TKarte& karte) {
        const TKombi former = before.Kombis[karte.IdNr];
        return former != TKombi() && former != now.Kombis[karte.IdNr];
    });
}

QStringList FindAndereBahnen(const TBahnStand& before, const TBahnStand& now) {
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
