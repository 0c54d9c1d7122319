// The window that repairs the open relay competition, or one that is too damaged to be opened.
#pragma once

#include "reports/repair/OLRptWKReparierenBase.h"

class TQVRptWKReparierenForm : public TOLRptWKReparierenBaseForm {
public:
    explicit TQVRptWKReparierenForm(QWidget* owner);

protected:
    void OpenRepairWK() override;
    TRepairSchema Art() const override { return RepairSchemaOfWK(); }
    QString LostSettingsText() const override;
    void AfterRepair() override;
};
