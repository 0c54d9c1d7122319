// The base of the dialogs that link the competition to an event by its token or key.
#pragma once

#include "services/key/ApiKeyEvent.h"
#include "services/link/LinkCfgForm.h"

class TKeyCfgForm : public TLinkCfgForm {
protected:
    struct TKind {
        const char* FormName;
        int Help;
        const char *KeyCaption, *EditName, *ButtonName;
    };
    // `event` and `key` are members of the link. OK changes them.
    TKeyCfgForm(QWidget* owner, const TKind& kind, TServiceLink& link, TApiKeyEvent& event,
                QString& key);

    virtual TApiKeyEvent RequestEventOrAbort(const QString& key) = 0;

    QString TypedKey() const; // trimmed, because copying often adds blanks

    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    TApiKeyEventGroup* gb_Event;

private:
    void SearchAndShowEvent();

    TServiceLink& link_;
    TApiKeyEvent& linkedEvent_;
    QString& linkedKey_;
    TApiKeyEvent event_; // as shown
    TZNPasswordEdit* fld_Key;
};
