// Before an upload: shows the files, and asks for the server and the login.
//
// A login is offered for the server that it belongs to and for no other: a layout from elsewhere
// may name one.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNListbox.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/dialogs/BaseDlg.h"

struct TWebServer;

class TZNWebServerDefForm : public TBaseDlgForm {
public:
    // The definition outlives the dialog, and is changed only by OK.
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
