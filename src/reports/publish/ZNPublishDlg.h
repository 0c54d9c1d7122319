// The dialog for publishing a report: format (text or HTML), file and upload.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/FormatOptions.h"

class TZNReportWriter;

class TZNPublishForm : public TBaseDlgForm {
public:
    // OK stores the settings in the report. Cancel only turns off the upload option. With
    // isSendEMail, the dialog offers only HTML; set PublishTyp = HTML and HTMLSeitentrennen = true
    // first.
    TZNPublishForm(QWidget* owner, TZNReportWriter& reportWriter, bool isSendEMail = false);

    TZNDateiEdit* fld_Dateiname;
    TZNCheckbox* fld_PublishUniqueFileNames;
    TZNCheckbox* fld_PublishToWeb;
    TZNRadioButton* rb_Txt;
    TZNCheckbox* fld_InsertTabs;
    TZNRadioButton* rb_HTML;
    TZNCheckbox* fld_SeitenTrennen;
    TZNCheckbox* fld_ColorEven;
    TZNCheckbox* fld_HTMLExportUTF8;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void UpdateFormat();

    TZNReportWriter& ReportWriter;
    TProposedFileName datei_;
    const bool IsSendEMail;
};
