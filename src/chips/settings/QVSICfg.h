// The settings of a competition with SportIdent.
#pragma once

#include "chips/settings/ChipCfgBase.h"

class TQVSICfgForm : public TChipCfgBaseForm {
public:
    explicit TQVSICfgForm(QWidget* owner) : TChipCfgBaseForm(owner, "QVSICfgForm") {
        setWindowTitle("Einstellungen fuer SportIdent");
    }

protected:
    void InitForm() override { HelpContext = 10230; }
};
