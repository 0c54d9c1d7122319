#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "platform/files/Files.h"

// --- One team ---

void TZahlung::SeeMark(bool isMarked, const TStaffelSumme& team) {
    if (isMarked == Bezahlt) return;
    const TCents paid = Summe();
    Bezahlt = isMarked;
    Offen = false;
    if (isMarked) {
        Kasse = Vorher.value_or(std::max(team.Summe, Portal)) - Portal;
        Vorher.reset();
    } else {
        Kasse = Portal < team.Startgeld ? 0 : -Portal;
        Vorher = paid;
    }
}

TCents TZahlung::TakePortal(TCents amount, TCents owed) {
    const TCents news = amount - Portal, paid = Summe();
    // It may tell only now what the desk has taken: no more is new than was open.
    const TCents mehr =
        news > 0 && Kasse > 0 ? std::clamp<TCents>(owed - paid, 0, news) : std::max(news, -paid);
    Portal = amount;
    Kasse = paid + mehr - amount;
    return mehr;
}

// --- All of them ---

TLastLines ReadZahlungen(const TOLWKDaten& wk) {
    constexpr int Command = 1; // that of no window
    TLastLines zahlungen(wk.aktWKVerz, Command);
    // Former versions had a line of its own for a team that has left, until another one took over.
    for (const auto& [team, lines] : TLastLines::TTeams(zahlungen.All())) {
        if (!team.HasLeft) continue;
        if (!zahlungen.All().contains(team.IdNr)) zahlungen.Keep(team.IdNr, lines);
        zahlungen.Forget(team);
    }
    return zahlungen;
}

// "3600;3600;;17;X;": what the portal has said, all that is paid, a field that isn't used, …
TZahlung ZahlungOf(const TLastLines& zahlungen, int idNr) {
    const auto lines = zahlungen.All().find(idNr);
    if (lines == zahlungen.All().end()) return {};
    const QStringList fields = lines->second.front().split(';');
    const auto cents = [&](int field) { return fields.value(field).toLongLong(); };
    const auto isX = [&](int field) { return fields.value(field) == "X"; };
    TZahlung zahlung{cents(0), cents(1) - cents(0), fields.value(3).toInt(), isX(4), isX(5)};
    if (!fields.value(6).isEmpty()) zahlung.Vorher = cents(6);
    return zahlung;
}

void KeepZahlung(TLastLines& zahlungen, int idNr, const TZahlung& z) {
    if (z == TZahlung{.ClubNr = z.ClubNr}) return zahlungen.Forget(idNr);
    const auto mark = [](bool isX) { return QString(isX ? "X" : ""); };
    const QStringList fields{QString::number(z.Portal),
                             QString::number(z.Summe()),
                             {},
                             QString::number(z.ClubNr),
                             mark(z.Bezahlt),
                             mark(z.Offen),
                             z.Vorher ? QString::number(*z.Vorher) : QString()};
    zahlungen.Keep(idNr, {fields.join(';')});
}

void SaveZahlung(const TOLWKDaten& wk, int idNr, const TZahlung& zahlung) try {
    const TLastLinesTurn turn(wk.aktWKVerz);
    TLastLines zahlungen = ReadZahlungen(wk);
    if (zahlung == ZahlungOf(zahlungen, idNr)) return;
    KeepZahlung(zahlungen, idNr, zahlung);
    zahlungen.Save();
} catch (const EFileError& error) {
    qWarning().noquote() << error.what(); // the change itself is stored
}

bool StoreMark(const std::function<void()>& store, const TKarteiTable& teilnDB,
               const TKarteiTable& clubDB, const TOLWKDaten& wk, TCents* toAsk) {
    const TField& mark = teilnDB.FieldByName(Teiln::Bezahlt);
    const bool isMarked = mark.AsBoolean(), wasMarked = mark.OldValue().toBool();
    // Whoever gets a vacant place pays for himself.
    const bool isNew = teilnDB.State() == dsInsert ||
                       teilnDB.FieldByName(Teiln::ClubNr).OldValue().toInt() == VakantClubNr;
    const int idNr = teilnDB.FieldByName(Teiln::IdNr).AsInteger();
    TZahlung zahlung;
    if (!isNew && wasMarked != isMarked) zahlung = ZahlungOf(ReadZahlungen(wk), idNr);
    if (zahlung == TZahlung()) {
        store();
        return false;
    }
    const TStaffelSumme team = ReadSumme(wk, idNr).value_or(TStaffelSumme());
    zahlung.SeeMark(wasMarked, team);
    const TCents before = zahlung.Rest(team.Summe) + (toAsk ? *toAsk : 0);
    TZahlung its = zahlung;
    its.SeeMark(isMarked, team);
    const TCents rest = its.Rest(team.Summe);
    const TCents stands = toAsk && isMarked ? std::max<TCents>(rest, 0) : rest;
    const TCents mehr = stands - before;
    if (mehr == 0) {
        store();
    } else {
        TOwnTable teams(teilnDB), clubs(clubDB);
        TTableTransaction transaction({&teams, &clubs});
        Buche(clubs, {{zahlung.ClubOf(team), mehr}});
        store();
        transaction.Commit();
    }
    if (toAsk) *toAsk = 0;
    if (isMarked) { // it covers what the same save has changed
        const TStaffelSumme now = ReadSumme(wk, idNr).value_or(team);
        its = zahlung;
        its.SeeMark(true, now);
        if (toAsk) *toAsk = stands - its.Rest(now.Summe);
    }
    SaveZahlung(wk, idNr, its);
    return mehr != 0;
}

TBuchungen BuchungenOhne(const TOLWKDaten& wk, int idNr, TCents toAsk) {
    const std::optional<TStaffelSumme> team = ReadBezahlte(wk, idNr);
    TZahlung zahlung = ZahlungOf(ReadZahlungen(wk), idNr);
    if (!team || zahlung == TZahlung()) return {};
    zahlung.SeeMark(true, *team);
    return {{zahlung.ClubOf(*team), -(zahlung.Rest(team->Summe) + toAsk)}};
}

void NoteUnterschiede(TLastLines& zahlungen, const TUnterschiede& unterschiede, bool isPaid) {
    for (const TUnterschied& team : unterschiede) {
        TZahlung zahlung = ZahlungOf(zahlungen, team.IdNr);
        if (isPaid && zahlung == TZahlung()) continue; // its mark says all
        zahlung.SeeMark(true, {.Summe = team.Vorher});
        if (isPaid) zahlung.Kasse += team.Mehr();
        zahlung.ClubNr = team.ClubNr;
        KeepZahlung(zahlungen, team.IdNr, zahlung);
    }
}
