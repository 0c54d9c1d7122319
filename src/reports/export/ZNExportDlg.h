// The dialog for exporting a report: format (CSV or IOF XML), file, upload, and a DLL that
// processes the file.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/CSVDelimiterFields.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/FormatOptions.h"

class TZNReportWriter;

class TZNExportForm : public TBaseDlgForm {
public:
    // OK stores the settings in the report and the program. Cancel only turns off the upload
    // option.
    TZNExportForm(QWidget* owner, TZNReportWriter& reportWriter);

    TZNDateiEdit* fld_Dateiname;
    TZNCheckbox* fld_ExportUniqueFileNames;
    TZNCheckbox* fld_ExportToWeb;
    TZNCheckbox* fld_ExportToDLL;
    TZNDateiEdit* fld_ExportDLLFilename;
    TZNRadioButton* rb_XML3Neu;
    TZNCheckbox* fld_XMLExportUTF8;
    TZNRadioButton* rb_CSV;
    TCSVDelimiterFields Delimiters;
    TZNCheckbox* fld_ExcelFormat;

protected:
    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void UpdateFormat();
    void ConfirmAndLoadDll();

    TZNReportWriter& ReportWriter;
    TProposedFileName datei_;
};
