// The dialog that selects the relay competition to open.
#pragma once

#include "data/dialogs/OLWKAuswaehlen.h"

class TQVWKAuswaehlenForm : public TOLWKAuswaehlenForm {
public:
    explicit TQVWKAuswaehlenForm(QWidget* owner);

protected:
    void InitForm() override;
    void OpenWKDaten(const QString& wkVerz) override;
    void SaveData() override;

private:
    bool isDamaged_ = false;
};
