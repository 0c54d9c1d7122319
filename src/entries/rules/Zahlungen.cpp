#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Rechnung.h"
#include "platform/files/Files.h"
#include "tables/dataset/FilterText.h"

// --- What teams owe and have paid ---

TStaffelSummen ReadSummen(const TOLWKDaten& wk, int idNr) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    if (idNr != 0) {
        teams.SetFilter(FilterText(Teiln::IdNr, idNr));
        runners.SetFilter(FilterText(TeilnSt::StIdNr, idNr));
        for (TKarteiTable* table : {&teams, &runners}) table->SetFiltered(true);
    }
    for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
    const TMeldungen meldungen(kats, clubs, teams, &runners, wk.aktWKVerz);
    TStaffelSummen summen;
    for (const auto& [team, staffel] : meldungen.Staffeln()) {
        if (staffel.IsReserve) continue;
        QStringList name{staffel.StartNr.toString(), staffel.Name(), staffel.Kat->KatKurz};
        name.removeAll(QString());
        const TRechnung rechnung = StaffelRechnung(staffel, wk);
        summen[team] = {.Name = name.join("  "),
                        .ClubNr = staffel.Club->ClubNr,
                        .Startgeld = staffel.IstStartgeld,
                        .Summe = rechnung.Summe(),
                        .Bezahlt = staffel.Bezahlt,
                        .Gezahlt = rechnung.Bezahlt,
                        .Portal = staffel.Zahlung.Portal};
    }
    return summen;
}

// --- Where they are known ---

TLastLines ReadZahlungen(const QString& wkVerz) {
    constexpr int Command = 1; // that of no window
    return {wkVerz, Command};
}

// "3600;3000". Former versions have more fields, and have booked the rest to the club.
TZahlung ZahlungOf(const TLastLines& zahlungen, int idNr) {
    const auto lines = zahlungen.All().find(idNr);
    if (lines == zahlungen.All().end()) return {};
    const QStringList fields = lines->second.front().split(';');
    TZahlung zahlung{.Portal = fields[0].toLongLong()};
    if (fields.size() == 2 && !fields[1].isEmpty()) zahlung.Gezahlt = fields[1].toLongLong();
    return zahlung;
}

void KeepZahlung(TLastLines& zahlungen, int idNr, const TStaffelSumme& team) {
    const bool isMarkEnough = team.Gezahlt == (team.Bezahlt ? team.Summe : 0);
    if (team.Portal == 0 && isMarkEnough) return zahlungen.Forget(idNr);
    const QString gezahlt = isMarkEnough ? QString() : QString::number(team.Gezahlt);
    zahlungen.Keep(idNr, {QString::number(team.Portal) + ';' + gezahlt});
}

static void ChangeZahlungen(const TOLWKDaten& wk,
                            const std::function<void(TLastLines& zahlungen)>& change) try {
    const TLastLinesTurn turn(wk.aktWKVerz);
    TLastLines zahlungen = ReadZahlungen(wk.aktWKVerz);
    const TLastLines::TTeams before = zahlungen.All();
    change(zahlungen);
    if (zahlungen.All() != before) zahlungen.Save();
} catch (const EFileError& error) {
    qWarning().noquote() << error.what();
}

// --- What changes them ---

void TStaffelSumme::FolgeZahlung(const TStaffelSumme& before) {
    Portal = before.Portal;
    if (Bezahlt == before.Bezahlt) {
        Gezahlt = before.Gezahlt;
    } else if (Bezahlt) {
        Gezahlt = std::max(Summe, Portal);
    } else {
        Gezahlt = Portal < Startgeld ? Portal : 0;
    }
}

TUnterschiede FolgeZahlungen(TLastLines& zahlungen, const TStaffelSummen& before,
                             const TStaffelSummen& after) {
    TUnterschiede unterschiede;
    for (const auto& [idNr, was] : before) {
        const auto found = after.find(idNr);
        if (found == after.end() || found->second.ClubNr == VakantClubNr) {
            zahlungen.Forget(idNr);
            continue;
        }
        TStaffelSumme now = found->second;
        now.FolgeZahlung(was);
        KeepZahlung(zahlungen, idNr, now);
        if (now.Bezahlt && was.Bezahlt && now.Summe != was.Summe) {
            unterschiede.push_back({idNr, now.Name, was.Summe, now.Summe});
        }
    }
    return unterschiede;
}

TUnterschiede FolgeZahlungen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr) try {
    const TStaffelSummen after = ReadSummen(wk, idNr);
    TUnterschiede unterschiede;
    ChangeZahlungen(wk, [&](TLastLines& zahlungen) {
        unterschiede = FolgeZahlungen(zahlungen, before, after);
    });
    return unterschiede;
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

void BezahleUnterschiede(const TOLWKDaten& wk, const TUnterschiede& unterschiede) {
    TStaffelSummen summen = ReadSummen(wk);
    ChangeZahlungen(wk, [&](TLastLines& zahlungen) {
        for (const TUnterschied& team : unterschiede) {
            TStaffelSumme& summe = summen[team.IdNr];
            summe.Gezahlt += team.Jetzt - team.Vorher;
            KeepZahlung(zahlungen, team.IdNr, summe);
        }
    });
}
