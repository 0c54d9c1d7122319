// Selects the competition or archive that the program works with.
#pragma once

#include "data/dialogs/OLWKAuswLoeBase.h"

class TOLWKAuswaehlenForm : public TOLWKAuswLoeBaseForm {
protected:
    TOLWKAuswaehlenForm(QWidget* owner, const char* name, const TDataKind& art);

    // Opens the folder as a test, which converts older data. If that fails, tells the user and
    // throws.
    virtual void OpenWKDaten(const QString& wkVerz) = 0;

    void ValidateData() override;
    void SaveData() override;
};
