// Exports a list by clicking the item in its export menu. Pass nullptr if the list has only one
// export.
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "reports/output/WebDispatch.h"
#include "reports/window/BaseReport.h"
#include "support/framework/Windows.h"
#include "support/reports/AgreeToReplace.h"

inline void ExportList(TBaseReportForm& list, TZNMenuItem* item, TExportTyp typ,
                       const QString& file) {
    InstallPublishAndExportOutputs();
    list.ReportWriter.ExportTyp = typ;
    list.ReportWriter.CSVFilename = list.ReportWriter.XMLFilename = file;
    if (item) Click(list.miExport);
    InNextDialog([](TZNForm* dialog) {
        AgreeToReplace(*dialog);
        Click(static_cast<TBaseDlgForm*>(dialog)->btn_OK);
    });
    Click(item ? item : list.miExport);
    EXPECT_TRUE(list.LastExportOK) << ShownBoxes().join('\n').toStdString();
}
