#include "entries/rules/Zahlungen.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

// --- One team ---

void TZahlung::SeeMark(bool isMarked, TCents fee) {
    if (!isMarked) {
        Gezahlt = Verein;
    } else if (!Bezahlt) {
        Gezahlt = fee;
    }
    Bezahlt = isMarked;
}

TCents TZahlung::TakeAmount(TCents liste, TCents fee) {
    const TCents news = liste - Liste;
    const bool hasDesk = Gezahlt > Liste;
    Liste = liste;
    // The list may tell only now what the desk has taken: no more is new than was open.
    const TCents mehr =
        news > 0 && hasDesk ? std::clamp<TCents>(fee - Gezahlt, 0, news) : std::max(news, -Gezahlt);
    Gezahlt += mehr;
    return mehr;
}

TCents TZahlung::TakeMark(TCents amount) {
    const TCents mehr = std::max<TCents>(amount - Gezahlt, 0);
    Gezahlt += mehr;
    return mehr;
}

// --- All of them ---

TLastLines ReadZahlungen(const TOLWKDaten& wk) {
    constexpr int Command = 1; // that of no window
    return {wk.aktWKVerz, Command};
}

TZahlung ZahlungOf(const TLastLines& zahlungen, TLastTeam team) {
    const auto lines = zahlungen.All().find(team);
    if (lines == zahlungen.All().end()) return {};
    const QStringList fields = lines->second.front().split(';');
    const auto cents = [&](int field) { return fields.value(field).toLongLong(); };
    const auto isX = [&](int field) { return fields.value(field) == "X"; };
    return {cents(0), cents(1), cents(2), fields.value(3).toInt(), isX(4), isX(5)};
}

void KeepZahlung(TLastLines& zahlungen, TLastTeam team, const TZahlung& z) {
    if (z == TZahlung()) return zahlungen.Forget(team);
    QStringList fields;
    for (const TCents number : {z.Liste, z.Gezahlt, z.Verein, TCents(z.ClubNr)}) {
        fields += QString::number(number);
    }
    for (const bool isX : {z.Bezahlt, z.Offen}) fields += isX ? "X" : "";
    zahlungen.Keep(team, {fields.join(';')});
}

bool StoreMark(const std::function<void()>& store, const TKarteiTable& teilnDB,
               const TKarteiTable& clubDB, const TOLWKDaten& wk) {
    const TField& mark = teilnDB.FieldByName(Teiln::Bezahlt);
    const bool isMarked = mark.AsBoolean();
    TZahlung zahlung;
    if (teilnDB.State() != dsInsert && mark.OldValue().toBool() != isMarked) {
        zahlung = ZahlungOf(ReadZahlungen(wk), teilnDB.FieldByName(Teiln::IdNr).AsInteger());
    }
    // In the place of a team that has withdrawn another one pays for itself.
    if (zahlung.Verein == 0 ||
        teilnDB.FieldByName(Teiln::ClubNr).OldValue().toInt() != zahlung.ClubNr) {
        store();
        return false;
    }
    TOwnTable teams(teilnDB), clubs(clubDB);
    TTableTransaction transaction({&teams, &clubs});
    Buche(clubs, {{zahlung.ClubNr, isMarked ? -zahlung.Verein : zahlung.Verein}});
    store();
    transaction.Commit();
    return true;
}
