#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Rechnung.h"
#include "platform/files/Files.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"
#include "tables/engine/SharedFiles.h"

// --- What teams owe and have paid ---

TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr) {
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
        const TZahlung& stored = staffel.Zahlung;
        const bool hasLeft = staffel.Club->ClubNr == VakantClubNr; // and has taken it along
        const bool isKept = !hasLeft || (stored.Gezahlt == 0 && stored.Portal == 0);
        summen[team] = {.Name = name.join("  "),
                        .ClubNr = staffel.Club->ClubNr,
                        .Startgeld = staffel.IstStartgeld,
                        .Summe = rechnung.Summe(),
                        .Bezahlt = staffel.Bezahlt,
                        .IsNoted = isKept && staffel.Bezahlt == stored.Bezahlt,
                        .Gezahlt = hasLeft ? 0 : rechnung.Bezahlt,
                        .Portal = hasLeft ? 0 : stored.Portal};
    }
    return summen;
}

int AnzZahlungen(const TOLWKDaten& wk) {
    return static_cast<int>(std::ranges::count_if(
        ReadKonten(wk), [](const auto& team) { return team.second.Gezahlt != 0; }));
}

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

// --- Storing it ---

TStaffelSummen NoteMarks(const TOLWKDaten& wk, int idNr) {
    const TStaffelSummen teams = ReadKonten(wk, idNr);
    TStaffelSummen news = teams;
    std::erase_if(news, [](const auto& team) { return team.second.IsNoted; });
    try {
        StoreZahlungen(wk, news);
    } catch (const EDatabaseError& error) {
        qWarning().noquote() << error.what();
    }
    return teams;
}

// The change itself is stored by now.
TStaffelSummen NewlyOpen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr) try {
    return before.empty() ? before : NewlyOpen(before, NoteMarks(wk, idNr));
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

void BezahleRest(const TOLWKDaten& wk, TStaffelSummen teams) {
    std::erase_if(teams, [](const auto& team) { return !team.second.Bezahlt; });
    for (auto& [idNr, team] : teams) team.Gezahlt = team.Summe;
    StoreZahlungen(wk, teams);
}

// --- The table ---

// Of two PCs one makes it, and the other one waits for that.
void MakeZahlungDB(const QString& wkVerz) {
    const auto isThere = [&] { return TKarteiTable(wkVerz, Zahlung::Table).Exists(); };
    if (isThere()) return;
    constexpr int longest = 5000; // milliseconds
    const TFileLock alone(FindPath(WithSlash(wkVerz) + "Zahlung.lck"), longest);
    if (!isThere()) CreateZahlungDB(wkVerz, Zahlung::Table);
}

std::map<int, TZahlung> ReadZahlungen(const QString& wkVerz) {
    std::map<int, TZahlung> zahlungen;
    TKarteiTable table(wkVerz, Zahlung::Table);
    if (!table.Exists()) return zahlungen;
    table.Open();
    const QStringList fields{Zahlung::StIdNr, Zahlung::Bezahlt, Zahlung::Gezahlt, Zahlung::Portal};
    for (TRecordReader record(table, fields); record.Next();) {
        zahlungen[record.Value(0).toInt()] = {record.Value(1).toBool(),
                                              ToCents(record.Value(2).toDouble()),
                                              ToCents(record.Value(3).toDouble())};
    }
    return zahlungen;
}

void StoreZahlungen(const TOLWKDaten& wk, const TStaffelSummen& teams) {
    if (teams.empty()) return;
    MakeZahlungDB(wk.aktWKVerz);
    TOwnTable table(wk.CreateWKTable(Zahlung::Table));
    TTableTransaction transaction({&table});
    table.Refresh();
    const std::vector<TField*> fields =
        table.FieldList(Keys(Zahlung::StIdNr, Zahlung::Bezahlt, Zahlung::Gezahlt, Zahlung::Portal));
    for (const auto& [idNr, team] : teams) {
        if (!table.Locate(Zahlung::StIdNr, idNr)) table.Append();
        table.SetValues(fields,
                        {idNr, team.Bezahlt, FromCents(team.Gezahlt), FromCents(team.Portal)});
    }
    transaction.Commit();
}
