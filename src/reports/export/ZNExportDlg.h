// The dialog for exporting a report: format (CSV or IOF XML), file, upload, and a library that gets
// the file.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/CSVDelimiterFields.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/FormatOptions.h"

class TZNReportWriter;

class TZNExportForm : public TBaseDlgForm {
public:
    // OK changes the settings of the report and of the program. Cancel only switches the upload
    // off.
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
