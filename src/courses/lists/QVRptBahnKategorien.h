// The list "Zuordnung Kategorie - Bahn": each class with the courses of its legs.
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/rules/BahnDefs.h"

class TQVRptBahnKategorienForm : public TBahnListForm {
public:
    explicit TQVRptBahnKategorienForm(QWidget* owner);

protected:
    void LinkTables() override;
    void BeforeWrite() override;
    void WriteRecord(int katNr, TGridRecord row) override;

private:
    void WriteLegCourseLine(int leg, int bahnNr);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable AuswKatTypDB{{}, KatTyp::Table};
    TBahnDefs bahnen_;
};
