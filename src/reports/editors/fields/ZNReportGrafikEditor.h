// "Berichts-Layout Editor - Grafik": the pictures on the page of a report.
//
// It writes no file. When it closes, the pictures go into the report, and the editor of the lines
// that has opened it saves them with the rest.
#pragma once

#include "reports/editors/fields/FieldsEditorForm.h"

class TZNReportWriter;

class TZNReportGrafikEditorForm : public TFieldsEditorForm {
public:
    TZNReportGrafikEditorForm(QWidget* owner, TZNReportWriter& report);

protected:
    void LoadLayout() override;
    bool SaveLayout() override;
    void ResetLayout() override {} // the report still has what was there
    void FormCloseQuery(bool& canClose) override;

private:
    TZNReportWriter& OrgReportWriter;
};
