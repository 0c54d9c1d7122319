// The list "Teilnehmerzahlen pro Bahn/Kombination": how many maps each leg needs of each.
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/lists/LegColumns.h"
#include "courses/rules/BahnZahlen.h"

class TQVRptBahnVerteilungTzForm : public TBahnListForm {
public:
    explicit TQVRptBahnVerteilungTzForm(QWidget* owner);

protected:
    void AdjustColumnHeaders() override { legColumns_.SetCaptions(); }
    void BeforeWrite() override;
    void WriteRecord(int bahnNr, TGridRecord row) override;
    void AfterRefresh() override { legColumns_.Check(); }

private:
    void WriteBahnHeader(const TBahnDef& bahn);
    void WriteKombiLine(int bahnNr, const TKombiAnz& count);

    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& BahnenDB = Table(Bahnen::Table);
    TKarteiTable& BahnTeilDB = Table(BahnTeil::Table, BahnTeil::ByTbNrVar);
    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table, TeilnSt::ByStLNr);
    TLegColumns legColumns_{*this, 1, Feld::Anzahl};
    TBahnDefs bahnen_;
    std::optional<TBahnZahlen> zahlen_;
};
