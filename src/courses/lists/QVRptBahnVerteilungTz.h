// The list "Teilnehmerzahlen pro Bahn/Kombination": how many maps of each forking each leg
// needs.
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/lists/LegColumns.h"
#include "courses/rules/BahnCounts.h"

class TQVRptBahnVerteilungTzForm : public TBahnListForm {
public:
    explicit TQVRptBahnVerteilungTzForm(QWidget* owner);

protected:
    void AdjustColumnHeaders() override { legColumns_.SetCaptions(); }
    void BeforeWrite() override;
    void WriteRecord(int bahnNr, TGridRecord row) override;
    void AfterRefresh() override { legColumns_.WarnIfTooFewColumns(); }

private:
    void WriteBahnHeader(const TBahnDef& bahn);
    void WriteKombiLine(int bahnNr, const TKombiAnz& count);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    TLegColumns legColumns_{*this, 1, Feld::Anzahl};
    TBahnDefs bahnen_;
    std::optional<TBahnCounts> zahlen_;
};
