// The warnings that the runs of both imports write.
#pragma once

#include "courses/import/BahnFindings.h"
#include "imports/OLRptImportBase.h"

class TBahnImportRunForm : public TOLRptImportBaseForm {
protected:
    using TOLRptImportBaseForm::TOLRptImportBaseForm;

    void InitImport() override { Findings.reset(); }
    void WriteFindings(bool withStartNrs); // and the request to check them
    void WriteBold(const QString& text);   // native

    std::optional<TVerteilungFindings> Findings; // none after a file that was refused
};
