#include "reports/publish/ZNPublishDlg.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "platform/files/Files.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/output/FormatOptions.h"
#include "reports/output/OutputFiles.h"

TZNPublishForm::TZNPublishForm(QWidget* owner, TZNReportWriter& reportWriter, bool isSendEMail)
    : TBaseDlgForm(owner, "ZNPublishForm"), ReportWriter(reportWriter), IsSendEMail(isSendEMail) {
    setWindowTitle("Bericht publizieren");
    btn_Cancel->OnClick = [this] { ReportWriter.PublishToWeb = false; };

    TZNGroupbox* const datei = AddGroup(Items, "gb_Datei", "Datei");
    fld_Dateiname = AddControl<TZNDateiEdit>(datei, "fld_Dateiname");
    fld_Dateiname->ShowAll = false;
    fld_PublishUniqueFileNames =
        AddCheckbox(datei, "fld_PublishUniqueFileNames", "Eindeutige Dateinamen mit Zeitstempel");
    fld_PublishToWeb = AddCheckbox(datei, "fld_PublishToWeb", "Dateien ins Internet hochladen");

    TZNGroupbox* const format = AddGroup(Items, "gb_Dateiformat", "Dateiformat");
    rb_Txt = AddRadioButton(format, "rb_Txt", "TXT-Datei (unversell)");
    fld_InsertTabs =
        AddCheckbox(AddFormatOptions(format->Items), "fld_InsertTabs", "Tabs einfuegen");
    rb_HTML = AddRadioButton(format, "rb_HTML", "HTML-Datei (WWW)");
    QBoxLayout* const html = AddFormatOptions(format->Items);
    fld_SeitenTrennen = AddCheckbox(html, "fld_SeitenTrennen", "Seiten trennen");
    fld_ColorEven = AddCheckbox(html, "fld_ColorEven", "Zeilen einfaerben");
    fld_HTMLExportUTF8 = AddCheckbox(html, "fld_HTMLExportUTF8", "UTF8");
    for (TZNRadioButton* choice : {rb_Txt, rb_HTML}) choice->OnClick = [this] { UpdateFormat(); };

    if (!IsSendEMail) return;
    fld_PublishToWeb->hide();
    rb_Txt->hide();
    fld_InsertTabs->hide();
}

void TZNPublishForm::InitForm() {
    HelpContext = 10110;
}

void TZNPublishForm::InitData() {
    const TZNReportWriter& report = ReportWriter;
    fld_PublishUniqueFileNames->setChecked(report.PublishUniqueFileNames);
    fld_PublishToWeb->setChecked(report.PublishToWeb);
    fld_InsertTabs->setChecked(report.TxtInsertTabs);
    fld_SeitenTrennen->setChecked(report.HTMLSeitentrennen);
    fld_ColorEven->setChecked(report.HTMLColorEven);
    fld_HTMLExportUTF8->setChecked(report.HTMLExportUTF8);

    rb_HTML->setEnabled(report.AllowHTML);
    const bool html = report.AllowHTML && report.PublishTyp != TPublishTyp::TXT;
    (html ? rb_HTML : rb_Txt)->setChecked(true);
    UpdateFormat();
}

void TZNPublishForm::UpdateFormat() {
    const bool html = rb_HTML->isChecked();
    fld_InsertTabs->setEnabled(!html);
    fld_SeitenTrennen->setEnabled(html && !IsSendEMail);
    fld_ColorEven->setEnabled(html);
    fld_HTMLExportUTF8->setEnabled(html);
    const QString extension = html ? ".html" : ".txt";
    const QString title = Owner()->windowTitle();
    const QString file = LastOrProposedFile(
        Owner(), title, extension, html ? ReportWriter.HTMLFileName : ReportWriter.TXTFilename);
    datei_.Show(*fld_Dateiname, extension, IsSendEMail ? ShortenForEMail(file, title) : file);
}

void TZNPublishForm::ValidateData() {
    fld_Dateiname->CheckAndCompleteTargetFile(*this);
    if (IsSendEMail) {
        CheckEMailDateinameLength(*this, *fld_Dateiname, fld_PublishUniqueFileNames->isChecked());
    }
    if (fld_PublishUniqueFileNames->isChecked()) return;
    const QString name = fld_Dateiname->Dateiname();
    if (rb_HTML->isChecked()) {
        QStringList files = QStringList(name) + FindNumberedFiles(name);
        if (fld_SeitenTrennen->isChecked() && !IsSendEMail) {
            const QFileInfo page(name);
            // The style sheet beside the pages is overwritten too.
            files += page.dir().filePath(page.completeBaseName() + ".css");
        }
        CheckFehlerAndConfirmOverwrite(*this, files);
    } else {
        CheckFehlerAndConfirmOverwrite(*this, {name});
    }
}

void TZNPublishForm::SaveData() {
    TZNReportWriter& report = ReportWriter;
    const QString dateiName = fld_Dateiname->Dateiname();
    if (rb_HTML->isChecked()) {
        report.HTMLFileName = dateiName;
        report.PublishTyp = TPublishTyp::HTML;
        report.HTMLSeitentrennen = fld_SeitenTrennen->isChecked();
        report.HTMLColorEven = fld_ColorEven->isChecked();
        report.HTMLExportUTF8 = fld_HTMLExportUTF8->isChecked();
    } else {
        report.TXTFilename = dateiName;
        report.PublishTyp = TPublishTyp::TXT;
        report.TxtInsertTabs = fld_InsertTabs->isChecked();
    }
    report.PublishToWeb = fld_PublishToWeb->isChecked();
    report.PublishUniqueFileNames = fld_PublishUniqueFileNames->isChecked();

    AppCfg().LastPublishVerz = WithSlash(QFileInfo(dateiName).path());
    AppCfg().WriteAppCfg();
}
