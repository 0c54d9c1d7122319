#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Rechnung.h"
#include "platform/files/Files.h"
#include "tables/dataset/FilterText.h"

// --- What teams owe and have paid ---

// Without the folder by the marks alone.
static TStaffelSummen Read(const TOLWKDaten& wk, int idNr, const QString& wkVerz) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    if (idNr != 0) {
        teams.SetFilter(FilterText(Teiln::IdNr, idNr));
        runners.SetFilter(FilterText(TeilnSt::StIdNr, idNr));
        for (TKarteiTable* table : {&teams, &runners}) table->SetFiltered(true);
    }
    for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
    const TMeldungen meldungen(kats, clubs, teams, &runners, wkVerz);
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

TStaffelSummen ReadSummen(const TOLWKDaten& wk, int idNr) {
    return Read(wk, idNr, {});
}

TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr) {
    return Read(wk, idNr, wk.aktWKVerz);
}

int AnzZahlungen(const TOLWKDaten& wk) {
    return static_cast<int>(std::ranges::count_if(
        ReadKonten(wk), [](const auto& team) { return team.second.Gezahlt != 0; }));
}

// --- Where they are known ---

constexpr int Command = 1; // that of no window

TLastLines ReadZahlungen(const QString& wkVerz) {
    return {wkVerz, Command};
}

// "3600;3000", or "3600;" where the mark says all.
TZahlung ZahlungOf(const TLastLines& zahlungen, int idNr) {
    const auto lines = zahlungen.All().find(idNr);
    if (lines == zahlungen.All().end()) return {};
    const QStringList fields = lines->second.front().split(';');
    TZahlung zahlung{.Portal = fields[0].toLongLong()};
    if (!fields.value(1).isEmpty()) zahlung.Gezahlt = fields[1].toLongLong();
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
    TLastLines::Change(wk.aktWKVerz, Command, change);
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

TStaffelSummen FolgeZahlungen(TLastLines& zahlungen, const TStaffelSummen& before,
                              const TStaffelSummen& after) {
    TStaffelSummen offen;
    for (auto [idNr, was] : before) {
        const auto found = after.find(idNr);
        if (found == after.end() || found->second.ClubNr == VakantClubNr) {
            zahlungen.Forget(idNr);
            continue;
        }
        TStaffelSumme now = found->second;
        if (now == was) continue;
        const TZahlung zahlung = ZahlungOf(zahlungen, idNr);
        was.Portal = zahlung.Portal;
        was.Gezahlt = zahlung.Gezahlt.value_or(was.Gezahlt);
        now.FolgeZahlung(was);
        KeepZahlung(zahlungen, idNr, now);
        const bool isAsked = was.Bezahlt && now.Bezahlt && now.Summe != was.Summe;
        if (isAsked && now.Gezahlt != now.Summe) offen[idNr] = now;
    }
    return offen;
}

TStaffelSummen FolgeZahlungen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr) try {
    TStaffelSummen offen;
    if (before.empty()) return offen;
    const TStaffelSummen after = ReadSummen(wk, idNr);
    if (after == before) return offen; // as mostly: then nothing waits for the file
    ChangeZahlungen(
        wk, [&](TLastLines& zahlungen) { offen = FolgeZahlungen(zahlungen, before, after); });
    return offen;
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

void BezahleRest(const TOLWKDaten& wk, const TStaffelSummen& teams) {
    ChangeZahlungen(wk, [&](TLastLines& zahlungen) {
        for (auto [idNr, team] : teams) {
            team.Portal = ZahlungOf(zahlungen, idNr).Portal;
            team.Gezahlt = team.Summe;
            KeepZahlung(zahlungen, idNr, team);
        }
    });
}
