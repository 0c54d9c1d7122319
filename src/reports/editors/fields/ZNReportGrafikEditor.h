// The window "Berichts-Layout Editor - Grafik", which edits the pictures on the page of a report.
//
// Changes the pictures only in memory. The editor of the report's lines saves them in the layout's
// file.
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
