// The list "Ersatzposten": controls and their spare controls, with warnings.
#pragma once

#include "courses/lists/BahnListForm.h"

class TQVRptBahnPosReservForm : public TBahnListForm {
public:
    explicit TQVRptBahnPosReservForm(QWidget* owner);

protected:
    void SelectAuswahlRows(const QString& list) override;
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    TKarteiTable& PosreservDB = AddTable(PosReserv::Table);
    TKarteiTable& PosbesDB = AddTable(PosBes::Table);
};
