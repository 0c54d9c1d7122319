// The window "Berichts-Layout Editor - Grafik", which edits the pictures on the page of a report.
//
// When it closes, it stores the pictures in the report. The editor of the lines saves them with the
// layout.
#pragma once

#include "reports/editors/fields/FieldsEditorForm.h"

class TZNReportWriter;

class TZNReportGrafikEditorForm : public TFieldsEditorForm {
public:
    TZNReportGrafikEditorForm(QWidget* owner, TZNReportWriter& report);

protected:
    void LoadLayout() override;
    bool SaveLayout() override;
    void RereadLayoutFile() override {} // not needed: the report still has the former pictures
    void FormCloseQuery(bool& canClose) override;

private:
    TZNReportWriter& OrgReportWriter;
};
