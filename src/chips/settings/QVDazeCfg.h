// The settings of a competition with Daze, where any control can be the finish.
#pragma once

#include "chips/settings/ChipCfgBase.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class TQVDazeCfgForm : public TChipCfgBaseForm {
public:
    explicit TQVDazeCfgForm(QWidget* owner);

    std::array<TZNIntegerEdit*, 3> fld_ZielCodeNr; // fld_ZielCodeNr1 …

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void CopyOptionsTo(TChipOptions& options) const override;
    void EnableControls() override;
};
