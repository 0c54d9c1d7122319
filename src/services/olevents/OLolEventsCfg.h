// "Brandelis - Einstellungen": links the competition to the event that a token belongs to.
#pragma once

#include "services/key/KeyCfgForm.h"

class TOLolEventsCfgForm : public TKeyCfgForm {
public:
    explicit TOLolEventsCfgForm(QWidget* owner);

protected:
    TApiKeyEvent RequestEventOrAbort(const QString& token) override;
};
