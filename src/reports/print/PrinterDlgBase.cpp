#include "reports/print/PrinterDlgBase.h"

#include "framework/controls/AddControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "platform/devices/Printers.h"
#include "reports/print/PrinterPropertiesDlg.h"
#include "reports/print/PrinterSurface.h"

namespace {

constexpr int UsualNumber = 9; // A4 in the list of papers
constexpr int NoList = -1;
constexpr int ListWidth = 280;
constexpr int PropertiesImage = 5;

QString TextOf(const TPaperInfo& paper) {
    return paper.Name;
}
QString TextOf(const TPrinterChoice& source) {
    const QString name = MLText(source.Name);
    return source.Tray > 0 ? name + ' ' + QString::number(source.Tray) : name;
}

// Fills a list of papers or paper sources, and selects the wanted one.
template <class Entries>
void FillList(TZNCombobox* list, TZNLabel* caption, const Entries& entries, int wanted) {
    list->clear();
    for (const auto& entry : entries) {
        if (!entry.Name.isEmpty()) list->addItem(TextOf(entry), entry.Number);
    }
    list->setEnabled(list->count() > 0);
    caption->setEnabled(list->count() > 0);
    const int index = list->findData(wanted);
    list->setCurrentIndex(index >= 0 ? index : std::max(0, list->findData(UsualNumber)));
}

int ChosenNumber(const TZNCombobox* list) {
    return list->count() > 0 ? list->currentData().toInt() : NoList;
}

} // namespace

TPrinterDlgBase::TPrinterDlgBase(QWidget* owner, const char* name, TReportLayouts& layout)
    : TBaseDlgForm(owner, name), layout_(layout), duplex_(layout.DmDuplex), color_(layout.DmColor) {
    btn_OK->setText("Drucken");
    TZNGroupbox* group = AddGroup(Items, "gb_Drucker", "Drucker");
    group->SetUserCanFold(false);

    auto* printer = new QHBoxLayout;
    group->Items->addLayout(printer);
    fld_DruckerName = AddControl<TZNCombobox>(printer, "fld_DruckerName");
    printer->setStretchFactor(fld_DruckerName, 1);
    btn_DruckerEinstellen =
        AddPushButton(printer, "btn_DruckerEinstellen", {}, "Weitere Eigenschaften des Druckers",
                      [this] { btn_DruckerEinstellenClick(); });
    btn_DruckerEinstellen->SetImage(&ImageModul().imlEditButtons, PropertiesImage);

    QFormLayout* rows = AddFormRows(group->Items);
    fld_DmPaper = AddRow<TZNCombobox>(rows, "fld_DmPaper", "Papierformat", ListWidth);
    fld_Orientation = AddRow<TZNCombobox>(rows, "fld_Orientation", "Papierausrichtung");
    fld_DmBin = AddRow<TZNCombobox>(rows, "fld_DmBin", "Papierzufuhr");
    lbl_DmPaper = static_cast<TZNLabel*>(rows->labelForField(fld_DmPaper));
    lbl_DmBin = static_cast<TZNLabel*>(rows->labelForField(fld_DmBin));

    InfoLine = new QHBoxLayout;
    group->Items->addLayout(InfoLine);
    fld_Info = AddControl<TZNLabel>(InfoLine, "fld_Info");
    InfoLine->addStretch();
    fld_Size = AddControl<TZNLabel>(InfoLine, "fld_Size");

    fld_DruckerName->OnChange = [this] { LoadPrinterLists(); };
    fld_DmPaper->OnChange = [this] { ApplyPrinterChoice(); };
    fld_Orientation->OnChange = [this] { ApplyPrinterChoice(); };
}

void TPrinterDlgBase::InitData() {
    fld_Orientation->addItems({MLText("Hoch"), MLText("Quer")});
    fld_Orientation->setCurrentIndex(layout_.Orientation);
    for (const QString& printer : ReadPrinterNames()) {
        fld_DruckerName->addItem(printer == PdfPrinterName ? MLText(printer) : printer, printer);
    }
    ActivateLayoutPrinter(layout_);
    fld_DruckerName->setCurrentIndex(fld_DruckerName->findData(CurrentPrinterName()));
    LoadPrinterLists();
}

void TPrinterDlgBase::LoadPrinterLists() {
    SetPrinterOptions(fld_DruckerName->currentData().toString(),
                      fld_Orientation->currentIndex() == poLandscape);
    FillList(fld_DmPaper, lbl_DmPaper, GetPaperList(), layout_.DmPaper);
    FillList(fld_DmBin, lbl_DmBin, GetBinList(), layout_.DmBin);
    btn_DruckerEinstellen->setEnabled(!GetDuplexList().empty() || !GetColorModeList().empty());
    fld_Info->setText(GetPrinterPort());
    ApplyPrinterChoice();
}

void TPrinterDlgBase::ActivateChosenPrinter() {
    SetPrinterOptions(fld_DruckerName->currentData().toString(),
                      fld_Orientation->currentIndex() == poLandscape, ChosenNumber(fld_DmPaper),
                      ChosenNumber(fld_DmBin), duplex_, color_);
}

void TPrinterDlgBase::ApplyPrinterChoice() {
    ActivateChosenPrinter();
    ShowSizes();
}

QString TPrinterDlgBase::PrintableSizeText() {
    const TPrinterPage page = GetPrinterPage();
    return QString("%1 x %2")
        .arg(Rounded(page.Printable.width() / page.HorzFaktor))
        .arg(Rounded(page.Printable.height() / page.VertFaktor));
}

void TPrinterDlgBase::btn_DruckerEinstellenClick() {
    ActivateChosenPrinter(); // another window may have changed the current printer since
    CreateForm<TPrinterPropertiesForm>(this, duplex_, color_)->ShowModal();
}

void TPrinterDlgBase::SaveData() {
    layout_.Drucker = fld_DruckerName->currentData().toString();
    layout_.Orientation = fld_Orientation->currentIndex() == poLandscape ? poLandscape : poPortrait;
    layout_.DmPaper = ChosenNumber(fld_DmPaper);
    layout_.DmBin = ChosenNumber(fld_DmBin);
    layout_.DmDuplex = duplex_;
    layout_.DmColor = color_;
    ActivateLayoutPrinter(layout_);
}
