// Repairs the open relay competition, or the one that was too damaged to be opened.
#pragma once

#include "reports/repair/OLRptWKReparierenBase.h"

class TQVRptWKReparierenForm : public TOLRptWKReparierenBaseForm {
public:
    explicit TQVRptWKReparierenForm(QWidget* owner);

protected:
    void OpenRepairWK() override;
    TReparaturArt Art() const override { return WettkampfReparatur(); }
    QString LostSettingsText() const override;
    void AfterRepair() override;
};
