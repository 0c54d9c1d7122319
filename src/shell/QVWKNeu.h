// Creates a relay competition, which becomes the open one.
#pragma once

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
    void ProposeOrdner();
    void ClearVerz();
    void CreateWK();

    QString neuWKVerz;
    QString proposed_; // the folder's name, made of the competition's
};
