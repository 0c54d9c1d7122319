// The dialog for the prices of rented cards and of five special fees, which the organiser names.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/dialogs/BaseDlg.h"

#include <array>

class TOLMldStgCfgForm : public TBaseDlgForm {
public:
    explicit TOLMldStgCfgForm(QWidget* owner);

    TZNCurrencyEdit* fld_MietChipPreis;
    std::array<TZNTextEdit*, 5> fld_SGName; // fld_SGName1 …
    std::array<TZNCurrencyEdit*, 5> fld_SGPreis;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    TQVWKDaten::TSettings shown_;
};
