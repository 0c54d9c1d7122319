#include "courses/import/BahnFindings.h"

#include "courses/rules/Kombis.h"
#include "courses/rules/TeileWithoutPosten.h"
#include "data/rules/courses/BahnPosten.h"
#include "framework/basics/TextOrder.h"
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

// Accepts any forking on a missing course, since missing courses have their own warning.
bool KombiFitsBahn(const TKombi& kombi, int bahnNr, const TBahnDefs& bahnen) {
    if (bahnNr == KeineBahn) return false;
    if (!bahnen.contains(bahnNr)) return kombi != TKombi();
    return bahnen[bahnNr].HasSingleKombi() ||
           GetKombiFehler(TbNrOrLettersText(kombi), bahnen[bahnNr]).isEmpty();
}

} // namespace

TVerteilungFindings PruefeVerteilung(const TVerteilungTables& dbs,
                                     const TImportStaffeln& staffeln) {
    TBahnDefs bahnen = ReadBahnDefs(dbs.BahnenDB);
    ComputeUnforkedTeile(bahnen, dbs.BahnTeilDB);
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

    TTeileWithoutPosten leer(bahnen, dbs.BahnTeilDB);
    for (const TImportStaffeln::TStaffel& staffel : staffeln.All()) {
        const TKatBahnen kat = staffeln.Kats.value(staffel.KatNr);
        leer.Add(kat, staffel.Laeufer);
        const qsizetype others = findings.StartNrFehlerList.size();
        for (const TLaeuferKombi& runner : staffel.Laeufer) {
            const int leg = runner.Leg();
            if (runner.MapNr != 1 || leg > kat.AnzL()) continue;
            if (KombiFitsBahn(runner.Kombi, kat.BahnNr(leg), bahnen)) continue;
            findings.StartNrFehlerList += WithLeg(QString::number(staffel.StartNr), leg);
        }
        if (findings.StartNrFehlerList.size() == others &&
            PruefeTeam(staffel.Laeufer, &kat, bahnen) == ksWrong)
            findings.WrongForkings += QString::number(staffel.StartNr);
    }
    findings.TeileWithoutPosten = leer.Names();
    return findings;
}

QStringList FindUndefinedPosten(const TBahnTables& dbs) {
    std::set<int> codes;
    for (dbs.BahnTeilDB.First(); !dbs.BahnTeilDB.Eof(); dbs.BahnTeilDB.Next()) {
        for (const int codeNr : ReadQVBahnPostenFromDB(dbs.BahnTeilDB)) codes.insert(codeNr);
    }
    for (TRecordReader posten(dbs.PosbesDB); posten.Next();) {
        codes.erase(posten[PosBes::CodeNr].toInt());
    }
    return AsTexts(codes);
}
