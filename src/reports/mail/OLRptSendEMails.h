// The window "EMails verschicken" sends each club the file that a report has just written for it,
// and shows a log of all e-mails.
#pragma once

#include "framework/controls/edits/ZNEditControls.h"
#include "platform/network/SmtpClient.h"
#include "reports/mail/MailFiles.h"
#include "reports/window/LogForm.h"

class TOLRptSendEMailsForm : public TLogForm, public IMailForm {
public:
    explicit TOLRptSendEMailsForm(QWidget* owner);

    // The source report may be built again or closed afterwards.
    void SetQuellReport(const QString& title, QWidget* report, bool isClubReport) override;
    void EnableControls(bool enable) override;

    TZNTextEdit* fld_EMailAbsender;
    TZNTextEdit* fld_EMailBetreff;
    TZNMemoEdit* fld_EMailText;
    TZNTextEdit* fld_SMTPServername;
    TZNIntegerEdit* fld_SMTPPort;
    TZNSwitch* fld_UseSSL;
    TZNTextEdit* fld_SMTPUsername;
    TZNPasswordEdit* fld_SMTPPassword;
    TZNButton* btn_Senden;
    TZNButton* btn_Cancel;
    TZNProgressbar* pb_Status;

protected:
    void InitStatusLine() override;
    void CreateObjects() override;
    void FillMemAuswahl() override;
    bool FormKeyDown(QKeyEvent* e) override;
    void CheckInput() override;
    void RefreshReport() override;
    void BeforeWrite() override;
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;
    void AfterRefresh() override;

private:
    void BuildSettings();
    void btn_SendenClick();
    void btn_CancelClick();
    void SaveMailSettings();
    void RunCancellable(const QString& status, const std::function<void()>& job);
    void WriteLogHead();
    void ConnectSMTP();
    bool SendEMail(const TMailFile& file);

    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& AdressDB = AddTable(Adress::Table);
    TMemTable* EMailMemDB;
    QPointer<TBaseReportForm> QuellReportForm;
    std::vector<TMailFile> files_;
    QStringList clubsWithoutAddress_;

    bool EMailsSending = false;
    bool EMailsAborted = false;
    bool EMailsOK = false; // completed, not cancelled

    // Only valid while e-mails are sent.
    std::unique_ptr<TSmtpClient> smtp_;
    TMailMessage message_;
    int notSent_ = 0;
};
