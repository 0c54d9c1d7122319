// Repairs the present archive.
#pragma once

#include "reports/repair/OLRptWKReparierenBase.h"

class TOLRptArchivReparierenForm : public TOLRptWKReparierenBaseForm {
public:
    explicit TOLRptArchivReparierenForm(QWidget* owner);

protected:
    void InitForm() override;
    void OpenRepairWK() override;
    void CreateTempWK() override;
    void InitRepairRec(TDataSet& table, const QString& tableName) override;
};
