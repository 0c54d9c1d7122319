// Base class of the PDF dialogs for reports and labels. OK stores the choices in the layout. Cancel
// discards the choices, and turns off the layout's upload option.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/print/MarginEdits.h"

class TReportLayouts;

class TPdfDlgBase : public TBaseDlgForm {
public:
    // Call it before the dialog is shown.
    virtual void PrepareForEMail();

    TZNDateiEdit* fld_Dateiname;
    TZNCheckbox* fld_PdfUniqueFileNames;
    TZNCheckbox* fld_DateienTrennen;
    TZNCheckbox* fld_PdfToWeb;
    TZNCombobox* fld_Size;
    TZNCombobox* fld_Orientation;
    TMarginEdits* Raender;

protected:
    TPdfDlgBase(QWidget* owner, const char* name, TReportLayouts& layout);

    // Call it in the constructor.
    void AddSheetFields(TZNGroupbox* group, const QString& marginCaption);

    virtual QString ListTitle() const; // used for the proposed file name
    void InitData() override;
    void ValidateData() override; // call it after the derived dialog's own checks
    void SaveData() override;
    void DoClose() override;
    virtual void ConfirmOrMarkSmallMargins();

    bool IsSendEMail = false;

private:
    TReportLayouts& layout_;
    bool saved_ = false;
};
