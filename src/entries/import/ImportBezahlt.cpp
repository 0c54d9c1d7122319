#include "entries/import/ImportBezahlt.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Rechnung.h"
#include "framework/basics/ZNML.h"
#include "imports/FeeTexts.h"

// Without runners: what clubs have beside their teams needs none.
static void WithClubs(const TOLWKDaten& wk, const std::function<void(const TMldClub&)>& use) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    for (TKarteiTable* table : {&kats, &clubs, &teams}) table->Open();
    const TMeldungen meldungen(kats, clubs, teams, nullptr);
    for (clubs.First(); !clubs.Eof(); clubs.Next()) {
        const int clubNr = clubs.FieldByName(Club::ClubNr).AsInteger();
        if (clubNr != VakantClubNr && clubNr != BckClubNr) use(*meldungen.FindClub(clubNr));
    }
}

void TImportBezahlt::ReadClubs(const TOLWKDaten& wk) {
    clubs_.clear();
    WithClubs(wk, [this](const TMldClub& club) {
        if (!club.Staffeln.empty()) clubs_ += club.ClubNr;
    });
}

void TImportBezahlt::TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const {
    WithClubs(wk, [&](const TMldClub& club) {
        if (!club.Staffeln.empty() || !clubs_.contains(club.ClubNr)) return;
        const TRechnung rechnung = ClubRechnung(club, wk);
        QStringList money;
        for (const auto& [what, cents] : {std::pair("Bezahlt", rechnung.Bezahlt),
                                          std::pair("Sondergebuehren", rechnung.Extras())}) {
            if (cents != 0) money += MLText(what) + ' ' + FeeText(FromCents(cents));
        }
        if (money.isEmpty()) return;
        protokoll.TellChange("Vereine", "Keine Staffel mehr, das Geld steht in keiner Rechnung",
                             FormatClubAbkOrt(club.Ort, club.Abk) + ": " + money.join(", "));
    });
}

void TImportBezahlt::Begin(const TOLWKDaten& wk) {
    before_ = ReadBezahlte(wk);
    said_.clear();
}

void TImportBezahlt::Book(const TOLWKDaten& wk, TKarteiTable& clubDB, IImportProtokoll& protokoll) {
    TUnterschiede changes = VergleicheBezahlte(before_, ReadBezahlte(wk));
    std::erase_if(changes, [this](const TUnterschied& team) { return said_.contains(team.IdNr); });
    const auto tell = [&](const TUnterschiede& teams, const char* what) {
        for (const TUnterschied& team : teams) {
            protokoll.TellChange(
                "Bezahlte Staffeln", what,
                NewFeeText(team.Name, FromCents(team.Vorher), FromCents(team.Jetzt)));
        }
    };
    const TUnterschiede without = BucheOffen(clubDB, changes);
    std::erase_if(changes, [&](const TUnterschied& team) {
        return std::ranges::find(without, team.IdNr, &TUnterschied::IdNr) != without.end();
    });
    tell(changes, "Der Unterschied ist offen");
    tell(without, "Ohne Verein steht der offene Unterschied in keiner Rechnung");
}
