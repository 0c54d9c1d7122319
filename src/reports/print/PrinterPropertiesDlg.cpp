#include "reports/print/PrinterPropertiesDlg.h"

#include "framework/controls/AddControls.h"
#include "platform/devices/Printers.h"

static constexpr int ListWidth = 220;

TPrinterPropertiesForm::TPrinterPropertiesForm(QWidget* owner, int& duplex, int& color)
    : TBaseDlgForm(owner, "PrinterPropertiesForm"), duplex_(duplex), color_(color) {
    setWindowTitle("Eigenschaften des Druckers");
    QFormLayout* const rows = AddFormRows();
    fld_DmDuplex = AddRow<TZNCombobox>(rows, "fld_DmDuplex", "Seiten", ListWidth);
    fld_DmColor = AddRow<TZNCombobox>(rows, "fld_DmColor", "Farben", ListWidth);
}

static void FillList(TZNCombobox* list, const std::vector<TPrinterChoice>& choices, int current) {
    for (const TPrinterChoice& choice : choices) list->addItem(MLText(choice.Name), choice.Number);
    list->setCurrentIndex(list->findData(current));
    list->setEnabled(!choices.empty());
}

void TPrinterPropertiesForm::InitData() {
    FillList(fld_DmDuplex, GetDuplexList(), CurrentDuplexNumber());
    FillList(fld_DmColor, GetColorModeList(), CurrentColorModeNumber());
}

void TPrinterPropertiesForm::SaveData() {
    if (fld_DmDuplex->isEnabled()) duplex_ = fld_DmDuplex->currentData().toInt();
    if (fld_DmColor->isEnabled()) color_ = fld_DmColor->currentData().toInt();
}
