#include "data/dialogs/WKListe.h"

#include "data/schema/FieldNames.h"

TMemTable CreateWKListDB() {
    return TMemTable("WKListe", {{WKCfg::WKBez, ftString, 80},
                                 {WKCfg::WKNzDatum, ftDate},
                                 {WKCfg::WKNullzeit, ftString, 20},
                                 {"WKOrdner", ftString, 255},
                                 {"WKIstEtappenAnz", ftSmallint}});
}

TZNAuswahlView* AddWKListView(TZNAuswahlGrid& grid, TMemTable& listDB) {
    auto* view = dynamic_cast<TZNAuswahlView*>(grid.AddView("tvWKListe"));
    grid.AddLevel("lvWKListe", "", view);
    view->Options.MultiSelect = false;
    view->ApplyOptions();
    view->NoDataText = "Kein Wettkampf gefunden";
    view->AddColumns({
        {WKCfg::WKBez, "Bezeichnung", 250},
        {WKCfg::WKNzDatum, "Datum", 80},
        {WKCfg::WKNullzeit, "Nullzeit", 70},
        {"WKOrdner", "Ordner", 180},
    });
    view->Column(WKCfg::WKNullzeit).Alignment = Qt::AlignRight;
    view->Column(WKCfg::WKNzDatum).SetSortOrder(soAscending);
    view->SetDataSet(&listDB);
    return view;
}
