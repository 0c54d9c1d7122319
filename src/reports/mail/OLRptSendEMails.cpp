#include "reports/mail/OLRptSendEMails.h"

#include "base/Abort.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/config/CertificateFile.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "reports/window/WithoutLabels.h"

namespace {

constexpr int AdressesOfClub = 3;
constexpr int PortDigits = 5, HighestPort = 65535;
constexpr int SettingsWidth = 260, BarWidth = 200;
constexpr char AbortedText[] = "EMails verschicken wurde abgebrochen";

// RowNr is the key of the recipients' list, since one person may be the contact of several clubs.
constexpr char RowNr[] = "RowNr";
constexpr char FileNr[] = "FileNr"; // index in files_
constexpr char OrtAbk[] = "OrtAbk";

const char* FailureText(TSmtpResult result) {
    switch (result) {
    case smtpRefused:
        return "Zugang zum Web-Server verweigert";
    case smtpNoTLS:
        return "Der Server bietet nicht, was 'Sichere Verbindung (SSL/TLS)' verlangt.";
    default:
        return "Web-Server nicht gefunden";
    }
}

} // namespace

// --- The window ---

TOLRptSendEMailsForm::TOLRptSendEMailsForm(QWidget* owner)
    : TLogForm(owner, "OLRptSendEMailsForm",
               {.Title = "EMails verschicken",
                .ReportId = 10300001,
                .Help = 10300,
                .Size = {1100, 700}}) {
    EMailMemDB = &DefineMemAuswahl({{RowNr, ftInteger},
                                    {FileNr, ftInteger},
                                    {Adress::IdNr, ftInteger},
                                    {Adress::Name, ftString, 50},
                                    {Adress::Vorname, ftString, 50},
                                    {OrtAbk, ftString, 100},
                                    {Adress::EMail, ftString, 254},
                                    {Club::ClubNr, ftInteger}},
                                   {.Key = RowNr, .Name = Adress::Name, .Vorname = Adress::Vorname},
                                   {{Club::ClubNr, "Clubnr", 70},
                                    {OrtAbk, "Verein", 200},
                                    {Adress::Name, "Nachname", 140},
                                    {Adress::Vorname, "Vorname", 120},
                                    {Adress::EMail, "EMail", 240}});
    tvReportAuswahl->NoDataText = "Keine EMail-Adressen gefunden";
    HideLabels(*this);
    gb_ZeitFormat->hide();
    btn_MinForm->hide(); // the window list has no line that could restore the window
    BuildSettings();

    miRefresh->setText("Senden");
    miRefresh->setToolTip("EMails versenden");
    miRefresh->OnClick = [this] { btn_SendenClick(); };
    // These buttons are outside the settings, which are disabled while e-mails are sent.
    btn_Senden = AddPushButton(TopPanel, "btn_Senden", "Senden", "EMails versenden",
                               [this] { btn_SendenClick(); });
    btn_Cancel =
        AddPushButton(TopPanel, "btn_Cancel", "Abbrechen", {}, [this] { btn_CancelClick(); });
    btn_Cancel->setEnabled(false);
    TopPanel->Items->setContentsMargins(6, 4, 6, 4);
    TopPanel->Items->setSpacing(6);
    TopPanel->Items->addStretch();
    TopPanel->show();
    pb_Status = Named("pb_Status", new TZNProgressbar(ReportStatusLine));
    pb_Status->setFixedWidth(BarWidth);
}

void TOLRptSendEMailsForm::BuildSettings() {
    TZNGroupbox* const text = AddGroup(tbReportLeft, "gb_EMailText", "EMail-Text");
    fld_EMailAbsender = AddLabeled<TZNTextEdit>(text, "fld_EMailAbsender", "Absender");
    fld_EMailBetreff = AddLabeled<TZNTextEdit>(text, "fld_EMailBetreff", "Betreff");
    fld_EMailText = AddLabeled<TZNMemoEdit>(text, "fld_EMailText", "Text");

    TZNGroupbox* const login = AddGroup(tbReportLeft, "gb_Login", "Login-Information");
    fld_SMTPServername = AddLabeled<TZNTextEdit>(login, "fld_SMTPServername", "Mail Server (SMTP)");
    fld_SMTPPort = AddLabeled<TZNIntegerEdit>(login, "fld_SMTPPort", "Port");
    fld_SMTPPort->MaxLength = PortDigits;
    fld_SMTPPort->MaxValue = HighestPort;
    fld_UseSSL = AddLabeled<TZNSwitch>(login, "fld_UseSSL", "Sichere Verbindung (SSL/TLS)");
    login->Items->setAlignment(fld_UseSSL, Qt::AlignLeft);
    fld_SMTPUsername = AddLabeled<TZNTextEdit>(login, "fld_SMTPUsername", "Benutzername");
    fld_SMTPPassword = AddLabeled<TZNPasswordEdit>(login, "fld_SMTPPassword", "Passwort");
    spReportLeft->SetOpenedLimits(SettingsWidth, QWIDGETSIZE_MAX);
}

void TOLRptSendEMailsForm::InitStatusLine() {
    stf_Geaendert->hide();
    ReportStatusLine->InitLayout({pb_Status, sep_Geaendert, stf_Hint});
}

void TOLRptSendEMailsForm::CreateObjects() {
    spReportLeft->SetIsOpen(true);
    spAuswahl->SetIsOpen(true);
    const TAppCfg& cfg = AppCfg();
    fld_EMailAbsender->setText(cfg.LastSMTPAbsender);
    fld_SMTPServername->setText(cfg.LastSMTPServername);
    fld_SMTPPort->SetValue(cfg.LastSMTPPort);
    fld_UseSSL->setChecked(cfg.LastSMTPUseSSL);
    fld_SMTPUsername->setText(cfg.LastSMTPUsername);
    fld_SMTPPassword->setText(cfg.LastSMTPPassword);
}

void TOLRptSendEMailsForm::SetQuellReport(const QString& title, QWidget* report, bool) {
    QuellReportForm = dynamic_cast<TBaseReportForm*>(report);
    if (!QuellReportForm) return;
    FormCaption = title + " - " + FormCaption;
    SetFormCaption();
    RegisterWindow();
    CopyFormIcon(QuellReportForm->FormIcon, this);

    const TZNReportWriter& quelle = QuellReportForm->ReportWriter;
    const TUploadFiles& labels = QuellReportForm->LabelLayout.UploadFiles;
    files_ = MailFilesOfClubs(quelle, labels.empty() ? quelle.UploadFiles : labels);
    FillAuswahl();
    SelectRows([](TGridRecord) { return true; });
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
    fld_EMailBetreff->setText(quelle.EMailBetreff);
    fld_EMailText->setPlainText(quelle.EMailtext.join('\n'));
}

void TOLRptSendEMailsForm::FillMemAuswahl() {
    int rowNr = 0;
    clubsWithoutAddress_.clear();
    for (int i = 0; i < std::ssize(files_); ++i) {
        const int clubNr = files_[i].ClubNr;
        if (!ClubDB.Locate(Club::ClubNr, clubNr)) continue;
        const QString club = GetClubText(clubNr, ClubDB, true);
        QStringList known; // prevents duplicates if one person is both first and second contact
        for (int j = 1; j <= AdressesOfClub; ++j) {
            const int idNr = ClubDB.FieldByName(Club::AdressIdNr(j)).AsInteger();
            if (idNr <= 0 || !AdressDB.Locate(Adress::IdNr, idNr)) continue;
            const QString eMail = AdressDB.FieldByName(Adress::EMail).AsString().trimmed();
            if (eMail.isEmpty() || known.contains(eMail, Qt::CaseInsensitive)) continue;
            known += eMail;
            AppendAuswahlRow(
                {&AdressDB},
                {{RowNr, ++rowNr}, {FileNr, i}, {OrtAbk, club}, {Club::ClubNr, clubNr}});
        }
        if (known.isEmpty() && clubNr != VakantClubNr) clubsWithoutAddress_ += club;
    }
}

void TOLRptSendEMailsForm::EnableControls(bool enable) {
    btn_Senden->setEnabled(enable);
    btn_Cancel->setEnabled(EMailsSending && !enable);
    TLogForm::EnableControls(enable);
}

bool TOLRptSendEMailsForm::FormKeyDown(QKeyEvent* e) {
    if (e->key() != Qt::Key_F5 || e->modifiers() != Qt::NoModifier) return TLogForm::FormKeyDown(e);
    if (miRefresh->isEnabled()) btn_SendenClick();
    return true;
}

// --- Starting and cancelling ---

void TOLRptSendEMailsForm::CheckInput() {
    if (tvReportAuswahl->SelectedCount() == 0) ShowFehlerAbort(this, "Keine Adresse ausgewaehlt");
    CheckControls();
    for (QWidget* field : std::initializer_list<QWidget*>{
             fld_EMailAbsender, fld_EMailBetreff, fld_EMailText, fld_SMTPServername, fld_SMTPPort,
             fld_SMTPUsername, fld_SMTPPassword}) {
        CheckEingabe(field);
    }
    CheckDlgFehler();
    if (TMailbox::FromText(fld_EMailAbsender->text()).IsValid()) return;
    SetDlgFehler(fld_EMailAbsender, "Ungueltige EMail-Adresse");
    CheckDlgFehler();
}

void TOLRptSendEMailsForm::SaveMailSettings() {
    TAppCfg& cfg = AppCfg();
    cfg.LastSMTPAbsender = fld_EMailAbsender->text();
    cfg.LastSMTPServername = fld_SMTPServername->text();
    cfg.LastSMTPPort = fld_SMTPPort->Value().toInt();
    cfg.LastSMTPUseSSL = fld_UseSSL->isChecked();
    cfg.LastSMTPUsername = fld_SMTPUsername->text();
    cfg.LastSMTPPassword = fld_SMTPPassword->text();
    cfg.WriteAppCfg();
    if (!QuellReportForm) return;
    TZNReportWriter& quelle = QuellReportForm->ReportWriter;
    quelle.EMailBetreff = fld_EMailBetreff->text();
    quelle.EMailtext = fld_EMailText->toPlainText().split('\n');
    quelle.SaveEMailSettings();
}

void TOLRptSendEMailsForm::btn_SendenClick() {
    if (EMailsSending) return;
    ClearDlgFehler();
    CheckInput();
    SaveMailSettings();
    const TAppCfg& cfg = AppCfg();
    smtp_ = std::make_unique<TSmtpClient>(TSmtpAccount{cfg.LastSMTPServername, cfg.LastSMTPPort,
                                                       cfg.LastSMTPUsername, cfg.LastSMTPPassword,
                                                       cfg.LastSMTPUseSSL},
                                          GetCertificateFile());
    message_ = {};
    message_.From = TMailbox::FromText(cfg.LastSMTPAbsender);
    message_.Subject = fld_EMailBetreff->text();
    message_.Text = fld_EMailText->toPlainText();
    notSent_ = 0;
    EMailsOK = EMailsAborted = false;
    const QScopedValueRollback sending(EMailsSending, true);
    TBaseReportForm::RefreshReport();
}

void TOLRptSendEMailsForm::btn_CancelClick() {
    if (!smtp_ || std::exchange(EMailsAborted, true)) return;
    smtp_->Transfer.Cancel();
    btn_Cancel->setEnabled(false);
    WriteMessage(ErrorMark + MLText(AbortedText));
    ShowMeldung(this, FormCaption, AbortedText);
}

// Sends nothing: only the button "Senden" does.
void TOLRptSendEMailsForm::RefreshReport() {
    SetListTitel();
    ZoomChanged();
    ShowInstruction("Ueberpruefen Sie die Einstellungen und Ihre Auswahl.\\\\nKlicken Sie dann auf "
                    "Senden!");
}

// --- The run ---

void TOLRptSendEMailsForm::RunCancellable(const QString& status, const std::function<void()>& job) {
    ShowStatusHint(status);
    const TWaitCursor canCancel(false);
    TWorker(job, [this] { smtp_->Transfer.Cancel(); }).ProcessEventsUntilDone();
}

void TOLRptSendEMailsForm::WriteLogHead() {
    ReportWriter.WriteLeer();
    WriteMessage(MLText("EMails verschicken Beginn") + ": " + GetDateTimeText());
    const std::pair<const char*, QString> parts[]{{"Absender", fld_EMailAbsender->text()},
                                                  {"Betreff", message_.Subject},
                                                  {"Text", message_.Text}};
    for (const auto& [caption, text] : parts) {
        WriteMessage(" ");
        WriteMessage(RptMark::Bold + MLText(caption));
        for (const QString& line : text.split('\n')) WriteMessage(line.isEmpty() ? " " : line);
    }
    WriteMessage(" ");
}

void TOLRptSendEMailsForm::ConnectSMTP() {
    TSmtpResult result = smtpUnreachable;
    RunCancellable("+++ Verbindung herstellen", [&] { result = smtp_->Connect(); });
    if (smtp_->Transfer.IsCancelled()) Abort();
    if (result == smtpOK) return;
    const QString reason = smtp_->Reason();
    qWarning().noquote() << "SMTP:" << reason;
    const QString text =
        result == smtpUntrusted ? UntrustedServerText() : MLText(FailureText(result));
    WriteMessage(ErrorMark + text.simplified());
    if (!reason.isEmpty()) WriteMessage(Indent + reason);
    ShowFehlerAbort(this, text);
}

void TOLRptSendEMailsForm::BeforeWrite() {
    pb_Status->setRange(0, tvReportAuswahl->SelectedCount() + 2);
    pb_Status->setValue(1);
    WriteLogHead();
    ConnectSMTP();
    ShowStatusHint("Verschicke EMails ...");
}

void TOLRptSendEMailsForm::WriteRecord(int rowNr, TGridRecord row) {
    if (smtp_->Transfer.IsCancelled()) Abort();
    if (!EMailMemDB->Locate(RowNr, rowNr)) return;
    const auto field = [this](const char* name) { return EMailMemDB->FieldByName(name).Value(); };
    const TMailFile& file = files_.at(field(FileNr).toInt());
    pb_Status->setValue(pb_Status->value() + 1);

    TReportFelder zeile(ReportWriter, 1);
    zeile.WriteFeld(field(Club::ClubNr).toString(), Feld::ClubNr);
    zeile.WriteFeld(field(OrtAbk).toString(), Feld::Verein);
    zeile.WriteFeld(field(Adress::Vorname).toString(), Feld::AdrVorname);
    zeile.WriteFeld(field(Adress::Name).toString(), Feld::AdrNachname);
    zeile.WriteFeld(field(Adress::EMail).toString(), Feld::EMail);
    zeile.WriteFeld(QFileInfo(ToForwardSlashes(file.FileName)).fileName(), Feld::Text);
    zeile.WriteList(field(Adress::IdNr).toInt());
    ScrollToNewestLine();

    message_.To = {GetNameStr(*EMailMemDB, Formats().NameLayout),
                   field(Adress::EMail).toString().trimmed()};
    // Deselects the recipient, so that another "Senden" only repeats failed e-mails.
    if (SendEMail(file)) return tvReportAuswahl->SetSelected(row, false);
    ++notSent_;
    WriteMessage(ErrorMark + MLText("EMail konnte nicht versandt werden"));
}

// Logs the reason if the e-mail can't be sent.
bool TOLRptSendEMailsForm::SendEMail(const TMailFile& file) {
    const auto fail = [this](const QString& reason) {
        if (!reason.isEmpty()) WriteMessage(Indent + reason);
        return false;
    };
    if (file.FileName.isEmpty()) return fail(MLText("Keine Datei fuer diesen Verein"));
    if (!message_.To.IsValid()) return fail(MLText("Ungueltige EMail-Adresse"));
    try {
        AttachPdfOrNewZip(message_, file);
    } catch (const EFileError& error) {
        return fail(error.Text.isEmpty() ? QString::fromUtf8(error.what()) : MLText(error.Text));
    }
    bool isSent = false;
    RunCancellable(message_.To.Name + " <" + message_.To.Address + '>',
                   [&] { isSent = smtp_->Send(message_); });
    return isSent || fail(EMailsAborted ? QString() : smtp_->Reason());
}

void TOLRptSendEMailsForm::AfterWrite() {
    EMailsOK = !smtp_->Transfer.IsCancelled();
}

void TOLRptSendEMailsForm::AfterRefresh() {
    btn_Cancel->setEnabled(false);
    RunCancellable("+++ Verbindung schliessen", [this] { smtp_->Transfer.Close(); });
    smtp_.reset();
    ShowStatusHint({});
    WriteMessage(MLText("EMails verschicken Ende") + ": " + GetDateTimeText());
    if (!EMailsOK) return WriteMessage(ErrorMark + MLText(AbortedText));
    pb_Status->setValue(pb_Status->maximum());
    for (const QString& club : clubsWithoutAddress_)
        WriteMessage(ErrorMark + MLText("Verein ohne EMail-Adresse:") + ' ' + club);
    QStringList lacking;
    if (notSent_ > 0) lacking += MLText("Nicht versandte EMails: %1").arg(notSent_);
    if (!clubsWithoutAddress_.isEmpty())
        lacking += MLText("Vereine ohne EMail-Adresse: %1").arg(clubsWithoutAddress_.size());
    for (const QString& text : lacking) WriteMessage(ErrorMark + text);
    if (notSent_ > 0) return ShowFehler(this, lacking.join('\n'));
    lacking.prepend(MLText("Vergessen Sie nicht, das Protokoll ueber diese Aktion zu drucken!"));
    ShowMeldung(this, "EMails wurden verschickt", lacking.join('\n'));
}
