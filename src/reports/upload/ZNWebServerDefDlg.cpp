#include "reports/upload/ZNWebServerDefDlg.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "platform/files/Files.h"
#include "reports/model/WebServer.h"

namespace {
constexpr int ServerWidth = 220, LoginWidth = 150;
}

TZNWebServerDefForm::TZNWebServerDefForm(QWidget* owner, TWebServer& webServer,
                                         const QStringList& uploadListe)
    : TBaseDlgForm(owner, "ZNWebServerDefForm"), WebServer(webServer), UpLoadListe(uploadListe) {
    setWindowTitle("Dateien ins Internet hochladen");
    btn_OK->setText("Hochladen");

    TZNGroupbox* const dateien = AddGroup(Items, "gb_Dateien", "Dateien");
    Items->setStretchFactor(dateien, 1);
    dateien->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    fld_UploadFiles = AddControl<TZNListbox>(dateien, "fld_UploadFiles");
    fld_UploadFiles->setTextElideMode(Qt::ElideMiddle);
    fld_UploadFiles->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    QFormLayout* rows = AddFormRows(AddGroup(Items, "gb_Server", "Hochladen nach")->Items);
    fld_ServerName = AddRow<TZNTextEdit>(rows, "fld_ServerName", "Web Site", ServerWidth);
    fld_HostDirname = AddRow<TZNTextEdit>(rows, "fld_HostDirname", "Verzeichnis", ServerWidth);
    fld_UseSSL = AddRow<TZNSwitch>(rows, "fld_UseSSL", "Sichere Verbindung (SSL/TLS)");

    rows = AddFormRows(AddGroup(Items, "gb_Login", "Login-Information")->Items);
    fld_UserName = AddRow<TZNTextEdit>(rows, "fld_UserName", "Benutzername", LoginWidth);
    fld_Password = AddRow<TZNPasswordEdit>(rows, "fld_Password", "Passwort", LoginWidth);
}

void TZNWebServerDefForm::InitForm() {
    HelpContext = 10150;
    AllowResize = true;
}

void TZNWebServerDefForm::InitData() {
    for (const QString& name : UpLoadListe) fld_UploadFiles->addItem(ToSystemPath(name));
    const TAppCfg& cfg = AppCfg();
    const auto show = [](TZNCustomEdit* edit, const QString& own, const QString& last) {
        edit->setText(own.isEmpty() ? last : own);
    };
    show(fld_ServerName, WebServer.Servername, cfg.LastWebservername);
    show(fld_HostDirname, WebServer.HostDirname, cfg.LastWebHostDirname);
    ProposeLogin();
    fld_ServerName->OnChange = [this] { ProposeLogin(); };
    fld_UseSSL->setChecked(WebServer.Password.isEmpty() ? cfg.LastWebUseSSL : WebServer.UseSSL);
}

void TZNWebServerDefForm::ProposeLogin() {
    const auto isFor = [name = fld_ServerName->text().trimmed()](const QString& server) {
        return name.compare(server.trimmed(), Qt::CaseInsensitive) == 0;
    };
    const TAppCfg& cfg = AppCfg();
    const bool isOwn = WebServer.Servername.isEmpty() || isFor(WebServer.Servername);
    const bool isLast = isFor(cfg.LastWebservername);
    const auto offer = [&](TZNCustomEdit* edit, QString& offered, const QString& own,
                           const QString& last) {
        const bool isTyped = edit->text() != offered;
        offered = isOwn && !own.isEmpty() ? own : isLast ? last : QString();
        if (!isTyped) edit->setText(offered);
    };
    offer(fld_UserName, offeredUsername_, WebServer.Username, cfg.LastWebUsername);
    offer(fld_Password, offeredPassword_, WebServer.Password, cfg.LastWebPassword);
}

void TZNWebServerDefForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    fld_ServerName->setFocus();
}

void TZNWebServerDefForm::ValidateData() {
    for (QWidget* edit : std::initializer_list<QWidget*>{fld_ServerName, fld_HostDirname,
                                                         fld_UserName, fld_Password}) {
        CheckEingabe(edit);
    }
}

void TZNWebServerDefForm::SaveData() {
    TAppCfg& cfg = AppCfg();
    cfg.LastWebservername = WebServer.Servername = fld_ServerName->text();
    cfg.LastWebHostDirname = WebServer.HostDirname = fld_HostDirname->text();
    cfg.LastWebUsername = WebServer.Username = fld_UserName->text();
    cfg.LastWebPassword = WebServer.Password = fld_Password->text();
    cfg.LastWebUseSSL = WebServer.UseSSL = fld_UseSSL->isChecked();
}
