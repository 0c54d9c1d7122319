#include "courses/import/BahnFindings.h"

#include "courses/rules/Kombis.h"
#include "courses/rules/LeereTeile.h"
#include "data/rules/BahnPosten.h"
#include "framework/basics/TextOrder.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <set>

namespace {

QStringList AsTexts(const std::set<int>& numbers) {
    QStringList texts;
    for (const int number : numbers) texts += QString::number(number);
    return texts;
}

QString WithLeg(const QString& text, int leg) {
    return text + '/' + QString::number(leg);
}

// A course that is lost has a warning of its own.
bool Fits(const TKombi& kombi, int bahnNr, const TBahnDefs& bahnen) {
    if (bahnNr == KeineBahn) return false;
    if (kombi == TKombi()) return bahnen.value(bahnNr).HasSingleKombi();
    return !bahnen.contains(bahnNr) ||
           GetKombiFehler(KombiAsChecked(kombi), bahnen[bahnNr]).isEmpty();
}

} // namespace

TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs,
                                     const TImportStaffeln& staffeln) {
    const TBahnDefs bahnen = ReadBahnDefs(dbs.BahnenDB);
    TVerteilungFindings findings;
    std::set<int> lost;
    for (const TKatBahnen& kat : staffeln.Kats) {
        for (const int leg : kat.LegsOn(KeineBahn))
            findings.KatBahnFehltList += WithLeg(kat.KatKurz, leg);
        for (const int bahnNr : kat.BahnNrs) {
            if (bahnNr != KeineBahn && !bahnen.contains(bahnNr)) lost.insert(bahnNr);
        }
    }
    findings.BahnNrFehlerList = AsTexts(lost);
    std::ranges::sort(findings.KatBahnFehltList, IsTextBefore);

    TLeereTeile leer(bahnen, dbs.BahnTeilDB);
    for (const TImportStaffeln::TStaffel& staffel : staffeln.All()) {
        const TKatBahnen kat = staffeln.Kats.value(staffel.KatNr);
        leer.Add(kat, staffel.Laeufer);
        for (int leg = 1; leg <= kat.AnzL(); ++leg) {
            const auto runner = std::ranges::find(staffel.Laeufer, leg, &TLaeuferKombi::LNr);
            if (runner == staffel.Laeufer.end() || Fits(runner->Kombi, kat.BahnNr(leg), bahnen))
                continue;
            findings.StartNrFehlerList += WithLeg(QString::number(staffel.StartNr), leg);
        }
    }
    findings.LeereTeile = leer.Namen();
    return findings;
}

// --- Printed maps ---

namespace {

// An extra runner is named only where nobody else of his leg has the same map.
using TIsMeant = std::function<bool(const TKatBahnen& kat, const TLaeuferKombi& runner)>;
TLaeuferByKombi FindLaeufer(const TImportStaffeln& staffeln, const TBahnStand& now,
                            const TIsMeant& isMeant) {
    TLaeuferByKombi runners;
    for (const TImportStaffeln::TStaffel& staffel : staffeln.All()) {
        const TKatBahnen kat = staffeln.Kats.value(staffel.KatNr);
        for (const TLaeuferKombi& runner : staffel.Laeufer) {
            if (runner.Kombi == TKombi() || !isMeant(kat, runner)) continue;
            const int bahnNr = kat.BahnNr(runner.Leg());
            const TBahnDef bahn = now.Bahnen.value(bahnNr);
            QString kombi = bahn.Bez + ' ' + KombiAsChecked(runner.Kombi);
            const QString name = now.LaufOf(bahnNr, runner.Kombi).value(0).Name;
            if (bahn.SimpleModus && !name.isEmpty()) kombi += ' ' + name;
            const QString startNr = QString::number(staffel.StartNr);
            const QString who = startNr + '/' + LegText(runner.LNr);
            QStringList& all = runners[kombi];
            const bool isKnown = runner.IsXtra() && (all.contains(WithLeg(startNr, runner.Leg())) ||
                                                     all.contains(who));
            if (!isKnown) all += who;
        }
    }
    return runners;
}

QList<int> PostenOf(const QList<TBahnStand::TTeil>& lauf) {
    QList<int> posten;
    for (const TBahnStand::TTeil& teil : lauf) posten += teil.Posten;
    return posten;
}

bool IsAndereBahn(const TBahnStand& before, const TBahnStand& now, int katNr, int leg) {
    const TBahnDef former = before.Bahnen.value(before.BahnNr(katNr, leg));
    const TBahnDef bahn = now.Bahnen.value(now.BahnNr(katNr, leg));
    return !former.Bez.isEmpty() && former.BahnNr != bahn.BahnNr &&
           former.Bez.compare(bahn.Bez, Qt::CaseInsensitive) != 0;
}

} // namespace

TLaeuferByKombi FindAlteKombis(const TImportStaffeln& staffeln, const TBahnStand& now,
                               const TBahnTeile& gelesen) {
    std::set<int> ofFile;
    for (const auto& [bahnNr, tbNr, var] : gelesen) ofFile.insert(bahnNr);
    return FindLaeufer(staffeln, now, [&](const TKatBahnen& kat, const TLaeuferKombi& runner) {
        const int bahnNr = kat.BahnNr(runner.Leg());
        return ofFile.contains(bahnNr) &&
               !std::ranges::includes(gelesen, now.TeileOf(bahnNr, runner.Kombi));
    });
}

TLaeuferByKombi FindAndereKarten(const TImportStaffeln& staffeln, const TBahnStand& before,
                                 const TBahnStand& now, const TBahnTeile& gelesen) {
    std::map<QList<int>, std::set<int>> bahnen; // that have a variant with these controls
    std::set<std::pair<int, QString>> namen;    // of variants, by course
    for (const auto& key : gelesen) {
        const auto teil = now.Teile.find(key);
        if (teil == now.Teile.end()) continue;
        bahnen[teil->second.Posten].insert(std::get<0>(key));
        namen.emplace(std::get<0>(key), teil->second.Name.toUpper());
    }
    return FindLaeufer(staffeln, now, [&](const TKatBahnen& kat, const TLaeuferKombi& runner) {
        const int leg = runner.Leg(), bahnNr = kat.BahnNr(leg);
        const QList<TBahnStand::TTeil> lauf = now.LaufOf(bahnNr, runner.Kombi),
                                       former = before.LaufOf(before.BahnNr(kat.KatNr, leg),
                                                              before.Kombis[runner.IdNr]);
        if (PostenOf(lauf) == PostenOf(former) ||
            !std::ranges::includes(gelesen, now.TeileOf(bahnNr, runner.Kombi))) {
            return false;
        }
        const bool isAndereBahn = IsAndereBahn(before, now, kat.KatNr, leg);
        for (int i = 0; i < former.size(); ++i) {
            const auto& [name, posten] = former[i];
            if (posten.isEmpty() || posten == lauf.value(i).Posten) continue;
            const std::set<int> same = bahnen[posten];
            if (isAndereBahn ? same.contains(bahnNr) : !same.empty()) return true;
            const bool isThere = name.isEmpty() || namen.contains({bahnNr, name.toUpper()});
            if (!isAndereBahn && !isThere) return true;
        }
        return false;
    });
}

TLaeuferByKombi FindNeueKombis(const TImportStaffeln& staffeln, const TBahnStand& before,
                               const TBahnStand& now) {
    return FindLaeufer(staffeln, now, [&](const TKatBahnen&, const TLaeuferKombi& runner) {
        const TKombi former = before.Kombis[runner.IdNr];
        return former != TKombi() && former != runner.Kombi;
    });
}

QStringList FindAndereBahnen(const TBahnStand& before, const TBahnStand& now) {
    QStringList texts;
    for (const TKatBahnen& kat : now.Kats) {
        for (const int leg : kat.Legs()) {
            if (!IsAndereBahn(before, now, kat.KatNr, leg)) continue;
            const QString bez = now.Bahnen.value(kat.BahnNr(leg)).Bez;
            texts += kat.KatKurz + ", " + MLText("Strecke") + ' ' + QString::number(leg) + ": " +
                     before.Bahnen.value(before.BahnNr(kat.KatNr, leg)).Bez + " -> " +
                     (bez.isEmpty() ? MLText("Keine Bahn") : bez);
        }
    }
    return texts;
}

QStringList FindLostPosten(const TBahnTables& dbs) {
    std::set<int> codes;
    for (dbs.BahnTeilDB.First(); !dbs.BahnTeilDB.Eof(); dbs.BahnTeilDB.Next()) {
        for (const int codeNr : ReadQVBahnPostenFromDB(dbs.BahnTeilDB)) codes.insert(codeNr);
    }
    for (TRecordReader posten(dbs.PosbesDB, QStringList{PosBes::CodeNr}); posten.Next();) {
        codes.erase(posten.Value(0).toInt());
    }
    return AsTexts(codes);
}
