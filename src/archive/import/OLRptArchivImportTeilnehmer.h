// Imports runners with their addresses into the archive, from a file of the layout "AM0009a" or an
// IOF XML list. Creates missing clubs and classes.
#pragma once

#include "archive/import/ArchivImport.h"
#include "archive/import/ArchivTeilnImport.h"
#include "data/schema/FieldNames.h"
#include "imports/OLRptImportBase.h"

class TOLRptArchivImportTeilnehmerForm : public TArchivReport<TOLRptImportBaseForm> {
public:
    explicit TOLRptArchivImportTeilnehmerForm(QWidget* owner);

protected:
    TOLRptArchivImportTeilnehmerForm(QWidget* owner, const char* name, const TImportInfo& info);

    void InitImportOptions() override;
    void InitImport() override;
    QString GetFehlerTitel() const override { return "Fehler und weitere Informationen"; }
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    TVerluste CountRecordsToDelete() override;
    TVerluste CountUpdateVerluste() override;
    void DisableDeletion() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

    TKarteiTable& TeilnDB = Tables.Add(ArTeiln::Table, tuLocked);
    TKarteiTable& AdressDB = Tables.Add(ArAdress::Table, tuLocked);
    TKarteiTable& ClubDB = Tables.Add(ArClub::Table, tuLocked);
    TKarteiTable& KatDB = Tables.Add(ArKat::Table, tuLocked);

    // Whether to delete all clubs or classes too, if all runners are deleted.
    bool ImportClubNeu = false;
    bool ImportKatNeu = false;

private:
    QString TeilnName() const; // of TeilnDB's current runner
    void LogAllAsDeleted(const QString& kind, TDataSet& table, const char* nameField,
                         const char* secondField);
    // Returns the IdNr of the line's runner, or std::nullopt for a new runner.
    std::optional<int> CheckLineAndFindTeiln(const TImportLine& line);
    using TNumber = std::optional<int>; // of a club or class in the archive, if any
    TNumber ImportClub(const TImportLine& line);
    TNumber ImportKat(const TImportLine& line);
    void WriteTeiln(const TImportLine& line, std::optional<int> idNr, TNumber clubNr,
                    TNumber katNr);

    TKarteiTable& RefTeilnDB = Tables.Add(ArTeiln::Table, tuRead);

    std::optional<TArchivTeilnFinder> finder_; // not set if all lines are added as new
    TImportCounts ClubCounts, KatCounts, TeilnAdrCounts;
    TArchivDoubletten doubletten_;
};
