#include "results/rules/ChipZeiten.h"

#include "data/rules/Ranking.h"

std::vector<TFieldDef> ChipZeitenFields() {
    using namespace ChipZeiten;
    std::vector<TFieldDef> fields{{ImNotstart, ftBoolean}};
    for (const char* name : {IdNr, LastPOK, ncKen, Start, ChipZeiten::Zeit, ZeitDiff, Pl}) {
        fields.push_back({name, ftInteger});
    }
    for (int spalte = 1; spalte <= MaxSpalten; ++spalte) {
        for (const TNumberedField& name : {ChipZeit, ChipZeitDiff, ChipPl}) {
            fields.push_back({name(spalte), ftInteger});
        }
    }
    return fields;
}

void RechneChipPlaetze(TDataSet& table, int spalte) {
    const auto field = [&](const char* ofZiel, const TNumberedField& ofPosten) -> TField& {
        return table.FieldByName(spalte == 0 ? ofZiel : ofPosten(spalte));
    };
    const TField& zeit = field(ChipZeiten::Zeit, ChipZeiten::ChipZeit);
    TField& diff = field(ChipZeiten::ZeitDiff, ChipZeiten::ChipZeitDiff);
    TField& pl = field(ChipZeiten::Pl, ChipZeiten::ChipPl);
    const TField& ncKen = table.FieldByName(ChipZeiten::ncKen);
    const TField& lastPOK = table.FieldByName(ChipZeiten::LastPOK);

    TRangliste liste;
    std::vector<TBookmark> rows;
    for (table.First(); !table.Eof(); table.Next()) {
        const bool qualifies = !zeit.Value().isNull() &&
                               (spalte == 0 ? ncKen.AsInteger() == 0 : lastPOK.AsInteger() < 0);
        liste.Add(static_cast<int>(rows.size()),
                  TWKZeit().Init(qualifies ? zeit.AsInteger() : Zeit::Keine));
        rows.push_back(table.GetBookmark());
    }
    for (const TRangliste::TPlatz& platz : liste.Plaetze()) {
        table.GotoBookmark(rows[platz.IdNr]);
        table.Edit();
        pl.SetValue(platz.Pl > 0 ? platz.Pl : -1);
        diff.SetValue(platz.Diff);
        table.Post();
    }
}
