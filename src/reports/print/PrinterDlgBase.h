// What the dialogs for printing reports and labels share: the choice of printer, paper, orientation
// and paper source. OK puts it into the layout and takes that printer into use.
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

    void InitData() override; // last in a dialog's own: it runs ShowSizes
    void SaveData() override;

    // Takes the chosen printer into use with its paper, and runs ShowSizes.
    void ApplyPrinterChoice();
    virtual void ShowSizes() = 0;
    static QString SheetSizeText(); // "202 x 289": what the printer in use reaches

    QHBoxLayout* InfoLine; // ends with fld_Size

private:
    void LoadPrinterLists();
    void ActivateChosenPrinter();
    void btn_DruckerEinstellenClick();

    TReportLayouts& layout_;
    int duplex_, color_; // chosen in the dialog of the printer's properties
    TZNLabel* lbl_DmPaper;
    TZNLabel* lbl_DmBin;
};
