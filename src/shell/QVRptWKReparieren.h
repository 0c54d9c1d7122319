// Repairs the open relay competition, or the one that was too damaged to be opened.
#pragma once

#include "reports/repair/OLRptWKReparierenBase.h"

class TQVRptWKReparierenForm : public TOLRptWKReparierenBaseForm {
public:
    explicit TQVRptWKReparierenForm(QWidget* owner);

protected:
    void OpenRepairWK() override;
    void CreateTempWK() override;
    void InitRepairRec(TDataSet& table, const QString& tableName) override;
    void AfterRepair() override;
};
