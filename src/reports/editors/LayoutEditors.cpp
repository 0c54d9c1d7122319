#include "reports/editors/LayoutEditors.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/editors/fields/ZNLabelEditor.h"
#include "reports/editors/lines/ZNReportEditor.h"
#include "reports/window/BaseReport.h"

template <class Editor, class Layouts>
static void Edit(TBaseReportForm& report, Layouts& layouts, const TZNMenuItem* item) {
    const TFormPtr editor(CreateForm<Editor>(&report, layouts));
    CopyFormIcon(item, editor.get());
    editor->ShowModal();
}

void InstallLayoutEditors() {
    SetReportOutput(roEditLayout, [](TBaseReportForm& report) {
        Edit<TZNReportEditorForm>(report, report.ReportWriter, report.miLayout);
    });
    SetReportOutput(roEditLabelLayout, [](TBaseReportForm& report) {
        Edit<TZNLabelEditorForm>(report, report.LabelLayout, report.miLabelLayout);
    });
}
