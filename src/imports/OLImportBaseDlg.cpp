#include "imports/OLImportBaseDlg.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "imports/ImportFile.h"
#include "platform/files/Files.h"
#include "reports/output/FormatOptions.h"

TOLImportBaseForm::TOLImportBaseForm(QWidget* owner, const char* name, const QString& iniDateiName)
    : TBaseDlgForm(owner, name), OptionItems(new QVBoxLayout), ImportHandler(iniDateiName) {
    Items->addLayout(OptionItems);
    gb_Dateiformat = AddGroup(Items, "gb_Dateiformat", "Dateiformat");
    rb_XML = AddFormatButton("rb_XML", "XML IOF-Standard");
    rb_CSV = AddFormatButton("rb_CSV", "Spalten mit Trennzeichen (CSV)");
    Delimiters.AddTo(AddFormRows(AddFormatOptions(gb_Dateiformat->Items)));
    gb_Datei = AddGroup(Items, "gb_Datei", "Datei");
    fld_Dateiname = AddControl<TZNDateiEdit>(gb_Datei, "fld_Dateiname");
    fld_Dateiname->OnSelect = [this] { SelectFormatOfFile(); };
    fld_Dateiname->OnChange = [this] {
        if (fld_Dateiname->isModified()) SelectFormatOfFile();
    };
    for (TZNGroupbox* group : {gb_Dateiformat, gb_Datei}) group->SetUserCanFold(false);
}

TZNRadioButton* TOLImportBaseForm::AddFormatButton(const char* name, const QString& caption) {
    TZNRadioButton* const button = AddRadioButton(gb_Dateiformat, name, caption);
    button->OnClick = [this] {
        if (!Creating) PresetForChosenFormat();
    };
    return button;
}

void TOLImportBaseForm::AfterConstruction() {
    ImportHandler.ReadFromIni();
    TBaseDlgForm::AfterConstruction();
    ReadSettings();
}

TZNRadioButton* TOLImportBaseForm::FormatOfFile() const {
    const QString dateiname = fld_Dateiname->Dateiname();
    if (dateiname.endsWith(".xml", Qt::CaseInsensitive)) return rb_XML;
    return dateiname.endsWith(".csv", Qt::CaseInsensitive) ? rb_CSV : nullptr;
}

void TOLImportBaseForm::SelectFormatOfFile() {
    isFileNamed_ = !fld_Dateiname->Dateiname().isEmpty();
    TZNRadioButton* const format = FormatOfFile();
    if (!format || !format->isEnabled() || format->isChecked()) return;
    if (!rb_XML->isChecked() && !rb_CSV->isChecked()) return;
    format->setChecked(true);
    PresetForChosenFormat();
}

void TOLImportBaseForm::PresetForChosenFormat() {
    const QString dateiname = fld_Dateiname->Dateiname();
    const TZNRadioButton* const format = FormatOfFile();
    isFileNamed_ = isFileNamed_ && (!format || format->isChecked());
    ReadSettings();
    if (isFileNamed_) fld_Dateiname->SetDateinameOrDocuments(dateiname);
}

void TOLImportBaseForm::InitData() {
    Delimiters.InitData();
    const bool isXML = ImportHandler.ImportTyp == TExportTyp::XML && rb_XML->isEnabled();
    (isXML ? rb_XML : rb_CSV)->setChecked(true);
    CSVId = "0000";
    ReadImportOptions();
}

void TOLImportBaseForm::ReadSettings() {
    const bool isXML = rb_XML->isChecked();
    Delimiters.SetEnabled(rb_CSV->isChecked());
    fld_Dateiname->Extensions = {".csv"};
    if (rb_XML->isEnabled()) fld_Dateiname->Extensions.prepend(".xml");
    const QString& last = isXML ? ImportHandler.XMLFilename : ImportHandler.CSVFilename;
    const QString& verz = AppCfg().LastImportVerz;
    fld_Dateiname->SetDateinameOrDocuments(last.isEmpty() && IsFolder(verz) ? verz : last);
}

// --- OK ---

void TOLImportBaseForm::ValidateData() {
    CheckEingabe(fld_Dateiname);
    Delimiters.ValidateData(*this);
    CheckFehler();
    fld_Dateiname->CheckSourceFile(*this);
    if (rb_CSV->isChecked()) CheckImportFormat();
}

QString TOLImportBaseForm::CSVLabel() const {
    if (!rb_CSV->isChecked() || !ImportHandler.HasCSVHeader) return {};
    return (!CSVApp.isEmpty() ? CSVApp : IsArchive ? "AM" : "QV") + CSVId;
}

void TOLImportBaseForm::CheckImportFormat() {
    try {
        ReadImportFile(fld_Dateiname->Dateiname(), CSVLabel(), {Delimiters.Delimiter()});
    } catch (const EEncodingError&) {
        ShowFehlerAbort(this, ConvertToUtf8Text);
    } catch (const EError& error) {
        ShowFehlerAbort(this, error.what());
    }
}

void TOLImportBaseForm::SaveData() {
    const bool isXML = rb_XML->isChecked();
    ImportHandler.ImportTyp = isXML ? TExportTyp::XML : TExportTyp::CSV;
    (isXML ? ImportHandler.XMLFilename : ImportHandler.CSVFilename) = fld_Dateiname->Dateiname();
    ImportHandler.CSVLabel = CSVLabel();
    if (rb_CSV->isChecked()) Delimiters.SaveData();
    WriteImportOptions();
    ImportHandler.WriteToIni();
    AppCfg().LastImportVerz = WithSlash(QFileInfo(fld_Dateiname->Dateiname()).path());
    AppCfg().WriteAppCfg();
}

QString TOLImportBaseForm::ChosenFormatText() const {
    if (rb_CSV->isChecked()) {
        return rb_CSV->text() + " / " + Delimiters.fld_CSVDelimiter->currentText() + " / " +
               Delimiters.fld_CSVStringDelimiter->currentText();
    }
    for (const auto* button : gb_Dateiformat->findChildren<QRadioButton*>()) {
        if (button->isChecked()) return button->text();
    }
    return {};
}
