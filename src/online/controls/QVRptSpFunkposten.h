// The list of the radio controls, also the base of the forms that upload them. Each line has the
// IdNr of its record in SpKat.
#pragma once

#include "online/controls/FunkpostenColumns.h"
#include "reports/window/ListForm.h"

class TQVRptSpFunkpostenForm : public TListForm {
public:
    explicit TQVRptSpFunkpostenForm(QWidget* owner, const char* name = "QVRptSpFunkpostenForm");

protected:
    TKarteiTable& SpKatDB = AddTable(SpKat::Table);
    TKarteiTable& RefSpKatDB = AddTable(SpKat::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& PosbesDB = AddTable(PosBes::Table);

    virtual void WriteLine(TReportFelder& zeile); // for the current record of SpKatDB

    void FillAuswahl() override;
    void SetListTitel() override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    TFunkpostenColumns columns_;
};
