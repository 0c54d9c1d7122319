// The run that imports runners with their addresses into the archive, from a file of the layout
// "AM0009a" or an IOF XML list. Clubs and classes go by their numbers, and are made where they are
// missing. The downloads of runners derive from it; AcceptLine leaves lines out.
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
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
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

    bool ImportClubNeu = true; // all clubs are deleted first
    bool ImportKatNeu = true;

private:
    std::optional<int> FindTeiln(const TImportLine& line); // his IdNr; none for a new one
    void ImportClub(const TImportLine& line);
    void ImportKat(const TImportLine& line);
    void WriteTeiln(const TImportLine& line, std::optional<int> idNr);

    TKarteiTable& RefTeilnDB = Tables.Add(ArTeiln::Table, tuRead);

    // Of the present run.
    std::optional<TArchivTeilnFinder> finder_; // unless all lines are added
    TImportCounts ClubCounts, KatCounts, TeilnAdrCounts;
    QStringList ClubAbkFehlerList, KatKurzFehlerList; // made under another name
    TArchivDoubletten doubletten_;
};
