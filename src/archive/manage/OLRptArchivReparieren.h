// Repairs the current archive.
#pragma once

#include "reports/repair/OLRptWKReparierenBase.h"

class TOLRptArchivReparierenForm : public TOLRptWKReparierenBaseForm {
public:
    explicit TOLRptArchivReparierenForm(QWidget* owner);

protected:
    void InitForm() override;
    void OpenRepairWK() override;
    TRepairSchema Art() const override { return RepairSchemaOfArchiv(); }
    QString LostSettingsText() const override;
};
