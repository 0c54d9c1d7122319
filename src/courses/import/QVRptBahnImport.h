// Imports courses. Deletes old courses only if the file contains a valid one.
#pragma once

#include "courses/import/BahnDeletionPlan.h"
#include "courses/import/BahnImport.h"
#include "courses/import/BahnImportRun.h"
#include "courses/import/QVBahnImportDlg.h"

class TQVRptBahnImportForm : public TBahnImportRunForm {
public:
    explicit TQVRptBahnImportForm(QWidget* owner);

protected:
    void InitImportOptions() override;
    void InitImport() override;
    QString GetFehlerTitel() const override { return "Fehler und weitere Informationen"; }
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    bool HasValidRecordsOrLogErrors() override;
    TVerluste CountRecordsToDelete() override;
    void BeforeImport() override;
    void ImportCSVFile() override { ImportRecords(); }
    void ImportTempLines() override { ImportRecords(); }
    void ImportLine(const TImportLine&) override {} // not called, since a record has several lines
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    bool IsOCADTxt() const { return options_.BahnImportFormat == TBahnImportOptions::OCADTxt; }
    std::unique_ptr<TBahnImport> CreateImport();
    QList<TBahnImport::TRecord> ParseRecords(const TBahnImport& import) const;
    void ImportRecords();
    TBahnDeletionPlan PlanDeletion() const {
        return {dbs_, options_.ImportPostenNeu, options_.DeleteBahnVerteilung};
    }
    bool DeletesVerteilung() const {
        return ImportHandler.ImportAction == iaNeu && options_.DeleteBahnVerteilung;
    }
    bool HasDeletedKombis() const; // true if the import deletes forkings of runners
    void DeleteVerteilung();

    const TBahnTables dbs_{{Tables}};
    TBahnImportOptions options_;
    TBahnImportCounts counts_;
    bool isIOFV3_ = false;
    // Courses that weren't deleted because teams run them. The file lacks them or has renamed them.
    QStringList keptBahnen_;
    QList<int> deletedPosten_;
    QStringList CodeNrFehlerList;
    std::optional<TBahnSnapshot> before_;
    TBahnTeile importedTeile_;
    TLaeuferByKombi wrongMaps_, renumberedVarianten_, kombisMissingInFile_;
    QStringList changedBahnen_;
};
