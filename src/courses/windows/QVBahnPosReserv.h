// The window "Ersatzposten": pairs of a control and its replacement control.
#pragma once

#include "courses/windows/BahnWorkForm.h"

class TQVBahnPosReservForm : public TBahnWorkForm {
public:
    explicit TQVBahnPosReservForm(QWidget* owner);

protected:
    void AfterCreate() override;
    void ValidateRecord() override;

private:
    TKarteiTable& PosbesDB = AddTable(PosBes::Table);
};
