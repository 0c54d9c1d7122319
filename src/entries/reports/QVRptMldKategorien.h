// The list "Kategorien": the classes with their legs and fees.
#pragma once

#include "reports/window/ListForm.h"

class TQVRptMldKategorienForm : public TListForm {
public:
    explicit TQVRptMldKategorienForm(QWidget* owner);

    QString GetCSVHeader() override;
    QString GetCSVRecord(int katNr) override;

protected:
    TQVRptMldKategorienForm(QWidget* owner, const char* name);

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    // Both describe KatDB's current class:
    QString GetKatTypText();
    QString GetXtraLegsText(); // the legs with extra runners: "1,3"

    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
};
