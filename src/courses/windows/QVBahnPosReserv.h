// The window "Ersatzposten": pairs of a control and the code whose punch counts for it too.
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
