// Base class of the print dialogs for reports and labels: printer, paper, orientation and paper
// source. OK stores the choices in the layout and makes its printer the current one.
#pragma once

#include "framework/controls/ZNButtons.h"
#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"

class TReportLayouts;

class TPrinterDlgBase : public TBaseDlgForm {
public:
    TZNCombobox* fld_DruckerName;
    TZNButton* btn_DruckerEinstellen;
    TZNCombobox* fld_DmPaper;
    TZNCombobox* fld_Orientation;
    TZNCombobox* fld_DmBin;
    TZNLabel* fld_Info;
    TZNLabel* fld_Size;

protected:
    TPrinterDlgBase(QWidget* owner, const char* name, TReportLayouts& layout);

    void InitData() override; // call it last in the derived dialog's InitData: it calls ShowSizes
    void SaveData() override;

    // Makes the chosen printer the current one, sets its paper, and calls ShowSizes.
    void ApplyPrinterChoice();
    virtual void ShowSizes() = 0;
    // Printable area of the current printer in mm, such as "202 x 289".
    static QString PrintableSizeText();

    QHBoxLayout* InfoLine; // fld_Size is its last control

private:
    void LoadPrinterLists();
    void ActivateChosenPrinter();
    void btn_DruckerEinstellenClick();

    TReportLayouts& layout_;
    int duplex_, color_; // set by the dialog for the printer's properties
    TZNLabel* lbl_DmPaper;
    TZNLabel* lbl_DmBin;
};
