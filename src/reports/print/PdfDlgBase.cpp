#include "reports/print/PdfDlgBase.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "reports/model/ReportLayouts.h"
#include "reports/output/OutputFiles.h"

namespace {

constexpr int LeastMargin = 7; // mm; printers can't print closer to the edge

constexpr std::pair<const char*, TPDFPaperSize> Sizes[] = {
    {"pdf_A4", psA4},         {"pdf_A5", psA5},       {"pdf_A3", psA3},
    {"pdf_Letter", psLetter}, {"pdf_Legal", psLegal},
};

} // namespace

TPdfDlgBase::TPdfDlgBase(QWidget* owner, const char* name, TReportLayouts& layout)
    : TBaseDlgForm(owner, name), layout_(layout) {
    TZNGroupbox* group = AddGroup(Items, "gb_Datei", "Datei");
    group->SetUserCanFold(false);
    fld_Dateiname = AddControl<TZNDateiEdit>(group, "fld_Dateiname");
    fld_Dateiname->Extensions = QStringList{".pdf"};
    fld_Dateiname->ShowAll = false;
    fld_PdfUniqueFileNames =
        AddCheckbox(group, "fld_PdfUniqueFileNames", "Eindeutige Dateinamen mit Zeitstempel");
    fld_DateienTrennen = AddCheckbox(group, "fld_DateienTrennen", "Getrennte Dateien");
    fld_PdfToWeb = AddCheckbox(group, "fld_PdfToWeb", "Dateien ins Internet hochladen");
}

void TPdfDlgBase::AddSheetFields(TZNGroupbox* group, const QString& marginCaption) {
    QFormLayout* rows = AddFormRows(group->Items);
    fld_Size = AddRow<TZNCombobox>(rows, "fld_Size", "Blattgroesse");
    fld_Orientation = AddRow<TZNCombobox>(rows, "fld_Orientation", "Format");
    Raender = new TMarginEdits("fld_Pdf", marginCaption);
    group->Items->addWidget(Raender, 0, Qt::AlignHCenter);
}

void TPdfDlgBase::PrepareForEMail() {
    IsSendEMail = true;
    fld_PdfToWeb->hide();
    fld_DateienTrennen->setChecked(true);
    fld_DateienTrennen->setEnabled(false);
    fld_Dateiname->SetDateinameOrDocuments(
        ShortenForEMail(fld_Dateiname->Dateiname(), ListTitle()));
}

QString TPdfDlgBase::ListTitle() const {
    return Owner()->windowTitle();
}

void TPdfDlgBase::InitData() {
    fld_Dateiname->SetDateinameOrDocuments(
        LastOrProposedFile(Owner(), ListTitle(), ".pdf", layout_.PdfFileName));
    fld_PdfUniqueFileNames->setChecked(layout_.PdfUniqueFileNames);
    fld_DateienTrennen->setChecked(layout_.PdfDateienTrennen);
    fld_PdfToWeb->setChecked(layout_.PdfToWeb);
    for (const auto& [caption, size] : Sizes) fld_Size->addItem(MLText(caption), int{size});
    fld_Size->setCurrentIndex(fld_Size->findData(int{layout_.PdfSize}));
    fld_Orientation->addItems({MLText("Hoch"), MLText("Quer")});
    fld_Orientation->setCurrentIndex(layout_.PdfOrientation);
    Raender->SetValues(layout_.PdfORand, layout_.PdfLRand, layout_.PdfRRand, layout_.PdfURand, 10);
}

void TPdfDlgBase::ValidateData() {
    CheckEingabe(fld_Dateiname);
    Raender->CheckEingabe(*this);
    CheckFehler();
    fld_Dateiname->CheckAndCompleteTargetFile(*this);
    ConfirmOrMarkSmallMargins();
    if (IsSendEMail)
        CheckEMailDateinameLength(*this, *fld_Dateiname, fld_PdfUniqueFileNames->isChecked());
    if (fld_PdfUniqueFileNames->isChecked()) return;
    const QString name = fld_Dateiname->Dateiname();
    if (!fld_DateienTrennen->isChecked()) return CheckFehlerAndConfirmOverwrite(*this, {name});
    QStringList files = QStringList(NumberedFileName(name, 1)) + FindNumberedFiles(name, 2);
    // Lists without groups are written to the main file. E-mailed lists always have groups.
    if (!IsSendEMail) files += name;
    CheckFehlerAndConfirmOverwrite(*this, files);
}

void TPdfDlgBase::ConfirmOrMarkSmallMargins() {
    std::vector<TZNSpinEdit*> smallMargins;
    for (TZNSpinEdit* edit : Raender->Edits()) {
        if (edit->IntValue() < LeastMargin) smallMargins.push_back(edit);
    }
    if (smallMargins.empty() ||
        FrageJaNein(this, "Raender zu klein fuer PDF",
                    "Um Probleme beim Ausdruck zu vermeiden, sollte die PDF-Datei Raender von "
                    "mind. 7mm haben.\\\\nWeiter?")) {
        return;
    }
    for (TZNSpinEdit* edit : smallMargins) SetFehler(edit, "Rand 7mm!");
}

void TPdfDlgBase::SaveData() {
    layout_.PdfFileName = fld_Dateiname->Dateiname();
    AppCfg().LastPublishVerz = WithSlash(QFileInfo(layout_.PdfFileName).path());
    AppCfg().WriteAppCfg();
    layout_.PdfUniqueFileNames = fld_PdfUniqueFileNames->isChecked();
    // Keeps the user's setting: for e-mails, the box is always ticked.
    if (!IsSendEMail) layout_.PdfDateienTrennen = fld_DateienTrennen->isChecked();
    layout_.PdfToWeb = fld_PdfToWeb->isChecked();
    // Keeps the layout's paper size if the dialog doesn't offer it.
    if (fld_Size->currentIndex() >= 0) layout_.PdfSize = Sizes[fld_Size->currentIndex()].second;
    layout_.PdfOrientation =
        fld_Orientation->currentIndex() == poLandscape ? poLandscape : poPortrait;
    Raender->GetValues(layout_.PdfORand, layout_.PdfLRand, layout_.PdfRRand, layout_.PdfURand, 10);
    saved_ = true;
}

void TPdfDlgBase::DoClose() {
    if (!saved_) layout_.PdfToWeb = false;
}
