#include "reports/export/ZNExportDlg.h"

#include "base/Abort.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "platform/files/Files.h"
#include "platform/system/Library.h"
#include "reports/export/ExportDll.h"
#include "reports/export/ExportFile.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/output/FormatOptions.h"
#include "reports/output/OutputFiles.h"

TZNExportForm::TZNExportForm(QWidget* owner, TZNReportWriter& reportWriter)
    : TBaseDlgForm(owner, "ZNExportForm"), ReportWriter(reportWriter) {
    setWindowTitle("Bericht exportieren");
    btn_Cancel->OnClick = [this] { ReportWriter.ExportToWeb = false; };

    TZNGroupbox* const datei = AddGroup(Items, "gb_Datei", "Datei");
    fld_Dateiname = AddControl<TZNDateiEdit>(datei, "fld_Dateiname");
    fld_Dateiname->ShowAll = false;
    fld_ExportUniqueFileNames =
        AddCheckbox(datei, "fld_ExportUniqueFileNames", "Eindeutige Dateinamen mit Zeitstempel");
    fld_ExportToWeb = AddCheckbox(datei, "fld_ExportToWeb", "Dateien ins Internet hochladen");
    fld_ExportToDLL = AddCheckbox(datei, "fld_ExportToDLL", "Dateien mit DLL verarbeiten");
    fld_ExportDLLFilename =
        AddControl<TZNDateiEdit>(AddFormatOptions(datei->Items), "fld_ExportDLLFilename");
    fld_ExportDLLFilename->Extensions = {LibraryExtension()};
    fld_ExportToDLL->OnClick = [this] {
        fld_ExportDLLFilename->setEnabled(fld_ExportToDLL->isChecked());
    };

    TZNGroupbox* const format = AddGroup(Items, "gb_Dateiformat", "Dateiformat");
    rb_XML3Neu = AddRadioButton(format, "rb_XML3Neu", "XML IOF-Standard");
    fld_XMLExportUTF8 = AddCheckbox(AddFormatOptions(format->Items), "fld_XMLExportUTF8", "UTF8");
    rb_CSV = AddRadioButton(format, "rb_CSV", "Spalten mit Trennzeichen (CSV)");
    Delimiters.AddTo(AddFormRows(AddFormatOptions(format->Items)));
    fld_ExcelFormat = AddCheckbox(format, "fld_ExcelFormat", "Zeiten fuer Excel formatieren");
    for (TZNRadioButton* choice : {rb_XML3Neu, rb_CSV})
        choice->OnClick = [this] { UpdateFormat(); };
}

void TZNExportForm::InitForm() {
    HelpContext = 10130;
}

void TZNExportForm::InitData() {
    const TZNReportWriter& report = ReportWriter;
    Delimiters.InitData();
    fld_ExcelFormat->setChecked(AppCfg().ExcelFormat);
    fld_ExportUniqueFileNames->setChecked(report.ExportUniqueFileNames);
    fld_ExportToWeb->setChecked(report.ExportToWeb);
    fld_ExportToDLL->setChecked(report.ExportToDLL);
    if (!report.ExportDLLFilename.isEmpty())
        fld_ExportDLLFilename->SetDateinameOrDocuments(report.ExportDLLFilename);
    fld_ExportDLLFilename->setEnabled(report.ExportToDLL);
    fld_XMLExportUTF8->setChecked(report.XMLExportUtf8);

    rb_XML3Neu->setEnabled(report.AllowXML3 || report.AllowXML);
    (IsXML(report.ExportTyp) && rb_XML3Neu->isEnabled() ? rb_XML3Neu : rb_CSV)->setChecked(true);
    UpdateFormat();
}

void TZNExportForm::UpdateFormat() {
    const bool xml = rb_XML3Neu->isChecked();
    Delimiters.SetEnabled(!xml);
    fld_XMLExportUTF8->setEnabled(xml);
    const QString extension = xml ? ".xml" : ".csv";
    datei_.Show(*fld_Dateiname, extension,
                LastOrProposedFile(Owner(), Owner()->windowTitle(), extension,
                                   xml ? ReportWriter.XMLFilename : ReportWriter.CSVFilename));
}

void TZNExportForm::ValidateData() {
    CheckEingabe(fld_Dateiname);
    Delimiters.ValidateData(*this);
    CheckFehler();
    fld_Dateiname->CheckAndCompleteTargetFile(*this);
    if (fld_ExportToDLL->isChecked()) ConfirmAndLoadDll();
    if (fld_ExportUniqueFileNames->isChecked()) return;
    CheckFehlerAndConfirmOverwrite(*this, {fld_Dateiname->Dateiname()});
}

void TZNExportForm::ConfirmAndLoadDll() {
    fld_ExportDLLFilename->CheckAndCompleteTargetFile(*this); // checks the extension
    fld_ExportDLLFilename->CheckSourceFile(*this);
    if (!ConfirmExportDll(this, fld_ExportDLLFilename->Dateiname())) Abort();
    if (!LoadExportDll(fld_ExportDLLFilename->Dateiname())) {
        SetFehler(fld_ExportDLLFilename, "DLL konnte nicht geladen werden");
    }
}

void TZNExportForm::SaveData() {
    TZNReportWriter& report = ReportWriter;
    const QString dateiName = fld_Dateiname->Dateiname();
    if (rb_XML3Neu->isChecked()) {
        report.XMLFilename = dateiName;
        report.ExportTyp = TExportTyp::XML3;
        report.XMLExportUtf8 = fld_XMLExportUTF8->isChecked();
    } else {
        report.CSVFilename = dateiName;
        report.ExportTyp = TExportTyp::CSV;
        Delimiters.SaveData();
    }
    report.ExportToWeb = fld_ExportToWeb->isChecked();
    report.ExportUniqueFileNames = fld_ExportUniqueFileNames->isChecked();
    report.ExportToDLL = fld_ExportToDLL->isChecked();
    report.ExportDLLFilename = fld_ExportDLLFilename->Dateiname();

    AppCfg().ExcelFormat = fld_ExcelFormat->isChecked();
    AppCfg().LastExportVerz = WithSlash(QFileInfo(dateiName).path());
    AppCfg().WriteAppCfg();
}
