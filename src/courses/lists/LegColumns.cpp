#include "courses/lists/LegColumns.h"

#include "courses/rules/BahnDefs.h"
#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBTables.h"

void TLegColumns::SetCaptions() {
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        form_.ReportWriter.UpdateRptColumnHeader(line_, QString::number(leg), feldId_, leg);
    }
}

void TLegColumns::WarnIfTooFewColumns() {
    const int columnCount = form_.ReportWriter.GetAnzReihenFelder(line_, feldId_);
    const std::pair layout(form_.fld_LayoutNamen->currentText(), columnCount);
    if (std::exchange(checked_, layout) == layout || columnCount >= MaxLegs) return;
    TKarteiTable katDB = AktWK()->CreateWKTable(Kat::Table);
    OpenTable(katDB);
    int maxLegCount = 1;
    for (const TKatBahnen& kat : ReadKatBahnen(katDB))
        maxLegCount = std::max(maxLegCount, kat.AnzL());
    if (columnCount >= maxLegCount) return;
    ShowMeldung(&form_, "Ueberpruefen Sie die Spaltenanzahl",
                "Das Layout zeigt zu wenig Spalten für die Strecken.\\\\nPassen Sie das "
                "Berichtslayout an!");
}
