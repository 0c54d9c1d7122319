// The dialog that creates a relay competition and opens it.
#pragma once

#include "data/dialogs/NewWKVerz.h"
#include "shell/OLWKNeuBearbeitenBase.h"

class TQVWKNeuForm : public TOLWKNeuBearbeitenBaseForm {
public:
    explicit TQVWKNeuForm(QWidget* owner);

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void CreateWK(const QString& verz);

    TNewWKVerz neuVerz_;
};
