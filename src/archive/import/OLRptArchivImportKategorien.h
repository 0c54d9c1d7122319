// Imports classes into the archive, from a file of the layout "AM0011_V12" or an IOF XML list.
#pragma once

#include "archive/import/ArchivImport.h"
#include "imports/OLRptImportKatBase.h"

class TOLRptArchivImportKategorienForm : public TArchivReport<TOLRptImportKatBaseForm> {
public:
    explicit TOLRptArchivImportKategorienForm(QWidget* owner);

protected:
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void SetKatFields(const TImportLine& line) override;
};
