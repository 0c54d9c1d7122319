#include "courses/import/BahnImportOCAD.h"

#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/ZNML.h"

namespace {

enum { ofLaeufer = 3, ofKm, ofHm, ofStart, ofLegs };

struct TPostenCodes {
    QStringList Codes;
    QString Ziel; // distance from the last control, in m
};

// The fields are pairs of a length and the control at its end. The last pair may lead to the
// finish, which has no number.
TPostenCodes ParsePostenCodes(const TImportLine& line) {
    int last = line.Count();
    while (last > 0 && line.Text(last).isEmpty()) --last;
    TPostenCodes result;
    for (int field = ofLegs; field <= last; field += 2) {
        bool isNumber = false;
        line.Text(field + 1).toInt(&isNumber);
        if (isNumber) {
            result.Codes += line.Text(field + 1);
        } else if (field + 1 >= last) {
            const double km = line.Text(field).toDouble(&isNumber);
            result.Ziel = isNumber ? QString::number(km * MetresPerKm, 'f', 0) : line.Text(field);
        }
    }
    return result;
}

QString DefaultBahnBez(const TKatBahnen& kat) {
    return kat.KatKurz + ' ' + MLText("OCAD") + ' ' + MLText("Bahn");
}

} // namespace

void TBahnImportOCAD::CheckRecord(const TImportLine& first) {
    int unknown = 0;
    const TStaffelLeg laeufer = FindLaeuferOrReject(first, unknown);
    if (Handler.ImportAction != iaNeu) LocateAndCheckBahn(laeufer);
}

void TBahnImportOCAD::ImportRecord(const TRecord& record) {
    const TImportLine& line = record.first();
    ++Counts.Anz;
    QList<int> posten;
    TStaffelLeg laeufer;
    const auto bahn = [&] {
        const TPostenCodes weg = ParsePostenCodes(line);
        posten = InsertPosten(line, weg.Codes);
        laeufer = FindLaeuferOrReject(line, Counts.StartNrs.Fehler);
        ImportBahn(line, weg.Ziel, laeufer);
    };
    if (!TryOrLogError(line, Counts.Bahnen, BahnNotImported, bahn)) return;
    int tbNr = 0;
    if (!TryOrLogError(line, Counts.Teile, TeilNotImported,
                       [&] { tbNr = ImportVariante(line, posten); }))
        return;
    TryOrLogError(line, Counts.StartNrs, "Laeufer nicht gefunden", [&] {
        staffeln_.StoreAndShareKombi(*laeufer.Staffel, laeufer.Leg, {VarName(1), tbNr});
        ++Counts.StartNrs.Updates;
    });
}

TBahnImportOCAD::TStaffelLeg TBahnImportOCAD::FindLaeuferOrReject(const TImportLine& line,
                                                                  int& unknown) {
    const QString text = line.Text(ofLaeufer);
    const qsizetype mark = text.indexOf('.');
    if (mark < 1) Reject("Formatfehler Startnr/Strecke");
    try {
        TImportStaffeln::TStaffel& staffel = staffeln_.StaffelOrReject(text.left(mark).toInt());
        const int leg = TImportStaffeln::LaeuferOrReject(staffel, text.mid(mark + 1).toInt()).LNr;
        if (leg > staffeln_.KatOrReject(staffel).AnzL()) Reject("Laeufer nicht gefunden");
        return {&staffel, leg};
    } catch (const ERejected&) {
        ++unknown;
        throw;
    }
}

bool TBahnImportOCAD::LocateAndCheckBahn(const TStaffelLeg& laeufer) {
    const TKatBahnen& kat = staffeln_.KatOrReject(*laeufer.Staffel);
    const bool isFound = DBs.BahnenDB.Locate(Bahnen::BahnNr, kat.BahnNr(laeufer.Leg)) ||
                         LocateBahn(DefaultBahnBez(kat));
    if (isFound) RejectUnlessSimpleBahn();
    return isFound;
}

void TBahnImportOCAD::ImportBahn(const TImportLine& line, const QString& ziel,
                                 const TStaffelLeg& laeufer) {
    TKatBahnen& kat = staffeln_.KatOrReject(*laeufer.Staffel);
    int& bahnNr = kat.BahnNrs[laeufer.Leg - 1];
    if (LocateAndCheckBahn(laeufer)) {
        ++Counts.Bahnen.Updates;
    } else {
        AppendSimpleBahn(DefaultBahnBez(kat), line.Text(ofStart).mid(1), ziel);
        ++Counts.BahnNrFehler;
    }
    if (bahnNr == AktBahnNr()) return;
    AssignTo(kat.KatNr, {laeufer.Leg}, true);
    bahnNr = AktBahnNr();
}

int TBahnImportOCAD::ImportVariante(const TImportLine& line, const QList<int>& posten) {
    const QList<TVariante>& known = Varianten.Of(AktBahnNr());
    if (const auto same = std::ranges::find(known, posten, &TVariante::Posten);
        same != known.end()) {
        ++Counts.Teile.Updates;
        MarkVarianteImported(same->TbNr);
        return same->TbNr;
    }
    TVariante& variante = AppendSimpleVariante();
    StoreTeil({}, line.Text(ofKm), line.Text(ofHm), posten);
    variante.Posten = posten;
    ++Counts.Teile.Inserts;
    return variante.TbNr;
}
