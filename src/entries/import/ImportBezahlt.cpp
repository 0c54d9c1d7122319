#include "entries/import/ImportBezahlt.h"

#include "imports/FeeTexts.h"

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
