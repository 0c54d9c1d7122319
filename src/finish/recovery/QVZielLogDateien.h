// "Log-Dateien einlesen": inserts cards into the competition from this PC's chip log, from its
// emergency log, or from a log file of another PC.
#pragma once

#include "finish/recovery/ChipLogForm.h"

class TQVZielLogDateienForm : public TChipLogForm {
public:
    explicit TQVZielLogDateienForm(QWidget* owner);

    TZNCheckbox* fld_KeepAssign;
    TZNButton* miOpenNotfallDatei;

protected:
    void LinkInitialLog(TKarteiTable& table) override;
    void LinkReferenceLog(TKarteiTable& table) override { LinkInitialLog(table); }
    void UpgradeLog(TKarteiTable& table) override;
    TInsertOptions ChosenInsertOptions() const override;
    void WriteSettingLines() override;

private:
    void miOpenNotfallDateiClick();
};
