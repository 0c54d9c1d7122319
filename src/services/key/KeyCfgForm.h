// The base of the dialogs in which an event is found by its token or key, and linked.
#pragma once

#include "services/key/KeyEvent.h"
#include "services/link/LinkCfgForm.h"

class TKeyCfgForm : public TLinkCfgForm {
protected:
    struct TKind {
        const char* FormName;
        int Help;
        const char *KeyCaption, *EditName, *ButtonName;
    };
    // Event and key are the link's, and OK changes them.
    TKeyCfgForm(QWidget* owner, const TKind& kind, TServiceLink& link, TKeyEvent& event,
                QString& key);

    virtual TKeyEvent Search(const QString& key) = 0; // tells a failure and aborts

    QString TypedKey() const; // without the blanks that come with copying

    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

    TKeyEventGroup* gb_Event;

private:
    void SearchClick();

    TServiceLink& link_;
    TKeyEvent& linkedEvent_;
    QString& linkedKey_;
    TKeyEvent event_; // that is shown
    TZNPasswordEdit* fld_Key;
};
