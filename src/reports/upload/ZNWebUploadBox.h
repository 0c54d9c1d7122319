// Transfers files to or from a web server's folder by FTP, and shows how far that is:
//
//     const TFormPtr box(CreateForm<TZNWebUploadBox>(this, host, true, files));
//     box->Show();
//     box->UploadAll();
//
// The program goes on working meanwhile. Closing the box cancels the transfer, and so does its end.
#pragma once

#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "reports/model/WebServer.h"

class TZNWebUploadBox : public TBaseDlgForm {
public:
    // The files have their local names; on the server they are called the same without the folder.
    TZNWebUploadBox(QWidget* owner, const TWebServer& webServer, bool isUpload,
                    const QStringList& uploadListe);

    QString DownloadVerz;                      // for names without a folder
    bool SetDownloadVerz(const QString& verz); // false when there is no such folder

    void Show();
    // A connection that can't be made raises EError, whose text is translated; a user who doesn't
    // want to go on aborts. After "Abbruch" they just return.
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
    TRun* run_ = nullptr; // while files are transferred
};
