// The base of the dialogs in which an event is found by its token or key, and linked.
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
    // Event and key are the link's, and OK changes them.
    TKeyCfgForm(QWidget* owner, const TKind& kind, TServiceLink& link, TApiKeyEvent& event,
                QString& key);

    virtual TApiKeyEvent Search(const QString& key) = 0; // tells a failure and aborts

    QString TypedKey() const; // without the blanks that come with copying

    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    TApiKeyEventGroup* gb_Event;

private:
    void SearchClick();

    TServiceLink& link_;
    TApiKeyEvent& linkedEvent_;
    QString& linkedKey_;
    TApiKeyEvent event_; // that is shown
    TZNPasswordEdit* fld_Key;
};
