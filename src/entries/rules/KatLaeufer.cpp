#include "entries/rules/KatLaeufer.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <set>

TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int)>& teams) {
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    std::set<int> xtraLegs;
    for (int leg = 1; leg <= anzL; ++leg) {
        if (katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) xtraLegs.insert(leg);
    }
    return LaeuferVerluste(wk, [&](int team, int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        const bool stays = leg <= anzL && (xtraNr == 0 || xtraLegs.contains(leg));
        return !stays && teams(team);
    });
}

QString KatStartText(const QVariant& katNr, const TKarteiTable& katDB) {
    TOwnTable kats(katDB);
    if (!kats.Locate(Kat::KatNr, katNr)) return "???";
    const int zeit = ReadKat(kats).StartZ1;
    const int nullzeit = AktWK() ? AktWK()->NullZeit : 0;
    return kats.FieldByName(Kat::KatKurz).AsString() + ' ' +
           (zeit < Zeit::Keine ? TWKZeit().Init(zeit, SSMMSS, nullzeit, true).RptText()
                               : MLText("Ohne Startzeit"));
}

QString ErgebnisseText(int staffeln, const QVariant& katNrVon, const QVariant& katNrNach,
                       const TKarteiTable& katDB) {
    if (staffeln == 0) return {};
    const QString text =
        staffeln == 1 ? MLText("1 Staffel hat bereits Zielzeiten, und ihre Ergebnisse koennen sich "
                               "aendern.")
                      : MLText("%1 Staffeln haben bereits Zielzeiten, und ihre Ergebnisse koennen "
                               "sich aendern.")
                            .arg(staffeln);
    return text + '\n' + MLText("Start:") + ' ' + KatStartText(katNrVon, katDB) + " -> " +
           KatStartText(katNrNach, katDB);
}

void LeereKategorie(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr) {
    TOwnTable kats(katDB);
    TryChanges(kats, [&] {
        TOwnTable teams(teilnDB);
        if (teams.Locate(Teiln::KatNr, katNr) || !kats.Locate(Kat::KatNr, katNr)) return;
        if (kats.FieldByName(Kat::Vakant).AsInteger() <= 0) return;
        kats.SetValues({&kats.FieldByName(Kat::Vakant)}, {0});
    });
}

std::set<int> IdNrsOf(const TKarteiTable& teilnDB, int katNr) {
    TOwnTable teams(teilnDB);
    std::set<int> idNrs;
    for (TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::KatNr}); team.Next();) {
        if (team.Value(1) == katNr) idNrs.insert(team.Value(0).toInt());
    }
    return idNrs;
}

std::function<bool(int)> StaffelnOf(const TKarteiTable& teilnDB, int katNr) {
    return [idNrs = IdNrsOf(teilnDB, katNr)](int team) { return idNrs.contains(team); };
}
