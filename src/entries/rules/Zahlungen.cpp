#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Rechnung.h"
#include "platform/files/Files.h"
#include "tables/dataset/FilterText.h"
#include "tables/engine/SharedFiles.h"

// --- What teams owe and have paid ---

static TMeldungen ReadMeldungen(const TOLWKDaten& wk, int idNr) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    if (idNr != 0) {
        teams.SetFilter(FilterText(Teiln::IdNr, idNr));
        runners.SetFilter(FilterText(TeilnSt::StIdNr, idNr));
        for (TKarteiTable* table : {&teams, &runners}) table->SetFiltered(true);
    }
    for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
    return {kats, clubs, teams, &runners, wk.aktWKVerz};
}

TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr) {
    const TMeldungen meldungen = ReadMeldungen(wk, idNr);
    TStaffelSummen summen;
    for (const auto& [team, staffel] : meldungen.Staffeln()) {
        if (staffel.IsReserve) continue;
        QStringList name{staffel.StartNr.toString(), staffel.Name(), staffel.Kat->KatKurz};
        name.removeAll(QString());
        const TRechnung rechnung = StaffelRechnung(staffel, wk);
        TZahlung zahlung{staffel.Bezahlt, rechnung.Bezahlt, staffel.Zahlung.Portal,
                         staffel.Zahlung.Gebucht};
        // Who has left has taken it along.
        if (staffel.Club->ClubNr == VakantClubNr) zahlung = {staffel.Bezahlt};
        summen[team] = {zahlung,
                        staffel.Zahlung,
                        name.join("  "),
                        staffel.Club->ClubNr,
                        staffel.IstStartgeld,
                        rechnung.Summe()};
    }
    return summen;
}

TCents OffenerBetrag(const TOLWKDaten& wk, int clubNr) {
    const TMeldungen meldungen = ReadMeldungen(wk, 0);
    const TMldClub* const club = meldungen.FindClub(clubNr);
    return club ? ClubRechnung(*club, wk).Offen() : 0;
}

// --- Storing it ---

// Of two PCs one makes it, and the other one waits for that.
void MakeZahlungDB(const TOLWKDaten& wk) {
    const auto isThere = [&] { return wk.CreateWKTable(Zahlung::Table).Exists(); };
    if (isThere()) return;
    constexpr int longest = 5000; // milliseconds
    const TFileLock alone(FindPath(WithSlash(wk.aktWKVerz) + "Zahlung.lck"), longest);
    if (!isThere()) CreateZahlungDB(wk.aktWKVerz, Zahlung::Table);
}

TStaffelSummen ChangeZahlungen(const TOLWKDaten& wk, int idNr,
                               const std::function<void(int idNr, TStaffelSumme& team)>& change) {
    MakeZahlungDB(wk);
    TOwnTable table(wk.CreateWKTable(Zahlung::Table));
    TTableTransaction transaction({&table});
    const std::vector<TField*> fields = table.FieldList(Keys(
        Zahlung::StIdNr, Zahlung::Bezahlt, Zahlung::Gezahlt, Zahlung::Portal, Zahlung::Gebucht));
    TStaffelSummen teams = ReadKonten(wk, idNr);
    for (auto& [team, its] : teams) {
        change(team, its);
        if (its.IsStored()) continue;
        if (!table.Locate(Zahlung::StIdNr, team)) table.Append();
        table.SetValues(fields, {team, its.Bezahlt, FromCents(its.Gezahlt), FromCents(its.Portal),
                                 FromCents(its.Gebucht)});
    }
    transaction.Commit();
    return teams;
}

TStaffelSummen NoteMarks(const TOLWKDaten& wk, int idNr) {
    TStaffelSummen teams = ReadKonten(wk, idNr);
    const auto isStored = [](const auto& team) { return team.second.IsStored(); };
    if (std::ranges::all_of(teams, isStored)) return teams; // as mostly
    try {
        return ChangeZahlungen(wk, idNr, [](int, const TStaffelSumme&) {});
    } catch (const EDatabaseError& error) {
        qWarning().noquote() << error.what();
        return teams;
    }
}

// --- The question whether the difference is paid ---

TStaffelSummen NewlyOpen(const TStaffelSummen& before, const TStaffelSummen& now) {
    TStaffelSummen open;
    for (const auto& [idNr, team] : now) {
        const auto was = before.find(idNr);
        const bool isAsked = was != before.end() && was->second.Bezahlt && team.Bezahlt &&
                             team.Summe != was->second.Summe;
        if (isAsked && team.Gezahlt != team.Summe) open[idNr] = team;
    }
    return open;
}

// The change itself is stored by now.
TStaffelSummen NewlyOpen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr) try {
    return before.empty() ? before : NewlyOpen(before, NoteMarks(wk, idNr));
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

void BezahleRest(const TOLWKDaten& wk, const TStaffelSummen& teams) {
    if (teams.empty()) return;
    ChangeZahlungen(
        wk, teams.size() == 1 ? teams.begin()->first : 0, [&](int idNr, TStaffelSumme& team) {
            const auto found = teams.find(idNr);
            if (found == teams.end() || !team.Bezahlt) return;
            const TStaffelSumme& asked = found->second;
            team.Gezahlt = asked.Gezahlt < asked.Summe ? std::max(team.Gezahlt, asked.Summe)
                                                       : std::min(team.Gezahlt, asked.Summe);
            team.Gebucht = std::min(team.Gebucht, team.Gezahlt);
        });
}
