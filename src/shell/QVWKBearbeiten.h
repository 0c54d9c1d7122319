// The dialog for the basic settings of the open relay competition.
#pragma once

#include "shell/OLWKNeuBearbeitenBase.h"

class TQVWKBearbeitenForm : public TOLWKNeuBearbeitenBaseForm {
public:
    explicit TQVWKBearbeitenForm(QWidget* owner);

    TZNButton* btn_CSCfg;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void btn_CSCfgClick();

    TQVWKDaten::TSettings shown_;
};
