// Imports the runners' forkings. Adds and deletes no records.
#pragma once

#include "courses/import/BahnImportRun.h"
#include "courses/import/QVBahnVerteilungImport.h"
#include "courses/import/VerteilungImport.h"

class TQVRptBahnVerteilungImportForm : public TBahnImportRunForm {
public:
    explicit TQVRptBahnVerteilungImportForm(QWidget* owner);

protected:
    void InitImportOptions() override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteWarnings() override;

private:
    TKombiFormat KombiFormat() const;

    const TVerteilungTables dbs_{Tables};
    TVerteilungImportOptions options_;
    std::optional<TVerteilungImport> import_; // only during the import
    std::optional<TBahnSnapshot> before_;
    TLaeuferByKombi changedKombis_;
};
