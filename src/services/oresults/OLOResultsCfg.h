// "Quendoria - Einstellungen": links the competition to the event that an API key belongs to.
#pragma once

#include "services/key/KeyCfgForm.h"

class TOLOresultsCfgForm : public TKeyCfgForm {
public:
    explicit TOLOresultsCfgForm(QWidget* owner);

protected:
    void InitData() override;
    TApiKeyEvent RequestEventOrAbort(const QString& apiKey) override;
    void ValidateData() override;

private:
    QString shownKey_; // key of the shown event
};
