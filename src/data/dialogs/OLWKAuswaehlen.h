// Selects the competition or archive that the program works with.
#pragma once

#include "data/dialogs/OLWKAuswLoeBase.h"

class TOLWKAuswaehlenForm : public TOLWKAuswLoeBaseForm {
protected:
    TOLWKAuswaehlenForm(QWidget* owner, const char* name, const TDataKind& art);

    // Opens the folder as a try, which also brings older data to the present version. Tells what is
    // wrong, and raises.
    virtual void OpenWKDaten(const QString& wkVerz) = 0;

    void ValidateData() override;
    void SaveData() override;
};
