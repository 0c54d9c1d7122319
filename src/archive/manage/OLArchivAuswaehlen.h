#pragma once

#include "data/dialogs/OLWKAuswaehlen.h"

class TOLArchivAuswaehlenForm : public TOLWKAuswaehlenForm {
public:
    explicit TOLArchivAuswaehlenForm(QWidget* owner);

protected:
    void InitForm() override;
    void OpenWKDaten(const QString& wkVerz) override;
};
