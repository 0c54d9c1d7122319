// What the dialogs for PDF files of reports and labels share: the file, the sheet and its margins.
// OK puts them into the layout; cancelling switches its upload off.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNCombobox.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/print/MarginEdits.h"

class TReportLayouts;

class TPdfDlgBase : public TBaseDlgForm {
public:
    // Before it is shown: the files are to be e-mailed, one for each group.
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

    // For the constructor: sheet and margins, behind what the group has so far.
    void AddSheetFields(TZNGroupbox* group, const QString& marginCaption);

    virtual QString ListTitle() const; // names the file that is proposed
    void InitData() override;
    void ValidateData() override; // after a dialog's own marks
    void SaveData() override;
    void DoClose() override;
    virtual void CheckMargins(); // asks when a printer may not reach that far

    bool IsSendEMail = false;

private:
    TReportLayouts& layout_;
    bool saved_ = false;
};
