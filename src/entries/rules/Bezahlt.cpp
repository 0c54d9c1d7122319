#include "entries/rules/Bezahlt.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/Rechnung.h"
#include "tables/dataset/FilterText.h"

namespace {

// Only the records with that value.
void OpenOnly(TKarteiTable& table, const char* field, const QVariant& value) {
    table.SetFilter(FilterText(field, value));
    table.SetFiltered(true);
    table.Open();
}

TStaffelSummen SummenOf(const TMeldungen& meldungen, const TOLWKDaten& wk) {
    TStaffelSummen summen;
    for (const auto& [idNr, staffel] : meldungen.Staffeln()) {
        if (staffel.IsReserve) continue;
        QStringList name{staffel.StartNr.toString(), staffel.Name(), staffel.Kat->KatKurz};
        name.removeAll(QString());
        summen[idNr] = {name.join("  "), staffel.Club->ClubNr, staffel.IstStartgeld,
                        StaffelRechnung(staffel, wk).Summe(), staffel.Bezahlt};
    }
    return summen;
}

} // namespace

TStaffelSummen ReadSummen(const TOLWKDaten& wk) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
    return SummenOf({kats, clubs, teams, &runners}, wk);
}

std::optional<TStaffelSumme> ReadSumme(const TOLWKDaten& wk, int idNr) {
    TKarteiTable team = wk.CreateWKTable(Teiln::Table);
    OpenOnly(team, Teiln::IdNr, idNr);
    if (team.IsEmpty()) return {};
    TKarteiTable kat = wk.CreateWKTable(Kat::Table), club = wk.CreateWKTable(Club::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    OpenOnly(kat, Kat::KatNr, team.FieldByName(Teiln::KatNr).Value());
    OpenOnly(club, Club::ClubNr, team.FieldByName(Teiln::ClubNr).Value());
    OpenOnly(runners, TeilnSt::StIdNr, idNr);
    const TStaffelSummen summen = SummenOf({kat, club, team, &runners}, wk);
    const auto found = summen.find(idNr);
    return found == summen.end() ? std::nullopt : std::optional(found->second);
}

TStaffelSummen ReadBezahlte(const TOLWKDaten& wk) {
    TStaffelSummen summen = ReadSummen(wk);
    std::erase_if(summen, [](const auto& staffel) { return !staffel.second.Bezahlt; });
    return summen;
}

std::optional<TStaffelSumme> ReadBezahlte(const TOLWKDaten& wk, int idNr) {
    std::optional<TStaffelSumme> staffel = ReadSumme(wk, idNr);
    return staffel && staffel->Bezahlt ? staffel : std::nullopt;
}

TUnterschiede VergleicheBezahlte(const TStaffelSummen& before, const TStaffelSummen& after) {
    TUnterschiede unterschiede;
    for (const auto& [idNr, staffel] : after) {
        const auto former = before.find(idNr);
        if (former == before.end() || !former->second.Bezahlt || !staffel.Bezahlt) continue;
        if (former->second.Summe == staffel.Summe) continue;
        unterschiede.push_back(
            {idNr, staffel.Name, staffel.ClubNr, former->second.Summe, staffel.Summe});
    }
    return unterschiede;
}

static bool GoToClub(TKarteiTable& clubDB, int clubNr) {
    return clubNr > VakantClubNr && clubDB.Locate(Club::ClubNr, clubNr);
}

void Buche(TKarteiTable& clubDB, const TBuchungen& buchungen) {
    for (const auto& [clubNr, betrag] : buchungen) {
        if (betrag == 0 || !GoToClub(clubDB, clubNr)) continue;
        clubDB.Edit();
        TField& bezahlt = clubDB.FieldByName(Club::SG(1));
        bezahlt.SetValue(FromCents(ToCents(bezahlt.AsFloat()) + betrag));
        clubDB.Post();
    }
}

TUnterschiede BucheOffen(TKarteiTable& clubDB, const TUnterschiede& unterschiede) {
    TBuchungen buchungen;
    TUnterschiede without;
    for (const TUnterschied& each : unterschiede) {
        if (GoToClub(clubDB, each.ClubNr)) {
            buchungen[each.ClubNr] -= each.Mehr();
        } else {
            without.push_back(each);
        }
    }
    Buche(clubDB, buchungen);
    return without;
}
