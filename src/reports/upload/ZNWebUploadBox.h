// Transfers files to or from a web server's folder by FTP, and shows the progress:
//
//     const TFormPtr box(CreateForm<TZNWebUploadBox>(this, host, true, files));
//     box->Show();
//     box->UploadAll();
//
// The program processes events meanwhile. Closing or destroying the box cancels the transfer.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "reports/model/WebServer.h"

class TZNWebUploadBox : public TBaseDlgForm {
public:
    // Pass local file names. On the server the files have the same names without the folder.
    TZNWebUploadBox(QWidget* owner, const TWebServer& webServer, bool isUpload,
                    const QStringList& uploadListe);

    QString DownloadVerz;                      // target folder for file names without a folder
    bool SetDownloadVerz(const QString& verz); // false if the folder doesn't exist

    void Show();
    // Both throw EError with a translated text if the connection fails. If a file fails, they ask
    // whether to continue, and throw EAbort if the user refuses. A click on "Abbruch" makes them
    // return normally.
    void UploadAll();
    void DownloadAll();

    bool IsAborted = false;

    TZNLabel* fld_HostDirname;
    TZNLabel* fld_Titel;
    TZNProgressbar* pb_Status;
    TZNProgressbar* pb_FileStatus;

protected:
    void InitForm() override;
    void ValidateData() override {}
    void SaveData() override {}
    void DoClose() override { Cancel(); }
    void FreeObjects() override { Cancel(); }

private:
    class TRun;

    void Cancel();
    void btn_CancelClick();
    void ShowProgress(qint64 done, qint64 total);

    const TWebServer WebServer;
    const QStringList UploadFiles;
    TRun* run_ = nullptr;
};
