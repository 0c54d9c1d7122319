// Asks for the server and login before an upload. Proposes a stored login only for the server for
// which it was entered, so that no other server gets the password.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNListbox.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/dialogs/BaseDlg.h"

struct TWebServer;

class TZNWebServerDefForm : public TBaseDlgForm {
public:
    // The server definition must outlive the dialog. Only OK changes it.
    TZNWebServerDefForm(QWidget* owner, TWebServer& webServer, const QStringList& uploadListe);

    TZNListbox* fld_UploadFiles;
    TZNTextEdit* fld_ServerName;
    TZNTextEdit* fld_HostDirname;
    TZNSwitch* fld_UseSSL;
    TZNTextEdit* fld_UserName;
    TZNPasswordEdit* fld_Password;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void ProposeLogin();

    QString offeredUsername_, offeredPassword_;
    TWebServer& WebServer;
    const QStringList UpLoadListe;
};
